#pragma once

#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTMathVector.h"
#include "system/QRTRef.h"
#include "system/QRTResult.h"

#include <cstdint>

class QRTGraphicPrimitive;
class QRTMathPlane;

enum QRTVisMeasurableType : std::int32_t {
    QRTUnknownShape,
    QRTPlaneShape,
    QRTCylinderShape,
    QRTConeShape,
    QRTSphereShape,
    QRTLineShape,
    QRTCircleShape,
    QRTTorusShape
};

/// The exact shape of a face or edge, such as a circle with its radius. The primitive carries it in its decoration. GetType tells
/// which shape it is; the functions for other shapes fail, and write nothing. For planes and lines only the kind is kept.
class QRTVisMeasurableGP
{
public:
    explicit QRTVisMeasurableGP(QRTGraphicPrimitive* const&);
    QRTVisMeasurableGP(const QRTVisMeasurableGP&);
    QRTVisMeasurableGP& operator=(const QRTVisMeasurableGP&);
    virtual ~QRTVisMeasurableGP();
    HRESULT GetType(QRTVisMeasurableType&) const;
    HRESULT SetUnknown();
    HRESULT GetPlane(QRTMathPlane&) const;
    HRESULT SetPlane(const QRTMathPlane&);
    /// For a face the vector leads from one end of the cylinder to the other.
    HRESULT GetCylinder(QRTMathPoint&, QRTMathVector&, double& radius) const;
    HRESULT SetCylinder(const QRTMathPoint&, const QRTMathVector&, const double& radius);
    HRESULT GetCone(QRTMathPoint&, QRTMathVector&, double& angle) const;
    HRESULT SetCone(const QRTMathPoint&, const QRTMathVector&, const double& angle);
    HRESULT GetSphere(QRTMathPoint&, double& radius) const;
    HRESULT SetSphere(const QRTMathPoint&, const double& radius);
    HRESULT GetLine(QRTMathPoint&, QRTMathPoint&) const;
    HRESULT SetLine(const QRTMathPoint&, const QRTMathPoint&);
    HRESULT GetCircle(QRTMathPoint&, QRTMathVector&, double& radius) const;
    HRESULT SetCircle(const QRTMathPoint&, const QRTMathVector&, const double& radius);
    /// The two radii come in the order in which they were set.
    HRESULT GetTorus(QRTMathPoint&, QRTMathVector&, double&, double&) const;
    HRESULT SetTorus(const QRTMathPoint&, const QRTMathVector&, const double&, const double&);

private:
    struct Record;

    /// S_OK and false: it is another shape.
    HRESULT Read(QRTVisMeasurableType type, Record& record, bool& isIt) const;
    HRESULT Write(QRTVisMeasurableType type, const Record& record);

    QRTRef<QRTGraphicPrimitive> _primitive;
};
