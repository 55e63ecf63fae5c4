/*
 * Keeps the sides of a 3D view as rows of four planes, so that one sum measures a point against
 * four of them. The constructor takes them from the viewport and adds a plane through the eye
 * along the sight; MoveBelow carries them into the frame below a matrix, level by level. A Sieve
 * copies the planes it needs, so it has to be made after the camera has moved.
 */
#include "renders/SceneCamera.h"

#include "renders/FrameArena.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRT3DViewport.h"

#include <algorithm>
#include <cmath>

namespace QRTInternal {

SceneCamera::SceneCamera(QRT3DViewport& viewport, const QRT3DViewpoint& viewpoint)
    : _depth(std::abs(viewpoint.GetFocusDistance() * viewpoint.GetMatrix().GetScaling())),
      _isPerspective(viewpoint.GetProjectionType() == QRTPerspectiveProjection),
      _isBounded(viewport.GetNbPlanes() <= QRT3DViewport::FrustumPlanes)
{
    float *x, *y, *z, *d;
    viewport.GetPlanes(&x, &y, &z, &d);
    const int count = std::min(viewport.GetNbPlanes(), QRT3DViewport::FrustumPlanes);
    // Plane i goes to row i / 4, lane i % 4: plane 5 is lane 1 of the second row.
    for (int i = 0; i < count; ++i) {
        _x[i / 4][i % 4] = x[i];
        _y[i / 4][i % 4] = y[i];
        _z[i / 4][i % 4] = z[i];
        _d[i / 4][i % 4] = d[i];
    }
    constexpr float Everywhere = -3e38f; // missing planes have no outside
    for (int i = count; i < QRT3DViewport::FrustumPlanes; ++i)
        _d[i / 4][i % 4] = Everywhere;

    const QRTMathVectorf sight = viewpoint.GetSightDirection(), origin(viewpoint.GetOrigin());
    _eye = _isPerspective ? origin : sight;
    _x[1][Sight] = sight.x;
    _y[1][Sight] = sight.y;
    _z[1][Sight] = sight.z;
    // Zero at the eye and growing ahead of it, so the distance from this plane is the depth.
    _d[1][Sight] = -(sight * origin);
}

bool SceneCamera::operator==(const SceneCamera& other) const
{
    const auto differ = [](const Row(&a)[2], const Row(&b)[2]) {
        return IsAnyOf(a[0] != b[0]) || IsAnyOf(a[1] != b[1]);
    };
    return !differ(_x, other._x) && !differ(_y, other._y) && !differ(_z, other._z) && !differ(_d, other._d) &&
           _eye == other._eye && _depth == other._depth && _isPerspective == other._isPerspective;
}

void SceneCamera::MoveBelow(const QRT4x4Matrix& matrix)
{
    const float* const m = matrix.GetMatrix();
    const float scaling = matrix.GetScaling(), largest = matrix.GetLargestScaling();
    for (int i = 0; i < 2; ++i) {
        const Row x = _x[i], y = _y[i], z = _z[i];
        // A normal is multiplied by the transposed matrix, and the translation goes into the
        // distance. The rows were copied because each new one needs all three old ones.
        _x[i] = m[0] * x + m[1] * y + m[2] * z;
        _y[i] = m[4] * x + m[5] * y + m[6] * z;
        _z[i] = m[8] * x + m[9] * y + m[10] * z;
        _d[i] += m[12] * x + m[13] * y + m[14] * z;
        if (largest == 1)
            continue;
        const Row squared = _x[i] * _x[i] + _y[i] * _y[i] + _z[i] * _z[i];
        for (int lane = 0; lane < 4; ++lane) {
            // Missing planes have no normal, and a division by its length would spoil them.
            if (squared[lane] == 0)
                continue;
            const bool isDepth = i == 1 && lane == Sight; // of what grows most
            // Sides get unit normals again, so that distances compare with radii of this frame.
            // Depth shrinks by the largest scaling: at 2, an outer depth of 10 becomes 5, and
            // radius 1 relates to 5 as 2 to 10.
            const float unit = 1 / (isDepth ? largest : std::sqrt(squared[lane]));
            _x[i][lane] *= unit;
            _y[i][lane] *= unit;
            _z[i][lane] *= unit;
            _d[i][lane] *= unit;
        }
    }
    _depth /= largest;
    const QRTMathVectorf eye = _isPerspective ? _eye - QRTMathVectorf(m + 12) : _eye;
    if (largest == scaling && scaling > 0) { // the inverse is the transpose, but for its size
        // With scaling 2, a column (2, 0, 0) and an eye at (6, 0, 0) give 12 / 4 = 3.
        const float inverse = 1 / (scaling * scaling);
        _eye = {QRTMathVectorf(m) * eye * inverse, QRTMathVectorf(m + 4) * eye * inverse,
                QRTMathVectorf(m + 8) * eye * inverse};
    } else {
        QRT4x4Matrix inverse;
        matrix.GetInvertedMatrix(inverse);
        _eye = inverse * eye;
    }
}

SceneCamera::Sieve::Sieve(const SceneCamera& camera, float culling, const QRTMathPointf& center, float radius)
    : _culling(GetRow(culling)),
      _sameDepth(GetRow(camera._depth)),
      _isPerspective(camera._isPerspective),
      _cullsSmall(culling > 0)
{
    const auto getPlane = [&](int i) {
        return Plane{GetRow(camera._x[i / 4][i % 4]), GetRow(camera._y[i / 4][i % 4]), GetRow(camera._z[i / 4][i % 4]),
                     GetRow(camera._d[i / 4][i % 4])};
    };
    const Distances to = camera.GetDistances(center);
    // A side is dropped when the whole sphere lies behind it. Missing planes drop out even for the
    // radius Anywhere, as -3e38 isn't greater than -3e38.
    for (int i = 0; i < MostSides; ++i)
        if ((i < 4 ? to.low : to.high)[i % 4] > -radius)
            _sides[_sideCount++] = getPlane(i);
    _sight = getPlane(MostSides);
}

std::span<const std::uint32_t> SceneCamera::Sieve::GetVisible(const std::vector<QRTFourSpheres>& fours,
                                                              FrameArena& arena) const
{
    const std::size_t most = 4 * fours.size();
    auto* const visible = static_cast<std::uint32_t*>(arena.Allocate(most * sizeof(std::uint32_t)));
    std::uint32_t* out = visible;
    std::uint32_t number = 0;
    for (const QRTFourSpheres& four : fours) {
        const Mask hidden = GetHidden(four);
        // Lane 1 of the third four is number 9. As `out` never overtakes `number`, the room for
        // all lanes suffices.
        for (int lane = 0; lane < 4; ++lane) { // written always, kept when seen
            *out = number++;
            out += hidden[lane] == 0;
        }
    }
    const auto count = static_cast<std::size_t>(out - visible);
    arena.GiveBack((most - count) * sizeof(std::uint32_t));
    return {visible, count};
}

} // namespace QRTInternal
