/*
 * Ends mapping operators, reports their changes, and computes texture coordinates from the box
 * round the vertices. The two longer forms of ComputeTextureCoordinates drop their extra arguments
 * and end in the shortest one, which does the work. As that one is virtual, a derived class that
 * overrides it serves all three.
 */
#include "looks/QRTMappingOperator.h"

#include "looks/QRTMaterialNotification.h"

#include <algorithm>

int QRTMappingOperator::Destroy()
{
    if (_users != 0)
        return 1;
    delete this;
    return 0;
}

void QRTMappingOperator::SendMaterialNotification(QRTMaterialNotificationType type)
{
    QRTMaterialNotification::Send(*this, type);
}

void QRTMappingOperator::ComputeTextureCoordinates(const float* vertices, int vertexCount, const float* normals,
                                                   int normalCount, const int*, int, const int*, int, const int*,
                                                   const int*, int, const int*, const float* uv, int uvCount,
                                                   float* result, const QRTBaseUnknown*) const
{
    ComputeTextureCoordinates(vertices, vertexCount, normals, normalCount, uv, uvCount, result);
}

void QRTMappingOperator::ComputeTextureCoordinates(const float* vertices, int vertexCount, const float* normals,
                                                   int normalCount, const float* uv, int uvCount, float* result,
                                                   const QRTBaseUnknown*) const
{
    ComputeTextureCoordinates(vertices, vertexCount, normals, normalCount, uv, uvCount, result);
}

// Drops the axis on which the box is shortest and scales the other two to 0 … 1. In a box of 4 × 2
// × 1 from the origin, z is dropped, and the vertex (1, 1, 0) gets (0.25, 0.5, 0). The result
// needs room for three floats per vertex.
void QRTMappingOperator::ComputeTextureCoordinates(const float* vertices, int vertexCount, const float*, int,
                                                   const float*, int, float* result) const
{
    if (vertexCount < 1)
        return;
    double least[3], extent[3];
    for (int axis = 0; axis < 3; ++axis) {
        double most = least[axis] = vertices[axis];
        for (int i = 1; i < vertexCount; ++i) {
            least[axis] = std::min(least[axis], double{vertices[3 * i + axis]});
            most = std::max(most, double{vertices[3 * i + axis]});
        }
        extent[axis] = most - least[axis];
    }
    // Of equal sides the earlier axis is dropped, so a cube is projected along x.
    const int shortest = extent[0] <= extent[1] && extent[0] <= extent[2] ? 0 : extent[1] <= extent[2] ? 1 : 2;
    const int s = shortest == 0 ? 1 : 0, t = shortest == 2 ? 1 : 2;
    const auto place = [&](const float* vertex, int axis) {
        // A box without extent on this axis gives 0, since dividing would be 0 / 0.
        return extent[axis] > 0 ? static_cast<float>((vertex[axis] - least[axis]) / extent[axis]) : 0;
    };
    for (int i = 0; i < vertexCount; ++i) {
        result[3 * i] = place(vertices + 3 * i, s);
        result[3 * i + 1] = place(vertices + 3 * i, t);
        result[3 * i + 2] = 0;
    }
}
