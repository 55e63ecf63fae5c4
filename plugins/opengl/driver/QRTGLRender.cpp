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

namespace {

constexpr int DefaultColour = QRTColorEntry::Foreground;
constexpr int Lines = QRTViewMode::Edges | QRTViewMode::Outlines; // where cuts end solids they have a border too

} // namespace

std::uint32_t QRTGLRender::Pack(float red, float green, float blue, float alpha)
{
    const auto byte = [](float value) { return static_cast<std::uint32_t>(std::clamp(value, 0.f, 1.f) * 255 + 0.5f); };
    return byte(red) | byte(green) << 8 | byte(blue) << 16 | byte(alpha) << 24;
}

// ---- levels

QRTGLRender::QRTGLRender(const QRTSupport& support, SupportPicture& picture)
    : QRTDrawRender(support),
      _picture(&picture),
      _drawing(nullptr),
      _ownAppearance(std::make_unique<Appearance>()),
      _now(_ownAppearance.get())
{
    float red = 0, green = 0, blue = 0;
    if (QRTColorMap* const map = GetQRTColorMap())
        map->GetColor(DefaultColour, &red, &green, &blue);
    _now->colour = Pack(red, green, blue, 1);
    if (QRTGLContext* const context = picture.GetContext()) {
        _ownDrawing = std::make_unique<PassDrawing>(context->GetPainter(), context->GetState(), context->GetQuad(),
                                                    context->GetSections());
        _drawing = _ownDrawing.get();
    }
}

QRTGLRender::QRTGLRender(const QRTGLRender& parent)
    : QRTDrawRender(parent), _picture(parent._picture), _drawing(parent._drawing), _now(parent._now)
{}

QRTGLRender::~QRTGLRender() = default;

/// What this render had is gone.
void QRTGLRender::StandUnder(QRTGLRender& parent, const Affine& own)
{
    _parent = &parent;
    _own = own;
    _isToEyeKnown = false;
    _cutsHere.number = 0;
    _frameBelow.Forget();
    _centerBelow.Forget();
    _leaf.Forget();
    _sheetFrame.Forget();
}

std::unique_ptr<QRTDrawRender> QRTGLRender::CreateLevel() const
{
    return std::unique_ptr<QRTDrawRender>(new QRTGLRender(*this));
}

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

const WayToEye& QRTGLRender::GetToEye() const
{
    if (!_isToEyeKnown) {
        _toEye = _own * (_parent ? _parent->GetToEye() : _drawing->GetSceneToEye());
        _isToEyeKnown = true;
    }
    return _toEye;
}

/// They don't come by way of the eye, and so stay as they are while that moves.
const QRTSectionTree& QRTGLRender::GetCutsHere()
{
    const CutStack& cuts = _drawing->GetCuts();
    if (_cutsHere.number == cuts.GetNumber())
        return _cutsHere.cuts;
    MoveInto(_parent ? _parent->GetCutsHere() : cuts.GetTree(), _own, _cutsHere.cuts);
    float size = 0;
    for (const float* const column : _own.columns)
        size += column[0] * column[0];
    _cutsHere.hair = (_parent ? _parent->_cutsHere.hair : cuts.GetHair()) / std::sqrt(size);
    _cutsHere.number = cuts.GetNumber();
    return _cutsHere.cuts;
}

QRTSectionTree QRTGLRender::MoveIntoScene(QRTSectionTree cut) const
{
    for (const QRTGLRender* level = this; level; level = level->_parent)
        cut = MoveOutOf(cut, level->_own);
    return cut;
}

/// The frame that this render's matrix stands in is what all levels beside it share.
std::uint32_t QRTGLRender::GetFrame(Painter& painter)
{
    const auto add = [&] {
        return painter.GetStage().AddFrame(_parent ? _parent->GetToEye() : _drawing->GetSceneToEye());
    };
    return (_parent ? _parent->_frameBelow : _frameBelow).Get(painter, add);
}

Instance QRTGLRender::GetInstance(Painter& painter)
{
    const bool isCut = _drawing->IsCut();
    if (std::exchange(_isLeafCut, isCut) != isCut)
        _leaf.Forget();
    const auto add = [&] { return painter.GetStage().AddLeaf(_own, _isLeafCut); };
    return {_leaf.Get(painter, add), GetFrame(painter), _now->colour};
}

bool QRTGLRender::IsHighlighted() const
{
    return _now->isHighlighted || _inheritanceState.highlight || _currentAttribute.IsHighlighted();
}

/// Glass that a path selects lies on itself, which has darkened what is behind it: shaded once more, thin one would be brown.
bool QRTGLRender::IsThinGlassOverItself() const
{
    constexpr float Thin = 0.5f * 255;
    return _drawing->GetStream() == QRTTransparent && IsHighlighted() &&
           _currentAttribute.GetType() < QRTGraphicAttributeSet::SurfaceType &&
           static_cast<float>(_now->colour >> 24) * _now->look.opacity < Thin;
}

/// A face without coordinates comes there for the sake of others, on which its material's picture has clear parts.
bool QRTGLRender::IsOpaqueAmongGlass() const
{
    return GetPlayedStream() == QRTTransparent && !_drawing->IsClosing() && _now->look.picture != 0 &&
           TakesOpacity(_now->look.rule) && _now->colour >> 24 == 255 && _now->look.opacity == 1;
}

std::uint32_t QRTGLRender::GetLook(Painter& painter, Drawn drawn, std::uint32_t kind, const Shape* shape)
{
    const bool isClosed =
        _drawing->GetStream() == QRTSolids || _currentAttribute.GetType() == QRTGraphicAttributeSet::SolidType;
    const bool isArea = // of a mark or a drawing
        _drawing->GetStream() > QRTTransparent && _currentAttribute.GetType() < QRTGraphicAttributeSet::SurfaceType;
    const bool isLit = (_drawing->IsLit() && !isArea && !IsThinGlassOverItself()) || GetRenderMode() == HighlightMap;
    const std::uint32_t lit = isLit ? std::uint32_t{ProgramKind::Lit} : 0;
    const bool isHighlighted = IsHighlighted();
    if (isClosed != _now->look.isClosed || lit != _now->look.kind || isHighlighted != _now->isSurfaceHighlighted) {
        _now->isSurfaceHighlighted = isHighlighted;
        _now->look.isClosed = isClosed;
        _now->look.kind = lit;
        _now->surfaceLook.Forget();
    }
    Look look = _now->look;
    const auto add = [&] { return painter.GetStage().AddLook(look); };
    if (drawn == Drawn::Line || drawn == Drawn::Edge) {
        look.kind = kind;
        look.isClosed = drawn == Drawn::Edge;
        look.filling = GL_FILL;
        look.runsOn = _drawing->GetStream() == QRTHiddenEdges; // outlines and finely divided circles are many lines
        if (look.runsOn)
            look.width = GetWidth(1); // whatever their group lends those that are seen
        else if (shape)
            look.fading = shape->opacity;
        return kind ? add() : (drawn == Drawn::Edge ? _now->edgeLook : _now->lineLook).Get(painter, add);
    }
    if (isHighlighted) { // the colour tells it, also where the material has its own
        const auto takeColour = [](float share) { return View::Four{share, share, share, 1}; };
        look.ambient = takeColour(_now->ambientShare);
        look.diffuse = takeColour(_now->diffuseShare);
        look.isHighlighted = true;
    }
    if (isHighlighted && kind & ProgramKind::Textured && look.rule != TextureRule::Reflection)
        look.rule = look.rule < TextureRule::ModulateAll ? TextureRule::Tinge : TextureRule::TingeAll;
    if (drawn == Drawn::Surface && kind == 0 && IsOpaqueAmongGlass()) { // it hides as a white picture does
        kind = ProgramKind::Textured;
        look.picture = _picture->GetContext()->GetWhite();
        look.rule = TextureRule::ModulateAll;
    }
    if (!_drawing->IsClosing()) {
        look.width = 1;
        look.pattern = Look::Solid;
    } else {
        if (!LineWidthInheritance())
            look.width = GetWidth(static_cast<int>(_now->edgesOfSolid.GetThickness()));
        if (!LineTypeInheritance())
            std::tie(look.pattern, look.patternRatio) = GetPattern(static_cast<int>(_now->edgesOfSolid.GetLineType()));
    }
    look.kind |= kind;
    return kind ? add() : _now->surfaceLook.Get(painter, add);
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
    const TidyPainter tidy{_picture->GetContext()->GetPainter()};
    _picture->GetContext()->BeginFrame();
    _sceneProjection.reset();
    _parts.clear();
    _areOthersBehind = false;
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
    return AreSpritesActivated() && GetRenderMode() == Picture && _viewpoint3D && _viewpoint3D->IsMain3DViewpoint() &&
           _picture->GetKeptScene();
}

void QRTGLRender::DrawFurtive(list<QRTViewpoint>& viewpoints, int stereo, float value)
{
    const SupportPicture::Use use(*_picture);
    if (!use || !_drawing)
        return;
    const TidyPainter tidy{_picture->GetContext()->GetPainter()};
    QRTDrawRender::DrawFurtive(viewpoints, stereo, value);
}

/// The map of a 2D view onto its part of the support, with the eye in the middle of what it shows: where coordinates are
/// large, the differences that count come first. They are taken from there, as exactly as near the origin.
static void FillProjection(const QRT2DViewpoint& viewpoint, const PixelRectangle& part, float width, float height,
                           float pixelsPerMillimetre, float ratio, float projection[16], Affine& sceneToEye)
{
    const auto toModel = [&](float pixelX, float pixelY) {
        return viewpoint.GetExactPoint(pixelX, pixelY, width, height, pixelsPerMillimetre, ratio);
    };
    const auto halfWidth = static_cast<float>(part.width) / 2, halfHeight = static_cast<float>(part.height) / 2;
    const float x = static_cast<float>(part.x) + halfWidth;
    const float y = height - (static_cast<float>(part.y) + halfHeight); // pixel rows count from the top
    const QRTMathPoint2D middle = toModel(x, y);
    const QRTMathPoint2Df eye(middle);
    const QRTMathVector2Df right(toModel(x + halfWidth, y) - middle), up(toModel(x, y - halfHeight) - middle),
        rest(middle - QRTMathPoint2D(eye));
    sceneToEye.columns[0][3] = -eye.x;
    sceneToEye.columns[1][3] = -eye.y;
    std::fill_n(projection, 16, 0.f);
    projection[15] = 1;
    const float area = right.x * up.y - right.y * up.x;
    if (area == 0)
        return;
    projection[0] = up.y / area;
    projection[4] = -up.x / area;
    projection[1] = -right.y / area;
    projection[5] = right.x / area;
    for (int axis = 0; axis < 2; ++axis)
        projection[12 + axis] = -(projection[axis] * rest.x + projection[4 + axis] * rest.y);
}

/// Of a view that is larger than the card can draw, the projection covers what is shown and a little around it: markers
/// and texts may reach in from there.
static void CutToShown(PixelRectangle& whole, const PixelRectangle& shown, float projection[16])
{
    constexpr int Around = 16, Step = 1024; // line types go on across the steps
    GLint most[2];
    glGetIntegerv(GL_MAX_VIEWPORT_DIMS, most);
    const auto cut = [&](int axis, int& start, int& size, int shownStart, int shownSize) {
        if (size <= most[axis])
            return;
        const int first = shownStart - start;
        int from = std::max(first - Around, 0) / Step * Step, to = std::min(first + shownSize + Around, size);
        if (to - from > most[axis]) {
            from = first;
            to = first + shownSize;
        }
        const double length = std::max(to - from, 1), scale = size / length, shift = (size - 2.0 * from) / length - 1;
        for (float* row = projection; row < projection + 16; row += 4)
            row[axis] = static_cast<float>(row[axis] * scale + row[3] * shift);
        start += from;
        size = static_cast<int>(length);
    };
    cut(0, whole.x, whole.width, shown.x, shown.width);
    cut(1, whole.y, whole.height, shown.y, shown.height);
}

/// All of it, in larger pixels.
static PixelRectangle Shrink(const PixelRectangle& part, int pixel)
{
    const auto up = [pixel](int place) { return (place + pixel - 1) / pixel; };
    const int x = part.x / pixel, y = part.y / pixel;
    return {x, y, up(part.x + part.width) - x, up(part.y + part.height) - y};
}

static WayToEye GetWayToEye(const QRT3DViewpoint& view)
{
    WayToEye way{Affine::FromRows(view.GetInverseMatrix().GetMatrix())};
    const QRTMathPointf center = GetViewCenter(view);
    if (center == QRTMathPointf())
        return way;
    const QRTMathVector fromEye = QRTMathPoint(center) - view.GetExactOrigin();
    std::copy_n(center.Data(), 3, way.center.begin());
    for (auto& column : way.fromCenter.columns)
        column[3] = static_cast<float>(column[0] * fromEye.x + column[1] * fromEye.y + column[2] * fromEye.z);
    return way;
}

void QRTGLRender::BeginDraw(QRTViewpoint& viewpoint)
{
    QRTDrawRender::BeginDraw(viewpoint);
    if (!_drawing)
        return;
    SetLineAttributes(static_cast<int>(_currentAttribute.GetThickness()),
                      static_cast<int>(_currentAttribute.GetLineType())); // nobody tells the usual ones
    _thicknesses = 0;
    _hasLines = false;
    _hasMarks = false;
    bool hasHighlights = false, hasGlass = false;
    for (const QRTPooledDisplayList* const displayList : viewpoint.GetFilledDisplayList()) {
        _thicknesses |= displayList->GetThicknesses();
        _hasLines |= displayList->ContainsGeometry(QRTInDepth) != 0;
        hasHighlights |= displayList->ContainsGeometry(QRTHighlightedInDepth) != 0;
        hasGlass |= displayList->ContainsGeometry(QRTTransparent) != 0;
        _hasMarks |= displayList->HasMarks();
    }
    const bool tinges = hasGlass && GetRenderMode() == Picture && !GetSupport()->GetSeeThruMode() &&
                        !ViewMode(QRTViewMode::HidingFaces | QRTViewMode::WithoutHidden);
    _hasMarksUnderGlass = tinges && _hasMarks;
    _hasHighlightsUnderGlass = tinges && hasHighlights && !GetSupport()->GetDrawPathMode();

    // The whole of the view, of which the picture may show a part
    PixelRectangle whole, shown;
    float supportWidth, supportHeight;
    GetWidthAndHeight(supportWidth, supportHeight);
    viewpoint.GetGLViewport(whole.x, whole.y, whole.width, whole.height);
    const PixelRectangle support = {0, 0, static_cast<int>(supportWidth), static_cast<int>(supportHeight)};
    if (whole.width < 1 || whole.height < 1)
        whole = support;
    const PixelRectangle place = whole;
    int left, bottom, aside, above;
    GetGLViewportInSubSupportContext(nullptr, left, bottom, shown.width, shown.height, aside, above);
    if (shown.width > 0 && shown.height > 0) {
        int x, y;
        GetGLViewportInSubSupportContext(&viewpoint, x, y, shown.width, shown.height, shown.x, shown.y);
        shown.width = std::max(shown.width, 0); // the view may lie beside it
        shown.height = std::max(shown.height, 0);
        whole.x -= left;
        whole.y -= bottom;
    } else {
        shown = whole;
    }

    const auto width = static_cast<float>(whole.width), height = static_cast<float>(whole.height);
    float projection[16];
    WayToEye sceneToEye;
    if (const auto view3D = viewpoint.Is3D() ? static_cast<QRT3DViewpoint*>(&viewpoint) : nullptr) {
        QRT4x4Matrix matrix;
        view3D->ComputeProjectionMatrix(width, height, GetPixelRatioWH(), matrix);
        std::copy_n(ShowsKeptScene() ? _picture->GetKeptScene().GetProjection().data() : matrix.GetMatrix(), 16,
                    projection);
        if (view3D->IsMain3DViewpoint())
            std::copy_n(projection, 16, _sceneProjection.emplace().begin());
        sceneToEye = GetWayToEye(*view3D);
    } else {
        FillProjection(static_cast<const QRT2DViewpoint&>(viewpoint), place, static_cast<float>(support.width),
                       static_cast<float>(support.height), GetMMInSupportUnit(), GetPixelRatioWH(), projection,
                       sceneToEye.fromCenter);
    }
    CutToShown(whole, shown, projection);

    // A sample of an anti-aliased picture is moved by a part of a pixel. Where the card takes four samples itself, a quarter
    // of a pixel apart, it is moved a little further: else they would fall into the same rows and columns again.
    const float reach = GetNbJitteringSamples() <= 1 ? 0 : GetSupport()->GetAntiAliasingMode() ? 1.25f : 1;
    const std::array<float, 2> shift = {reach * static_cast<float>(_X_CurrentPixelJitteringValue - 0.5),
                                        reach * static_cast<float>(_Y_CurrentPixelJitteringValue - 0.5)};
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 2; ++column)
            projection[4 * row + column] += 2 * shift[column] /
                                            static_cast<float>(column == 0 ? whole.width : whole.height) *
                                            projection[4 * row + 3];

    _own = {};
    _isToEyeKnown = false;
    _cutsHere.number = 0;
    _frameBelow.Forget();
    _centerBelow.Forget();
    _leaf.Forget();
    _sheetFrame.Forget();
    for (PixelRectangle* const part : {&whole, &shown})
        *part = Shrink(*part, GetPixelSize());
    _drawing->BeginView(sceneToEye, projection, whole, shown, shift, GetPixelScale());
    // The mean of two normals or depths would stand for a face that isn't there
    const bool isMap = GetRenderMode() == NormalAlphaMap || GetRenderMode() == OcclusionMap;
    CardState::Modify([isMap](DrawState& state) { state.areSamplesApart = !isMap; });
    _picture->GetContext()->GetPainter().JoinLines(GetSupport()->GetAntiAliasingMode() &&
                                                   GetSupport()->GetVisuContext()->GetGraphicAcceleration() ==
                                                       QRTAccelerationSoftware);
    const bool isLit = !IsLightingDisabled(); // some pictures tell parts by their colours, though the view is lit
    const bool isMain = _viewpoint3D && _viewpoint3D->IsMain3DViewpoint();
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
    if (_viewpoint3D && _viewpoint3D->IsMain3DViewpoint() && GetSupport()->GetUseTimer())
        _picture->GetContext()->GetPainter().SetInterruption([this] { return GetSupport()->GetInterruptDraw() != 0; });
    float red, green, blue, ambient[3];
    GetGlobalAmbientLight(red, green, blue);
    GetSupport()->GetGlobalAmbientLight(&ambient[0], &ambient[1], &ambient[2]);
    _drawing->GetScene().SetAmbientLight(red * ambient[0], green * ambient[1], blue * ambient[2]);
    SetClippingMode(1);
    _picture->GetContext()->GetLeafLists().BeginPass(GetColours(), _picture, GetRenderMode(), isOfLight);
}

/// Wherever edges or outlines show.
CutBorders QRTGLRender::GetBorders() const
{
    using enum CutBorders;
    if (ViewMode(QRTViewMode::HidingFaces))
        return Alone;
    const bool areLinesOnFaces =
        IsSeen() && GetPixelSize() == 1 && ViewMode(QRTViewMode::Shading) && (ViewMode(Lines) || _hasLines);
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
        const QRTVisGlowing* const glow =
            environment && GetRenderMode() == SceneGlow ? environment->GetGlow() : nullptr;
        constexpr GLfloat Opaque[] = {0, 0, 0, 1}; // all of it: the effect notes in alpha what has spread
        QRTGLStateMachine& state = _picture->GetContext()->GetState();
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
    _drawing->GetPainter().ShowInstead(shown);
    BeginMirrors();
}

void QRTGLRender::EndDraw(QRTViewpoint& viewpoint)
{
    if (_drawing) {
        _drawing->EndView();
        ShadeSurfaces({});
        EndMirrors();
        if (GetRenderMode() == GroundShadow)
            _picture->GetContext()->GetState().ColorMask(1, 1, 1, 1);
        _picture->GetContext()->GetPainter().SetInterruption(nullptr);
    }
    QRTDrawRender::EndDraw(viewpoint);
}

/// Empty: it shows in all of the window.
static PixelRectangle GetPart(const QRTViewpoint& viewpoint)
{
    PixelRectangle part;
    viewpoint.GetGLViewport(part.x, part.y, part.width, part.height);
    return part;
}

/// That of the first main view: all others lie over it where they have a part of their own.
PixelRectangle QRTGLRender::GetPartOfPicture() const
{
    for (const QRTViewpoint* const view : GetSupport()->GetListOfViewpoint())
        if (view->Is3D() && static_cast<const QRT3DViewpoint*>(view)->IsMain3DViewpoint())
            return GetPart(*view);
    return {};
}

bool QRTGLRender::LiesOverPicture(const QRT3DViewpoint& view) const
{
    const PixelRectangle part = GetPart(view);
    return !part.IsEmpty() && (!view.IsMain3DViewpoint() || part != GetPartOfPicture());
}

/// A plain background, as that of white paper, is the picture's: one sees the picture round the things of a view over it.
bool QRTGLRender::SharesBackground() const
{
    const PixelRectangle part = GetPart(*_viewpoint3D), picture = GetPartOfPicture();
    return LiesOverPicture(*_viewpoint3D) && (picture.IsEmpty() || (part & picture) == part);
}

/// However near the things are that the picture shows there. Views that share a part share its depths.
void QRTGLRender::CoverPart()
{
    const PixelRectangle part = GetPart(*_viewpoint3D);
    if (part.IsEmpty() || std::ranges::find(_parts, part) != _parts.end())
        return;
    _parts.push_back(part);
    if (LiesOverPicture(*_viewpoint3D))
        _drawing->ForgetDepths();
}

/// Faces that only hide leave the lines behind them as they are: the picture has none where another view will show a face.
void QRTGLRender::BeginSample(::list<QRTViewpoint>& viewpoints)
{
    _areOthersMarked = false;
    if (!ViewMode(QRTViewMode::HidingFaces) || GetRenderMode() != Picture)
        return;
    const PixelRectangle picture = GetPartOfPicture();
    for (QRTViewpoint* const viewpoint : viewpoints) {
        if (!viewpoint || !viewpoint->Is3D())
            continue;
        auto& view = static_cast<QRT3DViewpoint&>(*viewpoint);
        const bool isAside = !picture.IsEmpty() && (GetPart(view) & picture).IsEmpty();
        if (!view.IsMain3DViewpoint() || !LiesOverPicture(view) || isAside)
            continue;
        BeginDraw(view);
        DrawWithoutColors(view, QRTTransparent);
        _drawing->ForgetDepths();
        _picture->GetPicture().ForgetDepths();
        EndDraw(view);
        _areOthersMarked = true;
    }
}

/// What such views show stays, whatever is highlighted in the main one over the finished picture: their pixels are marked.
void QRTGLRender::KeepToOwnPixels(QRTVizElementType type)
{
    if (!_viewpoint3D || GetRenderMode() != Picture)
        return;
    const bool isOther = LiesOverPicture(*_viewpoint3D),
               isOverPicture = type >= QRTFurtiveInDepth || GetSupport()->GetDrawPathMode() || _areOthersMarked;
    if (!isOther && !(_viewpoint3D->IsMain3DViewpoint() && isOverPicture))
        return;
    _drawing->GetPixels().KeepTo(isOther ? MarkedPixels::Rule{.mark = OfOthers, .marked = OfOthers}
                                         : MarkedPixels::Rule{.test = GL_EQUAL, .tested = OfOthers});
    _keepsToOwnPixels = true;
}

// ---- streams

void QRTGLRender::BeginDrawDL(QRTVizElementType type)
{
    const bool fadesEdges = type <= QRTInDepth && type != QRTTransparent && IsSeen() &&
                            ViewMode(QRTViewMode::Shading) && !ViewMode(QRTViewMode::HidingFaces) && _viewpoint3D &&
                            !GetSupport()->GetDrawPathMode(); // over the finished picture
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
    if (type == QRTTransparent && _hasMarksUnderGlass && GetGlassShare() != GlassShare::Opaque) {
        auto& picture = _picture->GetPicture();
        if (ViewMode(QRTViewMode::HiddenEdges)) // then no edge asks how faces lay before that
            _drawing->GetFaces().BeginLines(picture);
        _drawing->DrawMarksUnderGlass(
            picture, [&] { QRTDrawRender::DrawDLL(lists, QRTTransparent); },
            [&] { QRTDrawRender::DrawDLL(lists, QRTInDepth); });
    }
    if (type == QRTHighlightedInDepth && _hasHighlightsUnderGlass)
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
    return {.purpose = GetRenderMode(),
            .mode = ViewMode(QRTViewMode::AnyForm),
            .is3D = _viewpoint3D != nullptr,
            .isMain = isMain,
            .hasMarks = _hasMarks,
            .isCoarse = GetPixelSize() > 1,
            .isBlurred = _picture->GetPicture().IsMean(),
            .isOverPicture = GetSupport()->GetDrawPathMode() != 0,
            .isAllInDepth = IsAllElementInZMode() != 0,
            .isOverOthers = isMain && _areOthersBehind && GetRenderShadowStage(),
            .tellsPlanes = _drawing->GetFaces().TellsPlanes(),
            .hasPlanes = _drawing->GetFaces().HasPlanes(),
            .drawsMarksAlone = _picture->GetContext()->GetPainter().Draws(Pass::Drawn::Marks),
            .areMarksDrawn = _drawing->GetFaces().AreMarksDrawn(),
            .drawsCutouts = GetGlassShare() != GlassShare::Clear,
            .drawsGlass = GetGlassShare() != GlassShare::Opaque};
}

StreamContent QRTGLRender::GetContent(const QRTDisplayList& displayList, QRTVizElementType type) const
{
    const bool areHidden = type == QRTHiddenEdges && _drawing->GetRules().marksHiddenEdges,
               hasBorders =
                   (type == QRTInDepth || areHidden) && _drawing->GetSections().GetFaces().HasBorders(areHidden);
    StreamContent content{.isEmpty = !displayList.ContainsGeometry(type) && !hasBorders,
                          .coversWideLines = displayList.CoversWideLines(),
                          .leavesDepth = displayList.LeavesDepths()};
    for (std::uint64_t left = displayList.GetThicknesses() | _thicknesses; left; left &= left - 1)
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
    _areOthersBehind |=
        displayList.ContainsGeometry(type) && _viewpoint3D && !_viewpoint3D->IsMain3DViewpoint() && type != QRTLights;
}

/// Once all that covers others is drawn, the next culling can tell what it hides.
void QRTGLRender::EndDrawDL(QRTVizElementType type)
{
    _drawing->Flush();
    _picture->GetPicture().EndLines(_picture->GetContext()->GetQuad());
    _drawing->EndFading(_picture->GetPicture(), _picture->GetContext()->GetCrowdedLines());
    _drawing->EndStream();
    _picture->GetPicture().CloseRods(_picture->GetContext()->GetQuad());
    _picture->GetPicture().EndStream(_picture->GetContext()->GetQuad());
    if (std::exchange(_keepsToOwnPixels, false))
        _drawing->GetPixels().KeepTo({});
    if (type == QRTOccluderSurfaces)
        _picture->FillOcclusionMaps();
    if (type == QRTLights && GetRenderMode() == SceneGlow)
        ShadeGlow();
}

void QRTGLRender::EndJitteringDraw(unsigned sample)
{
    _parts.clear(); // the next sample begins with an empty picture
    _areOthersBehind = false;
    if (_drawing && GetRenderMode() == Picture) // the stencil of mirrors stays
        _drawing->GetPixels().ForgetEdges();
    const int count = GetNbJitteringSamples();
    if (const SupportPicture::Use use(*_picture); use && count > 1)
        _picture->GetPicture().AddToMean(static_cast<int>(sample), count, _picture->GetContext()->GetQuad());
}

// ---- look

void QRTGLRender::SetColor(float red, float green, float blue, float alpha)
{
    _now->colour = Pack(red, green, blue, alpha);
}

void QRTGLRender::BeginSolid(std::uint32_t key, const QRTGraphicAttributeSet& edges)
{
    _drawing->BeginSolid(key);
    if (edges.GetLookWord() != _now->edgesOfSolid.GetLookWord())
        _now->surfaceLook.Forget();
    _now->edgesOfSolid = edges;
}

/// Of sizes that are meant for a screen.
float QRTGLRender::GetPixelScale() const
{
    return GetPaperScale(GetMMInSupportUnit()) / static_cast<float>(GetPixelSize());
}

float QRTGLRender::GetWidth(int thickness) const
{
    return GetLineWidth(*GetSupport(), thickness, GetPixelSize());
}

/// Its bits, and the pixels of each.
std::pair<std::uint16_t, float> QRTGLRender::GetPattern(int lineType) const
{
    constexpr unsigned short Bits = 1; // other kinds are letters, which the library draws itself
    unsigned short pattern, ratio, kind;
    QRTGetLinetype(lineType, &pattern, &ratio, &kind, GetSupport()->GetDisplayContext());
    return {kind == Bits ? pattern : Look::Solid, std::max(static_cast<float>(ratio) * GetPixelScale(), 1.f)};
}

/// What a group lends its lines stays until it takes it back.
void QRTGLRender::SetLineAttributes(const int& thickness, const int& lineType)
{
    if (!LineTypeInheritance())
        std::tie(_now->look.pattern, _now->look.patternRatio) = GetPattern(lineType);
    if (!LineWidthInheritance())
        _now->look.width = GetWidth(thickness);
    _now->lineLook.Forget();
    _now->edgeLook.Forget();
    if (_drawing && _drawing->IsClosing()) // borders of cuts take it from the surface
        _now->surfaceLook.Forget();
}

void QRTGLRender::SetMaterialProperties(QRTGraphicMaterial& material)
{
    const bool hasColours = material.GetMaterialPropertiesActivation() != 0;
    _now->ambientShare = material.GetCoefficient(QRTAmbientCoefficient);
    _now->diffuseShare = material.GetCoefficient(QRTDiffuseCoefficient);
    const auto get = [&](QRTColorType colour, QRTCoefficientType coefficient, bool isOwn) {
        const float share = material.GetCoefficient(coefficient);
        float red = 1, green = 1, blue = 1;
        if (isOwn)
            material.GetColor(colour, red, green, blue);
        return View::Four{red * share, green * share, blue * share, isOwn ? 0.f : 1.f};
    };
    _now->look.ambient = get(QRTAmbientColor, QRTAmbientCoefficient, hasColours);
    _now->look.diffuse = get(QRTDiffuseColor, QRTDiffuseCoefficient, hasColours);
    _now->look.specular = get(QRTSpecularColor, QRTSpecularCoefficient, true);
    constexpr float FullShininess = 128;
    _now->look.specular[3] = std::max(material.GetCoefficient(QRTShininess) * FullShininess, 1.f);
    _now->look.opacity = hasColours ? 1 - material.GetCoefficient(QRTTransparency) : 1;
    _now->surfaceLook.Forget();
}

void QRTGLRender::SetAlphaTransparency(int dialog)
{
    constexpr float Half = 0.5f;
    _drawing->SetHalfTransparent(dialog != 0);
    _now->look.opacity = dialog ? Half : 1;
    _now->surfaceLook.Forget();
    _now->lineLook.Forget();
    _now->edgeLook.Forget();
}

void QRTGLRender::SetPolygonOffset(int on)
{
    _picture->GetContext()->GetStateMachine()->SetPolygonOffsetFill(on);
}

/// The support may want all surfaces of the scene as wire, and a window as points. Highlighted ones come as wire to show
/// what lies behind them. Effects and shadows want all of them.
void QRTGLRender::ShowWire(int stream, bool isWire)
{
    const QRTRenderMode mode = GetRenderMode();
    const bool isWhole = mode == HighlightMap || mode == LightDepth || mode == GroundShadow;
    const bool isOfScene = stream <= QRTTransparent && !isWhole;
    const GLenum usual = isOfScene ? _picture->GetFilling() : GL_FILL;
    isWire &= !isWhole;
    _now->isWire = isWire;
    const GLenum filling = isWire || (isOfScene && _polygonMode == 1) ? GL_LINE : usual;
    if (filling == _now->look.filling)
        return;
    _now->look.filling = filling;
    _now->surfaceLook.Forget();
}

void QRTGLRender::SetPolygonMode(int mode)
{
    ShowWire(GetPlayedStream(), mode == 1);
}

/// What a rep's own view mode adds to the look of its surfaces, and whether they have lines where they are cut; all else is
/// settled when it is recorded.
void QRTGLRender::SetRepViewMode(QRTVizElementType type, int mode)
{
    _drawing->GetRules().showsBorders = (mode > 0 ? mode & Lines : ViewMode(Lines)) != 0;
    ShowWire(type, mode > 0 && mode & QRTViewMode::Wireframe);
}

void QRTGLRender::SetColorMask(int mask)
{
    const unsigned on = mask ? 1 : 0;
    CloseSolids(); // which were told with the former one
    _drawing->Flush();
    _picture->GetContext()->GetPainter().ShowColours(on != 0);
    _picture->GetContext()->GetStateMachine()->ColorMask(on, on, on, on);
}

void QRTGLRender::SetAllElementInZMode(int on)
{
    QRTDrawRender::SetAllElementInZMode(on);
    if (on && _viewpoint3D && !GetStreamState(_drawing->GetStream()).testsDepth)
        _drawing->GetFaces().BeginLines(_picture->GetPicture());
    _drawing->SetAllInDepth(on != 0);
}

} // namespace QRTInternal
