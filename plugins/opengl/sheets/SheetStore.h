#pragma once

#include "opengl/sheets/SheetPainter.h"
#include "reps2d/QRTSheetPage.h"

#include <map>
#include <span>
#include <unordered_map>
#include <vector>

struct QRTSheetRun;
class QRTCharacterFont;

namespace QRTInternal {

class LetterShapes;

/// Rows of two texels on the card. Each page has some that follow each other.
class SheetTable
{
public:
    struct Part
    {
        std::uint32_t first = 0, room = 0;
    };

    explicit SheetTable(GLenum format);
    SheetTable(const SheetTable&) = delete;
    SheetTable& operator=(const SheetTable&) = delete;
    ~SheetTable();

    bool MakeRoom(Part& part, std::uint32_t rows); ///< where it is, or behind all others. False: there is none
    void Leave(const Part& part) { _wasted += part.room; }
    template <class Row>
    void Send(const Part& part, const std::vector<Row>& rows)
    {
        static_assert(sizeof(Row) == RowSize);
        Send(part.first, rows.data(), rows.size());
    }
    bool IsMostlyWaste() const;
    void Clear(); ///< and gives its room back
    GLuint GetTexture() const { return _texture; }

private:
    static constexpr std::size_t RowSize = 32;
    bool Grow(std::uint32_t rows);
    void Send(std::uint32_t first, const void* rows, std::size_t count);

    const GLenum _format;
    GLuint _buffer = 0, _texture = 0;
    std::uint32_t _capacity = 0, _end = 0, _most, _wasted = 0; ///< in rows
};

/// The pages of drawings that stay on the card, in one buffer of each context. Pages that follow each other lie side by
/// side, so that a whole sheet is one range.
class SheetStore
{
public:
    struct Looks // numbers from the first one on
    {
        std::uint32_t first = ~0u, end = 0;
    };

    struct Letters
    {
        LetterShapes& shapes;
        const QRTCharacterFont* ofScreen;
    };

    void BeginFrame(); ///< pages that nobody has drawn for a while may lose their place
    void Clear();      ///< all are sent anew, in the order of the next frame

    /// Where the pages lie. What isn't there yet is sent. False: there is no room.
    bool Place(std::span<const QRTSheetRun> pages, Letters letters, SheetKept& kept, Looks& looks);

    /// Looks, by the numbers that records have here.
    std::span<const QRTSheetPage::Look> GetLooks() const { return _looks; }

private:
    struct Kept
    {
        std::uint32_t version = 0, count = 0, frame = 0;
        SheetTable::Part records, groups;
        Looks looks;
    };
    struct LookOrder
    {
        bool operator()(const QRTSheetPage::Look& a, const QRTSheetPage::Look& b) const;
    };

    bool Find(const QRTSheetPage& page, Letters letters, Kept& kept);
    void Send(const QRTSheetPage& page, Letters letters, Kept& place);
    void Leave(const Kept& place);

    SheetTable _records{GL_RGBA32UI}, _groups{GL_RGBA32F};
    std::uint32_t _frame = 0;
    std::unordered_map<std::uint64_t, Kept> _pages;
    std::vector<QRTSheetPage::Look> _looks;
    std::map<QRTSheetPage::Look, std::uint32_t, LookOrder> _lookNumbers;
    std::vector<QRTSheetRecord> _translated; ///< scratch memory
};

} // namespace QRTInternal
