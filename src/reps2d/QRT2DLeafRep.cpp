/*
 * Decides for a leaf with one primitive whether it is drawn, and whether its primitive can be
 * recorded as a piece of the page instead. QRTDrawLeaf asks the look, the bounds and then the
 * details, as far as the rule of the leaf demands it. QRTAddLeafPiece looks up the exact type of
 * the primitive in a table and asks its test whether the record holds for all views.
 */
#include "reps2d/QRT2DLeafRep.h"

#include "foundation/QRTRender.h"
#include "looks/QRTDisplayListEntry.h"
#include "primitives2d/QRT2DAnnotationTextGP.h"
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

// A line that is inside the view skips the tests of bounds and details. An area that is inside is
// still tested against its box, because its rule doesn't trust the parent.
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
    // A line asks for details only if its box isn't wholly inside, a point or an area whenever the
    // render is cut to a box, an arrow not at all.
    const bool asksDetails =
        rule.asksDetails && QRTInternal::IsCutToBox(render) && !(rule.asksBoxFirst && render.IsInside(box));
    if (!asksDetails || primitive->DetailCulling(&render))
        primitive->Draw(render);
}

namespace {

// Doesn't fit into the 8 bits in which a piece keeps its opcode, so it can't be taken for a real
// one.
constexpr std::uint32_t NoOpcode = ~0u;

// The cast is unchecked: the table must pair this test only with types that are a Primitive or
// derive from it.
template <class Primitive>
bool LiesOnPage(const QRTGraphicPrimitive& primitive)
{
    return static_cast<const Primitive&>(primitive).LieOnPage();
}
bool NeverChanges(const QRTGraphicPrimitive&)
{
    return true;
}
bool IsPlainSymbol(const QRTGraphicPrimitive& primitive) ///< how finely curves are cut may depend on their size
{
    const auto& symbol = static_cast<const QRT2DSymbolGP&>(primitive);
    return symbol.IsOfModel() || symbol.HasStraightLines();
}
bool IsPlainText(const QRTGraphicPrimitive& primitive)
{
    const auto& text = static_cast<const QRT2DGeometricTextGP&>(primitive);
    return (text.HasPlainLetters() || text.IsOfStrokes()) && !text.HasBackground() && text.LieOnPage();
}

/// Primitives whose records follow from themselves, whatever the view.
std::uint32_t FindOpcode(const QRTGraphicPrimitive& primitive)
{
    struct Kind
    {
        const QRTMetaClass* type;
        std::uint32_t opcode;
        bool (*isPlain)(const QRTGraphicPrimitive&);
    };
    // Filled once, at the first call. Types are compared exactly, so a derived class needs a row
    // of its own, as QRT2DPolylineGP has beside QRT2DLineGP; without one it counts as not
    // recordable.
    static const Kind kinds[] = {
        {QRT2DLineGP::MetaObject(), QRTDrawLine2D, LiesOnPage<QRT2DLineGP>},
        {QRT2DPolylineGP::MetaObject(), QRTDrawLine2D, LiesOnPage<QRT2DLineGP>},
        {QRT2DLineGeometryGP::MetaObject(), QRTDrawLine2D, LiesOnPage<QRT2DLineGP>},
        {QRT2DGeometricTextGP::MetaObject(), QRTDrawGeometricText2D, IsPlainText},
        {QRT2DAnnotationTextGP::MetaObject(), QRTDrawDynamic, NeverChanges},
        {QRT2DMarkerGP::MetaObject(), QRTDrawMarker2D, NeverChanges},
        {QRT2DPolygonGP::MetaObject(), QRTDrawPolygon2D, NeverChanges},
        {QRT2DPerforatedPolygonGP::MetaObject(), QRTDrawPolygon2D, NeverChanges},
        {QRT2DRectangleGP::MetaObject(), QRTDrawRectangle2D, NeverChanges},
        {QRT2DArcCircleGP::MetaObject(), QRTDrawArcCircle2D, LiesOnPage<QRT2DArcEllipseGP>},
        {QRT2DArcEllipseGP::MetaObject(), QRTDrawArcEllipse2D, LiesOnPage<QRT2DArcEllipseGP>},
        {QRT2DPolyPolygonGP::MetaObject(), QRTDrawDynamic, NeverChanges},
        {QRT2DNurbsGP::MetaObject(), QRTDrawDynamic, LiesOnPage<QRT2DNurbsGP>},
        {QRT2DPolyBezierGP::MetaObject(), QRTDrawDynamic, LiesOnPage<QRT2DPolyBezierGP>},
        {QRT2DSymbolGP::MetaObject(), QRTDrawDynamic, IsPlainSymbol},
        {QRT2DArrowSymbolGP::MetaObject(), QRTDrawDynamic, IsPlainSymbol},
    };
    const QRTMetaClass* const type = primitive.GetMetaObject();
    // The first row with the type settles the answer, also when its test fails.
    for (const Kind& kind : kinds)
        if (kind.type == type)
            return kind.isPlain(primitive) ? kind.opcode : NoOpcode;
    return NoOpcode;
}

} // namespace

// The look is a parameter because a primitive may be drawn in the look of another rep, as the
// filling of a perforated polygon is. When the answer is false, which includes a null primitive,
// the content is unchanged.
bool QRTAddLeafPiece(const QRTGraphicPrimitive* primitive, const QRTGraphicAttributeSet& look, QRTLeafContent& content)
{
    const std::uint32_t opcode = primitive ? FindOpcode(*primitive) : NoOpcode;
    if (opcode != NoOpcode)
        content.pieces.push_back({primitive, static_cast<std::uint8_t>(opcode), QRTFlat, QRTGetRecordedLook(look)});
    return opcode != NoOpcode;
}
