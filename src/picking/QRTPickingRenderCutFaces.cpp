#include "clipping/KeptStretch.h"
#include "clipping/QRTVisFiltersStack.h"
#include "clipping/l_QRTVisFilter.h"
#include "geometry/QRT3DBoundingSphere.h"
#include "geometry/TurnNormal.h"
#include "picking/BestHits.h"
#include "picking/CutFaces.h"
#include "picking/QRTPickPathList.h"
#include "picking/QRTPickingRender.h"
#include "picking/RayTest.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/compact/FaceBoxes.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "system/As.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <cmath>

using namespace QRTInternal;

// The faces that solids get where they are cut. No surface lies there, so the walls of the solids tell.

namespace {

struct Line // in the frame of a solid
{
    QRTMathPoint from;
    QRTMathVector way;

    /// Where it meets the triangle. Neighbours compute the same number for their common side, so that it never slips through
    /// between them.
    bool Meets(const QRTMathPoint& a, const QRTMathPoint& b, const QRTMathPoint& c, double& depth) const
    {
        const QRTMathVector toA = a - from, toB = b - from, toC = c - from;
        const double ofAB = way * (toA ^ toB), ofBC = way * (toB ^ toC), ofCA = way * (toC ^ toA);
        if (!((ofAB >= 0 && ofBC >= 0 && ofCA >= 0) || (ofAB <= 0 && ofBC <= 0 && ofCA <= 0)))
            return false;
        const QRTMathVector normal = (b - a) ^ (c - a);
        const double slope = normal * way;
        depth = slope != 0 ? normal * toA / slope : 0;
        return slope != 0;
    }
};

} // namespace

void QRTPickingRender::PushFilter(QRTVisFilter* filter)
{
    _child.reset();
    const std::size_t planes = _cuts.size();
    const int letters = _filters ? _filters->GetLetters().Size() : 0;
    QRTRepRender::PushFilter(filter);
    _cutFaces->BeginFilter(_cuts.size() > planes || CutsSight(letters));
}

void QRTPickingRender::PopFilter(QRTVisFilter* filter)
{
    _child.reset();
    _cutFaces->EndFilter();
    QRTRepRender::PopFilter(filter);
}

/// What the open cuts leave of a line in this frame.
std::vector<KeptStretch> QRTPickingRender::CutLine(const QRTMathPoint& a, const QRTMathPoint& b,
                                                   bool withSupports) const
{
    std::vector<KeptStretch> kept(1);
    const auto cut = [&](const Cut& planes) {
        for (const Plane& plane : planes) {
            const double length = plane.normal.Length();
            if (!(length > 0))
                continue;
            const QRTMathVector outwards = -QRTMathVector(plane.normal) / length;
            const HalfSpace space =
                HalfSpace::Behind(QRTMathPoint(plane.point) - outwards * double{plane.margin}, outwards);
            std::vector<KeptStretch> byPlane =
                GetKeptStretches(a, b, {{space.CarryBack(_path.GetMatrix())}}, plane.margin);
            for (KeptStretch& stretch : byPlane)
                stretch.closesSolids = stretch.IsEntry();
            kept = GetCommonStretches(kept, byPlane);
        }
    };
    if (withSupports)
        cut(_supportCut);
    std::ranges::for_each(_cuts, cut);
    std::vector<KeptStretch> byFilter;
    if (HasFilters())
        for (const l_QRTVisFilter* const letter : _filters->GetLetters())
            if (letter->CutLine(a, b, *this, byFilter))
                kept = GetCommonStretches(kept, byFilter);
    return kept;
}

/// Some letter does, from this one on.
bool QRTPickingRender::CutsSight(int firstLetter) const
{
    if (!_filters || !_viewport3D || _filters->GetLetters().Size() <= firstLetter)
        return false;
    QRT4x4Matrix inverse;
    _path.GetMatrix().GetInvertedMatrix(inverse);
    const QRTMathPoint from(inverse * _cutFaces->line.from), to(inverse * _cutFaces->line.to);
    const ::list<l_QRTVisFilter>& letters = _filters->GetLetters();
    std::vector<KeptStretch> kept;
    return std::any_of(letters.begin() + firstLetter, letters.end(),
                       [&](const l_QRTVisFilter* letter) { return letter->CutLine(from, to, *this, kept); });
}

/// Where the line of sight comes out of what the open cuts take away, or also goes into it. Clicks find surfaces that lie a little
/// before a cut. Half of that counts here, so that none is left to neither.
void QRTPickingRender::FindOpenings()
{
    constexpr double Rounding = 3e-7; // of points in the frames of solids
    QRT4x4Matrix inverse;
    _path.GetMatrix().GetInvertedMatrix(inverse);
    const QRTMathPoint from(inverse * _cutFaces->line.from), to(inverse * _cutFaces->line.to);
    std::vector<CutFaces::Opening> openings;
    const auto add = [&](const std::vector<KeptStretch>& kept, bool isFarSide) {
        for (const KeptStretch& stretch : kept)
            if (stretch.closesSolids)
                openings.push_back({isFarSide ? 1 - stretch.from : stretch.from, stretch.rounding / 2 + Rounding,
                                    TurnBack(QRTMathVectorf(stretch.outwards), inverse), isFarSide});
    };
    add(CutLine(from, to, true), false);
    if (FindsFarSides())
        add(CutLine(to, from, true), true); // there it comes out on its way back
    _cutFaces->SetOpenings(openings);
}

/// Only what reaches over a cut is closed there: all others leave the line as often as they meet it.
void QRTPickingRender::FindCutOf(const QRTRep& rep, const QRT3DBoundingSphere* sphere)
{
    _isParted = false;
    if (!_viewport3D || !_cutFaces->IsInCut())
        return;
    if (!_cutFaces->KnowsOpenings())
        FindOpenings();
    _cutFaces->EndSolid();
    if (!_cutFaces->HasOpenings() || (sphere && IsLeftWhole(*sphere)))
        return;
    const SolidTurn turn = GetSolidTurn(rep);
    _cutFaces->BeginSolid(turn, _path.GetMatrix().GetDeterminant());
    _isParted = !turn.isOpen;
}

/// By planes and filters.
bool QRTPickingRender::IsLeftWhole(const QRT3DBoundingSphere& sphere) const
{
    if (!sphere.HasFinitePart() || sphere.HasInfinitePart() || sphere.GetRadiusMM() > 0 || MayBeCut(sphere))
        return false;
    float *x, *y, *z, *d;
    _viewport3D->GetPlanes(&x, &y, &z, &d);
    const QRTMathPointf& center = sphere.GetCenter();
    for (int i = std::max(_viewport3D->GetNbPlanes() - _cutPlanes, 0); i < _viewport3D->GetNbPlanes(); ++i)
        if (x[i] * center.x + y[i] * center.y + z[i] * center.z + d[i] > -sphere.GetRadius())
            return false;
    return true;
}

/// As in pictures. What is no solid is seen there from both sides.
bool QRTPickingRender::IsGoneWithSolid(const TriangleOnRay& triangle, const float* outwards) const
{
    if (_currentAttribute.GetType() != QRTGraphicAttributeSet::SolidType || !_worldViewpoint || _way.reps.empty())
        return false;
    const QRTMathPoint near(_near);
    const QRTMathVector ray(_ray), turned = -QRTMathVector(triangle.normal);
    const QRTMathPoint place = near + ray * (turned * (QRTMathPoint(triangle.a) - near) / (turned * ray));
    const QRT4x4Matrix& toWorld = _path.GetMatrix();
    const float scaling = toWorld.GetLargestScaling();
    constexpr float OverPlane = 0.006f; // clicks find surfaces nearly as far, in the frame of the part or of the cut
    const float reach = std::max(OverPlane, OverPlane / scaling);
    if (IsLeftWhole({QRTMathPointf(place), reach, 0}))
        return false;

    const SolidTurn turn = GetSolidTurn(*_way.reps.back());
    const bool contradicts = outwards && !turn.ignoresNormals && turned * QRTMathVector(QRTMathVectorf(outwards)) < 0;
    const QRTMathVector out = turned * ((turn.isInwards == contradicts ? 1 : -1) / turned.Length());
    constexpr float OfWay = 8e-6f; // to the eye, as in pictures
    const float within = OfWay * (toWorld * QRTMathPointf(place)).DistanceTo(_worldViewpoint->GetOrigin()) / scaling;
    const std::vector<KeptStretch> kept = CutLine(place + out * reach, place - out * within, _isSupportCutOn);
    return !kept.empty() && kept.front().from == 0 && kept.back().to < 1;
}

bool QRTPickingRender::IsClosedAtCut() const
{
    return _isParted && _isEnabled && _currentAttribute.GetType() == QRTGraphicAttributeSet::SolidType;
}

/// Counts the triangles that the line of sight meets. By their normals, or else by the way that they turn, it goes into the
/// solid or out of it.
template <class ForEachTriangle>
void QRTPickingRender::AddWalls(const SurfaceArrays& surface, bool isFace, ForEachTriangle forEachTriangle)
{
    QRT4x4Matrix inverse;
    _path.GetMatrix().GetInvertedMatrix(inverse);
    const QRTMathPoint from(inverse * _cutFaces->line.from), to(inverse * _cutFaces->line.to);
    const Line line{from, to - from};
    forEachTriangle(RaySegment{QRTMathPointf(from), QRTMathPointf(to)}, [&](unsigned i, unsigned j, unsigned k,
                                                                            int number) {
        if (std::max({i, j, k}) >= surface.vertexFloats)
            return false;
        const auto get = [](const float* at) { return QRTMathPoint(QRTMathPointf(at)); };
        const QRTMathPoint a = get(surface.vertices + i), b = get(surface.vertices + j), c = get(surface.vertices + k);
        double depth;
        if (!line.Meets(a, b, c, depth))
            return false;
        QRTMathVector outwards = (b - a) ^ (c - a);
        const float* const normal = surface.normal             ? surface.normal
                                    : i < surface.normalFloats ? surface.normals + i
                                                               : nullptr;
        if (normal && !_cutFaces->IgnoresNormals() && outwards * QRTMathVector(QRTMathVectorf(normal)) < 0)
            outwards = -outwards;
        _cutFaces->AddWall(depth, (outwards * line.way > 0) != surface.isInsideOut, IsSeenThrough(), [&] {
            auto hit = QRTMake<QRTPickPath>(_path);
            hit->SetZBuffer(1);
            hit->SetPriority(GetPriority(OtherHit));
            hit->SetDimension(DimensionOfSurface);
            hit->SetId(number);
            LoadElements(*hit);
            return CutFaces::Solid{hit, _way.reps, isFace};
        });
        return false;
    });
}

void QRTPickingRender::AddWallsOf(QRTViz3DFace& face)
{
    const QRTVizVertexBuffer* const buffer = _currentVertexBuffer;
    if (!IsClosedAtCut() || !buffer || !buffer->GetVertices())
        return;
    const bool hasNormals = buffer->GetNormals();
    const SurfaceArrays surface{buffer->GetVertices(), FloatsOfVertex * buffer->GetNumberOfVertices(),
                                buffer->GetNormals(), hasNormals ? FloatsOfVertex * buffer->GetNumberOfNormals() : 0,
                                face.GetNormal()};
    AddWalls(surface, true, [&](const RaySegment& line, auto use) {
        const FaceBoxes* const boxes = FaceBoxes::Get(face, *buffer);
        if (!boxes)
            ForEachTriangle(face, use);
        else if (boxes->IsReady())
            WithTriangleLists(face, [&](const auto& lists) { return boxes->ForEachNear(lists, {&line, 1}, use); });
    });
}

void QRTPickingRender::AddWallsOf(QRT3DBoundingGP& shape)
{
    if (!IsClosedAtCut())
        return;
    const SurfaceLists lists(shape);
    const auto count = [](int value) { return static_cast<unsigned>(value); };
    const auto* const pipe = As<QRT3DCurvedPipeGP>(&shape);
    const SolidTurn turn = pipe ? pipe->GetTurn() : SolidTurn();
    const float* const normals = turn.ignoresNormals ? nullptr : lists.normals;
    if (lists.vertices)
        AddWalls({lists.vertices, count(lists.vertexFloats), normals, normals ? count(lists.normalFloats) : 0, nullptr,
                  turn.isInwards},
                 false, [&](const RaySegment&, auto use) { GetTriangleLists(lists).ForEach(use); });
}

/// The line that found the cut runs beside the ray.
double QRTPickingRender::FindDepthOfCut(double onLine, const QRTMathVector& outwards) const
{
    constexpr double Edgeways = 1e-3; // there both may meet it far apart
    const QRTMathPoint from(_cutFaces->line.from), near(_whole.near);
    const QRTMathVector ray = QRTMathPoint(_whole.far) - near,
                        toCut = from + (QRTMathPoint(_cutFaces->line.to) - from) * onLine - near;
    const double slope = outwards * ray;
    return std::abs(slope) > Edgeways * outwards.Length() * ray.Length() ? outwards * toCut / slope : onLine;
}

/// In the frames of the solids that they close.
void QRTPickingRender::AddCutFaces()
{
    for (const CutFaces::Face& face : _cutFaces->TakeFaces()) {
        const auto held = QRTMake<QRTPickPath>(*face.solid.hit); // several cuts may end at the same wall
        QRTPickPath& hit = *held;
        QRT4x4Matrix inverse;
        hit.GetMatrix().GetInvertedMatrix(inverse);
        const QRTMathDirectionf normal(TurnBack(face.opening.outwards, hit.GetMatrix()));
        const double depth = FindDepthOfCut(face.opening.depth, QRTMathVector(face.opening.outwards));
        const QRTMathPoint near(_whole.near);
        hit.SetIntersection(inverse * QRTMathPointf(near + (QRTMathPoint(_whole.far) - near) * depth));
        hit.SetDirection(normal);
        hit.SetDeep(static_cast<float>(depth));
        if (_list.GetPathCount() >= _list.GetMaxPickLimit() && !_bestHits->MakeRoomFor(hit))
            continue;
        hit.AddRef();
        _bestHits->Add(hit, face.solid.way);
        const bool showsItsWall = face.solid.isOfFaces && hit.IsSeenThrough();
        if (HasOneHitForEachFace() && !showsItsWall)
            _bestHits->DropDeeperOf(hit);
        if (face.solid.isOfFaces)
            hit.Load(-1);
    }
}
