/*
 * Draws a square piece of ground with two crossing sets of grid lines and, if wanted, a face and a
 * mark for the scene's origin. The constructors and setters store the plane and hand over to
 * Translate, which rebuilds the bounding sphere and the primitives from origin, vertical and size.
 * DrawShading only chooses among what was built, so a change to these fields takes effect with the
 * next Translate.
 */
#include "reps3d/QRTGroundRep.h"

#include "looks/ColorEntries.h"
#include "reps3d/ShapeDrawing.h"

#include <algorithm>
#include <iterator>

using namespace QRTInternal;

namespace {

using enum QRTGraphicAttributeSet::Type;
constexpr unsigned GroundColor = QRTColorEntry::UnderIntensified;

struct Color
{
    int red, green, blue;
};
constexpr Color Reddish = {120, 100, 100}, Greenish = {100, 120, 100}, Bluish = {100, 100, 120};
constexpr Color Schemes[][2] = {{Reddish, Reddish}, {Greenish, Greenish}, {Bluish, Bluish},
                                {Greenish, Bluish}, {Bluish, Reddish},    {Reddish, Greenish}}; // from 1 on

QRTGraphicAttributeSet MakeLook(unsigned type, unsigned color)
{
    QRTGraphicAttributeSet look;
    look.SetType(type);
    look.SetColor(color);
    return look;
}

QRTGraphicAttributeSet MakeLineLook()
{
    QRTGraphicAttributeSet look;
    look.SetType(LineType);
    look.SetThickness(1);
    return look;
}

// Family 0 is the first grid and 1 the second: scheme 4 makes one greenish and the other bluish. A
// scheme outside 0 to 6 keeps the colour of a new look and never reaches the table.
QRTGraphicAttributeSet MakeGridLook(int scheme, int family)
{
    QRTGraphicAttributeSet look = MakeLineLook();
    if (scheme == 0) {
        look.SetColor(QRTColorEntry::White);
    } else if (0 < scheme && scheme <= static_cast<int>(std::size(Schemes))) {
        const auto [red, green, blue] = Schemes[scheme - 1][family];
        look.SetColor(QRTGraphicAttributeSet::DirectColor);
        look.SetColorRGBA(red, green, blue, 255);
    }
    return look;
}

void AddSegment(std::vector<float>& points, const QRTMathPointf& start, const QRTMathPointf& end)
{
    points.insert(points.end(), {start.x, start.y, start.z, end.x, end.y, end.z});
}

QRT3DLineGP* MakeSegments(const std::vector<float>& points)
{
    return new QRT3DLineGP(points.data(), static_cast<int>(points.size() / 3), 1, QRT3DLineGP::Segments);
}

} // namespace

// Without atOrigin the plane lies one size below the given point: with origin (0, 0, 0), vertical
// (0, 0, 1) and size 100 it passes through (0, 0, -100).
QRTGroundRep::QRTGroundRep(const QRTMathPointf& origin, const QRTMathDirectionf& vertical, float size, int face,
                           int atOrigin, int scheme, int originMark, int always)
    : _hasFace(face != 0),
      _hasOriginMark(originMark != 0),
      _isSeenFromBelow(always != 0),
      _size(size),
      _lookFromAbove(MakeLook(SurfaceType, GroundColor)),
      _lookFromBelow(MakeLook(SurfaceType, QRTGraphicAttributeSet::DirectColor)),
      _look(MakeLook(SolidType, GroundColor)),
      _firstGridLook(MakeGridLook(scheme, 0)),
      _secondGridLook(MakeGridLook(scheme, 1)),
      _originMarkLook(MakeLineLook()),
      _givenOrigin(origin),
      _planeOrigin(atOrigin ? origin : origin - vertical * size),
      _vertical(vertical)
{
    // The face is half transparent from below, so that it doesn't fully cover what stands on it.
    _lookFromBelow.SetColorRGBA(66, 102, 85, 128);
    _lookFromBelow.SetTransparentMode(1);
    _lookFromBelow.SetPickMode(1);
    _originMarkLook.SetPickMode(1);
    Translate(0);
}

QRTGroundRep::QRTGroundRep(const QRTGroundRep& other)
    : QRT3DRep(other),
      _hasFace(other._hasFace),
      _hasOriginMark(other._hasOriginMark),
      _isSeenFromBelow(other._isSeenFromBelow),
      _size(other._size),
      _givenOrigin(other._givenOrigin),
      _planeOrigin(other._planeOrigin),
      _vertical(other._vertical)
{
    // The copy builds primitives of its own, on _planeOrigin, whatever offset the other was last
    // moved by.
    Translate(0);
}

QRTGroundRep* QRTGroundRep::CreateRep(const QRTMathPointf& origin, const QRTMathDirectionf& vertical, float size,
                                      int face, int atOrigin, int scheme, int originMark, int always)
{
    return new QRTGroundRep(origin, vertical, size, face, atOrigin, scheme, originMark, always);
}

void QRTGroundRep::SetOrigin(const QRTMathPointf& origin)
{
    _planeOrigin = origin;
    Translate(0);
}

void QRTGroundRep::SetVertical(const QRTMathDirectionf& vertical)
{
    if (vertical == _vertical)
        return;
    _vertical = vertical;
    _planeOrigin = _givenOrigin;
    Translate(0);
}

/// The sides run between two directions of the plane that follow from the vertical alone.
void QRTGroundRep::Translate(float offset)
{
    // The offset counts from _planeOrigin and doesn't add up: Translate(5) called twice moves the
    // ground by 5.
    _currentOrigin = _planeOrigin + _vertical * offset;
    SetBoundingElement(QRT3DBoundingSphere(_currentOrigin, 3 * _size, 0));

    const QRTMathVectorf vertical = _vertical * 1.f;
    QRTMathVectorf level = vertical ^ QRTMathVectorf(1, 1, 1);
    // The product vanishes if the vertical runs along (1, 1, 1), so another axis is needed to get
    // a direction in the plane.
    if (level * level < 1e-6f)
        level = vertical ^ QRTMathVectorf(1, 0, 0);
    const QRTMathDirectionf b(level), a(level ^ vertical);
    // The difference and sum of a and b are turned by 45 degrees from them. For vertical (0, 0,
    // 1), b points along (-1, 1, 0) and a along (1, 1, 0), so u runs along x and w along y. Both
    // are half a side long.
    const QRTMathVectorf u = QRTMathDirectionf(a * 1.f - b * 1.f) * _size,
                         w = QRTMathDirectionf(a * 1.f + b * 1.f) * _size;
    _face.reset(MakeFlatFace(_currentOrigin - u - w, u * 2, w * 2));
    _firstGrid.reset(MakeGrid(u, w));
    _secondGrid.reset(MakeGrid(w, u));
    _originMark.reset(_hasOriginMark ? MakeOriginMark(u, w) : nullptr);
}

QRT3DLineGP* QRTGroundRep::MakeGrid(const QRTMathVectorf& across, const QRTMathVectorf& along) const
{
    constexpr int Half = 5;
    std::vector<float> points;
    // Eleven lines, the outer two on the edges of the face. With size 100 they are 20 apart.
    for (int k = -Half; k <= Half; ++k) {
        const QRTMathPointf middle = _currentOrigin + across * (static_cast<float>(k) / Half);
        AddSegment(points, middle - along, middle + along);
    }
    return MakeSegments(points);
}

/// Two lines from where the scene's origin lies on the ground. Both vectors are half a side long.
QRT3DLineGP* QRTGroundRep::MakeOriginMark(const QRTMathVectorf& u, const QRTMathVectorf& w) const
{
    constexpr float Length = 0.6f; // of half a side, but not beyond it
    const QRTMathVectorf toOrigin = QRTMathPointf() - _currentOrigin, up = _vertical * 1.f;
    // This drops the scene's origin onto the plane along the vertical. For a ground through (0, 0,
    // -100), toOrigin * up is 100 and the corner is (0, 0, -100).
    const QRTMathPointf corner = QRTMathPointf() - up * (toOrigin * up);
    std::vector<float> points;
    for (const QRTMathVectorf& side : {u, w}) {
        // The place is 0 in the middle and 1 at the edge. From 0.7 the line gets only 1 - 0.7 =
        // 0.3 of half a side. Size 0 is caught because it would divide by 0.
        const float place = _size == 0 ? 0 : (corner - _currentOrigin) * side / (_size * _size);
        AddSegment(points, corner, corner + side * (std::min(place + Length, 1.f) - place));
    }
    return MakeSegments(points);
}

void QRTGroundRep::DrawLines(QRTRender& render, const QRTGraphicAttributeSet& look, const Lines& lines)
{
    // Without an origin mark its pointer is null, and nothing is drawn for it.
    if (lines && render.IsDrawable(look, *this, nullptr))
        lines->Draw(render);
}

/// In drawings it is a grid, which hides nothing.
void QRTGroundRep::DrawShading(QRTRender& render, int)
{
    render.IsDrawable(_look);
    const bool isSeen = render.IsSeen(_planeOrigin.Data(), _vertical.Data());
    // Mode 1 is set again at the end, so no return may come in between.
    render.SetClippingMode(0);
    if (isSeen || _isSeenFromBelow) {
        // The face is left out in views that hide faces and while the ground is highlighted; the
        // lines below don't depend on that.
        if (_hasFace && render.ViewMode(Shading) && !render.ViewMode(HidingFaces) &&
            render.IsDrawable(isSeen ? _lookFromAbove : _lookFromBelow, GetBoundingElement(), *this, nullptr) &&
            !GetGraphicAttributeSet().IsHighlighted())
            render.Draw3DPlanarFace(*_face); // from below too
        DrawLines(render, _firstGridLook, _firstGrid);
        DrawLines(render, _secondGridLook, _secondGrid);
        DrawLines(render, _originMarkLook, _originMark);
    }
    render.SetClippingMode(1);
}
