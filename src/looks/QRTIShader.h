#pragma once

#include "system/QRTResult.h"

#include <cstdint>

class QRTStreamer;
class QRTTexturePixelImage;

/// The effect of a material: a text with named parameters, read by the effect library. Parameters are numbered from 1;
/// a wrong number leaves outputs alone. Of several techniques the first one is drawn, whichever a material is asked for.
class QRTIShader
{
public:
    enum ParameterType : int { NoParameter = 0, Float = 1, Color = 2, Matrix = 3, Text = 4 };

    virtual QRTIShader* Copy() = 0; ///< with values of its own
    virtual void Init() = 0;
    virtual void ReleaseShader() = 0;
    virtual const char* GetPathName() = 0;
    virtual const char* GetFileName() = 0;
    virtual int getParameter(const char* name) = 0; ///< -1: unknown
    virtual int getNumParameters() = 0;
    virtual int getParameterType(int i) = 0;
    virtual const char* getParameterName(int i) = 0;
    virtual void getParameterFloat(int i, float& value) = 0;
    virtual void getParameterFloatMinMaxStep(int i, float& min, float& max, float& step) = 0;
    virtual void getParameterFloatMinMaxStep(int i, float& min, float& max, float& step, char** name, char** unit) = 0;
    virtual void setParameterFloat(int i, float value) = 0;
    virtual void getParameterColor(int i, float& red, float& green, float& blue, float& alpha) = 0;
    virtual void setParameterColor(int i, float red, float green, float blue, float alpha) = 0;
    virtual void getParameterMatrix(int i, float* sixteen) = 0;
    virtual void setParameterMatrix(int i, const float* sixteen) = 0;
    virtual void getParameterString(int i, char*& text) = 0;
    virtual void setParameterString(int i, const char* text, int length) = 0;
    virtual void setFileName(const char* path) = 0;
    virtual int Generate() = 0; ///< reads file or buffer: 1 when it could be understood
    virtual int Generated() = 0;
    virtual void updateLightModel() = 0;
    virtual void setBuffer(const char* text, const char* name) = 0;
    virtual void setBuffer(const char* text) = 0;
    virtual const char* getBuffer() = 0;
    virtual HRESULT Stream(QRTStreamer& streamer) = 0; ///< text and name, then the values by name
    virtual HRESULT UnStream(QRTStreamer& streamer) = 0;
    virtual void setShaderManualEnvironmentMap(int on) = 0;
    virtual int HasAutomaticEnvironmentMap() = 0;
    virtual void* GetIShaderEffect() { return nullptr; }
    virtual void* GetIShaderEffect(int) { return nullptr; }
    virtual void* GetIShaderParameters() { return nullptr; }
    virtual void* GetIShaderParameters(int) { return nullptr; }
    virtual void SetParameters(void*) {}
    virtual void* GetImplementation() { return nullptr; }
    virtual void Destroy() = 0;

    // The pictures of its textures, where a scene brings them along
    virtual QRTTexturePixelImage* GetPicture(int) { return nullptr; } ///< null: the parameter names a file
    virtual void StreamPictures(QRTStreamer&) {}                      ///< also those of files
    virtual void UnStreamPictures(QRTStreamer&) {}

protected:
    virtual ~QRTIShader() = default;
};
