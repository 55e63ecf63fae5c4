/*
 * Fills a custom rep with either a marker, three arrows and three planes, or one plane alone, and
 * draws it at a size taken from a setting. The kind records which content was made, and the
 * getters rely on it and on the order in which the primitives were added. Each drawing that the
 * view modes let through first compares the setting with the stored length and resizes the
 * primitives if it has changed.
 */
#include "reps3d/QRT3DAxisSystemRep.h"

#include "reps3d/ShapeDrawing.h"
#include "settings/QRTVisualizationSettings.h"

using namespace QRTInternal;

namespace {

constexpr int Margin = 5; // of planes and bounds, in millimetres of the screen

}

// The other constructors delegate to this one, so the length is known before they make primitives
// with it.
QRT3DAxisSystemRep::QRT3DAxisSystemRep() : _length(static_cast<std::int32_t>(QRTGetAxisSystemLength())) {}

QRT3DAxisSystemRep::QRT3DAxisSystemRep(const QRTMathPointf& origin, const QRTMathDirectionf& x,
                                       const QRTMathDirectionf& y, const QRTMathDirectionf& z)
    : QRT3DAxisSystemRep()
{
    constexpr auto Cross = static_cast<QRTSymbolType>(5);
    _kind = System;
    const QRTGraphicAttributeSet look;
    // The order of the AddGP calls is fixed by the getters: the marker is 0, the arrows are 1 to
    // 3, the planes 4 to 6.
    AddGP(new QRT3DMarkerGP(origin.Data(), 1, Cross, 1), look);
    const QRTMathDirectionf* const axes[] = {&x, &y, &z};
    char texts[][2] = {"x", "y", "z"};
    for (int i = 0; i < 3; ++i) {
        auto* const arrow = new QRT3DFixedArrowGP(origin, *axes[i], _length, 0, 0);
        arrow->AssociateText(texts[i]);
        AddGP(arrow, look);
    }
    for (int i = 0; i < 3; ++i) {
        // Pairs each axis with the next one: xy, yz, then zx, which GetXZPlane returns as number
        // 6.
        auto* const plane = new QRT3DFixedPlanGP(origin, *axes[i], *axes[(i + 1) % 3], static_cast<float>(_length));
        plane->SetVisuMode(1);
        AddGP(plane, look);
    }
    SetBounds(origin, _length + Margin);
}

QRT3DAxisSystemRep::QRT3DAxisSystemRep(const QRTMathPointf& origin, const QRTMathDirectionf& first,
                                       const QRTMathDirectionf& second)
    : QRT3DAxisSystemRep()
{
    _kind = Plane;
    AddGP(new QRT3DFixedPlanGP(origin, first, second, static_cast<float>(_length + Margin)), QRTGraphicAttributeSet());
    SetBounds(origin, _length + 1);
}

QRT3DAxisSystemRep* QRT3DAxisSystemRep::CreateRep(const QRTMathPointf& origin, const QRTMathDirectionf& x,
                                                  const QRTMathDirectionf& y, const QRTMathDirectionf& z)
{
    return new QRT3DAxisSystemRep(origin, x, y, z);
}

QRT3DAxisSystemRep* QRT3DAxisSystemRep::CreateRep(const QRTMathPointf& origin, const QRTMathDirectionf& first,
                                                  const QRTMathDirectionf& second)
{
    return new QRT3DAxisSystemRep(origin, first, second);
}

void QRT3DAxisSystemRep::SetBounds(const QRTMathPointf& origin, int size)
{
    // The model radius is 0, since the size on the screen doesn't depend on the zoom.
    SetBoundingElement(QRT3DBoundingSphere(origin, 0, static_cast<float>(size)));
}

void QRT3DAxisSystemRep::FollowSetting()
{
    const auto length = static_cast<std::int32_t>(QRTGetAxisSystemLength());
    if (length == _length)
        return;
    for (int i = 0; i < GetGPSize(); ++i) {
        QRTGraphicPrimitive* const primitive = GetGP(i);
        // The marker matches neither class and keeps its size.
        if (primitive && primitive->IsAKindOf(QRT3DFixedArrowGP::MetaObject()))
            static_cast<QRT3DFixedArrowGP*>(primitive)->SetLengthInMM(length);
        else if (primitive && primitive->IsAKindOf(QRT3DFixedPlanGP::MetaObject()))
            static_cast<QRT3DFixedPlanGP*>(primitive)->SetLengthInMM(length + Margin);
    }
    _length = length;
    // The origin isn't stored in a field of its own, so it is taken from the present bounds.
    SetBounds(GetBoundingElement().GetCenter(), length + Margin);
}

void QRT3DAxisSystemRep::DrawShading(QRTRender& render, int inside)
{
    if (render.ViewMode(WithoutPlanes) || !render.ViewMode(AnyForm))
        return;
    // Comes before the tests below, so that they see bounds of the current size.
    FollowSetting();
    // OkToDraw gets the address of inside and may change it. The search for a primitive in sight
    // is needed only when inside is 0 afterwards.
    if (!OkToDraw(render, &inside) || (!inside && !HasDetailInSight(render)))
        return;
    // Read before the switches below are made, as these affect the view modes it depends on.
    const bool asEdges = !render.ViewMode(Shading) && render.ViewMode(Edges);
    if (render.ViewMode(Outlines)) {
        // Lasts until the end of this block, so the outlines get a pass of their own and the
        // second pass has shading as it was.
        const ViewModeSwitch withoutShading(render, Shading);
        DrawAll(render, false);
    }
    const ViewModeSwitch withoutOutlines(render, Outlines);
    DrawAll(render, asEdges);
}
