/*
 * Translates the names of rep classes to one-byte codes and back, both ways by a linear search of
 * one constant table. QRTStreamer asks for the code when it writes a class name and for the name
 * when it reads one. Both searches use the same rows, so a new row serves writer and reader alike.
 */
#include "streams/QRTStreamerClassNames.h"

#include <algorithm>
#include <iterator>
#include <string_view>

namespace {

// The codes stand in written streams, so a changed one makes those streams name another class. No
// row has the code 0, which GetCode returns for an unknown name.
constexpr struct ClassCode
{
    unsigned char code;
    const char* name;
} classCodes[] = {
    {97, "QRT3DAxisRep"},
    {98, "QRT3DBagRep"},
    {99, "QRT3DCurvedPipeRep"},
    {100, "QRT3DCustomRep"},
    {101, "QRT3DCylinderRep"},
    {102, "QRT3DLodRep"},
    {103, "QRTSurfacicRep"},
    {104, "QRT3DLineRep"},
    {112, "QRT2DBagRep"},
    {113, "QRT2DCustomRep"},
    {114, "QRT3DCurveRep"},
    {115, "QRT3DPointRep"},
    {116, "QRT3DPlanRep"},
    {120, "QRTMonoWireRep"},
    {137, "QRT2DTo3DRep"},
    {145, "QRTVRXRep"},
    {146, "QRTVizVoxelRep"},
    {147, "QRT3DSemanticBagRep"},
    {148, "QRTVizVertexBufferRep"},
    {149, "QRTVizSurfacicRepProxy"},
    {150, "QRTSmartVRXRep"},
    {152, "QRT2DScissorBagRep"},
    {153, "QRT2DPointRep"},
    {154, "QRT3DFilterBagRep"},
    {158, "QRT3DArcCircleRep"},
    {159, "QRT3DArcEllipseRep"},
    {161, "QRT3DAxisSystemRep"},
    {163, "QRT3DBagRepWithToleranceScale"},
    {170, "QRT2DLineRep"},
    {171, "QRT2DArcCircleRep"},
    {172, "QRT2DArcEllipseRep"},
    {173, "QRT2DArrowSymbolRep"},
    {174, "QRT2DPolygonRep"},
    {175, "QRT2DImagePixelRep"},
    {176, "QRT2DPerforatedPolygonRep"},
    {179, "QRT3DFilterBagRepWithToleranceScale"},
};

} // namespace

const char* QRTStreamerClassNames::GetName(int code) const
{
    const auto* const found = std::ranges::find(classCodes, code, &ClassCode::code);
    return found != std::end(classCodes) ? found->name : nullptr;
}

int QRTStreamerClassNames::GetCode(const char* name) const
{
    // The view compares characters, not pointers; name must not be null.
    const auto* const found =
        std::ranges::find_if(classCodes, [name](const ClassCode& c) { return std::string_view(c.name) == name; });
    return found != std::end(classCodes) ? found->code : NoCode;
}
