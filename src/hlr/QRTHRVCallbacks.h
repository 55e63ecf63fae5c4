#pragma once

#include <cstdint>

class QRT4x4Matrix;
class QRTGraphicAttributeSet;
class QRTGraphicPrimitive;
class QRTRep;
class QRTVizPrimitive;

// Each answers the number that a primitive gets in the picture; 0xFFFFFFFF leaves it out. The matrix places it in the scene.
// The flag is 1 while curves, pipes and cylinders are drawn. Outlines of a rep come as one QRT3DLineGP without a matrix, which
// is null, as the flag may be: nothing tells those of its copies apart
using QRTHRVCallback4 = unsigned (*)(QRTRep*, QRTGraphicPrimitive*, QRT4x4Matrix*, void* data);
using QRTHRVCallback6 = unsigned (*)(QRTRep*, QRTGraphicPrimitive*, QRT4x4Matrix*, void* data, QRTGraphicAttributeSet*,
                                     int* isCurve);
using QRTHRVCallback7 = unsigned (*)(QRTRep*, QRTGraphicPrimitive*, QRT4x4Matrix*, void* data, QRTGraphicAttributeSet*,
                                     int* isCurve, QRTRep* root);
using QRTHRVPrimitiveCallback4 = unsigned (*)(QRTRep*, QRTVizPrimitive*, QRT4x4Matrix*, void* data);
using QRTHRVPrimitiveCallback6 = unsigned (*)(QRTRep*, QRTVizPrimitive*, QRT4x4Matrix*, void* data,
                                              QRTGraphicAttributeSet*, int* isCurve);
using QRTHRVPrimitiveCallback7 = unsigned (*)(QRTRep*, QRTVizPrimitive*, QRT4x4Matrix*, void* data,
                                              QRTGraphicAttributeSet*, int* isCurve, QRTRep* root);

enum QRTHRVOption : std::uint32_t { QRTHRVLinesInDepth = 1, QRTHRVMarkersInDepth = 2, QRTHRVMarkersInFront = 4 };

/// One of the first three, and what is given of the others.
struct QRTHRVCallbacks
{
    QRTHRVCallback4 four = nullptr;
    QRTHRVCallback6 six = nullptr;
    QRTHRVCallback7 seven = nullptr;
    QRTHRVPrimitiveCallback4 primitiveFour = nullptr;
    QRTHRVPrimitiveCallback6 primitiveSix = nullptr;
    QRTHRVPrimitiveCallback7 primitiveSeven = nullptr;
    void* data = nullptr;

    unsigned Ask(QRTRep* rep, QRTGraphicPrimitive* primitive, QRT4x4Matrix* matrix, QRTGraphicAttributeSet* attribute,
                 int* isCurve, QRTRep* root) const
    {
        return Ask(seven, four, six, rep, primitive, matrix, attribute, isCurve, root);
    }
    unsigned Ask(QRTRep* rep, QRTVizPrimitive* primitive, QRT4x4Matrix* matrix, QRTGraphicAttributeSet* attribute,
                 int* isCurve, QRTRep* root) const ///< 1 without any of them
    {
        return Ask(primitiveSeven, primitiveFour, primitiveSix, rep, primitive, matrix, attribute, isCurve, root);
    }

private:
    template <class Seven, class Four, class Six, class Primitive>
    unsigned Ask(Seven withRoot, Four plain, Six withLook, QRTRep* rep, Primitive* primitive, QRT4x4Matrix* matrix,
                 QRTGraphicAttributeSet* attribute, int* isCurve, QRTRep* root) const
    {
        return withRoot   ? withRoot(rep, primitive, matrix, data, attribute, isCurve, root)
               : plain    ? plain(rep, primitive, matrix, data)
               : withLook ? withLook(rep, primitive, matrix, data, attribute, isCurve)
                          : 1;
    }
};
