/*
 * Keeps the records of sheet pages in one buffer on the card, so that unchanged pages needn't be
 * sent again. In a frame BeginFrame comes first; Place then has Find look up each page, make room
 * and send what is new or changed. Send replaces numbers that count within a page by numbers that
 * count within the store. Places that are given up add to the waste, until BeginFrame drops all
 * pages at once.
 */
#include "opengl/SheetStore.h"

#include "opengl/LetterShapes.h"
#include "opengl/card/Painter.h"
#include "reps2d/QRTSheetRun.h"

#include <algorithm>
#include <tuple>

namespace QRTInternal {

bool SheetStore::LookOrder::operator()(const QRTSheetPage::Look& a, const QRTSheetPage::Look& b) const
{
    const auto key = [](const QRTSheetPage::Look& look) {
        // Looks that are equal in all these fields share a number; a field left out here would let
        // different looks be drawn alike.
        return std::make_tuple(look.attributes.GetLookWord(), look.attributes.GetColorWord(), look.inheritance,
                               look.lent.GetLookWord(), look.lent.GetColorWord(), look.pen, look.colour);
    };
    return key(a) < key(b);
}

SheetStore::SheetStore()
{
    glGenBuffers(1, &_buffer);
    glGenBuffers(1, &_groupBuffer);
    glGenTextures(1, &_records);
    glGenTextures(1, &_groups);
    constexpr std::uint32_t MostBytes = 1u << 30;
    GLint texels = 0;
    glGetIntegerv(GL_MAX_TEXTURE_BUFFER_SIZE, &texels);
    // A record takes two texels of the buffer texture: 65536 texels would allow 32768 records.
    _most = std::min(static_cast<std::uint32_t>(texels) / 2,
                     MostBytes / static_cast<std::uint32_t>(sizeof(QRTSheetRecord)));
}

SheetStore::~SheetStore()
{
    glDeleteBuffers(1, &_buffer);
    glDeleteBuffers(1, &_groupBuffer);
    glDeleteTextures(1, &_records);
    glDeleteTextures(1, &_groups);
}

/// With much waste all is sent anew, in the order of the next frame.
void SheetStore::BeginFrame()
{
    ++_frame;
    constexpr std::uint32_t Little = 1 << 16;
    // With 200000 records in use, 70000 wasted ones are still borne; at 100000 the store starts
    // over.
    if (_wasted < Little || _wasted < _end / 2)
        return;
    // Only the places are forgotten. The buffer keeps its capacity, and looks and sizes keep their
    // numbers, but ranges from earlier frames no longer hold.
    _pages.clear();
    _end = _wasted = 0;
}

bool SheetStore::MakeRoom(std::uint32_t records)
{
    if (_end + records <= _capacity)
        return true;
    if (_end + records > _most)
        return false;
    constexpr std::uint32_t Smallest = 1 << 14;
    // A full buffer of 16384 records that needs 17000 grows to 32768; doubling keeps copies rare.
    const std::uint32_t capacity = std::min(std::max({2 * _capacity, _end + records, Smallest}), _most);
    GLuint larger;
    glGenBuffers(1, &larger);
    // The copy targets are used because they leave the bindings for drawing alone.
    glBindBuffer(GL_COPY_WRITE_BUFFER, larger);
    glBufferData(GL_COPY_WRITE_BUFFER, static_cast<GLsizeiptr>(capacity * sizeof(QRTSheetRecord)), nullptr,
                 GL_STATIC_DRAW);
    if (_end > 0) {
        glBindBuffer(GL_COPY_READ_BUFFER, _buffer);
        glCopyBufferSubData(GL_COPY_READ_BUFFER, GL_COPY_WRITE_BUFFER, 0, 0,
                            static_cast<GLsizeiptr>(_end * sizeof(QRTSheetRecord)));
    }
    glDeleteBuffers(1, &_buffer);
    _buffer = larger;
    _capacity = capacity;
    // The texture still shows the deleted buffer and has to be attached to the new one.
    ShowBuffer(_records, GL_RGBA32UI, _buffer);
    return true;
}

/// Numbers of the page become numbers of the store.
void SheetStore::Send(const QRTSheetPage& page, LetterShapes& letters, std::uint32_t first)
{
    std::vector<std::uint32_t> looks, groups, styles;
    for (const LetterStyle& style : page.letterStyles)
        styles.push_back(letters.GetNumber(style));
    for (const QRTSheetPage::Look& look : page.looks) {
        // The next free index is taken only if the look is new, so map and list stay in step.
        const auto [known, isNew] = _lookNumbers.try_emplace(look, static_cast<std::uint32_t>(_looks.size()));
        if (isNew)
            _looks.push_back(look);
        looks.push_back(known->second);
    }
    for (const QRTSheetPage::Group& group : page.groups) {
        const auto [known, isNew] =
            _sizeNumbers.try_emplace({group.size, group.millimetres}, static_cast<std::uint32_t>(_sizes.size()));
        if (isNew)
            _sizes.push_back({group.size, group.millimetres});
        groups.push_back(known->second);
    }
    constexpr std::uint32_t Number = (1u << QRTSheetRecord::KindShift) - 1;
    _translated.assign(page.records.begin(), page.records.end());
    for (QRTSheetRecord& record : _translated) {
        // The upper bits hold the kind and stay; the lower ones are the number. If look 3 of the
        // page is 17 in the store, only the 3 changes.
        record.look = (record.look & ~Number) | looks[record.look & Number];
        record.group = groups[record.group];
        // From Letter on, these two fields hold the numbers of a letter and its style; in other
        // kinds they must stay as they are.
        if (record.GetKind() < QRTSheetRecord::Letter)
            continue;
        record.at[2] = static_cast<float>(letters.GetStart(static_cast<std::uint32_t>(record.at[2])));
        record.more[0] = static_cast<float>(styles[static_cast<std::size_t>(record.more[0])]);
    }
    glBindBuffer(GL_COPY_WRITE_BUFFER, _buffer);
    glBufferSubData(GL_COPY_WRITE_BUFFER, static_cast<GLintptr>(first * sizeof(QRTSheetRecord)),
                    static_cast<GLsizeiptr>(_translated.size() * sizeof(QRTSheetRecord)), _translated.data());
}

void SheetStore::SendGroups()
{
    // Sizes are only ever appended, so an equal count means that nothing has changed.
    if (_sentSizes == _sizes.size())
        return;
    _sentSizes = _sizes.size();
    glBindBuffer(GL_COPY_WRITE_BUFFER, _groupBuffer);
    glBufferData(GL_COPY_WRITE_BUFFER, static_cast<GLsizeiptr>(_sizes.size() * sizeof _sizes[0]), _sizes.data(),
                 GL_STATIC_DRAW);
    ShowBuffer(_groups, GL_RG32F, _groupBuffer);
}

bool SheetStore::Find(const QRTSheetPage& page, LetterShapes& letters, Kept& kept)
{
    const auto count = static_cast<std::uint32_t>(page.records.size());
    const auto [known, isNew] = _pages.try_emplace(page.number, Kept{});
    Kept& place = known->second;
    if (isNew || place.version != page.version) {
        // With room for 10 records, a new version of 8 is written over the old one, while one of
        // 12 moves to the end and leaves 10 wasted.
        if (isNew || count > place.room) { // else it takes the place of the last version
            if (!MakeRoom(count)) {
                _wasted += place.room;
                // Without its entry the page counts as new the next time, and isn't taken for one
                // that was sent.
                _pages.erase(known);
                return false;
            }
            _wasted += place.room;
            place.first = _end;
            place.room = count;
            _end += count;
        }
        place.version = page.version;
        place.count = count;
        Send(page, letters, place.first);
    }
    place.frame = _frame;
    kept = place;
    return true;
}

bool SheetStore::Place(std::span<const QRTSheetRun> pages, LetterShapes& letters, SheetKept& kept)
{
    for (const QRTSheetRun& run : pages) {
        Kept place;
        // Ranges of the pages before have been added by then, so they are of use only if the
        // result is true.
        if (!Find(*run.page, letters, place))
            return false;
        std::vector<SheetKept::Range>& ranges = kept.ranges;
        // Ranges 0 to 100 and 100 to 150 become one of 150 records. A page that doesn't fill its
        // room ends the range, as unused records follow it.
        if (!ranges.empty() && ranges.back().first + ranges.back().count == place.first)
            ranges.back().count += place.count;
        else
            ranges.push_back({place.first, place.count});
    }
    SendGroups();
    kept.records = _records;
    kept.groups = _groups;
    return true;
}

} // namespace QRTInternal
