#pragma once

#include "uvcoding/Record.h"

#include <unordered_map>

class QRTUVGeometry;
class QRTVizPrimitive;
class QRTVizVertexBuffer;

namespace QRTInternal {

/// The numbers of faces and edges, from 1 on.
using NeighbourNumbers = std::unordered_map<const QRTVizPrimitive*, unsigned>;

PrimitiveRecord Describe(QRTVizPrimitive& primitive, QRTVizVertexBuffer* buffer, const NeighbourNumbers& numbers);

/// Without its neighbours. Null: the record is damaged, or names vertices that are not there.
QRTVizPrimitive* Make(const PrimitiveRecord& record, unsigned vertexCount);

} // namespace QRTInternal
