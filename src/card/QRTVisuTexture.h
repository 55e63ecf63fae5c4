#pragma once

#include "basics/QRTVizBaseIUnknown.h"
#include "card/QRTVisuTextureParameters.h"
#include "images/QRTTextureTypes.h"

#include <memory>

class QRTVisuContext;

/// A texture of the graphics card. One number stands for it in all contexts, each of which makes its own at the first
/// Bind and anew after a change. What touches the card is the driver's.
class QRTVisuTexture : public QRTVizBaseIUnknown
{
    QRTDeclareClass(QRTVisuTexture, QRTVizBaseIUnknown)
public:
    virtual void DeclareToFx(const char* name, QRTVisuContext* context); ///< known to effects by this name, until …
    virtual void RemoveFromFx();
    virtual void SetRectangleMode(int on);
    virtual int IsRectangleMode(); ///< 0
    virtual void GrabZ(int x, int y, int width, int height);
    virtual void GrabRGBA(int x, int y, int width, int height);
    virtual void EnableTargetGPU();
    virtual void DisableTargetGPU();
    virtual void DeleteGPU(std::uint32_t name);
    virtual void GenerateGPU(std::uint32_t& name);
    virtual void BindGPU(std::uint32_t name);

    std::uint32_t Bind(QRTVisuContext* context); ///< the driver's name; 0 without a context
    std::uint32_t UnBind(QRTVisuContext* context);
    std::uint32_t GetTextureIndice(QRTVisuContext* context) const; ///< the driver's name, 0: none yet

    std::uint32_t GetStorageID() const { return _number; }
    void SetStorageID(std::uint32_t number) { _number = number; }
    void GetDimension(int& width, int& height) const;
    void SetDimension(int width, int height);
    void ResizeDimensionToPowerOf2(); ///< each side up to the next one
    static int RoundUpToPowerOf2(int size);
    QRTTextureFormat GetFormat() const { return _format; }
    QRTTextureFormat GetReadFormat() const { return _readFormat; }
    void SetReadFormat(QRTTextureFormat format) { _readFormat = format; }

    unsigned char GetStoreInRamFlag() const { return _keepsPixels; }
    void SetStoreInRamFlag(unsigned char keep) { _keepsPixels = keep; }
    unsigned char* GetPixelsArray(); ///< made when it is asked for; null unless the texture keeps its pixels

    QRTVisuTextureParameters GetTextureParameters() const { return _parameters; }
    void SetTextureParameters(const QRTVisuTextureParameters& parameters);
    int IsSameParam(const QRTVisuTextureParameters& parameters) const { return _parameters.IsEqual(parameters); }
    void InvalidateTexture(); ///< every context makes it anew, from new pixels

    // What the card can do. -1: not known yet; set by the driver
    static std::int16_t _s_textureClampAbilityFlag, _s_depthTextureAbilityFlag, _s_shadowAbilityFlag,
        _s_rectangleTextureAbilityFlag;

protected:
    QRTVisuTexture(int width, int height, QRTTextureFormat format);
    ~QRTVisuTexture() override;
    void CheckDataAllocation();

private:
    std::uint32_t _number = 0;
    int _width, _height;
    QRTTextureFormat _format, _readFormat;
    unsigned char _keepsPixels = 0;
    std::unique_ptr<unsigned char[]> _pixels;
    QRTVisuTextureParameters _parameters;
};
