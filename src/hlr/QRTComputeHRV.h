#pragma once

#include "hlr/QRTHRVCallbacks.h"

#include <memory>

class QRT3DViewpoint;
class QRTGraphicPrimitive;
class QRTRefinementEngine;
class QRTSupport;

namespace QRTInternal {
class VisibilityPicture;
}

/// Finds out by drawing what a view shows, in a picture of its own that is as large as the support: the callbacks give each
/// primitive a number, which is its colour there. As long as it lives no primitive ends.
class QRTComputeHRV
{
public:
    QRTComputeHRV(QRT3DViewpoint* viewpoint, QRTSupport* support, void* data, QRTGraphicAttributeSet* attribute);
    QRTComputeHRV(const QRTComputeHRV&) = delete;
    QRTComputeHRV& operator=(const QRTComputeHRV&) = delete;
    virtual ~QRTComputeHRV();

    // Without `grab` the callbacks are called, and nothing is drawn
    void Compute(int grab, int outlines, QRTHRVCallback4 callback);
    void Compute(int grab, int outlines, QRTHRVCallback4 callback, QRTHRVPrimitiveCallback4 ofPrimitives);
    void Compute(int grab, int outlines, QRTHRVCallback7 callback);
    void Compute(int grab, int outlines, QRTHRVCallback7 callback, unsigned options);
    void Compute(int grab, int outlines, QRTHRVCallback7 callback, QRTHRVPrimitiveCallback7 ofPrimitives);
    void Compute(int grab, int outlines, QRTHRVCallback7 callback, QRTHRVPrimitiveCallback7 ofPrimitives,
                 unsigned options, unsigned edgesOnly);
    void Compute(int grab, int outlines, QRTHRVCallback6 callback);
    void Compute(int grab, int outlines, QRTHRVCallback6 callback, QRTHRVPrimitiveCallback6 ofPrimitives);

    /// The object's own, until it computes again: depths and pixels, and the entries of a stream, in which a colour word
    /// stands before its primitives. Rows begin at the bottom; four bytes a pixel hold a number, the highest one first, and 0
    /// where nothing is seen.
    void GetResult(float** depths, unsigned char** pixels, void*** operands, int** opcodes, int* count) const;
    void GetResult(float** depths, unsigned char** pixels, QRTGraphicPrimitive*** operands, int** opcodes,
                   int* count) const
    {
        GetResult(depths, pixels, reinterpret_cast<void***>(operands), opcodes, count);
    }
    void GetResultForOther3D(void*** operands, int** opcodes, int* count) const; ///< of what lies in front
    void GetResultForOther3D(QRTGraphicPrimitive*** operands, int** opcodes, int* count) const
    {
        GetResultForOther3D(reinterpret_cast<void***>(operands), opcodes, count);
    }

    /// For the computations that also ask for compact primitives.
    void SetRefinementEngine(QRTRefinementEngine* engine) { _engine = engine; }
    void SetTransparencyMode(int mode) { _transparencyMode = mode; }     ///< 1: glass is drawn last
    void EnableTifImagesForDebug(int isOn) { _writesFiles = isOn != 0; } ///< each grab leaves two in a folder
    void ClearGraphicWindow();

    static void GetWidthAndHeight(float& width, float& height); ///< of the last support
    static void GetMMInSupportUnitAndRatioWH(float& pixelsPerMillimetre, float& ratio);
    static void GetColorSize(unsigned* red, unsigned* green, unsigned* blue, unsigned* alpha); ///< in bits

private:
    void Compute(int grab, int outlines, QRTHRVCallbacks callbacks, bool isRefined, unsigned options = 0,
                 unsigned edgesOnly = 0);

    QRTSupport* _support = nullptr; // its own
    QRT3DViewpoint* const _viewpoint;
    void* const _data;
    const QRTGraphicAttributeSet* const _attribute;
    QRTRefinementEngine* _engine = nullptr;
    int _transparencyMode = 1;
    bool _writesFiles = false;
    bool _isRegistered = false; // with the change manager
    std::unique_ptr<QRTInternal::VisibilityPicture> _picture;
};
