/*
 * Keeps what it takes to draw the picture in a mirror: its plane, the reflection, the inverse and
 * a border round its surface. Update works these out from the rep and an optional matrix, so it
 * has to run again when either changes. FindPartOfWindow projects the border to find the pixels
 * concerned, and CreateMirrorViewpoint reflects a viewpoint. If the rep is gone, these two give an
 * empty result and Update leaves the old values.
 */
#include "environments/QRT3DMirrorData.h"

#include "clipping/PolygonCuts.h"
#include "geometry/BoxRound.h"
#include "mathematics/QRTMathDirection.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DMirrorRep.h"
#include "reps3d/QRTVizBasePathElementRep.h"
#include "support/PaperScale.h"
#include "support/QRTSupport.h"
#include "system/As.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <limits>

using namespace QRTInternal;

namespace {

// A point x goes to x - 2n(n·x) + 2n(n·p), so the normal must have length 1. For the plane z = 5
// the shift is 10, and z = 7 goes to 3. Doubles keep digits that floats would lose far from the
// origin.
QRT4x4Matrix MakeReflection(const QRTMathPointf& point, const QRTMathVectorf& normal)
{
    const QRTMathVector n(normal.x, normal.y, normal.z), p(point.x, point.y, point.z);
    const auto reflect = [&n](const QRTMathVector& v) {
        const QRTMathVector image = v - n * (2 * (n * v));
        return QRTMathVectorf(static_cast<float>(image.x), static_cast<float>(image.y), static_cast<float>(image.z));
    };
    const QRTMathVector shift = n * (2 * (n * p));
    return QRT4x4Matrix(
        reflect({1, 0, 0}), reflect({0, 1, 0}), reflect({0, 0, 1}),
        QRTMathVectorf(static_cast<float>(shift.x), static_cast<float>(shift.y), static_cast<float>(shift.z)));
}

/// A closed way along all edges of its box.
Polygon GoRound(QRT3DMirrorGP& surface, const QRT4x4Matrix* matrix)
{
    int allocated, count;
    float* vertices;
    surface.GetVertices(&allocated, &vertices, &count);
    // The count is of floats, three to a vertex.
    if (count < 3)
        return {};
    BoxRound<QRTMathPointf> box;
    for (int i = 0; i < count; i += 3)
        box.Add(QRTMathPointf(vertices + i));
    const auto& [low, high] = box;
    // Corner 5 = 4 + 1 is high in x and z. Each step changes one bit and so follows an edge. With
    // the way back to corner 0 there are 16 steps for 12 edges, four of them taken twice.
    constexpr int Corners[] = {0, 1, 3, 2, 0, 4, 5, 7, 6, 4, 5, 1, 3, 7, 6, 2}; // a bit for each axis: the high side
    Polygon way;
    for (const int corner : Corners) {
        const QRTMathPointf point(corner & 1 ? high.x : low.x, corner & 2 ? high.y : low.y,
                                  corner & 4 ? high.z : low.z);
        way.emplace_back(matrix ? *matrix * point : point);
    }
    return way;
}

} // namespace

QRT3DMirrorData::QRT3DMirrorData(QRT3DMirrorRep* rep, QRTRepPath* path, const QRT4x4Matrix* matrix)
    : _rep(rep), _path(QRTRef<QRTRepPath>::Take(path ? new QRTRepPath(*path) : nullptr))
{
    Update(matrix);
}

QRT3DMirrorRep* QRT3DMirrorData::GiveRep() const
{
    // The cast holds because the constructor takes nothing but a QRT3DMirrorRep.
    return static_cast<QRT3DMirrorRep*>(_rep.GiveRep());
}

void QRT3DMirrorData::Update(const QRT4x4Matrix* matrix)
{
    const QRT3DMirrorRep* const rep = GiveRep();
    if (!rep)
        return;
    rep->GetMirrorCoord(_clipPoint, _clipNormal);
    _border = GoRound(rep->GetSurface(), matrix);
    if (matrix) {
        _clipPoint = *matrix * _clipPoint;
        _clipNormal = QRTMathDirectionf(*matrix * _clipNormal);
    }
    // Point and normal must have gone through the matrix by now, or the reflection would be in the
    // wrong coordinates.
    _reflection = MakeReflection(_clipPoint, _clipNormal);
    _reflection.GetInvertedMatrix(_inverse);
    if (matrix) {
        QRT4x4Matrix toRep;
        matrix->GetInvertedMatrix(toRep);
        // Read from the right: undo the reflection, then go from the model back to the rep.
        _inverse = toRep * _inverse;
    }
}

void QRT3DMirrorData::GetClippingPlane(QRTMathPointf& point, QRTMathVectorf& normal) const
{
    point = _clipPoint;
    normal = _clipNormal;
}

int QRT3DMirrorData::IsBlurred() const
{
    const QRT3DMirrorRep* const rep = GiveRep();
    // The result is the number of passes, or 0 without blurring.
    return rep && rep->GetBlurringLevel() != 0 ? static_cast<int>(rep->GetBlurringNumPass()) : 0;
}

int QRT3DMirrorData::IsLinkToGP(const QRT3DMirrorGP* gp) const
{
    const QRT3DMirrorRep* const rep = GiveRep();
    return rep && rep->IsLinkToGP(gp);
}

QRT2DBoundingBox QRT3DMirrorData::FindPartOfWindow(const QRT3DViewpoint& view, const QRTSupport& support) const
{
    const QRT3DMirrorRep* const rep = GiveRep();
    if (!rep)
        return {};
    float width, height;
    support.GetWidthAndHeight(width, height);
    const float millimetre = support.GetMMInSupportUnit();
    Polygon seen = _border;
    if (view.GetProjectionType() == QRTPerspectiveProjection) {
        constexpr double OfNearPlane = 0.1; // grounds are also seen before it
        constexpr double Rounding = 1e-6;   // of places far from the origin
        const QRTMathPoint eye = view.GetExactOrigin();
        const QRTMathVector sight(view.GetSightDirection());
        // Points behind the eye would be projected to the wrong side, so the border is cut in
        // front of it. With a near plane at 10 and an eye 5,000,000 from the origin the limits are
        // 1 and 5, and 5 wins.
        const double nearest = std::max(OfNearPlane * view.GetNearPlane(), Rounding * QRTMathVector(eye).Length());
        Clip(seen, HalfSpace::Behind(eye + sight * nearest, -sight));
    }
    if (seen.empty())
        return {};
    BoxRound<QRTMathPoint2Df> box;
    for (const QRTMathPoint& point : seen) {
        QRTMathPoint2Df pixel;
        view.ComputePixelFromModel(QRTMathPointf(point), pixel, width, height, millimetre, support.GetRatioWH());
        box.Add(pixel);
    }
    constexpr float Lines = 24;        // they are wide, and edges grow faint where others are near
    constexpr float OfLevel = 0.0025f; // of the height: see SmoothTexture.fx
    // Room for wide lines and for the blur: level 4 in a window 1000 high adds 10 to each side.
    const float around = Lines * GetPaperScale(millimetre) + OfLevel * rep->GetBlurringLevel() * height;
    const float left = std::max(box.low.x - around, 0.f), right = std::min(box.high.x + around, width);
    const float top = std::max(box.low.y - around, 0.f), bottom = std::min(box.high.y + around, height);
    // A mirror wholly outside the window ends with its sides crossed, which gives the empty box.
    return left < right && top < bottom ? QRT2DBoundingBox(left, right, top, bottom) : QRT2DBoundingBox();
}

QRT3DViewpoint* QRT3DMirrorData::CreateMirrorViewpoint(const QRT3DViewpoint& source, QRT3DBagRep* bag) const
{
    const QRT3DMirrorRep* const rep = GiveRep();
    if (!rep)
        return nullptr;
    auto* const mirrored = new QRT3DViewpoint(source);
    // Chosen reps take the place of the source's content, and the bag is added to them alone.
    // Without a choice all children of the source are shown and the bag is left out.
    if (QRT3DBagRep* const chosen = rep->GetMirroredReps()) {
        for (QRTRep* const part : *chosen->GetChildren())
            if (auto* const element = QRTInternal::As<QRTVizBasePathElementRep>(part))
                element->FollowPath(); // it may have moved
        mirrored->AddRep(chosen);
        if (bag)
            mirrored->AddRep(bag);
    } else {
        for (QRTRep* const child : *source.GetBag().GetChildren())
            mirrored->AddRep(static_cast<QRT3DRep*>(child));
    }
    const QRTMathDirectionf sight = _reflection * source.GetSightDirection(),
                            up = _reflection * source.GetUpDirection();
    const QRTMathPointf eye = _reflection * source.GetOrigin();
    mirrored->BeginModification();
    if (source.IsProjectionDirection()) {
        mirrored->Set(eye, _reflection * source.GetProjectionDirection(), up);
        mirrored->SetProjectionDirection(sight);
    } else {
        mirrored->Set(eye, sight, up);
    }
    mirrored->SetIndirectAxisMode(); // a reflection turns the frame
    mirrored->EndModification(0);
    return mirrored;
}
