#pragma once

#include "opengl/card/Painter.h"

#include <cstdint>
#include <span>
#include <vector>

class QRT3DBoundingGP;
class QRTVisGPUStorageManager;
class QRTViz3DEdge;
class QRTViz3DFace;
class QRTVizVertexBuffer;

namespace QRTInternal {

/// Turns the library's geometry into shapes. What has a number on the card stays there as long as there is room; all else
/// goes along whenever it is drawn.
class CardGeometry
{
public:
    CardGeometry(Painter& painter, QRTVisGPUStorageManager& manager) : _painter(painter), _manager(manager) {}

    /// A primitive that has a number for its indices gives itself as the owner.
    template <class Owner>
    Shape GetFace(QRTVizVertexBuffer& points, QRTViz3DFace& face, Owner& owner);
    Shape GetFace(QRTVizVertexBuffer& points, QRTViz3DFace& face);
    Shape GetEdge(QRTVizVertexBuffer& points, QRTViz3DEdge& edge);

    /// `kind`: pairs of points, an open line, a closed one. Without indices the points follow each other.
    Shape GetLine(std::span<const float> places, std::span<const std::uint32_t> indices, bool areNumbers, int kind);

    /// Of a primitive that makes its triangles when they are asked for; `coordinates` of a texture, three for each point.
    Shape Unfold(QRT3DBoundingGP& primitive, const std::vector<float>& coordinates = {});

private:
    enum Space : std::uint32_t { IndexSpace, PointSpace };

    /// The buffer behind the owner's number; `write` gets it bound and empty when it has to be filled. 0: there is no room.
    template <class Owner, class Write>
    GLuint Keep(Owner& owner, Space space, std::size_t size, Write write);
    GLuint GetBuffer(std::uint32_t& number, bool isNumber, Space space, std::size_t size, bool& mustFill);

    Shape GetPoints(QRTVizVertexBuffer& points);
    static std::size_t CountCorners(QRTViz3DFace& face);
    static std::vector<std::uint32_t> ReadFace(QRTViz3DFace& face); ///< three numbers of points for each triangle
    void StageIndices(Shape& shape, const std::vector<std::uint32_t>& indices);
    void StageCorners(Shape& shape, const QRTVizVertexBuffer& points, const std::vector<std::uint32_t>& triangles);
    void SetNormal(Shape& shape, const QRTVizVertexBuffer& points, const QRTViz3DFace& face) const;

    Painter& _painter;
    QRTVisGPUStorageManager& _manager;
};

template <class Owner, class Write>
GLuint CardGeometry::Keep(Owner& owner, Space space, std::size_t size, Write write)
{
    std::uint32_t number = owner.GetStorageID();
    bool mustFill = false;
    const GLuint buffer = GetBuffer(number, owner.StorageIDisValid(), space, size, mustFill);
    if (number != owner.GetStorageID())
        owner.SetStorageID(number);
    if (mustFill)
        write();
    return buffer;
}

template <class Owner>
Shape CardGeometry::GetFace(QRTVizVertexBuffer& points, QRTViz3DFace& face, Owner& owner)
{
    Shape shape = GetPoints(points);
    SetNormal(shape, points, face);
    const std::size_t count = CountCorners(face), size = count * sizeof(std::uint32_t);
    if (_painter.WantsCorners(count))
        StageCorners(shape, points, ReadFace(face));
    shape.count = static_cast<std::uint32_t>(count);
    shape.indices =
        Keep(owner, IndexSpace, size, [&] { glBufferSubData(GL_ARRAY_BUFFER, 0, size, ReadFace(face).data()); });
    if (shape.indices)
        shape.firstIndex = 0;
    else
        StageIndices(shape, ReadFace(face));
    return shape;
}

} // namespace QRTInternal
