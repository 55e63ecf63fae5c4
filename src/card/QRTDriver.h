#pragma once

#include "card/QRTDriverEntries.h"

#include <atomic>

class QRTUnicodeString;

// Everything that the graphics driver library does for us. It is loaded by name at the first call that needs it; while
// it or an entry is missing, each function gives its neutral answer. From any thread.

// --- Abilities -------------------------------------------------------------------------------------------------------

/// What a driver does, by code. Ask code 0 first, and others only when it answered 1. Answers stay for the process.
std::int64_t DrawMenb(int code);

/// One of these abilities, as a yes or no that costs nothing to ask again. No, while no driver is there.
class QRTDriverSwitch
{
public:
    explicit constexpr QRTDriverSwitch(int code) : _code(code) {}
    bool IsOn()
    {
        const Answer known = _answer.load(std::memory_order_relaxed);
        return known == Unknown ? Ask() : known == Yes;
    }

private:
    enum Answer : signed char { Unknown, Yes, No };
    bool Ask();

    const int _code;
    std::atomic<Answer> _answer = Unknown;
};

enum QRTVisShadowVersion : std::int32_t;
enum GraphicAcceleration : std::int32_t { QRTAccelerationUnknown, QRTAccelerationSoftware, QRTAccelerationHardware };

std::uint16_t GetShadowMappingAbilityFlag(QRTVisShadowVersion version);
std::uint16_t IsOpenGLExtensionPresent(const char* name);
std::uint32_t IsClippingSectionsSupported();
std::uint32_t GetPBufferSupport(); ///< 1: it draws off screen
GraphicAcceleration GetGraphicAcceleration(std::uint32_t device);
const char* GetVendor(); ///< null: unknown
void GetOpenGLVendorAndRenderer(const char** vendor,
                                const char** renderer); ///< of the OpenGL driver, whichever is chosen
void GetGPUMemoryInformation(std::uint32_t* total, std::uint32_t* available); ///< in KiB; 0: unknown
void GetMaxPBufferSize(int& width, int& height);
void GetMaxTextureSize(std::uint32_t* size);
void GetMaxViewportSize(std::uint32_t* width, std::uint32_t* height);
void GetSoftMaxViewportSize(std::uint32_t* width, std::uint32_t* height);
void GetRGBASize(std::uint32_t* red, std::uint32_t* green, std::uint32_t* blue, std::uint32_t* alpha); ///< in bits

// --- Windows, supports and contexts; null: the driver makes none ---------------------------------------------------------

QRTGraphicWindow* createGraphicWindow(int width, int height);
QRTGraphicWindowAux* createGraphicWindowAux(const QRTSupport& like, const char* name, int x, int y, int width,
                                            int height);

/// Draws into the image what the other support shows, and as it does. Null without both, or where nothing can be drawn.
/// Kept for many pictures it follows the scene, its lights and the camera. All that was set of the other one itself stays as
/// it was then, such as background, cuts and ambiance; SetViewMode gives it another view mode.
///
/// Several threads may make pictures at once, each of a scene of its own: `like` is then a plain
/// QRTSupport(width, height, nullptr) of that thread, and the viewpoints are added to what comes back. The one of the scene
/// is told so by SetMain3DViewpoint(1), or it is shown without cuts and ambiances, and with all that lies behind. Drivers
/// that draw on the processor let them take turns: there more threads make no more pictures, and each has to warm up.
QRTSupport* createSupport(QRTSupport* like, QRTPixelImage* target);
QRTSupport* createSupport(QRTSupport* like, QRTPixelImage* target, void* display);
QRTSupport* createSupport(QRTSupport* like, QRTPixelImage* target, void* display, int flag);
QRTSupport* createSupport(QRTSupport* like, QRTNativeDevice* device);
QRTSupport* createHardOcclusionSupport(QRTSupport* like, float* map, QRTViewpoint* viewpoint);
QRTSupport* createHardOcclusionSupport(QRTSupport* like, float* map, QRTViewpoint* viewpoint, void* data);
QRTVisuContextFactory* DriverCreateVisuContextFactory();
QRTClusterEngine* DriverGetClusterEngine();

// --- Data on the card, given back --------------------------------------------------------------------------------------

void DeleteRenderData(void* name);
void DeleteRenderAllData(const std::uint64_t* names, std::uint32_t count); ///< zeros are skipped
void DeleteDLTexture(int name);

/// What a driver hung on an edge or a face, and how it frees it.
void DriverInitFreeFunctions(void (*freeEdge)(void*), void (*freeFace)(void*));
void DriverFreeEdgeData(void* data);
void DriverFreeFaceData(void* data);

// --- Images and outlines -----------------------------------------------------------------------------------------------

/// Decodes a block-compressed image. 1: `result` is a new RGB or RGBA image; 0: null.
int UncompressDXTNPixelImage(const QRTPixelImage* blocks, QRTPixelImage*& result);

/// Fills outlines (x, y pairs, contour after contour) with groups of triangles. `points` and the three results are
/// malloc arrays of the caller; `points` may grow by vertices where outlines cross. Groups are triangles (4), strips (5)
/// and fans (6), indices count from 1. `option`: 0 polygons, 1 and 2 letters. `counter` comes in as 0 and goes out as the
/// number of vertices + 1.
void TesselationOpt(float** points, int contours, const int* sizes, int* groupCount, int** groupSizes, int** groupTypes,
                    int** indices, int option, std::int64_t* counter);
void TesselationOpt(float** points, int contours, const int* sizes, int* groupCount, int** groupSizes, int** groupTypes,
                    int** indices, int option);
void SoftTesselation(float** points, int contours, const int* sizes, int* groupCount, int** groupSizes,
                     int** groupTypes, int** indices, int option,
                     std::int64_t* counter); ///< always by the tessellation library
void Tesselation(float** points, int contours, const int* ignored, const int* sizes, int* groupCount, int** groupSizes,
                 int** groupTypes, int** indices);
void Tesselation(float** points, int contours, const int* ignored, const int* sizes, int* groupCount, int** groupSizes,
                 int** groupTypes, int** indices, std::int64_t* counter);

// --- The machine -------------------------------------------------------------------------------------------------------

/// How much is left of the first 2 GiB of physical memory: 0 more than half, 1 more than a quarter, 2 more than an eighth, 3
/// less. What all programs use counts against these first: once it is 2 GiB, nothing is left, however much the machine has.
/// The answer is renewed after 1000 questions, sooner when there is less.
int CheckMem();
std::int64_t CheckMemAvail();  ///< what is left of them, in bytes; at least 1 where there is more than 2 GiB
std::int64_t GetProcSize();    ///< what all programs used of them at the last look, in KiB
std::int64_t GetMaxProcSize(); ///< the most that ever was

/// The graphics library of the system. Here it needs no search and no certificate: the loader knows the right one.
const QRTUnicodeString* CheckCertifiedOpenGLLibrary();
int GetFirstAuthorized(); ///< 1: it may be used

// --- Effect files --------------------------------------------------------------------------------------------------------

int LoadShaderTexture(const char* name, void* parameter);
int LoadShaderTextureFile(const char* path, void* parameter);
int ReleaseCgFxRelatedTexture(std::uint32_t name, void* parameter);

namespace nvFX {
bool buildCodeFromUniforms(IContainer* container);
bool checkGLError(const char* text);
CstBuffer* new_CstBuffer(const char* name);
Shader* new_GLSLShader(const char* name, Container* container);
Program* new_Program(Container* container);
ProgramPipeline* new_ProgramPipeline(Container* container);
Resource* new_Resource(ResourceRepository* repository, const char* name);
SamplerState* new_SamplerState(Container* container, const char* name);
StateGroupCS* new_StateGroupCS(Container* container, const char* name);
StateGroupDST* new_StateGroupDST(Container* container, const char* name);
StateGroupRaster* new_StateGroupRaster(Container* container, const char* name);
Uniform* new_Uniform(const char* group, const char* name, const char* type);
void delete_CstBuffer(CstBuffer* buffer);
void delete_Program(IProgram* program);
void delete_ProgramPipeline(ProgramPipeline* pipeline);
void delete_Resource(Resource* resource);
void delete_SamplerState(SamplerState* state);
void delete_Shader(IShader* shader);
void delete_StateGroupCS(StateGroupCS* state);
void delete_StateGroupDST(StateGroupDST* state);
void delete_StateGroupRaster(StateGroupRaster* state);
void delete_Uniform(Uniform* uniform);
} // namespace nvFX
