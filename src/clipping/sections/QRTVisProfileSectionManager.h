#pragma once

#include "basics/list.h"
#include "mathematics/QRTMathTypes.h"
#include "system/QRTCollection.h"
#include "system/QRTResult.h"

#include <memory>

class QRT3DViewpoint;
class QRT3DViewport;
class QRT4x4Matrix;
class QRTVisClippingGeom;
class QRTVisTetrahedron;
struct QRTSectionTree;

/// Tells which parts of space stay when geometries such as profiles cut it. Each result is computed when it is first asked for, then
/// kept; copies of a manager share the results. Only one thread at a time may use them.
class QRTVisProfileSectionManager
{
public:
    QRTVisProfileSectionManager();
    QRTVisProfileSectionManager(const QRTVisProfileSectionManager&);
    QRTVisProfileSectionManager& operator=(const QRTVisProfileSectionManager&) = delete;
    ~QRTVisProfileSectionManager();

    HRESULT SetClippingGeomList(const QRTList<QRTVisClippingGeom>& geometries); ///< forgets all results
    HRESULT GetTree(QRTSectionTree& tree);

    /// The cells fill a box round the geometries without gaps. They are valid until SetClippingGeomList is called again.
    HRESULT GetTetrahedronList(QRTList<QRTVisTetrahedron>& tetrahedra);
    /// A value for each zone, 1 if it is kept. The numbers of zones begin with 1.
    HRESULT GetFullZones(QRTRawCollint& zones);

    /// Gives the surfaces of all kept zones as triangles, and tells how many of them belong to each zone. An index is the place
    /// of a point's first coordinate. Each point stands there once, with the normal of its first triangle, which points into the
    /// kept space. If you draw the surfaces lit, compute the normal of each triangle yourself. Free the arrays by delete[].
    HRESULT ComputeFullZoneSurfaces(float*& vertices, float*& normals, int& floats, int*& indices, int*& triangles,
                                    int& zones);

    /// Divides the screen into triangles, so that one sees the same sections everywhere in a triangle. For each triangle it gives
    /// their planes, the nearest first, and tells whether kept space begins behind the first one. For a triangle without planes
    /// it tells whether one looks into removed space. Free the arrays by delete[].
    HRESULT ComputeScreenBasedPartitioning(QRT3DViewpoint* viewpoint, QRT3DViewport* viewport,
                                           const QRT4x4Matrix& matrix, float width, float height,
                                           float pixelsPerMillimetre, float ratio, float*& triangles,
                                           int& triangleCount, int*& sectionCounts, int& sectionTotal,
                                           int*& frontAttributes, float*& planes);

    // What lies on the border counts as inside.
    static HRESULT ComputeVertexInsideTetrahedra(const QRTMathPoint& point, const QRTMathPoint& a,
                                                 const QRTMathPoint& b, const QRTMathPoint& c, const QRTMathPoint& d,
                                                 int& inside);
    static HRESULT ComputeVertexInsideTetrahedra(const QRTMathPoint& point, const QRTVisTetrahedron* tetrahedron,
                                                 int& inside);
    /// Fails before GetFullZones or GetTetrahedronList.
    HRESULT ComputeVertexInsideZoneNum(const QRTMathPoint& point, int& zone) const;
    HRESULT IsFullTetrahedron(const QRTVisTetrahedron* tetrahedron, int& full) const;

private:
    struct Results;

    bool Divide();
    bool MakeCells();

    std::shared_ptr<Results> _results;
};
