/*
 * Holds the table from which the calls into the driver are made. Whoever uses QRT_DRIVER_ENTRIES
 * passes a macro, which is expanded once for each row with the name, the signature and the neutral
 * answer; QRTDriver.cpp makes its accessors this way. A new row thus brings its accessor and the
 * name to look up with it, but its signature must match the exported function exactly. Rows for
 * void functions keep the last comma and leave the column blank. Comments inside the table must be
 * of the block kind, since a line comment would swallow the rows after it.
 */
#pragma once

#include <cstdint>

// The rows use these classes by pointer alone, so declarations are enough, and whoever includes
// the table needs none of their headers. GetClusterEngine takes no arguments and answers null
// while the entry is missing. No row takes an engine back.
class QRTClusterEngine;
// CreateGraphicWindow answers a pointer to one, or null. In createGraphicWindow that null leads to
// the single log message about missing views.
class QRTGraphicWindow;
// Its maker takes the support to resemble as a pointer to const, whereas the rows that make
// supports take theirs without const.
class QRTGraphicWindowAux;
// Appears in CreateSupportDC alone. That row is separate from CreateSupport because two extern "C"
// functions can't share a name and differ in their parameters.
class QRTNativeDevice;
// Used in two directions: CreateSupport takes an image as its target, and UncompressDXTNPixelImage
// reads a const one and hands out another through a pointer to a pointer.
class QRTPixelImage;
// Three rows make a support, and each of them takes an existing one as `like`. The table has no
// row that deletes one.
class QRTSupport;
// Needed by CreateHardOcclusionSupport alone. The row itself promises no check for null; the short
// wrapper in QRTDriver.cpp makes it.
class QRTViewpoint;
// The row is called SpecificCreateVisuContextFactory, and the public function
// DriverCreateVisuContextFactory. A search for the exported symbol has to use the row's name with
// "Driver_" before it.
class QRTVisuContextFactory;

namespace nvFX {
// These must stand inside nvFX: declared outside, they would be other classes, and the signatures
// that say nvFX:: wouldn't compile. Seven makers take a Container, but no row makes or deletes
// one.
class Container;
// Made from a name alone, without a container.
class CstBuffer;
// To the compiler this is a type of its own beside Container. buildCodeFromUniforms takes this
// one, the makers the other, and declarations alone allow no conversion between the two.
class IContainer;
// delete_Program takes this type, though new_Program answers a Program. Code that passes one to
// the other must see the full classes, because the compiler can't convert between pointers to
// classes that are merely declared.
class IProgram;
// Stands to Shader as IProgram does to Program: it is what delete_Shader takes, while
// new_GLSLShader answers the other type.
class IShader;
// An object from new_Program should go back through delete_Program and not through a delete
// expression: with the class merely declared, a destructor that does any work wouldn't run
// properly.
class Program;
// Maker and delete function use the same type here, so no conversion is needed, unlike for
// programs and shaders.
class ProgramPipeline;
// Made from a repository and a name, in that order, and given back without the repository.
class Resource;
// Passed to new_Resource alone; the other makers work with a container, or with names only.
class ResourceRepository;
// Its maker takes the container first and the name second, as the three state groups do.
class SamplerState;
// Answered by new_GLSLShader, the one maker that takes the name before the container.
class Shader;
// The three state groups have the same shape of rows but separate types, so that the compiler
// refuses a group passed to the delete function of another.
class StateGroupCS;
class StateGroupDST;
class StateGroupRaster;
// Its maker has the last row of the table, which therefore ends without a backslash. To add a row
// below it, put one there first, or the macro ends too early.
class Uniform;
} // namespace nvFX

// Everything that a graphics driver can export, as `extern "C"` functions whose names begin with "Driver_". While the
// driver or an entry is missing, calls answer the neutral value and leave their outputs as the caller preset them.
//
//      name                            signature                                                           neutral answer
// clang-format off
#define QRT_DRIVER_ENTRIES(Entry)                                                                                                                   \
    /* Presence and abilities */                                                                                                                    \
    Entry(DrawMenb,                     std::int64_t(std::int32_t code),                                                                  0)        \
    Entry(GetShadowMappingAbilityFlag,  std::uint16_t(std::int32_t version),                                                              0)        \
    Entry(GetMaxPBufferSize,            void(std::int32_t* width, std::int32_t* height),                                                  )         \
    Entry(IsOpenGLExtensionPresent,     std::uint16_t(const char* name),                                                                  0)        \
    Entry(GetOpenGLVendorAndRenderer,   void(const char** vendor, const char** renderer),                                                 )         \
    Entry(GetOGLVendor,                 const char*(),                                                                                    nullptr)  \
    Entry(GetMaxTextureSize,            void(std::uint32_t* size),                                                                        )         \
    Entry(GetMaxViewportSize,           void(std::uint32_t* width, std::uint32_t* height),                                                )         \
    Entry(GetSoftMaxViewportSize,       void(std::uint32_t* width, std::uint32_t* height),                                                )         \
    Entry(GetRGBASize,                  void(std::uint32_t* red, std::uint32_t* green, std::uint32_t* blue, std::uint32_t* alpha),        )         \
    Entry(GetPBufferSupport,            std::uint32_t(),                                                                                  0)        \
    Entry(IsClippingSectionsSupported,  std::uint32_t(),                                                                                  0)        \
    Entry(GetGPUMemoryInformation,      void(std::uint32_t* total, std::uint32_t* available),                                             )         \
    Entry(GetGraphicAcceleration,       std::int32_t(std::uint32_t device),                                                               0)        \
    /* Makers */                                                                                                                                    \
    Entry(CreateGraphicWindow,          QRTGraphicWindow*(std::int32_t width, std::int32_t height),                                       nullptr)  \
    Entry(CreateSupport,                QRTSupport*(QRTSupport* like, QRTPixelImage* target, void* display, std::int32_t flag),           nullptr)  \
    Entry(SpecificCreateVisuContextFactory, QRTVisuContextFactory*(),                                                                     nullptr)  \
    Entry(CreateSupportDC,              QRTSupport*(QRTSupport* like, QRTNativeDevice* device),                                           nullptr)  \
    Entry(CreateGraphicWindowAux,       QRTGraphicWindowAux*(const QRTSupport* like, const char* name, std::int32_t x, std::int32_t y, std::int32_t width, std::int32_t height), nullptr) \
    Entry(CreateHardOcclusionSupport,   QRTSupport*(QRTSupport* like, float* map, QRTViewpoint* viewpoint, void* data),                   nullptr)  \
    Entry(GetClusterEngine,             QRTClusterEngine*(),                                                                              nullptr)  \
    /* Data on the card, given back */                                                                                                              \
    Entry(DeleteRenderData,             void(void* name),                                                                                 )         \
    Entry(DeleteRenderAllData,          void(const std::uint64_t* names, std::uint32_t count),                                            )         \
    Entry(DeleteDLTexture,              void(std::int32_t name),                                                                          )         \
    /* Helpers that need no card */                                                                                                                 \
    Entry(Tesselation,                  void(float** points, std::int32_t contours, const std::int32_t* sizes, std::int32_t* groupCount,            \
                                             std::int32_t** groupSizes, std::int32_t** groupTypes, std::int32_t** indices, std::int64_t* counter,   \
                                             std::int32_t option),                                                                        )         \
    Entry(UncompressDXTNPixelImage,     std::int32_t(const QRTPixelImage* blocks, QRTPixelImage** plain),                                 0)        \
    /* Textures of effect files */                                                                                                                  \
    Entry(LoadShaderTexture,            std::int32_t(const char* name, void* parameter),                                                  0)        \
    Entry(LoadShaderTextureFile,        std::int32_t(const char* path, void* parameter),                                                  0)        \
    Entry(ReleaseCgFxRelatedTexture,    std::int32_t(std::uint32_t name, void* parameter),                                                0)        \
    /* Back end of the effect framework */                                                                                                          \
    Entry(buildCodeFromUniforms,        bool(nvFX::IContainer* container),                                                                false)    \
    Entry(checkGLError,                 bool(const char* text),                                                                           false)    \
    Entry(delete_CstBuffer,             void(nvFX::CstBuffer*),                                                                           )         \
    Entry(delete_Program,               void(nvFX::IProgram*),                                                                            )         \
    Entry(delete_ProgramPipeline,       void(nvFX::ProgramPipeline*),                                                                     )         \
    Entry(delete_Resource,              void(nvFX::Resource*),                                                                            )         \
    Entry(delete_SamplerState,          void(nvFX::SamplerState*),                                                                        )         \
    Entry(delete_Shader,                void(nvFX::IShader*),                                                                             )         \
    Entry(delete_StateGroupCS,          void(nvFX::StateGroupCS*),                                                                        )         \
    Entry(delete_StateGroupDST,         void(nvFX::StateGroupDST*),                                                                       )         \
    Entry(delete_StateGroupRaster,      void(nvFX::StateGroupRaster*),                                                                    )         \
    Entry(delete_Uniform,               void(nvFX::Uniform*),                                                                             )         \
    Entry(new_CstBuffer,                nvFX::CstBuffer*(const char* name),                                                               nullptr)  \
    Entry(new_GLSLShader,               nvFX::Shader*(const char* name, nvFX::Container*),                                                nullptr)  \
    Entry(new_Program,                  nvFX::Program*(nvFX::Container*),                                                                 nullptr)  \
    Entry(new_ProgramPipeline,          nvFX::ProgramPipeline*(nvFX::Container*),                                                         nullptr)  \
    Entry(new_Resource,                 nvFX::Resource*(nvFX::ResourceRepository*, const char* name),                                     nullptr)  \
    Entry(new_SamplerState,             nvFX::SamplerState*(nvFX::Container*, const char* name),                                          nullptr)  \
    Entry(new_StateGroupCS,             nvFX::StateGroupCS*(nvFX::Container*, const char* name),                                          nullptr)  \
    Entry(new_StateGroupDST,            nvFX::StateGroupDST*(nvFX::Container*, const char* name),                                         nullptr)  \
    Entry(new_StateGroupRaster,         nvFX::StateGroupRaster*(nvFX::Container*, const char* name),                                      nullptr)  \
    Entry(new_Uniform,                  nvFX::Uniform*(const char* group, const char* name, const char* type),                            nullptr)
// clang-format on
