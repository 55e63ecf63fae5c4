#pragma once

#include "foundation/OwnPrimitive.h"
#include "reps3d/QRT3DRep.h"
#include "system/QRTRef.h"

#include <array>
#include <memory>

class QRT3DLightSourceRep;
class QRT3DViewpoint;
class QRT3DViewpointEditor;
class QRTVizViewer;

/// What a pilot sees of the flight: an arrow that bends where it turns, the rotation centre, the speed, and, where the
/// environment variable QRTLostInSpace is set, the way back to the scene. It stands in a view of its own before the scene,
/// so it keeps its size and place.
class QRT3DFlyRep : public QRT3DRep
{
public:
    QRT3DFlyRep(QRTVizViewer* viewer, QRT3DViewpointEditor* editor);
    QRT3DFlyRep(const QRT3DFlyRep&) = delete;
    QRT3DFlyRep& operator=(const QRT3DFlyRep&) = delete;
    ~QRT3DFlyRep() override;
    static QRT3DFlyRep* CreateRep(QRTVizViewer* viewer, QRT3DViewpointEditor* editor)
    {
        return new QRT3DFlyRep(viewer, editor);
    }
    void Close(); ///< removes its view; call it before Destroy

    void DrawShading(QRTRender& render, int inside) override;

    void SetVelocity(float velocity) { _velocity = velocity; }
    void SetTurnSpeed(float speed) { _turnSpeed = speed; }
    void SetPullSpeed(float speed) { _pullSpeed = speed; }
    void SetBankSpeed(float speed) { _bankSpeed = speed; }
    void SetModified(int modified) { _isModified = modified; } ///< 1: it is drawn anew with these values
    void SetArrowColor(int red, int green, int blue);
    /// Draws arrowheads round the place where the scene lies. While that is outside of the window, they stand at its border on
    /// the way there.
    void UpdateLostInSpaceDirection(QRT3DViewpoint* scene);

protected:
    virtual void DestroyGP(int from); ///< destroys the figures from this one on

private:
    enum Figure {
        Text,
        BaseContour,
        RaisedContour,
        Joints,
        SmallCircle,
        LargeCircle,
        BaseFace,
        RaisedFace,
        Side,
        OtherSide,
        RearCap,
        FigureCount
    };
    using Primitive = QRTInternal::OwnPrimitive<QRTGraphicPrimitive>;
    struct Ribbon;

    void BuildRep(QRTRender& render);
    QRTMathPointf GetPointOfPixel(const QRT3DViewpoint& view, float x, float y) const;
    Ribbon BendRibbon(const QRTMathPointf& start, float scale) const;

    QRTVizViewer* _viewer;
    std::weak_ptr<const void> _viewerLife;
    QRT3DViewpointEditor* _editor;
    float _pixelsPerMillimetre = 0, _pixelRatio = 0, _width = 0, _height = 0;
    QRTRef<QRT3DViewpoint> _view;
    QRT3DLightSourceRep* _light = nullptr;
    std::array<Primitive, FigureCount> _figures;
    std::array<Primitive, 3> _wayBack;
    QRTGraphicAttributeSet _arrowLook, _contourLook, _textLook;
    int _isModified = 0;
    bool _isBuilt = false;
    float _velocity = 0, _turnSpeed = 0, _pullSpeed = 0, _bankSpeed = 0;
    float _firstVelocity = 0; // the arrow is as long as the speed is high beside it
};
