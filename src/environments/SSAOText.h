#pragma once

#include "environments/QRTVisSSAOGIEnvData.h"

#include <string>

namespace QRTInternal {

enum class SSAOStep { Shade, SmoothAcross, SmoothUpwards };

struct SSAOText
{
    std::string name, text; ///< effects of the same name have the same text

    /// `isSmooth`: the picture under the last step has several samples a pixel.
    static SSAOText Make(const QRTVisSSAOGIEnvData& data, bool isPerspective, bool isSmooth, SSAOStep step);
};

} // namespace QRTInternal
