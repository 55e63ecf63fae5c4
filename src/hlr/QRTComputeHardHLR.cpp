/*
 * Draws a view through the support of the current viewer and gives access to the depths, pixels
 * and entries that result. The object owns only its picture; the support is looked up anew in each
 * call, so another viewer may serve the next one. Without a support, computing and clearing do
 * nothing.
 */
#include "hlr/QRTComputeHardHLR.h"

#include "card/QRTDriver.h"
#include "hlr/VisibilityPicture.h"
#include "support/QRTSupport.h"
#include "viewers/QRTVizViewer.h"

using namespace QRTInternal;

// Null without a current viewer, and also when that viewer has no support, so callers need just
// one test.
static QRTSupport* GetCurrentSupport()
{
    QRTVizViewer* const viewer = QRTVizViewer::GetCurrentViewer();
    return viewer ? viewer->GetSupport() : nullptr;
}

QRTComputeHardHLR::QRTComputeHardHLR(QRT3DViewpoint* viewpoint, void* data, QRTGraphicAttributeSet* attribute)
    : _data(data), _attribute(attribute), _picture(std::make_unique<VisibilityPicture>(viewpoint))
{}

// Defined here because the header only declares VisibilityPicture, and unique_ptr needs the
// complete type to delete it.
QRTComputeHardHLR::~QRTComputeHardHLR() = default;

void QRTComputeHardHLR::Compute(int grab, int outlines, QRTHRVCallback4 callback)
{
    QRTSupport* const support = GetCurrentSupport();
    if (!support)
        return;
    QRTHRVCallbacks callbacks;
    callbacks.four = callback;
    callbacks.data = _data;
    // Settings that aren't named here, such as options and refinement, keep the defaults of the
    // picture.
    _picture->Compute(*support, {.callbacks = callbacks,
                                 .look = _attribute,
                                 .grabs = grab != 0,
                                 .showsOutlines = outlines != 0,
                                 .writesFiles = _writesFiles});
}

void QRTComputeHardHLR::GetResult(float** depths, unsigned char** pixels, QRTGraphicPrimitive*** operands,
                                  int** opcodes, int* count) const
{
    *depths = _picture->GetDepths();
    *pixels = _picture->GetPixels();
    _picture->GetEntries().Get(reinterpret_cast<void***>(operands), opcodes, count);
}

void QRTComputeHardHLR::GetWidthAndHeight(float& width, float& height)
{
    width = height = 0;
    if (const QRTVizViewer* const viewer = QRTVizViewer::GetCurrentViewer())
        viewer->GetGraphicSize(&width, &height);
}

void QRTComputeHardHLR::GetMMInSupportUnitAndRatioWH(float& pixelsPerMillimetre, float& ratio)
{
    // Without a support neither value is written, so the caller's own remain, whereas
    // GetWidthAndHeight sets 0 first.
    if (const QRTSupport* const support = GetCurrentSupport()) {
        pixelsPerMillimetre = support->GetMMInSupportUnit();
        ratio = support->GetRatioWH();
    }
}

void QRTComputeHardHLR::GetColorSize(unsigned* red, unsigned* green, unsigned* blue, unsigned* alpha)
{
    GetRGBASize(red, green, blue, alpha);
}

void QRTComputeHardHLR::ClearGraphicWindow()
{
    if (QRTSupport* const support = GetCurrentSupport())
        support->Clear();
}
