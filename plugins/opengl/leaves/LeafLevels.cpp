/*
 * Chooses levels of detail by how far a shape may sag at its depth. LeafLevels keeps a table for
 * the card, with the sphere of a shape and the range of sags in which a piece shows. LevelFrame
 * does the choosing for the leaves of a frame: Add gathers their spheres, Look then notes the
 * view, and Choose gives each leaf a span of levels with some slack. Choose also narrows the room
 * for change that HoldsFor checks later, so that the spans can outlast small movements.
 */
#include "opengl/leaves/LeafLevels.h"

#include "foundation/QRTLeafContent.h"
#include "opengl/gl/BufferTexture.h"
#include "reps3d/QRTLeafLevels.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace QRTInternal {

static constexpr float Any = std::numeric_limits<float>::max();
static constexpr std::uint32_t Coarsest = ~0u;

LeafLevels::LeafLevels()
{
    // Row 0 shows at any sag. Pieces that have all levels share it, so Leave doesn't free it.
    _rows.push_back({{0, 0, 0, 0}, {-Any, Any, 0, 0}});
    _spans.push_back({0, Coarsest});
}

LeafLevels::~LeafLevels()
{
    glDeleteBuffers(1, &_buffer);
    glDeleteTextures(1, &_texture);
}

std::uint32_t LeafLevels::Enter(const QRTLeafLevels& levels, const QRTLeafPiece& piece)
{
    const bool isLast = piece.endLevel >= levels.sags.size();
    if (piece.firstLevel == 0 && isLast)
        return 0;
    constexpr float Some = std::numeric_limits<float>::min(); // before the eye nothing is coarse
    const auto getSag = [&](std::uint32_t level) { return std::max(levels.sags[level], Some); };
    // Ranges of neighbours meet without a gap: with sags 0, 1 and 4, a piece for level 1 alone has
    // endLevel 2, shows from 1 to 4 and gets the span 1 to 1.
    const LevelRow row = {
        {levels.center.x, levels.center.y, levels.center.z, levels.radius},
        {piece.firstLevel == 0 ? -Any : getSag(piece.firstLevel), isLast ? Any : getSag(piece.endLevel), 0, 0}};
    const Span span{piece.firstLevel, isLast ? Coarsest : piece.endLevel - 1u};
    _hasNew = true;
    if (_free.empty()) {
        _rows.push_back(row);
        _spans.push_back(span);
        return static_cast<std::uint32_t>(_rows.size() - 1);
    }
    const std::uint32_t place = _free.back();
    _free.pop_back();
    _rows[place] = row;
    _spans[place] = span;
    return place;
}

void LeafLevels::Leave(std::uint32_t row)
{
    // The row keeps its old values until Enter gives the place away again, so nothing has to be
    // sent.
    if (row != 0)
        _free.push_back(row);
}

void LeafLevels::Update()
{
    if (!_hasNew)
        return;
    _hasNew = false;
    SendTable(_texture, _buffer, _rows);
}

// ---- frames

/// Lists that hold for a long way hold more leaves twice.
static constexpr float Slack = 0.1f, ZoomSlack = 0.03f;

void LevelFrame::Add(const View::Four& sphere)
{
    // A box without spheres has its low end above its high one. This is asked before the loop
    // changes them; a first sphere at 5 with radius 2 then gives 3 to 7.
    const bool isFirst = _low[0] > _high[0];
    for (int i = 0; i < 3; ++i) {
        _low[i] = std::min(isFirst ? sphere[i] : _low[i], sphere[i] - sphere[3]);
        _high[i] = std::max(isFirst ? sphere[i] : _high[i], sphere[i] + sphere[3]);
    }
}

/// No length grows by more, as the shaders find it.
static float GetLargestScaling(const Affine& matrix)
{
    const auto& columns = matrix.columns;
    // The largest sum bounds the square of the greatest stretch. A turn with scale 2 gives 4 and
    // so exactly 2; uneven scales may give more than the true stretch, but not less.
    float largest = 0;
    for (int i = 0; i < 3; ++i) {
        float sum = 0;
        for (int k = 0; k < 3; ++k)
            sum +=
                std::abs(columns[0][i] * columns[0][k] + columns[1][i] * columns[1][k] + columns[2][i] * columns[2][k]);
        largest = std::max(largest, sum);
    }
    return std::sqrt(largest);
}

View::Four LevelFrame::GetDepth(const Frame& frame, const View& view)
{
    const Affine toEye = frame.toEye.GetMatrix();
    // The plane lies in the eye's space; multiplied by the matrix, it gives the depth of places in
    // the frame directly.
    View::Four depth = {0, 0, 0, view.levelPlane[3]};
    for (int i = 0; i < 3; ++i)
        for (int k = 0; k < 4; ++k)
            depth[k] += view.levelPlane[i] * toEye.columns[i][k];
    return depth;
}

float LevelFrame::GetScale(const Frame& frame, const View& view)
{
    return GetLargestScaling(frame.toEye.fromCenter) * view.levelScale;
}

static float GetDepthAt(const View::Four& depth, const std::array<float, 3>& place)
{
    return depth[0] * place[0] + depth[1] * place[1] + depth[2] * place[2] + depth[3];
}

void LevelFrame::Look(const Frame& frame, const View& view)
{
    _depth = GetDepth(frame, view);
    _tolerance = view.levelTolerance;
    _radiusShare = view.levelRadiusShare;
    _scale = GetScale(frame, view);
    const std::array<float, 3> middle = {(_low[0] + _high[0]) / 2, (_low[1] + _high[1]) / 2, (_low[2] + _high[2]) / 2};
    const float radius = std::hypot(_high[0] - _low[0], _high[1] - _low[1], _high[2] - _low[2]) / 2 * _scale;
    // With the middle 50 deep and a radius of 8 the slack is 5; the radius keeps it from vanishing
    // when the middle is close to the eye's plane.
    _slack = Slack * std::max(std::abs(GetDepthAt(_depth, middle)), radius);
    // Each span chosen from here on may narrow these, so Look has to come before those calls.
    _mostDepth = _mostZoom = Any;
}

bool LevelFrame::HoldsFor(const Frame& frame, const View& view, float drift) const
{
    if (_low[0] > _high[0])
        return true;
    View::Four moved = GetDepth(frame, view);
    for (int i = 0; i < 4; ++i)
        moved[i] -= _depth[i];
    // A linear change is largest at a corner: 1 at the low corner and 0.1 along a width of 20 make
    // at most 3.
    float most = std::abs(GetDepthAt(moved, _low)) + drift * _scale; // the corner that moved most
    for (int i = 0; i < 3; ++i)
        most += std::abs(moved[i]) * (_high[i] - _low[i]);
    constexpr float Rounding = 0.001f, All = 0.95f; // the rest is for rounding
    const float zoom = view.levelTolerance == _tolerance ? 0 : std::abs(view.levelTolerance / _tolerance - 1);
    // No change takes no share, even where there is no room, which avoids dividing 0 by 0.
    const auto getShare = [](float change, float room) { return change == 0 ? 0 : change / room; };
    // Depth and zoom use up the same room, so their shares add up: 0.5 and 0.4 still hold, 0.6 and
    // 0.4 don't.
    return getShare(most * (1 + zoom), _mostDepth) + getShare(zoom, _mostZoom) <= All &&
           std::abs(GetScale(frame, view) - _scale) <= Rounding * _scale && view.levelRadiusShare == _radiusShare;
}

View::Four LevelFrame::GetPlace(const QRTLeafLevels& levels, const QRT4x4Matrix& matrix)
{
    const QRTMathPointf center = matrix * levels.center;
    return {center.x, center.y, center.z, GetLargestScaling(Affine::FromRows(matrix.GetMatrix()))};
}

std::uint32_t LevelFrame::Choose(const QRTLeafLevels& levels, const View::Four& place, const Frame& frame,
                                 const View& view)
{
    const float depth = GetDepthAt(GetDepth(frame, view), {place[0], place[1], place[2]});
    // Depth is brought to the shape's own units, in which its sags are given: depth 100 at scale 2
    // and tolerance 0.01 allows a sag of 0.5, beside the share of the radius.
    const float away = depth / (place[3] * GetScale(frame, view)) + view.levelRadiusShare * levels.radius;
    return levels.Choose(away * view.levelTolerance);
}

LeafLevels::Span LevelFrame::Choose(const QRTLeafLevels& levels, const View::Four& place)
{
    const float scale = place[3] * _scale;
    const float sag =
        (GetDepthAt(_depth, {place[0], place[1], place[2]}) / scale + _radiusShare * levels.radius) * _tolerance;
    // The slack in depth becomes one in sag, and the rest allows for a change of the tolerance.
    const float slack = _slack / scale * _tolerance + ZoomSlack * std::abs(sag);
    const LeafLevels::Span span{levels.Choose(sag - slack), levels.Choose(sag + slack)};
    // With sags 0, 1 and 4, a sag of 2 and the span 1 to 1, there is 1 below and 2 above. At scale
    // 1 and tolerance 0.01, the smaller one leaves room for 100 in depth or a zoom by 0.5.
    const float down = span.first == 0 ? Any : sag - levels.sags[span.first],
                up = span.last + 1 == levels.sags.size() ? Any : levels.sags[span.last + 1] - sag;
    // The leaf with the least room decides for the whole frame; a span of all levels limits
    // nothing.
    if (const float most = std::min(down, up); most < Any) {
        _mostDepth = std::min(_mostDepth, most * scale / _tolerance);
        _mostZoom = std::min(_mostZoom, most / std::abs(sag));
    }
    return span;
}

} // namespace QRTInternal
