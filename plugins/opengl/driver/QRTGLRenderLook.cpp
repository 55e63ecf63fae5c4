#include "opengl/driver/QRTGLContext.h"
#include "opengl/driver/QRTGLRender.h"
#include "opengl/driver/SupportPicture.h"

#include "card/QRTDriver.h"
#include "card/QRTVisuStateMachine.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/ViewModes.h"
#include "settings/QRTLineSettings.h"
#include "support/PaperScale.h"
#include "support/QRTSupport.h"

#include <algorithm>
#include <utility>

namespace QRTInternal {

// Which colours, materials, widths and patterns things have that are drawn now

std::uint32_t QRTGLRender::Pack(float red, float green, float blue, float alpha)
{
    const auto byte = [](float value) { return static_cast<std::uint32_t>(std::clamp(value, 0.f, 1.f) * 255 + 0.5f); };
    return byte(red) | byte(green) << 8 | byte(blue) << 16 | byte(alpha) << 24;
}

void QRTGLRender::SetColor(float red, float green, float blue, float alpha)
{
    _now->colour = Pack(red, green, blue, alpha);
}

void QRTGLRender::BeginSolid(std::uint32_t key, const QRTGraphicAttributeSet& edges)
{
    _drawing->BeginSolid(key);
    if (edges.GetLookWord() != _now->edgesOfSolid.GetLookWord())
        _now->looks.surface.Forget();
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
    _now->looks.line.Forget();
    _now->looks.edge.Forget();
    if (_drawing && _drawing->IsClosing()) // borders of cuts take it from the surface
        _now->looks.surface.Forget();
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
    _now->looks.surface.Forget();
}

void QRTGLRender::SetAlphaTransparency(int dialog)
{
    constexpr float Half = 0.5f;
    _drawing->SetHalfTransparent(dialog != 0);
    _now->look.opacity = dialog ? Half : 1;
    _now->looks.surface.Forget();
    _now->looks.line.Forget();
    _now->looks.edge.Forget();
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
    _now->looks.surface.Forget();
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
        _now->looks.surface.Forget();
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
        return kind ? add() : (drawn == Drawn::Edge ? _now->looks.edge : _now->looks.line).Get(painter, add);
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
    return kind ? add() : _now->looks.surface.Get(painter, add);
}

} // namespace QRTInternal
