/*
 * Asks the driver, through an entry looked up by name, for both ARB program extensions, and then
 * lets the environment choose between the two positive answers.
 */
#include "card/ShaderPossible.h"

#include "card/DriverEntry.h"
#include "system/QRTEnvironment.h"

#include <cstdint>

using namespace QRTInternal;

int ShaderPossible()
{
    static const int possible = [] {
        DriverEntry<std::uint16_t(const char*)> entry("Driver_IsOpenGLExtensionPresent");
        const auto isPresent = entry.Find();
        // Comes before the variable is read, so QRTSHADER cannot force shaders without both
        // extensions.
        if (!isPresent || !isPresent("GL_ARB_vertex_program") || !isPresent("GL_ARB_fragment_program"))
            return 0;
        constexpr int ByPrograms = 2, Forced = 128;
        return QRTGetEnv("QRTSHADER") ? Forced : ByPrograms;
    }();
    return possible;
}
