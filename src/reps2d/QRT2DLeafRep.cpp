#include "reps2d/QRT2DLeafRep.h"

#include "foundation/QRTRender.h"
#include "looks/QRTDisplayListEntry.h"
#include "primitives2d/QRT2DArcCircleGP.h"
#include "primitives2d/QRT2DArrowSymbolGP.h"
#include "primitives2d/QRT2DGeometricTextGP.h"
#include "primitives2d/QRT2DLineGeometryGP.h"
#include "primitives2d/QRT2DMarkerGP.h"
#include "primitives2d/QRT2DNurbsGP.h"
#include "primitives2d/QRT2DPerforatedPolygonGP.h"
#include "primitives2d/QRT2DPolyBezierGP.h"
#include "primitives2d/QRT2DPolyPolygonGP.h"
#include "primitives2d/QRT2DPolylineGP.h"
#include "primitives2d/QRT2DRectangleGP.h"
#include "reps3d/ShapeDrawing.h"

void QRTDrawLeaf(QRTRender& render, QRT2DRep& leaf, int inside, QRTGraphicPrimitive* primitive, const QRTLeafRule& rule)
{
    if (!primitive)
        return;
    const QRTGraphicAttributeSet& look = leaf.GetGraphicAttributeSet();
    if (inside && rule.trustsParent) {
        if (render.IsDrawable(look, leaf, nullptr))
            primitive->Draw(render);
        return;
    }
    const QRT2DBoundingBox& box = leaf.GetBoundingElement();
    if (!render.IsDrawable(look, box, leaf))
        return;
    const bool asksDetails =
        rule.asksDetails && QRTInternal::IsCutToBox(render) && !(rule.asksBoxFirst && render.IsInside(box));
    if (!asksDetails || primitive->DetailCulling(&render))
        primitive->Draw(render);
}

namespace {

constexpr std::uint32_t NoOpcode = ~0u;

/// Primitives whose records follow from themselves, whatever the view.
std::uint32_t FindOpcode(const QRTGraphicPrimitive& primitive)
{
    static const std::pair<const QRTMetaClass*, std::uint32_t> kinds[] = {
        {QRT2DLineGP::MetaObject(), QRTDrawLine2D},
        {QRT2DPolylineGP::MetaObject(), QRTDrawLine2D},
        {QRT2DLineGeometryGP::MetaObject(), QRTDrawLine2D},
        {QRT2DMarkerGP::MetaObject(), QRTDrawMarker2D},
        {QRT2DPolygonGP::MetaObject(), QRTDrawPolygon2D},
        {QRT2DPerforatedPolygonGP::MetaObject(), QRTDrawPolygon2D},
        {QRT2DRectangleGP::MetaObject(), QRTDrawRectangle2D},
        {QRT2DArcCircleGP::MetaObject(), QRTDrawArcCircle2D},
        {QRT2DArcEllipseGP::MetaObject(), QRTDrawArcEllipse2D},
        {QRT2DPolyPolygonGP::MetaObject(), QRTDrawDynamic},
        {QRT2DNurbsGP::MetaObject(), QRTDrawDynamic},
        {QRT2DPolyBezierGP::MetaObject(), QRTDrawDynamic},
    };
    const QRTMetaClass* const kind = primitive.GetMetaObject();
    for (const auto& [known, opcode] : kinds)
        if (kind == known)
            return opcode;
    if (kind == QRT2DGeometricTextGP::MetaObject()) {
        const auto& text = static_cast<const QRT2DGeometricTextGP&>(primitive);
        return text.HasPlainLetters() || text.IsOfStrokes() ? std::uint32_t{QRTDrawGeometricText2D} : NoOpcode;
    }
    const bool isSymbol = kind == QRT2DSymbolGP::MetaObject() || kind == QRT2DArrowSymbolGP::MetaObject();
    return isSymbol && static_cast<const QRT2DSymbolGP&>(primitive).IsOfModel() ? std::uint32_t{QRTDrawDynamic}
                                                                                : NoOpcode;
}

} // namespace

bool QRTAddLeafPiece(const QRTGraphicPrimitive* primitive, const QRTGraphicAttributeSet& look, QRTLeafContent& content)
{
    const std::uint32_t opcode = primitive ? FindOpcode(*primitive) : NoOpcode;
    if (opcode != NoOpcode)
        content.pieces.push_back({primitive, static_cast<std::uint8_t>(opcode), QRTFlat, QRTGetRecordedLook(look)});
    return opcode != NoOpcode;
}
