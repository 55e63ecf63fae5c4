/*
 * Rewrites attributes on their way to the base so that parts are recorded in one mask colour.
 * Attributes set directly and those inherited by groups are copied and changed, and the caller's
 * set stays as it was.
 */
#include "renders/QRTPrivateCullingRender.h"

#include "looks/ColorEntries.h"

constexpr unsigned MaskColor = QRTColorEntry::Green;

void QRTPrivateCullingRender::SetCurrentAttribute(const QRTGraphicAttributeSet& attributes)
{
    QRTGraphicAttributeSet masked = attributes;
    masked.SetHighlightMode(0);
    masked.SetColor(MaskColor);
    QRTCullingRender::SetCurrentAttribute(masked);
}

/// What highlights whole groups gives them the colour of the mask.
void QRTPrivateCullingRender::InheritAttributes(const QRTGraphicAttributeSet* attributes, int mode)
{
    constexpr int Highlight = 0x1, Color = 0x4, ASMColor = 0x400, Alpha = 0x1000; // twice that ends it
    constexpr int Ends = 2;
    if (!attributes)
        return;
    QRTGraphicAttributeSet masked = *attributes;
    mode &= ~(ASMColor | ASMColor * Ends);
    for (const int step : {1, Ends})
        if (mode & Highlight * step) {
            // A step of 1 turns 0x1 into 0x1004, a step of 2 turns 0x2 into 0x2008, so the colour
            // and alpha that a highlight began are ended with it.
            mode = (mode & ~(Highlight * step)) | (Color | Alpha) * step;
            masked.SetHighlightMode(0);
            masked.SetTransparentMode(0);
            masked.SetColor(MaskColor);
        }
    QRTCullingRender::InheritAttributes(&masked, mode);
}

void QRTPrivateCullingRender::InheritElementType(int type, int on)
{
    // Replaced whatever the value of on, so that beginning and end name the same type.
    QRTCullingRender::InheritElementType(type == QRTTransparent ? int{QRTSurfaces} : type, on);
}
