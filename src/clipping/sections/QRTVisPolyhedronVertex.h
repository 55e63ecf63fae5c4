#pragma once

#include "mathematics/QRTMathPoint.h"
#include "system/QRTCollection.h"
#include "system/QRTResult.h"

#include <atomic>
#include <vector>

/// A point at which cells of the partition meet; they share it. It keeps a list of the sections on which it lies, each as the number
/// of the geometry and the number of the section in it.
class QRTVisPolyhedronVertex
{
public:
    explicit QRTVisPolyhedronVertex(const QRTMathPoint& point) : _point(point) {}
    QRTVisPolyhedronVertex(const QRTVisPolyhedronVertex&) = delete;
    QRTVisPolyhedronVertex& operator=(const QRTVisPolyhedronVertex&) = delete;
    unsigned AddRef() const { return ++_references; }
    unsigned Release() const;

    const QRTMathPoint& GetVertex() const { return _point; }
    int GetGeomAndSectionNumCount() const { return static_cast<int>(_sections.size()); }

    // Add to the list what isn't there yet
    HRESULT AddGeomAndSectionNum(int geometry, int section);
    HRESULT AddGeomAndSectionNum(const QRTVisPolyhedronVertex* other);
    // Replace the list
    HRESULT SetGeomAndSectionNum(int geometry, int section);
    HRESULT SetGeomAndSectionNum(const QRTRawCollint& geometries, const QRTRawCollint& sections);
    HRESULT SetCommunGeomAndSectionNum(const QRTVisPolyhedronVertex* a, const QRTVisPolyhedronVertex* b);

    HRESULT GetGeomAndSectionNum(QRTRawCollint& geometries, QRTRawCollint& sections) const;
    int IsInsideSection(int geometry, int section) const;

private:
    struct Section
    {
        int geometry, number;
        bool operator==(const Section&) const = default;
    };

    ~QRTVisPolyhedronVertex() = default;

    const QRTMathPoint _point;
    std::vector<Section> _sections;
    mutable std::atomic<unsigned> _references = 1;
};
