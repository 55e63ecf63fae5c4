#pragma once

#include "opengl/gl/GL.h"
#include "system/LargeArrays.h"

#include <cstddef>
#include <cstdint>
#include <map>
#include <memory>
#include <span>
#include <vector>

namespace QRTInternal {

/// A buffer of the card that shaders read by number too.
struct CardPage
{
    GLuint buffer = 0;
    GLuint fours = 0, numbers = 0; ///< it as a texture of four floats, and of whole numbers. 0: it is too long
};

/// Points and corners of shapes that stay on the card, side by side in few buffers, so that one call can draw many shapes.
class ShapeStore
{
public:
    static constexpr std::size_t Step = 32; ///< all places begin at a multiple of it

    /// What is kept has a name that no other store gives, so that it can be given back wherever that is.
    struct Place
    {
        std::uint32_t name = 0; ///< 0: none
        std::uint16_t page = 0;
        std::uint32_t first = 0; ///< in steps
    };

    ShapeStore();
    ~ShapeStore();
    ShapeStore(const ShapeStore&) = delete;
    ShapeStore& operator=(const ShapeStore&) = delete;

    Place Add(std::size_t size);
    /// Room for the data of a place, to be filled before the next call.
    std::byte* Write(const Place& place, std::size_t size);
    void Send(); ///< what was written, before it is drawn
    const CardPage& GetPage(std::uint16_t page) const { return _pages[page]->card; }

    static void GiveBack(std::span<const std::uint64_t> names); ///< of any store, from any thread
    void TakeBack();                                            ///< between frames: what was given back serves others

private:
    struct Page
    {
        CardPage card;
        std::uint32_t capacity = 0, end = 0, live = 0; // in steps: in all, used so far, in use
    };
    struct Extent
    {
        std::uint16_t page = 0;
        std::uint32_t first = 0, size = 0; // in steps
    };
    struct Names;

    static Names& GetNames();
    void Resize(Page& page, std::size_t size) const;
    std::uint16_t AddPage(std::size_t size);
    std::uint16_t FindRoom(std::uint32_t steps); ///< a page where they fit at the end
    static void Delete(Page& page);

    std::vector<std::unique_ptr<Page>> _pages;          ///< null: it is gone, and its number free
    std::uint16_t _current = 0;                         ///< the page that grows
    std::map<std::uint32_t, std::vector<Extent>> _free; ///< by their size
    std::vector<Extent> _givenBack;                     ///< guarded by the lock of the names
    std::size_t _mostTexels;

    LargeVector<std::byte> _written; ///< one piece of a page that still has to go there
    std::uint16_t _writtenPage = 0;
    std::size_t _writtenFirst = 0, _writtenEnd = 0; ///< with the room behind it
};

} // namespace QRTInternal
