#include "opengl/meshes/ShapeStore.h"

#include "opengl/meshes/PlaceSizes.h"
#include "system/Lasting.h"

#include <algorithm>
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

/// They get longer as there are more, so that small scenes take little and large ones need few.
std::uint16_t ShapeStore::AddPage(std::uint32_t least)
{
    constexpr std::size_t Shortest = 1 << 20, Longest = 64 << 20;
    std::size_t size = Shortest;
    for (const auto& page : _pages)
        if (page)
            size += page->capacity * Step;
    size = std::clamp(size, Shortest, std::min(Longest, _mostTexels * sizeof(std::uint32_t)));
    size = std::max(size, least * Step);

    const auto free = std::ranges::find_if(_pages, [](const auto& page) { return !page; });
    const auto number = static_cast<std::size_t>(free - _pages.begin());
    if (number > 0xffff)
        return 0xffff;
    if (free == _pages.end())
        _pages.emplace_back();
    _pages[number] = std::make_unique<Page>();
    Page& page = *_pages[number];
    page.capacity = static_cast<std::uint32_t>(size / Step);
    glGenBuffers(1, &page.card.buffer);
    glBindBuffer(GL_TEXTURE_BUFFER, page.card.buffer);
    glBufferData(GL_TEXTURE_BUFFER, static_cast<GLsizeiptr>(page.capacity * Step), nullptr, GL_STATIC_DRAW);
    if (size / sizeof(std::uint32_t) <= _mostTexels) {
        const auto read = [&](GLuint& texture, GLenum format) {
            glGenTextures(1, &texture);
            glBindTexture(GL_TEXTURE_BUFFER, texture);
            glTexBuffer(GL_TEXTURE_BUFFER, format, page.card.buffer);
        };
        read(page.card.fours, GL_RGBA32F);
        read(page.card.numbers, GL_R32UI);
    }
    return static_cast<std::uint16_t>(number);
}

static std::uint32_t GetSteps(std::size_t size)
{
    return static_cast<std::uint32_t>(GetPlaceSize((size + ShapeStore::Step - 1) / ShapeStore::Step));
}

ShapeStore::Place ShapeStore::Add(std::size_t size)
{
    const std::uint32_t steps = GetSteps(size);
    Extent extent{_current, 0, steps};
    if (const auto free = _free.find(steps); free != _free.end() && !free->second.empty()) {
        extent = free->second.back();
        free->second.pop_back();
    } else {
        if (_pages.empty() || !_pages[_current] || _pages[_current]->end + steps > _pages[_current]->capacity) {
            extent.page = AddPage(steps);
            if (extent.page == 0xffff)
                return {};
            constexpr std::uint32_t Long = 2; // a shape that fills a page of its own leaves the current one as it is
            if (_pages.size() == 1 || !_pages[_current] || steps * Long <= _pages[extent.page]->capacity)
                _current = extent.page;
        }
        extent.first = std::exchange(_pages[extent.page]->end, _pages[extent.page]->end + steps);
    }
    _pages[extent.page]->live += steps;

    Names& names = GetNames();
    const std::lock_guard lock(names.mutex);
    std::uint32_t name = static_cast<std::uint32_t>(names.owners.size());
    if (names.free.empty()) {
        names.owners.push_back({this, extent});
    } else {
        name = names.free.back();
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
    if (_written.empty() || place.page != _writtenPage || first != _writtenEnd || _written.size() > Much) {
        Send();
        _writtenPage = place.page;
        _writtenFirst = first;
    }
    _writtenEnd = first + GetSteps(size) * Step;
    _written.resize(first - _writtenFirst + size);
    return _written.data() + (first - _writtenFirst);
}

void ShapeStore::Send()
{
    if (_written.empty())
        return;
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
        if (name >= names.owners.size() || names.owners[name].extent.size == 0)
            continue;
        Names::Owner& owner = names.owners[name];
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
        given.swap(_givenBack);
    }
    if (given.empty())
        return;
    Send();
    bool isAnyEmpty = false;
    for (const Extent& extent : given) {
        _free[extent.size].push_back(extent);
        isAnyEmpty |= (_pages[extent.page]->live -= extent.size) == 0;
    }
    if (!isAnyEmpty)
        return;
    for (auto& [size, extents] : _free)
        std::erase_if(extents, [this](const Extent& extent) { return _pages[extent.page]->live == 0; });
    for (std::unique_ptr<Page>& page : _pages)
        if (page && page->live == 0) {
            Delete(*page);
            page.reset();
        }
}

} // namespace QRTInternal
