#pragma once

#include "system/QRTBaseUnknown.h"
#include "system/QRTUnicodeString.h"

#include <string>
#include <type_traits>
#include <vector>

/// One row of an error class's table.
struct QRTErrDsc
{
    std::uint32_t code;
    const char* key;
    const char* request;    ///< short text; {s1} {s2} … and {i1} {i2} … mark the parameters
    const char* diagnostic; ///< long text
};

/// Thrown by value and caught by reference. Texts come from the constructor, else from the class's table, else they
/// are "Error 0x…".
class QRTError : public QRTBaseUnknown
{
    QRTDeclareClass(QRTError, QRTBaseUnknown)
public:
    explicit QRTError(std::uint32_t code = 0, const char* request = nullptr, const char* diagnostic = nullptr);

    std::uint32_t GetCode() const { return _code; }

    /// Texts and integers, each kind numbered in order; a call leaves alone the kind that it has none of. A null text
    /// inserts nothing, nor does a missing parameter.
    template <class... Values>
    QRTError& SetParameters(int /*count*/, const Values&... values)
    {
        if ((!IsNumber<Values> || ...))
            _texts.clear();
        if ((IsNumber<Values> || ...))
            _numbers.clear();
        (AddParameter(values), ...);
        return *this;
    }
    const char* GetMessageText(int which) const;   ///< 0 request, 1 diagnostic; valid as long as the error
    QRTError& Setup(const char* source, int line); ///< notes where it was raised
    const char* GetSource() const { return _source.c_str(); }
    int GetLine() const { return _line; }

    virtual QRTError* CloneSelf() const; ///< a counted copy, to keep one beyond its handler
    virtual void GetErrorTable(unsigned* count, const QRTErrDsc** table) const;

private:
    template <class Value>
    static constexpr bool IsNumber = std::is_integral_v<Value> || std::is_enum_v<Value>;

    template <class Value>
    void AddParameter(const Value& value)
    {
        if constexpr (IsNumber<Value>)
            _numbers.push_back(std::to_string(static_cast<long long>(value)));
        else if constexpr (std::is_same_v<Value, QRTUnicodeString>)
            _texts.emplace_back(value.ConvertToString().ConvertToChar());
        else if constexpr (std::is_convertible_v<Value, const char*>) {
            const char* text = value;
            _texts.emplace_back(text ? text : "");
        } else
            _texts.emplace_back(value);
    }

    std::uint32_t _code;
    std::string _given[2]; // request and diagnostic of the constructor
    std::vector<std::string> _texts, _numbers;
    std::string _source;
    int _line = 0;
    mutable std::string _messages[2];
};

/// An error class: type queries, constructors, a copy of its own kind.
#define QRTDeclareError(Class, Base)                                                                                   \
    QRTDeclareClass(Class, Base)                                                                                       \
public:                                                                                                                \
    using Base::Base;                                                                                                  \
    QRTError* CloneSelf() const override                                                                               \
    {                                                                                                                  \
        return new Class(*this);                                                                                       \
    }

class QRTInternalError : public QRTError
{
    QRTDeclareError(QRTInternalError, QRTError)
};
class QRTResourceError : public QRTError
{
    QRTDeclareError(QRTResourceError, QRTError)
};
inline constexpr std::uint32_t QRTOutOfMemory = 0x20001; ///< code of a QRTResourceError when memory runs out

/// Sets the parameters and throws.
template <class Error, class... Values>
[[noreturn]] void QRTThrow(Error error, const Values&... parameters)
{
    if constexpr (sizeof...(parameters) > 0)
        error.SetParameters(sizeof...(parameters), parameters...);
    throw error;
}
