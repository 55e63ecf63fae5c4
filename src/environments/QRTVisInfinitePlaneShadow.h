#pragma once

#include "basics/InUse.h"
#include "basics/QRTVizBaseIUnknown.h"
#include "geometry/QRT4x4Matrix.h"
#include "images/QRTTexturePixelImage.h"
#include "looks/HeldMaterial.h"
#include "looks/QRTVisColor.h"

#include <array>

class QRTVisInfiniteLight;

/// The shadow that a scene throws on the ground in one light: a picture, and where it lies.
class QRTVisInfinitePlaneShadow : public QRTVizBaseIUnknown
{
public:
    static QRTVisInfinitePlaneShadow* Create(const QRTVisInfiniteLight& light);

    bool IsCompatibleWith(const QRTVisInfiniteLight& light) const; ///< true: that light would throw the same shadow
    /// Its picture will be drawn anew, with so many pixels on a side. False: there is no memory for it.
    bool Update(int size);
    int IsActivated() const { return _isActive; }
    void Deactivate() { _isActive = false; }
    /// Leads from the scene to the picture, whose middle is 0.
    const QRT4x4Matrix& GetMatrix() const { return _matrix; }
    void SetMatrix(const QRT4x4Matrix& matrix) { _matrix = matrix; }
    /// The part of the picture that has a shadow: left, bottom, right and top, 0 to 1.
    const std::array<float, 4>& GetPart() const { return _part; }
    void SetPart(const std::array<float, 4>& part) { _part = part; }
    QRTTexturePixelImage* GetTexture() const { return _picture.Get(); } ///< null before the first Update
    /// Lays the picture on the ground as the matrix says; null before the first Update.
    QRTGraphicMaterial* GetMaterial() const { return _material.Get(); }
    const QRTMathDirectionf& GetDirection() const { return _direction; }
    const QRTVisColor& GetColor() const { return _color; }
    unsigned GetBlurType() const { return _blurType; }
    unsigned GetBlurSize() const { return _blurSize; }
    unsigned GetMapSize() const { return _mapSize; }

private:
    explicit QRTVisInfinitePlaneShadow(const QRTVisInfiniteLight& light);
    void MakePicture(int size);

    const QRTMathDirectionf _direction;
    const QRTVisColor _color;
    const unsigned _blurType, _blurSize, _mapSize;
    bool _isActive = false;
    QRT4x4Matrix _matrix;
    std::array<float, 4> _part = {0, 0, 1, 1};
    QRTInternal::InUse<QRTTexturePixelImage> _picture;
    QRTInternal::HeldMaterial _material;
};
