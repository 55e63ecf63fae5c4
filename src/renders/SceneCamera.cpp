#include "renders/SceneCamera.h"

#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRT3DViewport.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace QRTInternal {

SceneCamera::SceneCamera(QRT3DViewport& viewport, const QRT3DViewpoint& viewpoint)
    : _eye(viewpoint.GetOrigin()),
      _depth(std::abs(viewpoint.GetFocusDistance() * viewpoint.GetMatrix().GetScaling())),
      _isPerspective(viewpoint.GetProjectionType() == QRTPerspectiveProjection),
      _isBounded(viewport.GetNbPlanes() <= QRT3DViewport::FrustumPlanes)
{
    float *x, *y, *z, *d;
    viewport.GetPlanes(&x, &y, &z, &d);
    const int count = std::min(viewport.GetNbPlanes(), QRT3DViewport::FrustumPlanes);
    for (int i = 0; i < count; ++i) {
        _x[i / 4][i % 4] = x[i];
        _y[i / 4][i % 4] = y[i];
        _z[i / 4][i % 4] = z[i];
        _d[i / 4][i % 4] = d[i];
    }
    constexpr float Everywhere = -3e38f; // missing planes have no outside
    for (int i = count; i < QRT3DViewport::FrustumPlanes; ++i)
        _d[i / 4][i % 4] = Everywhere;

    const QRTMathVectorf sight = viewpoint.GetSightDirection();
    _x[1][Sight] = sight.x;
    _y[1][Sight] = sight.y;
    _z[1][Sight] = sight.z;
    _d[1][Sight] = -(sight * QRTMathVectorf(_eye));
}

void SceneCamera::MoveBelow(const QRT4x4Matrix& matrix)
{
    const float* const m = matrix.GetMatrix();
    const float scaling = matrix.GetScaling();
    for (int i = 0; i < 2; ++i) {
        const Row x = _x[i], y = _y[i], z = _z[i];
        _x[i] = m[0] * x + m[1] * y + m[2] * z;
        _y[i] = m[4] * x + m[5] * y + m[6] * z;
        _z[i] = m[8] * x + m[9] * y + m[10] * z;
        _d[i] += m[12] * x + m[13] * y + m[14] * z;
        if (scaling == 1)
            continue;
        const Row squared = _x[i] * _x[i] + _y[i] * _y[i] + _z[i] * _z[i];
        for (int lane = 0; lane < 4; ++lane) {
            if (squared[lane] == 0)
                continue;
            const float unit = 1 / std::sqrt(squared[lane]);
            _x[i][lane] *= unit;
            _y[i][lane] *= unit;
            _z[i][lane] *= unit;
            _d[i][lane] *= unit;
        }
    }
    if (scaling == 0)
        return;
    const QRTMathVectorf eye = _eye - QRTMathPointf(m + 12);
    const float inverse = 1 / (scaling * scaling);
    _eye = QRTMathPointf(QRTMathVectorf(m) * eye * inverse, QRTMathVectorf(m + 4) * eye * inverse,
                         QRTMathVectorf(m + 8) * eye * inverse);
    _depth /= scaling;
}

void SceneCamera::AddVisible(const float* x, const float* y, const float* z, const float* radius, std::size_t count,
                             float culling, std::vector<std::uint32_t>& visible) const
{
    constexpr int PlaneCount = 7; // six sides and the depth
    struct Plane
    {
        Row x, y, z, d;
    };
    Plane planes[PlaneCount];
    for (int i = 0; i < PlaneCount; ++i) {
        const auto all = [&](const Row rows[2]) {
            const float value = rows[i / 4][i % 4];
            return Row{value, value, value, value};
        };
        planes[i] = {all(_x), all(_y), all(_z), all(_d)};
    }
    const Row cullingOfAll = {culling, culling, culling, culling}, sameDepth = {_depth, _depth, _depth, _depth};
    const auto load = [](const float* values) {
        Row row;
        std::memcpy(&row, values, sizeof row);
        return row;
    };

    const std::size_t first = visible.size();
    visible.resize(first + count);
    std::uint32_t* out = visible.data() + first;
    for (std::size_t i = 0; i < count; i += 4) {
        const Row px = load(x + i), py = load(y + i), pz = load(z + i), r = load(radius + i);
        const auto distance = [&](const Plane& plane) { return px * plane.x + py * plane.y + pz * plane.z + plane.d; };
        Mask hidden = distance(planes[0]) > r;
        for (int plane = 1; plane < PlaneCount - 1; ++plane)
            hidden |= distance(planes[plane]) > r;
        const Row depth = _isPerspective ? distance(planes[PlaneCount - 1]) : sameDepth;
        hidden |= (cullingOfAll * depth > r) & (r != 0);
        for (int lane = 0; lane < 4; ++lane) { // written always, kept when seen
            *out = static_cast<std::uint32_t>(i + lane);
            out += hidden[lane] == 0;
        }
    }
    visible.resize(out - visible.data());
}

} // namespace QRTInternal
