#pragma once

#include "foundation/QRTRep.h"

#include <memory>

namespace QRTInternal {

struct DestroyRep
{
    void operator()(QRTRep* rep) const { rep->Destroy(); }
};

/// A rep that nothing holds yet, or that only stands in for another one.
template <class Rep>
using OwnRep = std::unique_ptr<Rep, DestroyRep>;

} // namespace QRTInternal
