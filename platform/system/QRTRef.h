#pragma once

#include <cstddef>
#include <utility>

/// A pointer that holds its object: it calls AddRef, and Release when it ends or gets another object.
template <class T>
class QRTRef
{
public:
    QRTRef() = default;
    QRTRef(std::nullptr_t) {}
    explicit QRTRef(T* object) : _object(object) ///< adds a reference; the object may be null
    {
        if (_object)
            _object->AddRef();
    }
    static QRTRef Take(T* object) ///< for a new object, which comes with a reference
    {
        QRTRef ref;
        ref._object = object;
        return ref;
    }
    QRTRef(const QRTRef& other) : QRTRef(other._object) {}
    QRTRef(QRTRef&& other) noexcept : _object(other.Detach()) {}
    QRTRef& operator=(QRTRef other) // references the new object before it releases the old one
    {
        std::swap(_object, other._object);
        return *this;
    }
    ~QRTRef()
    {
        if (_object)
            _object->Release();
    }

    T* Get() const { return _object; }
    T* operator->() const { return _object; }
    T& operator*() const { return *_object; }
    explicit operator bool() const { return _object != nullptr; }
    T* Detach() { return std::exchange(_object, nullptr); } ///< you call Release of the object

    friend bool operator==(const QRTRef& a, const QRTRef& b) { return a._object == b._object; }
    friend bool operator==(const QRTRef& a, const T* b) { return a._object == b; }

private:
    T* _object = nullptr;
};

/// Makes a new T, and holds it.
template <class T, class... Arguments>
QRTRef<T> QRTMake(Arguments&&... arguments)
{
    return QRTRef<T>::Take(new T(std::forward<Arguments>(arguments)...));
}
