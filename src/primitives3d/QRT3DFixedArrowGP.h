#pragma once

#include "foundation/QRTDynamicGP.h"
#include "primitives3d/ArrowShape.h"

/// An arrow that always has the same size on the screen. Its lengths are millimetres of the screen. Otherwise it is as a
/// QRT3DArrowGP.
class QRT3DFixedArrowGP : public QRTDynamicGP
{
    QRTDeclareClass(QRT3DFixedArrowGP, QRTDynamicGP)
    friend class QRTDmuAccess;

public:
    using QRTDynamicGP::IsAKindOf;

    QRT3DFixedArrowGP() = default;
    /// The head takes a fifth of the length, and always faces the camera. So `reference` isn't used.
    QRT3DFixedArrowGP(const QRTMathPointf& origin, const QRTMathDirectionf& direction,
                      const QRTMathDirectionf& reference, int length);
    QRT3DFixedArrowGP(const QRTMathPointf& origin, const QRTMathDirectionf& direction, int length, int headLength,
                      int offset);

    void Stream(QRTStreamer& streamer, int withTag) override; ///< files don't keep the offset
    void UnStream(QRTStreamer& streamer) override;
    void ImmediateDraw(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport* viewport) override;
    virtual void Get(QRTMathPointf& origin, QRTMathDirectionf& direction, QRTMathDirectionf& side);
    virtual void ModifyDirection(QRTMathDirectionf direction) { _arrow.direction = direction; }

    /// The text is a copy, which the caller ends by free. Where there is none, the pointer stays as it is.
    void Get(QRTMathPointf& origin, QRTMathDirectionf& direction, QRTMathDirectionf& side, int& length, int& headLength,
             int& offset, char*& text) const;
    void SetLengthInMM(int length) { _arrow.length = length; }
    /// Copies the text; null removes it. Where the head points left or up, the text covers it.
    void AssociateText(char* text);

private:
    QRTInternal::ArrowShape _arrow;
};
