/*
 * Packs coverage bitmaps into one square texture, in rows from the bottom up, and remembers by key
 * where each lies. Add makes the texture at its first call and returns null once nothing more
 * fits. Clear forgets the places but keeps the texture, whose old pixels are then written over.
 */
#include "opengl/meshes/GlyphAtlas.h"

#include <algorithm>

namespace QRTInternal {

static constexpr int Size = 1024, Gap = 1;

GlyphAtlas::~GlyphAtlas()
{
    if (_texture)
        glDeleteTextures(1, &_texture);
}

const GlyphAtlas::Place* GlyphAtlas::Find(const Key& letter) const
{
    const auto found = _places.find(letter);
    return found == _places.end() ? nullptr : &found->second;
}

const GlyphAtlas::Place* GlyphAtlas::Add(const Key& letter, int width, int height, const std::uint8_t* coverage)
{
    if (!_texture) {
        glGenTextures(1, &_texture);
        glBindTexture(GL_TEXTURE_2D, _texture);
        glTexImage2D(GL_TEXTURE_2D, 0, GL_R8, Size, Size, 0, GL_RED, GL_UNSIGNED_BYTE, nullptr);
        const GLint coverageBehindWhite[] = {GL_ONE, GL_ONE, GL_ONE, GL_RED};
        glTexParameteriv(GL_TEXTURE_2D, GL_TEXTURE_SWIZZLE_RGBA, coverageBehindWhite);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
    }
    // At x 1000 a letter 30 wide would end at 1030, past 1024, so it starts a new row above the
    // tallest letter of this one.
    if (_x + width > Size) {
        _x = 0;
        _y += _rowHeight + Gap;
        _rowHeight = 0;
    }
    if (width > Size || _y + height > Size)
        return nullptr;

    // A letter without pixels, such as a space, still gets a place, so that Find knows it from
    // then on.
    if (width > 0 && height > 0) {
        glBindTexture(GL_TEXTURE_2D, _texture);
        // Rows are packed: at GL's default alignment of 4, a row of 5 pixels would be read as 8
        // bytes.
        glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
        glTexSubImage2D(GL_TEXTURE_2D, 0, _x, _y, width, height, GL_RED, GL_UNSIGNED_BYTE, coverage);
    }
    const auto part = [](int pixel) { return static_cast<float>(pixel) / Size; };
    const Place place = {part(_x), part(_y), part(_x + width), part(_y + height)};
    _x += width + Gap;
    _rowHeight = std::max(_rowHeight, height);
    return &(_places[letter] = place);
}

void GlyphAtlas::Clear()
{
    _places.clear();
    _x = _y = _rowHeight = 0;
}

} // namespace QRTInternal
