#pragma once

namespace QRTInternal {

void EnterEffectPasses(); ///< they take part in the frames of supports from now on

} // namespace QRTInternal
