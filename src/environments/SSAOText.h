#pragma once

#include "environments/QRTVisSSAOGIEnvData.h"

#include <string>

namespace QRTInternal {

enum class SSAOStep { Shade, SmoothAcross, SmoothUpwards };

struct SSAOText
{
    std::string name, text; ///< effects of the same name have the same text

    static SSAOText Make(const QRTVisSSAOGIEnvData& data, bool isPerspective, SSAOStep step);
};

} // namespace QRTInternal
