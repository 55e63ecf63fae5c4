/*
 * Hands out places in a few large buffers and gives each a name, by which its owner returns it
 * later. Add reserves a place, Write gives memory in which to fill it, and Send copies that to the
 * card, which has to happen before drawing. GiveBack only notes what is returned, without any GL
 * call, and TakeBack later frees it in the store itself. The names are shared by all stores under
 * one mutex, which also guards each store's list of returned places.
 */
#include "opengl/meshes/ShapeStore.h"

#include "opengl/meshes/PlaceSizes.h"
#include "system/Lasting.h"

#include <algorithm>
#include <bit>
#include <mutex>
#include <utility>

namespace QRTInternal {

/// Who has what under a name.
struct ShapeStore::Names
{
    struct Owner
    {
        ShapeStore* store = nullptr; // null: it is gone
        Extent extent = {};
    };

    std::mutex mutex;
    std::vector<Owner> owners = std::vector<Owner>(1); // 0 is no name
    std::vector<std::uint32_t> free;
};

ShapeStore::Names& ShapeStore::GetNames()
{
    static Lasting<Names> names; // primitives may end after everything else
    return *names;
}

ShapeStore::ShapeStore()
{
    GLint texels = 0;
    glGetIntegerv(GL_MAX_TEXTURE_BUFFER_SIZE, &texels);
    _mostTexels = static_cast<std::size_t>(texels);
}

ShapeStore::~ShapeStore()
{
    for (const auto& page : _pages)
        if (page)
            Delete(*page);
    Names& names = GetNames();
    // Places may be returned after the store is gone. Their names stay taken until then, but lead
    // to no store.
    const std::lock_guard lock(names.mutex);
    for (Names::Owner& owner : names.owners)
        if (owner.store == this)
            owner.store = nullptr;
}

void ShapeStore::Delete(Page& page)
{
    glDeleteTextures(1, &page.card.fours);
    glDeleteTextures(1, &page.card.numbers);
    glDeleteBuffers(1, &page.card.buffer);
}

/// What it holds stays. Shaders can't read a page that is too long for a texture.
void ShapeStore::Resize(Page& page, std::size_t size) const
{
    GLuint buffer;
    glGenBuffers(1, &buffer);
    glBindBuffer(GL_COPY_WRITE_BUFFER, buffer);
    glBufferData(GL_COPY_WRITE_BUFFER, static_cast<GLsizeiptr>(size), nullptr, GL_STATIC_DRAW);
    if (page.card.buffer) {
        glBindBuffer(GL_COPY_READ_BUFFER, page.card.buffer);
        // Only what lies below the end was handed out, so only that is copied, and it has to be
        // done before the old buffer is deleted.
        glCopyBufferSubData(GL_COPY_READ_BUFFER, GL_COPY_WRITE_BUFFER, 0, 0, static_cast<GLsizeiptr>(page.end * Step));
        glDeleteBuffers(1, &page.card.buffer);
    }
    page.card.buffer = buffer;
    page.capacity = static_cast<std::uint32_t>(size / Step);
    if (size / sizeof(std::uint32_t) > _mostTexels)
        return;
    // Two textures read the same bytes, one as four floats and one as whole numbers. When a page
    // grows they keep their names and are only pointed to the new buffer.
    const auto read = [buffer](GLuint& texture, GLenum format) {
        if (!texture)
            glGenTextures(1, &texture);
        glBindTexture(GL_TEXTURE_BUFFER, texture);
        glTexBuffer(GL_TEXTURE_BUFFER, format, buffer);
    };
    read(page.card.fours, GL_RGBA32F);
    read(page.card.numbers, GL_R32UI);
}

std::uint16_t ShapeStore::AddPage(std::size_t size)
{
    // The slot of a deleted page is taken again. Slots are never removed, since places hold the
    // numbers of their pages.
    const auto free = std::ranges::find_if(_pages, [](const auto& page) { return !page; });
    const auto number = static_cast<std::size_t>(free - _pages.begin());
    if (number > 0xffff)
        return 0xffff;
    if (free == _pages.end())
        _pages.emplace_back();
    _pages[number] = std::make_unique<Page>();
    Resize(*_pages[number], size);
    return static_cast<std::uint16_t>(number);
}

/// The current one grows while it is short: what lies in several pages takes a call for each, and many more where the order shows.
std::uint16_t ShapeStore::FindRoom(std::uint32_t steps)
{
    constexpr std::size_t Shortest = 1 << 20, Most = 64 << 20;
    const std::size_t longest = std::min(Most, _mostTexels * sizeof(std::uint32_t));
    // Null also where TakeBack has deleted the current page.
    Page* const current = _pages.empty() ? nullptr : _pages[_current].get();
    const std::size_t needed = ((current ? current->end : 0) + std::size_t{steps}) * Step;
    if (current && needed <= current->capacity * Step)
        return _current;
    if (current && needed <= longest) {
        // Grows to a power of two: a page of 1 MiB that needs 1.2 MiB gets 2 MiB.
        Resize(*current, std::min(longest, std::bit_ceil(needed)));
        return _current;
    }
    const std::uint16_t page = AddPage(std::max(Shortest, steps * Step));
    constexpr std::uint32_t Long = 2; // a shape that fills a page of its own leaves the current one as it is
    // In a new page of 1 MiB a shape of 300 KiB makes it the current one, but one of 600 KiB
    // doesn't, as twice its size is more than the page.
    if (page != 0xffff && (!current || steps * Long <= _pages[page]->capacity))
        _current = page;
    return page;
}

static std::uint32_t GetSteps(std::size_t size)
{
    // Rounds up to whole steps, then to one of the few sizes: 100 steps become 104, and 1000
    // become 1024. Add and Write both depend on this rounding.
    return static_cast<std::uint32_t>(GetPlaceSize((size + ShapeStore::Step - 1) / ShapeStore::Step));
}

ShapeStore::Place ShapeStore::Add(std::size_t size)
{
    const std::uint32_t steps = GetSteps(size);
    Extent extent{_current, 0, steps};
    // Only a place of exactly the same size is reused, which the rounding makes likely.
    if (const auto free = _free.find(steps); free != _free.end() && !free->second.empty()) {
        extent = free->second.back();
        free->second.pop_back();
    } else {
        extent.page = FindRoom(steps);
        if (extent.page == 0xffff)
            return {};
        extent.first = std::exchange(_pages[extent.page]->end, _pages[extent.page]->end + steps);
    }
    // Counts the steps in use. The page can be deleted once this is back at 0.
    _pages[extent.page]->live += steps;

    Names& names = GetNames();
    const std::lock_guard lock(names.mutex);
    std::uint32_t name = static_cast<std::uint32_t>(names.owners.size());
    if (names.free.empty()) {
        names.owners.push_back({this, extent});
    } else {
        name = names.free.back();
        // Names are used again, so one that was given back must not be kept: it may soon belong to
        // another place.
        names.free.pop_back();
        names.owners[name] = {this, extent};
    }
    return {name, extent.page, extent.first};
}

static constexpr std::size_t Much = 4 << 20;

/// Neighbours go to the card together.
std::byte* ShapeStore::Write(const Place& place, std::size_t size)
{
    const std::size_t first = place.first * Step;
    // Goes on with the waiting bytes only if this place begins just where the last one ended, and
    // they aren't more than 4 MiB yet. Otherwise they are sent and a new run begins.
    if (_written.empty() || place.page != _writtenPage || first != _writtenEnd || _written.size() > Much) {
        Send();
        _writtenPage = place.page;
        _writtenFirst = first;
    }
    // The rounded end, where Add puts the next neighbour. The bytes between are filled with zeros
    // when that one is written.
    _writtenEnd = first + GetSteps(size) * Step;
    _written.resize(first - _writtenFirst + size);
    // Good until the next Write or Send, as the vector may move or be emptied.
    return _written.data() + (first - _writtenFirst);
}

void ShapeStore::Send()
{
    if (_written.empty())
        return;
    // The buffer is looked up only now, because Resize may have replaced it since the bytes were
    // written. Their offset in the page is still the same.
    glBindBuffer(GL_COPY_WRITE_BUFFER, _pages[_writtenPage]->card.buffer);
    glBufferSubData(GL_COPY_WRITE_BUFFER, static_cast<GLintptr>(_writtenFirst),
                    static_cast<GLsizeiptr>(_written.size()), _written.data());
    _written.clear();
    if (_written.capacity() > 2 * Much) // after a large shape
        _written.shrink_to_fit();
}

void ShapeStore::GiveBack(std::span<const std::uint64_t> given)
{
    Names& names = GetNames();
    const std::lock_guard lock(names.mutex);
    for (const std::uint64_t name : given) {
        // Skips numbers that were never names, and names that are free already, so that none gets
        // into the free list twice.
        if (name >= names.owners.size() || names.owners[name].extent.size == 0)
            continue;
        Names::Owner& owner = names.owners[name];
        // The names may belong to different stores, so each place goes back to its own.
        if (owner.store)
            owner.store->_givenBack.push_back(owner.extent);
        owner = {};
        names.free.push_back(static_cast<std::uint32_t>(name));
    }
}

void ShapeStore::TakeBack()
{
    std::vector<Extent> given;
    {
        const std::lock_guard lock(GetNames().mutex);
        // Swapped out under the lock, so that the slower work below doesn't hold up other stores.
        given.swap(_givenBack);
    }
    if (given.empty())
        return;
    // Waiting bytes may lie in a page that is deleted below, and Send couldn't find its buffer any
    // more.
    Send();
    bool isAnyEmpty = false;
    for (const Extent& extent : given) {
        _free[extent.size].push_back(extent);
        isAnyEmpty |= (_pages[extent.page]->live -= extent.size) == 0;
    }
    if (!isAnyEmpty)
        return;
    // Free places in empty pages have to go first: Add would hand them out again, and this test
    // reads the pages that are deleted next.
    for (auto& [size, extents] : _free)
        std::erase_if(extents, [this](const Extent& extent) { return _pages[extent.page]->live == 0; });
    for (std::unique_ptr<Page>& page : _pages)
        if (page && page->live == 0) {
            Delete(*page);
            page.reset();
        }
}

} // namespace QRTInternal
