#pragma once

#include "opengl/driver/DrawingTarget.h"
#include "system/QRTRef.h"

#include <vector>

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
    /// Along one side of the picture. Effects look at their neighbours: what is drawn is more than what is kept.
    struct Part
    {
        int drawn, size; // from here on, so many pixels
        int from, to;    // are kept
    };
    static std::vector<Part> Divide(int length, int overlap);
    void TakeBackgroundOut(QRTPixelImage& picture) const;
    void DrawPart(const Part& column, const Part& row);

    QRTRef<QRTPixelImage> _target;
    QRTMathPoint2Df _covered; // by what stands behind the scenes: at first the size of the other support
};

} // namespace QRTInternal
