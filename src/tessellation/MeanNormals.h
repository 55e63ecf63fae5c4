#pragma once

#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "system/QRTRef.h"

class QRTSurfacicRep;

namespace QRTInternal {

/// The vertices of a body that isn't in edit mode. Many hosts give the mean of the facets that meet as normal: where a long flat
/// part runs into a bend of short facets it would make the flat one round. There the normals become those of the flat part.
QRTRef<QRTVizVertexBuffer> GetVerticesWithFlatParts(const QRTSurfacicRep& body);

} // namespace QRTInternal
