#pragma once

#include "mathematics/QRTMathVector.h"
#include "reps3d/QRT3DBagRep.h"

class QRT3DCustomRep;
class QRT3DViewpoint;
class QRTVizViewer;

/// A plane with a grid that always faces the camera. It stands where the model appears at the wanted scale. In a parallel view that
/// is at the target. Its sizes are millimetres of the screen.
class QRT3DScalePlaneRep : public QRT3DBagRep
{
    QRTDeclareClass(QRT3DScalePlaneRep, QRT3DBagRep)
    friend class QRTDmuAccess;

public:
    /// Values that aren't above 0 are replaced by the usual ones: scale 1, a size of 200 by 100, and a line every 10.
    QRT3DScalePlaneRep(float scale, float planeSizeX, float planeSizeY, float linesSpaceX, float linesSpaceY);
    static QRT3DScalePlaneRep* CreateRep(float scale, float planeSizeX, float planeSizeY, float linesSpaceX,
                                         float linesSpaceY);

    void GetScaleFactor(float& scale) const { scale = 1 / _inverseScale; }
    void GetPlaneSize(float& x, float& y) const;
    void GetLinesSpace(float& x, float& y) const;

    /// Zooms a parallel view so that the model appears at the scale. Null does nothing.
    void ComputeScaleInCylindric(QRTVizViewer* viewer) const;

    void DrawShading(QRTRender& render, int inside) override;

private:
    struct Axis
    {
        float size, spacing;
    };

    QRT3DScalePlaneRep() = default; ///< has no grid yet

    QRT4x4Matrix GetPlace(const QRT3DViewpoint& camera, const QRTRender& render) const;
    static void MakeLines(QRT3DCustomRep& grid, const Axis& axis, const QRTMathVectorf& half,
                          const QRTMathVectorf& across);
    static void MakeLabels(QRT3DCustomRep& grid, const Axis& axis, const QRTMathVectorf& half,
                           const QRTMathVectorf& across);

    float _inverseScale = 1;
    Axis _x{}, _y{}; // the face is its first child, the grid its second one
};
