/*
 * Gathers flags while a rep draws itself and turns them into one answer about a plane. Points
 * reach Test, which raises _isOn or _isOff; what can't lie in a plane raises _isSolid. SetPlane
 * and BeginDraw come before the drawing and IsOnPlane after it. No method here lowers a flag
 * again, so answers of two walks would mix in one object.
 */
#include "renders/QRTIsInPlaneSupportRender.h"

#include "basics/QRTVizBaseCodeExtensionID.h"
#include "foundation/QRTDynamicGP.h"
#include "foundation/QRTVizPrimitiveIteratorFactory.h"
#include "primitives3d/compact/QRTViz3DLine.h"
#include "primitives3d/compact/QRTViz3DMarker.h"
#include "primitives3d/compact/QRTVizDynamicPrimitive.h"
#include "renders/DynamicLock.h"
#include "system/QRTRef.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRTViewport.h"

#include <algorithm>
#include <cmath>
#include <mutex>

QRTIsInPlaneSupportRender::QRTIsInPlaneSupportRender(const QRTRepRender& walk) : UnculledRender(walk)
{
    // The viewpoint that came with the base is let go before null takes its place.
    if (_viewpoint)
        _viewpoint->Release();
    TakeView(nullptr, _viewport);
}

void QRTIsInPlaneSupportRender::SetPlane(const QRTMathVectorf& normal, const QRTMathPointf& point)
{
    _normal = normal;
    _point = point;
}

/// Of texts alone one in the plane is enough.
long QRTIsInPlaneSupportRender::IsOnPlane() const
{
    // One solid settles the answer, whatever the points said.
    if (_isSolid)
        return 1;
    // Anchors at distances 0 and 5 give 0 if only dynamic primitives were met, but 1 as soon as a
    // line or marker was among them. If nothing was met, _isOff is still false and the answer is
    // 0.
    return _hasDynamic && !_hasElements ? !_isOn : _isOff;
}

void QRTIsInPlaneSupportRender::BeginDraw(QRTViewpoint& viewpoint)
{
    _scaleFactor = viewpoint.GetScaleFactor(_width, _height, _pixelsPerMillimetre, _pixelRatio);
    // Released only once the clone is in place, so that _viewpoint doesn't point at something
    // already given up, even if the caller passes that same viewpoint.
    QRTViewpoint* const former = _viewpoint;
    TakeView(viewpoint.Clone(), _viewport);
    if (QRTViewport* const own = _viewpoint->GetViewport())
        own->Release();
    _viewpoint->SetViewport(nullptr);
    if (former)
        former->Release();
}

void QRTIsInPlaneSupportRender::Test(const float* points, int count)
{
    // Between 2^20 and 2^21 neighbouring floats are 0.125 apart, so 0.005 would ask for equality
    // there. Null points raise no flag.
    constexpr float Tolerance = 0.005f, ToleranceFarOff = 0.2f, FarOff = 1e6f; // floats are no finer there
    for (int i = 0; points && i < count; ++i) {
        const QRTMathPointf point(points + 3 * i);
        const bool isFarOff = std::max({std::abs(point.x), std::abs(point.y), std::abs(point.z)}) > FarOff;
        // The product is a distance only for a normal of length 1, and SetPlane stores what it
        // gets: with a length of 2, a point 0.003 away gives 0.006 and counts as off.
        const bool isOn = std::abs(_normal * (point - _point)) < (isFarOff ? ToleranceFarOff : Tolerance);
        (isOn ? _isOn : _isOff) = true;
    }
}

void QRTIsInPlaneSupportRender::ImmediateDraw3DMarker(const float* points, int count, QRTSymbolType)
{
    Test(points, count);
}

void QRTIsInPlaneSupportRender::ImmediateDraw3DLine(const float* points, int count, int, TessFlag)
{
    Test(points, count);
}

void QRTIsInPlaneSupportRender::ImmediateDraw3DAnnotationText(const float* point, const QRTUnicodeString&,
                                                              QRTAnchorPoint, float, int)
{
    if (_viewpoint3D && _characterFont)
        Test(point, 1);
}

void QRTIsInPlaneSupportRender::DrawQRTViz3DLine(QRTViz3DLine* line)
{
    if (!line)
        return;
    // Raised before the points are tested, so that even a line without points brings in the strict
    // rule of IsOnPlane.
    _hasElements = true;
    float* points = nullptr;
    unsigned count = 0, kind = 0;
    line->Get(&points, &count, &kind);
    Test(points, static_cast<int>(count));
}

void QRTIsInPlaneSupportRender::DrawQRTViz3DMarker(QRTViz3DMarker* marker)
{
    if (!marker)
        return;
    _hasElements = true;
    float* points = nullptr;
    int count = 0;
    QRTSymbolType symbol{};
    marker->Get(&points, &count, &symbol);
    Test(points, count);
}

void QRTIsInPlaneSupportRender::DrawPrimitiveSet(QRTVizPrimitiveSet* set)
{
    QRTRepRender::DrawPrimitiveSet(set, _viewpoint3D, _viewport3D);
}

/// Another library may know more about it than its points tell.
void QRTIsInPlaneSupportRender::DrawDynamicGP(QRTDynamicGP& primitive)
{
    _hasDynamic = true;
    using Factory = QRTVizPrimitiveIteratorFactory;
    // An iterator that answers replaces the drawing: S_OK means in the plane, and other answers,
    // S_FALSE included, count as solid. Only E_NOTIMPL, or a missing factory or iterator, leads on
    // to the drawing below.
    if (const auto factory =
            QRTRef<Factory>::Take(static_cast<Factory*>(Factory::GetExt(Factory::ClassID(), &primitive))))
        if (const auto iterator = QRTRef<QRTVizPrimitiveIterator>::Take(factory->CreateIterator()))
            if (const HRESULT answer = iterator->IsInPlane(_point, _normal); answer != E_NOTIMPL) {
                (answer == S_OK ? _isOn : _isSolid) = true;
                return;
            }
    // Held for the whole drawing, during which the primitive calls back into the ImmediateDraw
    // methods of this render.
    const std::lock_guard guard(QRTInternal::GetDynamicLock());
    primitive.ImmediateDraw(*this, _viewpoint, _viewport);
}

void QRTIsInPlaneSupportRender::DrawQRTVizDynamicPrimitive(QRTVizDynamicPrimitive& primitive)
{
    const std::lock_guard guard(QRTInternal::GetDynamicLock());
    primitive.ImmediateDraw(*this, _viewpoint, _viewport);
}

const QRTVizBaseCodeExtensionID* QRTVizPrimitiveIteratorFactory::ClassID()
{
    // Made at the first call and never destroyed, so the pointer stays valid even while other
    // statics are being torn down.
    static const QRTVizBaseCodeExtensionID& protocol =
        *new QRTVizBaseCodeExtensionID(nullptr, nullptr, "QRTVizPrimitiveIteratorFactory", nullptr);
    return &protocol;
}
