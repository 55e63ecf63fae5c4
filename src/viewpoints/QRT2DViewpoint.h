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

/// The view of a 2D scene: a model point shown at an anchor of the window, and a zoom.
class QRT2DViewpoint : public QRTViewpoint
{
    QRTDeclareClass(QRT2DViewpoint, QRTViewpoint)
public:
    /// Where in the window the origin is shown: one of the first row and one of the second, added.
    enum Anchor : std::int32_t { Center = 0, Left = 1, Right = 2, Middle = 0, Top = 4, Bottom = 8 };

    QRT2DViewpoint();
    QRT2DViewpoint(const QRTMathPoint2Df& origin, float zoom);
    QRT2DViewpoint(const QRT2DViewpoint& other); ///< shows nothing
    QRT2DViewpoint& operator=(const QRT2DViewpoint& other);
    ~QRT2DViewpoint() override;

    // Of every viewpoint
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
    void AttachIndicator(QRTIndicator* indicator) override; ///< 2D indicators only

    void ComputeModelFromPixel(float x, float y, float& modelX, float& modelY, const float& width, const float& height,
                               const float& pixelsPerMillimetre, const float& ratio) const;
    void ComputePixelFromModel(float modelX, float modelY, float& x, float& y, const float& width, const float& height,
                               const float& pixelsPerMillimetre, const float& ratio) const;
    /// As finely as the view is placed: kilometres from the origin floats have steps of half a millimetre.
    QRTMathPoint2D GetExactPoint(float x, float y, float width, float height, float pixelsPerMillimetre,
                                 float ratio) const;
    void ReframeOn(const float& xMin, const float& xMax, const float& yMin, const float& yMax, const float& width,
                   const float& height, const float& pixelsPerMillimetre, const float& ratio);

    QRTMathPoint2Df GetOrigin() const;
    void SetOrigin(const QRTMathPoint2Df& origin);
    void Move(const QRTMathVector2D& way); ///< the origin, also in steps that floats don't have there
    QRTViewpointZoomType GetZoomType() const;
    void SetZoomType(QRTViewpointZoomType type);
    Anchor GetAnchor() const;
    void SetAnchor(Anchor anchor);
    int GetTranslationBounds(float& xMin, float& xMax, float& yMin, float& yMax) const; ///< 1: they were set
    void SetTranslationBounds(float xMin, float xMax, float yMin, float yMax);
    int GetDepth() const;
    void SetDepth(int depth);
    /// Clicks find nothing outside of it but filled areas. Pictures show the whole sheet: QRT2DScissorBagRep cuts them.
    void CreateClippedViewport(const QRTMathPoint2Df& lowerLeft, const QRTMathPoint2Df& upperRight);
    void ResetClippedViewport();
    /// In pixels, as the last CreateViewport saw it. 0: there is none.
    int GetClippedViewport(QRTMathPoint2Df& lowerLeft, QRTMathPoint2Df& upperRight) const;
    const QRT3x3Matrix& GetMatrix() const;                                ///< view to model
    const QRT3x3Matrix& GetInverseMatrix() const;
    bool ShowsSameAs(const QRT2DViewpoint& other) const;    ///< of the same sheet
    QRT2DViewpoint& operator*=(const QRT3x3Matrix& matrix); ///< without a notification
    /// Into the frame of what hangs below the matrix, without a notification. What is kilometres from the origin is small
    /// there, and seen as exactly.
    void MoveBelow(const QRT3x3Matrix& matrix);

    // What it shows
    QRT2DBagRep& GetBag() const;
    QRT2DBagRep& GetBagFurtive() const;
    void AddRep(QRT2DRep* rep);
    void RemoveRep(QRT2DRep* rep);
    void RemoveReps(QRT2DRep* rep); ///< one of a series that EndRemoveReps ends
    void EndRemoveReps();
    void AddFurtiveRep(QRT2DRep* rep);
    void RemoveFurtiveRep(QRT2DRep* rep);
    void RemoveFurtiveReps(QRT2DRep* rep);
    void EndRemoveFurtiveReps();
    /// Until it is removed again: whoever takes a rep out of the sheet ends its highlight too.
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
