#pragma once

#include "foundation/OwnPrimitive.h"
#include "geometry/QRT4x4Matrix.h"
#include "primitives3d/QRT3DFixedArrowGP.h"
#include "reps3d/QRT3DRep.h"
#include "system/QRTRef.h"

class QRT3DAnnotationTextGP;

/// The three axes of a place, as arrows with a text each. They always have the same size on the screen. Lengths are millimetres of
/// the screen; a length that isn't above 0 is replaced by 10.
class QRT3DAxisRep : public QRT3DRep
{
    QRTDeclareClass(QRT3DAxisRep, QRT3DRep)
    friend class QRTDmuAccess;

public:
    QRT3DAxisRep() = default; ///< has no arrows yet
    explicit QRT3DAxisRep(QRTModelIdentificator& identificator, void* controller = nullptr)
        : QRT3DRep(identificator, controller)
    {}
    QRT3DAxisRep(QRT4x4Matrix& frame, int length, int headLength); ///< the texts are "x", "y" and "z"
    QRT3DAxisRep(QRT4x4Matrix& frame, int lengthX, char* textX, int lengthY, char* textY, int lengthZ, char* textZ);
    static QRT3DAxisRep* CreateRep() { return new QRT3DAxisRep; }
    static QRT3DAxisRep* CreateRep(QRT4x4Matrix& frame, int length, int headLength);
    static QRT3DAxisRep* CreateRep(QRT4x4Matrix& frame, int lengthX, char* textX, int lengthY, char* textY, int lengthZ,
                                   char* textZ);

    /// The texts are null, since the arrows have them.
    void Get(QRT3DFixedArrowGP* arrows[3], QRT3DAnnotationTextGP* texts[3]) const;
    QRT4x4Matrix* GetMatrix() const { return _frame.Get(); } ///< its own copy of the place

    void DrawShading(QRTRender& render, int inside) override;

protected:
    void DrawArrows(QRTRender& render);

private:
    struct Frame
    {
        explicit Frame(const QRT4x4Matrix& matrix);
        QRTMathPointf origin;
        QRTMathDirectionf axes[3];
    };
    void SetArrow(int i, QRT3DFixedArrowGP* arrow, const char* text);

    QRTInternal::OwnPrimitive<QRT3DFixedArrowGP> _arrows[3];
    QRTRef<QRT4x4Matrix> _frame;
};
