/*
 * Builds a cylinder's outline from one circle and its axis, without a table of edges. Each point
 * of the ring is stored with its partner on the second circle and its normal; the computation then
 * tests these against the eye and links the chosen pieces into a closed loop, or draws one circle.
 * The viewing parameters and a cylinder must be there before it runs.
 */
#include "outlines/QRT3DCylinderOutlineBuilder.h"

#include "outlines/SilhouetteOfRing.h"
#include "primitives3d/QRT3DCylinderGP.h"

void QRT3DCylinderOutlineBuilder::AddSurface(QRT3DBoundingGP& surface)
{
    if (!surface.IsAKindOf(QRT3DCylinderGP::MetaObject()))
        return QRTOutlineBuilder::AddSurface(surface);
    float *points = nullptr, *normals = nullptr, axis[3], direction[3];
    int count = 0;
    static_cast<QRT3DCylinderGP&>(surface).Get(&points, &count, &normals, axis, direction);
    AddTesselation(points, count, normals, axis, direction);
}

void QRT3DCylinderOutlineBuilder::AddTesselation(const float* points, int count, const float* normals,
                                                 const float* axisVector, const float* axisDirection)
{
    // Bad input returns before the ring is cleared, so the former cylinder stays.
    if (!points || count <= 0 || !normals || !axisVector || !axisDirection)
        return;
    _ring.clear();
    for (int i = 0; i < count; ++i) {
        const QRTMathPointf point(points + 3 * i);
        _ring.push_back({point, point + QRTMathVectorf(axisVector), QRTMathVectorf(normals + 3 * i)});
    }
    _axis = QRTMathVectorf(axisDirection);
}

bool QRT3DCylinderOutlineBuilder::IsSideSeen(int i) const
{
    // The sum of both normals stands for the flat strip between the points; its length doesn't
    // matter to IsSeen. Strip 0 lies between the last point and point 0.
    const Point &before = _ring[GetBefore(i)], &point = _ring[i];
    return IsSeen(before.normal + point.normal, point.first);
}

void QRT3DCylinderOutlineBuilder::AddCircle(QRTMathPointf Point::*circle)
{
    for (int i = 0; i < GetCount(); ++i)
        AddOutline(_ring[i].*circle, _ring[(i + 1) % GetCount()].*circle);
}

void QRT3DCylinderOutlineBuilder::AddArc(QRTMathPointf Point::*circle, int from, int to, bool isSeen)
{
    while (from != to) {
        const int next = isSeen ? GetBefore(from) : (from + 1) % GetCount();
        AddOutline(_ring[from].*circle, _ring[next].*circle);
        from = next;
    }
}

void QRT3DCylinderOutlineBuilder::ComputeOutlines()
{
    if (GetCount() < 2)
        return;
    ClearOutlines();
    auto [away, back] =
        QRTInternal::FindSilhouette(GetCount(), [this](int i) { return IsSeen(_ring[i].normal, _ring[i].first); });
    // The axis leads from the first end to the second one
    const bool isSecondSeen = IsSeen(_axis, _ring[0].second), isFirstTurned = IsSeen(_axis, _ring[0].first);
    // The axis points out of the second end but into the body at the first, hence the opposite
    // tests.
    if (away == back) {
        if (!isFirstTurned)
            AddCircle(&Point::first);
        else if (isSecondSeen)
            AddCircle(&Point::second);
        return; // else the eye is inside
    }
    // Between two points the side is flat
    if (IsSideSeen(back))
        back = GetBefore(back);
    if (!IsSideSeen(away))
        away = GetBefore(away);
    // The four calls close one loop. A visible end gets the strips passed going forward from away
    // to back, a hidden end the remaining ones.
    AddArc(&Point::first, away, back, isFirstTurned);
    AddOutline(_ring[back].first, _ring[back].second, _ring[back].normal);
    AddArc(&Point::second, back, away, isSecondSeen);
    AddOutline(_ring[away].second, _ring[away].first, _ring[away].normal);
}
