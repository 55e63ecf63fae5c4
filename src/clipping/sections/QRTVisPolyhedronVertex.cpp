/*
 * Records on which sections of which geometries a vertex lies, as a list of pairs. IsInsideSection
 * answers from this list alone, not from coordinates, so the sections of a vertex must be entered
 * before it is asked. Adding skips pairs that are known, while setting replaces the whole list.
 */
#include "clipping/sections/QRTVisPolyhedronVertex.h"

#include <algorithm>

unsigned QRTVisPolyhedronVertex::Release() const
{
    const unsigned count = --_references;
    if (count == 0)
        delete this;
    return count;
}

HRESULT QRTVisPolyhedronVertex::AddGeomAndSectionNum(int geometry, int section)
{
    if (!IsInsideSection(geometry, section))
        _sections.push_back({geometry, section});
    return S_OK;
}

HRESULT QRTVisPolyhedronVertex::AddGeomAndSectionNum(const QRTVisPolyhedronVertex* other)
{
    if (!other)
        return E_FAIL;
    for (const Section& section : std::vector(other->_sections))
        AddGeomAndSectionNum(section.geometry, section.number);
    return S_OK;
}

HRESULT QRTVisPolyhedronVertex::SetGeomAndSectionNum(int geometry, int section)
{
    _sections = {{geometry, section}};
    return S_OK;
}

HRESULT QRTVisPolyhedronVertex::SetGeomAndSectionNum(const QRTRawCollint& geometries, const QRTRawCollint& sections)
{
    // The sizes are compared before the old list is cleared, so a failure leaves it as it was.
    if (geometries.Size() != sections.Size())
        return E_FAIL;
    _sections.clear();
    for (int i = 1; i <= sections.Size(); ++i)
        _sections.push_back({geometries[i], sections[i]});
    return S_OK;
}

HRESULT QRTVisPolyhedronVertex::SetCommunGeomAndSectionNum(const QRTVisPolyhedronVertex* a,
                                                           const QRTVisPolyhedronVertex* b)
{
    if (!a || !b)
        return E_FAIL;
    // Filled apart from `_sections`, since a or b may be this very vertex. Where both ends of an
    // edge lie on a flat section, so does each point between them. With none in common the list
    // becomes empty, which is no failure.
    std::vector<Section> common;
    std::ranges::copy_if(a->_sections, std::back_inserter(common),
                         [&](const Section& section) { return std::ranges::count(b->_sections, section) > 0; });
    _sections = std::move(common);
    return S_OK;
}

HRESULT QRTVisPolyhedronVertex::GetGeomAndSectionNum(QRTRawCollint& geometries, QRTRawCollint& sections) const
{
    geometries.RemoveAll();
    sections.RemoveAll();
    for (const Section& section : _sections) {
        geometries.Append(section.geometry);
        sections.Append(section.number);
    }
    return S_OK;
}

int QRTVisPolyhedronVertex::IsInsideSection(int geometry, int section) const
{
    return std::ranges::count(_sections, Section{geometry, section}) > 0;
}
