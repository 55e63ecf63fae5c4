/*
 * Builds the table of image formats that can be read or written and looks up its rows by name and
 * flag. The constructor adds the rows of the user's file first and the built-in ones after them,
 * and since the search takes the first match, a user's row hides a built-in one of the same name
 * and flag. The rows only point to their texts, which live in a deque because its elements stay in
 * place while it grows at the end.
 */
#include "images/QRTImageFormats.h"

#include "system/QRTEnvironment.h"
#include "system/QRTFiles.h"

#include <fstream>
#include <string>

namespace {

struct BuiltInRow
{
    const char *name, *flag, *extension, *description;
};

// A name alone doesn't identify a row: "BMP" is here once for reading and once for writing.
constexpr BuiltInRow BuiltInRows[] = {
    {"BMP", "R", "bmp", "Windows Bitmap"},
    {"JPEG", "R", "jpg", "JPEG"},
    {"PICTURE", "R", "picture", "KORVA Picture"},
    {"RGB", "R", "rgb", "Silicon Graphics Files"},
    {"TIFF", "R", "tif", "Tagged Image File Format"},
    {"PNG", "R", "png", "Portable Network Graphics"},
    {"BMP", "W", "bmp", "Windows Bitmap"},
    {"CALS", "W", "cals", "CALS Group 4"},
    {"IFF", "W", "iff", "Amiga IFF"},
    {"IOCA", "W", "ioca", "Image Object Content Architecture"},
    {"JPEG_FAIR", "W", "jpg", "JPEG Fair Quality"},
    {"JPEG", "W", "jpg", "JPEG Medium Quality"},
    {"JPEG_HIGH", "W", "jpg", "JPEG High Quality"},
    {"PCX", "W", "pcx", "Zsoft Paintbrush"},
    {"PICT", "W", "pic", "Apple Macintosh File Format"},
    {"PNG", "W", "png", "Portable Network Graphics"},
    {"PSD", "W", "psd", "Adobe Photoshop Format"},
    {"RAST", "W", "ras", "Sun Raster File"},
    {"RGB", "W", "rgb", "Silicon Graphics Files"},
    {"TGA", "W", "tga", "Truevision Targa"},
    {"TIFF", "W", "tif", "TIFF True Color"},
    {"TIFFTCPB", "W", "tif", "TIFF True Color Packbits"},
    {"TIFFINDEX", "W", "tif", "TIFF Indexed"},
    {"TIFFPB", "W", "tif", "TIFF Indexed Packbits"},
    {"TIFFGREY", "W", "tif", "TIFF Grey Scale Packbits"},
    {"TIFFBWPB", "W", "tif", "TIFF BW Packbits"},
    {"TIFFG4", "W", "tif", "TIFF CCITT Group 4"},
    {"XPM", "W", "xpm", "X-Window Pixmap"},
    {"XWD", "W", "xwd", "X-Window Dump"},
};

} // namespace

QRTImageFormats::QRTImageFormats(const char* folder)
{
    // A folder passed in wins over the variable. With neither, the table holds just the built-in
    // rows.
    if (!folder)
        folder = QRTGetEnv("QRTUserSettingPath");
    if (folder)
        ReadUserRows(folder);
    // All six columns get a text here, so only rows of the user can contain null.
    for (const BuiltInRow& row : BuiltInRows)
        AddRow({Keep(row.name), Keep(row.flag), Keep(row.extension), Keep("DEFAULT"), Keep(""), Keep(row.description)});
}

void QRTImageFormats::ReadUserRows(const char* folder)
{
    constexpr std::size_t LongestLine = 259; // a longer one ends the list
    std::ifstream file(QRTMakePath(folder, "ImageFilters.cfg"));
    for (std::string line; QRTReadLine(file, line) && line.size() <= LongestLine;)
        AddUserRow(QRTString(line));
}

/// name:flag:extension:handler:options:description. An empty field between two colons reads as one blank.
void QRTImageFormats::AddUserRow(QRTString line)
{
    // Keeps an empty field apart from a missing one: "TGA:R::X" becomes "TGA:R: :X", so its
    // extension is a blank and not null.
    line.ReplaceAll("::", ": :");
    Row row = {};
    std::string_view rest = line.ConvertToChar();
    // Takes six fields at most; what follows a sixth colon is dropped.
    for (QRTString*& field : row) {
        const std::size_t length = std::min(rest.find(':'), rest.size());
        if (length > 0)
            field = Keep(rest.substr(0, length));
        // The last field has no colon behind it, so length + 1 would reach past the end, which
        // remove_prefix doesn't allow. After that, the remaining fields stay null.
        rest.remove_prefix(std::min(length + 1, rest.size()));
    }
    // Find dereferences both fields without a test, so a row lacking either must not get in.
    if (row[Name] && row[Flag])
        AddRow(row);
}

void QRTImageFormats::AddRow(const Row& row)
{
    // Rows and columns grow together, nulls included, so that an index means the same row in both.
    _rows.push_back(row);
    for (int column = 0; column < Columns; ++column)
        _columns[column].Append(row[column]);
}

const QRTImageFormats::Row* QRTImageFormats::Find(const QRTString& name, const QRTString& flag) const
{
    for (const Row& row : _rows)
        if (*row[Name] == name && *row[Flag] == flag)
            return &row;
    return nullptr;
}
