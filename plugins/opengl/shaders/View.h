#pragma once

#include "opengl/gl/PixelRectangle.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>

namespace QRTInternal {

/// An affine matrix by its three columns: the image's x is the product of the first column with (x, y, z, 1).
struct Affine
{
    float columns[3][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}};

    /// The three first columns of a matrix that takes points as rows.
    static Affine FromRows(const float* m)
    {
        Affine affine;
        for (int column = 0; column < 3; ++column)
            for (int row = 0; row < 4; ++row)
                affine.columns[column][row] = m[4 * row + column];
        return affine;
    }
    /// First this one, then `next`.
    Affine operator*(const Affine& next) const
    {
        Affine result;
        for (int i = 0; i < 3; ++i)
            for (int k = 0; k < 4; ++k)
                result.columns[i][k] = next.columns[i][0] * columns[0][k] + next.columns[i][1] * columns[1][k] +
                                       next.columns[i][2] * columns[2][k] + (k == 3 ? next.columns[i][3] : 0);
        return result;
    }
    /// First this one, then a matrix that takes points as rows, as the result does.
    std::array<float, 16> Then(const float next[16]) const
    {
        std::array<float, 16> result;
        for (int row = 0; row < 4; ++row)
            for (int column = 0; column < 4; ++column) {
                result[4 * row + column] = row == 3 ? next[12 + column] : 0;
                for (int k = 0; k < 3; ++k)
                    result[4 * row + column] += columns[k][row] * next[4 * k + column];
            }
        return result;
    }
    std::array<float, 3> operator()(float x, float y, float z) const
    {
        std::array<float, 3> image;
        for (int i = 0; i < 3; ++i)
            image[i] = columns[i][0] * x + columns[i][1] * y + columns[i][2] * z + columns[i][3];
        return image;
    }
    /// A direction. As the difference of two points it would be lost far from the eye.
    std::array<float, 3> Turn(float x, float y, float z) const
    {
        std::array<float, 3> turned;
        for (int i = 0; i < 3; ++i)
            turned[i] = columns[i][0] * x + columns[i][1] * y + columns[i][2] * z;
        return turned;
    }
    Affine Inverse() const ///< of a flat matrix: the identity
    {
        Affine inverse;
        const auto &a = columns[0], &b = columns[1], &c = columns[2];
        const float determinant = a[0] * (b[1] * c[2] - b[2] * c[1]) + a[1] * (b[2] * c[0] - b[0] * c[2]) +
                                  a[2] * (b[0] * c[1] - b[1] * c[0]);
        if (determinant == 0)
            return inverse;
        for (int i = 0; i < 3; ++i)
            for (int k = 0; k < 3; ++k) {
                const float *d = columns[(k + 1) % 3], *e = columns[(k + 2) % 3];
                inverse.columns[i][k] =
                    (d[(i + 1) % 3] * e[(i + 2) % 3] - d[(i + 2) % 3] * e[(i + 1) % 3]) / determinant;
            }
        for (auto& column : inverse.columns)
            column[3] = -(column[0] * a[3] + column[1] * b[3] + column[2] * c[3]);
        return inverse;
    }
    /// A plane through `point`, positive on the side that `normal` leaves to, after this matrix.
    std::array<float, 4> TurnPlane(const float* point, const float* normal) const
    {
        std::array<float, 4> plane;
        float determinant = 0;
        for (int i = 0; i < 3; ++i) {
            const float *a = columns[i], *b = columns[(i + 1) % 3], *c = columns[(i + 2) % 3];
            const float cross[] = {b[1] * c[2] - b[2] * c[1], b[2] * c[0] - b[0] * c[2], b[0] * c[1] - b[1] * c[0]};
            plane[i] = cross[0] * normal[0] + cross[1] * normal[1] + cross[2] * normal[2];
            determinant = a[0] * cross[0] + a[1] * cross[1] + a[2] * cross[2];
        }
        if (determinant < 0)
            for (int i = 0; i < 3; ++i)
                plane[i] = -plane[i];
        const std::array<float, 3> image = (*this)(point[0], point[1], point[2]);
        plane[3] = -(plane[0] * image[0] + plane[1] * image[1] + plane[2] * image[2]);
        return plane;
    }
    bool operator==(const Affine&) const = default;
};

/// The way into the eye's frame, laid out as the shaders read it. Kilometres from the origin of a scene floats have steps of
/// half a millimetre; so points are first taken from a centre that lies near what one looks at. Near the origin it is 0.
struct WayToEye
{
    Affine fromCenter;
    std::array<float, 4> center = {0, 0, 0, 0};

    bool HasCenter() const { return center[0] != 0 || center[1] != 0 || center[2] != 0; }
    std::array<float, 3> operator()(float x, float y, float z) const
    {
        return fromCenter(x - center[0], y - center[1], z - center[2]);
    }
    std::array<float, 3> Turn(float x, float y, float z) const { return fromCenter.Turn(x, y, z); }
    std::array<float, 4> TurnPlane(const float* point, const float* normal) const
    {
        const float fromHere[] = {point[0] - center[0], point[1] - center[1], point[2] - center[2]};
        return fromCenter.TurnPlane(fromHere, normal);
    }
    Affine GetMatrix() const ///< as exact as that can be
    {
        Affine matrix = fromCenter;
        if (HasCenter())
            for (int i = 0; i < 3; ++i)
                matrix.columns[i][3] = (*this)(0, 0, 0)[i];
        return matrix;
    }
    bool operator==(const WayToEye&) const = default;
};
WayToEye GoFromCenter(const Affine& own, const WayToEye& next); ///< where `next` has one
/// First `own`, then `next`.
inline WayToEye operator*(const Affine& own, const WayToEye& next)
{
    return next.HasCenter() ? GoFromCenter(own, next) : WayToEye{own * next.fromCenter};
}

/// Types of fields, as shaders name them: see ViewBlock.cpp.
using Matrix = float[16];
using Vec2 = std::array<float, 2>;
using Vec3 = std::array<float, 3>;
using Vec4 = std::array<float, 4>;
template <std::size_t Count>
using Vec4s = std::array<Vec4, Count>;
struct Flag
{
    std::uint32_t value = 0;

    Flag(bool on = false) : value(on) {}
    operator bool() const { return value != 0; }
};

/// Where shaders expect a field: three numbers stand as four do, but leave room for one behind them.
template <class Field>
constexpr std::size_t FieldAlignment = sizeof(Field) > sizeof(Vec2) ? 16 : sizeof(Field);

/// What all shapes of a view share, laid out as the shaders read it.
struct ViewFields
{
    static constexpr int MaxLights = 32, MaxPlanes = 22, MaxSamples = 4, MaxFences = 8, MaxFencePoints = 512;

#define FIELD(Type, name, ...) alignas(FieldAlignment<Type>) Type name = {__VA_ARGS__};
#include "opengl/gl/PixelRectangle.h"
#include "opengl/shaders/ViewFields.def"
#undef FIELD

    bool operator==(const ViewFields&) const = default;
};

struct View : ViewFields
{
    using Four = Vec4;

    std::uint32_t GetHighlight() const ///< as the bytes of colours, red lowest
    {
        std::uint32_t bytes = 0;
        for (int i = 0; i < 3; ++i)
            bytes |= static_cast<std::uint32_t>(std::clamp(highlightColour[i], 0.f, 1.f) * 255 + 0.5f) << 8 * i;
        return bytes;
    }
    /// But for alpha.
    static bool IsSame(std::uint32_t colour, std::uint32_t other) { return !((colour ^ other) & 0xFFFFFF); }
    bool IsPerspective() const { return projection[15] == 0; }
    PixelRectangle GetPlace() const ///< in the picture
    {
        return {static_cast<int>(origin[0]), static_cast<int>(origin[1]), static_cast<int>(size[0]),
                static_cast<int>(size[1])};
    }
    Vec3 GetLevelRule() const { return {levelTolerance, levelRadiusShare, levelScale}; }
    /// As most views, for which surfaces have programs of their own: from one direction, on all. It shines, and nothing glows.
    bool HasOneLight() const
    {
        return shiningLightCount == 1 && lightCount == 1 && lightPlaces[0][3] == 0 && lightCones[0][3] < -1 &&
               lightFades[0][3] == 0 && glowOfShine == 0;
    }
};

/// One plane of the cuts, and where to go on above it and below: a node, -1 for what stays, -2 for what goes.
struct CutNode
{
    View::Four plane, ways;

    bool operator==(const CutNode&) const = default;
};

/// Where the first planes of the cuts stand round an axis most points needn't be compared with each of them: what is nearer to
/// it than `inner` passes them all, and what is farther than `outer` is gone. Then comes the node behind those planes.
struct RoundCut
{
    Vec3 place = {}, axis = {};
    float inner = 0, outer = 1e30f;
    int node = 0;
};

} // namespace QRTInternal
