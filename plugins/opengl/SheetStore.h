#pragma once

#include "opengl/card/SheetPainter.h"
#include "reps2d/QRTSheetPage.h"

#include <map>
#include <span>
#include <unordered_map>
#include <vector>

struct QRTSheetRun;

namespace QRTInternal {

class LetterShapes;

/// The pages of drawings that stay on the card, in one buffer of each context. Pages that follow each other lie side by
/// side, so that a whole sheet is one range.
class SheetStore
{
public:
    SheetStore();
    SheetStore(const SheetStore&) = delete;
    SheetStore& operator=(const SheetStore&) = delete;
    ~SheetStore();

    void BeginFrame(); ///< pages that nobody has drawn for a while may lose their place

    /// Where the pages lie. What isn't there yet is sent. False: there is no room.
    bool Place(std::span<const QRTSheetRun> pages, LetterShapes& letters, SheetKept& kept);

    /// All looks that records here may have: their numbers count through this list.
    std::span<const QRTSheetPage::Look> GetLooks() const { return _looks; }

private:
    struct Kept
    {
        std::uint32_t version, first, count, room, frame;
    };
    struct LookOrder
    {
        bool operator()(const QRTSheetPage::Look& a, const QRTSheetPage::Look& b) const;
    };

    bool Find(const QRTSheetPage& page, LetterShapes& letters, Kept& kept);
    bool MakeRoom(std::uint32_t records);
    void Send(const QRTSheetPage& page, LetterShapes& letters, std::uint32_t first);
    void SendGroups();

    GLuint _buffer = 0, _records = 0, _groupBuffer = 0, _groups = 0;
    std::uint32_t _capacity = 0, _end = 0, _most, _wasted = 0; ///< in records
    std::uint32_t _frame = 0;
    std::unordered_map<std::uint64_t, Kept> _pages;
    std::vector<QRTSheetPage::Look> _looks;
    std::map<QRTSheetPage::Look, std::uint32_t, LookOrder> _lookNumbers;
    struct Size
    {
        float model, millimetres;
    };
    std::vector<Size> _sizes; ///< of groups; the first one is never too small
    std::map<std::pair<float, float>, std::uint32_t> _sizeNumbers;
    std::size_t _sentSizes = 0;
    std::vector<QRTSheetRecord> _translated; ///< scratch memory
};

} // namespace QRTInternal
