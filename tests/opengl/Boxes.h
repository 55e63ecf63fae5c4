/*
 * Builds small 3D reps for the OpenGL tests: a box in two primitive forms and a flat textured
 * rectangle through its middle. The constant tables of corners, strips, normals and edges feed
 * both box builders, so a change to a table changes both forms alike. GetVertices scales the
 * corners first; one builder then copies coordinates into separate face and line primitives, while
 * the other shares one vertex buffer that its primitives index.
 */
#pragma once

#include "geometry/QRT3DBoundingSphere.h"
#include "images/QRTTexturePixelImage.h"
#include "looks/QRTGraphicMaterial.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"
#include "primitives3d/compact/QRTVizOptimizedVertexBuffer.h"
#include "primitives3d/compact/QRTVizSimplePrimitiveSet.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRTVizVertexBufferRep.h"

#include <algorithm>
#include <array>
#include <vector>

/// The same box of 10 by 6 by 4 with its edges, made of both kinds of primitives.
namespace Boxes {

// Bits 0, 1 and 2 of a corner's index choose the positive side of x, y and z: corner 5 is binary
// 101, hence (5, -3, 2). The tables below rely on this order.
inline constexpr float vertices[] = {-5, -3, -2, 5, -3, -2, -5, 3, -2, 5, 3, -2,
                                     -5, -3, 2,  5, -3, 2,  -5, 3, 2,  5, 3, 2};
// Each row is a triangle strip, counterclockwise from outside. In the first, 0, 2, 1 turns towards
// -z, which matches the first row of normals; the two tables must keep the same order.
inline constexpr std::uint8_t corners[6][4] = {{0, 2, 1, 3}, {4, 5, 6, 7}, {0, 1, 4, 5},
                                               {2, 6, 3, 7}, {0, 4, 2, 6}, {1, 3, 5, 7}};
inline constexpr float normals[6][3] = {{0, 0, -1}, {0, 0, 1}, {0, -1, 0}, {0, 1, 0}, {-1, 0, 0}, {1, 0, 0}};
// The two ends of an edge differ in one index bit: by 1 along x, by 2 along y, by 4 along z.
inline constexpr std::uint8_t ends[12][2] = {{0, 1}, {2, 3}, {4, 5}, {6, 7}, {0, 2}, {1, 3},
                                             {4, 6}, {5, 7}, {0, 4}, {1, 5}, {2, 6}, {3, 7}};

inline QRTGraphicAttributeSet GetLook(unsigned type, int red, int green, int blue)
{
    QRTGraphicAttributeSet look;
    look.SetType(type);
    look.SetThickness(1);
    look.SetColor(QRTGraphicAttributeSet::DirectColor);
    look.SetColorRGBA(red, green, blue, 255);
    return look;
}
// The packed box passes the addresses of these looks, which stay valid because they last as long
// as the program.
inline const QRTGraphicAttributeSet faceLook = GetLook(QRTGraphicAttributeSet::SolidType, 200, 120, 40),
                                    edgeLook = GetLook(QRTGraphicAttributeSet::LineType, 20, 40, 160);

/// So many times as large along each axis.
inline std::array<float, 24> GetVertices(const QRTMathVectorf& size)
{
    // Coordinates run x, y, z, so i % 3 picks the axis: a size of {2, 1, 1} turns corner 1 into
    // (10, -3, -2). Normals are not scaled, so sizes should be positive; a negative one would
    // leave the normals of that axis pointing inwards.
    std::array<float, 24> scaled;
    for (unsigned i = 0; i < scaled.size(); ++i)
        scaled[i] = vertices[i] * size[static_cast<int>(i % 3)];
    return scaled;
}

inline QRT3DRep* MakeBoxByNormals(bool isInsideOut, const QRTMathVectorf& size = {1, 1, 1})
{
    const std::array<float, 24> vertices = GetVertices(size);
    // Places count floats, not points, so the four corners of the strip start at 0, 3, 6 and 9.
    constexpr int places[] = {0, 3, 6, 9}, length = 4;
    auto* const rep = new QRT3DCustomRep;
    for (int i = 0; i < 6; ++i) {
        // These points live for one pass of the loop only, which is why the face is told to copy
        // its vertices.
        float points[12];
        for (int k = 0; k < 4; ++k)
            std::copy_n(&vertices[3 * corners[i][k]], 3, points + 3 * k);
        float normal[3];
        // Only the normal is reversed; the winding of the strip stays the same, so the two
        // disagree when isInsideOut is set.
        std::ranges::transform(normals[i], normal, [&](float value) { return isInsideOut ? -value : value; });
        rep->AddGP(new QRT3DFaceGP(points, 12, normal, 3, nullptr, 0, places, 1, &length, nullptr, 0, nullptr, nullptr,
                                   0, QRTViz3DFaceVertexBuffer::CopyVertices),
                   faceLook);
    }
    for (const auto& [a, b] : ends) {
        float points[6];
        std::copy_n(&vertices[3 * a], 3, points);
        std::copy_n(&vertices[3 * b], 3, points + 3);
        rep->AddGP(new QRT3DLineGP(points, 2, 1, QRT3DLineGP::Polyline), edgeLook);
    }
    return rep;
}

inline QRT3DRep* MakeStoredBox()
{
    return MakeBoxByNormals(false);
}

inline QRT3DRep* MakePackedBoxOf(const QRTMathVectorf& size)
{
    constexpr unsigned length = 4;
    // The pointer arrays and their primitives go to the sets and are not freed here.
    auto** const faces = new QRTVizPrimitive*[6];
    for (int i = 0; i < 6; ++i)
        faces[i] = new QRTViz3DFace(nullptr, 0, corners[i], 1, &length, nullptr, 0, nullptr, 0, normals[i], 1);
    auto** const edges = new QRTVizPrimitive*[12];
    for (int i = 0; i < 12; ++i)
        edges[i] = new QRTViz3DEdge(ends[i], 2, 0, 1, 1, 1, 0);
    auto** const sets = new QRTVizPrimitiveSet* [2] {
        new QRTVizSimplePrimitiveSet(6, faces, &faceLook, QRTVizFaces, 0),
            new QRTVizSimplePrimitiveSet(12, edges, &edgeLook, QRTVizEdges, 0)
    };
    // The primitives index these 8 shared corners, and the buffer has no normals of its own
    // because each face brings one.
    auto* const buffer =
        new QRTVizOptimizedVertexBuffer(8, 0, GetVertices(size).data(), nullptr, nullptr, 0, nullptr, nullptr);
    auto* const rep = QRTVizVertexBufferRep::CreateRep(buffer, 2, sets);
    // Gives up this function's own reference, so it must come after CreateRep has received the
    // buffer.
    buffer->Release();
    return rep;
}

inline QRT3DRep* MakePackedBox()
{
    return MakePackedBoxOf({1, 1, 1});
}

/// A picture with columns so opaque, from the left to the right.
inline void ShowColumns(QRT3DRep& rep, const std::vector<unsigned char>& opacities,
                        QRTTextureFilter minifying = QRTTextureNearest)
{
    // White pixels leave the colour of the rep unchanged when modulated, so only the fourth byte
    // of each pixel matters: {255, 0} gives an opaque pixel, then a transparent one.
    std::vector<unsigned char> image(4 * opacities.size(), 255);
    for (std::size_t i = 0; i < opacities.size(); ++i)
        image[4 * i + 3] = opacities[i];
    rep.SetGraphicMaterial(new QRTGraphicMaterial(
        new QRTTexturePixelImage(static_cast<int>(opacities.size()), 1, QRTPixelsRGBA, image.data()),
        QRTTextureModulateAll, QRTTextureNearest, minifying, QRTMappingOfPrimitive, QRTTextureClamp,
        QRTTextureClamp));
    rep.SetMaterialInheritance(1);
}

/// As large as the box, in its middle plane, with such a picture, or so many of them along each side.
inline QRT3DRep* MakeCutOut(const std::vector<unsigned char>& opacities = {255, 0}, float pictures = 1)
{
    const float points[] = {-5, -3, 0, 5, -3, 0, 5, 3, 0, -5, 3, 0}, normal[] = {0, 0, 1};
    // Indices are float offsets again: corners 0, 1, 2 and 0, 2, 3, both facing +z.
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    auto* const face =
        new QRT3DFaceGP(points, 12, normal, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 1);
    // With pictures at 1 the image spans the rectangle once, so the default {255, 0} shows the
    // half from x = -5 to 0 and hides the rest.
    float coordinates[] = {0, 0, pictures, 0, pictures, pictures, 0, pictures};
    face->SetTextureCoordinates(coordinates, 2, QRTViz3DFaceVertexBuffer::CopyTextures);
    auto* const rep = new QRT3DCustomRep(face, GetLook(QRTGraphicAttributeSet::SurfaceType, 255, 255, 255));
    ShowColumns(*rep, opacities);
    // The corners lie about 5.83 from the middle, the root of 25 + 9, so a radius of 7 encloses
    // them.
    rep->SetBoundingElement(QRT3DBoundingSphere({}, 7, 0));
    return rep;
}

} // namespace Boxes
