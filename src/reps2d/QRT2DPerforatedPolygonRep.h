#pragma once

#include "foundation/OwnPrimitive.h"
#include "foundation/QRT2DRep.h"
#include "primitives2d/QRT2DPolygonGP.h"

#include <vector>

class QRT2DPerforatedFillRep;

/// An area of a drawing with holes in it. Filling and outlines are drawn apart, both in the colour of the area. Streams
/// keep the filling alone, and with it the material, which no view shows and GetGraphicMaterial does not tell.
/// Highlights by a path (DrawElement, AddRepForHighlight) show the outlines alone, so what is to light up under the
/// mouse has them: an area by itself shows only its own SetHighlightMode.
class QRT2DPerforatedPolygonRep : public QRT2DRep
{
    QRTDeclareClass(QRT2DPerforatedPolygonRep, QRT2DRep)
    friend class QRTDmuAccess;

public:
    enum Mode : std::int32_t { Outlines, Area }; ///< all others: both

    QRT2DPerforatedPolygonRep() = default;
    QRT2DPerforatedPolygonRep(int contours, const int* sizes, const float* points, int mode);
    QRT2DPerforatedPolygonRep(const QRT2DPerforatedPolygonRep&) = delete;
    QRT2DPerforatedPolygonRep& operator=(const QRT2DPerforatedPolygonRep&) = delete;
    ~QRT2DPerforatedPolygonRep() override;

    void SetGraphicMaterial(QRTGraphicMaterial* material) override;
    void DrawShading(QRTRender& render, int inside) override;
    bool GetLeafContent(QRTLeafContent& content) const override;
    void DrawPath(QRTRender& render, int inside, QRTRepPath& path) override;

    virtual void StreamPerforatedPolygon(QRTStreamer& streamer);
    virtual void UnStreamPerforatedPolygon(QRTStreamer& streamer);

private:
    QRT2DPerforatedFillRep* _fill = nullptr; // null: outlines alone
    std::vector<QRTInternal::OwnPrimitive<QRT2DPolygonGP>> _outlines;
};
