/*
 * Byte-string operations on one std::string, with null C strings taken as empty; SubString makes a
 * new text, while Append, AppendNumber and ReplaceAll change the object itself.
 */
#include "system/QRTString.h"
#include "system/TextAlgorithms.h"

int QRTString::Compare(const QRTString& other) const
{
    return _text.compare(other._text);
}

// Answers 1 for equal texts and 0 for different ones, the reverse of Compare, so one can't stand
// in for the other.
int QRTString::CompareByCase(const QRTString& other) const
{
    return _text == other._text;
}

int QRTString::SearchSubString(const char* text, int from) const
{
    return QRTInternal::Search(_text, std::string(text ? text : ""), from);
}

QRTString QRTString::SubString(int from, int count) const
{
    QRTString result;
    result._text = QRTInternal::Piece(_text, from, count);
    return result;
}

QRTString& QRTString::Append(const QRTString& text)
{
    _text += text._text;
    return *this;
}

QRTString& QRTString::AppendNumber(int number)
{
    _text += std::to_string(number);
    return *this;
}

int QRTString::ReplaceAll(const char* what, const char* with)
{
    return QRTInternal::ReplaceAll(_text, std::string(what ? what : ""), std::string(with ? with : ""));
}

const QRTString& QRTEmptyString()
{
    // Never deleted, so references to it stay valid even in destructors that run at exit.
    static const QRTString& empty = *new QRTString;
    return empty;
}
