/*
 * Checks how the registry finds fonts in a tree of folders, what it tells about them, and how a
 * character that one font lacks is found in another. A test sets up a FontEnvironment, writes
 * small made fonts into it and then asks; the first question builds the registry, so files meant
 * to be listed must be there before it. The registry is static and shared by the tests, which is
 * why each environment has it built anew. Settings outside the environment's care, such as
 * sTextQual, are put back by the test that changes them.
 */
#include "FontEnvironment.h"
#include "SfntFile.h"
#include "fonts/QRTFontServices.h"
#include "fonts/sfnt/QRTOpenTypeFont.h"
#include "fonts/sfnt/QRTOpenTypeGlyph.h"
#include "fonts/sfnt/QRTTrueTypeCollectionFont.h"
#include "fonts/sfnt/QRTTrueTypeFont.h"
#include "system/QRTFiles.h"
#include "window/QRTRegistry.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <filesystem>
#include <gmock/gmock.h>
#include <iterator>
#include <set>
#include <string>
#include <thread>

namespace {

using testing::HasSubstr;
using testing::Not;

// A version from 18000 on makes sGetFont answer a TrueType name with a QRTOpenTypeFont, which the
// casts in this file count on.
constexpr unsigned Current = 21000;

// The count is asked first because that builds the registry; entries of the array beyond it are
// left out. Names are compared with their case, unlike in sGetFont.
int CountFonts(const std::string& name)
{
    const int count = QRTFont::sGetFontCount();
    return static_cast<int>(std::count_if(QRTFont::sEnvFontGenInfo.begin(), QRTFont::sEnvFontGenInfo.begin() + count,
                                          [&](const auto& font) { return font.FileName == name; }));
}

TEST(FontRegistry, FontsAreFoundInTheFoldersOfTheRoots)
{
    FontEnvironment environment;
    environment.AddFile("TrueType/late.ttf", MakeFont({.family = "Late"}));
    // This one is written second and still wins the lookup below, so the folder decides and not
    // the order of writing.
    environment.AddFile("Fonts/late.ttf", MakeFont({.family = "Early"}));
    environment.AddFile("TrueType/Mixed.Ttf", MakeFont({}));
    environment.AddFile("OpenType/.hidden.otf", MakeFont({}));
    environment.AddFile("Elsewhere/other.ttf", MakeFont({}));

    EXPECT_EQ(CountFonts("late.ttf"), 2);
    // Counts cannot be negative, so a sum of 0 means that none of the three is listed: an
    // extension in mixed case, a hidden file and a folder the registry does not search.
    EXPECT_EQ(CountFonts("Mixed.Ttf") + CountFonts(".hidden.otf") + CountFonts("other.ttf"), 0);
    const auto* font = static_cast<QRTTrueTypeFont*>(QRTFont::sGetFont("LATE.TTF"));
    ASSERT_NE(font, nullptr);
    EXPECT_EQ(font->GetNames().FamilyName, "Early");
    // Asking again gives the same object, whatever the case of the name.
    EXPECT_EQ(QRTFont::sGetFont("late.ttf"), font);
}

TEST(FontRegistry, TheStrokeFontComesUprightAndSlanted)
{
    const FontEnvironment environment;
    std::filesystem::create_directory(environment.GetFolder() / "Stroke");
    // The copy has its extension in capitals, which is accepted for the lookup at the end, whereas
    // Mixed.Ttf in the test before is not.
    std::filesystem::copy_file(std::filesystem::path(QRTGetDataFolder()) / "Stroke/SSS2.font",
                               environment.GetFolder() / "Stroke/CAPITALS.FONT");
    ASSERT_EQ(CountFonts("SSS2.font"), 1);
    ASSERT_EQ(CountFonts("SSS2_Italic.font"), 1);
    // sGetFontName counts from 1, while sGetFontStyle below counts from 0. Index 0 is upright and
    // index 1 slanted.
    EXPECT_STREQ(QRTFont::sGetFontName(1), "LINE.font");
    EXPECT_STREQ(QRTFont::sGetDefaultFont(), "SSS2.font");
    for (int i = 0; i < 2; ++i) {
        int bold = -1, italic = -1;
        QRTFont::sGetFontStyle(i, bold, italic);
        EXPECT_EQ(bold, 0);
        EXPECT_EQ(italic, i);
    }
    EXPECT_NE(QRTFont::sGetFont("CAPITALS.FONT"), nullptr);
}

TEST(FontRegistry, HostsListFontsAndWhatTheyTell)
{
    FontEnvironment environment;
    environment.AddFile("TrueType/plan.ttf", MakeFont({.family = "Plan"}));
    QRTListValQRTUnicodeString files;
    ASSERT_EQ(QRTFontGetFontList(files), S_OK);
    std::set<std::string> listed;
    // The list counts from 1, so its size is a valid index.
    for (int i = 1; i <= files.Size(); ++i) {
        QRTFont* font = nullptr;
        ASSERT_EQ(QRTFontGetFont(files[i], font), S_OK) << i;
        QRTString file, language, family, display, shortFamily, style, fullName, postScriptName;
        int kind = -1, bold = -1, italic = -1, proportional = -1;
        float angle = -1;
        QRTUnicodeString name, path;
        EXPECT_EQ(QRTFontGetFontGeneralInformation(font, file, kind, language), S_OK);
        EXPECT_EQ(QRTFontGetFontNames(font, name, path), S_OK);
        EXPECT_EQ(QRTFontGetFontOtherGeneralInformation(font, family, display, bold, italic, shortFamily, proportional,
                                                        angle, style, fullName, postScriptName),
                  S_OK);
        EXPECT_EQ(name, files[i]);
        EXPECT_EQ(QRTUnicodeString(file), name);
        // The slanted stroke font is in the list too, so it also has to give the path of a file
        // that exists.
        EXPECT_TRUE(std::filesystem::exists(path.ConvertToString().ConvertToChar())) << file;
        // The slant is expected from the file name alone; a listed font that is slanted without
        // saying so in its name would fail here.
        const bool isNamedSo = file.SearchSubString("Ita") >= 0 || file.SearchSubString("Obli") >= 0;
        EXPECT_EQ(italic, isNamedSo) << file;
        listed.insert(std::string(file) + ":" + std::string(family));
    }
    EXPECT_TRUE(listed.contains("plan.ttf:Plan"));
    // Nothing follows the colon, as a stroke font tells no family.
    EXPECT_TRUE(listed.contains("SSS2_Italic.font:"));
}

TEST(FontRegistry, TextSettingsComeFromTheEnvironment)
{
    // Filling is turned off by FALSE, but not by fAlse, an empty value or no. A quality of 0.0001
    // is raised to 0.001 and 0.25 is taken as it is, while 1.5 and a word leave the 0.01 set
    // before.
    struct Case
    {
        const char *fill, *quality;
        int isFilled;
        double kept;
    } cases[] = {
        {"FALSE", "0.0001", 0, 0.001}, {"fAlse", "1.5", 1, 0.01}, {"", "0.25", 1, 0.25}, {"no", "fine", 1, 0.01}};
    for (const Case& c : cases) {
        // This has to be set in each round, since the environment restores variables but not this
        // static value, and a refused quality shows only by what was there before.
        QRTFont::sTextQual = 0.01;
        const FontEnvironment environment{{"QRTTextFill", c.fill}, {"QRTTextQual", c.quality}};
        // The variables are read when the registry is built, which this question brings about.
        QRTFont::sGetFontCount();
        EXPECT_EQ(QRTFont::sTextFill, c.isFilled) << c.fill;
        EXPECT_EQ(QRTFont::sTextQual, c.kept) << c.quality;
    }
    QRTFont::sTextQual = 0.01;
}

TEST(FontRegistry, EachFaceOfACollectionIsAFont)
{
    FontEnvironment environment;
    // The file's own name already ends like that of a second face. The first face keeps it, and
    // the others get their number added before the extension: all_1_1.ttc and all_1_2.ttc.
    const std::string path = environment.AddFile(
        "Fonts/all_1.ttc", MakeCollection({{.family = "One"}, {.family = "Two"}, {.family = "Three"}}));
    // Four bytes are enough to be listed under the file's name, but they yield no further face.
    environment.AddFile("Fonts/broken.ttc", "ttcf");
    struct Case
    {
        const char *name, *family;
    } cases[] = {{"all_1.ttc", "One"}, {"all_1_1.ttc", "Two"}, {"all_1_2.ttc", "Three"}};
    for (const Case& c : cases) {
        ASSERT_EQ(CountFonts(c.name), 1) << c.name;
        const QRTFont* font = QRTFont::sGetFont(c.name, Current);
        ASSERT_TRUE(font && font->IsAKindOf("QRTTrueTypeCollectionFont")) << c.name;
        EXPECT_EQ(static_cast<const QRTOpenTypeFont*>(font)->GetNames().FamilyName, c.family);
    }
    EXPECT_EQ(CountFonts("broken.ttc"), 1);
    EXPECT_EQ(CountFonts("broken_1.ttc"), 0);

    using Collection = QRTTrueTypeCollectionFont;
    EXPECT_EQ(Collection::sGetEmbeddedFontCount(path.c_str()), 3);
    // The name has to be held against the path: the _1 in all_1.ttc belongs to the file and means
    // face 0, while the _2 in all_1_2.ttc is a face. A number beyond the last face, such as 7,
    // falls back to face 0.
    EXPECT_EQ(Collection::sGetFontOffset("all_1.ttc", path.c_str()), Collection::sGetFontOffset(0, path.c_str()));
    EXPECT_EQ(Collection::sGetFontOffset("all_1_2.ttc", path.c_str()), Collection::sGetFontOffset(2, path.c_str()));
    EXPECT_EQ(Collection::sGetFontOffset("all_1_7.ttc", path.c_str()), Collection::sGetFontOffset(0, path.c_str()));
    const std::string single = environment.AddFile("a.ttf", MakeFont({}));
    EXPECT_EQ(Collection::sGetEmbeddedFontCount(single.c_str()), 1);
    EXPECT_EQ(Collection::sGetFontOffset(0, single.c_str()), 0u);
    // The file claims 0xFFFFFFFF faces but has 16 bytes. After the 12 bytes of the header there is
    // room for one offset of four bytes.
    const std::string cut = environment.AddFile("b.ttc", FontWriter().Text("ttcf").U32(0).U32(0xFFFFFFFF).U32(16));
    EXPECT_EQ(Collection::sGetEmbeddedFontCount(cut.c_str()), 1) << "as many as the file has room for";
}

TEST(FontRegistry, NewTextsGetTheTwinOfATrueTypeFont)
{
    {
        // The block ends this environment before the next one begins. Both would use the same
        // folder, named after the process, and the end of one removes it.
        FontEnvironment environment;
        environment.AddFile("TrueType/a.ttf", MakeFont({}));
        environment.AddFile("OpenType/b.otf", MakeFont({}));
        // 17999 and 18000 are the two sides of the border: the same name gives the old class below
        // it and the twin from there on.
        QRTFont* font = QRTFont::sGetFont("a.ttf", 17999);
        ASSERT_TRUE(font && font->IsAKindOf("QRTTrueTypeFont"));
        QRTFont* twin = QRTFont::sGetFont("a.ttf", 18000);
        ASSERT_TRUE(twin && twin->IsAKindOf("QRTOpenTypeFont"));
        // The twin has another class but still reports the type of the file it came from.
        EXPECT_EQ(twin->GetFontType(), QRTFontTypeTrueType);
        EXPECT_EQ(QRTOpenTypeFont::sGetOTFForTTF(font->GetIndex()), twin);
        EXPECT_EQ(twin->GetUnits(), 700);
        // A version of -1 is answered like an old one.
        const std::pair<int, QRTFont*> versions[] = {{-1, font}, {17999, font}, {18000, twin}};
        for (const auto& [version, wanted] : versions) {
            QRTFont* found = nullptr;
            EXPECT_EQ(QRTFontGetFontForVersion("a.ttf", found, version), S_OK);
            EXPECT_EQ(found, wanted) << version;
        }
        // It starts out as a real font to show that a failed call clears it.
        QRTFont* none = font;
        EXPECT_TRUE(QRTFontGetFontForVersion("", none, 0) == E_FAIL && !none);
        // A font that is OpenType from the start has no twin.
        EXPECT_EQ(QRTOpenTypeFont::sGetOTFForTTF(QRTFont::sGetFont("b.otf")->GetIndex()), nullptr);
        EXPECT_EQ(QRTOpenTypeFont::sGetOTFForTTF(0), nullptr) << "a stroke font";
        EXPECT_EQ(QRTOpenTypeFont::sGetOTFForTTF(-1), nullptr);
    }
    // The variable counts by being set, even to an empty value; then a current version gets the
    // old class too.
    FontEnvironment environment{{"QRT_NO_FONT_TWINS", ""}};
    environment.AddFile("TrueType/a.ttf", MakeFont({}));
    const QRTFont* font = QRTFont::sGetFont("a.ttf", Current);
    ASSERT_NE(font, nullptr);
    EXPECT_TRUE(font->IsAKindOf("QRTTrueTypeFont"));
}

TEST(FontRegistry, StylesFollowFromNameWeightAndAngle)
{
    // The base is what stands before the width word, and anything after that word goes with it:
    // Sample Pro Condensed Black gives Sample Pro, and Narrow alone gives nothing. Style and
    // boldness do not simply grow with the weight: 600 is Demi and bold, while 650 is Regular and
    // not bold. An angle of -13 makes the font italic.
    struct Case
    {
        const char *family, *base;
        int weight;
        const char* style;
        int angle, bold, italic;
    } cases[] = {
        {"Sample Narrow", "Sample", 400, "Regular", 0, 0, 0},
        {"Sample Pro Condensed Black", "Sample Pro", 900, "Heavy", -13, 1, 1},
        {"Sample-condensed", "Sample-", 650, "Regular", 0, 0, 0},
        {"Sample Ultra-condensed", "Sample Ultra-", 600, "Demi", 0, 1, 0},
        {"Narrow", "", 500, "Medium", 0, 0, 0},
    };
    FontEnvironment environment;
    // The number in the file name is the index of the case, by which the second loop finds the
    // font again. Both formats go through the same cases and must give the same answers.
    for (const char* folder : {"TrueType/%zu.ttf", "OpenType/%zu.otf"})
        for (std::size_t i = 0; i < std::size(cases); ++i) {
            char file[40];
            std::snprintf(file, sizeof(file), folder, i);
            environment.AddFile(
                file, MakeFont({.family = cases[i].family, .weight = cases[i].weight, .italicAngle = cases[i].angle}));
        }
    for (const char* extension : {".ttf", ".otf"})
        for (std::size_t i = 0; i < std::size(cases); ++i) {
            const Case& c = cases[i];
            QRTString longName, shortName, family, style, fullName, postScriptName;
            // No right answer is -1, so a value that is left unset fails the checks.
            int bold = -1, italic = -1, proportional = -1;
            float angle = 0;
            QRTFont::sGetFontOtherGeneralInformation(QRTFont::sFindFontIndex((std::to_string(i) + extension).c_str()),
                                                     longName, shortName, bold, italic, family, proportional, angle,
                                                     style, fullName, postScriptName);
            EXPECT_STREQ(longName, c.family);
            EXPECT_STREQ(family, c.base);
            EXPECT_STREQ(style, c.style) << c.family;
            EXPECT_EQ(angle, c.angle) << c.family;
            EXPECT_EQ(bold, c.bold) << c.family;
            EXPECT_EQ(italic, c.italic) << c.family;
            EXPECT_EQ(proportional, 1) << c.family;
            // The family is the same in both formats, so the added kind is what tells the two
            // apart.
            const char* kind = extension == std::string(".ttf") ? " (TrueType)" : " (OpenType)";
            EXPECT_STREQ(shortName, (c.family + std::string(kind)).c_str());
        }
}

TEST(FontRegistry, AFontThatTellsNoAngleIsUpright)
{
    FontEnvironment environment;
    std::string font = MakeFont({});
    // The italic angle stands in the post table. Another tag of four letters hides the table
    // without moving anything, so the offsets of the other tables still hold.
    font.replace(font.find("post"), 4, "none");
    environment.AddFile("TrueType/a.ttf", font);
    int bold = -1, italic = -1;
    QRTFont::sGetFontStyle(QRTFont::sFindFontIndex("a.ttf"), bold, italic);
    EXPECT_EQ(italic, 0);
}

TEST(FontRegistry, WhatCannotBeHadIsReported)
{
    FontEnvironment environment;
    // Of the damaged files one is shorter than the header of a font, and the other is long enough
    // to be read but holds nothing except 0xFF.
    environment.AddFile("TrueType/damaged.ttf", "no font");
    environment.AddFile("OpenType/damaged.otf", std::string(200, '\xFF'));
    // The registry is built before the capture begins, so the text holds what the questions below
    // report and not what building it may say.
    QRTFont::sGetFontCount();

    testing::internal::CaptureStderr();
    EXPECT_EQ(QRTFont::sGetFont("absent.ttf"), nullptr);
    EXPECT_EQ(QRTFont::sGetFont(nullptr), nullptr);
    EXPECT_EQ(QRTFont::sGetFont(std::string(161, 'x').c_str()), nullptr);
    EXPECT_EQ(QRTFont::sGetFontName(0), nullptr);
    EXPECT_EQ(QRTFont::sGetFontName(QRTFont::sGetFontCount() + 1), nullptr);
    EXPECT_EQ(QRTFont::sGetFont("damaged.ttf"), nullptr);
    EXPECT_EQ(QRTTrueTypeCollectionFont::sGetEmbeddedFontCount("absent.ttc"), 0);
    const std::string text = testing::internal::GetCapturedStderr();
    EXPECT_THAT(text, HasSubstr("* ERROR IN QRTFont CLASS:\n* Font absent.ttf does not exist\n* ---"));
    EXPECT_THAT(text, HasSubstr("Font index too big: 0, limited to "));
    EXPECT_THAT(text, HasSubstr("damaged.ttf font cannot be read"));
    EXPECT_THAT(text, HasSubstr("absent.ttc font cannot be read"));

    // The second attempt fails like the first but adds no report, so the failure is remembered.
    testing::internal::CaptureStderr();
    EXPECT_EQ(QRTFont::sGetFont("damaged.ttf"), nullptr);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "") << "said once";
}

TEST(FontRegistry, AFontCanMoveToAnotherFile)
{
    FontEnvironment environment;
    environment.AddFile("TrueType/a.ttf", MakeFont({.family = "Old"}));
    const std::string path = environment.AddFile("new", MakeFont({.family = "New"}));
    // The font is asked for anew each time, as a pointer kept from before would not outlive the
    // unloading.
    const auto getFamily = [] {
        return static_cast<QRTTrueTypeFont*>(QRTFont::sGetFont("a.ttf"))->GetNames().FamilyName;
    };
    EXPECT_EQ(getFamily(), "Old");
    // The new path takes effect at the next load; the font in memory stays as it is until it is
    // unloaded under its exact name.
    QRTFont::sChangeFontPath("a.ttf", path.c_str());
    EXPECT_EQ(getFamily(), "Old");
    QRTFont::sUnloadFont("A.TTF"); // the exact name counts
    EXPECT_EQ(getFamily(), "Old");
    QRTFont::sUnloadFont("a.ttf");
    EXPECT_EQ(getFamily(), "New");

    EXPECT_NE(QRTFont::sDefaultStrokeFont, nullptr);
    // Unloading the default stroke font also has to clear the static pointer to it, which would
    // otherwise lead to a font that is gone.
    QRTFont::sUnloadFont(QRTFont::sDefaultStrokeFontName.c_str());
    EXPECT_EQ(QRTFont::sDefaultStrokeFont, nullptr);
}

TEST(FontRegistry, AResetIsFinal)
{
    const FontEnvironment environment;
    // The environment has just been reset by its constructor, so this is a second reset in a row.
    // It must not stop the next question from building the registry.
    QRTFont::sResetEnvironment(); // there is nothing to end yet
    EXPECT_GT(QRTFont::sGetFontCount(), 0);
    // Unlike Forget, this does not set the counts back to -1. The registry therefore counts as
    // built and empty, and questions get nothing instead of a new one.
    QRTFont::sResetEnvironment();
    EXPECT_EQ(QRTFont::sGetFontCount(), 0);
    EXPECT_EQ(QRTFont::sGetFont("SSS2.font"), nullptr);
    EXPECT_EQ(QRTFont::sGetDefaultFont(), nullptr);
}

TEST(FontRegistry, ThreadsMayAskAtOnce)
{
    FontEnvironment environment;
    for (char name = 'a'; name < 'k'; ++name)
        environment.AddFile(std::string("TrueType/") + name + ".ttf", MakeFont({}));
    // Each thread fills a vector of its own, so the test needs no lock.
    std::array<std::vector<QRTFont*>, 4> fonts;
    std::vector<std::jthread> threads;
    for (std::vector<QRTFont*>& own : fonts)
        threads.emplace_back([&own] {
            for (char name = 'a'; name < 'k'; ++name)
                own.push_back(QRTFont::sGetFont((std::string() + name + ".ttf").c_str(), Current));
        });
    // Destroying a jthread waits for it to end, so the vectors are complete before they are read.
    threads.clear();
    EXPECT_THAT(fonts[0], testing::Each(testing::NotNull()));
    // Equal pointers in all four vectors mean that the threads share one object per font, even if
    // they ask for it at the same moment.
    EXPECT_THAT(fonts, testing::Each(fonts[0]));
}

/// Fonts of the test's own, for missing characters.
class FontLinks : public testing::Test
{
protected:
    static constexpr char16_t Links[] = u"SOFTWARE\\Microsoft\\Windows NT\\CurrentVersion\\FontLink\\SystemLink";

    // The value is a list in which each name ends with a zero. It has to come as a view with its
    // length, since a plain pointer would end at the first name.
    void Link(const char16_t* family, std::u16string_view fonts)
    {
        QRTRegistrySet(QRTRegistryRoot::Machine, Links, family, fonts);
    }
    // The callers use the result at once, so the name must be that of a font that loads.
    static QRTOpenTypeFont* Get(const char* name)
    {
        return static_cast<QRTOpenTypeFont*>(QRTFont::sGetFont(name, Current));
    }
};

TEST_F(FontLinks, LeadToAFontWithTheCharacter)
{
    using namespace std::string_view_literals;
    FontEnvironment environment;
    environment.AddFile("OpenType/latin.otf", MakeFont({.family = "Latin"}));
    environment.AddFile("OpenType/latinbold.otf", MakeFont({.family = "Latin", .weight = 700}));
    environment.AddFile("TrueType/greek.ttf", MakeFont({.family = "Greek", .first = 0x391, .last = 0x3A9}));
    environment.AddFile("TrueType/greekbold.ttf",
                        MakeFont({.family = "Greek", .first = 0x391, .last = 0x3A9, .weight = 700}));
    environment.AddFile("Fonts/east.ttc", MakeCollection({{.family = "East", .first = 0x4E00, .last = 0x4E10},
                                                          {.family = "East UI", .first = 0x4E00, .last = 0x4E20}}));
    // The family after the comma chooses the face within the collection, here the second,
    // east_1.ttc. The file that does not exist is passed over.
    Link(u"Latin", u"greek.ttf\0EAST.TTC,East UI\0absent.ttf\0"sv);
    Link(u"Greek", u"latin.otf\0"sv);

    // Glyph 0 stands for a missing character, so the glyph is the code less the font's first code
    // plus 1: 0x4E11 gives 0x12 and Z gives 26. The bold Latin gets the bold Greek although the
    // link names greek.ttf, and the Greek font reaches East UI by way of the link to Latin.
    struct Case
    {
        const char* font;
        char16_t code;
        const char* found;
        int glyph;
    } cases[] = {
        {"latin.otf", 0x391, "greek.ttf", 1},
        {"latin.otf", 0x4E11, "east_1.ttc", 0x12},
        {"latin.otf", 0x5D0, nullptr, 0}, // the fonts lead to each other, and there it ends
        {"latinbold.otf", 0x392, "greekbold.ttf", 2},
        {"greek.ttf", u'Z', "latin.otf", 26},
        {"greek.ttf", 0x4E01, "east_1.ttc", 2},
    };
    for (const Case& c : cases) {
        int glyph = -1;
        const QRTOpenTypeFont* font = Get(c.font)->GetAssociatedFontForCodeChar(c.code, glyph);
        EXPECT_EQ(glyph, c.glyph) << c.font << " " << int{c.code};
        if (c.found && font) {
            EXPECT_EQ(font->GetName(), c.found);
        }
    }
    // The count of 2 stops before the Greek letter, which the font itself lacks although a linked
    // one has it.
    const char16_t text[] = {u'A', u'\u00E9', 0x391};
    EXPECT_EQ(Get("latin.otf")->CheckIfAllCharactersPresent(2, text), 1)
        << "characters below 256 are taken for granted";
    EXPECT_EQ(Get("latin.otf")->CheckIfAllCharactersPresent(3, text), 0);
}

TEST_F(FontLinks, GiveCharactersTheirOwnWidthAlsoToSeveralThreads)
{
    using namespace std::string_view_literals;
    FontEnvironment environment;
    environment.AddFile("OpenType/one.otf", MakeFont({.family = "One"}));
    environment.AddFile("OpenType/two.otf", MakeFont({.family = "Two"}));
    environment.AddFile("TrueType/greek.ttf",
                        MakeFont({.family = "Greek", .first = 0x391, .last = 0x3A9, .width = 650}));
    Link(u"One", u"greek.ttf\0"sv);
    Link(u"Two", u"greek.ttf\0"sv);
    // One counter for each thread, read once both have ended.
    std::array<int, 2> wrong{};
    std::vector<std::jthread> threads;
    for (const int i : {0, 1})
        threads.emplace_back([font = Get(i ? "two.otf" : "one.otf"), &count = wrong[i]] {
            // These are 24 codes, from 0x391 to 0x3A8. Both the width and the triangles are asked
            // for, so both threads make the shared font prepare the same glyphs.
            for (char16_t code = 0x391; code < 0x3A9; ++code) {
                QRTGlyphHorHeader header;
                font->GetGlyphHorHeader(code, header);
                const QRTGlyphTriangleSet* triangles = nullptr;
                font->GetGlyph(code)->GetTriangles(triangles);
                count += header.AdvanceWidth != 650;
            }
        });
    threads.clear();
    EXPECT_EQ(wrong, (std::array<int, 2>{}));
}

TEST_F(FontLinks, AreReadFromAFileWhenSimulated)
{
    FontEnvironment environment{{"QRT_TEST_FONT", "1"}};
    environment.AddFile("ExtraFiles/OpenType/a.otf", MakeFont({.family = "Sample Sans"}));
    environment.AddFile("TrueType/b.ttf", MakeFont({.family = "Other", .first = 0x391, .last = 0x3A9}));
    // The first entry is spread over lines and the second stands on one, so both ways of writing
    // have to be understood. A family name may contain a space.
    environment.AddFile("FontLinkingRegistrySimulation",
                        "KeyName Sample Sans\nData\nb.ttf\nKeyName Other Data x.ttf\n");
    int glyph = 0;
    const QRTOpenTypeFont* font = Get("a.otf")->GetAssociatedFontForCodeChar(0x392, glyph);
    ASSERT_NE(font, nullptr);
    EXPECT_EQ(font->GetName(), "b.ttf");
    EXPECT_EQ(glyph, 2);
}

TEST_F(FontLinks, PrivateCharactersComeFromTheUsersOwnFont)
{
    FontEnvironment environment;
    environment.AddFile("OpenType/a.otf", MakeFont({.family = "Sample"}));
    // The folder is not one the registry searches; the font is reached through the path in the
    // user's entry below. It is then named in small letters, eudc.tte.
    const std::string own = environment.AddFile("mine/EUDC.tte", MakeFont({.first = 0xE000, .last = 0xE001}));
    QRTRegistrySet(QRTRegistryRoot::User, u"EUDC\\1252", u"SystemDefaultEUDCFont",
                   QRTUnicodeString(own.c_str()).ConvertToUCChar());

    int glyph = 0;
    const QRTOpenTypeFont* font = Get("a.otf")->GetAssociatedFontForCodeChar(0xE001, glyph);
    ASSERT_NE(font, nullptr);
    EXPECT_EQ(font->GetName(), "eudc.tte");
    EXPECT_EQ(glyph, 2);
    EXPECT_EQ(CountFonts("eudc.tte"), 0) << "not listed";
    // A private character that this font lacks as well gives no font and sets the glyph to -1,
    // even though it held 2 before.
    EXPECT_EQ(Get("a.otf")->GetAssociatedFontForCodeChar(0xE002, glyph), nullptr);
    EXPECT_EQ(glyph, -1);
    // The entry is not part of the environment, so it is emptied here to keep later tests from
    // finding this font.
    QRTRegistrySet(QRTRegistryRoot::User, u"EUDC\\1252", u"SystemDefaultEUDCFont", u"");
}

} // namespace
