#pragma once

#include "reps2d/QRT2DBagRep.h"

/// A bag of a drawing whose content is cut to a polygon while the fence is active. Its own matrix moves the content alone: a
/// bag round it moves both. Its bounds are those of the whole content, for which Reframe makes room: give it those of the polygon
/// by SetBoundingElement, and again after the content has changed. Scene files keep them. Its border can be seen, but not picked:
/// a QRT2DLineRep beside it can.
class QRT2DScissorBagRep : public QRT2DBagRep
{
    QRTDeclareClass(QRT2DScissorBagRep, QRT2DBagRep)
    friend class QRTDmuAccess;

public:
    QRT2DScissorBagRep(int count, const float* points, int borderVisible); ///< not active
    QRT2DScissorBagRep(const QRT2DScissorBagRep& other);                   ///< the fence alone, no children
    QRT2DScissorBagRep& operator=(const QRT2DScissorBagRep&) = delete;
    ~QRT2DScissorBagRep() override; ///< a frame may still read the polygon

    int IsAScissorRep() const override { return _isActive; }
    float* GetScissorPolygon() override { return _polygon; } ///< null: none
    void DrawPath(QRTRender& render, int inside, QRTRepPath& path) override;
    QRT2DBoundingBox GetShowBoundingElement() override; ///< those that were given stay

    virtual void SetBorderVisible(int visible);
    virtual void SetPolygon(int count, const float* points, int borderVisible); ///< none below one point
    virtual void ActivateScissor(int on);

private:
    void MakePolygon(int count, const float* points, int borderVisible);
    static void DropPolygon(float* polygon);

    float* _polygon = nullptr; // number of points, below 0 when the border is hidden, then x and y of each; from malloc
    std::int32_t _isActive = 0;
};
