/*
 * Keeps the exact shape of a cylinder beside the faces that stand for it in a document, and makes
 * a cylinder of it again on reading. WriteForm puts eight numbers in one attribute, with the
 * matrix in force worked in, so that they match the places of the faces. MakeCylinderOf accepts
 * them only if the body has a single face and its vertices lie on the rims that the numbers
 * describe.
 */
#include "xmlstream/CylinderForm.h"

#include "files/QRTXMLServices.h"
#include "geometry/QRT4x4Matrix.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "reps3d/QRT3DCylinderRep.h"
#include "system/QRTUnicodeString.h"
#include "tessellation/QRTSurfacicRep.h"
#include "xml/QRTLightXml.h"
#include "xmlstream/SceneXMLStreamer.h"

#include <algorithm>
#include <cmath>

namespace QRTInternal {

namespace {

constexpr const char* Form = "cylinder"; // both ends, the radius and the finest sag

struct Cylinder
{
    QRTMathPointf base, top;
    float radius = 0, sag = 0;

    bool HasOnRim(const QRTMathPointf& point) const
    {
        const float farthest = std::max(
            {std::abs(base.x), std::abs(base.y), std::abs(base.z), std::abs(top.x), std::abs(top.y), std::abs(top.z)});
        // Allows for rounding by a share of the radius and a share of the largest coordinate, as
        // floats get coarser far from the origin. With radius 5 and an end at 2000 this is 0.005 +
        // 0.002 = 0.007.
        const float hair = 1e-3f * radius + 1e-6f * farthest;
        const QRTMathVectorf axis = top - base;
        const auto isOnCircle = [&](const QRTMathPointf& center) {
            const QRTMathVectorf off = point - center;
            // The second test limits the distance from the plane of the circle. The product with
            // the axis is that distance times the axis length, so the length stands on both sides
            // and nothing is divided by it.
            return std::abs(off.Length() - radius) <= hair && std::abs(off * axis) <= hair * axis.Length();
        };
        return isOnCircle(base) || isOnCircle(top);
    }
};

/// Groups that stretch it make something else of its faces.
bool IsWhatFacesShow(const Cylinder& cylinder, const QRTSurfacicRep& body)
{
    if (body.GeomNumberOfFaces() != 1)
        return false;
    const SurfaceLists lists(*body.GeomFace(0));
    for (int i = 0; i + 3 <= lists.vertexFloats; i += 3)
        if (!cylinder.HasOnRim(QRTMathPointf(lists.vertices + i)))
            return false;
    // A face without vertices passes the loop untested, so it is turned down here.
    return lists.vertexFloats > 0;
}

} // namespace

void WriteForm(const QRT3DCylinderRep& cylinder, QRTLightXmlElementItf& element, SceneXMLStreamer& streamer)
{
    Cylinder form;
    if (!cylinder.GetShape(form.base, form.top, form.radius))
        return;
    form.sag = cylinder.GeomSag();
    if (const QRT4x4Matrix* const matrix = streamer.GetCurrentMatrix()) {
        form.base = *matrix * form.base;
        form.top = *matrix * form.top;
        // One factor fits groups that scale evenly. If a group makes an ellipse of the rim, its
        // vertices don't lie on a circle of this radius, and MakeCylinderOf gives null.
        form.radius *= matrix->GetScaling();
        form.sag *= matrix->GetScaling();
    }
    QRTUnicodeString text;
    // MakeCylinderOf takes these by position: 0 to 2 are the base, 3 to 5 the top, then come
    // radius and sag.
    for (const float number :
         {form.base.x, form.base.y, form.base.z, form.top.x, form.top.y, form.top.z, form.radius, form.sag})
        text.Append((text.IsEmpty() ? "" : " ") + QRTVizXMLFormatString(number));
    element.SetAttribute(Form, text);
}

QRTRep* MakeCylinderOf(const QRTSurfacicRep& body, const QRTLightXmlElementItf& element, SceneXMLStreamer& streamer)
{
    QRTUnicodeString text;
    float numbers[8];
    if (FAILED(element.GetAttribute(Form, text)))
        return nullptr;
    streamer.SetTextBuffer(text);
    for (float& number : numbers)
        if (FAILED(streamer.Read(number)) || !std::isfinite(number))
            return nullptr;
    Cylinder form{QRTMathPointf(numbers), QRTMathPointf(numbers + 3), numbers[6], numbers[7]};
    if (!(form.radius > 0) || !IsWhatFacesShow(form, body))
        return nullptr;
    auto* const cylinder = new QRT3DCylinderRep(form.base, form.top, form.radius);
    constexpr float Rounding = 1e-4f;
    // The cylinder has a sag from its constructor. A difference within rounding is left alone: for
    // 0.2, up to 0.00002.
    if (form.sag > 0 && std::abs(cylinder->GeomSag() - form.sag) > Rounding * form.sag)
        cylinder->Modify(form.base, form.top, form.radius, &form.sag);
    cylinder->SetBoundingElement(body.GetBoundingElement()); // its own would grow with each turn
    // The marks of a cylinder are written without its colour, so it comes from the look of the
    // face.
    if (const QRTGraphicAttributeSet* const look = body.GeomFaceAttribut(0))
        cylinder->SetGraphicAttributeSet(*look);
    cylinder->SetGraphicMaterial(body.GetGraphicMaterial());
    cylinder->SetMaterialInheritance(body.GetMaterialInheritance());
    return cylinder;
}

} // namespace QRTInternal
