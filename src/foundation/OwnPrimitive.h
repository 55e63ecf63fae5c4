#pragma once

#include "foundation/QRTGraphicPrimitive.h"

#include <memory>

namespace QRTInternal {

struct EndPrimitive
{
    void operator()(QRTGraphicPrimitive* primitive) const { QRTGraphicPrimitive::Destroy(primitive); }
};

/// A primitive that one rep owns, or who draws it once. Frames that still read it keep it until they are through.
template <class Primitive>
using OwnPrimitive = std::unique_ptr<Primitive, EndPrimitive>;

} // namespace QRTInternal
