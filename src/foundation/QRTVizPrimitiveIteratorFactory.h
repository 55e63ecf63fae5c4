#pragma once

#include "basics/QRTVizBaseCodeExtension.h"
#include "mathematics/QRTMathTypes.h"

/// Looks into a primitive that draws itself.
class QRTVizPrimitiveIterator : public QRTVizBaseIUnknown
{
public:
    /// S_OK: it lies in the plane; E_NOTIMPL: it cannot tell; else it does not.
    virtual HRESULT IsInPlane(const QRTMathPointf& point, const QRTMathVectorf& normal) = 0;
};

/// Another library may offer it for classes of dynamic primitives.
class QRTVizPrimitiveIteratorFactory : public QRTVizBaseCodeExtension
{
public:
    static const QRTVizBaseCodeExtensionID* ClassID();

    virtual QRTVizPrimitiveIterator* CreateIterator() = 0; ///< over GetImpl(); the caller releases it
};
