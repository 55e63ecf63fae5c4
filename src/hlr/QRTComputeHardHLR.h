#pragma once

#include "hlr/QRTHRVCallbacks.h"

#include <memory>

class QRT3DViewpoint;

namespace QRTInternal {
class VisibilityPicture;
}

/// The same as QRTComputeHRV, in the window of the current viewer. Without one nothing happens.
class QRTComputeHardHLR
{
public:
    QRTComputeHardHLR(QRT3DViewpoint* viewpoint, void* data, QRTGraphicAttributeSet* attribute);
    QRTComputeHardHLR(const QRTComputeHardHLR&) = delete;
    QRTComputeHardHLR& operator=(const QRTComputeHardHLR&) = delete;
    virtual ~QRTComputeHardHLR();

    void Compute(int grab, int outlines, QRTHRVCallback4 callback);
    void GetResult(float** depths, unsigned char** pixels, void*** operands, int** opcodes, int* count) const;

    static void GetWidthAndHeight(float& width, float& height); ///< 0 without a viewer
    static void GetMMInSupportUnitAndRatioWH(float& pixelsPerMillimetre, float& ratio);
    static void GetColorSize(unsigned* red, unsigned* green, unsigned* blue, unsigned* alpha); ///< in bits
    static void ClearGraphicWindow();

private:
    void* const _data;
    const QRTGraphicAttributeSet* const _attribute;
    const std::unique_ptr<QRTInternal::VisibilityPicture> _picture;
};
