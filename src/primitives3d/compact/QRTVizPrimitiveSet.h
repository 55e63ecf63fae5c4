#pragma once

/// Packed primitives of one kind, for a rep that draws from a vertex buffer.
class QRTVizPrimitiveSet
{
public:
    virtual ~QRTVizPrimitiveSet() = default;
};
