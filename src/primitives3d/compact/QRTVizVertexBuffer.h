#pragma once

/// The points that packed primitives share.
class QRTVizVertexBuffer
{
public:
    virtual ~QRTVizVertexBuffer() = default;
};
