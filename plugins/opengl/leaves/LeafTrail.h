#pragma once

#include "opengl/leaves/LeafBlocks.h"
#include "opengl/leaves/LeafList.h"

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

class QRTWholeBag;

namespace QRTInternal {

/// Notes the leaves that the next Draw is asked for. While the same ones come as in a list that was drawn before, it only
/// notes how far, and no block has to be looked at; a bag that comes again at the same place of that list is skipped with all
/// that it holds. A few blocks may come in place of others: those of bags that got or lost a part.
class LeafTrail
{
public:
    struct Replacement
    {
        std::uint32_t number; ///< of the step
        SeenLeaves::Step step;
    };

    LeafTrail(LeafBlocks& blocks, std::vector<LeafList>& lists) : _blocks(blocks), _lists(lists) {}

    /// Whose lists may get replacements. Light and eye choose other levels of detail, and what leaves one view stays in the
    /// other one: neither follows the other's lists.
    void SetWindow(const void* window, bool isOfLight)
    {
        _window = window;
        _isOfLight = isOfLight;
    }
    bool IsOfLight() const { return _isOfLight; }
    /// Answers how many it takes, from the first on.
    std::size_t Add(std::span<const QRTLeafRun> leaves, std::uint32_t stream, const Frame& frame, LeafDrawer& drawer);
    /// True: it was added, as it was the last time. Else its leaves have to be, and then EndBag to be called.
    bool AddAgain(const QRTWholeBag& bag, std::uint32_t stream, const Frame& frame, LeafDrawer& drawer);
    void EndBag(const QRTWholeBag& bag, bool isComplete); ///< false: not all of its leaves were added

    /// The list that holds just these, but for the replacements. Null: perhaps none, and all is in …
    LeafList* GetSame(std::vector<Replacement>& replacements);
    /// Of bags that hold a step that was replaced only those count that were played in this round.
    static bool IsReplaced(const KeptBag& bag, std::span<const Replacement> replacements, std::uint64_t round);
    SeenLeaves& GetSeen() { return _seen; }
    void Forget();

private:
    struct Path // along a list
    {
        LeafList* list = nullptr;
        std::size_t step = 0;
        std::uint32_t leaves = 0; // of this step
        std::size_t frames = 0;
    };
    struct OpenBag // is being played
    {
        std::uint64_t number;
        std::size_t step, frames;
        std::uint32_t leaves; // of this step before it
        Frame frame;
    };

    std::size_t CountFrames() const { return _path.list ? _path.frames : _seen.frames.size(); }
    std::size_t CountSteps() const { return _path.list ? _path.step : _seen.steps.size(); }
    void EnterFrame(const Frame& frame);
    template <class Begins>
    bool FindPath(std::uint32_t stream, Begins begins);
    std::size_t Follow(std::span<const QRTLeafRun> leaves, std::uint32_t stream, const Frame& frame,
                       LeafDrawer& drawer);
    bool IsNext(const QRTLeafRun& leaves, LeafDrawer& drawer);
    bool CanReplace(const SeenLeaves::Step& step, const QRTLeafRun& leaves) const;
    void DropUnfinished(LeafList& list, std::span<const Replacement> replacements) const;
    void LeavePath();
    bool AddRun(const QRTLeafRun& leaves, std::uint32_t stream, LeafDrawer& drawer);
    void AddStep(const QRTLeafRun& leaves, std::uint32_t block);
    bool BringUpToDate(KeptBag& kept, const QRTWholeBag& bag, LeafDrawer& drawer);
    bool PlaceFrames(KeptBag& kept, const Frame& frame);

    LeafBlocks& _blocks;
    std::vector<LeafList>& _lists;
    Path _path; // as long as it is followed, nothing else is noted
    const void* _window = nullptr;
    bool _isOfLight = false;
    std::vector<Replacement> _replacements;
    SeenLeaves _seen;
    std::vector<OpenBag> _openBags;
    std::uint32_t _stream = 0;     // for which all this is
    std::vector<WayToEye> _places; // of matrices in a bag, while its frames are placed
};

} // namespace QRTInternal
