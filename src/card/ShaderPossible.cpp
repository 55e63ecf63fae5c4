#include "card/ShaderPossible.h"
#include "card/DriverEntry.h"

#include <cstdint>

using namespace QRTInternal;

int ShaderPossible()
{
    static const bool possible = [] {
        DriverEntry<std::uint16_t(const char*)> entry("Driver_IsOpenGLExtensionPresent");
        const auto isPresent = entry.Find();
        return isPresent && isPresent("GL_ARB_vertex_program") && isPresent("GL_ARB_fragment_program");
    }();
    return possible;
}
