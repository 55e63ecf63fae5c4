#pragma once

#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "system/QRTRef.h"

#include <span>
#include <vector>

namespace QRTInternal {

/// Many hosts give the mean of the facets that meet as normal, which would make flat parts round. They get normals of their own:
/// long ones that run into a bend of short facets, and two that meet at a fold. There both stood on the same vertices, so the
/// triangles of the second one get others. Round parts stay as they are: they bend on beyond their neighbours.
///
/// Takes the triangles of faces that aren't plane, as lists of vertices, and answers the vertices that they then have.
QRTRef<QRTVizVertexBuffer> KeepPartsFlat(QRTVizVertexBuffer* vertices, std::span<std::vector<unsigned>> faces);

} // namespace QRTInternal
