#pragma once

#include "reps2d/QRT2DBagRep.h"

/// A group in a drawing that is cut to a polygon while its fence is active, as a view on a sheet is cut to its frame.
///
/// Its matrix moves the content, but not the polygon. To move both, put the group into a QRT2DBagRep with a matrix.
///
/// Its bounds are those of the whole content, so Reframe shows more than one sees. Call SetBoundingElement with the bounds of the
/// polygon, and again after each change of the content. Scene files keep these bounds.
///
/// The border can be shown, but clicks don't find it. Add a QRT2DLineRep beside the group where they should.
class QRT2DScissorBagRep : public QRT2DBagRep
{
    QRTDeclareClass(QRT2DScissorBagRep, QRT2DBagRep)
    friend class QRTDmuAccess;

public:
    QRT2DScissorBagRep(int count, const float* points, int borderVisible); ///< its fence isn't active yet
    QRT2DScissorBagRep(const QRT2DScissorBagRep& other);                   ///< copies the polygon, but no children
    QRT2DScissorBagRep& operator=(const QRT2DScissorBagRep&) = delete;
    ~QRT2DScissorBagRep() override; ///< a frame may still read the polygon

    int IsAScissorRep() const override { return _isActive; }
    float* GetScissorPolygon() override { return _polygon; } ///< null: there is no polygon
    void DrawPath(QRTRender& render, int inside, QRTRepPath& path) override;
    /// The bounds that were set, or after a change those of the content.
    QRT2DBoundingBox GetShowBoundingElement() override;

    virtual void SetBorderVisible(int visible);
    /// With less than one point there is no polygon.
    virtual void SetPolygon(int count, const float* points, int borderVisible);
    virtual void ActivateScissor(int on);

private:
    void MakePolygon(int count, const float* points, int borderVisible);
    static void DropPolygon(float* polygon);

    float* _polygon = nullptr; // number of points, below 0 when the border is hidden, then x and y of each; from malloc
    std::int32_t _isActive = 0;
};
