#pragma once

#include "basics/QRTVizBaseCodeExtension.h"
#include "mathematics/QRTMathTypes.h"

/// Answers questions about a primitive that draws itself.
class QRTVizPrimitiveIterator : public QRTVizBaseIUnknown
{
public:
    /// S_OK: the primitive lies in the plane. E_NOTIMPL: it can't tell. Other failures: it doesn't.
    virtual HRESULT IsInPlane(const QRTMathPointf& point, const QRTMathVectorf& normal) = 0;
};

/// Another library may offer it for classes of dynamic primitives.
class QRTVizPrimitiveIteratorFactory : public QRTVizBaseCodeExtension
{
public:
    static const QRTVizBaseCodeExtensionID* ClassID();

    /// An iterator over the primitive that GetImpl() answers; the caller releases it.
    virtual QRTVizPrimitiveIterator* CreateIterator() = 0;
};
