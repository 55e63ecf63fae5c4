#pragma once

#include "basics/list.h"
#include "clipping/QRTVisFilter.h"

class QRTVisClippingGeom;
class QRTVisTetrahedron;
class l_QRTVisClippingSectionsFilter;

/// A section along geometries, such as a QRTVisClippingProfile. It takes away what lies on the removed side of each geometry. A
/// profile of three points, an L, takes out a quarter. The section cuts what hangs below the bag that has the filter.
///
/// Solids are closed where they are cut, each in its own colour. Where two of them overlap, the slimmer one is seen.
///
/// Things that cover the scene stay, as do texts of QRTGraphicAttributeSet::PlainType. Texts of LineType go with their part.
///
/// Change the filter and its geometries only while no frame is being drawn.
class QRTVisClippingSectionsFilter : public QRTVisFilter
{
    QRTDeclareFilter(QRTVisClippingSectionsFilter, ClippingSections)

public:
    static QRTVisClippingSectionsFilter* Create();

    // E_FAIL: the geometry is null, or stands in the filter already, or isn't there
    HRESULT AddClippingGeom(QRTVisClippingGeom* geometry); ///< holds the geometry
    HRESULT RemoveClippingGeom(QRTVisClippingGeom* geometry);
    HRESULT RemoveAllClippingGeom();

    HRESULT GetClippingGeom(int i, QRTVisClippingGeom*& geometry) const;
    HRESULT GetClippingGeomCount(int& count) const;
    /// The cells into which the geometries divide space. They are valid until the next change.
    HRESULT GetTetraedronList(QRTList<QRTVisTetrahedron>& tetrahedra) const;

    void OnGeometryChanged(); ///< its geometries call it, and the next frame shows their new shape

protected:
    ~QRTVisClippingSectionsFilter() override; ///< lets its geometries go

private:
    QRTVisClippingSectionsFilter() = default;
    l_QRTVisClippingSectionsFilter& GetSections() const;

    QRTList<QRTVisClippingGeom> _geometries; // one reference each
};
