#include "fonts/sfnt/QRTTrueTypeCollectionFont.h"

#include "fonts/QRTFontResourceError.h"
#include "fonts/sfnt/FontBytes.h"
#include "fonts/sfnt/SfntFields.h"
#include "system/MappedFile.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <string_view>

using namespace QRTInternal;
using namespace SfntFields;

namespace {

/// Where the table directories of a file's faces begin. A font that is no collection has one, at 0; a damaged one as many
/// as fit. None, after a report: the file cannot be read.
std::vector<std::uint32_t> ReadFaces(const char* path)
{
    constexpr std::string_view Tag = "ttcf";
    const MappedFile file(path);
    const FontBytes bytes(file.GetBytes());
    if (!file.IsOpen())
        QRTFont::sSendErrorMessage("QRTFont", &QRTFontResourceError(FoInNotReadable).SetParameters(1, path));
    if (!bytes.Has(0, Tag.size()))
        return {};
    if (std::memcmp(bytes.Data(), Tag.data(), Tag.size()) != 0)
        return {0};
    const FontBytes places = bytes.From(Collection::Faces);
    std::vector<std::uint32_t> offsets(std::min<std::size_t>(bytes.U32(Collection::FaceCount), places.Size() / 4));
    for (std::size_t i = 0; i < offsets.size(); ++i)
        offsets[i] = places.U32(4 * i);
    return offsets;
}

} // namespace

QRTTrueTypeCollectionFont::QRTTrueTypeCollectionFont(int index, unsigned collectionIndex)
    : QRTOpenTypeFont(index), _CollectionIndex(collectionIndex)
{}

int QRTTrueTypeCollectionFont::sGetEmbeddedFontCount(const char* path)
{
    return path ? static_cast<int>(ReadFaces(path).size()) : 0;
}

std::uint32_t QRTTrueTypeCollectionFont::sGetFontOffset(int face, const char* path)
{
    const std::vector<std::uint32_t> faces = path ? ReadFaces(path) : std::vector<std::uint32_t>{};
    if (faces.empty())
        return 0;
    return faces[face >= 1 && face < static_cast<int>(faces.size()) ? face : 0];
}

std::uint32_t QRTTrueTypeCollectionFont::sGetFontOffset(const char* name, const char* path)
{
    if (!name || !path)
        return 0;
    const std::string font = name, file = path;
    if (file.substr(file.find_last_of("/\\") + 1) == font) // its own name is the first face's, whatever number it has
        return sGetFontOffset(0, path);
    const std::size_t number = font.rfind('_', font.size() > 4 ? font.size() - 5 : 0);
    return sGetFontOffset(number == std::string::npos ? 0 : std::atoi(font.c_str() + number + 1), path);
}
