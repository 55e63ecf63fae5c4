#pragma once

#include "card/QRTDriverEntries.h"

#include <atomic>

class QRTUnicodeString;

// What the plug-in that draws, the driver, does for the library. It is loaded at the first call that needs it. Without it each
// function answers 0 or null, as each tells. All of them may be called from any thread.

// --- Abilities -------------------------------------------------------------------------------------------------------

/// Tells by a code what the driver can do. Ask for code 0 first, and for others only where that answered 1. The answers stay the
/// same as long as the process lives.
std::int64_t DrawMenb(int code);

/// Whether the driver has one of these abilities. Only the first question takes time. Without a driver the answer is no.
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
std::uint32_t GetPBufferSupport(); ///< 1: the driver also draws without a window
GraphicAcceleration GetGraphicAcceleration(std::uint32_t device);
const char* GetVendor(); ///< the vendor, as the graphics driver tells it; null: unknown
/// What the OpenGL driver tells of itself.
void GetOpenGLVendorAndRenderer(const char** vendor, const char** renderer);
void GetGPUMemoryInformation(std::uint32_t* total, std::uint32_t* available); ///< in KiB; 0: unknown
void GetMaxPBufferSize(int& width, int& height);
void GetMaxTextureSize(std::uint32_t* size);
void GetMaxViewportSize(std::uint32_t* width, std::uint32_t* height);
void GetSoftMaxViewportSize(std::uint32_t* width, std::uint32_t* height);
void GetRGBASize(std::uint32_t* red, std::uint32_t* green, std::uint32_t* blue, std::uint32_t* alpha); ///< in bits

// --- Windows, supports and contexts. Null: the driver makes none -----------------------------------------------------------

QRTGraphicWindow* createGraphicWindow(int width, int height);
QRTGraphicWindowAux* createGraphicWindowAux(const QRTSupport& like, const char* name, int x, int y, int width,
                                            int height);

/// Makes a support whose Draw draws into the image what the other support shows, and as it shows it. Null: one of the two is
/// missing, or nothing can be drawn.
///
/// Such a support can draw many pictures. Each shows the scene, its lights and the camera as they are then. What was set of the
/// other support itself, such as its background, cuts and ambiance, stays as it was when this one was made. SetViewMode gives this
/// one another view mode.
///
/// Several threads may make pictures at once, each of a scene of its own. For `like` such a thread makes a plain QRTSupport(width,
/// height, nullptr), and it adds the viewpoints to the support that comes back. Call SetMain3DViewpoint(1) of the viewpoint that
/// shows the scene: without that its cuts and ambiance are missing. Where no graphics card draws, threads take turns, so that
/// several are no faster than one.
QRTSupport* createSupport(QRTSupport* like, QRTPixelImage* target);
QRTSupport* createSupport(QRTSupport* like, QRTPixelImage* target, void* display);
QRTSupport* createSupport(QRTSupport* like, QRTPixelImage* target, void* display, int flag);
QRTSupport* createSupport(QRTSupport* like, QRTNativeDevice* device);
QRTSupport* createHardOcclusionSupport(QRTSupport* like, float* map, QRTViewpoint* viewpoint);
QRTSupport* createHardOcclusionSupport(QRTSupport* like, float* map, QRTViewpoint* viewpoint, void* data);
QRTVisuContextFactory* DriverCreateVisuContextFactory();
QRTClusterEngine* DriverGetClusterEngine();

// --- Data that the card can drop ---------------------------------------------------------------------------------------

void DeleteRenderData(void* name);
void DeleteRenderAllData(const std::uint64_t* names, std::uint32_t count); ///< numbers of 0 are skipped
void DeleteDLTexture(int name);

/// The driver tells two functions that free what it keeps with edges and faces.
void DriverInitFreeFunctions(void (*freeEdge)(void*), void (*freeFace)(void*));
void DriverFreeEdgeData(void* data);
void DriverFreeFaceData(void* data);

// --- Images and outlines -----------------------------------------------------------------------------------------------

/// Decodes an image whose pixels are compressed in blocks. 1: `result` is a new RGB or RGBA image; 0: it is null.
int UncompressDXTNPixelImage(const QRTPixelImage* blocks, QRTPixelImage*& result);

/// Fills outlines with groups of triangles. `points` has an x and a y for each point, contour after contour. It is an array of
/// malloc, which grows where outlines cross and new vertices are needed. The three results are arrays of malloc too, and the caller
/// frees them. A group is one of triangles (4), a strip (5) or a fan (6). Indices count from 1. `option` is 0 for polygons, 1 and 2
/// for letters. `counter` must be 0 before, and is the number of vertices + 1 afterwards.
void TesselationOpt(float** points, int contours, const int* sizes, int* groupCount, int** groupSizes, int** groupTypes,
                    int** indices, int option, std::int64_t* counter);
void TesselationOpt(float** points, int contours, const int* sizes, int* groupCount, int** groupSizes, int** groupTypes,
                    int** indices, int option);
void SoftTesselation(float** points, int contours, const int* sizes, int* groupCount, int** groupSizes,
                     int** groupTypes, int** indices, int option,
                     std::int64_t* counter); ///< as TesselationOpt, without its faster way for simple outlines
void Tesselation(float** points, int contours, const int* ignored, const int* sizes, int* groupCount, int** groupSizes,
                 int** groupTypes, int** indices);
void Tesselation(float** points, int contours, const int* ignored, const int* sizes, int* groupCount, int** groupSizes,
                 int** groupTypes, int** indices, std::int64_t* counter);

// --- The machine -------------------------------------------------------------------------------------------------------

/// How much is left of 2 GiB once the memory is taken away that all programs use. 0: more than half, 1: more than a quarter, 2:
/// more than an eighth, 3: less. On machines with more memory the answer is 3 too where programs use 2 GiB. It is renewed after
/// 1000 questions, and sooner where little is left.
int CheckMem();
std::int64_t CheckMemAvail();  ///< what is left of the 2 GiB, in bytes; at least 1 where the machine has more memory
std::int64_t GetProcSize();    ///< the memory that all programs used at the last look, in KiB
std::int64_t GetMaxProcSize(); ///< the highest answer that GetProcSize ever gave

/// The name of the graphics library of the system.
const QRTUnicodeString* CheckCertifiedOpenGLLibrary();
int GetFirstAuthorized(); ///< 1: the graphics library may be used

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
