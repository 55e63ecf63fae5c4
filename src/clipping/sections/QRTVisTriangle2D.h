#pragma once

#include "mathematics/QRTMathPoint.h"
#include "system/QRTCollection.h"
#include "system/QRTRef.h"
#include "system/QRTResult.h"

#include <atomic>
#include <cstddef>
#include <cstdint>

/// A point of the screen, in pixels, which the triangles round it share.
class QRTVisTriangle2DVertex
{
public:
    QRTVisTriangle2DVertex(double x, double y) : _point(x, y) {}
    explicit QRTVisTriangle2DVertex(const QRTMathPoint2D& point) : _point(point) {}
    QRTVisTriangle2DVertex(const QRTVisTriangle2DVertex&) = delete;
    QRTVisTriangle2DVertex& operator=(const QRTVisTriangle2DVertex&) = delete;
    unsigned AddRef() const { return ++_references; }
    unsigned Release() const;
    static void* operator new(std::size_t size) noexcept; ///< null: no memory
    static void operator delete(void* block);

    double GetX() const { return _point.x; }
    double GetY() const { return _point.y; }
    const QRTMathPoint2D& GetPoint() const { return _point; }

private:
    const QRTMathPoint2D _point;
    mutable std::atomic<unsigned> _references = 1;
};

/// A triangle of the screen, with a list of the sections that one sees there. For each section the list also tells its front: whether
/// kept space begins behind it.
class QRTVisTriangle2D
{
public:
    using Vertex = QRTVisTriangle2DVertex;

    QRTVisTriangle2D(const Vertex* a, const Vertex* b, const Vertex* c) : _vertices{QRTRef(a), QRTRef(b), QRTRef(c)} {}
    QRTVisTriangle2D(const QRTVisTriangle2D&) = delete;
    QRTVisTriangle2D& operator=(const QRTVisTriangle2D&) = delete;
    virtual ~QRTVisTriangle2D() = default;
    unsigned AddRef() const { return ++_references; }
    unsigned Release() const;
    static void* operator new(std::size_t size) noexcept; ///< null: no memory
    static void operator delete(void* block);

    const Vertex* GetVertex(int i) const { return 0 <= i && i < 3 ? _vertices[i].Get() : nullptr; }
    int IsValid() const; ///< 1 if the triangle has an area, and isn't as thin as a needle
    HRESULT IsVertexInside(const Vertex* point, int& inside) const; ///< points on the sides count as inside

    // Replace the list
    HRESULT SetGeomAndSectionNum(int geometry, int section, int front);
    HRESULT SetGeomAndSectionNum(const QRTRawCollint& geometries, const QRTRawCollint& sections,
                                 const QRTRawCollint& fronts);
    HRESULT SetGeomAndSectionNum(const QRTVisTriangle2D* other);
    // Add to the end of the list
    HRESULT AddGeomAndSectionNum(const QRTVisTriangle2D* other);
    HRESULT AddFirstGeomAndSectionNum(const QRTVisTriangle2D* other); ///< only the first section of the other triangle

    HRESULT GetGeomAndSectionNum(QRTRawCollint& geometries, QRTRawCollint& sections, QRTRawCollint& fronts) const;
    HRESULT GetGeomAndSectionNumCount(int& count) const;
    int IsGeomAndSectionNumIdentical(const QRTVisTriangle2D* other) const; ///< fronts aren't compared

    /// For a triangle without sections, whose list this empties. 1: what one sees there lies in removed space.
    void SetFrontClippingAtt(int isFront);
    void GetFrontClippingAtt(int& isFront) const { isFront = _isFront; }

private:
    const QRTRef<const Vertex> _vertices[3];
    QRTRawCollint _geometries, _sections, _fronts; // side by side
    std::int8_t _isFront = 0;
    mutable std::atomic<unsigned> _references = 1;
};
