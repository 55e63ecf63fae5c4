/*
 * Builds a face, a grid and its labels once, in the constructor, centred on the origin and in
 * units of the model. DrawShading then asks GetPlace for a matrix that turns them towards the
 * camera and moves them in front of it, and draws these children under it. In a perspective view
 * the depth follows from the scale. In a parallel view depth doesn't change the size, so
 * ComputeScaleInCylindric has to be called to set the camera's focus; drawing leaves the camera as
 * it is.
 */
#include "reps3d/QRT3DScalePlaneRep.h"

#include "looks/ColorEntries.h"
#include "primitives3d/QRT3DAnnotationTextGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DPlanarFaceGP.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/ShapeDrawing.h"
#include "support/QRTSupport.h"
#include "system/QRTUnicodeString.h"
#include "viewers/QRTVizViewer.h"
#include "viewpoints/GetVizAssymTarget.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <cmath>
#include <vector>

using namespace QRTInternal;

namespace {

using enum QRTGraphicAttributeSet::Type;
constexpr int MajorStep = 5;
constexpr int MostLines = 10000; // on a screen they are one surface long before

// NaN isn't above 0 either and gives the usual value too. The divisions by scale and spacing rely
// on this.
float Or(float value, float usual)
{
    return value > 0 ? value : usual;
}

int CountSpacings(float size, float spacing)
{
    // A remainder isn't counted: 95 by 10 gives 9, and 5 by 10 gives 0. The limit applies while
    // the quotient is still a float, as one beyond the range of int couldn't be converted.
    return static_cast<int>(std::min(size / spacing, float(MostLines)));
}

QRTGraphicAttributeSet GetFaceLook()
{
    QRTGraphicAttributeSet look;
    look.SetPickMode(1);
    look.SetType(SurfaceType);
    look.SetColor(QRTGraphicAttributeSet::DirectColor);
    look.SetColorRGBA(66, 102, 85, 128);
    look.SetTransparentMode(1);
    return look;
}

QRTGraphicAttributeSet GetLineLook(unsigned thickness, unsigned type)
{
    QRTGraphicAttributeSet look;
    look.SetPickMode(1);
    look.SetType(LineType);
    look.SetThickness(thickness);
    look.SetLineType(type);
    look.SetColor(QRTColorEntry::White);
    return look;
}

QRTGraphicAttributeSet GetLabelLook()
{
    QRTGraphicAttributeSet look = GetLineLook(1, 1);
    look.SetColorRGBA(GetFaceLook().GetColorWord());
    return look;
}

} // namespace

QRT3DScalePlaneRep::QRT3DScalePlaneRep(float scale, float planeSizeX, float planeSizeY, float linesSpaceX,
                                       float linesSpaceY)
    : _inverseScale(1 / Or(scale, 1)),
      _x{Or(planeSizeX, 200), Or(linesSpaceX, 10)},
      _y{Or(planeSizeY, 100), Or(linesSpaceY, 10)}
{
    auto *const face = new QRT3DCustomRep, *const grid = new QRT3DCustomRep;
    // At scale 0.5 the inverse is 2, so 200 mm become 400 units and halfX is 200 long.
    const QRTMathVectorf halfX(_x.size * _inverseScale / 2, 0, 0), halfY(0, _y.size * _inverseScale / 2, 0);
    face->AddGP(MakeFlatFace(QRTMathPointf() - halfX - halfY, halfX * 2, halfY * 2), GetFaceLook());
    MakeLines(*grid, _x, halfX, halfY);
    MakeLines(*grid, _y, halfY, halfX);
    MakeLabels(*grid, _x, halfX, halfY);
    MakeLabels(*grid, _y, halfY, halfX);
    // DrawShading tells the two apart by index, so the face has to be added first.
    AddChild(*face);
    AddChild(*grid);
}

QRT3DScalePlaneRep* QRT3DScalePlaneRep::CreateRep(float scale, float planeSizeX, float planeSizeY, float linesSpaceX,
                                                  float linesSpaceY)
{
    return new QRT3DScalePlaneRep(scale, planeSizeX, planeSizeY, linesSpaceX, linesSpaceY);
}

void QRT3DScalePlaneRep::GetPlaneSize(float& x, float& y) const
{
    // These are millimetres without the inverse scale. A plane made with size 0 reports the usual
    // size.
    x = _x.size;
    y = _y.size;
}

void QRT3DScalePlaneRep::GetLinesSpace(float& x, float& y) const
{
    x = _x.spacing;
    y = _y.spacing;
}

/// Every fifth line is a major one.
void QRT3DScalePlaneRep::MakeLines(QRT3DCustomRep& grid, const Axis& axis, const QRTMathVectorf& half,
                                   const QRTMathVectorf& across)
{
    const int count = CountSpacings(axis.size, axis.spacing);
    std::vector<float> minor, major;
    // A size of 200 with a line every 10 gives 21 lines, as both ends get one; 0, 5, 10, 15 and 20
    // are major. A count of 0 makes none, which also avoids dividing by it.
    for (int i = 0; count > 0 && i <= count; ++i) {
        const QRTMathPointf middle = QRTMathPointf() - half + half * (2.f * i / count);
        std::vector<float>& points = i % MajorStep ? minor : major;
        for (const QRTMathPointf& end : {middle + across, middle - across})
            points.insert(points.end(), {end.x, end.y, end.z});
    }
    // Three floats make a point and two points a segment, so each line adds six floats.
    const auto add = [&](const std::vector<float>& points, const QRTGraphicAttributeSet& look) {
        if (!points.empty())
            grid.AddGP(new QRT3DLineGP(points.data(), static_cast<int>(points.size() / 3), 1, QRT3DLineGP::Segments),
                       look);
    };
    add(minor, GetLineLook(1, 6));
    add(major, GetLineLook(2, 1));
}

/// They stand below the plane, or left of it.
void QRT3DScalePlaneRep::MakeLabels(QRT3DCustomRep& grid, const Axis& axis, const QRTMathVectorf& half,
                                    const QRTMathVectorf& across)
{
    // The edge is at 1.0 of across, so a plane 100 mm high has its labels 10 mm below it.
    const QRTMathPointf start = QRTMathPointf() - half - across * 1.2f;
    const int count = CountSpacings(axis.size, axis.spacing);
    // The start of the axis has no label. The numbers are millimetres of the screen, but the
    // places are in units of the model.
    for (int k = 1; k <= count; ++k)
        grid.AddGP(new QRT3DAnnotationTextGP(start + half * (2.f * k / count),
                                             QRTUnicodeString::BuildFromNum(double(k * axis.spacing)), QRTAnchorBase, 0,
                                             0),
                   GetLabelLook());
}

/// Where the plane lies outside of the depth that the view shows, it is drawn at the end of that depth, in the size that
/// looks the same.
QRT4x4Matrix QRT3DScalePlaneRep::GetPlace(const QRT3DViewpoint& camera, const QRTRender& render) const
{
    const QRTMathPointf& eye = camera.GetOrigin();
    const bool isPerspective = camera.GetProjectionType() == QRTPerspectiveProjection;
    QRTMathPointf target = camera.GetTarget();
    float distance = camera.GetFocusDistance();
    if (isPerspective) {
        float width, height;
        render.GetWidthAndHeight(width, height);
        const float pixelsPerMillimetre = render.GetMMInSupportUnit();
        GetVizAssymTarget(camera, target);
        // Things in perspective shrink with depth, so half the scale gives twice the distance.
        distance = _inverseScale / pixelsPerMillimetre /
                   camera.GetScaleFactor(width, height, pixelsPerMillimetre, render.GetPixelRatioWH());
    }
    const float nearest = camera.GetNearPlane(), farthest = camera.GetFarPlane(), margin = 0.01f * (farthest - nearest);
    // With the near plane at 10 and the far one at 1010 the margin is 10. A distance of 2000 then
    // becomes 1000, and a growth of 0.5 keeps the apparent size. The far plane must not be nearer
    // than the near one, since std::clamp needs ordered limits.
    const float shown = std::clamp(distance, nearest + margin, farthest - margin);
    const float growth = isPerspective ? shown / distance : 1;

    QRTMathVectorf x, y, z;
    QRTMathPointf origin;
    // Only the axes are used, so that the plane faces the camera. The origin is replaced by the
    // point on the line of sight.
    camera.GetMatrix().GetComponents(x, y, z, origin);
    return {x * growth, y * growth, z * growth, QRTMathVectorf(eye + QRTMathDirectionf(target - eye) * shown)};
}

void QRT3DScalePlaneRep::DrawShading(QRTRender& render, int inside)
{
    // OkToDraw can change inside through the pointer, so the value to restore is kept first.
    const int inherited = inside;
    const QRT3DViewpoint* const camera = render.Get3DViewpoint();
    if (!camera || !OkToDraw(render, &inside))
        return;
    render.SetInside(inside);
    if (QRTRender* const placed = render.PushMatrix(GetPlace(*camera, render))) {
        placed->PushReference();
        const ::list<QRTRep>& parts = *GetChildren();
        // Index 0 is the face, which parallel views leave out.
        for (int i = camera->GetProjectionType() == QRTPerspectiveProjection ? 0 : 1; i < parts.Size(); ++i)
            parts[i]->Draw(*placed, inside);
        placed->PopReference();
        render.PopMatrix(placed);
    }
    render.SetInside(inherited);
}

/// In a parallel view the model appears the smaller the farther the focus.
void QRT3DScalePlaneRep::ComputeScaleInCylindric(QRTVizViewer* viewer) const
{
    const QRTSupport* const support = viewer ? viewer->GetSupport() : nullptr;
    if (!support)
        return;
    float width, height;
    viewer->GetGraphicSize(&width, &height);
    QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    const float pixelsPerMillimetre = support->GetMMInSupportUnit();
    const float growth = std::abs(camera.GetMatrix().GetScaling()) * pixelsPerMillimetre *
                         camera.GetScaleFactor(width, height, pixelsPerMillimetre, support->GetRatioWH());
    // Scale 0.5 and a growth of 0.01 give a focus of 200. A growth of 0 gives no finite focus, and
    // the camera stays unchanged.
    const float focus = _inverseScale / growth;
    if (!std::isfinite(focus))
        return;
    camera.BeginModification();
    camera.SetFocus(focus);
    camera.EndModification(0);
}
