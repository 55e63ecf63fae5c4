#pragma once

#include "foundation/QRTDynamicGP.h"
#include "primitives3d/ArrowShape.h"

/// An arrow whose lengths are those of the model. It starts at a distance from the origin, the offset, and its total length leads
/// from there to the tip. Several threads must not draw it at the same time.
class QRT3DArrowGP : public QRTDynamicGP
{
    QRTDeclareClass(QRT3DArrowGP, QRTDynamicGP)
    friend class QRTDmuAccess;

public:
    using QRTDynamicGP::IsAKindOf;

    QRT3DArrowGP() = default;
    QRT3DArrowGP(const QRTMathPointf& origin, const QRTMathDirectionf& direction, int length, int headLength,
                 int offset);

    /// Copies the text; null removes it. Where the head points left or up, the text covers it.
    void AssociateText(char* text);
    void Get(QRTMathPointf& origin, QRTMathDirectionf& direction, QRTMathDirectionf& side, int& length, int& headLength,
             int& offset, char*& text) const; ///< the text is a copy, which the caller ends by free, or null

    void Stream(QRTStreamer& streamer, int withTag) override; ///< files don't keep the offset
    void UnStream(QRTStreamer& streamer) override;
    void ImmediateDraw(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport* viewport) override;

private:
    QRTInternal::ArrowShape _arrow;
};
