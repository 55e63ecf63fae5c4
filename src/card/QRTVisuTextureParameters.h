/*
 * Holds plain values and touches nothing on the card. QRTVisuTexture keeps a copy of a set, and
 * QRTVisuTextureCache compares sets through IsEqual to find a texture to use again. Changing a set
 * after it was handed over therefore has no effect on the texture until SetTextureParameters is
 * called again.
 */
#pragma once

#include "images/QRTTextureTypes.h"

/// How a texture of the graphics card is sampled.
class QRTVisuTextureParameters
{
public:
    virtual ~QRTVisuTextureParameters() = default;
    QRTVisuTextureParameters() = default;
    QRTVisuTextureParameters(const QRTVisuTextureParameters&) = default;
    QRTVisuTextureParameters& operator=(const QRTVisuTextureParameters&) = default;

    QRTTextureFunction GetTextureFunction() const { return _function; }
    void SetTextureFunction(QRTTextureFunction function) { _function = function; }
    // Component 0 is S; any other number, not just 1, means T.
    QRTTextureWrapping GetTextureWrapping(int component) const { return component == 0 ? _wrapS : _wrapT; }
    void SetTextureWrapping(int component, QRTTextureWrapping wrapping)
    {
        (component == 0 ? _wrapS : _wrapT) = wrapping;
    }
    QRTMappingFunction GetMappingFunction() const { return _mapping; }
    void SetMappingFunction(QRTMappingFunction mapping) { _mapping = mapping; }
    void GetTextureFilter(QRTTextureFilter& magnifying, QRTTextureFilter& minifying) const
    {
        magnifying = _magnifying;
        minifying = _minifying;
    }
    // Both arguments have the same type, so swapped ones compile unnoticed. The magnifying filter
    // comes first, though the fields are declared the other way round.
    void SetTextureFilter(QRTTextureFilter magnifying, QRTTextureFilter minifying)
    {
        _magnifying = magnifying;
        _minifying = minifying;
    }
    unsigned char GetZMapFlag() const { return _isDepthMap; }
    // Kept as given, not turned into 0 or 1. IsEqual compares the value itself, so 1 and 2 count
    // as different.
    void SetZMapFlag(unsigned char isDepthMap) { _isDepthMap = isDepthMap; }
    QRTTexturePixelType GetPixelType() const { return _pixelType; }
    void SetPixelType(QRTTexturePixelType type) { _pixelType = type; }

    /// 1: textures with these parameters can stand in for each other. The magnifying filter is not compared.
    int IsEqual(const QRTVisuTextureParameters& other) const
    {
        // blurSize is compared without a tolerance: 0.5 and 0.51 make two kinds of texture.
        return _function == other._function && _wrapS == other._wrapS && _wrapT == other._wrapT &&
               _mapping == other._mapping && _minifying == other._minifying && blurLevels == other.blurLevels &&
               blurSize == other.blurSize && comparison == other.comparison && _isDepthMap == other._isDepthMap &&
               _pixelType == other._pixelType;
    }

    // These are for shadow maps alone. The pass that draws them sets them
    std::uint32_t blurLevels = 0;
    float blurSize = 0;
    std::uint32_t comparison = 0;

private:
    // With these start values and those above, two fresh sets are equal.
    QRTTextureFunction _function = QRTTextureReplace;
    QRTTextureWrapping _wrapS = QRTTextureClamp, _wrapT = QRTTextureClamp;
    QRTMappingFunction _mapping = QRTMappingInScene;
    QRTTextureFilter _minifying = QRTTextureNearest, _magnifying = QRTTextureNearest;
    unsigned char _isDepthMap = 0;
    QRTTexturePixelType _pixelType = QRTTextureBytes;
};
