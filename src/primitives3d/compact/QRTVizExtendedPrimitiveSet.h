#pragma once

#include "primitives3d/compact/QRTVizPrimitiveSet.h"

/// A set whose primitives have looks of their own: 8 bytes more for each.
class QRTVizExtendedPrimitiveSet : public QRTVizPrimitiveSet
{
    friend class QRTDmuAccess;

public:
    QRTVizExtendedPrimitiveSet() = default;
    /// `attributes` has a look for each primitive. The set takes over both arrays, which must come from the same place.
    QRTVizExtendedPrimitiveSet(unsigned count, QRTVizPrimitive** primitives, QRTGraphicAttributeSet* attributes,
                               QRTVizGeomType type, unsigned char fromArrayPool);
    QRTVizExtendedPrimitiveSet(const QRTVizExtendedPrimitiveSet& other);
    QRTVizExtendedPrimitiveSet& operator=(const QRTVizExtendedPrimitiveSet& other);
    ~QRTVizExtendedPrimitiveSet() override;

    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;

    const QRTGraphicAttributeSet* GetGraphicAttributeSet() const override { return nullptr; }
    const QRTGraphicAttributeSet* GetGraphicAttributeSet(unsigned i) const override;
    int WithGAS() const override { return 1; }

private:
    void CopyAttributes(const QRTVizExtendedPrimitiveSet& other);

    QRTGraphicAttributeSet* _attributes = nullptr;
};
