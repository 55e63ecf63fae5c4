#pragma once

#include "basics/list.h"
#include "clipping/QRTVisFilter.h"

class QRTVisClippingGeom;
class QRTVisTetrahedron;
class l_QRTVisClippingSectionsFilter;

/// Cuts away what geometries remove, below the rep where it is pushed: their sections divide space into zones, and zones on
/// the removed side of a section go. What was cut is closed, each solid in its own colour; where two overlap the slimmer one lies
/// on top. A QRTVisClippingProfile of three points, an L, makes a half section: it takes out a quarter.
///
/// What lies in front of the scene stays, as do texts whose look is of QRTGraphicAttributeSet::PlainType. Those of LineType go with
/// their part.
///
/// Hosts change it, and its geometries, between draw jobs.
class QRTVisClippingSectionsFilter : public QRTVisFilter
{
    QRTDeclareFilter(QRTVisClippingSectionsFilter, ClippingSections)

public:
    static QRTVisClippingSectionsFilter* Create();

    // E_FAIL: null, there already, or not there
    HRESULT AddClippingGeom(QRTVisClippingGeom* geometry); ///< shares it
    HRESULT RemoveClippingGeom(QRTVisClippingGeom* geometry);
    HRESULT RemoveAllClippingGeom();

    HRESULT GetClippingGeom(int i, QRTVisClippingGeom*& geometry) const;
    HRESULT GetClippingGeomCount(int& count) const;
    /// The cells into which space was divided. They last until the next change.
    HRESULT GetTetraedronList(QRTList<QRTVisTetrahedron>& tetrahedra) const;

    void OnGeometryChanged(); ///< told by its geometries: from the next frame on it cuts by their new shape

protected:
    ~QRTVisClippingSectionsFilter() override; ///< lets its geometries go, also while frames keep the letter

private:
    QRTVisClippingSectionsFilter() = default;
    l_QRTVisClippingSectionsFilter& GetSections() const;

    QRTList<QRTVisClippingGeom> _geometries; // one reference each
};
