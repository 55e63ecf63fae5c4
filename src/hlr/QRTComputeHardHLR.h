#pragma once

#include "hlr/QRTHRVCallbacks.h"

#include <memory>

class QRT3DViewpoint;
class QRTGraphicPrimitive;

namespace QRTInternal {
class VisibilityPicture;
}

/// Finds out by drawing what a view shows, as QRTComputeHRV does, but in the window of the current viewer. Without a viewer
/// nothing happens.
class QRTComputeHardHLR
{
public:
    QRTComputeHardHLR(QRT3DViewpoint* viewpoint, void* data, QRTGraphicAttributeSet* attribute);
    QRTComputeHardHLR(const QRTComputeHardHLR&) = delete;
    QRTComputeHardHLR& operator=(const QRTComputeHardHLR&) = delete;
    virtual ~QRTComputeHardHLR();

    void Compute(int grab, int outlines, QRTHRVCallback4 callback);
    void GetResult(float** depths, unsigned char** pixels, QRTGraphicPrimitive*** operands, int** opcodes,
                   int* count) const;
    void EnableTifImagesForDebug(int isOn) { _writesFiles = isOn != 0; }

    static void GetWidthAndHeight(float& width, float& height); ///< 0 without a viewer
    static void GetMMInSupportUnitAndRatioWH(float& pixelsPerMillimetre, float& ratio);
    static void GetColorSize(unsigned* red, unsigned* green, unsigned* blue, unsigned* alpha); ///< in bits
    static void ClearGraphicWindow();

private:
    void* const _data;
    const QRTGraphicAttributeSet* const _attribute;
    bool _writesFiles = false;
    const std::unique_ptr<QRTInternal::VisibilityPicture> _picture;
};
