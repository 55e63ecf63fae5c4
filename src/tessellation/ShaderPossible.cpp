/*
 * Tells whether graphics are wanted and the OpenGL driver has both ARB program extensions; asked
 * once, on the first call, and 0 if the driver function can't be found.
 */
#include "tessellation/ShaderPossible.h"
#include "system/QRTLibraries.h"
#include "system/QRTProcess.h"

#include <cstdint>

int ShaderPossible()
{
    static const bool possible = [] {
        if (QRTSysGetBatchMode() == 2) // no graphics wanted
            return false;
        const auto isPresent = reinterpret_cast<std::uint16_t (*)(const char*)>(
            QRTGetFunctionAddress("QRTVisOpenGL.dll", "Driver_IsOpenGLExtensionPresent"));
        return isPresent && isPresent("GL_ARB_vertex_program") && isPresent("GL_ARB_fragment_program");
    }();
    return possible;
}
