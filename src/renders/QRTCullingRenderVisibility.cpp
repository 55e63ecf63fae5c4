/*
 * Decides whether a rep, a sphere or a face is worth drawing, and tells the display list what it
 * needs to close the solids that a cut opens. The IsDrawable calls for reps note the rep in
 * _testedRep, choose its stream through SetCurrentAttribute and begin its solid. IsToSmall reads
 * that rep and the stream in _elementType, so its answer depends on the calls before it. It tests
 * the size first, then the see-through plane, then the occlusion maps. GetRadius serves the tests
 * of view, size and occlusion.
 */
#include "clipping/BeyondCut.h"
#include "clipping/CutOrder.h"
#include "foundation/OwnPrimitive.h"
#include "foundation/QRTLeafContent.h"
#include "mathematics/QRTMathPlane.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/SolidWalls.h"
#include "renders/Occlusion.h"
#include "renders/QRTCullingRender.h"
#include "renders/QRTPooledDisplayList.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRTVizVertexBufferRep.h"
#include "support/QRTSupport.h"
#include "system/As.h"
#include "tessellation/QRTSurfacicRep.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRT3DViewport.h"

#include <algorithm>
#include <cmath>
#include <utility>

// What can be seen: in the view, large enough, before the see-through plane, and not behind the occlusion maps.

using QRTInternal::CutOrder, QRTInternal::Occlusion, QRTInternal::OwnPrimitive;

namespace {

bool IsFinite(const QRT3DBoundingSphere& sphere)
{
    return sphere.HasFinitePart() && !sphere.HasInfinitePart();
}

/// Nothing of it lies over the scene, or shows where it is covered.
bool IsSeenOnlyInDepth(const QRTRep& rep)
{
    if (rep.ViewMode(QRTViewMode::HiddenEdges, nullptr))
        return false;
    // A group passes only if all that hangs below it does. An empty one passes, and so does a leaf
    // that lists no pieces.
    if (const list<QRTRep>* const children = rep.GetChildren())
        return std::ranges::all_of(*children, [](const QRTRep* child) { return IsSeenOnlyInDepth(*child); });
    QRTLeafContent content;
    if (!rep.GetLeafContent(content))
        return rep.GetGraphicAttributeSet().GetType() != QRTGraphicAttributeSet::PlainType;
    return std::ranges::all_of(content.pieces, [](const QRTLeafPiece& piece) {
        return piece.look.GetType() != QRTGraphicAttributeSet::PlainType;
    });
}

} // namespace

/// What keeps its size on the screen counts with its length in the model, in the direction where that is longest.
float QRTCullingRender::GetRadius(const QRT3DBoundingSphere& sphere) const
{
    constexpr float Nothing = 1e-6f;
    if (sphere.GetRadiusMM() <= Nothing)
        return sphere.GetRadius();
    float depth = std::abs(_camera.GetDepth(sphere.GetCenter())); // in the direction that grows most
    const QRT4x4Matrix toScene = GetProduct();
    // A uniform scaling leaves depth alone. Otherwise it grows by the ratio of the largest scaling
    // to the smallest: axes scaled by 2, 1 and 0.5 give 2 * 2 = 4, since the inverse matrix scales
    // by up to 1 / 0.5 = 2.
    if (const float largest = toScene.GetLargestScaling(); largest != toScene.GetScaling()) {
        QRT4x4Matrix fromScene;
        toScene.GetInvertedMatrix(fromScene);
        depth *= largest * fromScene.GetLargestScaling();
    }
    // At depth 0 the product would be 0 and the part of fixed size would vanish, so 1 takes its
    // place.
    const float millimetre = depth == 0 ? 1 : depth * _scaleFactor;
    return sphere.GetRadius() + sphere.GetRadiusMM() * millimetre * _pixelsPerMillimetre;
}

int QRTCullingRender::IsDrawable(const QRTGraphicAttributeSet& attributes, const QRTRep& rep, QRTGraphicMaterial*)
{
    _testedRep = &rep;
    if (IsCutAway(rep))
        return 0;
    SetCurrentAttribute(attributes);
    BeginSolid(rep);
    return 1;
}

int QRTCullingRender::IsDrawable(const QRTGraphicAttributeSet& attributes, const QRT3DBoundingSphere& sphere,
                                 const QRTRep& rep, QRTGraphicMaterial*)
{
    _testedRep = &rep;
    // Tested before SetCurrentAttribute, so that a rep that is left out neither changes the stream
    // nor begins a solid.
    if (!_viewport3D || !IsInView(sphere) || IsCutAway(rep))
        return 0;
    SetCurrentAttribute(attributes);
    BeginSolid(rep);
    return 1;
}

/// Faces out of sight close the cut of their solid, too.
int QRTCullingRender::IsDrawable(const QRTGraphicAttributeSet& attributes, const float* center, float radius,
                                 int element)
{
    // With a cut open, the base class is not asked about centre and radius, and every element
    // passes.
    if (_openCuts.empty())
        return QRTRepRender::IsDrawable(attributes, center, radius, element);
    SetCurrentAttribute(attributes);
    return 1;
}

/// Lines that lie in the plane of a cut would stay.
bool QRTCullingRender::IsCutAway(const QRTRep& rep) const
{
    // One cut that removes the whole rep is enough. IsA3DRep has to be tested before EndsIn, which
    // casts without asking.
    return !_openCuts.empty() && !_furtive && rep.IsA3DRep() && !rep.GetChildren() &&
           std::ranges::any_of(_openCuts,
                               [&](const OpenCut& cut) { return EndsIn(QRTSectionTree::Removed, cut, rep); });
}

bool QRTCullingRender::EndsIn(QRTSectionTree::Answer answer, const OpenCut& cut, const QRTRep& rep) const
{
    // The matrices lead from the rep through the scene into the space of the cut, where its tree
    // holds.
    return QRTInternal::EndsIn(answer, cut.tree, GetProduct() * cut.fromScene, rep,
                               static_cast<const QRT3DRep&>(rep).GetBoundingElement());
}

/// Of its outlines, where these are shown and it has no edges.
static QRTGraphicAttributeSet GetLookOfEdges(const QRTRep& rep, bool withOutlines, bool areFacesLit)
{
    if (const auto* const body = QRTInternal::As<QRTSurfacicRep>(&rep))
        return withOutlines ? body->GetLineLook(areFacesLit) : *body->GeomEdgeAttributes();
    QRTLeafContent content;
    content.withOutlines = withOutlines;
    content.areFacesLit = areFacesLit;
    const bool isKnown = rep.GetLeafContent(content);
    const auto* const refinable = isKnown ? nullptr : QRTInternal::As<QRTVizVertexBufferRep>(&rep);
    // Reached with a refinable rep only if its leaf content is not known. It needs faces, and
    // edges too unless outlines are wanted.
    if (refinable && refinable->GetSet(QRTVizFaces) && (withOutlines || refinable->GetSet(QRTVizEdges)))
        return refinable->GetOutlineLook(areFacesLit);
    const QRTLeafPiece* const edge = QRTInternal::FindEdge(content.pieces);
    return edge ? edge->look : QRTGraphicAttributeSet();
}

/// Of its finest level. Those of bodies as they hold them, since these are drawn.
static std::vector<QRTLeafPiece> GetFaces(const QRTRep& rep)
{
    QRTLeafContent content;
    if (const auto* const body = QRTInternal::As<QRTSurfacicRep>(&rep)) {
        // Faces without geometry or without a look are left out, so places in the list may differ
        // from the body's face numbers.
        for (int i = 0; i < body->GeomNumberOfFaces(); ++i)
            if (body->GeomFace(i) && body->GeomFaceAttribut(i))
                content.pieces.push_back({body->GeomFace(i), QRTDrawFace3D, 0, *body->GeomFaceAttribut(i)});
    } else if (rep.GetLeafContent(content)) {
        // The first entry is where the finest level ends: with ends 6 and 9, the first 6 pieces
        // stay.
        if (!content.levelEnds.empty())
            content.pieces.resize(content.levelEnds[0]);
    } else if (const auto* const refinable = QRTInternal::As<QRTVizVertexBufferRep>(&rep)) {
        return refinable->GetHeldFaces();
    }
    return content.pieces;
}

/// What a bag holds tells of itself.
void QRTCullingRender::BeginSolid(const QRTRep& rep)
{
    if (!_displayList || !_displayList->IsCutOpen() || rep.GetChildren())
        return;
    // Whole means that each open cut keeps all of it. A rep that is not 3D is never marked so, and
    // must not reach the cast in EndsIn.
    const bool staysWhole = rep.IsA3DRep() && std::ranges::all_of(_openCuts, [&](const OpenCut& cut) {
                                return EndsIn(QRTSectionTree::Kept, cut, rep);
                            });
    // The flag is or-ed into the key, so the key has to leave its bit free.
    _displayList->BeginSolid(CutOrder::GetKey(QRTInternal::GetSolidTurn(rep)) | (staysWhole ? CutOrder::StaysWhole : 0),
                             GetLookOfEdges(rep, ViewMode(QRTViewMode::Outlines), !ViewMode(QRTViewMode::HidingFaces)));
    std::vector<QRTLeafPiece> faces = GetFaces(rep);
    // FindWalls gets the faces with their streams, so these are chosen first, from the material
    // that holds now. A stream has to fit into a byte here.
    for (QRTLeafPiece& face : faces)
        face.stream = static_cast<std::uint8_t>(ChooseSurfaceStream(face.look));
    QRTInternal::SolidWalls walls = QRTInternal::FindWalls(faces);
    if (ViewMode(QRTViewMode::Materials))
        walls.havePicture = QRTInternal::HasPictureOnMost(walls);
    // The faces are moved away and must not be read after this. Walls with neither colours nor a
    // picture are not passed on.
    if (walls.haveColours || walls.havePicture)
        _displayList->SetWallsOfSolid(std::move(faces), walls);
}

int QRTCullingRender::IsInside(const QRT3DBoundingSphere& sphere)
{
    return _viewport3D && IsFinite(sphere) && _camera.IsInside(sphere.GetCenter(), GetRadius(sphere));
}

bool QRTCullingRender::ClosesSolids() const
{
    return _displayList && _displayList->IsCutOpen();
}

int QRTCullingRender::IsSeen(const float* point, const float* normal)
{
    // The direction of the face matters only if none of the first three holds: behind transparent
    // faces, or where insides are seen, backs show too.
    return !CanHideBacks() || _elementType == QRTTransparent || (_displayList && _displayList->IsInsideSeen()) ||
           _camera.IsFacing(QRTMathPointf(point), QRTMathVectorf(normal));
}

bool QRTCullingRender::IsInView(const QRT3DBoundingSphere& sphere) const
{
    // An empty sphere is out of view and one with an infinite part in view, both without asking
    // the camera.
    return !sphere.IsEmpty() && (sphere.HasInfinitePart() || !_camera.IsOutside(sphere.GetCenter(), GetRadius(sphere)));
}

bool QRTCullingRender::IsSmall(const QRT3DBoundingSphere& sphere) const
{
    if (!IsFinite(sphere))
        return false;
    const float size = GetRadius(sphere);
    // With a 3D viewpoint the limit grows with depth: a _modelCulling of 0.01 at depth 500 gives
    // 5, so a radius of 4 is small. A radius of 0 is not dropped for its size.
    const float threshold = _viewpoint3D ? _modelCulling * _camera.GetDepth(sphere.GetCenter()) : _modelCulling;
    return size != 0 && threshold > size;
}

bool QRTCullingRender::IsBehindSeeThroughPlane(const QRT3DBoundingSphere& sphere) const
{
    const QRTMathPlane* const plane = _support->GetSeeThruPlane();
    if (!plane || !_viewpoint3D || !_viewpoint3D->IsMain3DViewpoint())
        return false;
    const QRTMathPointf center = GetProduct() * sphere.GetCenter();
    const double distance = plane->SignedDistanceTo({center.x, center.y, center.z});
    // The whole sphere must lie on the negative side. Radius 10 under a scaling of 2 reaches 20
    // far: at distance -15 it still crosses the plane, at -25 it is behind.
    return distance < -sphere.GetRadius() * GetProduct().GetLargestScaling();
}

int QRTCullingRender::IsToSmall(const QRT3DBoundingSphere& sphere)
{
    // MarksHidden and IsBehindSeeThroughPlane use _support without a test of their own and rely on
    // this one. An answer other than 0 means that the rep is left out.
    if (!_support)
        return 0;
    const bool isSmall = IsSmall(sphere), seesThrough = _support->GetSeeThruMode();
    if (isSmall || (!_occlusion && !seesThrough))
        return isSmall;
    if (seesThrough && IsBehindSeeThroughPlane(sphere))
        return 1;
    if (MarksHidden() && _elementType == QRTTransparent)
        return 1;
    // The maps are asked about finite solids and surfaces alone; what goes into other streams is
    // kept.
    if (!IsFinite(sphere) || (_elementType != QRTSolids && _elementType != QRTSurfaces))
        return 0;
    const bool isGroup = _testedRep && _testedRep->GetChildren();
    if (!MarksHidden()) {
        // A bag is not tested here while leaf blocks are in use. For the rest the maps are asked
        // first, so that IsSeenOnlyInDepth walks only through what they hide.
        const bool isAskedByTheBlock =
            isGroup && _usesLeafBlocks && _testedRep->GetMetaObject() == QRT3DBagRep::MetaObject();
        return !isAskedByTheBlock && ComputeOcclusion(sphere) && (!_testedRep || IsSeenOnlyInDepth(*_testedRep));
    }
    const bool isHidden = ComputeOcclusion(sphere);
    if (isHidden && !isGroup)
        MarkHiddenSphere(sphere);
    // Turned round in this mode: a leaf that is seen is left out, a hidden one is kept along with
    // its mark. Groups pass, so that what they hold can be judged piece by piece.
    return !isHidden && !isGroup;
}

/// A view for who looks for faults: what is hidden is marked, and what is seen left out.
bool QRTCullingRender::MarksHidden() const
{
    constexpr short Marks = 2;
    return _occlusion && _support->GetOcclusionMode() == Marks;
}

void QRTCullingRender::MarkHiddenSphere(const QRT3DBoundingSphere& sphere)
{
    const QRT3DViewpoint* const viewpoint = Get3DViewpoint();
    if (!viewpoint || !_displayList)
        return;
    const QRTMathVectorf up = viewpoint->GetUpDirection() * sphere.GetRadius(),
                         right = viewpoint->GetRightDirection() * sphere.GetRadius();
    const QRTMathPointf center = sphere.GetCenter();
    // The corners run round the square in order, so that the closed line does not cross itself.
    // With unit directions, a radius of 5 gives sides of 10.
    const QRTMathPointf corners[] = {center + up + right, center - up + right, center - up - right,
                                     center + up - right};
    constexpr int CornerCount = 4, Copied = 1, Closed = 2;
    const OwnPrimitive<QRT3DLineGP> mark(new QRT3DLineGP(corners[0].Data(), CornerCount, Copied, Closed));
    Draw3DLine(*mark);
}

int QRTCullingRender::ComputeOcclusion(const QRT3DBoundingSphere& sphere)
{
    // Hidden edges are to show through what covers them, so in that mode nothing counts as hidden.
    return _occlusion && !(_viewMode & QRTViewMode::HiddenEdges) &&
           Occlusion::Frame(*_occlusion, GetProduct()).IsHidden(sphere.GetCenter(), GetRadius(sphere));
}

/// What is highlighted along a path is seen through all that stands before it. It comes last.
void QRTCullingRender::DrawRepresentation(QRTRep& path)
{
    // Without maps ComputeOcclusion answers 0 and MarksHidden false. The pointer is not put back
    // afterwards, so later drawing goes untested until it is set again.
    _occlusion = nullptr;
    QRTRepRender::DrawRepresentation(path);
}
