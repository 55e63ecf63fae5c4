/*
 * Splits a Type 1 font file into its readable header and its programs. Files in segments are cut
 * by the lengths they state, and others at the words that start the encrypted part. ReadType1File
 * leaves the programs encrypted; Decrypt then works on them in place, starting from the same key
 * at each call, so it must run just once and before they are parsed.
 */
#include "fonts/postscript/Type1File.h"

#include "fonts/QRTFontResourceError.h"
#include "fonts/postscript/PostScriptText.h"
#include "fonts/postscript/QRTPostScriptFont.h"
#include "system/StoredNumber.h"

#include <algorithm>
#include <cctype>
#include <string_view>

namespace QRTInternal {

namespace {

// The name counts as well, so a .pfb file without the marker is reported as damaged instead of
// being read as text.
bool HasSegments(const std::string& path, std::string_view bytes)
{
    return bytes.starts_with('\x80') || path.ends_with(".pfb") || path.ends_with(".PFB");
}

/// Each segment: the byte 0x80, its type, its length with the lowest byte first, and the bytes.
void ReadSegments(const std::string& path, std::string_view bytes, Type1File& file)
{
    enum { Text = 1, Binary, End };
    constexpr std::size_t HeaderSize = 6;
    do {
        if (!bytes.starts_with('\x80'))
            QRTThrow(QRTFontResourceError(FoInNo80hexacode), path);
        const int type = bytes.size() > 1 ? bytes[1] : 0;
        if (type < Text || type > End)
            QRTThrow(QRTFontResourceError(FoInInvalidSegmentType), path);
        // Checked before the length, because the end marker needs none.
        if (type == End)
            return;
        const std::uint32_t length =
            bytes.size() < HeaderSize ? 0 : Little32::Read(reinterpret_cast<const std::uint8_t*>(bytes.data() + 2));
        // The size is tested first, or the unsigned subtraction would wrap. With 10 bytes left, a
        // length of 5 fails, as only 4 follow the header.
        if (bytes.size() < HeaderSize || length > bytes.size() - HeaderSize)
            QRTThrow(QRTFontResourceError(FoInInvalidSegment), path);
        const std::string_view content = bytes.substr(HeaderSize, length);
        // Binary segments are joined, while text after the first that isn't empty is dropped.
        if (type == Binary) {
            file.programs += content;
            file.hasPrograms = true;
        } else if (file.header.empty())
            file.header = content;
        bytes.remove_prefix(HeaderSize + length);
    } while (!bytes.empty());
}

void ReadText(std::string_view text, Type1File& file)
{
    constexpr std::string_view Border = "currentfile eexec", Blanks = " \t\r\n";
    const std::size_t end = text.find(Border);
    file.header = text.substr(0, end);
    if (end == text.npos)
        return;
    text.remove_prefix(end + Border.size());
    // If only blanks follow, the search returns npos, and the minimum keeps the cut within the
    // text.
    text.remove_prefix(std::min(text.find_first_not_of(Blanks), text.size()));
    // One character among the first four that isn't a hexadecimal digit marks the programs as
    // binary.
    const bool isHexadecimal =
        std::ranges::all_of(text.substr(0, 4), [](char c) { return std::isxdigit(static_cast<unsigned char>(c)); });
    file.programs = isHexadecimal ? DecodeHexadecimal(text) : std::string(text);
    file.hasPrograms = true;
}

} // namespace

Type1File ReadType1File(const std::string& path)
{
    const PostScriptFile content(path);
    const std::string_view bytes = content;
    Type1File file;
    if (HasSegments(path, bytes))
        ReadSegments(path, bytes, file);
    else
        ReadText(bytes, file);
    return file;
}

void Type1File::Decrypt()
{
    int key = QRTPostScriptFont::FileKey;
    auto* bytes = reinterpret_cast<std::uint8_t*>(programs.data());
    QRTPostScriptFont::sDecrypt(key, bytes, bytes, static_cast<int>(programs.size()));
}

} // namespace QRTInternal
