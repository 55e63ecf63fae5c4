#pragma once

#include "clipping/sections/QRTVisPolyhedronVertex.h"
#include "mathematics/QRTMathVector.h"
#include "system/QRTRef.h"

/// A triangle of the surface between a kept zone and a removed one. It knows the sections on which it lies.
class QRTVisTriangle3D
{
public:
    using Vertex = QRTVisPolyhedronVertex;

    QRTVisTriangle3D(const Vertex* a, const Vertex* b, const Vertex* c);
    explicit QRTVisTriangle3D(const Vertex* const vertices[3]);
    QRTVisTriangle3D(const QRTVisTriangle3D&) = delete;
    QRTVisTriangle3D& operator=(const QRTVisTriangle3D&) = delete;
    virtual ~QRTVisTriangle3D() = default;
    unsigned AddRef() const { return ++_references; }
    unsigned Release() const;

    const Vertex* GetVertex(int i) const { return 0 <= i && i < 3 ? _vertices[i].Get() : nullptr; }
    /// Leads into the kept zone; its length has no meaning.
    const QRTMathVector& GetFullNormal() const { return _normal; }
    void SetFullNormal(const QRTMathVector& normal) { _normal = normal; }

    HRESULT GetGeomAndSectionNum(QRTRawCollint& geometries, QRTRawCollint& sections) const;
    HRESULT SetGeomAndSectionNum(const QRTRawCollint& geometries, const QRTRawCollint& sections);
    HRESULT SetGeomAndSectionNum(int geometry, int section);
    HRESULT SetGeomAndSectionNum(const QRTVisTriangle3D* other);

private:
    const QRTRef<const Vertex> _vertices[3];
    QRTMathVector _normal;
    QRTRawCollint _geometries, _sections; // side by side
    mutable std::atomic<unsigned> _references = 1;
};
