#pragma once

#include <cstddef>
#include <new>

namespace QRTInternal {

/// A static value that never ends, since objects that use it may end after everything else. It needs no memory of the heap:
/// whoever ends because there is none left may be the first to use it.
template <class T>
class Lasting
{
public:
    Lasting() { new (_room) T; }
    Lasting(const Lasting&) = delete;
    Lasting& operator=(const Lasting&) = delete;

    T& operator*() { return *std::launder(reinterpret_cast<T*>(_room)); }

private:
    alignas(T) std::byte _room[sizeof(T)];
};

} // namespace QRTInternal
