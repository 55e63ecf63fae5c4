/*
 * Sorts the reps of a scene by whether they hold wires, other content or both, and remembers the
 * answer for each rep in _saveClasses. PreProcessVRX has to walk the tree first; RepToSave then
 * just looks the answer up. Leaves are judged by their class, their geometry or their primitives,
 * and groups by the answers of their children.
 */
#include "foundation/QRTGraphicPrimitive.h"
#include "foundation/QRTRep.h"
#include "reps3d/QRT3DGeomRep.h"
#include "streams/QRTStreamer.h"

#include <algorithm>
#include <initializer_list>

// What a tree holds decides how a scene file keeps it.

namespace {

// OnlyWires is 0 and thus becomes a null pointer in _saveClasses, so the answer of Locate, not the
// pointer, tells whether a rep is known.
enum SaveClass : std::intptr_t { OnlyWires, OtherContent, Mixed };

template <class Object>
bool IsOneOf(const Object& object, std::initializer_list<const char*> classes)
{
    return std::ranges::any_of(classes, [&](const char* name) { return object.IsAKindOf(name); });
}

bool IsWire(const QRTGraphicPrimitive& primitive)
{
    return IsOneOf(primitive,
                   {"QRT3DLineGP", "QRT3DMarkerGP", "QRT3DFixedArrowGP", "QRT3DArrowGP", "QRT3DFixedPlanGP"});
}

bool IsNoText(const QRTGraphicPrimitive& primitive)
{
    return !primitive.IsAKindOf("QRT2DGeometricTextGP");
}

/// Wires that come before everything else don't make a mixture.
SaveClass ClassifyPrimitives(QRTRep& rep, bool (*countsAsWire)(const QRTGraphicPrimitive&))
{
    SaveClass found = OnlyWires;
    QRTGPIterator primitives = rep.GetGPIterator();
    // A wire and then something else give OtherContent, the reverse order gives Mixed. Without
    // primitives it stays OnlyWires.
    while (const QRTGraphicPrimitive* const primitive = primitives.Next()) {
        if (!countsAsWire(*primitive))
            found = OtherContent;
        else if (found == OtherContent)
            return Mixed;
    }
    return found;
}

bool HasSurfaces(const QRT3DGeomRep& body)
{
    return body.GeomNumberOfFaces() || body.GeomNumberOfElt(QRTGeomBorderEdges) ||
           body.GeomNumberOfElt(QRTGeomSharpEdges) || body.GeomNumberOfElt(QRTGeomSmoothEdges) ||
           body.GeomNumberOfEdges();
}

SaveClass ClassifyLeaf(QRTRep& rep)
{
    if (rep.IsAKindOf(QRT3DGeomRep::MetaObject()))
        return HasSurfaces(static_cast<QRT3DGeomRep&>(rep)) ? OtherContent : OnlyWires;
    if (rep.IsAKindOf("QRT3DCustomRep"))
        return ClassifyPrimitives(rep, IsWire);
    if (IsOneOf(rep, {"QRT3DCurveRep", "QRT3DPointRep", "QRT3DPlanRep", "QRT3DLineRep"}))
        return OnlyWires;
    if (rep.IsAKindOf("QRT2DCustomRep"))
        return ClassifyPrimitives(rep, IsNoText);
    return rep.IsA3DRep() ? OtherContent : OnlyWires;
}

} // namespace

// A null rep, or one that PreProcessVRX hasn't seen, counts as OtherContent.
std::int64_t QRTStreamer::RepToSave(QRTRep* rep)
{
    void* found = nullptr;
    return rep && _saveClasses.Locate(rep, found) ? reinterpret_cast<std::intptr_t>(found) : OtherContent;
}

/// A rep that hangs in many places is looked at once.
int QRTStreamer::PreProcessVRX(QRTRep* rep)
{
    void* known = nullptr;
    if (!rep || _saveClasses.Locate(rep, known))
        return 0;
    SaveClass found = OnlyWires;
    const list<QRTRep>* const children = rep->GetChildren();
    if (children && !children->IsEmpty()) {
        for (QRTRep* child : *children)
            PreProcessVRX(child);
        // The children are all known by now. Two with OnlyWires give OnlyWires, one with OnlyWires
        // and one with OtherContent give Mixed, and a Mixed child makes its parent Mixed.
        found = static_cast<SaveClass>(RepToSave((*children)[0]));
        for (QRTRep* child : *children)
            if (RepToSave(child) != found)
                found = Mixed;
    } else {
        found = ClassifyLeaf(*rep);
    }
    _saveClasses.Insert(rep, reinterpret_cast<void*>(found));
    return 0;
}
