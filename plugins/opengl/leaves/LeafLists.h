#pragma once

#include "opengl/leaves/LeafBlocks.h"
#include "opengl/leaves/LeafClock.h"
#include "opengl/leaves/LeafList.h"
#include "opengl/leaves/LeafListDrawer.h"
#include "opengl/leaves/LeafTrail.h"

#include <array>
#include <bitset>
#include <cstdint>
#include <span>
#include <vector>

class QRTVisGPUStorageManager;
class QRTWholeBag;

namespace QRTInternal {

/// Draws the leaves of blocks. What is kept of them stays on the card, and so do the lists of what is seen, as long as the
/// same is seen: a scene that turns costs the calls alone. Leaves that move or change their colour leave the lists as they are.
///
/// The trail notes what is asked for; Draw finds or makes the list that holds it.
class LeafLists
{
public:
    LeafLists(Painter& painter, QRTVisGPUStorageManager& manager)
        : _painter(painter),
          _blocks(painter, manager, _clock),
          _trail(_blocks, _lists),
          _drawer(painter, manager, _blocks, _clock)
    {}

    using ColourMap = std::array<std::uint64_t, 256>; ///< any number for each entry that changes with its colour

    /// `window`: what is drawn into; `kind`: what for. Passes of one kind follow each other as frames do.
    void BeginPass(const ColourMap& colours, const void* window, int kind, bool isOfLight);

    /// Answers how many it takes, from the first on: the next one has to be drawn leaf by leaf. They are drawn by the next
    /// Draw; up to then the caller holds the blocks.
    std::size_t Add(std::span<const QRTLeafRun> leaves, std::uint32_t stream, const Frame& frame, LeafDrawer& drawer)
    {
        return _trail.Add(leaves, stream, frame, drawer);
    }
    // Bags that come again as a whole: see LeafTrail
    bool AddAgain(const QRTWholeBag& bag, std::uint32_t stream, const Frame& frame, LeafDrawer& drawer)
    {
        return _trail.AddAgain(bag, stream, frame, drawer);
    }
    void EndBag(const QRTWholeBag& bag, bool isComplete) { _trail.EndBag(bag, isComplete); }
    void TellCut(const QRTLeafRun& leaves, std::span<const std::uint32_t> cut) { _blocks.TellCut(leaves, cut); }

    void Draw(std::uint32_t stream, bool inOrder, LeafDrawer& drawer);
    void Finish() { _trail.Forget(); }                            ///< what wasn't drawn is forgotten
    void NoteColour(unsigned entry) { _shownColours.set(entry); } ///< of the colour map
    bool CanCut() const { return _drawer.CanCut(); } ///< what is drawn in order is cut, or costs a call for each leaf

private:
    struct Window // in passes of one kind
    {
        const void* window = nullptr;
        int passKind = 0;
        std::uint32_t passes = 0;

        bool Shows(const LeafList& list) const { return list.window == window && list.passKind == passKind; }
    };

    void EnterWindow(const void* window, int passKind, bool isOfLight);
    bool IsOfLastFrame(const LeafList& list) const;
    bool HaveColoursChanged(const ColourMap& before) const;
    void ForgetOldShapes();
    void ForgetOldBlocks(std::uint32_t patience);
    LeafList& GetList(SeenLeaves& seen);
    LeafList* FindLike(const SeenLeaves& seen);
    void SetSteps(LeafList& list, const SeenLeaves& seen) const;
    void Replace(LeafList& list, std::span<const LeafTrail::Replacement> replacements) const;

    Painter& _painter;
    LeafClock _clock;
    LeafBlocks _blocks;
    std::vector<LeafList> _lists;
    std::vector<Window> _windows; // those that drew last; this one first
    LeafTrail _trail;
    LeafListDrawer _drawer;
    std::uint64_t _regroupings = 0;
    ColourMap _colours = {};
    std::bitset<256> _shownColours; // by some leaf, or one did
    std::uint64_t _lastChange = 0;  // of what is kept on the card
    std::uint32_t _materialPass = 0;
    std::uint64_t _lastForgotten = 0; // the round of the last ForgetOldBlocks
};

} // namespace QRTInternal
