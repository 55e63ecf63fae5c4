#pragma once

#include "opengl/gl/GL.h"

#include <cstdint>
#include <list>
#include <unordered_map>
#include <vector>

namespace QRTInternal {

/// Images that keep their size in pixels, side by side in few textures. They stay there while they are shown, and longer where
/// there is room.
class ImageAtlas
{
public:
    /// A rectangle of a texture, in its pixels.
    struct Place
    {
        GLuint texture;
        int x, y, width, height;
        int textureWidth, textureHeight;
    };

    ImageAtlas() = default;
    ImageAtlas(const ImageAtlas&) = delete;
    ImageAtlas& operator=(const ImageAtlas&) = delete;
    ~ImageAtlas();

    void BeginFrame() { ++_frame; } ///< what went before is drawn

    // By a number that tells the pixels. Places are good until the next image is added
    const Place* Find(std::uint64_t content);                                                    ///< null: not here yet
    const Place& Add(std::uint64_t content, int width, int height, const unsigned char* pixels); ///< RGBA

private:
    struct Page
    {
        GLuint texture;
        int width, height;
        int x = 0, y = 0, rowHeight = 0; ///< where the next one goes
        std::uint32_t frame = 0;         ///< that showed one of its images last
        std::vector<std::uint64_t> contents{};

        std::size_t GetBytes() const { return std::size_t{4} * width * height; }
        bool MakeRoom(int forWidth, int forHeight);
    };
    struct Kept
    {
        Page* page;
        Place place;
    };

    void TakeBack();
    Page MakePage(int width, int height);

    std::list<Page> _pages; ///< the last one is being filled, if it isn't that of a large image
    std::unordered_map<std::uint64_t, Kept> _images;
    std::size_t _bytes = 0;
    std::uint32_t _frame = 0;
};

} // namespace QRTInternal
