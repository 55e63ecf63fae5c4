/*
 * Keeps pages of records and their groups on the card from frame to frame, and sends a page again
 * only if it is new or its version has changed. Place looks up each page through Find, which makes
 * room in both tables and has Send translate the page's own numbers into those of the store.
 * Tables only append and count what is left behind as waste. BeginFrame drops pages that have
 * rested and, when waste prevails, empties everything so that the pages are packed anew.
 */
#include "opengl/sheets/SheetStore.h"

#include "opengl/batches/Painter.h"
#include "opengl/gl/BufferTexture.h"
#include "opengl/meshes/LetterShapes.h"
#include "reps2d/QRTSheetRun.h"

#include <algorithm>
#include <tuple>

namespace QRTInternal {

// Looks that agree in this whole key share one number in the store, so whatever tells two looks
// apart has to be part of it.
bool SheetStore::LookOrder::operator()(const QRTSheetPage::Look& a, const QRTSheetPage::Look& b) const
{
    const auto key = [](const QRTSheetPage::Look& look) {
        return std::make_tuple(look.attributes.GetLookWord(), look.attributes.GetColorWord(), look.inheritance,
                               look.lent.GetLookWord(), look.lent.GetColorWord(), look.pen, look.colour);
    };
    return key(a) < key(b);
}

// --- Rows --------------------------------------------------------------------------------------------------------------

SheetTable::SheetTable(GLenum format) : _format(format)
{
    glGenBuffers(1, &_buffer);
    glGenTextures(1, &_texture);
    constexpr std::uint32_t MostBytes = 1u << 30, TexelsOfRow = 2;
    GLint texels = 0;
    glGetIntegerv(GL_MAX_TEXTURE_BUFFER_SIZE, &texels);
    // Both limits are in rows: half the texels, and 2^30 / 32 = 33554432 rows, which keeps sizes
    // in bytes within 1 GiB.
    _most = std::min(static_cast<std::uint32_t>(texels) / TexelsOfRow, MostBytes / static_cast<std::uint32_t>(RowSize));
}

SheetTable::~SheetTable()
{
    glDeleteBuffers(1, &_buffer);
    glDeleteTextures(1, &_texture);
}

// Both bounds have to be met: 70000 wasted rows of 130000 count as mostly waste, but 70000 of
// 200000 don't, nor do 60000 of 60000.
bool SheetTable::IsMostlyWaste() const
{
    constexpr std::uint32_t Little = 1 << 16;
    return _wasted >= Little && _wasted >= _end / 2;
}

// The texture keeps its name and gets a new buffer with the next Grow. Parts given out before are
// void, so their owner has to forget them at the same time.
void SheetTable::Clear()
{
    glDeleteBuffers(1, &_buffer);
    _buffer = 0;
    _capacity = _end = _wasted = 0;
}

// A part that is large enough stays where it is and keeps its full room. With the end at 500, a
// part of 50 rows that needs 60 moves to 500, the end becomes 560 and 50 rows are wasted. Growing
// comes first, so that a failure leaves the part as it was.
bool SheetTable::MakeRoom(Part& part, std::uint32_t rows)
{
    if (rows <= part.room)
        return true;
    if (!Grow(rows))
        return false;
    Leave(part);
    part = {_end, rows};
    _end += rows;
    return true;
}

bool SheetTable::Grow(std::uint32_t rows)
{
    if (_end + rows <= _capacity)
        return true;
    if (_end + rows > _most)
        return false;
    constexpr std::uint32_t Smallest = 1 << 14;
    // Doubling keeps copies rare: 16384 rows become 32768 if 20000 are needed. The check above
    // ensures that the cap still leaves enough.
    const std::uint32_t capacity = std::min(std::max({2 * _capacity, _end + rows, Smallest}), _most);
    GLuint larger;
    glGenBuffers(1, &larger);
    glBindBuffer(GL_COPY_WRITE_BUFFER, larger);
    glBufferData(GL_COPY_WRITE_BUFFER, static_cast<GLsizeiptr>(capacity * RowSize), nullptr, GL_STATIC_DRAW);
    // Rows keep their positions in the larger buffer, so parts given out earlier stay valid.
    if (_end > 0) {
        glBindBuffer(GL_COPY_READ_BUFFER, _buffer);
        glCopyBufferSubData(GL_COPY_READ_BUFFER, GL_COPY_WRITE_BUFFER, 0, 0, static_cast<GLsizeiptr>(_end * RowSize));
    }
    glDeleteBuffers(1, &_buffer);
    _buffer = larger;
    _capacity = capacity;
    // The texture still refers to the old buffer until this, while its name, which others may
    // hold, stays the same.
    ShowBuffer(_texture, _format, _buffer);
    return true;
}

void SheetTable::Send(std::uint32_t first, const void* rows, std::size_t count)
{
    glBindBuffer(GL_COPY_WRITE_BUFFER, _buffer);
    glBufferSubData(GL_COPY_WRITE_BUFFER, static_cast<GLintptr>(first * RowSize),
                    static_cast<GLsizeiptr>(count * RowSize), rows);
}

// --- Pages -------------------------------------------------------------------------------------------------------------

void SheetStore::BeginFrame()
{
    constexpr std::uint32_t Rest = 256;
    if (++_frame % Rest == 0)
        std::erase_if(_pages, [&](const auto& page) {
            // Pages are looked through every 256 frames, so an unused one goes 257 to 512 frames
            // after its last use.
            const bool rests = page.second.frame + Rest < _frame;
            if (rests)
                Leave(page.second);
            return rests;
        });
    // Done before the frame places any page, as ranges from Place would be void after a Clear.
    if (_records.IsMostlyWaste() || _groups.IsMostlyWaste())
        Clear();
}

// Records on the card hold numbers of groups and looks, so all of it has to go together. Looks
// leave only here, not when a single page goes.
void SheetStore::Clear()
{
    _pages.clear();
    _records.Clear();
    _groups.Clear();
    _looks.clear();
    _lookNumbers.clear();
}

void SheetStore::Leave(const Kept& place)
{
    _records.Leave(place.records);
    _groups.Leave(place.groups);
}

/// Numbers of the page become numbers of the store.
void SheetStore::Send(const QRTSheetPage& page, Letters letters, Kept& place)
{
    // Needs the room that Find has made, since the groups' place goes into each record.
    place.looks = {};
    std::vector<std::uint32_t> looks, styles, steps;
    for (const LetterStyle& style : page.letterStyles)
        styles.push_back(letters.shapes.GetNumber(style));
    for (const ScreenSteps& ofLetter : page.screenSteps)
        steps.push_back(letters.shapes.GetNumber(ofLetter));
    for (const QRTSheetPage::Look& look : page.looks) {
        // The number offered is the index that the look gets if it is new; a known look keeps its
        // old one.
        const auto [known, isNew] = _lookNumbers.try_emplace(look, static_cast<std::uint32_t>(_looks.size()));
        if (isNew)
            _looks.push_back(look);
        looks.push_back(known->second);
        // The span may include looks of other pages: numbers 4, 9 and 5 give first 4 and end 10.
        place.looks.first = std::min(place.looks.first, known->second);
        place.looks.end = std::max(place.looks.end, known->second + 1);
    }
    constexpr std::uint32_t Number = (1u << QRTSheetRecord::KindShift) - 1;
    _translated.assign(page.records.begin(), page.records.end());
    for (QRTSheetRecord& record : _translated) {
        // The low bits hold the number of the look and are exchanged, while the bits above them
        // stay.
        record.look = (record.look & ~Number) | looks[record.look & Number];
        // Groups count from the page's start: group 3 of a page placed at 200 becomes 203.
        record.group += place.groups.first;
        if (record.GetKind() < QRTSheetRecord::Letter)
            continue;
        const bool isOfScreen = record.GetKind() == QRTSheetRecord::ScreenLetter;
        const auto letter = static_cast<std::uint32_t>(record.at[2]);
        record.at[2] = static_cast<float>(isOfScreen ? letters.shapes.GetStartOnScreen(letter, *letters.ofScreen)
                                                     : letters.shapes.GetStart(letter));
        // The same field counts in the page's steps for letters of the screen and in its styles
        // for others.
        record.more[0] = static_cast<float>((isOfScreen ? steps : styles)[static_cast<std::size_t>(record.more[0])]);
    }
    _groups.Send(place.groups, page.groups);
    _records.Send(place.records, _translated);
}

/// The next version takes the place of the last one, if it isn't larger.
bool SheetStore::Find(const QRTSheetPage& page, Letters letters, Kept& kept)
{
    const auto [known, isNew] = _pages.try_emplace(page.number);
    Kept& place = known->second;
    // A new entry has version 0, which a page might have too, so isNew is asked as well.
    if (isNew || place.version != page.version) {
        place.version = page.version;
        place.count = static_cast<std::uint32_t>(page.records.size());
        if (!_records.MakeRoom(place.records, place.count) ||
            !_groups.MakeRoom(place.groups, static_cast<std::uint32_t>(page.groups.size()))) {
            // One table may have made room before the other failed, so both parts are counted as
            // waste. This has to precede the erasing, which ends the life of place.
            Leave(place);
            _pages.erase(known);
            return false;
        }
        Send(page, letters, place);
    }
    place.frame = _frame;
    kept = place;
    return true;
}

// On failure, kept and looks may already be filled in part. The looks widen what the caller passes
// in, so they should start as the default, an empty span.
bool SheetStore::Place(std::span<const QRTSheetRun> pages, Letters letters, SheetKept& kept, Looks& looks)
{
    for (const QRTSheetRun& run : pages) {
        Kept place;
        if (!Find(*run.page, letters, place))
            return false;
        looks = {std::min(looks.first, place.looks.first), std::max(looks.end, place.looks.end)};
        std::vector<SheetKept::Range>& ranges = kept.ranges;
        // Pages that touch are joined: 50 records at 100 and 30 at 150 become 80 at 100. A page
        // that doesn't fill its room leaves a gap, and the next one starts a new range.
        if (!ranges.empty() && ranges.back().first + ranges.back().count == place.records.first)
            ranges.back().count += place.count;
        else
            ranges.push_back({place.records.first, place.count});
    }
    kept.records = _records.GetTexture();
    kept.groups = _groups.GetTexture();
    return true;
}

} // namespace QRTInternal
