#pragma once

#include "foundation/OwnPrimitive.h"
#include "foundation/QRT2DRep.h"
#include "primitives2d/QRT2DPolygonGP.h"

#include <vector>

class QRT2DPerforatedFillRep;

/// An area of a drawing with holes in it. Its filling and its outlines have the same colour. Scene files keep the filling alone.
///
/// DrawElement and AddRepForHighlight highlight only the outlines. An area without outlines is highlighted by its own
/// SetHighlightMode.
class QRT2DPerforatedPolygonRep : public QRT2DRep
{
    QRTDeclareClass(QRT2DPerforatedPolygonRep, QRT2DRep)
    friend class QRTDmuAccess;

public:
    enum Mode : std::int32_t { Outlines, Area }; ///< any other value stands for both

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
