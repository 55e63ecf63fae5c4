/*
 * Draws, records and streams an area with holes as two parts: a filling, which is a rep of its own
 * with a material, and one polygon for each contour as outline. The outer rep asks whether the
 * area is drawable and passes its own look to the filling when content is recorded. The mode at
 * construction decides which parts exist, so each method has to cope with a missing filling and
 * with missing outlines.
 */
#include "reps2d/QRT2DPerforatedPolygonRep.h"

#include "foundation/PathVisit.h"
#include "foundation/QRTRender.h"
#include "looks/QRTGraphicMaterial.h"
#include "primitives2d/QRT2DPerforatedPolygonGP.h"
#include "reps2d/PointBox.h"
#include "reps2d/QRT2DLeafRep.h"
#include "reps3d/ShapeDrawing.h"
#include "streams/QRTStreamer.h"

#include <algorithm>

using namespace QRTInternal;

/// The filling of an area with holes. It keeps a material for streams.
class QRT2DPerforatedFillRep : public QRT2DRep
{
public:
    QRT2DPerforatedFillRep() = default;
    QRT2DPerforatedFillRep(int contours, const int* sizes, const float* points)
        : _polygon(new QRT2DPerforatedPolygonGP(contours, sizes, points))
    {}
    ~QRT2DPerforatedFillRep() override { TakeMaterial(nullptr); }

    void SetGraphicMaterial(QRTGraphicMaterial* material) override
    {
        // Taking the same material again would give back its reference before a new one is added,
        // which could end it while it is still needed.
        if (material != _material)
            TakeMaterial(material);
    }

    void DrawShading(QRTRender& render, int) override
    {
        // Doesn't ask whether it is drawable: the area has done so before it draws its filling.
        if (_polygon && (!IsCutToBox(render) || _polygon->DetailCulling(&render)))
            _polygon->Draw(render);
    }

    /// In the look of the area.
    bool GetContent(const QRTGraphicAttributeSet& look, QRTLeafContent& content) const
    {
        // No polygon means there is nothing to add, which is a success. QRTAddLeafPiece would
        // answer false for null.
        return !_polygon || QRTAddLeafPiece(_polygon.get(), look, content);
    }

    void StreamFill(QRTStreamer& streamer);
    void UnStream(QRTStreamer& streamer) override;

private:
    void TakeMaterial(QRTGraphicMaterial* material);

    // The base type, as streams before PolygonHoles yield a polygon without holes.
    OwnPrimitive<QRT2DPolygonGP> _polygon;
    QRTGraphicMaterial* _material = nullptr; // held by AddReference
};

// Gives back the former material before it holds the new one, so callers must not pass the one
// already held. Null just lets go.
void QRT2DPerforatedFillRep::TakeMaterial(QRTGraphicMaterial* material)
{
    if (_material) {
        _material->SubReference();
        QRTGraphicMaterial::Destroy(_material);
    }
    _material = material;
    if (_material)
        _material->AddReference();
}

// | polygon? | its record | material? | its record |

void QRT2DPerforatedFillRep::StreamFill(QRTStreamer& streamer)
{
    streamer.WriteBoolean(_polygon != nullptr);
    if (_polygon)
        _polygon->Stream(streamer, 0);
    streamer.WriteBoolean(_material != nullptr);
    if (_material)
        _material->Stream(streamer, 0);
}

// Reads in the order in which StreamFill writes. Polygon and material are dropped first, so a flag
// that is false leaves none behind.
void QRT2DPerforatedFillRep::UnStream(QRTStreamer& streamer)
{
    _polygon.reset();
    if (streamer.ReadBoolean()) {
        _polygon.reset(streamer.GetCurrentVersion() >= QRTStreamVersion::PolygonHoles ? new QRT2DPerforatedPolygonGP
                                                                                      : new QRT2DPolygonGP);
        _polygon->UnStream(streamer);
    }
    TakeMaterial(nullptr);
    if (!streamer.ReadBoolean())
        return;
    auto* const material = new QRTGraphicMaterial;
    material->UnStream(streamer);
    TakeMaterial(material);
}

// --- Life ------------------------------------------------------------------------------------------------------------

QRT2DPerforatedPolygonRep::QRT2DPerforatedPolygonRep(int contours, const int* sizes, const float* points, int mode)
{
    // Outlines makes no filling, Area makes no outlines in the loop below, and other values make
    // both.
    if (mode != Outlines) {
        _fill = new QRT2DPerforatedFillRep(contours, sizes, points);
        _fill->AddParent(*this);
    }
    // Without contours there are no outlines, and the bounds stay unset.
    if (!sizes || !points || contours < 1)
        return;
    // The first contour has to surround the others, as the bounds come from it alone. They are
    // taken here because the loop moves the pointer on.
    const QRT2DBoundingBox box = GetPointBox(points, sizes[0]);
    // Sizes of 4, 0 and 3 give outlines that start at floats 0, 8 and 8. The second one is null,
    // so places in the list still match the contours. A negative size counts as 0 and doesn't move
    // the pointer back.
    for (int i = 0; mode != Area && i < contours; ++i) {
        const int size = std::max(sizes[i], 0);
        _outlines.emplace_back(size ? new QRT2DPolygonGP(points, size, 0) : nullptr);
        points += 2 * std::size_t(size);
    }
    SetBoundingElement(box);
    if (_fill)
        _fill->SetBoundingElement(box);
}

QRT2DPerforatedPolygonRep::~QRT2DPerforatedPolygonRep()
{
    if (_fill)
        _fill->Destroy();
}

void QRT2DPerforatedPolygonRep::SetGraphicMaterial(QRTGraphicMaterial* material)
{
    if (_fill)
        _fill->SetGraphicMaterial(material);
}

// --- Drawing ---------------------------------------------------------------------------------------------------------

void QRT2DPerforatedPolygonRep::DrawShading(QRTRender& render, int inside)
{
    if (!IsDrawableNow(render))
        return;
    if (_fill) {
        render.PushReference();
        _fill->Draw(render, inside);
        render.PopReference();
    }
    // One outline with enough detail is enough to draw them all; they are left out only together.
    // The filling has been drawn by then and has judged its own detail.
    const auto hasDetail = [&](const auto& outline) { return outline && outline->DetailCulling(&render); };
    if (IsCutToBox(render) && std::none_of(_outlines.begin(), _outlines.end(), hasDetail))
        return;
    for (const auto& outline : _outlines)
        if (outline)
            outline->Draw(render);
}

bool QRT2DPerforatedPolygonRep::GetLeafContent(QRTLeafContent& content) const
{
    const QRTGraphicAttributeSet& look = GetGraphicAttributeSet();
    // Null outlines are passed over here, since QRTAddLeafPiece would answer false and so reject
    // the whole area. The filling comes first, as in DrawShading.
    return (!_fill || _fill->GetContent(look, content)) && std::ranges::all_of(_outlines, [&](const auto& outline) {
               return !outline || QRTAddLeafPiece(outline.get(), look, content);
           });
}

void QRT2DPerforatedPolygonRep::DrawPath(QRTRender& render, int, QRTRepPath&)
{
    // A filtered area is highlighted only if the render lets the filter be inherited. The filling
    // is left out.
    if ((IsFiltered() && !render.FilterInheritance()) || !IsDrawableNow(render))
        return;
    for (const auto& outline : _outlines)
        if (outline)
            outline->Draw(render);
}

// --- Stream ----------------------------------------------------------------------------------------------------------

void QRT2DPerforatedPolygonRep::StreamPerforatedPolygon(QRTStreamer& streamer)
{
    streamer.WriteBoolean(_fill != nullptr);
    if (_fill)
        _fill->StreamFill(streamer);
}

void QRT2DPerforatedPolygonRep::UnStreamPerforatedPolygon(QRTStreamer& streamer)
{
    // The former filling ends before the flag is read, and the pointer is cleared, so a stream
    // without a filling leaves none and the destructor doesn't end it twice.
    if (_fill)
        _fill->Destroy();
    _fill = nullptr;
    LookChanged();
    if (!streamer.ReadBoolean())
        return;
    _fill = new QRT2DPerforatedFillRep;
    _fill->UnStream(streamer);
}
