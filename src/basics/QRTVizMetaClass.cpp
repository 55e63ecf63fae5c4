/*
 * Defines the constant tags as a tree whose links run from child to parent, and the parts of a tag
 * that allocate: copying a name and gathering tags into lists. A kind test climbs the links by
 * address, so a face also passes as a bounding, a 3D primitive and a primitive.
 */
#include "basics/QRTVizMetaClass.h"

#include <cstring>

// With constinit a tag that needed run-time initialisation would not compile; such constants keep
// the literal as their name and own nothing.
constinit const QRTVizMetaClass QRTVizMetaUnknown("QRTVizMetaUnknown", nullptr);
constinit const QRTVizMetaClass QRTVizMetaPrimitive("QRTVizMetaPrimitive", &QRTVizMetaUnknown);
constinit const QRTVizMetaClass QRTVizMeta3DPrimitive("QRTVizMeta3DPrimitive", &QRTVizMetaPrimitive);
constinit const QRTVizMetaClass QRTVizMeta2DPrimitive("QRTVizMeta2DPrimitive", &QRTVizMetaPrimitive);
constinit const QRTVizMetaClass QRTVizMetaBounding("QRTVizMetaBounding", &QRTVizMeta3DPrimitive);
constinit const QRTVizMetaClass QRTVizMetaFace("QRTVizMetaFace", &QRTVizMetaBounding);
constinit const QRTVizMetaClass QRTVizMetaEdge("QRTVizMetaEdge", &QRTVizMeta3DPrimitive);
constinit const QRTVizMetaClass QRTVizMetaCurve("QRTVizMetaCurve", &QRTVizMeta3DPrimitive);
constinit const QRTVizMetaClass QRTVizMetaPoint("QRTVizMetaPoint", &QRTVizMeta3DPrimitive);
constinit const QRTVizMetaClass QRTVizMetaLight("QRTVizMetaLight", &QRTVizMeta3DPrimitive);
constinit const QRTVizMetaClass QRTVizMeta2DCurve("QRTVizMeta2DCurve", &QRTVizMeta2DPrimitive);
constinit const QRTVizMetaClass QRTVizMeta2DPoint("QRTVizMeta2DPoint", &QRTVizMeta2DPrimitive);

// The constructor calls this for tags made at run time, whose name need not outlive the call; the
// destructor frees the copy.
void QRTVizMetaClass::CopyName()
{
    const std::size_t size = std::strlen(_name) + 1;
    _name = static_cast<const char*>(std::memcpy(new char[size], _name, size));
}

QRTVizMetaClass::operator QRTVizMetaClassList() const
{
    QRTVizMetaClassList kinds;
    kinds |= *this;
    return kinds;
}

QRTVizMetaClassList operator|(const QRTVizMetaClass& a, const QRTVizMetaClass& b)
{
    return QRTVizMetaClassList(a) | b;
}

// Works on a copy, so the operand keeps its tags; a tag given twice is listed twice.
QRTVizMetaClassList operator|(const QRTVizMetaClassList& kinds, const QRTVizMetaClass& tag)
{
    QRTVizMetaClassList more(kinds);
    more |= tag;
    return more;
}
