#pragma once

#include "basics/QRTVizArrayPool.h"
#include "mathematics/QRTMathDirection.h"
#include "mathematics/QRTMathPoint.h"
#include "system/QRTResult.h"

#include <atomic>
#include <cstdint>

class QRTUVCircle;
class QRTUVCone;
class QRTUVCylinder;
class QRTUVLine;
class QRTUVPlane;
class QRTUVSphere;
class QRTUVTore;

/// The exact shape behind a face, an edge or a line, which tells normals and tangents of its points. Counted.
///
/// Points and results are three floats each. Where a point has no normal or tangent, as on the axis of a cylinder, the
/// result is null.
class QRTUVGeometry : public QRTVizPooled
{
public:
    QRTUVGeometry() = default;
    QRTUVGeometry(const QRTUVGeometry&) {}
    QRTUVGeometry& operator=(const QRTUVGeometry&) { return *this; }
    unsigned AddRef();
    unsigned Release();
    virtual unsigned GetDimension() const = 0;
    // E_NOTIMPL: the shape has no normals, or no tangents
    virtual HRESULT ComputeNormal(const float* point, float* normal) const;
    virtual HRESULT ComputeNormals(const float* points, unsigned count, float* normals) const;
    virtual HRESULT ComputeTangent(const float* point, float* tangent) const;
    virtual HRESULT ComputeTangents(const float* points, unsigned count, float* tangents) const;
    /// Computes the tangents at the points that the indices name, one after the other.
    virtual HRESULT ComputeTangents(unsigned indexType, unsigned char areNumbers, const void* indices,
                                    const float* points, unsigned count, float* tangents) const;
    virtual HRESULT GetAxisSystem(QRTMathPoint& origin, QRTMathDirection& x, QRTMathDirection& y,
                                  QRTMathDirection& z) const;
    HRESULT GetAxisSystem(QRTMathPointf& origin, QRTMathDirectionf& x, QRTMathDirectionf& y,
                          QRTMathDirectionf& z) const;
    // Each answers the object itself with one more reference if it is such a shape, and otherwise null
    virtual QRTUVCircle* GetCircle();
    virtual QRTUVLine* GetLine();
    virtual QRTUVCylinder* GetCylinder();
    virtual QRTUVCone* GetCone();
    virtual QRTUVPlane* GetPlane();
    virtual QRTUVSphere* GetSphere();
    virtual QRTUVTore* GetTore();
    /// Computes two directions that make a right-handed frame with the axis.
    static void ComputeAxisSystem(const QRTMathDirection& axis, QRTMathDirection& x, QRTMathDirection& y);
    static void ComputeAxisSystem(const QRTMathDirectionf& axis, QRTMathDirectionf& x, QRTMathDirectionf& y);

protected:
    virtual ~QRTUVGeometry() = default;

private:
    std::atomic<std::uint32_t> _references = 1;
};
