/*
 * Draws the views of a support with OpenGL. Draw takes the picture into use, begins a frame and
 * leaves the walk over the views to the base class; BeginDraw and EndDraw open and close a view,
 * while BeginDrawDL, DrawDLL, DrawDL and EndDrawDL handle the streams in it. Pushed matrices make
 * a chain of levels, each of which works out its way to the eye, its cuts and its frame when first
 * asked. The levels share the root's PassDrawing and appearance, so what one sets there counts for
 * the others.
 */
#include "opengl/driver/QRTGLRender.h"

#include "clipping/CutOrder.h"
#include "environments/l_QRTVisInfiniteEnvironment.h"
#include "looks/ColorEntries.h"

#include "card/QRTDriver.h"
#include "card/QRTVisuStateMachine.h"
#include "geometry/QRT3x3Matrix.h"
#include "looks/QRTColorMap.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/ViewModes.h"
#include "opengl/driver/QRTGLContext.h"
#include "opengl/driver/SupportPicture.h"
#include "opengl/sections/CutFrames.h"
#include "opengl/shaders/ShaderTexts.h"
#include "renders/QRTPooledDisplayList.h"
#include "settings/QRTLineSettings.h"
#include "support/PaperScale.h"
#include "support/QRTSupport.h"
#include "support/l_QRTSupport.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/ViewCenter.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <utility>

namespace QRTInternal {

static constexpr int DefaultColour = QRTColorEntry::Foreground;

// ---- levels

QRTGLRender::QRTGLRender(const QRTSupport& support, SupportPicture& picture)
    : QRTDrawRender(support),
      _picture(&picture),
      _drawing(nullptr),
      _ownAppearance(std::make_unique<Appearance>()),
      _now(_ownAppearance.get()),
      _parts(&support)
{
    // Without a colour map the first colour is black.
    float red = 0, green = 0, blue = 0;
    if (QRTColorMap* const map = GetQRTColorMap())
        map->GetColor(DefaultColour, &red, &green, &blue);
    _now->colour = Pack(red, green, blue, 1);
    // Without a context _drawing stays null; Draw, DrawFurtive, BeginDraw and EndDraw test for
    // that before they use it.
    if (QRTGLContext* const context = picture.GetContext()) {
        _ownDrawing = std::make_unique<PassDrawing>(context->GetPainter(), context->GetState(), context->GetQuad(),
                                                    context->GetSections());
        _drawing = _ownDrawing.get();
    }
}

// A level borrows the drawing and the appearance that the root owns, and so must not outlive it.
// Its parent and matrix are missing until StandUnder gives them.
QRTGLRender::QRTGLRender(const QRTGLRender& parent)
    : QRTDrawRender(parent),
      _picture(parent._picture),
      _drawing(parent._drawing),
      _now(parent._now),
      _parts(parent.GetSupport())
{}

QRTGLRender::~QRTGLRender() = default;

// All that was worked out from the old matrix goes with it. The levels below are not told: they
// have to stand under this one anew.
void QRTGLRender::Level::Begin(const Affine& matrix)
{
    own = matrix;
    isToEyeKnown = false;
    numberOfCuts = 0;
    for (PainterNumber* const number : {&leaf, &sheetFrame, &frameBelow, &centerBelow})
        number->Forget();
}

/// What this render had is gone.
void QRTGLRender::StandUnder(QRTGLRender& parent, const Affine& own)
{
    _parent = &parent;
    _level.Begin(own);
}

std::unique_ptr<QRTDrawRender> QRTGLRender::CreateLevel() const
{
    return std::unique_ptr<QRTDrawRender>(new QRTGLRender(*this));
}

// The cast holds as long as the base class takes its levels from CreateLevel. StandUnder has to
// follow at once, since the level may otherwise still answer for another matrix.
QRTRender* QRTGLRender::PushMatrix(const QRT4x4Matrix& matrix)
{
    auto* const level = static_cast<QRTGLRender*>(QRTDrawRender::PushMatrix(matrix));
    level->StandUnder(*this, Affine::FromRows(matrix.GetMatrix()));
    return level;
}

QRTRender* QRTGLRender::PushMatrix(const QRT3x3Matrix& matrix)
{
    auto* const level = static_cast<QRTGLRender*>(QRTDrawRender::PushMatrix(matrix));
    level->StandUnder(*this, Affine::FromRows(matrix.GetMatrix()));
    return level;
}

// Goes up to the root, whose parent is the scene, and keeps the product at each level on the way.
// Only Level::Begin makes it be worked out again.
const WayToEye& QRTGLRender::GetToEye() const
{
    if (!_level.isToEyeKnown) {
        _level.toEye = _level.own * (_parent ? _parent->GetToEye() : _drawing->GetSceneToEye());
        _level.isToEyeKnown = true;
    }
    return _level.toEye;
}

/// They don't come by way of the eye, and so stay as they are while that moves.
const QRTSectionTree& QRTGLRender::GetCutsHere()
{
    // The number tells one set of cuts from the next: while it is the same, the tree moved here
    // before still fits. Otherwise the parent's tree is brought up to date first and then moved by
    // this level's matrix alone.
    const CutStack& cuts = _drawing->GetCuts();
    if (_level.numberOfCuts == cuts.GetNumber())
        return _level.cuts;
    MoveInto(_parent ? _parent->GetCutsHere() : cuts.GetTree(), _level.own, _level.cuts);
    // The tolerance is a length, and so has to shrink as the matrix grows. Where that only scales
    // by 2, size is 4, its root 2, and the hair here half of the parent's.
    float size = 0;
    for (const float* const column : _level.own.columns)
        size += column[0] * column[0];
    // The parent's hair is up to date only because its GetCutsHere ran just above.
    _level.hairOfCuts = (_parent ? _parent->_level.hairOfCuts : cuts.GetHair()) / std::sqrt(size);
    _level.numberOfCuts = cuts.GetNumber();
    return _level.cuts;
}

// The way back from GetCutsHere: it undoes the matrix of this level first, then that of each
// parent up to the root.
QRTSectionTree QRTGLRender::MoveIntoScene(QRTSectionTree cut) const
{
    for (const QRTGLRender* level = this; level; level = level->_parent)
        cut = MoveOutOf(cut, level->_level.own);
    return cut;
}

/// The frame that this render's matrix stands in is what all levels beside it share.
std::uint32_t QRTGLRender::GetFrame(Painter& painter)
{
    // Levels beside each other find the number in their parent, so the matrix is added once for
    // all of them. The root has no parent and uses the same slot as its children, which fits only
    // as long as its own matrix changes nothing.
    const auto add = [&] {
        return painter.GetStage().AddFrame(_parent ? _parent->GetToEye() : _drawing->GetSceneToEye());
    };
    return (_parent ? _parent->_level.frameBelow : _level.frameBelow).Get(painter, add);
}

Instance QRTGLRender::GetInstance(Painter& painter)
{
    // Whether a leaf is cut is part of its record on the stage. When that changes between two
    // calls, the old number would stand for the wrong record, so it is forgotten and the leaf
    // added again.
    const bool isCut = _drawing->IsCut();
    if (std::exchange(_level.isLeafCut, isCut) != isCut)
        _level.leaf.Forget();
    const auto add = [&] { return painter.GetStage().AddLeaf(_level.own, _level.isLeafCut); };
    return {_level.leaf.Get(painter, add), GetFrame(painter), _now->colour};
}

// ---- views

namespace {

/// What a frame leaves that ends before its time asks for a render that is gone.
struct TidyPainter
{
    ~TidyPainter() { painter.Forget(); }
    Painter& painter;
};

} // namespace

void QRTGLRender::Draw(list<QRTViewpoint>& viewpoints, int stereo, float value)
{
    const SupportPicture::Use use(*_picture);
    if (!use || !_drawing)
        return;
    // Declared after use, and so destroyed before it: the painter forgets while the picture is
    // still in use.
    const TidyPainter tidy{_picture->GetContext()->GetPainter()};
    _picture->GetContext()->BeginFrame();
    // FindPlace fills it when a main 3D view is drawn. If none is, it stays empty, and no scene is
    // kept below.
    _sceneProjection.reset();
    _parts.BeginPicture();
    QRTDrawRender::Draw(viewpoints, stereo, value);
    if (KeepsScene() && _sceneProjection)
        _picture->KeepScene(_sceneProjection->data());
}

/// What is drawn now stays while sprites move. The surroundings are drawn behind it later.
bool QRTGLRender::KeepsScene() const
{
    return AreSpritesActivated() && GetRenderMode() == Picture && !_picture->GetKeptScene();
}

/// The scene but for its sprites, which are drawn into it.
bool QRTGLRender::ShowsKeptScene() const
{
    // KeepsScene asks for the opposite of the last condition, so the two never hold together: one
    // frame keeps the scene, and those after it show it until the picture lets it go.
    return AreSpritesActivated() && GetRenderMode() == Picture && _viewpoint3D && _viewpoint3D->IsMain3DViewpoint() &&
           _picture->GetKeptScene();
}

void QRTGLRender::DrawFurtive(list<QRTViewpoint>& viewpoints, int stereo, float value)
{
    // No frame begins here, and the parts are not reset: this goes on with what the last Draw
    // left.
    const SupportPicture::Use use(*_picture);
    if (!use || !_drawing)
        return;
    const TidyPainter tidy{_picture->GetContext()->GetPainter()};
    QRTDrawRender::DrawFurtive(viewpoints, stereo, value);
}

/// Of which the picture may show a part.
ViewPlace QRTGLRender::FindPlace(QRTViewpoint& viewpoint)
{
    float supportWidth, supportHeight;
    GetWidthAndHeight(supportWidth, supportHeight);
    const PixelRectangle support = {0, 0, static_cast<int>(supportWidth), static_cast<int>(supportHeight)},
                         own = WindowParts::Get(viewpoint), part = own.IsEmpty() ? support : own;
    ViewPlace place;
    place.whole = part;
    PixelRectangle& shown = place.shown;
    int left, bottom, aside, above;
    // Asked without a view, this gives the part of the support that the picture shows. If it is
    // empty, nothing is cut off, and the view's own part is shown whole.
    GetGLViewportInSubSupportContext(nullptr, left, bottom, shown.width, shown.height, aside, above);
    if (shown.IsEmpty()) {
        shown = part;
    } else {
        int x, y;
        GetGLViewportInSubSupportContext(&viewpoint, x, y, shown.width, shown.height, shown.x, shown.y);
        shown.width = std::max(shown.width, 0); // the view may lie beside it
        shown.height = std::max(shown.height, 0);
        // From here on positions count from the corner of what is shown: with left at 100, a view
        // that began at 300 begins at 200.
        place.whole.x -= left;
        place.whole.y -= bottom;
    }

    if (viewpoint.Is3D()) {
        const auto& view = static_cast<const QRT3DViewpoint&>(viewpoint);
        place.See(view, GetPixelRatioWH());
        // The kept depths hold only for the projection they were drawn with. Under another one,
        // sprites would be hidden in the wrong places.
        if (ShowsKeptScene())
            place.projection = _picture->GetKeptScene().GetProjection();
        if (view.IsMain3DViewpoint())
            _sceneProjection = place.projection;
    } else {
        place.See(static_cast<const QRT2DViewpoint&>(viewpoint), part, static_cast<float>(support.width),
                  static_cast<float>(support.height), GetMMInSupportUnit(), GetPixelRatioWH());
    }
    place.CutToShown();

    // A sample of an anti-aliased picture is moved by a part of a pixel. Where the card takes four samples itself, a quarter
    // of a pixel apart, it is moved a little further: else they would fall into the same rows and columns again.
    const float reach = GetNbJitteringSamples() <= 1 ? 0 : GetSupport()->GetAntiAliasingMode() ? 1.25f : 1;
    // A value of 0.5 leaves the view where it is. With a reach of 1.25, a value of 0.9 moves it by
    // 1.25 * 0.4, half a pixel. With a single sample the reach is 0, and nothing moves.
    place.Move({reach * static_cast<float>(_X_CurrentPixelJitteringValue - 0.5),
                reach * static_cast<float>(_Y_CurrentPixelJitteringValue - 0.5)});
    place.Shrink(GetPixelSize());
    return place;
}

// Looks through all lists of the view before the first stream is drawn, since an early stream has
// to know what later ones bring: the glass that marks and highlights will shine through, or the
// widest line.
QRTGLRender::Content QRTGLRender::FindContent(const QRTViewpoint& viewpoint)
{
    Content content;
    bool hasHighlights = false, hasGlass = false;
    for (const QRTPooledDisplayList* const displayList : viewpoint.GetFilledDisplayList()) {
        content.thicknesses |= displayList->GetThicknesses();
        content.hasLines |= displayList->ContainsGeometry(QRTInDepth) != 0;
        hasHighlights |= displayList->ContainsGeometry(QRTHighlightedInDepth) != 0;
        hasGlass |= displayList->ContainsGeometry(QRTTransparent) != 0;
        content.hasMarks |= displayList->HasMarks();
    }
    // Glass changes the colour of what lies behind it only in a picture that shows faces. In the
    // other modes marks and highlights need no second drawing for it.
    const bool tinges = hasGlass && GetRenderMode() == Picture && !GetSupport()->GetSeeThruMode() &&
                        !ViewMode(QRTViewMode::HidingFaces | QRTViewMode::WithoutHidden);
    content.hasMarksUnderGlass = tinges && content.hasMarks;
    content.hasHighlightsUnderGlass = tinges && hasHighlights && !GetSupport()->GetDrawPathMode();
    return content;
}

void QRTGLRender::BeginDraw(QRTViewpoint& viewpoint)
{
    QRTDrawRender::BeginDraw(viewpoint);
    if (!_drawing)
        return;
    SetLineAttributes(static_cast<int>(_currentAttribute.GetThickness()),
                      static_cast<int>(_currentAttribute.GetLineType())); // nobody tells the usual ones
    _content = FindContent(viewpoint);
    // The root's way to the eye is that of the view before, and has to go before anything in this
    // one asks for it.
    _level.Begin({});
    _drawing->BeginView(FindPlace(viewpoint), GetPixelScale());
    // The scene itself is not drawn now, so the cut faces it would have gathered are those that
    // EndDraw put aside when it was.
    if (ShowsKeptScene())
        _drawing->GetSections().GoOn(_picture->GetCutsOfScene());
    // The mean of two normals or depths would stand for a face that isn't there
    const bool isMap = GetRenderMode() == NormalAlphaMap || GetRenderMode() == OcclusionMap;
    CardState::Modify([isMap](DrawState& state) { state.areSamplesApart = !isMap; });
    _picture->GetContext()->GetPainter().JoinLines(GetSupport()->GetAntiAliasingMode() &&
                                                   GetSupport()->GetVisuContext()->GetGraphicAcceleration() ==
                                                       QRTAccelerationSoftware);
    const bool isLit = !IsLightingDisabled(); // some pictures tell parts by their colours, though the view is lit
    const bool isMain = _viewpoint3D && _viewpoint3D->IsMain3DViewpoint();
    // Replaced as a whole for each view. ShowWhatTheModeAsks may set keepsAlpha in it afterwards,
    // which would be lost if the two changed places. GetBorders reads _content, so FindContent
    // must have run.
    _drawing->GetRules() = {
        .isLit = isLit,
        .doColoursTellParts = !isLit && !GetSupport()->IsLightingDisabled(),
        .keepsAlpha = GetSupport()->GetLetter()->IsLayer(),
        .keepsGlare = isMain,
        .areLinesAlone = ViewMode(QRTViewMode::HidingFaces | QRTViewMode::WithoutHidden) != 0,
        .areOutlinesExact = GetSupport()->GetLetter()->AreOutlinesExact(),
        .marksHiddenEdges = ViewMode(QRTViewMode::HiddenEdges) != 0,
        .borders = GetBorders(),
        .areBordersOfHighlights = ViewMode(QRTViewMode::HidingFaces) && !ViewMode(QRTViewMode::Outlines),
        .showsBorders = ViewMode(Lines) != 0,
    };
    if (_colorMap) {
        Vec3 first[2] = {};
        for (const int i : {0, 1})
            _colorMap->GetColor(i == 0 ? QRTColorEntry::SelectedElement : QRTColorEntry::Foreground, &first[i][0],
                                &first[i][1], &first[i][2]);
        _drawing->GetScene().SetFirstColours(first[0], first[1]);
    }
    const bool isOfLight = GetRenderMode() == GroundShadow || GetRenderMode() == LightDepth;
    _drawing->GetFaces().TellPlanes(!isOfLight);
    ShowWhatTheModeAsks();
    // The painter keeps a function that holds this render, so EndDraw has to take it away again.
    if (_viewpoint3D && _viewpoint3D->IsMain3DViewpoint() && GetSupport()->GetUseTimer())
        _picture->GetContext()->GetPainter().SetInterruption([this] { return GetSupport()->GetInterruptDraw() != 0; });
    float red, green, blue, ambient[3];
    GetGlobalAmbientLight(red, green, blue);
    GetSupport()->GetGlobalAmbientLight(&ambient[0], &ambient[1], &ambient[2]);
    // The light of the view and that of the support are multiplied channel by channel: 0.5 and 0.4
    // give 0.2, and a 0 in either leaves that channel dark.
    _drawing->GetScene().SetAmbientLight(red * ambient[0], green * ambient[1], blue * ambient[2]);
    SetClippingMode(1);
    _picture->GetContext()->GetLeafLists().BeginPass(GetColours(), _picture, GetRenderMode(), isOfLight);
}

/// Wherever edges or outlines show.
CutBorders QRTGLRender::GetBorders() const
{
    using enum CutBorders;
    // The faces give no colour here, so borders are drawn whether or not anything else asks for
    // lines.
    if (ViewMode(QRTViewMode::HidingFaces))
        return Alone;
    // Coarse pictures do without borders. Lines count whether the mode asks for them or one of the
    // lists brings its own.
    const bool areLinesOnFaces =
        IsSeen() && GetPixelSize() == 1 && ViewMode(QRTViewMode::Shading) && (ViewMode(Lines) || _content.hasLines);
    return areLinesOnFaces ? OnFaces : None;
}

/// Effects work on pictures of other things than colours.
void QRTGLRender::ShowWhatTheModeAsks()
{
    std::uint32_t shown = 0;
    switch (GetRenderMode()) {
    case NormalAlphaMap:
        shown = ProgramKind::Normals;
        break;
    case HighlightMap:
        shown = ProgramKind::Facing;
        break;
    case SceneGlow:
    case BackgroundGlow: { // there the scene only covers
        shown = ProgramKind::Shining;
        const l_QRTVisInfiniteEnvironment* const environment = _infiniteEnvironment;
        // Null for the background, and for a scene without an environment: both coefficients are
        // then 0, and the scene adds no light of its own.
        const QRTVisGlowing* const glow =
            environment && GetRenderMode() == SceneGlow ? environment->GetGlow() : nullptr;
        constexpr GLfloat Opaque[] = {0, 0, 0, 1}; // all of it: the effect notes in alpha what has spread
        QRTGLStateMachine& state = _picture->GetContext()->GetState();
        // Clearing obeys the colour mask: only alpha becomes 1, and the colours that are there
        // stay. The mask has to be opened again before the scene is drawn.
        state.ColorMask(0, 0, 0, 1);
        glClearBufferfv(GL_COLOR, 0, Opaque);
        state.ColorMask(1, 1, 1, 1);
        _drawing->GetRules().keepsAlpha = true;
        _drawing->GetScene().SetGlow(glow ? glow->GetData()._basicSpecularCoef : 0,
                                     glow ? glow->GetData()._glowObjectsCoef : 0);
        break;
    }
    case GroundShadow: // of which only the depths count
        _picture->GetContext()->GetPainter().ShowColours(false);
        _picture->GetContext()->GetState().ColorMask(0, 0, 0, 0);
        break;
    default:
        break;
    }
    // Called for every mode, since the painter is shared between views: 0 takes back what a map
    // asked for before.
    _drawing->GetPainter().ShowInstead(shown);
    BeginMirrors();
}

void QRTGLRender::EndDraw(QRTViewpoint& viewpoint)
{
    if (_drawing) {
        _drawing->EndView();
        // Draw keeps the scene only after its last view, so KeepsScene still answers here as it
        // did while this view was drawn.
        if (KeepsScene() && _viewpoint3D && _viewpoint3D->IsMain3DViewpoint())
            _picture->GetCutsOfScene() = _drawing->GetSections().GetFaces().Keep();
        ShadeSurfaces({});
        EndMirrors();
        // BeginDraw closed the mask for this mode. Left so, whatever is drawn next would write no
        // colours.
        if (GetRenderMode() == GroundShadow)
            _picture->GetContext()->GetState().ColorMask(1, 1, 1, 1);
        _picture->GetContext()->GetPainter().SetInterruption(nullptr);
    }
    QRTDrawRender::EndDraw(viewpoint);
}

/// However near the things are that the picture shows there. Views that share a part share its depths.
void QRTGLRender::CoverPart()
{
    // BeginPart stands first so that it runs for every view that comes here, even one that is not
    // over the picture.
    if (_parts.BeginPart(*_viewpoint3D) && _parts.IsOverPicture(*_viewpoint3D))
        _drawing->ForgetDepths();
}

/// Faces that only hide leave the lines behind them as they are: the picture has none where another view will show a face.
void QRTGLRender::BeginSample(::list<QRTViewpoint>& viewpoints)
{
    // Before any return, so that marks of the sample before don't count in this one.
    _parts.MarkOthers(false);
    if (!ViewMode(QRTViewMode::HidingFaces) || GetRenderMode() != Picture)
        return;
    for (QRTViewpoint* const viewpoint : viewpoints) {
        if (!viewpoint || !viewpoint->Is3D() || !_parts.IsMainOverPicture(static_cast<QRT3DViewpoint&>(*viewpoint)))
            continue;
        auto& view = static_cast<QRT3DViewpoint&>(*viewpoint);
        // A whole view is opened and closed for the sake of its faces, without colours. Their
        // depths are forgotten at once, else they would hide what is drawn there later. After
        // MarkOthers, KeepToOwnPixels holds the main view back in every stream, not only in those
        // over the finished picture.
        BeginDraw(view);
        DrawWithoutColors(view, QRTTransparent);
        _drawing->ForgetDepths();
        _picture->GetPicture().ForgetDepths();
        EndDraw(view);
        _parts.MarkOthers(true);
    }
}

/// What such views show stays, whatever is highlighted in the main one over the finished picture: their pixels are marked.
void QRTGLRender::KeepToOwnPixels(QRTVizElementType type)
{
    if (!_viewpoint3D || GetRenderMode() != Picture)
        return;
    // Two rules work together: another view marks the pixels it draws, and the main one is then
    // held to those without that mark. The comparison relies on the order of the element types,
    // where those from QRTFurtiveInDepth on come over the finished picture.
    const bool isOther = _parts.IsOverPicture(*_viewpoint3D),
               isOverPicture = type >= QRTFurtiveInDepth || GetSupport()->GetDrawPathMode() || _parts.AreOthersMarked();
    if (!isOther && !(_viewpoint3D->IsMain3DViewpoint() && isOverPicture))
        return;
    _drawing->GetPixels().KeepTo(
        isOther ? MarkedPixels::Rule{.mark = WindowParts::OfOthers, .marked = WindowParts::OfOthers}
                : MarkedPixels::Rule{.test = GL_EQUAL, .tested = WindowParts::OfOthers});
    // EndDrawDL reads this to take the rule away; without it the next stream would still be held
    // to it.
    _keepsToOwnPixels = true;
}

// ---- streams

void QRTGLRender::BeginDrawDL(QRTVizElementType type)
{
    const bool fadesEdges = type <= QRTInDepth && type != QRTTransparent && IsSeen() &&
                            ViewMode(QRTViewMode::Shading) && !ViewMode(QRTViewMode::HidingFaces) && _viewpoint3D &&
                            !GetSupport()->GetDrawPathMode(); // over the finished picture
    // Set for every stream, with 0 where nothing fades, so that no width is left over from the
    // stream before.
    _drawing->GetPixels().SetWidthOfFading(fadesEdges ? GetWidth(1) : 0);
    KeepToOwnPixels(type);
    _drawing->BeginStream(type, IsAllElementInZMode(), _picture->GetPicture());
    if (GetRenderMode() == BackgroundGlow) // that of a bright sky would drown glass before it
        _picture->GetContext()->GetState().SetBlend(0);
    if (type == QRTLights && ShowsKeptScene())
        _drawing->GetFaces().DrawKept(_picture->GetKeptScene(), _picture->GetPicture());
    if (type == QRTLights && _viewpoint3D)
        CoverPart();
}

static bool HasGlass(const ::list<QRTPooledDisplayList>& lists)
{
    return std::ranges::any_of(lists,
                               [](const QRTPooledDisplayList* each) { return each->ContainsGeometry(QRTTransparent); });
}

void QRTGLRender::DrawDLL(const ::list<QRTPooledDisplayList>& lists, QRTVizElementType type)
{
    if (type == QRTSolids || type == QRTSurfaces)
        _picture->GetPicture().ExpectGlass(HasGlass(lists));
    // This comes before the glass and doesn't replace it: control goes on to DrawGlass below. A
    // share of Opaque draws cutouts alone, so there is no glass to look through.
    if (type == QRTTransparent && _content.hasMarksUnderGlass && GetGlassShare() != GlassShare::Opaque) {
        auto& picture = _picture->GetPicture();
        if (ViewMode(QRTViewMode::HiddenEdges)) // then no edge asks how faces lay before that
            _drawing->GetFaces().BeginLines(picture);
        _drawing->DrawMarksUnderGlass(
            picture, [&] { QRTDrawRender::DrawDLL(lists, QRTTransparent); },
            [&] { QRTDrawRender::DrawDLL(lists, QRTInDepth); });
    }
    // Here the usual drawing is replaced: both the highlights and the glass are handed over as
    // functions, to be played as often as needed.
    if (type == QRTHighlightedInDepth && _content.hasHighlightsUnderGlass)
        return _drawing->DrawHighlightsUnderGlass(
            _picture->GetPicture(), [&] { QRTDrawRender::DrawDLL(lists, type); }, [&] { DrawGlass(lists); });
    if (type == QRTTransparent)
        return DrawGlass(lists);
    QRTDrawRender::DrawDLL(lists, type);
    if (GetRenderMode() == LightDepth && type == QRTSurfaces)
        QRTDrawRender::DrawDLL(lists, QRTTransparent); // for the sake of its pictures
}

/// A cut that takes nothing away leaves the picture as it is.
void QRTGLRender::DrawGlass(const ::list<QRTPooledDisplayList>& lists)
{
    const auto draw = [&] { QRTDrawRender::DrawDLL(lists, QRTTransparent); };
    if (IsSeen() && HasGlass(lists))
        _drawing->BeginGlass(_picture->GetPicture());
    // Where a pass clears pixels, it must have seen all lists before the next pass begins. With
    // lists A and B the order is A, B, then A, B again, not A twice and then B twice. A single
    // list without cuts needs no such care, since DrawDL goes through its passes alone.
    const StreamPlan plan = MakeStreamPlan(GetViewFacts(), {}, QRTTransparent);
    const auto hidesInPart = [](const Pass& pass) { return pass.pixels == Pass::Pixels::Clear; };
    if (std::ranges::any_of(plan.passes, hidesInPart) &&
        (lists.Size() > 1 || std::ranges::any_of(lists, &QRTPooledDisplayList::HasCuts)))
        _drawing->DrawEachPass(plan.passes, draw, std::ranges::any_of(lists, [](const QRTPooledDisplayList* each) {
                                   return each->GetLeafCount(QRTTransparent) > 0;
                               }));
    else
        draw();
}

ViewFacts QRTGLRender::GetViewFacts() const
{
    const bool isMain = _viewpoint3D && _viewpoint3D->IsMain3DViewpoint();
    // DrawGlass and DrawDL both plan from what is gathered here, so they decide by the same facts.
    // Something new that a plan should depend on belongs here or in GetContent.
    return {.purpose = GetRenderMode(),
            .mode = ViewMode(QRTViewMode::AnyForm),
            .is3D = _viewpoint3D != nullptr,
            .hasMarks = _content.hasMarks,
            .isCoarse = GetPixelSize() > 1,
            .isBlurred = _picture->GetPicture().IsMean(),
            .isOverPicture = GetSupport()->GetDrawPathMode() != 0,
            .isAllInDepth = IsAllElementInZMode() != 0,
            .isOverOthers = isMain && _parts.AreOthersBehind() && GetRenderShadowStage(),
            .tellsPlanes = _drawing->GetFaces().TellsPlanes(),
            .hasPlanes = _drawing->GetFaces().HasPlanes(),
            .drawsMarksAlone = _picture->GetContext()->GetPainter().GetPasses().Draws(Pass::Drawn::Marks),
            .areMarksDrawn = _drawing->GetFaces().AreMarksDrawn(),
            .drawsCutouts = GetGlassShare() != GlassShare::Clear,
            .drawsGlass = GetGlassShare() != GlassShare::Opaque};
}

StreamContent QRTGLRender::GetContent(const QRTDisplayList& displayList, QRTVizElementType type) const
{
    // A list without geometry of this type still counts as filled when cut faces have borders to
    // draw in its stream. Otherwise the plan could leave them out.
    const bool areHidden = type == QRTHiddenEdges && _drawing->GetRules().marksHiddenEdges,
               hasBorders =
                   (type == QRTInDepth || areHidden) && _drawing->GetSections().GetFaces().HasBorders(areHidden);
    StreamContent content{.isEmpty = !displayList.ContainsGeometry(type) && !hasBorders,
                          .coversWideLines = displayList.CoversWideLines(),
                          .leavesDepth = displayList.LeavesDepths()};
    // Each bit stands for a thickness, and left & (left - 1) drops the lowest one. From 20, binary
    // 10100, come the thicknesses 2 and 4. Those of the whole view count too, not only those of
    // this list.
    for (std::uint64_t left = displayList.GetThicknesses() | _content.thicknesses; left; left &= left - 1)
        content.widestLine = std::max(content.widestLine, GetWidth(std::countr_zero(left)));
    return content;
}

/// Some passes play streams without the brackets around them.
void QRTGLRender::DrawDL(QRTDisplayList& displayList, QRTVizElementType type)
{
    const StreamPlan plan = MakeStreamPlan(GetViewFacts(), GetContent(displayList, type), type);
    if (!plan.isDrawn)
        return;
    if (plan.showsPicturesAlone)
        UnlockMaterialChg(); // each has its own
    ShowWire(type, false);
    // The count is told even when it is 0, so that none stays from the list before. The leaf view
    // is left alone then.
    _drawing->SetLeafCount(displayList.GetLeafCount(type));
    if (displayList.GetLeafCount(type) > 0)
        _drawing->GetScene().SetLeafView(displayList.GetLeafView());
    QRTGLContext& context = *_picture->GetContext();
    _drawing->BeginList(plan, _picture->GetPicture(), context.GetCrowdedLines());
    const bool areHighlights = type == QRTHighlightedInDepth || type == QRTFurtiveInDepth;
    if (type == QRTInDepth || areHighlights || (type == QRTHiddenEdges && _drawing->GetRules().marksHiddenEdges))
        DrawBordersOfCuts();
    QRTDrawRender::DrawDL(displayList, type);
    if (areHighlights)
        DrawBordersOfCuts();
    _drawing->EndList(plan);
    // Reached only if the plan drew the list. One that is empty here, or that brings lights, does
    // not count as something another view shows.
    if (displayList.ContainsGeometry(type) && _viewpoint3D && !_viewpoint3D->IsMain3DViewpoint() && type != QRTLights)
        _parts.NoteOther();
}

/// Once all that covers others is drawn, the next culling can tell what it hides.
void QRTGLRender::EndDrawDL(QRTVizElementType type)
{
    // The drawing may still hold calls that need this stream's state, so they go out before
    // anything of it is undone. Fading comes before the rule for pixels is lifted, and so obeys it
    // too.
    _drawing->Flush();
    _drawing->EndFading(_picture->GetPicture(), _picture->GetContext()->GetCrowdedLines());
    _drawing->EndStream();
    _picture->GetPicture().CloseRods(_picture->GetContext()->GetQuad());
    _picture->GetPicture().EndStream();
    if (std::exchange(_keepsToOwnPixels, false))
        _drawing->GetPixels().KeepTo({});
    if (type == QRTOccluderSurfaces)
        _picture->FillOcclusionMaps();
    if (type == QRTLights && GetRenderMode() == SceneGlow)
        ShadeGlow();
}

void QRTGLRender::EndJitteringDraw(unsigned sample)
{
    _parts.BeginPicture();                      // the next sample begins with an empty picture
    if (_drawing && GetRenderMode() == Picture) // the stencil of mirrors stays
        _drawing->GetPixels().ForgetEdges();
    // A single sample is the finished picture already, and no mean is taken.
    const int count = GetNbJitteringSamples();
    if (const SupportPicture::Use use(*_picture); use && count > 1)
        _picture->GetPicture().AddToMean(static_cast<int>(sample), count, _picture->GetContext()->GetQuad());
}

void QRTGLRender::SetAllElementInZMode(int on)
{
    QRTDrawRender::SetAllElementInZMode(on);
    // Lines are prepared only when the mode goes on within a 3D view, and only if the stream tests
    // no depth by its own state. This comes before the drawing learns of the change.
    if (on && _viewpoint3D && !GetStreamState(_drawing->GetStream()).testsDepth)
        _drawing->GetFaces().BeginLines(_picture->GetPicture());
    _drawing->SetAllInDepth(on != 0);
}

} // namespace QRTInternal
