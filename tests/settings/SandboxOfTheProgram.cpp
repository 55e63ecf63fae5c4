#include "../SecondProcess.h"
#include "OwnRepositories.h"

#include "system/QRTLibraries.h"

#include <cstdint>

namespace {

std::uint16_t HasEveryExtension(const char*)
{
    return 1;
}

struct UserFolder : testing::Environment
{
    void SetUp() override
    {
        // Whatever driver is there: this one can run shaders.
        QRTSetEntryPoint("QRTVisOpenGL", "Driver_IsOpenGLExtensionPresent",
                         reinterpret_cast<void*>(&HasEveryExtension));
        if (!SecondProcess::IsThis()) // it reads what the first one saved
            OwnRepositories::GetSandbox().Set("QRTUserSettingPath", OwnRepositories::GetSandbox().Path("user"));
    }
};
[[maybe_unused]] testing::Environment* const userFolder = testing::AddGlobalTestEnvironment(new UserFolder);

} // namespace
