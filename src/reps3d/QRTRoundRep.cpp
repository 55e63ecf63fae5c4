#include "reps3d/QRTRoundRep.h"

#include "foundation/PathVisit.h"
#include "foundation/QRTRepPath.h"
#include "looks/ColorEntries.h"
#include "looks/QRTDisplayListEntry.h"
#include "outlines/OutlineFeeding.h"
#include "picking/QRTPickingRender.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/QRT3DBoundingGP.h"
#include "renders/QRTCullingRender.h"
#include "reps3d/BodyLine.h"
#include "reps3d/DrawnLines.h"
#include "reps3d/ShapeDrawing.h"
#include "settings/QRTVisualizationSettings.h"
#include "support/PaperScale.h"
#include "system/As.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/ScaleInView.h"
#include "viewpoints/WayOfDepth.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <utility>

using namespace QRTInternal;

namespace {

using enum QRTGraphicAttributeSet::Type;

bool AreSurfacesSeenThrough(const QRTRender& render)
{
    return render.IsAKindOf(QRTCullingRender::MetaObject()) &&
           static_cast<const QRTCullingRender&>(render).AreSurfacesSeenThrough();
}

bool IsOverFaces(const QRTRender& render) ///< of their own colours
{
    return render.ViewMode(Shading) && !render.ViewMode(WithoutHidden | HidingFaces);
}

/// Who measures wants the bodies. For a lamp that throws their shadows lines are too thin.
bool MayShowLines(const QRTRender& render)
{
    return render.IsAPickingRender() ? static_cast<const QRTPickingRender&>(render).FindsThinShapesAsLines()
                                     : render.IsAKindOf(QRTCullingRender::MetaObject()) &&
                                           static_cast<const QRTCullingRender&>(render).ShowsThinShapesAsLines();
}

} // namespace

// --- Levels ------------------------------------------------------------------------------------------------------------

QRTRoundRep::QRTRoundRep()
{
    MakeSolid();
}

QRTRoundRep::QRTRoundRep(QRTModelIdentificator& identificator, void* controller) : QRT3DRep(identificator, controller)
{
    MakeSolid();
}

QRTRoundRep::~QRTRoundRep() = default;

void QRTRoundRep::MakeSolid()
{
    QRTGraphicAttributeSet look = GetGraphicAttributeSet();
    look.SetType(SolidType);
    SetGraphicAttributeSet(look);
}

void QRTRoundRep::SetSags(std::vector<float> sags)
{
    _sags = std::move(sags);
    _sagsOfBodies = _sags;
    if (!_sagsOfBodies.empty())
        _sagsOfBodies.back() = std::numeric_limits<float>::infinity();
    _levels.clear();
    _levels.resize(_sags.size());
    _litLine.reset();
    _band.reset();
}

/// Those of chords that cut a sixteenth, an eighth and a quarter of half the circle.
void QRTRoundRep::ComputeSag(float radius)
{
    std::vector<float> sags(4, radius);
    float angle = std::numbers::pi_v<float> / 2;
    for (int i = 2; i >= 0; --i) {
        angle /= 2;
        sags[i] = (1 - std::cos(angle)) * radius;
    }
    SetSags(std::move(sags));
}

/// Each next chord spans twice the angle.
void QRTRoundRep::ComputeSag(float sag, float radius)
{
    constexpr std::size_t MostBodies = 4;
    if (sag >= radius)
        sag = radius / 10;
    std::vector<float> sags = {sag};
    float angle = 2 * std::acos(1 - sag / radius);
    while (sags.size() < MostBodies) {
        const float next = (1 - std::cos(angle)) * radius;
        if (!(next < radius))
            break;
        sags.push_back(next);
        angle *= 2;
    }
    sags.push_back(radius);
    SetSags(std::move(sags));
}

QRTGraphicPrimitive* QRTRoundRep::GetLevel(int i) const
{
    return 0 <= i && i < GetLevelCount() && _levels[i] ? _levels[i]->body.get() : nullptr;
}

void QRTRoundRep::SetLevel(int i, QRTGraphicPrimitive* primitive)
{
    _levels[i] = std::make_unique<Level>();
    _levels[i]->body.reset(primitive);
    const int last = GetLevelCount() - 1;
    const auto* const line = QRTInternal::As<QRT3DLineGP>(GetLevel(last));
    QRTGraphicPrimitive* const body = GetLevel(std::max(last - 2, 0)); // the coarsest one may have three sides
    _litLine.reset(line ? new BodyLine(*line, _sags.back(), nullptr) : nullptr);
    _band.reset(line && body ? new BodyLine(*line, _sags.back(), body) : nullptr);
}

void QRTRoundRep::UpdateTextureCoordinates(QRTMappingOperator* mapping)
{
    for (int i = GetLevelCount() - 2; mapping && i >= 0; --i)
        if (QRTGraphicPrimitive* const body = GetLevel(i))
            body->ComputeTextureCoordinates(*mapping);
}

QRTOutlineBuilder* QRTRoundRep::GetOutlineBuilder()
{
    if (!_outlineBuilder)
        _outlineBuilder = MakeOutlineBuilder();
    _outlineBuilder->SetRadius(_sags.empty() ? 0 : _sags.back());
    return _outlineBuilder.get();
}

bool QRTRoundRep::IsTooShort(const QRTRender&) const
{
    return false;
}

unsigned QRTRoundRep::GetTypeOfHiddenPath() const
{
    return LineType;
}

/// From the eye to the place, of any length.
static QRTMathVectorf GetSight(const QRT3DViewpoint& view, const QRTMathPointf& place)
{
    return view.GetProjectionType() == QRTPerspectiveProjection ? place - view.GetOrigin()
                                                                : QRTMathVectorf(view.GetSightDirection());
}

/// Where it is seen largest and smallest. Parallel views show all as large as what lies at the focus distance.
static std::pair<QRTMathPointf, QRTMathPointf> GetSizingPlaces(const QRTRender& render,
                                                               const QRT3DBoundingSphere& sphere)
{
    const QRTMathPointf& middle = sphere.GetCenter();
    const QRT3DViewpoint* const view = render.Get3DViewpoint();
    if (!view)
        return {middle, middle};
    if (view->GetProjectionType() == QRTPerspectiveProjection) {
        const QRTMathVectorf way(QRTMathDirectionf(GetWayOfDepth(*view)));
        return {middle - way * sphere.GetRadius(), middle + way * sphere.GetRadius()};
    }
    const QRTMathPointf focus =
        view->GetOrigin() +
        view->GetSightDirection() * std::abs(view->GetFocusDistance() * view->GetMatrix().GetScaling());
    return {focus, focus};
}

/// From one end to the other.
static QRTMathVectorf GetAxis(const QRT3DLineGP& line)
{
    return QRTMathPointf(line.GetPoints() + 3 * (line.GetNbPoints() - 1)) - QRTMathPointf(line.GetPoints());
}

/// In the model, across the rod: groups that scale unevenly may stretch it along its axis.
float QRTRoundRep::GetPixelAcross(const QRTRender& render, const QRTMathPointf& place) const
{
    const float pixel = render.GetPixelFromModelRatio(place);
    const QRT3DViewpoint* const view = render.Get3DViewpoint();
    if (!view || !_litLine || GetLargestStretch(view) == 1)
        return pixel;
    constexpr float Along = 1e-4f;
    const QRT4x4Matrix& toCamera = view->GetInverseMatrix();
    const QRTMathPointf start(_litLine->GetPoints());
    QRTMathVectorf axis = toCamera * GetAxis(*_litLine), sight = toCamera * GetSight(*view, start);
    axis.Normalize();
    sight.Normalize();
    QRTMathVectorf across = axis ^ sight;
    if (across.Length() < Along)
        across = axis ^ QRTMathVectorf(0, 1, 0);
    across.Normalize();
    const float reach = TurnBack(across, toCamera).Length() / toCamera.GetScaling();
    return reach > 0 ? pixel / reach : pixel;
}

/// How much its sags grow, in parts of what grows most: a straight body deviates from the round across its axis alone.
static float GetGrowthOfSags(const QRTRender& render, const QRT3DLineGP* line)
{
    const QRT3DViewpoint* const view = render.Get3DViewpoint();
    if (!view || !line || line->GetNbPoints() > 2 || GetLargestStretch(view) == 1)
        return 1;
    const QRT4x4Matrix& toCamera = view->GetInverseMatrix();
    const QRTMathVectorf axis = GetAxis(*line), along = toCamera * axis / (axis * axis);
    QRTMathVectorf x, y, z;
    QRTMathPointf origin;
    toCamera.GetComponents(x, y, z, origin);
    const QRT4x4Matrix across(x - along * axis.x, y - along * axis.y, z - along * axis.z, {});
    return across.GetLargestScaling() / toCamera.GetLargestScaling();
}

/// In pixels. Endless: it isn't before the eye.
float QRTRoundRep::GetWidth(const QRTRender& render, const QRTMathPointf& place) const
{
    const QRT3DViewpoint* const view = render.Get3DViewpoint();
    const bool isSeen = view && (view->GetProjectionType() != QRTPerspectiveProjection ||
                                 (place - view->GetOrigin()) * GetWayOfDepth(*view) > 0);
    return isSeen ? 2 * _sags.back() / GetPixelAcross(render, place) : std::numeric_limits<float>::infinity();
}

/// In the picture of a lamp a band throws the same shadow as a body, and is drawn faster.
RodLook QRTRoundRep::ChooseLook(const QRTRender& render, const QRTMathPointf& place, bool needsBody) const
{
    if (!MayBeNarrow(render))
        return RodLook::Body;
    return ChooseRodLook(GetWidth(render, place), {MayShowLines(render), !needsBody && MayBeBand(render)});
}

bool QRTRoundRep::MayBeNarrow(const QRTRender& render) const
{
    return (MayShowLines(render) || MayBeBand(render)) && GetLevel(GetLevelCount() - 1);
}

constexpr float LeastWithLines = GetWidthOfOneLine(), LeastWithOpaqueOnes = 6, LeastWithWideOnes = 13; // widths

/// In pixels of a screen, where lines round it over shaded faces would make a black bar of a thin one. Endless: elsewhere.
float QRTRoundRep::GetWidthBetweenLines(const QRTRender& render, const QRTMathPointf& place) const
{
    return IsOverFaces(render) && MayBeNarrow(render)
               ? GetWidth(render, place) / GetPaperScale(render.GetMMInSupportUnit())
               : std::numeric_limits<float>::infinity();
}

/// Where it is widest: drivers narrow them with it. 0: it is hardly wider than they would be.
int QRTRoundRep::GetThicknessOfLines(const QRTRender& render) const
{
    const float width = GetWidthBetweenLines(render, GetSizingPlaces(render, GetBoundingElement()).first);
    return width <= LeastWithLines ? 0 : width < LeastWithWideOnes ? 1 : 2;
}

/// They grow faint with its width, which may change along it.
std::array<float, 2> QRTRoundRep::GetOpacityOfLines(const QRTRender& render) const
{
    const auto [nearest, farthest] = GetSizingPlaces(render, GetBoundingElement());
    if (GetWidthBetweenLines(render, farthest) >= LeastWithOpaqueOnes)
        return {1, 0};
    QRTMathPointf place = nearest; // where the depth is 1
    if (const QRT3DViewpoint& view = *render.Get3DViewpoint(); view.GetProjectionType() == QRTPerspectiveProjection) {
        const QRTMathVectorf ahead = GetWayOfDepth(view);
        place = view.GetOrigin() + ahead / (ahead * ahead);
    }
    constexpr float Range = LeastWithOpaqueOnes - LeastWithLines;
    return {-LeastWithLines / Range, GetWidthBetweenLines(render, place) / Range};
}

/// Which shows the near side alone.
bool QRTRoundRep::MayBeBand(const QRTRender& render) const
{
    return _band && IsOverFaces(render) && render.IsAKindOf(QRTCullingRender::MetaObject()) &&
           static_cast<const QRTCullingRender&>(render).IsNearSideEnough(GetGraphicAttributeSet());
}

/// However coarse all may be while the view moves, what isn't narrow keeps its width: in a band, or else in a body, which takes
/// several times as long. Where faces only hide it is a line then: to find its outline in each frame would take ten times as long.
int QRTRoundRep::ChooseLevel(QRTRender& render, bool needsBody) const
{
    const int last = GetLevelCount() - 1;
    const float growth = GetGrowthOfSags(render, _litLine.get());
    const auto choose = [&](const QRT3DBoundingSphere& sphere, const std::vector<float>& sags) {
        std::vector<float> grown;
        if (growth != 1)
            for (const float sag : sags)
                grown.push_back(sag * growth);
        return std::clamp(render.Get3DLODNumber(sphere, last + 1, (growth != 1 ? grown : sags).data()), 0, last);
    };
    const QRTMathPointf nearest = GetSizingPlaces(render, GetBoundingElement()).first;
    if (ChooseLook(render, nearest, needsBody) != RodLook::Body)
        return last;
    const int level = choose(GetBoundingElement(), _sags);
    if (level < last)
        return level;
    const QRT3DBoundingSphere nearEnd(nearest, 0, 0); // a long one may be wide there
    return choose(nearEnd, render.ViewMode(HidingFaces) || (!needsBody && MayBeBand(render)) ? _sags : _sagsOfBodies);
}

// --- The visit -----------------------------------------------------------------------------------------------------------

void QRTRoundRep::DrawLevel(QRTRender& render, int i) const
{
    if (QRTGraphicPrimitive* const body = GetLevel(i))
        body->Draw(render);
}

/// Before the lit line, which would hide it.
void QRTRoundRep::DrawHiddenLine(QRTRender& render) const
{
    const QRT3DViewpoint* const view = render.Get3DViewpoint();
    if (!_litLine || !view)
        return;
    constexpr float Before = 2; // pixels
    std::vector<float> points;
    ForEachSegment(_litLine->GetNbPoints(), _litLine->GetLineType(), [&](int from, int to, int) {
        for (const int end : {from, to}) {
            const QRTMathPointf place(_litLine->GetPoints() + 3 * end);
            QRTMathVectorf sight = GetSight(*view, place);
            sight.Normalize();
            const QRTMathPointf before = place - sight * (_sags.back() + Before * GetPixelAcross(render, place));
            points.insert(points.end(), before.Data(), before.Data() + 3);
        }
        return false;
    });
    const OwnPrimitive<QRT3DLineGP> line(
        new QRT3DLineGP(points.data(), static_cast<int>(points.size() / 3), 1, QRT3DLineGP::Segments));
    line->Draw(render);
}

/// Of the ends. What is too small to be seen has none, and where lines are faint its outline is enough.
void QRTRoundRep::DrawCircles(QRTRender& render)
{
    const int i = ChooseLevel(render, true);
    if (i == GetLevelCount() - 1 || !GetLevel(i))
        return;
    Level& level = *_levels[i];
    std::call_once(level.hasCircles, [&] {
        const std::array<Ring, 2> ends = GetEnds(*level.body);
        for (int end = 0; end < 2; ++end)
            level.circles[end].reset(new QRT3DLineGP(ends[end].data(), static_cast<int>(ends[end].size() / 3), 1,
                                                     QRT3DLineGP::ClosedPolyline));
    });
    for (const auto& circle : level.circles)
        if (circle->GetNbPoints() > 0 &&
            GetWidthBetweenLines(render, QRTMathPointf(circle->GetPoints())) >= LeastWithOpaqueOnes)
            circle->Draw(render);
}

/// The body that suits its size, or what stands for it, or both: a long one may be wide at its near end alone. Outlines are those of
/// the finest body: what lies behind would show between thin ones and a coarser one.
void QRTRoundRep::DrawWithSag(QRTRender& render, bool isPath)
{
    const auto [nearest, farthest] = GetSizingPlaces(render, GetBoundingElement());
    const bool hasThinOutline = render.ViewMode(Outlines) && GetThicknessOfLines(render) > 0 &&
                                GetWidthBetweenLines(render, farthest) < LeastWithOpaqueOnes;
    const ViewModeSwitch withoutOutlines(render, Outlines);
    const int level = hasThinOutline ? 0 : ChooseLevel(render, isPath), last = GetLevelCount() - 1;
    QRTGraphicAttributeSet look = GetGraphicAttributeSet();
    if (level == last || (ChooseLook(render, farthest) == RodLook::Line && !render.ViewMode(HidingFaces))) {
        const bool isLit = _litLine && !isPath && !render.ViewMode(HidingFaces);
        const bool isWide = level == last && ChooseLook(render, nearest) != RodLook::Line;
        QRTGraphicAttributeSet lineLook = look;
        lineLook.SetType(!isLit   ? LineType
                         : isWide ? SolidType
                                  : SurfaceType); // these come later: all faces may hide it
        if (AreSurfacesSeenThrough(render))       // it stands for one
            lineLook.SetTransparentMode(1);
        if (render.IsDrawable(lineLook)) {
            if (isLit)
                (isWide ? _band : _litLine)->Draw(render);
            else
                DrawLevel(render, last);
        }
    }
    if (level == last)
        return;
    if (isPath)
        render.InheritElementType(QRTSolids, 1);
    else
        look.SetType(SolidType);
    if (isPath ? render.IsDrawable(look, GetGraphicMaterial()) : render.IsDrawable(look))
        DrawLevel(render, level);
}

void QRTRoundRep::DrawShading(QRTRender& render, int inside)
{
    if (_levels.empty() || IsTooShort(render) || !OkToDraw(render, &inside) || !render.ViewMode(AnyForm))
        return;
    if (!inside && IsCutToBox(render)) {
        QRTGraphicPrimitive* const shown = GetLevel(ChooseLevel(render));
        if (shown && !shown->DetailCulling(&render))
            return;
    }
    const ShapeVisit visit;
    const int thickness = GetThicknessOfLines(render);
    QRTGraphicAttributeSet look;
    if (IsOverFaces(render)) {
        look.SetColor(QRTColorEntry::Black);
        look.SetThickness(static_cast<unsigned>(std::max(thickness, 1)));
    } else
        look = GetGraphicAttributeSet();
    look.SetType(LineType);
    if (render.ViewMode(HidingFaces)) // of glass, too
        look.SetTransparentMode(0);

    const bool withHidden = render.ViewMode(HiddenEdges) != 0;
    if (render.ViewMode(Edges))
        DrawAlsoHidden(render, look, withHidden, LineType, [&] { DrawCircles(render); });
    const int level = ShowsLinesAlone(render) ? ChooseLevel(render) : 0; // it would cover the outline of another one
    if (level > 0 && level == GetLevelCount() - 1) { // its outlines would lie beside what stands for it
        if (withHidden)
            DrawOnlyHidden(render, look, LineType, [&] { DrawLevel(render, level); });
    } else {
        if (render.ViewMode(Outlines) && thickness > 0) {
            const ViewModeSwitch withoutShading(render, Shading);
            DrawAlsoHidden(render, look, withHidden, LineType, [&] { DrawLevel(render, level); });
        }
        if (render.ViewMode(WithoutHidden | Outlines) && thickness > 0)
            DrawAlsoHidden(render, look, withHidden && render.ViewMode(Outlines), LineType,
                           [&] { DrawOutline(render); });
        if (withHidden && render.ViewMode(Outlines) && thickness == 0)
            DrawOnlyHidden(render, look, LineType, [&] { DrawHiddenLine(render); });
    }
    if (render.ViewMode(Shading))
        DrawWithSag(render, false);
}

void QRTRoundRep::DrawOutline(QRTRender& render)
{
    auto* const culling =
        render.IsAKindOf(QRTCullingRender::MetaObject()) ? static_cast<QRTCullingRender*>(&render) : nullptr;
    if (culling)
        culling->SetOpacityOfOutlines(GetOpacityOfLines(render));
    render.AddInstance(this);
    if (culling)
        culling->SetOpacityOfOutlines({1, 0});
}

void QRTRoundRep::DrawSilhouette(QRTRender& render, const QRTGraphicAttributeSet& look)
{
    QRTGraphicPrimitive* const body = GetLevel(0);
    if (!body || !body->IsAKindOf(QRT3DBoundingGP::MetaObject()) || !render.Get3DViewpoint())
        return;
    const std::lock_guard lock(GetOutlineLock());
    QRTOutlineBuilder& builder = *GetOutlineBuilder();
    float scale = 1;
    render.GetToleranceScale(scale);
    builder.SetToleranceScale(scale);
    SetOutlineView(builder, render);
    builder.AddSurface(static_cast<QRT3DBoundingGP&>(*body));
    builder.ComputeOutlines();
    const OwnPrimitive<QRT3DLineGP> outline(DrawnLines::MakeSeenOutline(builder));
    if (outline && render.IsDrawable(look))
        outline->Draw(render);
    builder.ClearOutlines();
}

void QRTRoundRep::DrawPath(QRTRender& render, int inside, QRTRepPath& path)
{
    if (_levels.empty() || IsTooShort(render) || IsLeafSkipped(render, *this))
        return;
    void* state = nullptr;
    if (render.DrawRepresentation(*this, inside, state)) {
        const bool isFurtive = path.GetFurtive();
        const FacesOfPath faces = ShowFaces(render, path, false);
        const int stream = render.IsAPickingRender() && !isFurtive ? int{QRTInDepth} : GetStreamOfPath(isFurtive);
        const bool withHidden = render.ViewMode(HiddenEdges) && !isFurtive;
        QRTGraphicAttributeSet look = GetGraphicAttributeSet();
        if (!render.ViewMode(WithoutHidden | HidingFaces) && render.ViewMode(Shading)) {
            look.SetType(LineType);
            if (render.ViewMode(Edges | Outlines)) {
                look.SetThickness(static_cast<unsigned>(std::max(GetThicknessOfLines(render), 1)));
                look.SetColor(QRTColorEntry::Black);
            }
        }
        if (faces == FacesOfPath::Filled)
            FillOverScene(render, isFurtive, [&] { DrawWithSag(render, false); });
        render.InheritElementType(stream, 1);
        if (render.ViewMode(Edges) || isFurtive || !QRTGetNoZBufferSelectionMode()) {
            if (!render.ViewMode(Outlines))
                DrawSilhouette(render, look);
            DrawAlsoHidden(render, look, withHidden, GetTypeOfHiddenPath(), [&] { DrawCircles(render); });
        }
        render.InheritElementType(stream, 1);
        if (const int last = GetLevelCount() - 1;
            ShowsLinesAlone(render) && ChooseLevel(render) == last && render.IsDrawable(look))
            DrawLevel(render, last); // the outlines lie beside it
        if (render.ViewMode(Outlines))
            DrawAlsoHidden(render, look, withHidden, GetTypeOfHiddenPath(), [&] {
                {
                    const ViewModeSwitch withoutShading(render, Shading);
                    DrawLevel(render, 0);
                }
                render.AddInstance(this);
            });
        if (faces == FacesOfPath::AsInScene) {
            const ViewModeSwitch withShading(render, Shading, 1);
            DrawWithSag(render, true);
        }
        render.InheritElementType(AsItIs, 1);
    }
    render.EndDrawRepresentation(*this, state);
}
