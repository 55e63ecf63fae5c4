#pragma once

#include "foundation/QRTDynamicGP.h"
#include "primitives3d/ArrowShape.h"

/// An arrow that keeps its size on the screen: its lengths are millimetres there. Else as QRT3DArrowGP.
class QRT3DFixedArrowGP : public QRTDynamicGP
{
    QRTDeclareClass(QRT3DFixedArrowGP, QRTDynamicGP)
    friend class QRTDmuAccess;

public:
    using QRTDynamicGP::IsAKindOf;

    QRT3DFixedArrowGP() = default;
    /// The head takes a fifth of the length. The reference isn't needed: the head faces the viewer.
    QRT3DFixedArrowGP(const QRTMathPointf& origin, const QRTMathDirectionf& direction,
                      const QRTMathDirectionf& reference, int length);
    QRT3DFixedArrowGP(const QRTMathPointf& origin, const QRTMathDirectionf& direction, int length, int headLength,
                      int offset);

    void Stream(QRTStreamer& streamer, int withTag) override; ///< without the offset
    void UnStream(QRTStreamer& streamer) override;
    void ImmediateDraw(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport* viewport) override;
    virtual void Get(QRTMathPointf& origin, QRTMathDirectionf& direction, QRTMathDirectionf& side);
    virtual void ModifyDirection(QRTMathDirectionf direction) { _arrow.direction = direction; }

    void Get(QRTMathPointf& origin, QRTMathDirectionf& direction, QRTMathDirectionf& side, int& length, int& headLength,
             int& offset, char*& text) const; ///< a copy for `free`; without a text the pointer is left alone
    void SetLengthInMM(int length) { _arrow.length = length; }
    void AssociateText(char* text); ///< copied; null: none. It lies across heads that point left or up

private:
    QRTInternal::ArrowShape _arrow;
};
