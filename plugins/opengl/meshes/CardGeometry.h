#pragma once

#include "opengl/meshes/Shape.h"

#include <cstdint>
#include <span>
#include <vector>

class QRT3DBoundingGP;
class QRT3DCurvedPipeGP;
class QRT3DEdgeGP;
class QRT3DFaceGP;
class QRT3DLineGP;
class QRTVisGPUStorageManager;
class QRTViz3DEdge;
class QRTViz3DFace;
class QRTVizVertexBuffer;

namespace QRTInternal {

class BodyLine;
class Painter;

/// Turns the library's geometry into shapes. What has a number on the card stays there as long as there is room; all else
/// goes along whenever it is drawn.
class CardGeometry
{
public:
    CardGeometry(Painter& painter, QRTVisGPUStorageManager& manager) : _painter(painter), _manager(manager) {}

    // Of these classes the primitive has the number, a compact form has none
    Shape GetFace(QRTVizVertexBuffer& points, QRTViz3DFace& face, QRT3DFaceGP* owner = nullptr);
    Shape GetEdge(QRTVizVertexBuffer& points, QRTViz3DEdge& edge, QRT3DEdgeGP* owner = nullptr);

    Shape GetLine(QRT3DLineGP& line);
    /// `kind`: pairs of points, an open line, a closed one. Without indices the points follow each other.
    Shape GetLine(const float* places, std::size_t count, int dimension, int kind,
                  std::span<const std::uint32_t> indices = {}, bool areNumbers = true);

    Shape GetBand(BodyLine& line);
    Shape GetPipe(QRT3DCurvedPipeGP& pipe); ///< without texture coordinates
    /// Of a primitive that makes its triangles when they are asked for; `coordinates` of a texture, three for each point.
    Shape Unfold(QRT3DBoundingGP& primitive, const std::vector<float>& coordinates = {});

    static std::uint32_t GetKey(std::uint32_t number, std::uint32_t space) { return 2 * number + space; }
    static std::size_t CountCorners(QRTViz3DFace& face); ///< of its triangles, without a look at them

private:
    enum Space : std::uint32_t { CornerSpace, PointSpace };
    struct Kept
    {
        const CardPage* page = nullptr; // null: there is no room
        std::uint32_t first = 0;        // in steps of the store
        std::byte* toFill = nullptr;    // null: the data is there
        std::uint32_t key = 0;
    };

    template <class Owner>
    Kept Keep(Owner& owner, Space space, std::size_t size);
    Kept Keep(std::uint32_t& number, bool isNumber, Space space, std::size_t size);
    template <class Owner, class Write>
    void SetCorners(Shape& shape, Owner* owner, std::size_t count, Write write);
    Shape GetPoints(QRTVizVertexBuffer& points);
    /// Null: it stays nowhere.
    template <class Owner, class Write>
    Shape PutTogether(Owner* owner, Space space, Shape shape, std::size_t pointCount, std::size_t cornerCount,
                      Write write);

    Painter& _painter;
    QRTVisGPUStorageManager& _manager;
};

} // namespace QRTInternal
