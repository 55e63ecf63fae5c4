#pragma once

#include <utility>

namespace QRTInternal {

/// Holds a material, a mapping or a texture as those do who show it: by `AddReference`, and in the end `SubReference`,
/// then `Destroy`.
template <class T>
class InUse
{
public:
    InUse() = default;
    explicit InUse(T* used) : _used(used)
    {
        if (_used)
            _used->AddReference();
    }
    InUse(const InUse& other) : InUse(other._used) {}
    InUse(InUse&& other) noexcept : _used(std::exchange(other._used, nullptr)) {}
    InUse& operator=(InUse other) noexcept
    {
        std::swap(_used, other._used);
        return *this;
    }
    ~InUse()
    {
        if (_used && _used->SubReference() == 0) // else others hold it, maybe on other threads
            _used->Destroy();
    }
    static InUse Take(T* used) ///< takes the caller's reference over
    {
        InUse taken;
        taken._used = used;
        return taken;
    }

    T* Get() const { return _used; }
    T* operator->() const { return _used; }
    explicit operator bool() const { return _used != nullptr; }
    T* Share() const ///< adds a reference for the caller
    {
        if (_used)
            _used->AddReference();
        return _used;
    }

private:
    T* _used = nullptr;
};

} // namespace QRTInternal
