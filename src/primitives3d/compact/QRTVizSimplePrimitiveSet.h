#pragma once

#include "looks/QRTGraphicAttributeSet.h"
#include "primitives3d/compact/QRTVizPrimitiveSet.h"

/// A set whose primitives share one look.
class QRTVizSimplePrimitiveSet : public QRTVizPrimitiveSet
{
    friend class QRTDmuAccess;

public:
    QRTVizSimplePrimitiveSet() = default;
    /// Without an attribute set the look is the usual one of the kind.
    QRTVizSimplePrimitiveSet(unsigned count, QRTVizPrimitive** primitives, const QRTGraphicAttributeSet* attribute,
                             QRTVizGeomType type, unsigned char fromArrayPool);

    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;

    const QRTGraphicAttributeSet* GetGraphicAttributeSet() const override { return &_attribute; }
    const QRTGraphicAttributeSet* GetGraphicAttributeSet(unsigned) const override { return &_attribute; }
    int WithGAS() const override { return 0; }

private:
    void ComputeAttribute();

    QRTGraphicAttributeSet _attribute;
};
