#pragma once

#include "geometry/QRT2DBoundingBox.h"
#include "geometry/QRT3x3Matrix.h"
#include "viewpoints/QRTViewpoint.h"

#include <memory>

class QRT2DBagRep;
class QRT2DRep;

/// What a zoom of 1 means.
enum QRTViewpointZoomType : std::int32_t {
    QRTZoomPhysical,     ///< a model unit is a millimetre on screen
    QRTZoomByHeight,     ///< a model unit is half the height of the view
    QRTZoomByBothLengths ///< half the width along x, half the height along y
};

/// The view of a 2D scene. Its origin is the point of the scene that lies at the anchor, a place in the window such as the middle.
class QRT2DViewpoint : public QRTViewpoint
{
    QRTDeclareClass(QRT2DViewpoint, QRTViewpoint)
public:
    /// The place in the window where the origin is shown. Add one of Center, Left and Right to one of Middle, Top and Bottom.
    enum Anchor : std::int32_t { Center = 0, Left = 1, Right = 2, Middle = 0, Top = 4, Bottom = 8 };

    QRT2DViewpoint();
    QRT2DViewpoint(const QRTMathPoint2Df& origin, float zoom);
    QRT2DViewpoint(const QRT2DViewpoint& other); ///< copies the view, not the reps that it shows
    QRT2DViewpoint& operator=(const QRT2DViewpoint& other);
    ~QRT2DViewpoint() override;

    // What every viewpoint can do
    void SetZoom(const float& zoom) override;
    void Reframe(float width, float height, float pixelsPerMillimetre, float ratio) override;
    void CreateViewportFrom(float x, float y, float halfWidth, float halfHeight, float width, float height,
                            float pixelsPerMillimetre, float ratio) override;
    void CreateViewport(float width, float height, float pixelsPerMillimetre, float ratio) override;
    QRTViewpoint* Clone(QRTViewpoint** storage) const override;
    QRTViewpoint* Clone() const override;
    QRTViewpoint* FullClone() override;
    QRTPooledDisplayList* GetPooledDisplayList() override;
    QRTDLPool* GetDisplayListPool() override;
    void ComputeModelFromPixel(float x, float y, QRTMathPointf& nearPoint, QRTMathPointf& farPoint, float width,
                               float height, float pixelsPerMillimetre, float ratio) const override;
    void ComputePixelFromModel(const QRTMathPointf& point, QRTMathPoint2Df& pixel, float width, float height,
                               float pixelsPerMillimetre, float ratio) const override;
    float GetScaleFactor(float width, float height, float pixelsPerMillimetre, float ratio) const override;
    int SizeOf() const override;
    void AttachIndicator(QRTIndicator* indicator) override; ///< takes a QRT2DIndicator alone

    void ComputeModelFromPixel(float x, float y, float& modelX, float& modelY, const float& width, const float& height,
                               const float& pixelsPerMillimetre, const float& ratio) const;
    void ComputePixelFromModel(float modelX, float modelY, float& x, float& y, const float& width, const float& height,
                               const float& pixelsPerMillimetre, const float& ratio) const;
    /// The point of the scene below a pixel, in doubles. Kilometres from the origin floats would have steps of half a millimetre.
    QRTMathPoint2D GetExactPoint(float x, float y, float width, float height, float pixelsPerMillimetre,
                                 float ratio) const;
    void ReframeOn(const float& xMin, const float& xMax, const float& yMin, const float& yMax, const float& width,
                   const float& height, const float& pixelsPerMillimetre, const float& ratio);

    QRTMathPoint2Df GetOrigin() const;
    void SetOrigin(const QRTMathPoint2Df& origin);
    void Move(const QRTMathVector2D& way); ///< moves the origin, also by less than floats can tell there
    QRTViewpointZoomType GetZoomType() const;
    void SetZoomType(QRTViewpointZoomType type);
    Anchor GetAnchor() const;
    void SetAnchor(Anchor anchor);
    int GetTranslationBounds(float& xMin, float& xMax, float& yMin, float& yMax) const; ///< 1: bounds were set
    void SetTranslationBounds(float xMin, float xMax, float yMin, float yMax);
    int GetDepth() const;
    void SetDepth(int depth);
    /// Limits clicks to this rectangle: outside of it they find filled areas alone. Pictures still show the whole sheet; a
    /// QRT2DScissorBagRep cuts what they show.
    void CreateClippedViewport(const QRTMathPoint2Df& lowerLeft, const QRTMathPoint2Df& upperRight);
    void ResetClippedViewport();
    /// The rectangle in pixels, as it was at the last CreateViewport. 0: there is none.
    int GetClippedViewport(QRTMathPoint2Df& lowerLeft, QRTMathPoint2Df& upperRight) const;
    const QRT3x3Matrix& GetMatrix() const; ///< leads from the view to the scene
    const QRT3x3Matrix& GetInverseMatrix() const;
    bool ShowsSameAs(const QRT2DViewpoint& other) const;    ///< whether a picture of the same sheet would look the same
    QRT2DViewpoint& operator*=(const QRT3x3Matrix& matrix); ///< nobody is told of the change
    /// Moves the view into the coordinates below this matrix. Reps that lie kilometres from the origin have small numbers there,
    /// and are seen as exactly as others. Nobody is told of the change.
    void MoveBelow(const QRT3x3Matrix& matrix);

    // What it shows
    QRT2DBagRep& GetBag() const;
    QRT2DBagRep& GetBagFurtive() const;
    void AddRep(QRT2DRep* rep);
    void RemoveRep(QRT2DRep* rep);
    void RemoveReps(QRT2DRep* rep); ///< takes out one of many reps. Call EndRemoveReps after the last one
    void EndRemoveReps();
    void AddFurtiveRep(QRT2DRep* rep);
    void RemoveFurtiveRep(QRT2DRep* rep);
    void RemoveFurtiveReps(QRT2DRep* rep);
    void EndRemoveFurtiveReps();
    /// Shows the rep highlighted until RemoveRepFromHighlight. Call that also before you take the rep out of the sheet.
    void AddRepForHighlight(QRT2DRep* rep);
    void RemoveRepFromHighlight(QRT2DRep* rep);
    void EmptyHighlightBag();
    QRT2DBoundingBox GetBoundingBox() const;

private:
    struct Bags;
    struct View // all that a snapshot takes
    {
        QRTMathPoint2D origin;
        QRTMathPoint2Df clippedPixels[2], clippedCorners[2];
        float xMin = NoBound, xMax = -NoBound, yMin = NoBound, yMax = -NoBound;
        float zoomAlongX = 1; // beside the zoom
        std::int32_t depth = 0;
        QRTViewpointZoomType zoomType = QRTZoomPhysical;
        Anchor anchor = Center;
        bool isClipped = false;
        QRT3x3Matrix matrix;
    };
    struct PixelsPerUnit
    {
        float x, y;
    };
    static constexpr float NoBound = -1e10f;

    struct SnapshotTag
    {};
    explicit QRT2DViewpoint(SnapshotTag);

    void ShowBags();
    PixelsPerUnit GetPixelsPerUnit(float width, float height, float pixelsPerMillimetre, float ratio) const;
    QRTMathPoint2Df GetAnchorPixel(float width, float height) const;

    View _view;
    mutable QRT3x3Matrix _inverse;
    bool _hasTranslationBounds = false;
    std::unique_ptr<Bags> _bags; // null in snapshots …
    Bags* _shownBags = nullptr;  // … which lead to those of the viewpoint that they came from
};
