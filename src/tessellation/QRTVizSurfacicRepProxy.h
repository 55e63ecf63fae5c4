#pragma once

#include "reps3d/DrawnBody.h"
#include "reps3d/QRTVizVertexBufferRep.h"
#include "system/QRTRef.h"
#include "tessellation/BodyLoader.h"

#include <atomic>
#include <cstdint>
#include <vector>

class QRT3DGeomRep;
class QRTGraphicPrimitive;
class QRTSurfacicRep;

/// The light form of a tessellated body: its packed primitives alone. The scene file that it came from has the rest.
///
/// A scene that is read lightly shows a few triangles of each large body at first. While the view asks for more, the file's
/// loader hands over the finer geometry; nobody who holds the light form, or packed it with others, notices. What it showed
/// before stands for it where it is small.
class QRTVizSurfacicRepProxy : public QRTVizVertexBufferRep
{
    QRTDeclareClass(QRTVizSurfacicRepProxy, QRTVizVertexBufferRep)
    friend class QRTDmuAccess;

public:
    QRTVizSurfacicRepProxy() = default;
    ~QRTVizSurfacicRepProxy() override;
    static QRTVizSurfacicRepProxy* CreateRep() { return new QRTVizSurfacicRepProxy; }
    static QRTVizSurfacicRepProxy* CreateFrom(QRTSurfacicRep& body); ///< shows all of it, and keeps it

    /// Semantic level of renders that measure: no coarse form will do for what they meet.
    static constexpr QRTVizSemanticLevel Measuring = -2;

    /// Takes over what a body shows, once. Without `duplicate` the primitives stay the body's, which then lives longer.
    void BuildFrom(QRT3DGeomRep* source, int duplicate);

    /// The body that takes its place. One that can't be read leaves the light form, which is the answer then; null: it is of no
    /// scene file, and there is none above.
    QRTRep* SwitchToFull();

    // While it is coarse, picks meet a face that the body doesn't have
    void SetLoader(QRTInternal::BodyLoader* loader); ///< counted; null: there is nothing finer but the body itself
    QRTInternal::BodyLoader* GetLoader() const { return _loader.Get(); } ///< who has its file open; null: nobody
    bool IsCoarse() const { return _isCoarse; }
    void SetKinds(std::vector<QRTInternal::DrawnBody::Kind> kinds)
    {
        _kinds = std::move(kinds);
    }                                                           ///< of its finer pieces
    std::vector<QRTInternal::DrawnBody::Kind> GetKinds() const; ///< of what it shows now
    /// Takes over the geometry of a finer light form, between two frames. If that was made from a body, this one gets the body,
    /// too.
    void TakeGeometryOf(QRTVizSurfacicRepProxy& finer);
    void TakeWholeGeometry(); ///< takes over all geometry of the body, which it reads from the file at once
    bool IsDrawn() const { return _drawn.load() != nullptr; } ///< a frame may still show what was made of it

    bool GetLeafContent(QRTLeafContent& content) const override;
    void DrawShading(QRTRender& render, int inside) override;

    // Where the body stands in its scene file; -1: nowhere
    void SetRepPosInStreamer(int position) { _position = position; }
    int GetRepPosInStreamer() const { return _position; }
    bool HasBody() const { return _position != -1; }

private:
    void LeaveLoader();
    QRTVizPrimitive* Take(QRTGraphicPrimitive* primitive, bool duplicate);
    void TakeLevels(const QRT3DGeomRep& source, bool duplicate);
    struct Drawn;
    Drawn GatherDrawn() const;
    const QRTInternal::DrawnBody& GetDrawn(const Drawn& content) const;
    std::vector<float> GetSagsOfDrawn() const;

    std::vector<QRTVizPrimitive*> _madeForUs; // packed forms that the body doesn't keep
    static constexpr std::uint32_t NoNumber = -1;
    std::int32_t _position = -1;
    std::uint32_t _number = NoNumber; // with the loader
    bool _isCoarse = false;
    QRTRef<QRTInternal::BodyLoader> _loader;
    QRTRep* _body = nullptr; // of which the primitives are; ends with the light form
    std::vector<QRTInternal::DrawnBody::Kind> _kinds;
    mutable std::atomic<QRTInternal::DrawnBody*> _drawn = nullptr; // own; made when somebody packs the light form
    std::vector<float> _sags; // of its levels, once it has got finer. Empty: it has none
};
