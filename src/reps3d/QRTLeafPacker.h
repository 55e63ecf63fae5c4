#pragma once

#include "reps3d/QRTLeafBox.h"
#include "reps3d/QRTLeafBoxes.h"
#include "reps3d/QRTLeafForm.h"
#include "reps3d/QRTLeafOrder.h"
#include "reps3d/QRTPickSpheres.h"
#include "reps3d/QRTWholeBag.h"
#include "reps3d/ShownLeaves.h"
#include "system/QRTRef.h"

#include <cstdint>
#include <memory>
#include <span>
#include <utility>
#include <vector>

class QRT3DBagRep;
class QRTRep;
struct QRTLeafBlock;

/// Makes the block of a bag's simple leaves and keeps it up to date. What changed is noted, and looked at when somebody
/// asks for the block: leaves that move, or are hidden or highlighted for a while, leave all others as they are.
///
/// The children of a wide bag are cut into pages, each with a packer of its own, so that one that comes or goes costs its
/// page alone. The bag's own block has no leaves then; its pages stand among the others, as bags would.
///
/// What a frame costs depends on the parts, not on the bags above them: a block holds all that hangs below its bag, where that
/// isn't much. Above it small children alone are packed, so that a block stays small where many of them hang side by side.
class QRTLeafPacker
{
public:
    QRTLeafPacker();
    QRTLeafPacker(const QRTLeafPacker&) = delete;
    QRTLeafPacker& operator=(const QRTLeafPacker&) = delete;
    ~QRTLeafPacker();

    /// A bag has a packer for each form in which it was shown lately. This one is told of changes for all of them.
    QRTLeafPacker& For(const QRTLeafForm& form) { return _form == form ? *this : FindOther(form); }
    QRTLeafPacker* FindMade(); ///< one that has a block, in whatever form; null: nobody asked for any yet
    static QRTLeafPacker* FindMade(const QRT3DBagRep& bag);

    /// Whether the child at this place is drawn by the bag's block, or would be if somebody asked for that.
    static bool Holds(const QRT3DBagRep& bag, int place);
    /// The number of leaves below the rep, up to some limit.
    static std::uint32_t CountLeaves(const QRTRep& rep) { return CountLeaves(rep, 0); }
    /// In a bag whose leaves were counted: those that hang before this child.
    static std::uint32_t CountLeavesBefore(const QRT3DBagRep& bag, const QRTRep& child);
    const QRTLeafForm& GetForm() const { return _form; }

    /// The block, and what GetWhole answers, hold until something below the bag changes. Add a reference to keep one longer.
    const QRTLeafBlock& GetBlock(const QRT3DBagRep& bag);
    const QRTWholeBag* GetWhole(const QRT3DBagRep& bag); ///< null: some of it needs a visit of its own
    /// Lets the blocks below the bag change in place, for callers that ask for them one by one.
    void UpdateWhole(const QRT3DBagRep& bag)
    {
        if (_whole)
            GetWhole(bag);
    }

    /// The leaves of the block that remain where these layers are hidden. The answer holds as long as the block.
    std::span<const std::uint32_t> GetShown(const QRT3DBagRep& bag, const QRTLayerSet& hiddenLayers);

    bool IsResting() { return std::exchange(_isResting, true); } ///< true: nothing has changed since the last call
    void Prefetch() const                                        ///< call it when the block will be needed soon
    {
        constexpr int CacheLine = 64; // what a frame reads first lies in two of them
        __builtin_prefetch(_block);
        __builtin_prefetch(reinterpret_cast<const char*>(_block) + CacheLine);
    }
    /// `isLook` is false where only the bounds or the place of the child have changed.
    void Note(QRTRep& child, bool isLook);
    void NoteNew(const QRTRep& child); ///< call it for a new child: another one may have had its address before
    void Forget();                     ///< call it when children came or went

    QRTLeafPacker* GetPage(const QRT3DBagRep& bag, std::size_t number); ///< null: there are no more, or none at all
    /// The place of the first child that the block may hold.
    std::uint32_t GetFirstChild() const { return _range.first; }
    std::uint32_t GetChildCount() const { return _range.count; } ///< the number of children that the block may hold
    const QRTLeafBox& GetBox() const { return _box; } ///< the box that was set last, which may be out of date
    void SetBox(const QRTLeafBox& box) { _box = box; }
    QRTLeafBoxes& GetBoxes()
    {
        if (!_boxes)
            _boxes = std::make_unique<QRTLeafBoxes>();
        return *_boxes;
    }
    // For picks
    QRTPickSpheres& GetPickSpheres() { return _pickSpheres; }
    QRTLeafOrders& GetOrders() { return _orders; }
    /// As long as it stays the same nothing below the bag has changed.
    std::uint32_t GetEditCount() const { return _editCount; }

private:
    struct Change
    {
        QRTRep* child;
        bool isLook, hasMoved;
    };
    struct Range // a part of the bag's children
    {
        std::uint32_t first, count;
    };
    struct Pages;
    struct Child;
    class Builder;
    class Editor;

    /// A bag with no more leaves than this has all of them in its block.
    static constexpr std::uint32_t MostLeaves = 4096;
    /// In the blocks of larger bags only children with no more leaves than this are packed.
    static constexpr std::uint32_t MostOfChild = 32;
    /// Bags that hang deeper in each other aren't entered, so that each walk ends.
    static constexpr int MostDepth = 256;

    QRTLeafPacker(const QRTLeafForm& form, Range range);
    static std::uint32_t CountLeaves(const QRTRep& rep, int depth);
    static void NoteLeavesBefore(const QRTRep& child, std::uint32_t count);
    void Rest(); ///< called when the block of a bag above holds these leaves
    QRTLeafPacker& FindOther(const QRTLeafForm& form);
    void Drop();
    void NoteHere(QRTRep& child, bool isLook);
    bool Update(const QRT3DBagRep& bag);
    const QRTLeafBlock* FindSimilar(const QRT3DBagRep& bag) const;
    void CutIntoPages(const QRT3DBagRep& bag);
    void HandOutChanges(const QRT3DBagRep& bag);
    void ForgetWhole();

    QRTLeafBlock* _block = nullptr;
    QRTRef<QRTWholeBag> _whole;
    bool _isWholeKnown = false, _isResting = false;
    bool _isWholeOld = false;                  // the block has changed since `_whole` was made
    std::vector<std::uint32_t> _changedOthers; // the places of the others that have changed since then
    QRTLeafForm _form;
    std::vector<Change> _changes; // what has changed since the block was made
    std::uint32_t _time = 0;      // when the block was made, or took over changes
    static constexpr std::uint32_t All = 0xFFFFFFFF;
    Range _range = {0, All};
    std::unique_ptr<Pages> _pages; // null: the bag isn't wide
    QRTLeafBox _box;
    std::unique_ptr<QRTLeafBoxes> _boxes; // null: nobody has asked for them
    QRTPickSpheres _pickSpheres;
    QRTLeafOrders _orders;
    std::uint32_t _editCount = 0;
    std::unique_ptr<QRTInternal::ShownLeaves> _shown; // null: no layer was hidden
    std::unique_ptr<QRTLeafPacker> _next;             // the packer for another form
};
