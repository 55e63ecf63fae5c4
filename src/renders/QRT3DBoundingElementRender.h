#pragma once

#include "geometry/QRT3DBoundingSphere.h"
#include "renders/QRTCullingRender.h"

/// Measures what views show of their scenes: a sphere around the innermost groups of which something can be seen. A leaf
/// that hangs in no group adds nothing.
class QRT3DBoundingElementRender : public QRTCullingRender
{
public:
    using QRTCullingRender::BeginDraw;
    using QRTCullingRender::IsDrawable;

    explicit QRT3DBoundingElementRender(const QRTSupport& support) : QRTCullingRender(support) {}
    QRT3DBoundingElementRender(const QRT3DBoundingElementRender& other) : QRTCullingRender(other) {}

    /// The sphere round all that is shown by the views that were drawn so far.
    const QRT3DBoundingSphere& GetBoundingElement() const { return _sphere; }

    void BeginDraw(QRTViewpoint& viewpoint, unsigned channel) override;
    int DrawRepresentation(QRTRep& rep, int inside, void*& state) override;
    int EndDrawRepresentation(QRTRep& rep, void*& state) override;

    // What passes a test, or is drawn without one, is seen
    void AddInstance(QRTRep* rep) override;
    void DrawDynamicGP(QRTDynamicGP& primitive) override; ///< records nothing
    int IsDrawable(float x, float y, float z) override;
    int CheckTriangleVersusBox(const float* nine, const QRT4x4Matrix* matrix, float tolerance) override;
    int CheckTriangleStripVersusBox(const float* vertices, int length, const void* indices, int indexType,
                                    const QRT4x4Matrix* matrix, float tolerance) override;
    int CheckTriangleFanVersusBox(const float* vertices, int length, const void* indices, int indexType,
                                  const QRT4x4Matrix* matrix, float tolerance) override;
    int CheckPolylineVersusBox(const float* points, int count, int closed, const void* indices, int indexType, int step,
                               const QRT4x4Matrix* matrix, float tolerance) override;

private:
    int Note(int answer);
    int CountEntries() const;

    QRT3DBoundingSphere _sphere;
    bool _isSeen = false;             // something of the group that is visited
    std::vector<bool> _isOutsideSeen; // the same of the groups around it
    int _entryCount = 0;              // of the display list, after the last leaf
};
