#pragma once

#include "foundation/QRTDynamicGP.h"
#include "primitives3d/ArrowShape.h"

/// An arrow whose lengths are those of the model. The total length runs from its start, which lies an offset away from
/// the origin, to its tip. Each picture notes in it how the head lay, so one thread draws it at a time.
class QRT3DArrowGP : public QRTDynamicGP
{
    QRTDeclareClass(QRT3DArrowGP, QRTDynamicGP)
    friend class QRTDmuAccess;

public:
    using QRTDynamicGP::IsAKindOf;

    QRT3DArrowGP() = default;
    QRT3DArrowGP(const QRTMathPointf& origin, const QRTMathDirectionf& direction, int length, int headLength,
                 int offset);

    void AssociateText(char* text); ///< copied; null: none. It lies across heads that point left or up
    void Get(QRTMathPointf& origin, QRTMathDirectionf& direction, QRTMathDirectionf& side, int& length, int& headLength,
             int& offset, char*& text) const; ///< the text is a copy for `free`, or null

    void Stream(QRTStreamer& streamer, int withTag) override; ///< without the offset
    void UnStream(QRTStreamer& streamer) override;
    void ImmediateDraw(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport* viewport) override;

private:
    QRTInternal::ArrowShape _arrow;
};
