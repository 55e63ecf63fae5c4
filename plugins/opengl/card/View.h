#pragma once

#include <array>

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
    std::array<float, 3> operator()(float x, float y, float z) const
    {
        std::array<float, 3> image;
        for (int i = 0; i < 3; ++i)
            image[i] = columns[i][0] * x + columns[i][1] * y + columns[i][2] * z + columns[i][3];
        return image;
    }
    bool operator==(const Affine&) const = default;
};

/// What all shapes of a view share, laid out as the shaders read it.
struct View
{
    static constexpr int MaxLights = 8, MaxPlanes = 12, MaxFences = 8, MaxFencePoints = 512;
    using Four = std::array<float, 4>;

    float projection[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}; ///< takes points as rows
    Four target = {1, 1, 9, 0};                                              ///< width, height, size of a symbol
    Four ambientLight = {0, 0, 0, 0};                                        ///< and the number of lights
    Four lightPlaces[MaxLights] = {}, lightColours[MaxLights] = {}, lightCones[MaxLights] = {};
    Four planes[MaxPlanes] = {};
    Four counts = {0, 0, 0, 0}; ///< of planes, of fence points
    Four fences[2 * MaxFences] = {};
    Four fencePoints[MaxFencePoints] = {};

    int GetLightCount() const { return static_cast<int>(ambientLight[3]); }
    int GetPlaneCount() const { return static_cast<int>(counts[0]); }
    int GetFencePointCount() const { return static_cast<int>(counts[1]); }
};
