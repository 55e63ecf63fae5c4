#pragma once

#include <type_traits>

namespace QRTInternal {

/// The object as one of that kind, by its registered class; null: it is none, or there is no object.
template <class Kind, class Object>
auto As(Object* object)
{
    using Found = std::conditional_t<std::is_const_v<Object>, const Kind, Kind>;
    return object && object->IsAKindOf(Kind::MetaObject()) ? static_cast<Found*>(object) : nullptr;
}

} // namespace QRTInternal
