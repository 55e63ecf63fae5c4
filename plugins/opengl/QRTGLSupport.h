#pragma once

#include "opengl/DrawingTarget.h"
#include "system/QRTRef.h"

namespace QRTInternal {

/// Draws into an image. The views and settings are those of another support; its size may be set to that of a larger
/// whole, of which the image shows one tile.
class QRTGLSupport : public DrawingTarget<QRTSupport>
{
    QRTDeclareClass(QRTGLSupport, QRTSupport)
public:
    QRTGLSupport(const QRTSupport& like, QRTPixelImage& target);
    ~QRTGLSupport() override;

    void Draw() override; ///< the image is filled when it returns

private:
    void DrawPart(const PixelRectangle& part);

    QRTRef<QRTPixelImage> _target;
};

} // namespace QRTInternal
