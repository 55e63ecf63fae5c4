/*
 * Pairs the elements of one scene with those of another that lie in the same place. DoMapping puts
 * the reference scene alone into a hidden parallel view and walks the bags of the mapped scene.
 * For each body face, or for a whole cylinder, pipe or custom rep, it takes one triangle, looks
 * along its normal at its middle and picks. The front of the hit list gives the partner, which
 * goes into parallel lists and may lend its colour. The depth of the view must be set before each
 * pick, and the place of the bag as well.
 */
#include "picking/QRTRepMapping.h"

#include "picking/QRTPickingRender.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/SurfaceLists.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCurvedPipeRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRT3DCylinderRep.h"
#include "reps3d/QRT3DGeomRep.h"
#include "system/As.h"
#include "viewpoints/QRT3DViewpoint.h"

using namespace QRTInternal;

namespace {

constexpr int Size = 300; // of the picture that nobody sees
// Faces count from 0, so -1 can't be mistaken for one of them.
constexpr int WholeRep = -1;
constexpr float UsualDepth = 0.6f, SagsOfDepth = 3;

// The list points into the vector. It may be filled only when the vector has stopped growing, as
// push_back can move the numbers.
void FillList(std::vector<int>& numbers, list<int>& pointers)
{
    pointers.RemoveAll();
    for (int& number : numbers)
        pointers.Append(&number);
}

} // namespace

QRTRepMapping::QRTRepMapping() : _support(Size, Size, nullptr), _viewpoint(QRTMake<QRT3DViewpoint>())
{
    constexpr int NearAndFarByValues = 3;
    _viewpoint->BeginModification(); // nobody is to hear of it
    _viewpoint->SetProjectionType(QRTParallelProjection);
    _viewpoint->SetClippingMode(NearAndFarByValues);
    _viewpoints.Append(_viewpoint.Get());
}

QRTRepMapping::~QRTRepMapping() = default;

HRESULT QRTRepMapping::DoColorMapping(int on)
{
    // Pick reads this at each hit, so it has to be set before DoMapping. Pairs found earlier
    // aren't coloured afterwards.
    _mapsColors = on;
    return S_OK;
}

HRESULT QRTRepMapping::GetMapping(const list<QRTRep>** pickedReps, const list<int>** pickedElements,
                                  const list<QRTRep>** mappedReps, const list<int>** mappedElements) const
{
    *pickedReps = &_pickedReps;
    *pickedElements = &_pickedElements;
    *mappedReps = &_mappedReps;
    *mappedElements = &_mappedElements;
    return S_OK;
}

HRESULT QRTRepMapping::DoMapping(QRT3DBagRep* reference, QRT3DBagRep* mapped)
{
    // Fails before anything is cleared, so the results of the mapping before stay.
    if (!reference || !mapped)
        return E_FAIL;
    _pickedReps.RemoveAll();
    _mappedReps.RemoveAll();
    _pickedNumbers.clear();
    _mappedNumbers.clear();
    // Only the reference is in the view, and only during the walk, so a pick can't find the mapped
    // scene itself.
    _viewpoint->AddRep(reference);
    Map(*mapped, QRT4x4Matrix());
    _viewpoint->RemoveRep(reference);
    FillList(_pickedNumbers, _pickedElements);
    FillList(_mappedNumbers, _mappedElements);
    return S_OK;
}

// --- Elements --------------------------------------------------------------------------------------------------------

void QRTRepMapping::Map(QRT3DBagRep& bag, const QRT4x4Matrix& place)
{
    // A bag without a matrix hands on the place of its parent.
    const QRT4x4Matrix own = bag.GetMatrix() ? *bag.GetMatrix() * place : place;
    for (QRTRep* child : *bag.GetChildren()) {
        // Set again for each child, because the walk through an inner bag leaves its own place
        // here.
        _place = own;
        if (auto* const inner = As<QRT3DBagRep>(child)) {
            Map(*inner, own);
        } else if (auto* const pipe = As<QRT3DCurvedPipeRep>(child)) {
            SetDepthOfSag(pipe->GetSag(0));
            Map(*pipe, pipe->GeomCurvedPipe(), WholeRep);
        } else if (auto* const cylinder = As<QRT3DCylinderRep>(child)) {
            SetDepthOfSag(cylinder->GeomSag());
            Map(*cylinder, cylinder->GeomCylinder(), WholeRep);
        } else if (auto* const custom = As<QRT3DCustomRep>(child)) {
            Map(*custom);
        } else if (auto* const body = As<QRT3DGeomRep>(child)) {
            Map(*body);
        }
    }
}

/// One of its primitives stands for all.
void QRTRepMapping::Map(QRT3DCustomRep& rep)
{
    SetDepth(UsualDepth);
    // Goes on past primitives that are null, have no usable triangle or hit nothing, and stops at
    // the first that finds a partner.
    for (int i = 0; i < rep.GetGPSize(); ++i)
        if (Map(rep, rep.GetGP(i), WholeRep))
            return;
}

void QRTRepMapping::Map(QRT3DGeomRep& rep)
{
    SetDepthOfSag(rep.GeomSag());
    // A face that finds no partner gets no entry, so positions in the lists don't match face
    // numbers.
    for (int i = 0; i < rep.GeomNumberOfFaces(); ++i)
        Map(rep, rep.GeomFace(i), i);
}

bool QRTRepMapping::Map(QRT3DRep& rep, QRTGraphicPrimitive* primitive, int element)
{
    Triangle triangle;
    return primitive && FindTriangle(*primitive, triangle) && Pick(triangle, rep, element);
}

/// The first one. Of cylinders and pipes it stands on their side.
bool QRTRepMapping::FindTriangle(QRTGraphicPrimitive& primitive, Triangle& triangle)
{
    if (auto* const cylinder = As<QRT3DCylinderGP>(&primitive)) {
        float *points = nullptr, *normals = nullptr, axis[3], direction[3];
        int count = 0;
        cylinder->Get(&points, &count, &normals, axis, direction);
        if (!points || count < 2)
            return false;
        const QRTMathPointf first(points);
        // Two neighbouring points and the first one moved along the axis. Points (1, 0, 0) and (0,
        // 1, 0) with an axis of (0, 0, 5) give (1, 0, 0), (1, 0, 5) and (0, 1, 0).
        triangle = {{first, first + QRTMathVectorf(axis), QRTMathPointf(points + 3)}};
        return true;
    }
    if (auto* const pipe = As<QRT3DCurvedPipeGP>(&primitive)) {
        float *spine = nullptr, *rings = nullptr, *start = nullptr, *end = nullptr, curvature = 0;
        int ringCount = 0, size = 0;
        pipe->Get(&spine, &ringCount, &rings, &size, &start, &end, &curvature);
        if (!rings || ringCount < 2 || size < 2)
            return false;
        // The rings stand one after the other with three floats a point. With 8 points in a ring
        // the second ring starts at float 24.
        triangle = {{QRTMathPointf(rings), QRTMathPointf(rings + 3 * size), QRTMathPointf(rings + 3)}};
        return true;
    }
    auto* const face = As<QRT3DFaceGP>(&primitive);
    if (!face)
        return false;
    const SurfaceLists lists(*face);
    // The first three indices make a triangle in a fan, a strip and a plain list alike, so
    // whichever exists will do.
    const int* const indices = lists.fanCount > 0        ? lists.fans
                               : lists.stripCount > 0    ? lists.strips
                               : lists.triangleCount > 0 ? lists.triangles
                                                         : nullptr;
    if (!indices || !lists.vertices)
        return false;
    for (int i = 0; i < 3; ++i) {
        // Indices count floats, not vertices. Index 9 is the fourth vertex and reads floats 9 to
        // 11, so there must be at least 12.
        if (indices[i] < 0 || indices[i] + 2 >= lists.vertexFloats)
            return false;
        triangle.corners[i] = QRTMathPointf(lists.vertices + indices[i]);
    }
    return true;
}

// --- Picks -----------------------------------------------------------------------------------------------------------

/// Programs that bring their own triangles seldom say how exact these are.
void QRTRepMapping::SetDepthOfSag(float sag)
{
    // A sag of 0.1 gives a depth of 0.3, and a sag of 0 or less gives 0.6.
    SetDepth(sag > 0 ? SagsOfDepth * sag : UsualDepth);
}

/// What lies so near to the element, before or behind it.
void QRTRepMapping::SetDepth(float depth)
{
    // The view is placed on the triangle itself, so the near value has to be negative to reach
    // what lies on the other side. The values stay until the next call, and all faces of a body
    // share them.
    _viewpoint->SetBoundedNear(-depth);
    _viewpoint->SetClippingValue(-depth, depth);
    _viewpoint->SetFocus(depth);
}

bool QRTRepMapping::Pick(const Triangle& triangle, QRT3DRep& mapped, int element)
{
    const QRTMathPointf a = _place * triangle.corners[0], b = _place * triangle.corners[1],
                        c = _place * triangle.corners[2];
    // The mean of the three corners, which lies within the triangle and off its edges: (0, 0, 0),
    // (3, 0, 0) and (0, 3, 0) give (1, 1, 0).
    const QRTMathPointf middle = a + ((b - a) + (c - a)) / 3;
    // The cross product of two edges is the normal. The first edge is at right angles to it and so
    // can serve as the up direction.
    _viewpoint->Set(middle, QRTMathDirectionf((b - a) ^ (c - a)), QRTMathDirectionf(b - a));

    QRTPickPathList hits;
    // Picks at the centre of the picture, where the middle of the triangle appears.
    QRTPickingRender render(_support, Size / 2, Size / 2, 1, 1, hits);
    render.SetViewMode(2, 0); // faces alone
    render.StopAfterFirstPick(1);
    _support.DrawWithRender(render, _viewpoints);
    if (hits.GetPathCount() == 0)
        return false;

    const QRTPickPath& hit = *(*hits.GetPickPathList())[0];
    const list<int>& elements = hit.GetSubElementList();
    // The last rep of the path is the innermost one, and the last sub-element below is chosen in
    // the same way.
    QRTRep* const picked = hit[hit.Size() - 1];
    if (!picked)
        return false;
    const int pickedElement = elements.IsEmpty() ? WholeRep : *elements[elements.Size() - 1];
    // The four lists grow together, so one index stands for one pair in all of them.
    _pickedReps.Append(picked);
    _pickedNumbers.push_back(pickedElement);
    _mappedReps.Append(&mapped);
    _mappedNumbers.push_back(element);
    if (_mapsColors)
        CopyColor(*picked, pickedElement, mapped, element);
    return true;
}

void QRTRepMapping::CopyColor(QRTRep& picked, int pickedElement, QRT3DRep& mapped, int element) const
{
    QRTGraphicAttributeSet source;
    if (const auto* const body = As<QRT3DGeomRep>(&picked)) {
        // Without a readable face attribute there is no colour to copy, but the pair stays in the
        // lists.
        if (FAILED(body->GetGeomFaceAttribut(pickedElement, source)))
            return;
    } else if (const auto* const custom = As<QRT3DCustomRep>(&picked)) {
        source = custom->GetAttribut(pickedElement);
    } else if (picked.IsAKindOf(QRT3DCylinderRep::MetaObject()) || picked.IsAKindOf(QRT3DCurvedPipeRep::MetaObject())) {
        source = picked.GetGraphicAttributeSet();
    } else {
        return;
    }
    // Works on a copy of the target's look and changes the colour alone, so its other settings
    // stay.
    const auto takeColor = [&](QRTGraphicAttributeSet look) {
        look.SetColor(source.GetColor());
        look.SetColorRGBA(source.GetColorWord());
        return look;
    };
    QRTGraphicAttributeSet look;
    auto* const body = As<QRT3DGeomRep>(&mapped);
    // If the face attribute of a body can't be read, the body stays as it is. The branch for the
    // whole rep is only for the other classes.
    if (body && SUCCEEDED(body->GetGeomFaceAttribut(element, look)))
        body->SetGeomFaceAttribut(element, takeColor(look));
    else if (!body)
        mapped.SetGraphicAttributeSet(takeColor(mapped.GetGraphicAttributeSet()));
}
