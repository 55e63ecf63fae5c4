#pragma once

#include <algorithm>
#include <array>
#include <cstdint>

namespace QRTInternal {

/// A rectangle of a picture in pixels, from its lower left corner.
struct PixelRectangle
{
    int x = 0, y = 0, width = 0, height = 0;

    bool IsEmpty() const { return width <= 0 || height <= 0; }
    PixelRectangle Widen(int border) const { return {x - border, y - border, width + 2 * border, height + 2 * border}; }
    PixelRectangle operator&(const PixelRectangle& other) const ///< what lies in both
    {
        const int left = std::max(x, other.x), low = std::max(y, other.y);
        return {left, low, std::max(std::min(x + width, other.x + other.width) - left, 0),
                std::max(std::min(y + height, other.y + other.height) - low, 0)};
    }
    PixelRectangle operator|(const PixelRectangle& other) const ///< round both
    {
        if (IsEmpty() || other.IsEmpty())
            return IsEmpty() ? other : *this;
        const int left = std::min(x, other.x), low = std::min(y, other.y);
        return {left, low, std::max(x + width, other.x + other.width) - left,
                std::max(y + height, other.y + other.height) - low};
    }
    bool operator==(const PixelRectangle&) const = default;
};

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

/// What all shapes of a view share, laid out as the shaders read it.
struct View
{
    static constexpr int MaxLights = 32, MaxPlanes = 22, MaxSamples = 4, MaxFences = 8, MaxFencePoints = 512;
    using Four = std::array<float, 4>;

    float projection[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}; ///< takes points as rows
    Four target = {1, 1, 9, 0}; ///< width, height, size of a symbol, least opacity
    Four corner = {0, 0, 0, 0}; ///< where the view begins in the picture, and how far a sample moves it, in pixels
    Four ambientLight = {0, 0, 0, 0}; ///< and the number of lights
    /// Behind a colour stands the number of the light's shadow, from 1. 0: it throws none.
    Four lightPlaces[MaxLights] = {}, lightColours[MaxLights] = {}, lightShines[MaxLights] = {};
    Four lightCones[MaxLights] = {}, lightFades[MaxLights] = {};
    Four planes[MaxPlanes] = {};
    Four mirror = {0, 0, 0, 0}; ///< while one draws what it shows: its normal, and how near to it faces along it go
    /// Of planes, of fence points, of nodes in the tree of cuts, of lights before those that only come from a direction
    /// and don't shine.
    Four counts = {0, 0, 0, 0};
    /// Where solids are being closed. Behind the tree of cuts come so many planes of a cap, of which the first one only tells before
    /// which plane there is nothing of it, where they are several; so many planes that have rims, each with the strip that holds its
    /// faces, see CutFaces; or, for outlines, also edges in which planes meet, four texels each. Then where in the tree the cuts within
    /// this one begin, which take a part of what is closed; 0: there are none. Last in the table come the corners of the cap's faces.
    Four closing = {0, 0, 0, 0};
    /// Of things: how strongly by their shine, and by themselves; in mirrors: how strong it is over them, and by themselves.
    /// Then the opacity below which surfaces aren't brighter than white.
    /// And how much farther highlighted faces stand than highlighted lines, before the division by the distance.
    Four glow = {0, 0, 0, 0};
    /// By which faces step back, in parts of the whole depth. Then LineDepths::GetPixel, and 1 while they are open where they end;
    /// -1: marks know where glass lies.
    /// Then how much nearer highlights come than what they cover, at most. Painter knows all of it
    Four mostStep = {0, 0, 0, 0};
    Four levelPlane = {0, 0, -1, 0}; ///< how far before the eye that chose the levels of detail a point lies
    Four levelRule = {0, 0, 1, 0}; ///< the deviation that can't be seen one before it, see QRTLeafView; 1 / eye's scale
    /// Of hidden lines: where in the picture all of them begin, and whether they do. Then those of an edge and of an outline that
    /// lie on one another fall together. Then 1 where cuts have borders on faces, -1 where lines are all that shows.
    Four dashes = {0, 0, 0, 0};
    /// Colours whose lines win over others in the same place, see LineDepths. Behind the first one: how much nearer it comes
    /// at most, in parts of half the depth; behind the second one: the hair of lines. Red below 0: all lines are highlighted.
    Four highlight = {}, foreground = {};

    std::uint32_t GetHighlight() const ///< as the bytes of colours, red lowest
    {
        std::uint32_t bytes = 0;
        for (int i = 0; i < 3; ++i)
            bytes |= static_cast<std::uint32_t>(std::clamp(highlight[i], 0.f, 1.f) * 255 + 0.5f) << 8 * i;
        return bytes;
    }
    static bool IsSame(std::uint32_t colour, std::uint32_t other) { return !((colour ^ other) & 0xFFFFFF); } ///< but for alpha
    Four samples[MaxSamples] = {}; ///< of a smooth pixel: where they lie from its middle, and 1 for each that is there
    /// Round cuts, see RoundCut: a point of the axis, its direction, and the rest.
    Four roundPlace = {}, roundAxis = {}, roundRange = {0, 1e30f, 0, 0};
    Four fences[2 * MaxFences] = {};
    Four fenceCircles[MaxFences] = {}; ///< the middle, and the squares of the radii within and round the polygon
    Four fencePoints[MaxFencePoints] = {};

    bool IsPerspective() const { return projection[15] == 0; }
    PixelRectangle GetPlace() const ///< in the picture
    {
        return {static_cast<int>(corner[0]), static_cast<int>(corner[1]), static_cast<int>(target[0]),
                static_cast<int>(target[1])};
    }
    int GetLightCount() const { return static_cast<int>(ambientLight[3]); }
    /// As most views, for which surfaces have programs of their own. It shines.
    bool HasOneLight() const { return counts[3] == 1 && GetLightCount() == 1; }
    int GetPlaneCount() const { return static_cast<int>(counts[0]); }
    int GetFencePointCount() const { return static_cast<int>(counts[1]); }
    int GetCutCount() const { return static_cast<int>(counts[2]); }
};

/// One plane of the cuts, and where to go on above it and below: a node, -1 for what stays, -2 for what goes. Then 1 where it
/// belongs to others than the one that is being closed.
struct CutNode
{
    View::Four plane, ways;

    bool operator==(const CutNode&) const = default;
};

/// Where the first planes of the cuts stand round an axis most points needn't be compared with each of them: what is nearer to
/// it than `range` begins passes them all, and what is farther than it ends is gone. Then comes the node behind those planes.
struct RoundCut
{
    View::Four place = {}, axis = {}, range = {0, 1e30f, 0, 0};
};

/// One plane of those by which the cuts bound what they keep. Its normal has the length 1.
struct CutPlane
{
    View::Four plane;
    bool isAround; ///< what lies on its positive side goes, all that is kept lies on the other one
};

/// A part of the line in which two such planes meet. Above 0 behind `from`: it is the outline of a round cut.
struct CutEdge
{
    View::Four from, to, first, second;
};

} // namespace QRTInternal
