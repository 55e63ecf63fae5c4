// Conversions that lose nothing, the two meanings of Compare, numbers whatever the locale, error texts.
#include "CommaLocale.h"
#include "Sandbox.h"
#include "basics/ConvertCharPtrToUnicode.h"
#include "system/QRTCodePage.h"
#include "system/QRTCollection.h"
#include "system/QRTError.h"
#include "system/QRTTokens.h"
#include "system/QRTUnicodeString.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>

// Well-formed UTF-8 becomes UTF-16, and a surrogate on its own survives both ways in its
// three-byte form. Bytes that form no sequence are widened one by one instead of being dropped: E2
// 82 gives U+00E2 U+0082, which is written back as C3 A2 C2 82. Hence the bytes expected at the
// end stand apart from those at the start.
TEST(UnicodeString, ConvertsBothWays)
{
    struct Case
    {
        const char* what;
        std::string bytes;
        std::u16string units;
        std::string bytesAgain;
    } cases[] = {
        {"two and three bytes", "Ø €", u"Ø €", "Ø €"},
        {"a pair", "\xF0\x9F\x9A\x80", u"\xD83D\xDE80", "\xF0\x9F\x9A\x80"},
        {"a lone surrogate", "\xED\xA0\xBD!", u"\xD83D!", "\xED\xA0\xBD!"},
        {"a byte of another code page", "caf\xE9", u"café", "café"},
        {"a sequence cut short", "\xE2\x82", u"\u00E2\u0082", "\xC3\xA2\xC2\x82"},
        {"an overlong sequence", "\xC0\x80", u"\u00C0\u0080", "\xC3\x80\xC2\x80"},
    };
    for (const Case& c : cases) {
        const QRTUnicodeString text(c.bytes.c_str());
        EXPECT_EQ(std::u16string(text.ConvertToUCChar()), c.units) << c.what;
        EXPECT_EQ(text.ConvertToString(), c.bytesAgain.c_str()) << c.what;
    }

    // With a length given, a zero is a character like others. All three units must pass through
    // the byte string and back, so neither conversion may stop at a terminator.
    const char16_t withZero[] = {u'a', 0, u'b'};
    const QRTUnicodeString text(withZero, 3);
    EXPECT_EQ(text.GetLengthInChar(), 3);
    EXPECT_EQ(text.ConvertToString().GetLengthInChar(), 3);
    EXPECT_EQ(QRTUnicodeString(text.ConvertToString()), text);
}

TEST(Text, IsWidenedByteByByte)
{
    // Each byte becomes the unit of the same value, whatever the code page. The way back keeps the
    // low byte alone, so U+0141 ends as 0x41, an "A". Both results are arrays that the caller must
    // delete.
    const std::unique_ptr<char16_t[]> wide(ConvertCharPtrToUnicode("a\xE4"));
    EXPECT_EQ(std::u16string(wide.get()), u"a\u00E4");
    const std::unique_ptr<char[]> narrow(ConvertUnicodeToCharPtr(u"\u0141b"));
    EXPECT_STREQ(narrow.get(), "Ab");
    EXPECT_EQ(ConvertUnicodeToCharPtr(nullptr), nullptr);
}

TEST(Text, IsComparedSearchedAndChanged)
{
    EXPECT_EQ(QRTString("a").Compare("a"), 0);
    EXPECT_LT(QRTString("a").Compare("b"), 0);
    // Here, and in Compare of QRTUnicodeString, a result other than 0 means equal. Compare of
    // QRTString answers as strcmp does, with 0 for equal, so swapping the string types turns a
    // condition round.
    EXPECT_NE(QRTString("a").CompareByCase("a"), 0);
    EXPECT_EQ(QRTString("a").CompareByCase("A"), 0);
    EXPECT_NE(QRTUnicodeString("a").Compare("a"), 0);
    EXPECT_TRUE(QRTString(nullptr) == "");
    EXPECT_TRUE("b" > QRTString("a"));

    QRTString text("aXbXX");
    // Three matches are replaced, and what was put in isn't searched again; otherwise "XX" for "X"
    // would never come to an end.
    EXPECT_EQ(text.ReplaceAll("X", "XX"), 3);
    EXPECT_EQ(text, "aXXbXXXX");
    EXPECT_EQ(text.SearchSubString("b"), 3);
    // Positions count from 0. The "b" is at 3, so a search from 4 misses it and gives -1.
    EXPECT_EQ(text.SearchSubString("b", 4), -1);
    EXPECT_EQ(text.SubString(3, 2), "bX");
    EXPECT_EQ(text.SubString(100), "");
    EXPECT_EQ(QRTString("n").AppendNumber(-7), "n-7");
    EXPECT_EQ(QRTUnicodeString(" \tÀ b\r\n").Strip().ToLower(), QRTUnicodeString("à b"));
    // Strip(0) takes blanks off the front alone, while the call without an argument clears both
    // ends.
    EXPECT_EQ(QRTUnicodeString(" a ").Strip(0), QRTUnicodeString("a "));
}

TEST_F(CommaLocale, FormattedNumbersHaveAPoint)
{
    EXPECT_EQ(QRTUnicodeString::BuildFromNum(1.5), QRTUnicodeString("1.5"));
    EXPECT_EQ(QRTUnicodeString::BuildFromNum(3, "%05d"), QRTUnicodeString("00003"));
    // One digit, the point and a hundred decimals make 102 characters, so a long result mustn't be
    // cut to a buffer of fixed size.
    EXPECT_EQ(QRTUnicodeString::BuildFromNum(1.0, "%.100f").GetLengthInChar(), 102);
}

TEST(Tokens, EmptyOnesCountWhenAsked)
{
    const auto join = [](const char* text, bool keepEmpty) {
        // Three separators in "a;,b;" bound four tokens, of which the second and the last are
        // empty. The brackets make these visible in the result.
        QRTTokens tokens(text, ";,", keepEmpty);
        std::string result;
        for (std::string_view token; tokens.Next(token);)
            result.append("[").append(token).append("]");
        return result;
    };
    EXPECT_EQ(join("a;,b;", false), "[a][b]");
    EXPECT_EQ(join("a;,b;", true), "[a][][b][]");
    EXPECT_EQ(join("", false), "");
}

TEST(Collection, CountsFromOne)
{
    QRTRawCollint list;
    for (const int value : {3, 1, 3, 2})
        list.Append(value);
    // Positions start at 1, which leaves 0 to say "not found". The second argument is where the
    // search starts: from 2 on, the next 3 is at position 3.
    EXPECT_EQ(list.Locate(3), 1);
    EXPECT_EQ(list.Locate(3, 2), 3);
    EXPECT_EQ(list.Locate(7), 0);
    list.RemoveDuplicates();
    // The list is both source and target, so its end must be settled before it grows: three values
    // become six, not an endless copy.
    list.Append(list);
    EXPECT_EQ(list.Size(), 6);
    list.RemovePosition(1);
    list.Sort();
    EXPECT_EQ(list[1], 1);
    EXPECT_EQ(list[5], 3);
}

namespace {

class DiskError : public QRTError
{
    QRTDeclareError(DiskError, QRTError)
public:
    void GetErrorTable(unsigned* count, const QRTErrDsc** table) const override
    {
        // The rows are static because the caller reads them after this method has returned. {s1},
        // {i1} and {i2} take the thrown values by type and order; {s2} has none and vanishes,
        // while {x} is no placeholder and stays.
        static const QRTErrDsc rows[] = {{7, "Full", "{s1}: {i1} of {i2} bytes{s2}{x}", "Make room."}};
        *count = 1;
        *table = rows;
    }
};

} // namespace

TEST(Errors, CarryTheirTextsWithTheValues)
{
    QRTError* kept = nullptr;
    try {
        QRTThrow(DiskError(7), "home", 3, 10u);
    } catch (const QRTError& error) {
        // The thrown object ends with its handler, so a copy is needed to read the texts later.
        // Release gives it back.
        kept = error.CloneSelf();
    }
    ASSERT_NE(kept, nullptr);
    EXPECT_STREQ(kept->GetMessageText(0), "home: 3 of 10 bytes{x}");
    EXPECT_STREQ(kept->GetMessageText(1), "Make room.");
    EXPECT_TRUE(kept->IsAKindOf("DiskError"));
    kept->Release();

    EXPECT_STREQ(QRTError(0x20001).GetMessageText(0), "Error 0x20001");
    EXPECT_STREQ(QRTError(7, "given").GetMessageText(0), "given");
}

TEST(CodePage, FollowsTheLanguageUnlessATestChoosesIt)
{
    // The language is compared whole: "ber" mustn't pass for "be", whose page would be 1251. For
    // Chinese the country decides, 936 or 950, and a modifier such as "@x" doesn't matter.
    const struct Case
    {
        const char* locale;
        int codePage;
    } cases[] = {{"en_US.UTF-8", 1252}, {"C", 1252},    {"pl_PL", 1250},   {"th", 874},      {"ja_JP.eucJP", 932},
                 {"zh_CN", 936},        {"zh_TW", 950}, {"mk_MK@x", 1251}, {"ber_DZ", 1252}, {"vi_VN", 1258}};
    for (const Case& c : cases) {
        Sandbox box;
        box.Set("LC_ALL", c.locale);
        // 0 withdraws a chosen page, so that the next question is answered from the locale just
        // set.
        QRTSetAnsiCodePage(0);
        EXPECT_EQ(QRTGetAnsiCodePage(), c.codePage) << c.locale;
    }
    QRTSetAnsiCodePage(932);
    EXPECT_EQ(QRTGetAnsiCodePage(), 932);
    // The choice holds for the whole process; left at 932 it would reach the tests that run later.
    QRTSetAnsiCodePage(0);
}
