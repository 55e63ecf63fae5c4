/*
 * Draws the view pyramid of one camera within the view of another: edges from its eye to the
 * corners of a frame at focus distance, that frame, and brackets round the focus. DrawShading
 * works it out afresh from the shown camera at each call, so nothing has to be updated when that
 * camera moves. Edges between two faces that are both turned away from the observer are left out.
 */
#include "navigation/QRT3DViewpointRep.h"

#include "foundation/QRTRender.h"
#include "looks/ColorEntries.h"
#include "mathematics/QRTMathConstants.h"
#include "mathematics/QRTTolerance.h"
#include "primitives3d/QRT3DPolylineGP.h"
#include "viewers/QRTViz3DViewer.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <cmath>
#include <initializer_list>

QRT3DViewpointRep::QRT3DViewpointRep(QRT3DViewpoint* shown, QRTViz3DViewer* viewer) : _shown(shown), _viewer(viewer)
{
    QRTGraphicAttributeSet look = GetGraphicAttributeSet();
    look.SetType(1);
    look.SetThickness(1);
    look.SetColor(QRTColorEntry::SelectedElement);
    SetGraphicAttributeSet(look);
}

/// Edges that the observer sees, and an L at each corner round the focus.
void QRT3DViewpointRep::DrawShading(QRTRender& render, int)
{
    const float tolerance = static_cast<float>(QRTGetDefaultTolerance().length);
    const float focus = _shown ? _shown->GetFocusDistance() : 0;
    if (focus < tolerance || !_viewer)
        return;
    float width, height;
    _viewer->GetGraphicSize(&width, &height);
    const QRTMathVectorf sight = _shown->GetSightDirection(), up = _shown->GetUpDirection(), right = sight ^ up;
    const float half = std::tan(_shown->GetAngle() * static_cast<float>(QRTPI) / 180);
    // Offsets for a distance of 1. The proportions are those of the viewer drawn in: a half height
    // of 0.5 in an 800 by 400 window gives a half width of 1.
    const QRTMathVectorf high = up * half, wide = right * (height > tolerance ? half / height * width : half);

    const QRTMathVectorf offsets[4] = {wide + high, high - wide, -wide - high, wide - high}; // of the corners
    // The normals point outward, in the order right, top, left, bottom, so side next holds the
    // edge from corner i to the following one.
    const QRTMathVectorf normals[4] = {(sight + wide) ^ up, (sight + high) ^ -right, (sight - wide) ^ -up,
                                       (sight - high) ^ right}; // a corner lies on its own side and on the next one
    const QRTMathPointf eye = _shown->GetOrigin(), observer = _viewer->GetMain3DViewpoint()->GetOrigin();
    const QRTMathPointf target = eye + sight * focus;

    render.SetCurrentAttribute(GetGraphicAttributeSet());
    const auto draw = [&](std::initializer_list<QRTMathPointf> points) {
        // Room for three points, the most that a call below passes.
        float coordinates[9];
        float* next = coordinates;
        for (const QRTMathPointf& point : points)
            for (const float coordinate : {point.x, point.y, point.z})
                *next++ = coordinate;
        auto* const line = new QRT3DPolylineGP(coordinates, static_cast<int>(points.size()), 1);
        line->Draw(render);
        QRTGraphicPrimitive::Destroy(line); // once no frame needs it
    };
    const auto corner = [&](int i) { return eye + (sight + offsets[i]) * focus; };
    for (int i = 0; i < 4; ++i) {
        const int next = (i + 1) % 4, former = (i + 3) % 4;
        // A negative product means that the side faces the observer.
        if (normals[i] * (eye - observer) < 0 || normals[next] * (eye - observer) < 0)
            draw({eye, corner(i)});
        if (normals[next] * (corner(i) - observer) < 0 || sight * (target - observer) < 0)
            draw({corner(i), corner(next)});
        // With focus 100 and half 0.5 the first bracket sits 12.5 above the target, and its
        // upright arm is 2.5 long, a fortieth of the frame's height.
        const QRTMathPointf bracket = target + offsets[i] * (0.25f * focus);
        draw({bracket + (offsets[former] - offsets[i]) * (0.025f * focus), bracket,
              bracket + (offsets[next] - offsets[i]) * (0.025f * focus)});
    }
}
