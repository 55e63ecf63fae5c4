#pragma once

/// A packed primitive: geometry without a count of its own.
class QRTVizPrimitive
{
public:
    virtual ~QRTVizPrimitive() = default;
};
