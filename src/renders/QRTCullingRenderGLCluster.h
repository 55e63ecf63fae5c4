#pragma once

#include "renders/QRTCullingRender.h"

class QRTClusterEngine;

/// Records for a cluster of displays: the engine says what is left out, and hears which groups belong together.
class QRTCullingRenderGLCluster : public QRTCullingRender
{
    QRTDeclareClass(QRTCullingRenderGLCluster, QRTCullingRender)
public:
    using QRTCullingRender::IsDrawable;
    using QRTCullingRender::IsToSmall;

    explicit QRTCullingRenderGLCluster(const QRTSupport& support);

    int DrawRepresentation(QRTRep& rep, int inside, void*& state) override;
    int EndDrawRepresentation(QRTRep& rep, void*& state) override;
    int IsDrawable(const QRTGraphicAttributeSet& attributes, const QRT3DBoundingSphere& sphere, const QRTRep& rep,
                   QRTGraphicMaterial* material) override;
    int IsDrawable(const QRTGraphicAttributeSet& attributes, const float* center, float radius, int element) override;
    int IsSeen(const float* point, const float* normal) override;
    int IsToSmall(const QRT3DBoundingSphere& sphere) override;
    int Get3DLODNumber(const QRT3DBoundingSphere& sphere, int count, const float* sags) override;

private:
    bool CullsFrustum() const;
    bool IsBlock(QRTRep& rep) const;
    bool SendsSphere(QRTRep& rep) const;
    void SendBoundingSphere(const QRT3DBoundingSphere& sphere);
    float GetDistance(const QRTMathPointf& point) const;

    QRTClusterEngine* const _engine; // null: there is none
    const int _childrenOfBlock;
    const float _sag, _size; // the smallest ones that are seen, at a distance of 1
};
