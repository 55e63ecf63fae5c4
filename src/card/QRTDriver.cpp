/*
 * Carries the library's calls to a plug-in found at run time. A public function typically takes a
 * static DriverFunction object, which asks its DriverEntry for the exported function and then
 * either calls it or answers a neutral value. A missing entry writes nothing, so several functions
 * set their outputs to zero before the call. QRTDriverLibraryName chooses the plug-in from the
 * batch mode and the environment, while the tessellation functions and GetOpenGLVendorAndRenderer
 * bring choosers of their own. Control also runs the other way: DriverInitFreeFunctions stores two
 * callbacks that DriverFreeEdgeData and DriverFreeFaceData call later.
 */
#include "card/QRTDriver.h"

#include "card/DriverEntry.h"
#include "system/Log.h"
#include "system/QRTEnvironment.h"
#include "system/QRTProcess.h"
#include "system/QRTUnicodeString.h"

#include <atomic>
#include <string>
#include <strings.h>
#include <type_traits>

using namespace QRTInternal;

namespace {

/// Settled at the first question and kept: the answer must not change while a driver is loaded.
bool IsGraphicsWanted()
{
    // C++ runs the initializer of a local static once, even when several threads arrive together.
    // A later change of the variable or of the batch mode therefore has no effect.
    static const bool wanted = [] {
        // Case doesn't matter: "YES" or "Oui" makes plugged true and the answer false. With "1",
        // or with no value at all, the batch mode alone decides, and there 2 refuses graphics.
        const char* const plug = QRTGetEnv("QRTDLGBOUCHON");
        const bool plugged = plug && (strcasecmp(plug, "yes") == 0 || strcasecmp(plug, "oui") == 0);
        return QRTSysGetBatchMode() != 2 && !plugged;
    }();
    return wanted;
}

// A function and not a constant, because DriverFunction takes its library as a pointer to a
// function that answers the name.
const char* GetOpenGLDriver()
{
    return "QRTVisOpenGL.dll";
}

const char* GetTessellator()
{
    return "QRTVisTesselation.dll";
}

// The variable's value isn't read: a non-null answer is enough to pick the separate library.
// Otherwise outlines go to whichever plug-in QRTDriverLibraryName names, which can be the one
// without graphics.
const char* GetChosenTessellator()
{
    return QRTGetEnv("QRTVisTesselation") ? GetTessellator() : QRTDriverLibraryName();
}

/// A driver's function with what it answers while it is missing.
template <class Signature>
class DriverFunction;

// Splitting the signature gives operator() a fixed parameter list, so the compiler checks calls
// against the table. It can't check the plug-in: an extern "C" name carries no types, so a row
// that differs from the exported function would still compile.
template <class Result, class... Arguments>
class DriverFunction<Result(Arguments...)>
{
public:
    using Neutral = std::conditional_t<std::is_void_v<Result>, std::nullptr_t, Result>;

    // For a void signature Neutral is nullptr_t, since no member can have the type void. That lets
    // the same default `{}` serve both kinds: 0, false or null for a result, and an unused null
    // for void.
    DriverFunction(const char* name, Neutral neutral = {}, const char* (*library)() = QRTDriverLibraryName)
        : _entry(name, library), _neutral(neutral)
    {}

    Result operator()(Arguments... arguments)
    {
        // The entry is asked at each call, and the pointer it answers is tested and called from
        // the same local variable.
        if (const auto function = _entry.Find())
            return function(arguments...);
        // The test must be made at compile time: in a void function, returning a value of type
        // nullptr_t wouldn't compile.
        if constexpr (!std::is_void_v<Result>)
            return _neutral;
    }

private:
    DriverEntry<Result(Arguments...)> _entry;
    const Neutral _neutral;
};

// One function for each row of the table: Driver::DrawMenb()(code).
namespace Driver {
// Turns a row into an accessor with a static object inside, built at the first call. The row
// DrawMenb gives the name "Driver_DrawMenb". Rows for void functions leave the last column blank,
// and __VA_OPT__ then drops the comma too, so that the constructor uses its default. The attribute
// is for rows such as Tesselation, whose callers here build their own object with another library.
#define QRT_DEFINE_ENTRY(Name, Signature, ...)                                                                         \
    [[maybe_unused]] auto& Name()                                                                                      \
    {                                                                                                                  \
        static DriverFunction<Signature> function("Driver_" #Name __VA_OPT__(, ) __VA_ARGS__);                         \
        return function;                                                                                               \
    }
QRT_DRIVER_ENTRIES(QRT_DEFINE_ENTRY)
} // namespace Driver

// Null until DriverInitFreeFunctions is called. They are atomic because the thread that stores
// them need not be the one that frees data.
std::atomic<void (*)(void*)> freeEdgeData = nullptr, freeFaceData = nullptr;

} // namespace

// The order decides where several settings apply: detection wins over the refusal of graphics, and
// that wins over QRTD3D. With graphics refused and QRTD3D set, the answer is still
// QRTVisNoGraphicalAPI.dll.
const char* QRTInternal::QRTDriverLibraryName()
{
    // Asked before the detection variable is looked at, so the answer is settled by the first call
    // even where detection picks the library.
    const bool graphics = IsGraphicsWanted();
    if (QRTGetEnv("QRTDetectGraphicNeeded"))
        return "QRTVisDetectGraphicNeeded.dll";
    if (!graphics)
        return "QRTVisNoGraphicalAPI.dll";
    return QRTGetEnv("QRTD3D") ? "QRTVisD3D.dll" : GetOpenGLDriver();
}

// --- Abilities -------------------------------------------------------------------------------------------------------

std::int64_t DrawMenb(int code)
{
    return Driver::DrawMenb()(code);
}

// A first answer other than 1 returns without storing anything, so the switch stays Unknown and
// the next IsOn asks again. Once code 0 has answered 1, the result is kept for good.
bool QRTDriverSwitch::Ask()
{
    if (DrawMenb(0) != 1)
        return false;
    // Positive answers count as yes: 1 or 5 stores Yes, 0 or -1 stores No. Two threads may both
    // get here, which does no harm as long as the driver gives both the same answer.
    _answer = DrawMenb(_code) > 0 ? Yes : No;
    return _answer == Yes;
}

std::uint16_t GetShadowMappingAbilityFlag(QRTVisShadowVersion version)
{
    return Driver::GetShadowMappingAbilityFlag()(version);
}

std::uint16_t IsOpenGLExtensionPresent(const char* name)
{
    return Driver::IsOpenGLExtensionPresent()(name);
}

std::uint32_t IsClippingSectionsSupported()
{
    return Driver::IsClippingSectionsSupported()();
}

std::uint32_t GetPBufferSupport()
{
    return Driver::GetPBufferSupport()();
}

// The neutral 0 becomes QRTAccelerationUnknown. The cast checks no range, so a driver's number
// outside 0 to 2 reaches the caller as it is.
GraphicAcceleration GetGraphicAcceleration(std::uint32_t device)
{
    return static_cast<GraphicAcceleration>(Driver::GetGraphicAcceleration()(device));
}

const char* GetVendor()
{
    return Driver::GetOGLVendor()();
}

void GetOpenGLVendorAndRenderer(const char** vendor, const char** renderer)
{
    // Always looks in the OpenGL library, even where QRTDriverLibraryName picks another, so it
    // can't use the table's accessor. The outputs aren't preset: without the entry they keep what
    // the caller put there.
    static DriverFunction<void(const char**, const char**)> function("Driver_GetOpenGLVendorAndRenderer", {},
                                                                     GetOpenGLDriver);
    function(vendor, renderer);
}

void GetGPUMemoryInformation(std::uint32_t* total, std::uint32_t* available)
{
    // If either pointer is null, the other output isn't touched, not even set to zero.
    if (!total || !available)
        return;
    *total = *available = 0;
    Driver::GetGPUMemoryInformation()(total, available);
}

void GetMaxPBufferSize(int& width, int& height)
{
    // The zeros are what the caller sees when the entry is missing, as the call then writes
    // nothing.
    width = height = 0;
    Driver::GetMaxPBufferSize()(&width, &height);
}

// The pointer must not be null: it is written to before the driver is asked. The same holds for
// the viewport and color size functions below.
void GetMaxTextureSize(std::uint32_t* size)
{
    *size = 0;
    Driver::GetMaxTextureSize()(size);
}

void GetMaxViewportSize(std::uint32_t* width, std::uint32_t* height)
{
    *width = *height = 0;
    Driver::GetMaxViewportSize()(width, height);
}

void GetSoftMaxViewportSize(std::uint32_t* width, std::uint32_t* height)
{
    *width = *height = 0;
    Driver::GetSoftMaxViewportSize()(width, height);
}

void GetRGBASize(std::uint32_t* red, std::uint32_t* green, std::uint32_t* blue, std::uint32_t* alpha)
{
    *red = *green = *blue = *alpha = 0;
    Driver::GetRGBASize()(red, green, blue, alpha);
}

// --- Windows, supports and contexts ------------------------------------------------------------------------------------

QRTGraphicWindow* createGraphicWindow(int width, int height)
{
    // Each failure answers null, but only the first is logged. The exchange lets a single thread
    // see false, so that several failing at once still write one message.
    QRTGraphicWindow* const window = Driver::CreateGraphicWindow()(width, height);
    static std::atomic<bool> isTold = false;
    if (!window && !isTold.exchange(true)) {
        const std::string text = std::string("There are no views: the library ") + QRTDriverLibraryName() +
                                 " isn't found, or has no graphics to work with";
        QRTLog("driver", text.c_str());
    }
    return window;
}

QRTGraphicWindowAux* createGraphicWindowAux(const QRTSupport& like, const char* name, int x, int y, int width,
                                            int height)
{
    return Driver::CreateGraphicWindowAux()(&like, name, x, y, width, height);
}

// Both pointers are checked here alone. The longer forms pass null on to the driver, so code that
// calls them directly must check for itself.
QRTSupport* createSupport(QRTSupport* like, QRTPixelImage* target)
{
    return like && target ? createSupport(like, target, nullptr) : nullptr;
}

QRTSupport* createSupport(QRTSupport* like, QRTPixelImage* target, void* display)
{
    return createSupport(like, target, display, 1);
}

QRTSupport* createSupport(QRTSupport* like, QRTPixelImage* target, void* display, int flag)
{
    return Driver::CreateSupport()(like, target, display, flag);
}

// Exported C functions can't be overloaded, so this form has an entry with a name of its own,
// CreateSupportDC.
QRTSupport* createSupport(QRTSupport* like, QRTNativeDevice* device)
{
    return Driver::CreateSupportDC()(like, device);
}

// Like the short createSupport, this form stops null arguments before the driver sees them; the
// form with data doesn't.
QRTSupport* createHardOcclusionSupport(QRTSupport* like, float* map, QRTViewpoint* viewpoint)
{
    return like && map && viewpoint ? createHardOcclusionSupport(like, map, viewpoint, nullptr) : nullptr;
}

QRTSupport* createHardOcclusionSupport(QRTSupport* like, float* map, QRTViewpoint* viewpoint, void* data)
{
    return Driver::CreateHardOcclusionSupport()(like, map, viewpoint, data);
}

QRTVisuContextFactory* DriverCreateVisuContextFactory()
{
    return Driver::SpecificCreateVisuContextFactory()();
}

QRTClusterEngine* DriverGetClusterEngine()
{
    return Driver::GetClusterEngine()();
}

// --- Data on the card --------------------------------------------------------------------------------------------------

void DeleteRenderData(void* name)
{
    Driver::DeleteRenderData()(name);
}

void DeleteRenderAllData(const std::uint64_t* names, std::uint32_t count)
{
    Driver::DeleteRenderAllData()(names, count);
}

void DeleteDLTexture(int name)
{
    Driver::DeleteDLTexture()(name);
}

// The two pointers are stored one after the other, not as a pair, so another thread may briefly
// see the new one for edges with the old one for faces.
void DriverInitFreeFunctions(void (*freeEdge)(void*), void (*freeFace)(void*))
{
    freeEdgeData = freeEdge;
    freeFaceData = freeFace;
}

void DriverFreeEdgeData(void* data)
{
    // Loaded once into a local, so that the pointer tested is the one called even if another
    // thread replaces it in between. Before the driver has told its function, the data is left as
    // it is.
    if (const auto free = freeEdgeData.load())
        free(data);
}

void DriverFreeFaceData(void* data)
{
    if (const auto free = freeFaceData.load())
        free(data);
}

// --- The system's graphics library -------------------------------------------------------------------------------------

const QRTUnicodeString* CheckCertifiedOpenGLLibrary()
{
    // Never deleted on purpose of lifetime: the pointer handed out stays valid even while other
    // static objects are destroyed at exit.
    static const QRTUnicodeString& name = *new QRTUnicodeString("opengl32.dll");
    return &name;
}

int GetFirstAuthorized()
{
    return 1;
}

// --- Images and outlines -----------------------------------------------------------------------------------------------

int UncompressDXTNPixelImage(const QRTPixelImage* blocks, QRTPixelImage*& result)
{
    // Cleared first, so that a missing driver yields 0 with a null image. An image the caller
    // still holds in this variable is not freed, so it must be released or kept elsewhere before.
    result = nullptr;
    return Driver::UncompressDXTNPixelImage()(blocks, &result);
}

using Tessellator = DriverFunction<void(float**, std::int32_t, const std::int32_t*, std::int32_t*, std::int32_t**,
                                        std::int32_t**, std::int32_t**, std::int64_t*, std::int32_t)>;

void TesselationOpt(float** points, int contours, const int* sizes, int* groupCount, int** groupSizes, int** groupTypes,
                    int** indices, int option, std::int64_t* counter)
{
    // The object is separate from the one in SoftTesselation: both look for the same exported
    // name, but maybe in different libraries.
    static Tessellator fill("Driver_Tesselation", {}, GetChosenTessellator);
    // The exported function takes the counter before the option, the reverse of the order here.
    // The results aren't preset either, so a caller should set the group count to 0 and the arrays
    // to null to notice a missing library.
    fill(points, contours, sizes, groupCount, groupSizes, groupTypes, indices, counter, option);
}

void TesselationOpt(float** points, int contours, const int* sizes, int* groupCount, int** groupSizes, int** groupTypes,
                    int** indices, int option)
{
    // A fresh zero for each call, as the counter has to start there; its final value is dropped.
    std::int64_t counter = 0;
    TesselationOpt(points, contours, sizes, groupCount, groupSizes, groupTypes, indices, option, &counter);
}

void SoftTesselation(float** points, int contours, const int* sizes, int* groupCount, int** groupSizes,
                     int** groupTypes, int** indices, int option, std::int64_t* counter)
{
    // Uses the separate library whatever the environment says, unlike TesselationOpt.
    static Tessellator fill("Driver_Tesselation", {}, GetTessellator);
    fill(points, contours, sizes, groupCount, groupSizes, groupTypes, indices, counter, option);
}

// The third parameter is accepted but not read; the contour sizes are the fourth. The option is
// fixed at 0, for polygons.
void Tesselation(float** points, int contours, const int*, const int* sizes, int* groupCount, int** groupSizes,
                 int** groupTypes, int** indices)
{
    TesselationOpt(points, contours, sizes, groupCount, groupSizes, groupTypes, indices, 0);
}

void Tesselation(float** points, int contours, const int*, const int* sizes, int* groupCount, int** groupSizes,
                 int** groupTypes, int** indices, std::int64_t* counter)
{
    TesselationOpt(points, contours, sizes, groupCount, groupSizes, groupTypes, indices, 0, counter);
}

// --- Effect files --------------------------------------------------------------------------------------------------------

int LoadShaderTexture(const char* name, void* parameter)
{
    return Driver::LoadShaderTexture()(name, parameter);
}

int LoadShaderTextureFile(const char* path, void* parameter)
{
    return Driver::LoadShaderTextureFile()(path, parameter);
}

int ReleaseCgFxRelatedTexture(std::uint32_t name, void* parameter)
{
    return Driver::ReleaseCgFxRelatedTexture()(name, parameter);
}

namespace nvFX {

// False stands both for a missing entry and for a driver that answers false; the caller can't tell
// them apart.
bool buildCodeFromUniforms(IContainer* container)
{
    return Driver::buildCodeFromUniforms()(container);
}

bool checkGLError(const char* text)
{
    return Driver::checkGLError()(text);
}

CstBuffer* new_CstBuffer(const char* name)
{
    return Driver::new_CstBuffer()(name);
}

// Here the name comes before the container, while the makers of sampler states and state groups
// take the container first.
Shader* new_GLSLShader(const char* name, Container* container)
{
    return Driver::new_GLSLShader()(name, container);
}

Program* new_Program(Container* container)
{
    return Driver::new_Program()(container);
}

ProgramPipeline* new_ProgramPipeline(Container* container)
{
    return Driver::new_ProgramPipeline()(container);
}

Resource* new_Resource(ResourceRepository* repository, const char* name)
{
    return Driver::new_Resource()(repository, name);
}

SamplerState* new_SamplerState(Container* container, const char* name)
{
    return Driver::new_SamplerState()(container, name);
}

StateGroupCS* new_StateGroupCS(Container* container, const char* name)
{
    return Driver::new_StateGroupCS()(container, name);
}

StateGroupDST* new_StateGroupDST(Container* container, const char* name)
{
    return Driver::new_StateGroupDST()(container, name);
}

StateGroupRaster* new_StateGroupRaster(Container* container, const char* name)
{
    return Driver::new_StateGroupRaster()(container, name);
}

// All three arguments have the same type, so the compiler won't notice when they are swapped.
Uniform* new_Uniform(const char* group, const char* name, const char* type)
{
    return Driver::new_Uniform()(group, name, type);
}

// Without the entry this and the other delete functions do nothing, and the object stays as it is.
void delete_CstBuffer(CstBuffer* buffer)
{
    Driver::delete_CstBuffer()(buffer);
}

void delete_Program(IProgram* program)
{
    Driver::delete_Program()(program);
}

void delete_ProgramPipeline(ProgramPipeline* pipeline)
{
    Driver::delete_ProgramPipeline()(pipeline);
}

void delete_Resource(Resource* resource)
{
    Driver::delete_Resource()(resource);
}

void delete_SamplerState(SamplerState* state)
{
    Driver::delete_SamplerState()(state);
}

void delete_Shader(IShader* shader)
{
    Driver::delete_Shader()(shader);
}

void delete_StateGroupCS(StateGroupCS* state)
{
    Driver::delete_StateGroupCS()(state);
}

void delete_StateGroupDST(StateGroupDST* state)
{
    Driver::delete_StateGroupDST()(state);
}

void delete_StateGroupRaster(StateGroupRaster* state)
{
    Driver::delete_StateGroupRaster()(state);
}

void delete_Uniform(Uniform* uniform)
{
    Driver::delete_Uniform()(uniform);
}

} // namespace nvFX
