#pragma once

#include "basics/QRTVizBaseIUnknown.h"
#include "card/QRTVisuTextureParameters.h"
#include "images/QRTTextureTypes.h"

#include <memory>

class QRTVisuContext;

/// A texture of the graphics card. One number stands for it in all contexts. Each context makes a texture of its own at the first
/// Bind, and again after a change. Drivers override the functions that work on the card.
class QRTVisuTexture : public QRTVizBaseIUnknown
{
    QRTDeclareClass(QRTVisuTexture, QRTVizBaseIUnknown)
public:
    /// From now on effects find it by this name, until RemoveFromFx.
    virtual void DeclareToFx(const char* name, QRTVisuContext* context);
    virtual void RemoveFromFx();
    virtual void SetRectangleMode(int on);
    virtual int IsRectangleMode(); ///< the base answers 0
    virtual void GrabZ(int x, int y, int width, int height);
    virtual void GrabRGBA(int x, int y, int width, int height);
    virtual void EnableTargetGPU();
    virtual void DisableTargetGPU();
    virtual void DeleteGPU(std::uint32_t name);
    virtual void GenerateGPU(std::uint32_t& name);
    virtual void BindGPU(std::uint32_t name);

    std::uint32_t Bind(QRTVisuContext* context); ///< answers the driver's number for it; 0 without a context
    std::uint32_t UnBind(QRTVisuContext* context);
    std::uint32_t GetTextureIndice(QRTVisuContext* context) const; ///< the driver's number for it; 0: there is none yet

    std::uint32_t GetStorageID() const { return _number; }
    void SetStorageID(std::uint32_t number) { _number = number; }
    void GetDimension(int& width, int& height) const;
    void SetDimension(int width, int height);
    void ResizeDimensionToPowerOf2(); ///< width and height grow to the next power of 2
    static int RoundUpToPowerOf2(int size);
    QRTTextureFormat GetFormat() const { return _format; }
    QRTTextureFormat GetReadFormat() const { return _readFormat; }
    void SetReadFormat(QRTTextureFormat format) { _readFormat = format; }

    unsigned char GetStoreInRamFlag() const { return _keepsPixels; }
    void SetStoreInRamFlag(unsigned char keep) { _keepsPixels = keep; }
    unsigned char* GetPixelsArray(); ///< makes the array on first use. Null: the texture doesn't keep its pixels

    QRTVisuTextureParameters GetTextureParameters() const { return _parameters; }
    void SetTextureParameters(const QRTVisuTextureParameters& parameters);
    int IsSameParam(const QRTVisuTextureParameters& parameters) const { return _parameters.IsEqual(parameters); }
    void InvalidateTexture(); ///< every context makes its texture anew, from new pixels

    // What the card can do, as its driver tells. -1: nobody knows yet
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
