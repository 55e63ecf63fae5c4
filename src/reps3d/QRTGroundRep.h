#pragma once

#include "foundation/OwnPrimitive.h"
#include "mathematics/QRTMathDirection.h"
#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTMathVector.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DPlanarFaceGP.h"
#include "reps3d/QRT3DRep.h"

/// A square ground with a grid, which is seen from above, or from both sides. It can be moved up and down.
class QRTGroundRep : public QRT3DRep
{
    QRTDeclareClass(QRTGroundRep, QRT3DRep)
    friend class QRTDmuAccess;

public:
    /// `size` is half the length of a side. With `atOrigin` 0 the ground lies by `size` below the origin. The scheme, from 0 to 6,
    /// chooses the colours of the grid. A mark shows where the origin of the scene lies.
    QRTGroundRep(const QRTMathPointf& origin, const QRTMathDirectionf& vertical, float size, int face, int atOrigin,
                 int scheme, int originMark, int always);
    QRTGroundRep(const QRTGroundRep& other); ///< the copy has the usual colours
    QRTGroundRep& operator=(const QRTGroundRep&) = delete;
    static QRTGroundRep* CreateRep(const QRTMathPointf& origin, const QRTMathDirectionf& vertical, float size, int face,
                                   int atOrigin, int scheme, int originMark, int always);
    static QRTGroundRep* CreateRep(const QRTGroundRep& other) { return new QRTGroundRep(other); }

    void SetOrigin(const QRTMathPointf& origin);
    void SetVertical(const QRTMathDirectionf& vertical); ///< moves the ground back to its first place
    void Translate(float offset);                        ///< moves it up by so much from its first place
    const QRTMathPointf& GetNewOrigin() const { return _currentOrigin; }
    const QRTMathDirectionf& GetVertical() const { return _vertical; }

    void DrawShading(QRTRender& render, int inside) override;

private:
    using Lines = QRTInternal::OwnPrimitive<QRT3DLineGP>;

    QRT3DLineGP* MakeGrid(const QRTMathVectorf& across, const QRTMathVectorf& along) const;
    QRT3DLineGP* MakeOriginMark(const QRTMathVectorf& u, const QRTMathVectorf& w) const;
    void DrawLines(QRTRender& render, const QRTGraphicAttributeSet& look, const Lines& lines);

    bool _hasFace, _hasOriginMark, _isSeenFromBelow;
    float _size;
    QRTGraphicAttributeSet _lookFromAbove, _lookFromBelow, _look, _firstGridLook, _secondGridLook, _originMarkLook;
    QRTMathPointf _givenOrigin, _planeOrigin, _currentOrigin;
    QRTMathDirectionf _vertical;
    QRTInternal::OwnPrimitive<QRT3DPlanarFaceGP> _face;
    Lines _firstGrid, _secondGrid, _originMark;
};
