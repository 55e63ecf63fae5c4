#pragma once

#include "mathematics/QRTMathTypes.h"
#include "system/QRTRef.h"
#include "system/QRTResult.h"

#include <atomic>
#include <vector>

class QRTVisClippingSectionsFilter;
class QRTVisPolyhedronVertex;
class QRTVisTetrahedron;
class l_QRTVisClippingGeom;

/// Where a sections filter cuts: pieces of planes, its sections, numbered from 0. What lies on their removed side goes, up
/// to the next section.
///
/// Hosts change it between draw jobs; its filters then cut anew with the next frame.
class QRTVisClippingGeom
{
public:
    QRTVisClippingGeom(const QRTVisClippingGeom&) = delete;
    QRTVisClippingGeom& operator=(const QRTVisClippingGeom&) = delete;
    unsigned AddRef();
    unsigned Release();

    virtual HRESULT GetSectionCount(int& count) const;
    virtual HRESULT GetSectionPlane(int section, QRTMathPlane& plane, QRTMathVector& towardsRemoved) const;

    /// 1: the cell may cross the section. `d0` to `d3` become the distances of its vertices from the plane, above 0 on the
    /// removed side.
    virtual int IsTetrahedronIntersectingSection(int section, const QRTVisTetrahedron* tetrahedron, double& d0,
                                                 double& d1, double& d2, double& d3) const;
    /// 0: all points lie beyond the same end of the section. A null entry counts as a point there.
    virtual int AreIntersectionPointsInsideSection(int section, const QRTVisPolyhedronVertex* const points[4]) const;
    /// 1: the triangle lies on the section. `geometry` is the number that this object has in its filter. The points know on which
    /// sections they lie.
    virtual int IsTriangleInsideSection(int geometry, int section, const QRTVisPolyhedronVertex* a,
                                        const QRTVisPolyhedronVertex* b, const QRTVisPolyhedronVertex* c) const;
    virtual unsigned GetBiggestCoordinate() const;

    /// A copy that nobody will change. It has the same letter. The caller releases it.
    virtual QRTVisClippingGeom* Freeze() const = 0;

    l_QRTVisClippingGeom* GetLetter() const { return _letter.Get(); }

protected:
    QRTVisClippingGeom() = default;
    virtual ~QRTVisClippingGeom();

    void SetLetter(l_QRTVisClippingGeom* letter); ///< shares it, and tells the filters

private:
    friend class QRTVisClippingSectionsFilter; // adds itself to `_filters`, and removes itself

    QRTRef<l_QRTVisClippingGeom> _letter;
    std::vector<QRTVisClippingSectionsFilter*> _filters;
    std::atomic<unsigned> _references = 1;
};
