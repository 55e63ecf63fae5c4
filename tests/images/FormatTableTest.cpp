// The table of image-file formats: the user's rows first, then ours.
#include "Pictures.h"
#include "Sandbox.h"

#include "basics/list.h"

#include <gtest/gtest.h>

#include <optional>

namespace {

/// Writes the user's file, and takes it away again.
class FormatTable : public testing::Test
{
protected:
    FormatTable()
    {
        _box.emplace();
        _box->Set("QRTUserSettingPath", _box->folder);
    }
    ~FormatTable() override
    {
        // The user's file has to go before the list is read again, or its rows would stay for
        // later tests. Without the optional, the sandbox would live on until after this body.
        _box.reset();
        QRTPixelImage().UpdateAllList();
    }

    void Read(const std::string& lines)
    {
        _box->Write("ImageFilters.cfg", lines);
        QRTPixelImage().UpdateAllList();
    }

    /// Extension, handler, options and description, "-" for what is absent; empty without a row.
    static std::string Find(const char* name, const char* flag)
    {
        // none marks columns that were not written: if the first still points to it, there was no
        // row. A null column belongs to a row that lacks the field.
        QRTString none("none");
        QRTString* columns[4] = {&none, &none, &none, &none};
        QRTPixelImage().GetFileFormatProperties(name, flag, &columns[0], &columns[1], &columns[2], &columns[3]);
        if (columns[0] == &none)
            return "";
        std::string row;
        for (const QRTString* column : columns)
            row += std::string(column ? column->ConvertToChar() : "-") + "|";
        return row;
    }

private:
    std::optional<Sandbox> _box;
};

} // namespace

TEST_F(FormatTable, OwnRows)
{
    Read("");
    EXPECT_EQ(QRTStatCleaner::GetFormatCount(), 29);
    EXPECT_EQ(Find("TIFF", "W"), "tif|DEFAULT||TIFF True Color|");
    EXPECT_EQ(Find("tiff", "W"), "");
    EXPECT_EQ(Find("PCX", "R"), "");
}

TEST_F(FormatTable, RowsOfTheUserComeFirst)
{
    Read("TIFF:W:tiff:DEFAULT::Mine\n"
         "RAW:R\n"
         "no flag\n"
         ":R:no name\n"
         "ODD:W:odd:h:o:d:and more\n");
    // 29 rows of ours and 3 of the user's: lines without a flag or a name are dropped. The user's
    // TIFF row hides ours, but both count. Its empty options come back as a blank.
    EXPECT_EQ(QRTStatCleaner::GetFormatCount(), 32);
    EXPECT_EQ(Find("TIFF", "W"), "tiff|DEFAULT| |Mine|");
    EXPECT_EQ(Find("RAW", "R"), "-|-|-|-|");
    EXPECT_EQ(Find("ODD", "W"), "odd|h|o|d|");

    Read("A:W\n" + std::string(260, 'x') + "\nB:W\n");
    // A is counted, the long line and B are not. The rows of the previous file are gone too.
    EXPECT_EQ(QRTStatCleaner::GetFormatCount(), 30) << "a line that is too long ends the list";
}
