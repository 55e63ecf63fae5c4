/*
 * Draws the shadow maps of one light: the scene's depths as seen from the light, copied into
 * textures. Execute decides whether the old maps still hold, and calls DrawMaps for what the view
 * sees and, if needed, for finer maps near the eye and others for mirrors. DrawMaps collects what
 * has to be lit and where the light stands, makes views from each place, and lets DrawMap draw
 * them. All lights share one limit on the number of maps, so the order of their passes counts.
 */
#include "effects/QRTPassShadowMap.h"

#include "card/FrameTraces.h"
#include "card/QRTVisuContextManager.h"
#include "card/QRTVisuTexture.h"
#include "clipping/FilterChanges.h"
#include "effects/LightPicture.h"
#include "effects/LightView.h"
#include "effects/MeasureParts.h"
#include "environments/l_QRT3DMirroring.h"
#include "frames/QRTFrameData.h"
#include "frames/QRTVisualizationScheduler.h"
#include "looks/ShadowChanges.h"
#include "reps3d/QRT3DBagRepWithBox.h"
#include "reps3d/QRT3DLightSourceRep.h"
#include "reps3d/QRT3DLineRep.h"
#include "support/QRTSupport.h"
#include "system/As.h"

#include <algorithm>
#include <limits>

using namespace QRTInternal;

// The number is the index of the light in the frame's list of shadow data; a number beyond the end
// of that list makes Execute return.
QRTPassShadowMap::QRTPassShadowMap(QRTSupport* support, const char* name, int light)
    : QRTPass(support, name), _light(light)
{
    if (!support)
        return;
    _toLock.Append(QRTVisualizationResource::Context());
    _toUnlock.Append(QRTVisualizationResource::Context());
}

namespace {

QRT3DViewpoint* FindMainView(const list<QRTViewpoint>& views)
{
    const auto found = std::ranges::find_if(views, [](const QRTViewpoint* view) {
        return view->Is3D() && static_cast<const QRT3DViewpoint*>(view)->IsMain3DViewpoint();
    });
    return found == views.end() ? nullptr : static_cast<QRT3DViewpoint*>(*found);
}

/// The corners of all parts that are seen. A planet behind a satellite would leave that no shadows: what begins so much farther
/// away than the target doesn't count.
std::vector<QRTMathPointf> CollectSeen(const QRT3DViewpoint& view, const std::vector<QRT3DBagRepWithBox::Part>& parts,
                                       const QRTMathPointf (&frustum)[8])
{
    constexpr float Farthest = 1000; // times the distance of the target, or of the first part behind it
    struct Seen
    {
        float distance;
        std::vector<QRTMathPointf> corners;
    };
    std::vector<Seen> seen;
    for (const QRT3DBagRepWithBox::Part& part : parts) {
        // A part that lies wholly outside the frustum has no corners and keeps the greatest float.
        // It sorts to the end, so seen[0] is the nearest part that is really seen.
        Seen& added = seen.emplace_back(std::numeric_limits<float>::max(), CutPart(part, frustum));
        // The distance is measured along the sight direction, not straight from the eye.
        for (const QRTMathPointf& corner : added.corners)
            added.distance = std::min(added.distance, (corner - view.GetOrigin()) * view.GetSightDirection());
    }
    std::ranges::sort(seen, {}, &Seen::distance);
    std::vector<QRTMathPointf> corners;
    // With a target at 50, parts count that begin no farther than 50,000. If the nearest part
    // begins at 80, behind the target, the limit grows to 80,000, so that something always
    // remains.
    for (const Seen& part : seen)
        if (part.distance <= Farthest * std::max(view.GetFocusDistance(), seen[0].distance))
            corners.insert(corners.end(), part.corners.begin(), part.corners.end());
    return corners;
}

void GetFrustum(const QRTSupport& support, QRT3DViewpoint& view, QRTMathPointf (&seen)[8])
{
    float width, height;
    support.GetWidthAndHeight(width, height);
    // The near and far planes have to fit the scene before the frustum is asked for. This changes
    // the view itself.
    view.SetNearFar(width, height, support.GetMMInSupportUnit());
    view.GetAbsoluteFrustum(seen, width, height, support.GetMMInSupportUnit(), support.GetRatioWH());
}

/// Ends it behind the target. False: all of it lies there.
bool KeepNearEye(const QRT3DViewpoint& view, QRTMathPointf (&seen)[8])
{
    constexpr float Farthest = 4; // times the distance of the target
    const auto getDepth = [&](const QRTMathPointf& point) {
        return (point - view.GetOrigin()) * view.GetSightDirection();
    };
    // Corners 0 to 3 are near and 4 to 7 far, each pair on one edge. With the target at 10, the
    // near plane at 1 and the far one at 101, kept is 4 * 10 - 1 = 39 of a depth of 100, so the
    // far corners move to 39/100 of their edges, at a distance of 40. A frustum that ends sooner
    // stays as it is.
    const float start = getDepth(seen[0]), depth = getDepth(seen[4]) - start,
                kept = Farthest * view.GetFocusDistance() - start;
    for (int i = 0; i < 4 && kept < depth; ++i)
        seen[i + 4] = seen[i] + (seen[i + 4] - seen[i]) * (kept / depth);
    return kept > 0;
}

/// A hill on the horizon would leave a hall before the eye only blurred shadows.
bool IsMuchFinerNearEye(const QRTSupport& support, QRT3DViewpoint& view, const QRTDataShadowMapping& shadow)
{
    constexpr float Much = 3;
    QRTLightSourceType type;
    shadow.GetLightSource()->GetType(type);
    QRTMathPointf seen[8];
    // DrawMaps must have run before, which leaves at least one map in the list, though perhaps
    // without a texture.
    const QRTDataShadowMapping::Map& map = shadow.GetMaps()[0];
    if (!map.texture || type != QRTDirectionalLight || view.GetProjectionType() != QRTPerspectiveProjection)
        return false;
    GetFrustum(support, view, seen);
    const float* const projection = map.projection.GetMatrix();
    // The projection maps a width onto the range from -1 to 1, so 2 divided by the smaller scale
    // is the longer side of the map. A scale of 0.01 gives 200; if the diagonal of the shortened
    // frustum's far end is 50, then 200 > 3 * 50 and finer maps pay off.
    return KeepNearEye(view, seen) && 2 / std::min(projection[0], projection[5]) > Much * seen[4].DistanceTo(seen[6]);
}

/// What a light has to reach, and what may throw shadows on it from outside.
struct LitScene
{
    // The points decide how large a map must be; the parts in throwing need not be seen, but may
    // still cast a shadow into it.
    std::vector<QRTMathPointf> points;
    std::vector<QRT3DBagRepWithBox::Part> throwing;
};

LitScene CollectScene(const QRTSupport& support, QRT3DBagRepWithBox& scene, QRT3DViewpoint& view, bool isNearEye)
{
    if (support.GetLightViewFitting() == QRTFitWhatIsSeen) {
        QRTMathPointf seen[8];
        GetFrustum(support, view, seen);
        // The answer isn't needed here: finer maps are asked for only after IsMuchFinerNearEye has
        // had true from the same call.
        if (isNearEye)
            KeepNearEye(view, seen);
        // The lit points are cut to the frustum, but all parts of the scene may throw shadows,
        // also those behind the eye.
        return {CollectSeen(view, MeasureParts(support, scene, view.IsShowSpace()), seen), scene.GetParts()};
    }
    const float* const box = MeasureBox(support, scene);
    if (!box)
        return {};
    if (support.GetLightViewFitting() != QRTFitSphereOfScene)
        return {GetCorners(box), {}};
    const QRT3DBoundingSphere& sphere = scene.GetBoundingElement();
    const QRTMathPointf middle = sphere.GetCenter();
    const float radius = sphere.GetRadius();
    // A cube around the sphere stands in for it: radius 5 about the origin gives -5 to 5 on each
    // axis. Its corners don't depend on how the scene is turned.
    const float around[] = {middle.x - radius, middle.y - radius, middle.z - radius,
                            middle.x + radius, middle.y + radius, middle.z + radius};
    return {GetCorners(around), {}};
}

/// The same for what the mirrors of a view show.
LitScene CollectReflected(const QRTSupport& support, const QRTFrameData& frame, QRT3DBagRepWithBox& scene,
                          QRT3DViewpoint& view)
{
    LitScene reflected{{}, MeasureParts(support, scene, view.IsShowSpace())};
    l_QRT3DMirroring& mirrors = *frame.GetMirroring();
    const int count = mirrors.Update(&view, frame.GetInfiniteEnvironment());
    float width, height;
    support.GetWidthAndHeight(width, height);
    const float millimetre = support.GetMMInSupportUnit();
    for (int i = 0; i < count; ++i) {
        const QRT3DMirrorData& mirror = *mirrors[i];
        // A mirror that isn't in the window gets no viewpoint and adds no points.
        const QRT2DBoundingBox window = mirror.FindPartOfWindow(view, support);
        const auto behind =
            QRTRef<QRT3DViewpoint>::Take(window.IsEmpty() ? nullptr : mirror.CreateMirrorViewpoint(view, nullptr));
        if (!behind)
            continue;
        behind->SetNearFar(width, height, millimetre);
        float left, right, top, bottom;
        window.GetParameter(&left, &right, &top, &bottom);
        // Only the part of the window that the mirror fills is followed into the reflected space.
        // Each of its corners gives a near point and, four places on, a far one, which is the
        // order CollectSeen expects from GetFrustum too.
        const QRTMathPoint2Df pixels[] = {{left, bottom}, {left, top}, {right, top}, {right, bottom}};
        QRTMathPointf seen[8];
        for (int corner = 0; corner < 4; ++corner)
            behind->ComputeModelFromPixel(pixels[corner].x, pixels[corner].y, seen[corner], seen[corner + 4], width,
                                          height, millimetre, support.GetRatioWH());
        const std::vector<QRTMathPointf> points = CollectSeen(*behind, reflected.throwing, seen);
        // The points of all mirrors go into one list, so one set of maps has to cover everything
        // that is reflected.
        reflected.points.insert(reflected.points.end(), points.begin(), points.end());
    }
    return reflected;
}

/// The groups in which a light stands carry it along, and show it in many places when they or it stand in several others.
void FindPlaces(const QRTRep& rep, const QRTRep& scene, bool isShowSpace, const QRT4x4Matrix& toParents,
                std::vector<QRT4x4Matrix>& places)
{
    // The search climbs from the light through all its parents and records a place each time it
    // arrives at the scene. A light in a group that stands in two others, both in the scene, gets
    // two places and so up to two maps. In show space, paths through hidden groups are left out.
    if (&rep == &scene)
        places.push_back(toParents);
    for (int i = 0; const QRTRep* const group = rep.GetRepParents(i); ++i) {
        const auto* const bag = As<QRT3DBagRep>(group);
        if (!isShowSpace || !group->IsHidden())
            FindPlaces(*group, scene, isShowSpace, bag && bag->GetMatrix() ? toParents * *bag->GetMatrix() : toParents,
                       places);
    }
}

/// Keeps one that has the size.
void FitTexture(QRTRef<QRTVisuTexture>& texture, int width, int height)
{
    // Without a texture the size counts as 0 by 0, so a new one is made.
    int formerWidth = 0, formerHeight = 0;
    if (texture)
        texture->GetDimension(formerWidth, formerHeight);
    if (formerWidth == width && formerHeight == height)
        return;
    texture = QRTRef<QRTVisuTexture>::Take(
        QRTVisualizationScheduler::GetContextManager()->CreateVisuTexture(width, height, QRTTextureDepth));
    if (!texture)
        return;
    QRTVisuTextureParameters parameters;
    parameters.SetTextureWrapping(0, QRTTextureClampToBorder); // beyond the map there is light
    parameters.SetTextureWrapping(1, QRTTextureClampToBorder);
    parameters.SetZMapFlag(1);
    texture->SetTextureParameters(parameters);
}

/// The edges of what the light sees, for who looks for faults.
void ShowEdges(const QRT3DViewpoint& light, float side, QRT3DBagRep& shown)
{
    // Four edges of the near end, four of the far end, and four that join them.
    constexpr int Edges[][2] = {{0, 1}, {1, 2}, {2, 3}, {3, 0}, {4, 5}, {5, 6},
                                {6, 7}, {7, 4}, {0, 4}, {1, 5}, {2, 6}, {3, 7}};
    constexpr unsigned Colour = 2;
    QRTMathPointf corners[8];
    light.GetAbsoluteFrustum(corners, side, side, 0, 1);
    QRT3DBoundingSphere everywhere;
    // With bounds that have no end, the lines aren't culled, however far they lie from what the
    // eye sees.
    everywhere.SetInfinite();
    for (const auto& [from, to] : Edges) {
        QRT3DLineRep* const edge = QRT3DLineRep::CreateRep(corners[from], corners[to]);
        edge->SetColor(Colour);
        edge->SetBoundingElement(everywhere);
        shown.AddChild(*edge);
    }
}

} // namespace

void QRTPassShadowMap::Execute(QRTFrameData* frame)
{
    const list<QRTDataShadowMapping>* const shadows = _support && frame ? &frame->GetShadowDataList() : nullptr;
    QRTDataShadowMapping* const shadow = shadows && _light < shadows->Size() ? (*shadows)[_light] : nullptr;
    const QRT3DLightSourceRep* const light = shadow ? shadow->GetLightSource() : nullptr;
    if (!light)
        return;
    QRTLightSourceMode mode;
    light->GetMode(mode);
    QRT3DBagRepWithBox* const scene = _support->GetShadowingRep();
    // Such maps depend on where the eye is, not on the scene alone, so they are drawn anew in each
    // frame.
    const bool followsView = mode != QRTLightOfScene || _support->GetLightViewFitting() == QRTFitWhatIsSeen;
    QRT3DViewpoint* const view = FindMainView(frame->GetMainViewpointList());
    int mostMaps = QRTMostShadows;
    // Lights before this one take their maps first: if they hold 2 and 1, three fewer than
    // QRTMostShadows are left here.
    for (int former = 0; former < _light; ++former)
        mostMaps -= (*shadows)[former]->CountMaps();
    // What the maps depend on apart from the light: the counters of changes, the shown space and
    // the number of maps allowed. ShowsScene compares it with what RecordScene stored after the
    // last drawing.
    const QRTDataShadowMapping::Scene shown{scene ? scene->CountChanges() : 0, filterChanges, shadowChanges,
                                            !view || view->IsShowSpace(), mostMaps};
    const bool isOld = followsView || shadow->GetLightModificationFlag() || (scene && !scene->GetBoundingBox()) ||
                       !shadow->ShowsScene(shown);
    const bool drawsToBack = _support->GetDrawBuffer() == 0;
    // If one of these is missing, the old maps stay, but the light's position and data are still
    // passed on below.
    if (isOld && scene && view && drawsToBack && _support->GetShadowOnFlag()) {
        if (!DrawMaps(*frame, *view, *shadow, mostMaps, Reach::Seen))
            return; // the next frame tries again
        // It is recorded only after success, so a failure before leaves the maps old. The finer
        // maps and those for mirrors come later, but exist only with QRTFitWhatIsSeen, where each
        // frame draws anyway.
        shadow->RecordScene(shown);
        // This measures the first map just drawn, so it can't be asked before DrawMaps.
        const bool areFiner =
            _support->GetLightViewFitting() == QRTFitWhatIsSeen && IsMuchFinerNearEye(*_support, *view, *shadow);
        shadow->SetFinerOnes(areFiner);
        // The finer maps share the limit with the usual ones: with 8 allowed and 3 in the list, 5
        // remain.
        const int moreMaps = mostMaps - static_cast<int>(shadow->GetMaps().size());
        if (areFiner && !DrawMaps(*frame, *view, *shadow->GetFinerOnes(), moreMaps, Reach::NearEye))
            return;
        // What mirrors show may lie elsewhere. In common maps the shadows before the eye would be coarser
        const bool mirrorsHaveOthers = _support->GetLightViewFitting() == QRTFitWhatIsSeen && frame->GetMirroring();
        // The other shadow data must exist before GetForMirrors is drawn into.
        // QRTPassMirroringTexture asks for the same data when it draws reflections.
        shadow->SetOthersForMirrors(mirrorsHaveOthers);
        if (mirrorsHaveOthers && !DrawMaps(*frame, *view, *shadow->GetForMirrors(), mostMaps, Reach::Reflected))
            return;
    }
    shadow->RecordLightPosition();
    _support->UpdateLightShadowData(shadow);
}

bool QRTPassShadowMap::DrawMaps(QRTFrameData& frame, QRT3DViewpoint& view, QRTDataShadowMapping& shadow, int most,
                                Reach reach)
{
    const QRT3DLightSourceRep& light = *shadow.GetLightSource();
    QRTLightSourceMode mode;
    light.GetMode(mode);
    QRT3DBagRepWithBox& shadowing = *_support->GetShadowingRep();
    const LitScene scene = reach == Reach::Reflected
                               ? CollectReflected(*_support, frame, shadowing, view)
                               : CollectScene(*_support, shadowing, view, reach == Reach::NearEye);
    std::vector<QRT4x4Matrix> places;
    if (mode == QRTLightOfScene)
        FindPlaces(light, shadowing, view.IsShowSpace() != 0, {}, places);
    // At least one place always remains. A light of the scene that isn't found there keeps its own
    // coordinates, and one of another mode moves along with the eye.
    if (places.empty()) // it isn't a part of the scene
        places.push_back(mode == QRTLightOfScene ? QRT4x4Matrix() : view.GetMatrix());
    // It has to exist before the loop, because ShowEdges adds its lines to it.
    if (GetShadowTrace().IsActive())
        shadow.CreateShadowMappingDebugRep();

    // Working on a copy keeps the textures for reuse, and the shadow gets the new list only when
    // all maps are drawn. A failure halfway leaves its former list in place.
    std::vector<QRTDataShadowMapping::Map> maps = shadow.GetMaps();
    maps.resize(places.size());
    for (std::size_t i = 0; i < places.size(); ++i) {
        QRTDataShadowMapping::Map& map = maps[i];
        light.GetLocationParameters(map.position, map.direction);
        map.position = places[i] * map.position;
        map.direction = places[i] * map.direction;
        std::vector<QRTRef<QRT3DViewpoint>> lightViews;
        if (most > 0)
            lightViews = MakeLightViews(light, places[i], scene.points, scene.throwing);
        // This happens when the limit is used up or no light view could be made. The entry stays,
        // so that map i always belongs to place i, but without a texture.
        if (lightViews.empty()) {
            map.texture = nullptr;
            continue;
        }
        // A light that shines all around takes one from the limit too, since its views share one
        // texture.
        --most;
        for (const QRTRef<QRT3DViewpoint>& lightView : lightViews)
            if (lightView && GetShadowTrace().IsActive())
                ShowEdges(*lightView, static_cast<float>(_support->GetShadowMapSize()),
                          *shadow.GetShadowMappingDebugRep());
        if (!DrawMap(frame, view, lightViews, map))
            return false;
    }
    shadow.SetMaps(std::move(maps));
    shadow.SetNothingInLightFlag(shadow.CountMaps() == 0);
    return true;
}

bool QRTPassShadowMap::DrawMap(QRTFrameData& frame, const QRT3DViewpoint& view,
                               std::span<const QRTRef<QRT3DViewpoint>> lightViews, QRTDataShadowMapping::Map& map)
{
    constexpr int SmallestOfSeveral = 128, LargestOfSeveral = 1024; // they overlap by a part of their size
    // Several views mean a light that shines all around, with one tile of a common grid for each.
    // The list must then have Columns * Rows entries, some of which may be null.
    map.isAllAround = lightViews.size() > 1;
    const int columns = map.isAllAround ? QRTDataShadowMapping::Columns : 1,
              rows = map.isAllAround ? QRTDataShadowMapping::Rows : 1, wanted = _support->GetShadowMapSize();
    // The size of a tile is limited only in a grid: a wanted 4096 becomes 1024 there and 64
    // becomes 128, while a single view takes the wanted size as it is.
    LightPicture picture(*_support, frame,
                         map.isAllAround ? std::clamp(wanted, SmallestOfSeveral, LargestOfSeveral) : wanted, columns,
                         rows);
    if (!picture.Begin())
        return false;
    // From here on the size that the picture really has counts, not the wanted one.
    const int size = picture.GetSize();
    const auto side = static_cast<float>(size);
    // The first view stands for the whole map, so unlike the others it must never be null.
    lightViews[0]->ComputeProjectionMatrix(side, side, 1, map.projection);
    map.modelView = lightViews[0]->GetInverseMatrix();

    // The offset is meant for the depth draws alone and is taken back after the loop, on the one
    // way that leads out of it.
    _support->SetShadowOffset();
    for (int i = 0; i < columns * rows; ++i) {
        QRT3DViewpoint* const lightView = lightViews[static_cast<std::size_t>(i)].Get();
        // Nothing is drawn into the tile of a missing view, but its place in the grid is kept.
        if (!lightView)
            continue;
        // The light looks at the same bag as the eye does, so both see the same scene in the same
        // space.
        lightView->GetBag().AddChild(view.GetBag());
        lightView->SetShowSpace(view.IsShowSpace());
        lightView->SetMain3DViewpoint(1);
        // Tiles fill the grid row by row: with three columns, view 4 goes to column 1 of row 1, at
        // (size, size).
        lightView->SetGLViewport(i % columns * size, i / columns * size, size, size);
        picture.Draw(*lightView, QRTDrawRender::LightDepth, frame.GetInfiniteEnvironment());
    }
    _support->UnsetShadowOffset();
    // The texture needs the size of the whole grid before the depths are copied into it; one that
    // fits already is used again.
    FitTexture(map.texture, columns * size, rows * size);
    _support->GrabZToTexture(0, 0, columns * size, rows * size, map.texture.Get());
    return true;
}
