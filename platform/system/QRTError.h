#pragma once

#include "system/QRTBaseUnknown.h"
#include "system/QRTUnicodeString.h"

#include <string>
#include <type_traits>
#include <vector>

/// The texts for one error in the table of its class.
struct QRTErrDsc
{
    std::uint32_t code;
    const char* key;
    const char* request;    ///< a short text, where {s1} {s2} … and {i1} {i2} … stand for the parameters
    const char* diagnostic; ///< a longer text
};

/// Base of the exceptions. Its texts are those of the constructor, or those of the table of its class, or "Error 0x…" where there
/// are none.
class QRTError : public QRTBaseUnknown
{
    QRTDeclareClass(QRTError, QRTBaseUnknown)
public:
    explicit QRTError(std::uint32_t code = 0, const char* request = nullptr, const char* diagnostic = nullptr);

    std::uint32_t GetCode() const { return _code; }

    /// Sets the parameters of the texts. Texts and integers are numbered separately, in their order. A call without texts keeps the
    /// former texts, and one without integers the former integers.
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
    /// 0: the short text, 1: the longer one. It is valid as long as the error.
    const char* GetMessageText(int which) const;
    QRTError& Setup(const char* source, int line); ///< notes the place where it was thrown
    const char* GetSource() const { return _source.c_str(); }
    int GetLine() const { return _line; }

    virtual QRTError* CloneSelf() const; ///< a copy with one reference, to keep it after it was caught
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

/// Declares what each class of errors needs.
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
inline constexpr std::uint32_t QRTOutOfMemory = 0x20001; ///< the code of a QRTResourceError where memory has ended

/// Sets the parameters of an error, and throws it.
template <class Error, class... Values>
[[noreturn]] void QRTThrow(Error error, const Values&... parameters)
{
    if constexpr (sizeof...(parameters) > 0)
        error.SetParameters(sizeof...(parameters), parameters...);
    throw error;
}
