/*
 * Holds a counted triangle of the boundary surface with the sections on which it lies. Geometries
 * and sections are two collections read in step, so the setters replace both or, on failure,
 * neither.
 */
#include "clipping/sections/QRTVisTriangle3D.h"

QRTVisTriangle3D::QRTVisTriangle3D(const Vertex* a, const Vertex* b, const Vertex* c)
    : _vertices{QRTRef(a), QRTRef(b), QRTRef(c)}
{}

QRTVisTriangle3D::QRTVisTriangle3D(const Vertex* const vertices[3])
    : QRTVisTriangle3D(vertices[0], vertices[1], vertices[2])
{}

// Reads the decrement's own result, and returns a local because the object may be gone by then.
unsigned QRTVisTriangle3D::Release() const
{
    const unsigned count = --_references;
    if (count == 0)
        delete this;
    return count;
}

HRESULT QRTVisTriangle3D::GetGeomAndSectionNum(QRTRawCollint& geometries, QRTRawCollint& sections) const
{
    geometries = _geometries;
    sections = _sections;
    return S_OK;
}

HRESULT QRTVisTriangle3D::SetGeomAndSectionNum(const QRTRawCollint& geometries, const QRTRawCollint& sections)
{
    // Tested first, so that unequal lists leave the old ones in place.
    if (geometries.Size() != sections.Size())
        return E_FAIL;
    _geometries = geometries;
    _sections = sections;
    return S_OK;
}

HRESULT QRTVisTriangle3D::SetGeomAndSectionNum(int geometry, int section)
{
    _geometries.RemoveAll();
    _sections.RemoveAll();
    _geometries.Append(geometry);
    _sections.Append(section);
    return S_OK;
}

// Copies the sections but not the normal.
HRESULT QRTVisTriangle3D::SetGeomAndSectionNum(const QRTVisTriangle3D* other)
{
    return other ? SetGeomAndSectionNum(other->_geometries, other->_sections) : E_FAIL;
}
