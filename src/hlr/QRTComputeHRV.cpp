/*
 * Draws a view into an image of its own and gives access to the depths, pixels and entries that
 * result. The constructor makes a support over that image, sized like the one it is given; without
 * it, computing and clearing do nothing. The public Compute overloads only fill in a set of
 * callbacks and meet in the private one, which has the VisibilityPicture do the work. The results
 * are then read from that picture. Size, density and ratio are kept for the whole process, not for
 * each object.
 */
#include "hlr/QRTComputeHRV.h"

#include "card/QRTDriver.h"
#include "command/QRTRecord.h"
#include "foundation/QRTVisChangeManager.h"
#include "frames/QRTVisualizationScheduler.h"
#include "hlr/VisibilityPicture.h"
#include "images/QRTPixelImage.h"
#include "support/QRTSupport.h"
#include "system/QRTEnvironment.h"
#include "tessellation/QRTRefinementEngine.h"

using namespace QRTInternal;

namespace {

constexpr float PixelsPerMillimetre = 3.6f;
// Written by the constructor when it is given a support, and 0 until then. They outlast the
// object, so the static getters answer for the latest one constructed, whichever object the caller
// has in mind.
float lastWidth = 0, lastHeight = 0, lastDensity = 0, lastRatio = 0;

/// Who looks for faults may hear what recordings draw.
QRTVisChangeManager* GetListener()
{
    const bool isRecorded = QRTRecord::IsRecorded();
    return isRecorded && QRTGetEnv("VIS_DEBUG_DUMPDL_HRV") ? QRTVisChangeManager::GetChangeManager() : nullptr;
}

void Tell(void* sender, QRTSupport* support, QRT3DViewpoint* viewpoint)
{
    QRTVisChangeManager* const listener = GetListener();
    // No event is made unless somebody listens, and without an event nothing is sent.
    void* const event = listener ? listener->CreateEvent(sender, "HRVEvents", "DumpDL") : nullptr;
    if (!event)
        return;
    listener->AddPointer(event, "HRVSupport", support);
    listener->AddPointer(event, "HRVViewpoint", viewpoint);
    listener->Send(event);
}

} // namespace

QRTComputeHRV::QRTComputeHRV(QRT3DViewpoint* viewpoint, QRTSupport* support, void* data,
                             QRTGraphicAttributeSet* attribute)
    : _viewpoint(viewpoint),
      _data(data),
      _attribute(attribute),
      _picture(std::make_unique<VisibilityPicture>(viewpoint))
{
    // Registration comes before the test of the support, so an object without one is registered
    // too. The flag is kept because the conditions in GetListener may have changed by the time the
    // destructor runs.
    if (QRTVisChangeManager* const listener = GetListener()) {
        listener->Register(this);
        _isRegistered = true;
    }
    if (!support)
        return;
    support->GetWidthAndHeight(lastWidth, lastHeight);
    // The image drops fractions of a pixel while the stored size keeps them: a width of 800.7
    // gives 800 columns, and GetWidthAndHeight still answers 800.7.
    const auto image = QRTMake<QRTPixelImage>(static_cast<int>(lastWidth), static_cast<int>(lastHeight), QRTPixelsRGBA);
    _picture->SetImage(*image);
    _support = createSupport(support, image.Get());
    if (!_support)
        return;
    // Colours are numbers of primitives here. Smoothing would mix two of them at an edge, and the
    // blend would be the number of something else.
    _support->SetAntiAliasingMode(0);
    _support->SetRatioWH(lastRatio = 1);
    _support->SetMMInSupportUnit(lastDensity = PixelsPerMillimetre);
    _support->SetSagPrecision(0);
    _support->SetCullingPrecision(0);
    _support->SetDisplayLayerType(1);
    _support->SetSeeThruMode(0);
    // Reached only with a support of its own, which is how the destructor knows whether there is a
    // lock to undo.
    QRTVisualizationScheduler::LockCachedDestructions();
}

QRTComputeHRV::~QRTComputeHRV()
{
    QRTVisChangeManager* const listener = _isRegistered ? QRTVisChangeManager::GetChangeManager() : nullptr;
    if (listener)
        listener->Unregister(this);
    // The picture ends while its support still exists and cached destructions are still locked, as
    // its entries refer to primitives. Only then may the lock and the support go.
    _picture = nullptr;
    if (!_support)
        return;
    QRTVisualizationScheduler::UnlockCachedDestructions();
    _support->Release();
}

void QRTComputeHRV::Compute(int grab, int outlines, QRTHRVCallbacks callbacks, bool isRefined, unsigned options,
                            unsigned edgesOnly)
{
    if (!_support)
        return;
    // The overloads leave this out, so the caller's data is put in here for all of them.
    callbacks.data = _data;
    // An engine set with SetRefinementEngine counts only for the overloads with a primitive
    // callback. Without an engine those compute unrefined, though their primitive callback is
    // still passed on.
    QRTRefinementEngine* const engine = isRefined ? _engine : nullptr;
    // The engine is registered for the whole process and must be in place before the picture
    // computes. It is reset afterwards, so that later computations don't find it.
    if (engine)
        QRTRefinementEngine::SetHRVEngine(engine);
    _picture->Compute(*_support, {.callbacks = callbacks,
                                  .look = _attribute,
                                  .grabs = grab != 0,
                                  .showsOutlines = outlines != 0,
                                  .showsEdgesAlone = edgesOnly != 0,
                                  .replacedModes = Outlines | Materials | WithoutHidden | HidingFaces | HiddenEdges |
                                                   Wireframe | IsoLines,
                                  .options = options,
                                  .transparencyMode = _transparencyMode,
                                  .isRefined = engine != nullptr,
                                  .writesFiles = _writesFiles,
                                  .onRecorded = [&] {
                                      if (callbacks.seven)
                                          Tell(this, _support, _viewpoint);
                                  }});
    if (engine)
        QRTRefinementEngine::ResetHRVEngine();
}

void QRTComputeHRV::Compute(int grab, int outlines, QRTHRVCallback4 callback)
{
    Compute(grab, outlines, {.four = callback}, false);
}

void QRTComputeHRV::Compute(int grab, int outlines, QRTHRVCallback4 callback, QRTHRVPrimitiveCallback4 ofPrimitives)
{
    Compute(grab, outlines, {.four = callback, .primitiveFour = ofPrimitives}, true);
}

void QRTComputeHRV::Compute(int grab, int outlines, QRTHRVCallback6 callback)
{
    Compute(grab, outlines, {.six = callback}, false);
}

void QRTComputeHRV::Compute(int grab, int outlines, QRTHRVCallback6 callback, QRTHRVPrimitiveCallback6 ofPrimitives)
{
    Compute(grab, outlines, {.six = callback, .primitiveSix = ofPrimitives}, true);
}

void QRTComputeHRV::Compute(int grab, int outlines, QRTHRVCallback7 callback)
{
    // The suffix makes this an exact match for the overload with unsigned options. A plain 0 would
    // need a conversion, as it would for a callback pointer, and the call could be ambiguous.
    Compute(grab, outlines, callback, 0u);
}

void QRTComputeHRV::Compute(int grab, int outlines, QRTHRVCallback7 callback, unsigned options)
{
    Compute(grab, outlines, {.seven = callback}, false, options);
}

void QRTComputeHRV::Compute(int grab, int outlines, QRTHRVCallback7 callback, QRTHRVPrimitiveCallback7 ofPrimitives)
{
    Compute(grab, outlines, callback, ofPrimitives, 0, 0);
}

void QRTComputeHRV::Compute(int grab, int outlines, QRTHRVCallback7 callback, QRTHRVPrimitiveCallback7 ofPrimitives,
                            unsigned options, unsigned edgesOnly)
{
    // Of the public overloads, this alone lets the caller ask for edges without the rest.
    Compute(grab, outlines, {.seven = callback, .primitiveSeven = ofPrimitives}, true, options, edgesOnly);
}

void QRTComputeHRV::GetResult(float** depths, unsigned char** pixels, void*** operands, int** opcodes, int* count) const
{
    *depths = _picture->GetDepths();
    *pixels = _picture->GetPixels();
    // Operands and opcodes are parallel arrays that share one count.
    _picture->GetEntries().Get(operands, opcodes, count);
}

void QRTComputeHRV::GetResultForOther3D(void*** operands, int** opcodes, int* count) const
{
    _picture->GetEntriesInFront().Get(operands, opcodes, count);
}

void QRTComputeHRV::ClearGraphicWindow()
{
    if (_support)
        _support->Clear();
}

void QRTComputeHRV::GetWidthAndHeight(float& width, float& height)
{
    width = lastWidth;
    height = lastHeight;
}

void QRTComputeHRV::GetMMInSupportUnitAndRatioWH(float& pixelsPerMillimetre, float& ratio)
{
    pixelsPerMillimetre = lastDensity;
    ratio = lastRatio;
}

void QRTComputeHRV::GetColorSize(unsigned* red, unsigned* green, unsigned* blue, unsigned* alpha)
{
    GetRGBASize(red, green, blue, alpha);
}
