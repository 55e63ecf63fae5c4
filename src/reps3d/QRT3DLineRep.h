/*
 * Keeps a segment between two points as a rep. The constructors that take points and both Modify
 * methods lead to the private BuildLine, which makes a new primitive and a new bounding sphere. A
 * rep that was made without points has no primitive until Modify is called.
 */
#pragma once

#include "foundation/OwnPrimitive.h"
#include "mathematics/QRTMathPoint.h"
#include "primitives3d/QRT3DLineGP.h"
#include "reps3d/QRT3DRep.h"

/// A straight line between two points. One of 1,000,000 units or more counts as endless.
class QRT3DLineRep : public QRT3DRep
{
    QRTDeclareClass(QRT3DLineRep, QRT3DRep)
    friend class QRTDmuAccess;

public:
    QRT3DLineRep() = default;
    explicit QRT3DLineRep(QRTModelIdentificator& identificator, void* controller = nullptr)
        : QRT3DRep(identificator, controller)
    {}
    QRT3DLineRep(const QRTMathPointf& start, const QRTMathPointf& end) { BuildLine(start, end); }
    QRT3DLineRep(const QRTMathPointf& start, const QRTMathPointf& end, QRTModelIdentificator& identificator,
                 void* controller)
        : QRT3DRep(identificator, controller)
    {
        BuildLine(start, end);
    }
    explicit QRT3DLineRep(const float coordinates[6]) { Modify(coordinates); }
    static QRT3DLineRep* CreateRep() { return new QRT3DLineRep; }
    static QRT3DLineRep* CreateRep(const QRTMathPointf& start, const QRTMathPointf& end)
    {
        return new QRT3DLineRep(start, end);
    }
    static QRT3DLineRep* CreateRep(const float coordinates[6]) { return new QRT3DLineRep(coordinates); }

    void Modify(const QRTMathPointf& start, const QRTMathPointf& end) { BuildLine(start, end); }
    // The floats are x, y, z of the start, then of the end, which thus begins at index 3.
    void Modify(const float coordinates[6]) { BuildLine(QRTMathPointf(coordinates), QRTMathPointf(coordinates + 3)); }
    void Get(QRTMathPointf& start, QRTMathPointf& end) const; ///< both are 0 where there is no line
    void Get(float coordinates[6]) const;

    // Null also for element 0 while no line has been built. Modify puts another primitive in its
    // place, so ask again after it.
    QRTGraphicPrimitive* GetGeomElement(int i) override { return i == 0 ? _line.get() : nullptr; }
    void DrawShading(QRTRender& render, int inside) override;

private:
    void BuildLine(const QRTMathPointf& start, const QRTMathPointf& end);

    QRTInternal::OwnPrimitive<QRT3DLineGP> _line;
};
