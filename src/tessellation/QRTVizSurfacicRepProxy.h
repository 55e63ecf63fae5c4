#pragma once

#include "reps3d/QRTVizVertexBufferRep.h"

#include <cstdint>
#include <vector>

class QRT3DGeomRep;
class QRTGraphicPrimitive;

/// The light form of a tessellated body: its packed primitives alone. The scene file that it came from has the rest.
class QRTVizSurfacicRepProxy : public QRTVizVertexBufferRep
{
    QRTDeclareClass(QRTVizSurfacicRepProxy, QRTVizVertexBufferRep)
    friend class QRTDmuAccess;

public:
    QRTVizSurfacicRepProxy() = default;
    ~QRTVizSurfacicRepProxy() override;
    static QRTVizSurfacicRepProxy* CreateRep() { return new QRTVizSurfacicRepProxy; }

    /// Takes over what a body shows, once. Without `duplicate` the primitives stay the body's, which then lives longer.
    void BuildFrom(QRT3DGeomRep* source, int duplicate);

    QRTRep* SwitchToFull(); ///< the body that takes its place; null: no scene file above has one

    // Where the body stands in its scene file; -1: nowhere
    void SetRepPosInStreamer(int position) { _position = position; }
    int GetRepPosInStreamer() const { return _position; }

private:
    QRTVizPrimitive* Take(QRTGraphicPrimitive* primitive, bool duplicate);
    void TakeLook(const QRT3DGeomRep& source);
    void TakeLevels(const QRT3DGeomRep& source, bool duplicate);

    std::vector<QRTVizPrimitive*> _madeForUs; // packed forms that the body doesn't keep
    std::int32_t _position = -1;
};
