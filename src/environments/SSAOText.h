#pragma once

#include "environments/QRTVisSSAOGIEnvData.h"

#include <string>

namespace QRTInternal {

enum class SSAOStep { Shade, SmoothAcross, SmoothUpwards, Show };

struct SSAOText
{
    std::string name, text; ///< effects of the same name have the same text

    /// The last step lies over the picture. `isSmooth`: which has several samples a pixel there.
    static SSAOText Make(const QRTVisSSAOGIEnvData& data, bool isPerspective, bool isSmooth, SSAOStep step,
                         bool isLast);
};

} // namespace QRTInternal
