#pragma once

#include <memory>

/// A pointer to an object that others may end. It becomes null when they do.
template <class T>
class QRTWatched
{
public:
    QRTWatched() = default;
    QRTWatched(T* object) : _object(object)
    {
        if (object)
            _life = object->GetLife();
    }

    T* Get() const { return _life.expired() ? nullptr : _object; }
    T* operator->() const { return Get(); }
    explicit operator bool() const { return !_life.expired(); }

private:
    T* _object = nullptr;
    std::weak_ptr<const void> _life;
};
