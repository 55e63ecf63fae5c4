#include "reps3d/QRTLeafBoxes.h"

#include "looks/QRTDisplayListEntry.h"
#include "looks/ShadowChanges.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"

#include <utility>

using QRTInternal::BoxOfSpheres;

namespace {

/// By the vertices: hosts may have moved these since the faces were measured.
BoxOfSpheres Measure(const QRTLeafBlock::Content& content)
{
    constexpr unsigned Most = 4096; // else it would take long while some move in each frame
    BoxOfSpheres box;
    const QRTVizVertexBuffer* last = nullptr; // faces may share it
    for (const QRTLeafPiece& piece : content.pieces) {
        if (piece.isEdge) // of a face
            continue;
        const bool isFace = piece.opcode == QRTDrawFace3D && !content.isPartial;
        const auto* const buffer =
            isFace ? static_cast<const QRT3DFaceGP*>(piece.primitive)->GetVertexBuffer() : nullptr;
        const float* const vertices = buffer ? buffer->GetVertices() : nullptr;
        const unsigned count = vertices ? buffer->GetNumberOfVertices() : 0;
        if (count == 0 || count > Most)
            return {};
        if (std::exchange(last, buffer) != buffer)
            for (unsigned i = 0; i < count; ++i) {
                const QRTMathPointf vertex(vertices + 3 * i);
                box.Add(vertex);
            }
    }
    return box;
}

} // namespace

const BoxOfSpheres& QRTLeafBoxes::Get(const QRTLeafBlock& block, std::uint32_t leaf)
{
    const std::uint32_t changes = QRTInternal::vertexChanges;
    if (_number != block.number || _vertexChanges != changes) {
        _number = block.number;
        _vertexChanges = changes;
        _boxes.assign(block.kinds->sharedContents.size(), {});
    }
    std::optional<BoxOfSpheres>& box = _boxes[block.kinds->contents[leaf]];
    if (!box)
        box = Measure(block.GetContent(leaf));
    return *box;
}
