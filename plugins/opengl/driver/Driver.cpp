#include "card/QRTDriver.h"
#include "looks/QRTVisShadowTypes.h"
#include "opengl/driver/QRTGLContextFactory.h"
#include "opengl/driver/QRTGLSupport.h"
#include "opengl/driver/QRTGLWindow.h"
#include "opengl/gl/CardFacts.h"
#include "opengl/gl/GL.h"
#include "shared/BlockDecoding.h"

#include <algorithm>
#include <cstring>

using namespace QRTInternal;

// The entries of the OpenGL driver. What is missing here the library answers itself.

static const CardFacts& GetFacts()
{
    return QRTGLContextFactory::GetFacts();
}

extern "C" {

// ---- presence and abilities

/// Callers keep each answer for the life of the process.
std::int64_t Driver_DrawMenb(std::int32_t code)
{
    enum : std::int32_t {
        IsThere = 0,
        RunsOfEdges = 4,
        RunsOfFaces = 5,
        EachLookOnce = 10,
        StripsByTwo = 20,
        TestsFaces = 100
    };
    constexpr std::int32_t On[] = {IsThere, RunsOfEdges, RunsOfFaces, EachLookOnce, StripsByTwo, TestsFaces};
    return std::ranges::find(On, code) != std::end(On);
}

/// Whatever is cut is closed at the end of the cut, for all at once.
std::uint32_t Driver_IsClippingSectionsSupported()
{
    return 1;
}

/// All but the map alone draw the same shadows.
std::uint16_t Driver_GetShadowMappingAbilityFlag(std::int32_t version)
{
    return version >= QRTShadowMapAlone && version <= QRTShadowBlended;
}

std::uint16_t Driver_IsOpenGLExtensionPresent(const char* name)
{
    if (!name)
        return 0;
    const auto is = [name](const char* other) { return std::strcmp(name, other) == 0; };
    if (is("GL_ATI_meminfo") || is("GL_NVX_gpu_memory_info"))
        return 0; // the library keeps the account of the card's memory
    if (is("GL_ARB_vertex_program") || is("GL_ARB_fragment_program"))
        return 1; // so that effects are asked for
    return GetFacts().HasExtension(name);
}

void Driver_GetMaxPBufferSize(std::int32_t* width, std::int32_t* height)
{
    constexpr int MostSide = 5120; // for an A3 sheet at 300 dots an inch. Larger pictures would take gigabytes
    *width = std::min({GetFacts().largestView[0], GetFacts().largestTexture, MostSide});
    *height = std::min({GetFacts().largestView[1], GetFacts().largestTexture, MostSide});
}

void Driver_GetOpenGLVendorAndRenderer(const char** vendor, const char** renderer)
{
    *vendor = GetFacts().vendor.c_str();
    *renderer = GetFacts().renderer.c_str();
}

const char* Driver_GetOGLVendor()
{
    return GetFacts().vendor.c_str();
}

void Driver_GetMaxTextureSize(std::uint32_t* size)
{
    *size = static_cast<std::uint32_t>(GetFacts().largestTexture);
}

void Driver_GetMaxViewportSize(std::uint32_t* width, std::uint32_t* height)
{
    *width = static_cast<std::uint32_t>(GetFacts().largestView[0]);
    *height = static_cast<std::uint32_t>(GetFacts().largestView[1]);
}

void Driver_GetSoftMaxViewportSize(std::uint32_t* width, std::uint32_t* height)
{
    Driver_GetMaxViewportSize(width, height);
}

void Driver_GetRGBASize(std::uint32_t* red, std::uint32_t* green, std::uint32_t* blue, std::uint32_t* alpha)
{
    *red = *green = *blue = *alpha = 8;
}

std::uint32_t Driver_GetPBufferSupport()
{
    return GetFacts().largestTexture > 0;
}

void Driver_GetGPUMemoryInformation(std::uint32_t* total, std::uint32_t* available)
{
    *total = static_cast<std::uint32_t>(GetFacts().memory);
    *available = static_cast<std::uint32_t>(GetFacts().freeMemory);
}

std::int32_t Driver_GetGraphicAcceleration(std::uint32_t)
{
    if (GetFacts().renderer.empty())
        return QRTAccelerationUnknown;
    return GetFacts().isSoftware ? QRTAccelerationSoftware : QRTAccelerationHardware;
}

// ---- makers

QRTGraphicWindow* Driver_CreateGraphicWindow(std::int32_t width, std::int32_t height)
{
    return new QRTGLWindow(width, height);
}

QRTSupport* Driver_CreateSupport(QRTSupport* like, QRTPixelImage* target, void*, std::int32_t)
{
    if (!like || !target || SupportPicture::IsOver())
        return nullptr;
    auto support = QRTMake<QRTGLSupport>(*like, *target);
    support->SetSeeThruPlane(like->GetSeeThruPlane()); // which copies leave out
    support->SetSeeThruMode(like->GetSeeThruMode());
    support->SetOcclusionMode(like->GetOcclusionMode());
    return support->GetVisuContext() ? support.Detach() : nullptr; // a picture of nothing would count as one
}

QRTVisuContextFactory* Driver_SpecificCreateVisuContextFactory()
{
    return new QRTGLContextFactory;
}

// ---- data on the card, given back

void Driver_DeleteRenderAllData(const std::uint64_t* names, std::uint32_t count)
{
    ShapeStore::GiveBack({names, count});
}

void Driver_DeleteRenderData(void* name)
{
    const std::uint64_t only = reinterpret_cast<std::uintptr_t>(name);
    Driver_DeleteRenderAllData(&only, 1);
}

void Driver_DeleteDLTexture(std::int32_t name)
{
    const auto texture = static_cast<GLuint>(name);
    glDeleteTextures(1, &texture);
}

// ---- images

std::int32_t Driver_UncompressDXTNPixelImage(const QRTPixelImage* blocks, QRTPixelImage** plain)
{
    *plain = blocks ? UncompressBlocks(*blocks) : nullptr;
    return *plain ? 1 : 0;
}
}
