/*
 * Finds out how many faces a font file holds and where the table directory of each begins. The
 * public functions all go through ReadFaces, which opens and reads the file anew at each call and
 * keeps nothing. A file that is no collection counts as one face at offset 0, and a face number
 * out of range falls back to the first face.
 */
#include "fonts/QRTTrueTypeCollectionFont.h"

#include "fonts/FontBytes.h"
#include "fonts/QRTFontResourceError.h"
#include "system/QRTFiles.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <optional>

using namespace QRTInternal;

namespace {

struct Faces
{
    std::vector<std::uint32_t> offsets; // of the table directories
    int size = 0;                       // bytes read, at most those of the header's beginning
    bool isCollection = false;
};

/// The collection's header: "ttcf", version, number of faces, their places. Nothing, after a report: not readable.
std::optional<Faces> ReadFaces(const char* path)
{
    constexpr std::size_t HeaderSize = 12;
    QRTFileInfo file;
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> stream(QRTOpenFile(path, "rb"), std::fclose);
    if (!stream || QRTGetFileInfo(path, &file) != 0) {
        const QRTError error = QRTFontResourceError(FoInNotReadable).SetParameters(1, path);
        QRTFont::sSendErrorMessage("QRTFont", &error);
        return std::nullopt;
    }
    std::uint8_t header[HeaderSize];
    Faces faces;
    faces.size = static_cast<int>(std::fread(header, 1, HeaderSize, stream.get()));
    faces.isCollection = faces.size >= 4 && std::memcmp(header, "ttcf", 4) == 0;
    // A file that breaks off within the header is still told apart as a collection or not, but has
    // no offsets.
    if (!faces.isCollection || faces.size < static_cast<int>(HeaderSize))
        return faces;
    // The limit keeps a wrong count from asking for a huge buffer: a file of 400 bytes gets room
    // for 100 places at most.
    const std::uint64_t count = std::min<std::uint64_t>(FontBytes(header, HeaderSize).U32(8),
                                                        file.size / 4); // damaged: as many as fit
    std::vector<std::uint8_t> places(4 * count);
    // Reading goes on right behind the header, where the places begin. The buffer shrinks to what
    // was read, and a last place of fewer than four bytes is dropped.
    places.resize(std::fread(places.data(), 1, places.size(), stream.get()));
    for (std::size_t at = 0; at + 4 <= places.size(); at += 4)
        faces.offsets.push_back(FontBytes(places.data(), places.size()).U32(at));
    return faces;
}

} // namespace

QRTTrueTypeCollectionFont::QRTTrueTypeCollectionFont(int index, unsigned collectionIndex)
    : QRTOpenTypeFont(index), _CollectionIndex(collectionIndex)
{}

int QRTTrueTypeCollectionFont::sGetEmbeddedFontCount(const char* path)
{
    const std::optional<Faces> faces = path ? ReadFaces(path) : std::nullopt;
    // Fewer than four bytes cannot even show the tag, so they count as no font.
    if (!faces || faces->size < 4)
        return 0;
    return faces->isCollection ? static_cast<int>(faces->offsets.size()) : 1;
}

std::uint32_t QRTTrueTypeCollectionFont::sGetFontOffset(int face, const char* path)
{
    const std::optional<Faces> faces = path ? ReadFaces(path) : std::nullopt;
    if (!faces || faces->offsets.empty())
        return 0;
    return faces->offsets[face >= 1 && face < static_cast<int>(faces->offsets.size()) ? face : 0];
}

std::uint32_t QRTTrueTypeCollectionFont::sGetFontOffset(const char* name, const char* path)
{
    if (!name || !path)
        return 0;
    const std::string font = name, file = path;
    // In a path without separators, npos + 1 gives 0 and the whole path is compared.
    if (file.substr(file.find_last_of("/\\") + 1) == font) // its own name is the first face's, whatever number it has
        return sGetFontOffset(0, path);
    // The search starts before a four-character ending such as ".ttc". In "abc_2.ttc" it starts at
    // place 4 and finds the underscore at 3, and atoi reads 2 up to the dot. Without an underscore
    // or digits the number is 0.
    const std::size_t number = font.rfind('_', font.size() > 4 ? font.size() - 5 : 0);
    return sGetFontOffset(number == std::string::npos ? 0 : std::atoi(font.c_str() + number + 1), path);
}
