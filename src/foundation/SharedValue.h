#pragma once

#include <atomic>
#include <utility>

namespace QRTInternal {

/// A value that copies share until one of them changes it. Nothing is kept of one that nobody has changed. The copies may
/// belong to several threads.
template <class T>
class SharedValue
{
public:
    SharedValue() = default;
    SharedValue(const SharedValue& other) : _kept(other._kept)
    {
        if (_kept)
            ++_kept->holders;
    }
    SharedValue& operator=(SharedValue other) noexcept
    {
        std::swap(_kept, other._kept);
        return *this;
    }
    ~SharedValue()
    {
        if (_kept && --_kept->holders == 0)
            delete _kept;
    }

    const T& operator*() const
    {
        static const T unchanged;
        return _kept ? _kept->value : unchanged;
    }
    const T* operator->() const { return &**this; }

    template <class Member>
    void Set(Member T::*member, const Member& value)
    {
        if (!((**this).*member == value))
            Change().*member = value;
    }

private:
    struct Kept
    {
        explicit Kept(const T& copied) : value(copied) {}
        T value;
        std::atomic<int> holders = 1;
    };
    T& Change()
    {
        if (!_kept || _kept->holders != 1) {
            SharedValue own;
            own._kept = new Kept(**this);
            std::swap(_kept, own._kept);
        }
        return _kept->value;
    }

    Kept* _kept = nullptr;
};

} // namespace QRTInternal
