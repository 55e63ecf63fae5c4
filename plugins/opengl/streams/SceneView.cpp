/*
 * Gathers what shaders must know of one view into a View: lights, clipping planes, fences, mirror,
 * glow and the plane that levels depend on. Begin comes first, as it empties the lists of the
 * former view and sets the transform and projection that later steps use. Setters write into the
 * View or keep their input in lists; Update turns the lists into the View's fixed arrays and
 * leaves out what exceeds their limits. It also lowers the flag behind HasChanged. Scene planes
 * handed to Update don't raise that flag, so the caller must know when they change.
 */
#include "opengl/streams/SceneView.h"

#include "mathematics/QRTMathVector.h"
#include "opengl/gl/GL.h"
#include "opengl/meshes/Symbols.h"
#include "opengl/streams/ViewPlace.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

namespace QRTInternal {

namespace {

// A zero vector stays zero instead of becoming NaN. `last` isn't scaled: (3, 0, 4) with 1 gives
// (0.6, 0, 0.8, 1).
View::Four Normalised(const std::array<float, 3>& vector, float last)
{
    const float size = std::hypot(vector[0], vector[1], vector[2]);
    const float factor = size > 0 ? 1 / size : 0;
    return {vector[0] * factor, vector[1] * factor, vector[2] * factor, last};
}

/// Moves all sides of a polygon outwards.
void Widen(std::span<View::Four> points, float step)
{
    const auto getWay = [&](std::size_t from, std::size_t to) {
        return QRTMathVector2Df(points[to][0] - points[from][0], points[to][1] - points[from][1]);
    };
    std::vector<QRTMathVector2Df> sides; // from each corner to the next one, of length 1
    float area = 0;
    for (std::size_t i = 0; i < points.size(); ++i) {
        const std::size_t next = (i + 1) % points.size();
        const QRTMathVector2Df side = getWay(i, next);
        const float length = std::hypot(side.x, side.y);
        // Twice the signed area, summed from triangles at the first corner. Its sign tells which
        // way the corners run, and so which side is outside.
        area += getWay(0, i) ^ getWay(0, next);
        // A corner that repeats the next one has no direction of its own and takes that of the
        // side before.
        sides.push_back(length > 0 ? side / length : sides.empty() ? QRTMathVector2Df() : sides.back());
    }
    constexpr float Sharpest = 0.1f;
    const float outwards = area < 0 ? -step : step;
    for (std::size_t i = 0; i < points.size(); ++i) {
        const QRTMathVector2Df &last = sides[(i + points.size() - 1) % points.size()], &next = sides[i];
        // Moves the corner so far that both its sides shift by `step`. At a right angle the
        // divisor is 1, and the corner moves one step along either side. In a sharp spike the
        // divisor would near 0; the limit of 0.1 keeps the move to about 4.5 steps.
        const QRTMathVector2Df along = (last + next) * (outwards / std::max(1 + last * next, Sharpest));
        points[i][0] += along.y;
        points[i][1] -= along.x;
    }
}

/// A small part of a pixel, in the polygon's own units: lines that run on a fence lie within.
float GetHairOfFence(const View& view, const Affine& toPolygon)
{
    constexpr float Part = 0.05f;
    const auto& [x, y, height] = toPolygon.columns;
    // Distance from the eye, at the origin, to the polygon's plane. Without perspective the size
    // of a pixel doesn't depend on it.
    const float away = view.IsPerspective() ? std::abs(height[3]) / std::hypot(height[0], height[1], height[2]) : 1;
    // Pixels to a unit at distance 1, over both directions: projections of 2 and a view of 1000 by
    // 1000 give about 1414. At distance 10 the hair is 0.05 * 10 / 1414, some 0.00035 of the eye's
    // units, before the length of `x` turns it into the polygon's.
    const float pixels = std::hypot(view.projection[0] * view.size[0], view.projection[1] * view.size[1]) / 2;
    const float hair = Part * away / pixels * std::hypot(x[0], x[1], x[2]);
    // A view without size divides by 0; the polygon then isn't widened.
    return std::isfinite(hair) ? hair : 0;
}

/// Round the middle of a polygon's corners: one that lies within, and one around. See View.
View::Four GetCircles(std::span<const View::Four> points)
{
    constexpr float Margin = 1e-3f;
    float x = 0, y = 0;
    for (const View::Four& point : points) {
        x += point[0] / static_cast<float>(points.size());
        y += point[1] / static_cast<float>(points.size());
    }
    float nearest = std::numeric_limits<float>::infinity(), farthest = 0;
    bool isInside = false;
    for (std::size_t i = 0; i < points.size(); ++i) {
        const View::Four &a = points[i], &b = points[(i + 1) % points.size()];
        const float toX = x - a[0], toY = y - a[1], wayX = b[0] - a[0], wayY = b[1] - a[1];
        const float length = wayX * wayX + wayY * wayY;
        // The side's point nearest to the middle, as a share of its length. Clamped, since the
        // foot of the perpendicular may lie beyond an end.
        const float place = length > 0 ? std::clamp((toX * wayX + toY * wayY) / length, 0.f, 1.f) : 0;
        nearest = std::min(nearest, std::hypot(toX - place * wayX, toY - place * wayY));
        farthest = std::max(farthest, std::hypot(toX, toY));
        // An odd number of crossed sides means inside. The division is reached only if y lies
        // between both ends, where wayY isn't 0.
        isInside ^= (a[1] > y) != (b[1] > y) && x < a[0] + wayX * (y - a[1]) / wayY;
    }
    // A middle outside a bent polygon has no circle within, hence 0. Radii are returned squared: a
    // square with corners at -1 and 1 has 1 and 1.414, which give about 0.998 and 2.004 with the
    // margin.
    const float within = isInside ? nearest * (1 - Margin) : 0, around = farthest * (1 + Margin);
    return {x, y, within * within, around * around};
}

} // namespace

void SceneView::Begin(const ViewPlace& place, float pixelScale)
{
    const PixelRectangle& whole = place.whole;
    _sceneToEye = place.sceneToEye;
    std::ranges::copy(place.projection, _view.projection);
    _view.size = {static_cast<float>(whole.width), static_cast<float>(whole.height)};
    _view.origin = {static_cast<float>(whole.x), static_cast<float>(whole.y)};
    _view.sampleShift = place.shift;
    _view.symbolSize = std::round(SymbolSize * pixelScale);
    _view.minOpacity = 0;
    GLint samples = 0;
    // Tells of the framebuffer bound now, so that of the view must be bound before Begin.
    glGetIntegerv(GL_SAMPLES, &samples);
    // More samples than the limit count as none, which keeps the loop within the array.
    _view.sampleCount = samples <= View::MaxSamples ? samples : 0;
    for (int i = 0; i < _view.sampleCount; ++i) {
        float sample[2];
        glGetMultisamplefv(GL_SAMPLE_POSITION, static_cast<GLuint>(i), sample);
        // OpenGL gives places from 0 to 1 in the pixel; here they count from its middle, so 0.25
        // becomes -0.25.
        _view.samples[i] = {sample[0] - 0.5f, sample[1] - 0.5f};
    }
    _lights.clear();
    _framePlanes.clear();
    _fences.clear();
    _hasChanged = true;
}

void SceneView::SetFirstColours(const Vec3& highlight, const Vec3& foreground)
{
    _view.highlightColour = highlight;
    _view.foregroundColour = foreground;
}

void SceneView::SetGlow(float ofShine, float ofItself)
{
    _view.glowOfShine = ofShine;
    _view.glowOfColour = ofItself;
    _hasChanged = true;
}

void SceneView::SetMirror(const Vec3& normal, float offset)
{
    _view.mirrorNormal = normal;
    _view.mirrorOffset = offset;
    _hasChanged = true;
}

/// The eye that chose the levels may be another one: that of the scene, while a light looks at it.
void SceneView::SetLeafView(const QRTLeafView& view)
{
    const QRTMathVectorf& sight = view.sight;
    // A plane through that eye, across its sight: its value is 0 at the eye and grows ahead.
    const double plane[] = {sight.x, sight.y, sight.z, -(sight * QRTMathVectorf(view.eye))};
    View::Four depth = GetPlaneInEye(plane);
    const std::array<float, 3> ahead = _sceneToEye.Turn(sight.x, sight.y, sight.z);
    // What the plane gains along the turned sight. Divided by it, a step of one sight vector
    // counts as 1, whatever length the turned normal has.
    const float unit = depth[0] * ahead[0] + depth[1] * ahead[1] + depth[2] * ahead[2];
    if (unit > 0)
        for (float& value : depth)
            value /= unit;
    const float* const column = _sceneToEye.fromCenter.columns[0];
    const float scale = 1 / std::hypot(column[0], column[1], column[2]);
    // The same input gives the same floats, so an exact comparison is enough to spare an update
    // that would change nothing.
    if (depth == _view.levelPlane && view.sagAhead == _view.levelTolerance && view.ofRadius == _view.levelRadiusShare &&
        scale == _view.levelScale)
        return;
    _view.levelPlane = depth;
    _view.levelTolerance = view.sagAhead;
    _view.levelRadiusShare = view.ofRadius;
    _view.levelScale = scale;
    _hasChanged = true;
}

void SceneView::SetAmbientLight(float red, float green, float blue)
{
    _ambientLight = {red, green, blue};
    _hasChanged = true;
}

void SceneView::AddLight(const SceneLight& light)
{
    // In a full list a light of the view replaces the last one of the scene. A light of the scene
    // is dropped, as is one that finds none to replace.
    if (_lights.size() == View::MaxLights) {
        const auto lastOfScene = std::ranges::find(_lights.rbegin(), _lights.rend(), false, &SceneLight::isOfView);
        if (!light.isOfView || lastOfScene == _lights.rend())
            return;
        // base() lies one past the element found from behind, hence std::prev.
        _lights.erase(std::prev(lastOfScene.base()));
    }
    _lights.push_back(light);
    _hasChanged = true;
}

void SceneView::SetFramePlanes(Planes planes)
{
    _framePlanes = std::move(planes);
    _hasChanged = true;
}

void SceneView::PushFence(const Affine& toPolygon, const float* points, int count)
{
    // The corners, 2 * count numbers, are copied, so the caller's array may go afterwards.
    Fence fence{toPolygon, {}};
    for (int i = 0; i < count; ++i)
        fence.points.push_back({points[2 * i], points[2 * i + 1]});
    _fences.push_back(std::move(fence));
    _hasChanged = true;
}

void SceneView::PopFence()
{
    if (!_fences.empty())
        _fences.pop_back();
    _hasChanged = true;
}

View::Four SceneView::GetPlaneInEye(const double* plane) const
{
    const double size = plane[0] * plane[0] + plane[1] * plane[1] + plane[2] * plane[2];
    float point[3], normal[3];
    for (int i = 0; i < 3; ++i) {
        normal[i] = static_cast<float>(plane[i]);
        // The plane's point nearest to the origin: (0, 0, 2, -6) gives (0, 0, 3). Without a normal
        // it is the origin itself.
        point[i] = static_cast<float>(size > 0 ? -plane[i] * plane[3] / size : 0);
    }
    return _sceneToEye.TurnPlane(point, normal);
}

void SceneView::Update(std::span<const double* const> planes)
{
    _hasChanged = false;
    UpdateLights();
    UpdatePlanes(planes);
    UpdateFences();
}

void SceneView::UpdateLights()
{
    // A copy, as it is reordered and may get a light that must not stay in `_lights`.
    std::vector<SceneLight> lights = _lights;
    if (lights.empty()) {             // white, from the eye, and as strong as full surfaces allow
        constexpr float Shine = 0.3f; // surfaces that face the eye keep their colour
        SceneLight light = {{0, 0, 1}, {}, {}};
        for (int i = 0; i < 3; ++i) {
            // An ambient light of 0.2 leaves 0.8, one of 0.7 the least, 0.5; the shine is then
            // 0.24 or 0.15.
            light.colour[i] = std::max(1 - _ambientLight[i], 0.5f);
            light.shine[i] = Shine * light.colour[i];
        }
        lights.push_back(light);
    }
    // Lights that fail this are directional, without cone or shine. They go last, so that
    // shiningLightCount parts the array in two; the order within both groups stays.
    const auto isDemanding = [](const SceneLight& light) {
        return !light.isDirectional || light.cone >= -1 || light.fades[3] > 0 ||
               light.shine != std::array<float, 3>{0, 0, 0};
    };
    _view.shiningLightCount =
        static_cast<int>(std::ranges::stable_partition(lights, isDemanding).begin() - lights.begin());
    const auto four = [](const std::array<float, 3>& three, float last) {
        return View::Four{three[0], three[1], three[2], last};
    };
    _view.lightCount = static_cast<int>(lights.size());
    // Starts anew from the light that was set, as the loop adds to it; otherwise it would grow
    // with repeated updates.
    _view.ambientLight = _ambientLight;
    for (std::size_t i = 0; i < lights.size(); ++i) {
        const SceneLight& light = lights[i];
        // The fourth number tells them apart: 0 for a direction, 1 for a place.
        _view.lightPlaces[i] = light.isDirectional ? Normalised(light.place, 0) : four(light.place, 1);
        _view.lightColours[i] = four(light.colour, static_cast<float>(light.shadow));
        _view.lightShines[i] = four(light.shine, 0);
        _view.lightCones[i] = Normalised(light.axis, light.cone);
        _view.lightFades[i] = light.fades;
        for (int k = 0; k < 3; ++k)
            _view.ambientLight[k] += light.ambient[k];
    }
}

void SceneView::UpdatePlanes(std::span<const double* const> planes)
{
    std::size_t count = 0;
    // These come first, so planes of the scene are the first to be left out if there are too many.
    for (const View::Four& plane : _framePlanes)
        if (count < View::MaxPlanes)
            _view.clipPlanes[count++] = plane;
    for (const double* const plane : planes)
        if (count < View::MaxPlanes)
            _view.clipPlanes[count++] = GetPlaneInEye(plane);
    _view.clipPlaneCount = static_cast<int>(count);
}

void SceneView::UpdateFences()
{
    std::size_t points = 0;
    for (std::size_t i = 0; i < std::min<std::size_t>(_fences.size(), View::MaxFences); ++i) {
        const Fence& fence = _fences[i];
        for (int column = 0; column < 2; ++column)
            std::copy_n(fence.toPolygon.columns[column], 4, _view.fences[2 * i + column].begin());
        if (fence.points.empty())
            continue;
        // Also keeps the divisor below from being 0.
        if (points == View::MaxFencePoints)
            break;
        // Rounded up, so that the corners taken fit the room left: 100 corners for 64 places give
        // 99 / 64 + 1 = 2, and 50 are taken.
        const std::size_t first = points, step = (fence.points.size() - 1) / (View::MaxFencePoints - points) + 1;
        for (std::size_t k = 0; k < fence.points.size(); k += step) // of a very fine circle some do
            _view.fencePoints[points++] = {fence.points[k][0], fence.points[k][1], static_cast<float>(i), 0};
        // Tells where the fence of a point ends: if the first has 4 corners and the second 3,
        // those of the second carry 1 and 7.
        for (std::size_t k = first; k < points; ++k)
            _view.fencePoints[k][3] = static_cast<float>(points);
        const std::span<View::Four> polygon(_view.fencePoints.data() + first, points - first);
        // Works on the copy in the view, not on `_fences`, so the polygon doesn't grow from update
        // to update. GetCircles comes after it, to fit the widened sides.
        Widen(polygon, GetHairOfFence(_view, fence.toPolygon));
        _view.fenceCircles[i] = GetCircles(polygon);
    }
    _view.fencePointCount = static_cast<int>(points);
}

} // namespace QRTInternal
