/*
 * Keeps RGBA images in textures and finds them again by a number for their content. Small ones
 * fill shared pages row by row, while a large one gets a page of just its size. Find and Add mark
 * a page with the current frame, and MakePage first lets TakeBack drop the pages that were marked
 * longest ago.
 */
#include "opengl/meshes/ImageAtlas.h"

#include <algorithm>

namespace QRTInternal {

ImageAtlas::~ImageAtlas()
{
    for (const Page& page : _pages)
        glDeleteTextures(1, &page.texture);
}

const ImageAtlas::Place* ImageAtlas::Find(std::uint64_t content)
{
    const auto found = _images.find(content);
    if (found == _images.end())
        return nullptr;
    found->second.page->frame = _frame;
    return &found->second.place;
}

// Moves to the next row where this one is too short, but leaves it to Add to advance x. The page
// of a large image refuses: at 800 by 600, x stands at 800, so y goes to 600 and nothing fits
// above.
bool ImageAtlas::Page::MakeRoom(int forWidth, int forHeight)
{
    if (x + forWidth > width) {
        x = 0;
        y += rowHeight;
        rowHeight = 0;
    }
    return x + forWidth <= width && y + forHeight <= height;
}

/// In place of those that weren't shown for longest, where there are many.
void ImageAtlas::TakeBack()
{
    constexpr std::size_t MostBytes = 64 << 20;
    // A shared page takes 4 MiB, so 16 of them stay within the limit. The new page is counted only
    // afterwards, so the sum can pass it for a while.
    while (_bytes > MostBytes) {
        const auto oldest = std::ranges::min_element(_pages, {}, &Page::frame);
        // Even the oldest page was used in this frame, so its texture may still be needed for
        // drawing.
        if (oldest->frame == _frame)
            return;
        for (const std::uint64_t content : oldest->contents)
            _images.erase(content);
        glDeleteTextures(1, &oldest->texture);
        _bytes -= oldest->GetBytes();
        _pages.erase(oldest);
    }
}

ImageAtlas::Page ImageAtlas::MakePage(int width, int height)
{
    TakeBack();
    Page page{0, width, height};
    _bytes += page.GetBytes();
    glGenTextures(1, &page.texture);
    glBindTexture(GL_TEXTURE_2D, page.texture);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, width, height, 0, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
    return page;
}

/// Large ones have a texture of their own.
const ImageAtlas::Place& ImageAtlas::Add(std::uint64_t content, int width, int height, const unsigned char* pixels)
{
    constexpr int Side = 1024, Large = Side / 2;
    const bool isLarge = width > Large || height > Large;
    // Large pages go to the front, so that the last page goes on being filled. Entries of a list
    // don't move, which keeps the page pointers in _images good.
    if (isLarge)
        _pages.push_front(MakePage(width, height));
    else if (_pages.empty() || !_pages.back().MakeRoom(width, height))
        _pages.push_back(MakePage(Side, Side));
    Page& page = isLarge ? _pages.front() : _pages.back();
    glBindTexture(GL_TEXTURE_2D, page.texture);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glTexSubImage2D(GL_TEXTURE_2D, 0, page.x, page.y, width, height, GL_RGBA, GL_UNSIGNED_BYTE, pixels);
    page.frame = _frame;
    page.contents.push_back(content);
    Kept& kept = _images[content];
    kept = {&page, {page.texture, page.x, page.y, width, height, page.width, page.height}};
    page.x += width;
    page.rowHeight = std::max(page.rowHeight, height);
    return kept.place;
}

} // namespace QRTInternal
