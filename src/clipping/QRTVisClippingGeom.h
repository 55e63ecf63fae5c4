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

    /// Whether a cell may cross the section; the distances of its vertices are measured towards the removed side.
    virtual int IsTetrahedronIntersectingSection(int section, const QRTVisTetrahedron* tetrahedron, double& d0,
                                                 double& d1, double& d2, double& d3) const;
    /// 0: all lie beyond one end of the section. Null entries count as beyond.
    virtual int AreIntersectionPointsInsideSection(int section, const QRTVisPolyhedronVertex* const points[4]) const;
    /// Whether a triangle of points that know their sections lies on this one, which has that number in its filter.
    virtual int IsTriangleInsideSection(int geometry, int section, const QRTVisPolyhedronVertex* a,
                                        const QRTVisPolyhedronVertex* b, const QRTVisPolyhedronVertex* c) const;
    virtual unsigned GetBiggestCoordinate() const;

    /// One of its own with the same letter, which nobody will change. The caller releases it.
    virtual QRTVisClippingGeom* Freeze() const = 0;

    l_QRTVisClippingGeom* GetLetter() const { return _letter.Get(); }

protected:
    QRTVisClippingGeom() = default;
    virtual ~QRTVisClippingGeom();

    void SetLetter(l_QRTVisClippingGeom* letter); ///< shares it, and tells the filters

private:
    friend class QRTVisClippingSectionsFilter; // enters and leaves itself

    QRTRef<l_QRTVisClippingGeom> _letter;
    std::vector<QRTVisClippingSectionsFilter*> _filters;
    std::atomic<unsigned> _references = 1;
};
