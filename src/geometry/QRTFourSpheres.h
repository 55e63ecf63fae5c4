#pragma once

#include "geometry/QRT3DBoundingSphere.h"
#include "geometry/QRTMatrixElements.h"

#include <vector>

/// Spheres side by side, so that four are tested at once.
struct QRTFourSpheres
{
    using Row = QRTMatrixElements::Row;
    using Mask = decltype(Row() > Row());
    static constexpr float Nothing = -3e38f;   ///< the radius of what is never seen
    static constexpr float Everywhere = 3e38f; ///< … and of what always is

    Row x{}, y{}, z{}, radius = {Nothing, Nothing, Nothing, Nothing};
};

/// Any number of them, numbered from 0.
class QRTSphereArray
{
public:
    explicit QRTSphereArray(std::size_t count = 0) : _fours((count + 3) / 4) {}
    void Reserve(std::size_t count) { _fours.reserve((count + 3) / 4); }
    void Resize(std::size_t count) { _fours.resize((count + 3) / 4); }

    void Set(std::size_t i, const QRTMathPointf& center, float radius)
    {
        QRTFourSpheres& four = _fours[i / 4];
        four.x[i % 4] = center.x;
        four.y[i % 4] = center.y;
        four.z[i % 4] = center.z;
        four.radius[i % 4] = radius;
    }
    void Remove(std::size_t i) { Set(i, {}, QRTFourSpheres::Nothing); }
    QRTMathPointf GetCenter(std::size_t i) const
    {
        const QRTFourSpheres& four = _fours[i / 4];
        return {four.x[i % 4], four.y[i % 4], four.z[i % 4]};
    }
    float GetRadius(std::size_t i) const { return _fours[i / 4].radius[i % 4]; }
    const std::vector<QRTFourSpheres>& GetFours() const { return _fours; }

private:
    std::vector<QRTFourSpheres> _fours;
};
