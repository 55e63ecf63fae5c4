#pragma once

#include "system/QRTUnicodeString.h"

/// The text of an annotation. Copies are independent, so a drawing thread may keep its own.
class QRTVisTSUnicodeString
{
public:
    QRTVisTSUnicodeString() = default;
    explicit QRTVisTSUnicodeString(const QRTSysTSUnicodeString& text) : _text(text) {}
    QRTVisTSUnicodeString(const QRTVisTSUnicodeString&) = default;
    QRTVisTSUnicodeString& operator=(const QRTVisTSUnicodeString&) = default;
    virtual ~QRTVisTSUnicodeString() = default;

    const QRTSysTSUnicodeString& GetText() const { return _text; }
    void SetText(const QRTSysTSUnicodeString& text) { _text = text; }

private:
    QRTSysTSUnicodeString _text;
};
