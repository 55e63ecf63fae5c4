/*
 * Builds and draws a bent arrow, two circles, a speed text and three arrowheads in a view that the
 * constructor places in front of the viewer's own. DrawShading rebuilds the figures when the
 * modified flag is 1: BuildRep takes the sections from BendRibbon, which turns the stored speeds
 * into bends, and makes faces and lines of them. The arrowheads have their own path through
 * UpdateLostInSpaceDirection and survive such a rebuild. Close takes the view out of the viewer
 * again and destroys the light.
 */
#include "navigation/QRT3DFlyRep.h"

#include "foundation/QRTRender.h"
#include "looks/ColorEntries.h"
#include "mathematics/QRTMathConstants.h"
#include "mathematics/QRTTolerance.h"
#include "navigation/QRT3DViewpointEditor.h"
#include "primitives3d/QRT3DAnnotationTextGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"
#include "reps3d/QRT3DLightSourceRep.h"
#include "support/QRTSupport.h"
#include "viewers/QRTVizViewer.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

constexpr int ArrowAlpha = 150;

// Lays the vectors out flat as x, y, z, so vector i begins at place 3 * i.
std::vector<float> GetCoordinates(const std::vector<QRTMathVectorf>& vectors)
{
    std::vector<float> coordinates;
    for (const QRTMathVectorf& v : vectors)
        coordinates.insert(coordinates.end(), {v.x, v.y, v.z});
    return coordinates;
}

/// A strip over the first points, and triangles.
QRTGraphicPrimitive* MakeFace(const std::vector<QRTMathVectorf>& points, const std::vector<QRTMathVectorf>& normals,
                              int stripLength, std::vector<int> triangles)
{
    constexpr int Step = 3; // indices are places of coordinates
    using Buffer = QRTViz3DFaceVertexBuffer;
    constexpr char CopyAll = Buffer::CopyVertices | Buffer::CopyNormals | Buffer::CopyTextures;
    // The strip runs over the leading points in their order: a length of 20 gives the places 0, 3,
    // 6 up to 57.
    std::vector<int> strip(static_cast<std::size_t>(stripLength));
    for (int i = 0; i < stripLength; ++i)
        strip[i] = Step * i;
    // The triangles came by value and are scaled in place: corners 20, 21, 22 become 60, 63, 66.
    for (int& index : triangles)
        index *= Step;
    // Both arrays end with this function, which is why the face is told to copy vertices and
    // normals. Their sizes are passed as numbers of floats, not of points.
    const std::vector<float> p = GetCoordinates(points), n = GetCoordinates(normals);
    return new QRT3DFaceGP(p.data(), static_cast<int>(p.size()), n.data(), static_cast<int>(n.size()), triangles.data(),
                           static_cast<int>(triangles.size() / 3), strip.data(), stripLength ? 1 : 0, &stripLength,
                           nullptr, 0, nullptr, nullptr, 0, CopyAll);
}

QRTGraphicPrimitive* MakeLine(const std::vector<QRTMathVectorf>& points, int kind)
{
    return new QRT3DLineGP(GetCoordinates(points).data(), static_cast<int>(points.size()), 1, kind);
}

/// It stands so near that an arc of the usual accuracy would have no points.
QRTGraphicPrimitive* MakeCircle(const QRTMathPointf& center, const QRTMathVectorf& x, const QRTMathVectorf& y)
{
    constexpr int Points = 24;
    std::vector<QRTMathVectorf> points;
    // Runs to 24 inclusive: the 25th point lies at the full turn, on the first one, and closes the
    // polyline. Neighbours are 15 degrees apart, and the lengths of x and y set the radius.
    for (int i = 0; i <= Points; ++i) {
        const double angle = i * QRT2PI / Points;
        points.push_back(QRTMathVectorf(center) + x * static_cast<float>(std::cos(angle)) +
                         y * static_cast<float>(std::sin(angle)));
    }
    return MakeLine(points, QRT3DLineGP::Polyline);
}

} // namespace

// --- Life ------------------------------------------------------------------------------------------------------------

QRT3DFlyRep::QRT3DFlyRep(QRTVizViewer* viewer, QRT3DViewpointEditor* editor)
    : _viewer(viewer), _editor(editor), _view(QRTMake<QRT3DViewpoint>())
{
    SetArrowColor(0, 255, 0);
    _arrowLook.SetType(2);
    _arrowLook.SetTransparentMode(1);
    _contourLook.SetType(1);
    _contourLook.SetThickness(2);
    _contourLook.SetColor(QRTColorEntry::Black);
    _textLook.SetType(1);
    _textLook.SetColor(QRTColorEntry::Green);

    if (viewer) {
        // Kept beside the raw pointer so that Close can tell whether the viewer still exists.
        _viewerLife = viewer->GetLife();
        if (const QRTSupport* const support = viewer->GetSupport()) {
            _pixelsPerMillimetre = support->GetMMInSupportUnit();
            _pixelRatio = support->GetRatioWH();
        }
        viewer->GetGraphicSize(&_width, &_height);
        viewer->AddViewpoint(_view.Get(), QRTPlacedInFront);
    }
    // With the sight along z and up along y, right is sight ^ up = -x. BendRibbon and
    // UpdateLostInSpaceDirection rely on this frame.
    _view->SetSightDirection(QRTMathDirectionf(0, 0, 1));
    _view->SetUpDirection(QRTMathDirectionf(0, 1, 0));
    _view->SetAngle(40);
    _view->CreateViewportFrom(_width / 2, _height / 2, _width / 2, _height / 2, _width, _height, _pixelsPerMillimetre,
                              _pixelRatio);
    _light =
        new QRT3DLightSourceRep(QRTDirectionalLight, QRTLightOfEye, QRTMathPointf(), QRTMathDirectionf(0, 1, 0), 180);
    SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 500, 0));
    _view->AddRep(_light);
    _view->AddRep(this);
}

void QRT3DFlyRep::Close()
{
    // The first call empties _view, so a second one ends here.
    if (!_view)
        return;
    _view->RemoveRep(this);
    // The raw pointer may be used just while the viewer lives. If none was given, the weak pointer
    // was never set and counts as expired, so null is not followed either.
    if (!_viewerLife.expired())
        _viewer->RemoveViewpoint(_view.Get());
    _view->RemoveRep(_light);
    // The light belongs to this rep: it leaves the view first, then the member is cleared and the
    // light destroyed.
    std::exchange(_light, nullptr)->Destroy();
    _view = {};
}

QRT3DFlyRep::~QRT3DFlyRep() = default;

// A negative start counts as 0, and one at or past FigureCount destroys nothing. The arrowheads in
// _wayBack are not touched.
void QRT3DFlyRep::DestroyGP(int from)
{
    for (int i = std::max(from, 0); i < FigureCount; ++i)
        _figures[i].reset();
}

void QRT3DFlyRep::SetArrowColor(int red, int green, int blue)
{
    // 255 stays, but 256 and more become 0 instead of being held at 255. A negative value keeps
    // its low eight bits, so -1 becomes 255.
    const auto keep = [](int component) { return component < 256 ? component & 255 : 0; };
    _arrowLook.SetColor(QRTGraphicAttributeSet::DirectColor);
    _arrowLook.SetColorRGBA(keep(red), keep(green), keep(blue), ArrowAlpha);
}

// --- Drawing ---------------------------------------------------------------------------------------------------------

void QRT3DFlyRep::DrawShading(QRTRender& render, int)
{
    // Other values than 1 cause no rebuild. The flag falls back to 0, so later frames draw the
    // same figures until it is set again.
    if (_isModified == 1) {
        DestroyGP(0);
        BuildRep(render);
        _isModified = 0;
    }
    // Takes an inclusive range of Figure, so the order of that enum matters: a new figure must
    // stand among those that share its look.
    const auto draw = [&](const QRTGraphicAttributeSet& look, int first, int last) {
        if (render.IsDrawable(look, *this, nullptr))
            for (int i = first; i <= last; ++i)
                if (_figures[i])
                    _figures[i]->Draw(render);
    };
    draw(_textLook, Text, Text);
    draw(_contourLook, BaseContour, LargeCircle);
    draw(_arrowLook, BaseFace, RearCap);
    // These stay empty, and nothing is drawn here, until UpdateLostInSpaceDirection has run.
    if (render.IsDrawable(_contourLook, *this, nullptr))
        for (const Primitive& arrowhead : _wayBack)
            if (arrowhead)
                arrowhead->Draw(render);
}

/// Just behind the near plane.
QRTMathPointf QRT3DFlyRep::GetPointOfPixel(const QRT3DViewpoint& view, float x, float y) const
{
    // A share of the way from near to far plane, which keeps the point from being clipped: with
    // 1000 units between the planes it lies 0.001 behind the near one.
    constexpr float Behind = 1e-6f;
    QRTMathPointf nearPoint, farPoint;
    view.ComputeModelFromPixel(x, y, nearPoint, farPoint, _width, _height, _pixelsPerMillimetre, _pixelRatio);
    return nearPoint + (farPoint - nearPoint) * Behind;
}

/// Ten sections, each turned a little against the one before: a base, and the same raised by the thickness.
struct QRT3DFlyRep::Ribbon
{
    static constexpr int Sections = 10;

    QRTMathVectorf left[Sections], right[Sections], ahead[Sections], across[Sections], raise[Sections];
    QRTMathVectorf headLeft, headRight, tip;
    float thickness = 0;

    // Uses the section's own raise direction, so the thickness stays square to the base where the
    // ribbon bends.
    QRTMathVectorf Raised(const QRTMathVectorf& point, int section) const { return point + raise[section] * thickness; }
};

QRT3DFlyRep::Ribbon QRT3DFlyRep::BendRibbon(const QRTMathPointf& start, float scale) const
{
    // Holds the bend of one joint within most / 45 either way. A turn speed of 0.01 asks for -0.32
    // and gets -7 / 45, about -0.156; over nine joints that adds up to -1.4.
    const auto bend = [](float angle, float most) { return std::clamp(angle, -most / 45, most / 45); };
    const QRT4x4Matrix turn(QRTMathVectorf(0, bend(-32 * _turnSpeed, 7), 0), QRTMathPointf()),
        pull(QRTMathVectorf(bend(32 * _pullSpeed, 8), 0, 0), QRTMathPointf()),
        bank(QRTMathVectorf(0, 0, bend(12 * _bankSpeed, 16)), QRTMathPointf());
    // Without a usable first velocity the length stays as it is, which also avoids a division by
    // zero. At the first velocity the factor is 1, at twice that about 1.41, and from about 3.44
    // times on it stays at 2. Slower flight does not shorten the arrow.
    float stretch = 1;
    if (_firstVelocity > QRTGetDefaultTolerance().length)
        stretch = std::clamp(0.40957f * _velocity / _firstVelocity + 0.5904f, 1.f, 2.f);

    Ribbon ribbon;
    ribbon.thickness = scale / 2;
    // Section 0 is not turned: it looks along the view's sight, and across is the view's right,
    // -x.
    QRTMathVectorf point(start), ahead(0, 0, 1), across(-1, 0, 0), raise(0, 1, 0);
    for (int i = 0; i < Ribbon::Sections; ++i) {
        if (i > 0) {
            // The axes carry over from section to section, so section i has been bent i times.
            // Each joint turns first, then pulls, then banks, about the fixed axes of the view.
            for (QRTMathVectorf* const axis : {&ahead, &across, &raise})
                *axis = bank * (pull * (turn * *axis));
            // Steps along the axis just turned, so the path itself curves. Unbent and unstretched,
            // the nine steps make a body 9 * scale long and 6 * scale wide.
            point += ahead * (scale * stretch);
        }
        ribbon.ahead[i] = ahead;
        ribbon.across[i] = across;
        ribbon.raise[i] = raise;
        ribbon.left[i] = point + across * (3 * scale);
        ribbon.right[i] = point - across * (3 * scale);
    }
    ribbon.headLeft = point + across * (6 * scale);
    ribbon.headRight = point - across * (6 * scale);
    ribbon.tip = point + ahead * (6 * scale);
    return ribbon;
}

void QRT3DFlyRep::BuildRep(QRTRender& render)
{
    const QRT3DViewpoint* const view = render.Get3DViewpoint();
    if (!view)
        return;
    // The window's middle is the fallback: the editor leaves both values alone when it has no
    // viewer.
    int x = static_cast<int>(_width / 2), y = static_cast<int>(_height / 2);
    if (_editor)
        _editor->GetRotationCenterPixelCoordinates(x, y);
    const auto at = [&](int left, int top) {
        return GetPointOfPixel(*view, static_cast<float>(left), static_cast<float>(top));
    };
    // For y in the middle of a window 600 pixels high, 2 * y - 30 is 570, near the bottom edge.
    _figures[Text].reset(new QRT3DAnnotationTextGP(
        at(x - 20, 2 * y - 30), QRTUnicodeString::BuildFromNum(double(_velocity), "%.2f"), QRTAnchorBaseLeft, 16, 0));
    // Just the first build takes the velocity as the reference for the stretch. This must come
    // before BendRibbon, which divides by it.
    if (!std::exchange(_isBuilt, true))
        _firstVelocity = _velocity;

    const QRTMathPointf start = at(x, 2 * y - 50);
    // Nine steps of this scale make an unstretched body 20 times the ratio at start, so its size
    // follows the view.
    const float scale = render.GetMMFromModelRatio(start) * 20 / 9;
    const Ribbon r = BendRibbon(start, scale);
    constexpr int Last = Ribbon::Sections - 1, StripLength = 2 * Ribbon::Sections;

    std::vector<QRTMathVectorf> base, raised, side, otherSide, down, up, toRight, toLeft;
    // Each section adds two points and two equal normals to every list, so section i has the
    // places 2 * i and 2 * i + 1. The raised face takes right before left, the reverse of the
    // base, because it faces the other way.
    for (int i = 0; i <= Last; ++i) {
        base.insert(base.end(), {r.left[i], r.right[i]});
        raised.insert(raised.end(), {r.Raised(r.right[i], i), r.Raised(r.left[i], i)});
        side.insert(side.end(), {r.right[i], r.Raised(r.right[i], i)});
        otherSide.insert(otherSide.end(), {r.Raised(r.left[i], i), r.left[i]});
        down.insert(down.end(), 2, -r.raise[i]);
        up.insert(up.end(), 2, r.raise[i]);
        toRight.insert(toRight.end(), 2, -r.across[i]);
        toLeft.insert(toLeft.end(), 2, r.across[i]);
    }
    const QRTMathVectorf raisedLeft = r.Raised(r.headLeft, Last), raisedRight = r.Raised(r.headRight, Last),
                         raisedTip = r.Raised(r.tip, Last);
    // The head follows the 20 strip points. In both faces its corners are 20 and 21 and its tip
    // 22; in the sides the pair at the corner is 20, 21 and the pair at the tip 22, 23. The lists
    // of normals must grow by the same numbers, 3 and 4.
    base.insert(base.end(), {r.headLeft, r.headRight, r.tip});
    raised.insert(raised.end(), {raisedRight, raisedLeft, raisedTip});
    side.insert(side.end(), {r.headRight, raisedRight, r.tip, raisedTip});
    otherSide.insert(otherSide.end(), {raisedLeft, r.headLeft, raisedTip, r.tip});
    down.insert(down.end(), 3, -r.raise[Last]);
    up.insert(up.end(), 3, r.raise[Last]);
    toRight.insert(toRight.end(), 4, -r.across[Last]);
    toLeft.insert(toLeft.end(), 4, r.across[Last]);

    // On a side, the first two triangles join the last section, 18 and 19, to the head's corner,
    // and the other two lead from there to the tip.
    const std::vector<int> head{20, 21, 22}, headSide{18, 19, 20, 20, 19, 21, 20, 21, 22, 21, 23, 22};
    _figures[BaseFace].reset(MakeFace(base, down, StripLength, head));
    _figures[RaisedFace].reset(MakeFace(raised, up, StripLength, head));
    _figures[Side].reset(MakeFace(side, toRight, StripLength, headSide));
    _figures[OtherSide].reset(MakeFace(otherSide, toLeft, StripLength, headSide));
    // Closes the rear with two triangles over the corners of section 0. A strip length of 0 means
    // that the face has no strip.
    _figures[RearCap].reset(MakeFace({r.right[0], r.left[0], r.Raised(r.left[0], 0), r.Raised(r.right[0], 0)},
                                     std::vector<QRTMathVectorf>(4, -r.ahead[0]), 0, {0, 1, 2, 0, 2, 3}));

    // Goes up the right edge, round the head, down the left edge and back to its start: 10 + 3 +
    // 10 + 1 = 24 points. The raised contour goes round the other way.
    std::vector<QRTMathVectorf> contour(r.right, r.right + Ribbon::Sections), raisedContour;
    contour.insert(contour.end(), {r.headRight, r.tip, r.headLeft});
    contour.insert(contour.end(), std::reverse_iterator(r.left + Ribbon::Sections), std::reverse_iterator(r.left + 0));
    contour.push_back(r.right[0]);
    for (int i = 0; i <= Last; ++i)
        raisedContour.push_back(r.Raised(r.left[i], i));
    raisedContour.insert(raisedContour.end(), {raisedLeft, raisedTip, raisedRight});
    for (int i = Last; i >= 0; --i)
        raisedContour.push_back(r.Raised(r.right[i], i));
    raisedContour.push_back(raisedContour.front());
    _figures[BaseContour].reset(MakeLine(contour, QRT3DLineGP::Polyline));
    _figures[RaisedContour].reset(MakeLine(raisedContour, QRT3DLineGP::Polyline));
    constexpr int Pairs = 0;
    // Each base point is followed by the one raised above it, which gives six short edges: two at
    // the rear, two at the last section and two at the head's corners.
    _figures[Joints].reset(MakeLine({r.left[0], r.Raised(r.left[0], 0), r.right[0], r.Raised(r.right[0], 0),
                                     r.left[Last], r.Raised(r.left[Last], Last), r.right[Last],
                                     r.Raised(r.right[Last], Last), r.headLeft, raisedLeft, r.headRight, raisedRight},
                                    Pairs));

    const QRTMathPointf center = at(x, y);
    // Section 0 is unbent, so its across and raise axes span a plane that faces the viewer.
    _figures[SmallCircle].reset(MakeCircle(center, r.across[0] * (0.25f * scale), r.raise[0] * (0.25f * scale)));
    _figures[LargeCircle].reset(MakeCircle(center, r.across[0] * (1.5f * scale), r.raise[0] * (1.5f * scale)));
}

// --- The way back ----------------------------------------------------------------------------------------------------

void QRT3DFlyRep::UpdateLostInSpaceDirection(QRT3DViewpoint* scene)
{
    if (!scene)
        return;
    const QRTMathVectorf sight = scene->GetSightDirection(), up = scene->GetUpDirection();
    const QRTMathDirectionf right(sight ^ up);
    const QRTMathDirectionf toScene(scene->GetBoundingSphere().GetCenter() - scene->GetOrigin());
    // The cosine of the angle between sight and scene: 1 straight ahead, 0 beside the eye, -1
    // behind it.
    const float ahead = sight * toScene;
    const QRTMathVectorf aside = toScene - sight * ahead;
    // Straight ahead or straight behind there is no sideways part to normalise; the zero vector
    // then puts the arrowheads in the window's middle.
    const QRTMathVectorf across = aside.Length() > 0 ? QRTMathVectorf(QRTMathDirectionf(aside)) : QRTMathVectorf();

    QRTMathPointf corner;
    if (_view) {
        _view->CreateViewportFrom(_width / 2, _height / 2, _width / 2, _height / 2, _width, _height,
                                  _pixelsPerMillimetre, _pixelRatio);
        // Two pixels in from the top left, so its x and y give the reach to the border and its z
        // the depth.
        corner = GetPointOfPixel(*_view, 2, 2);
    }
    // At the window's border while the scene is beside the view, and nearer to the middle the more it comes into sight.
    const float outside = std::min(std::pow(std::max(2 * (1 - ahead), 0.f), 0.25f), 1.f);
    // From 60 degrees off the sight on, ahead is at most 0.5 and outside is 1; at 10 degrees it is
    // about 0.42. The corner lies on the left, at positive x, so the minus sign sends a scene on
    // the right to the right border.
    const QRTMathVectorf middle(-outside * (across * right) * corner.x, outside * (across * up) * corner.y, corner.z);
    // The model's z axis as the scene's camera sees it, so the arrowheads tilt with the horizon.
    // For right.z = 0 and up.z = 1 it is (0, 1, 0).
    const QRTMathDirectionf vertical(-right.z, up.z, 0);

    constexpr int Closed = 2;
    const float size = std::abs(corner.y) * 0.2f; // as large in every window
    const QRTMathVectorf aside0 = QRTMathVectorf(vertical.y, -vertical.x, vertical.z) * size, above = vertical * size;
    const QRTMathVectorf directions[] = {aside0, above, -aside0, -above};
    // Three arrowheads for four directions: the last entry, below, serves just as the neighbour of
    // the third. Each has its tip at half the size from the middle and its base at three quarters,
    // so it points inwards.
    for (int i = 0; i < 3; ++i) {
        const QRTMathVectorf &d = directions[i], &next = directions[i + 1];
        _wayBack[i].reset(MakeLine(
            {middle + d * 0.5f, middle + d * 0.75f + next * 0.125f, middle + d * 0.75f - next * 0.125f}, Closed));
    }
}
