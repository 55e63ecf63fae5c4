#pragma once

#include "opengl/gl/GL.h"

#include <cstdint>
#include <unordered_map>

namespace QRTInternal {

/// Pictures of letters side by side in one texture, which modulates a colour: white, with the letter's coverage behind.
class GlyphAtlas
{
public:
    struct Place
    {
        float left, bottom, right, top; ///< in the texture, 0 to 1
    };

    ~GlyphAtlas();
    GlyphAtlas() = default;
    GlyphAtlas(const GlyphAtlas&) = delete;
    GlyphAtlas& operator=(const GlyphAtlas&) = delete;

    GLuint GetTexture() const { return _texture; }

    struct Key
    {
        const void* font;
        char32_t letter;
        bool isSmooth;
        bool operator==(const Key&) const = default;
    };

    /// Null: not here yet.
    const Place* Find(const Key& letter) const;
    /// One byte a pixel, rows lowest first. Null: the texture is full; Clear it after what uses it is drawn.
    const Place* Add(const Key& letter, int width, int height, const std::uint8_t* coverage);
    void Clear();

private:
    struct Hash
    {
        std::size_t operator()(const Key& key) const
        {
            return std::hash<const void*>()(key.font) * 31 + 2 * key.letter + key.isSmooth;
        }
    };

    std::unordered_map<Key, Place, Hash> _places;
    GLuint _texture = 0;
    int _x = 0, _y = 0, _rowHeight = 0; ///< where the next one goes
};

} // namespace QRTInternal
