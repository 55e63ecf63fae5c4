#pragma once

#include "basics/list.h"
#include "clipping/CuttingLetter.h"
#include "clipping/QRTSectionTree.h"
#include "clipping/sections/QRTVisProfileSectionManager.h"

#include <mutex>

/// What renders and drivers get of a filter that cuts by sections. Everything is worked out when it is first asked for, from any
/// thread, under the letter's lock, and then stays.
class l_QRTVisClippingSectionsFilter : public CuttingLetter
{
public:
    explicit l_QRTVisClippingSectionsFilter(const QRTList<QRTVisClippingGeom>& geometries); ///< freezes them
    explicit l_QRTVisClippingSectionsFilter(QRTSectionTree tree);                           ///< of a scissor
    ~l_QRTVisClippingSectionsFilter() override;

    const QRTSectionTree& GetTree() const;    ///< empty where nothing cuts, or where the partition failed
    bool CutsAll() const { return _cutsAll; } ///< also what is drawn over the scene
    HRESULT GetClippingGeomCount(int& count) const;
    HRESULT GetClippingGeom(int i, QRTVisClippingGeom*& geometry) const;     ///< the frozen one
    HRESULT GetTetraedronList(QRTList<QRTVisTetrahedron>& tetrahedra) const; ///< the letter's own
    /// The surfaces of what is kept; see the manager's operation.
    HRESULT GetClippingVolumeDomains(float*& vertices, float*& normals, int& floats, int*& indices, int*& triangles,
                                     int& zones) const;
    HRESULT ComputeScreenBasedPartitioning(QRT3DViewpoint* viewpoint, QRT3DViewport* viewport,
                                           const QRT4x4Matrix& matrix, float width, float height,
                                           float pixelsPerMillimetre, float ratio, float*& triangles,
                                           int& triangleCount, int*& sectionCounts, int& sectionTotal,
                                           int*& frontAttributes, float*& planes) const;

    void Push(QRTRepRender& render, QRTVisFiltersStack& stack) override;
    void Pop(QRTRepRender& render, QRTVisFiltersStack& stack) override;
    int IsPolygonFiltered(const QRTVizIntList& polygon, QRTVizIntList& replacement, QRTRepRender& render) override;

private:
    const std::vector<ConvexPart>& GetKept() const override;
    QRTSectionTree::Answer Ask(const QRTMathPoint& center, double radius) const override;

    QRTList<QRTVisClippingGeom> _geometries; // one reference each
    const bool _cutsAll = false;
    mutable std::mutex _lock;
    mutable QRTVisProfileSectionManager _manager;
    mutable std::once_flag _isTreeMade;
    mutable QRTSectionTree _tree;
    mutable std::vector<ConvexPart> _kept; // its leaves
};
