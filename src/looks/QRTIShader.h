#pragma once

#include "system/QRTResult.h"

#include <cstdint>

class QRTStreamer;
class QRTTexturePixelImage;

/// The effect of a material: a text for the graphics card, with named parameters. Parameters are numbered from 1. With a wrong
/// number results stay as they are. Where the text has several techniques, the first one is always drawn.
class QRTIShader
{
public:
    enum ParameterType : int { NoParameter = 0, Float = 1, Color = 2, Matrix = 3, Text = 4 };

    virtual QRTIShader* Copy() = 0; ///< the copy has its own values
    virtual void Init() = 0;
    virtual void ReleaseShader() = 0;
    virtual const char* GetPathName() = 0;
    virtual const char* GetFileName() = 0;
    virtual int getParameter(const char* name) = 0; ///< the number of the parameter; -1: there is none with this name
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
    virtual int Generate() = 0; ///< reads the text from the file or buffer. 1: it has no faults
    virtual int Generated() = 0;
    virtual void updateLightModel() = 0;
    virtual void setBuffer(const char* text, const char* name) = 0;
    virtual void setBuffer(const char* text) = 0;
    virtual const char* getBuffer() = 0;
    /// Writes the text and its name, and the values with their names.
    virtual HRESULT Stream(QRTStreamer& streamer) = 0;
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

    // The pictures of its textures, if they came with a scene
    /// Null: the parameter has the name of a file instead.
    virtual QRTTexturePixelImage* GetPicture(int) { return nullptr; }
    virtual void StreamPictures(QRTStreamer&) {} ///< also writes pictures that came from files
    virtual void UnStreamPictures(QRTStreamer&) {}

protected:
    virtual ~QRTIShader() = default;
};
