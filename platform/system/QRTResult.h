/*
 * Holds the result codes and identifiers of the interfaces. A result is a signed 32-bit number
 * whose sign alone tells success from failure, and an identifier is 128 bits that are compared
 * field by field. The `_iid` literal is worked out while compiling, so a misspelt identifier stops
 * the build and costs nothing at run time.
 */
#pragma once

#include <cstddef>
#include <cstdint>

using HRESULT = std::int32_t; ///< a value below 0 is a failure

// Bits from 0x80000000 up come out negative: 0x80004005 becomes -2147467259, which FAILED then
// recognizes by its sign.
constexpr HRESULT QRTResult(std::uint32_t bits)
{
    return static_cast<HRESULT>(bits);
}

inline constexpr HRESULT S_OK = 0;
inline constexpr HRESULT S_FALSE = 1; ///< no failure, but nothing was done either
inline constexpr HRESULT E_NOTIMPL = QRTResult(0x80004001);
inline constexpr HRESULT E_NOINTERFACE = QRTResult(0x80004002);
inline constexpr HRESULT E_FAIL = QRTResult(0x80004005);
inline constexpr HRESULT E_UNEXPECTED = QRTResult(0x8000FFFF);
inline constexpr HRESULT E_ACCESSDENIED = QRTResult(0x80070005);
inline constexpr HRESULT E_OUTOFMEMORY = QRTResult(0x8007000E);
inline constexpr HRESULT E_INVALIDARG = QRTResult(0x80070057);

// S_FALSE passes as a success too; a caller who needs the difference compares with S_OK.
constexpr bool SUCCEEDED(HRESULT result)
{
    return result >= 0;
}
constexpr bool FAILED(HRESULT result)
{
    return result < 0;
}

/// The identifier of a class or an interface.
struct QRTGUID
{
    std::uint32_t Data1;
    std::uint16_t Data2, Data3;
    std::uint8_t Data4[8];

    bool operator==(const QRTGUID&) const = default;
};

#ifdef QRT_SHORT_NAMES // other libraries have these too, so a program that wants them here asks for them
using GUID = QRTGUID;
using IID = QRTGUID;
#endif

/// "{4E59AA66-C3B3-4828-932D-C53885683662}"_iid; a text of another form does not compile.
consteval QRTGUID operator""_iid(const char* text, std::size_t length)
{
    // 32 digits, 4 dashes and 2 braces.
    constexpr std::size_t TextLength = 38;
    // A throw that is reached while compiling is an error there, so nothing is thrown at run time.
    if (length != TextLength || text[0] != '{' || text[TextLength - 1] != '}')
        throw "an identifier has the form {xxxxxxxx-xxxx-xxxx-xxxx-xxxxxxxxxxxx}";

    std::uint8_t bytes[16] = {};
    int digits = 0;
    for (std::size_t i = 1; i < TextLength - 1; ++i) {
        const char c = text[i];
        // The places of the dashes, with the opening brace at 0: the first 8 digits stand at 1 to
        // 8.
        if (i == 9 || i == 14 || i == 19 || i == 24) {
            if (c != '-')
                throw "a dash is missing";
            continue;
        }
        const int value = c >= '0' && c <= '9'   ? c - '0'
                          : c >= 'a' && c <= 'f' ? c - 'a' + 10
                          : c >= 'A' && c <= 'F' ? c - 'A' + 10
                                                 : throw "not a hexadecimal digit";
        // Two digits share a byte, the high one first: "4E" gives 4, then 4 << 4 | 14 = 0x4E.
        bytes[digits / 2] = static_cast<std::uint8_t>(bytes[digits / 2] << 4 | value);
        ++digits;
    }

    QRTGUID id = {};
    // Shifts make the value independent of the machine's byte order: "4E59AA66" becomes
    // 0x4E59AA66.
    id.Data1 = std::uint32_t{bytes[0]} << 24 | bytes[1] << 16 | bytes[2] << 8 | bytes[3];
    id.Data2 = static_cast<std::uint16_t>(bytes[4] << 8 | bytes[5]);
    id.Data3 = static_cast<std::uint16_t>(bytes[6] << 8 | bytes[7]);
    for (int i = 0; i < 8; ++i)
        id.Data4[i] = bytes[8 + i];
    return id;
}
