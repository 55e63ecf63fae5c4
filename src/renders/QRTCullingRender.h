#pragma once

#include "foundation/QRTRepRender.h"

class QRT4x4Matrix;
class QRTGraphicMaterial;
class QRTPooledDisplayList;
class QRTRepPath;

/// Walks the scene of a viewpoint and records what can be seen into its display list.
class QRTCullingRender : public QRTRepRender
{
    QRTDeclareClass(QRTCullingRender, QRTRepRender)
public:
    explicit QRTCullingRender(const QRTSupport& support);
    QRTCullingRender(const QRTCullingRender& other);
    QRTCullingRender& operator=(const QRTCullingRender& other);
    ~QRTCullingRender() override;

    virtual int IsMaterialInDLTranspart(const QRTGraphicMaterial* material) const;
    int ComputeOcclusion(const QRT3DBoundingSphere& sphere); ///< 1: hidden behind the occlusion maps
    void DisableDynamicElements();
    void DisableMarkerElements();
    void DisableLineicElements();
    void DisableMain3DHighlight();
    list<QRTRepPath> GetSpritesRepPath() const;
    void SetSpritesRepPath(list<QRTRepPath>& paths);

    /// Bags may answer with what they keep of their leaves. Only for renders that override no visit; off in copies.
    void UseLeafBlocks();

protected:
    // The pieces of DrawRepresentation and EndDrawRepresentation, for renders that put something between them
    int InitDrawRepresentation(QRTRep& rep);
    int ExitDrawRepresentation(QRTRep& rep, int inside, void*& state);
    int InitEndDrawRepresentation(QRTRep& rep, void*& state);
    void ExitEndDrawRepresentation(QRTRep& rep);

    static constexpr int MostMatrices = 50;

    QRTPooledDisplayList* _displayList = nullptr;   // being filled; null: the walk records nothing
    int _elementType = 0, _elementTypeOverride = 0; // the stream that records now
    int _inheritedTransparency = 0, _occluderCopies = 0;
    int _matrixDepth = 0;
    QRT4x4Matrix _matrices[MostMatrices]; // cumulative; the top is the current one
};
