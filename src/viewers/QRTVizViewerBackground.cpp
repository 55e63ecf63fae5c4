/*
 * Paints what lies behind a viewer's scene and passes the infinite environment on to the window.
 * The shared state is _state->background: a bag that holds one rep, which carries at most one
 * gradient, and a viewpoint placed behind the others. UpdateBackground is the centre: it makes
 * these objects on first need, throws the former gradient away and builds another from the
 * window's size and colour and the chosen style. It runs when the window is resized and, through
 * UpdateEnvironment, after a change of colour or environment. EndBackground takes it all down.
 */
#include "environments/QRTVisInfiniteEnvironment.h"
#include "looks/QRTConvertColor.h"
#include "primitives2d/QRT2DQuadStripGP.h"
#include "reps2d/QRT2DBagRep.h"
#include "reps2d/QRT2DCustomRep.h"
#include "settings/QRTDialogLook.h"
#include "system/QRTEnvironment.h"
#include "viewers/ViewerState.h"
#include "viewpoints/QRTVPPriority.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

// What lies behind the scenes of a viewer: a colour that changes from top to bottom, or the surroundings of its window.

namespace {

const QRTGraphicAttributeSet GradientLook(0x01040431, 0x000000FF); // a surface that nobody can pick

struct Colour
{
    float red, green, blue;

    Colour LighterBy(float part) const ///< 1: white
    {
        // Each channel goes the given part of the way to 1: 0.4 with a part of 0.6 gives 0.4 + 0.6
        // * 0.6 = 0.76. A part of 0 changes nothing, and for parts from 0 to 1 a channel within 0
        // to 1 stays there.
        const auto lighter = [part](float value) { return value + (1 - value) * part; };
        return {lighter(red), lighter(green), lighter(blue)};
    }
};

/// A row of the gradient across the window.
struct Row
{
    // Measured from the middle of the window, whose edges are at -0.5 and 0.5 of its height.
    float y;
    Colour colour;
};

// Every row gives a left and a right point of the same colour, so the colour changes along y
// alone. Neighbouring rows bound a quad, so they must come in the order of their y.
QRTGraphicPrimitive* MakeStrip(float halfWidth, std::initializer_list<Row> rows)
{
    std::vector<float> points, colours;
    for (const auto& [y, colour] : rows)
        for (const float x : {-halfWidth, halfWidth}) {
            points.insert(points.end(), {x, y});
            colours.insert(colours.end(), {colour.red, colour.green, colour.blue});
        }
    // The count is in points, not floats: three rows make 12 floats, hence 6 points, with 18
    // floats of colour.
    return new QRT2DQuadStripGP(points.data(), static_cast<int>(points.size() / 2), colours.data());
}

/// A band of light in the middle, less so where the hidden space is shown.
Colour GetBandColour(const Colour& colour, bool isDarker)
{
    float hue, saturation, lightness;
    QRTConvertFloatRGBToFloatHSL(colour.red, colour.green, colour.blue, &hue, &saturation, &lightness);
    // A nearly grey colour stops at grey: 0.05 becomes 0, not -0.05.
    saturation = std::max(saturation - 0.1f, 0.f);
    // The band is lighter than the colour either way: a lightness of 0.3 becomes 0.4 or 0.45.
    lightness += isDarker ? 0.1f : 0.15f;
    Colour band;
    QRTConvertFloatHSLToFloatRGB(hue, saturation, lightness, &band.red, &band.green, &band.blue);
    return band;
}

/// Null: no such style.
QRTGraphicPrimitive* MakeGradient(const QRTSupport& window, int style, int showsSpace)
{
    float w, h;
    window.GetWidthAndHeight(w, h);
    Colour colour;
    window.GetBackgroundColor(&colour.red, &colour.green, &colour.blue);
    switch (style) {
    case 0:
        // For a height of 1000 the rows are at -500, -170 and 500: most of the change happens in
        // the first third, the rest fades slowly to the plain colour.
        return MakeStrip(
            0.75f * w, {{-0.5f * h, colour.LighterBy(0.6f)}, {-0.17f * h, colour.LighterBy(0.1f)}, {0.5f * h, colour}});
    case 1: { // a horizon, which reaches beyond the window however it is turned
        const auto [r, g, b] = colour;
        // For a window of 800 by 600 the diagonal is 1000 and this is 1500. The strip is then 1500
        // wide and runs from -1800 to 1800, while a corner is only 500 from the middle, so no turn
        // uncovers one.
        const float beyond = 1.5f * std::hypot(w, h);
        // The two weights of each horizon channel add up to 1, so it stays in range: black gives
        // (0.64, 0.66, 0.98) and white stays white.
        const Colour ground = {1, 0.5f * g, 0.5f * b},
                     horizon = {0.36f * r + 0.64f, 0.34f * g + 0.66f, 0.02f * b + 0.98f};
        return MakeStrip(0.5f * beyond, {{-0.5f * h - beyond, ground},
                                         {-0.5f * h, colour},
                                         {-0.17f * h, colour.LighterBy(0.36f)},
                                         {0, horizon},
                                         {0.17f * h, colour.LighterBy(0.36f)},
                                         {0.5f * h, colour},
                                         {0.5f * h + beyond, colour}});
    }
    case 2: {
        // Read once, when this style is first drawn; a later change of the variable has no effect
        // on the running process.
        static const bool darkensHiddenSpace = QRTGetEnv("QRTVisDarkHiddenSpace") != nullptr;
        // The weaker band needs both the variable and a showsSpace of zero.
        const Colour band = GetBandColour(colour, darkensHiddenSpace && !showsSpace);
        // For a height of 1000 the colour is flat up to -380, climbs to the band at -160 and is
        // back at 170, so the light peaks off the middle.
        return MakeStrip(
            0.75f * w,
            {{-0.5f * h, colour}, {-0.38f * h, colour}, {-0.16f * h, band}, {0.17f * h, colour}, {0.5f * h, colour}});
    }
    default:
        return nullptr;
    }
}

} // namespace

void QRTVizViewer::SetBackgroundColor(float red, float green, float blue, int save)
{
    if (save)
        SetSaveBackgroundColor(red, green, blue);
    if (_state->window)
        _state->window->SetBackgroundColor(red, green, blue);
    // Comes after the window has its colour, because the gradient is computed from the colour that
    // the window reports.
    UpdateEnvironment();
}

void QRTVizViewer::GetBackgroundColor(float* red, float* green, float* blue) const
{
    // Without a window the three outputs keep what the caller had put in them.
    if (_state->window)
        _state->window->GetBackgroundColor(red, green, blue);
}

void QRTVizViewer::SetSaveBackgroundColor(float red, float green, float blue)
{
    float* const saved = _state->background.savedColour;
    saved[0] = red;
    saved[1] = green;
    saved[2] = blue;
}

void QRTVizViewer::GetSaveBackgroundColor(float* red, float* green, float* blue) const
{
    const float* const saved = _state->background.savedColour;
    *red = saved[0];
    *green = saved[1];
    *blue = saved[2];
}

int QRTVizViewer::IsBackgroundGraduated() const
{
    return _state->background.isGraduated;
}

void QRTVizViewer::SetGradientStyle(int style)
{
    // Only remembered: the gradient on show stays until the next UpdateBackground.
    _state->background.style = style;
}

void QRTVizViewer::SetGraduatedBackground(int on)
{
    State::Background& background = _state->background;
    // Set before UpdateBackground is called, which makes the viewpoint only if this flag is on.
    background.isGraduated = on;
    // The viewpoint is made once. Switching off merely takes it out of the viewer, and one without
    // a viewer is put back when the gradient is switched on again.
    QRT2DViewpoint* const viewpoint = background.viewpoint.Get();
    if (!viewpoint && on)
        UpdateBackground();
    else if (viewpoint && on && !viewpoint->GetVizViewer())
        AddViewpoint(viewpoint, QRTPlacedBehind);
    else if (viewpoint && !on)
        RemoveViewpoint(viewpoint);
}

void QRTVizViewer::MakeBackgroundViewpoint()
{
    // The bag must exist by now; UpdateBackground makes it before it comes here.
    const auto viewpoint = QRTMake<QRT2DViewpoint>(QRTMathPoint2Df(), GetPixelZoom());
    viewpoint->SetPriority(QRTVPPriorityBack);
    // The viewpoint now points into the viewer's state, which is why EndBackground withdraws this
    // first.
    viewpoint->SetWindowFit(&_state->background);
    AddViewpoint(viewpoint.Get(), QRTPlacedBehind);
    viewpoint->AddRep(_state->background.bag);
    AddCallback(GetSupport(), QRTGraphicWindow::GRAPHICWINDOW_RESIZE(), &QRTVizViewer::UpdateBackground);
    _state->background.viewpoint = viewpoint;
}

void QRTVizViewer::State::Background::Place(QRTViewpoint& view, float width, float height, float) const
{
    // The gradient was built for the size kept in window, and is stretched to the one given. From
    // 800 by 600 to 1600 by 600 the zoom stays and the ratio is halved; if both sides double, the
    // zoom doubles and the ratio stays.
    const float alongX = width / window.x, alongY = height / window.y;
    view.SetZoom(view.GetZoom() * alongY);
    view.SetRatioWH(view.GetRatioWH() * alongY / alongX);
}

void QRTVizViewer::UpdateBackground(const char*, void*, QRTNotification*, void*, int)
{
    constexpr int PlainLook = 1;
    int level = 0;
    // Both the result and the level must be plain for the update to be skipped; one of them above
    // PlainLook is enough to go on.
    if (GetDialogLook(&level) <= PlainLook && level <= PlainLook)
        return;
    State::Background& background = _state->background;
    if (!background.rep) {
        background.rep = new QRT2DCustomRep;
        background.bag = new QRT2DBagRep;
        background.bag->AddChild(*background.rep);
    }
    if (background.viewpoint)
        background.viewpoint->SetOrigin({});
    else if (background.isGraduated)
        MakeBackgroundViewpoint();

    // Removed from the rep before it is destroyed, so that the rep does not hold a dead primitive.
    // This also comes before the test of the environment, so that switching that off leaves no old
    // gradient behind.
    if (QRTGraphicPrimitive* const former = background.rep->GetGP(0)) {
        background.rep->RemoveGP(former);
        QRTGraphicPrimitive::Destroy(former);
    }
    QRTGraphicWindow* const window = _state->window.Get();
    if (!window || !window->IsEnvironmentActivated("DefaultBackground"))
        return;
    // Kept for Place, which scales from the size that the gradient was made for.
    window->GetWidthAndHeight(background.window.x, background.window.y);
    if (QRTGraphicPrimitive* const gradient =
            MakeGradient(*window, background.style, GetMainViewpoint()->IsShowSpace()))
        background.rep->AddGP(gradient, GradientLook);
}

void QRTVizViewer::EndBackground()
{
    State::Background& background = _state->background;
    // The viewpoint is held by reference and may outlive this state, so it must first let go of
    // the fit.
    if (background.viewpoint)
        background.viewpoint->SetWindowFit(nullptr);
    RemoveViewpoint(background.viewpoint.Get());
    // The field is null before the bag goes, so GetbackgroundBag cannot hand out a bag that is
    // being destroyed.
    if (background.bag)
        std::exchange(background.bag, nullptr)->Destroy(); // with the rep in it
    background.rep = nullptr;
}

QRT2DBagRep* QRTVizViewer::GetbackgroundBag() const
{
    // Null until an UpdateBackground has got past its test of the look, and again after
    // EndBackground.
    return _state->background.bag;
}

void QRTVizViewer::UpdateEnvironment()
{
    // Updated before the callbacks go out, so that listeners find the new background. They are
    // told even when there is no window.
    UpdateBackground();
    GetCallbackManager()->DispatchCallbacks(VIEWER_BACKGROUND_CHANGED());
}

void QRTVizViewer::SetInfiniteEnvironment(const QRTString& name)
{
    if (_state->window)
        _state->window->SetInfiniteEnvironment(name);
    UpdateEnvironment();
}

void QRTVizViewer::SetInfiniteEnvironment(QRTVisInfiniteEnvironment* ambiance)
{
    if (_state->window)
        _state->window->SetInfiniteEnvironment(ambiance);
    UpdateEnvironment();
}

void QRTVizViewer::PushInfiniteEnvironment(const QRTString& name)
{
    if (_state->window)
        _state->window->PushInfiniteEnvironment(name);
    UpdateEnvironment();
}

void QRTVizViewer::PopInfiniteEnvironment()
{
    if (_state->window)
        _state->window->PopInfiniteEnvironment();
    UpdateEnvironment();
}

void QRTVizViewer::PushOverloadInfiniteEnvironment(QRTVisInfiniteEnvironmentOverload* overload)
{
    if (_state->window)
        _state->window->PushOverloadInfiniteEnvironment(overload);
    UpdateEnvironment();
}

void QRTVizViewer::PopOverloadInfiniteEnvironment(QRTVisInfiniteEnvironmentOverload* overload)
{
    if (_state->window)
        _state->window->PopOverloadInfiniteEnvironment(overload);
    UpdateEnvironment();
}

QRTVisInfiniteEnvironment* QRTVizViewer::GetCloneOfInfiniteEnvironment()
{
    return _state->window ? _state->window->GetCloneOfInfiniteEnvironment() : nullptr;
}

QRTString QRTVizViewer::GetInfiniteEnvironmentRootName() const
{
    return _state->window ? _state->window->GetInfiniteEnvironmentRootName() : QRTString();
}

void QRTVizViewer::LockInfiniteEnvGroundUpdate(int on)
{
    if (_state->window)
        _state->window->LockGridPlaneAutoPosition(on);
}
