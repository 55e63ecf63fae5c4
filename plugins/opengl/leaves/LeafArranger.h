#pragma once

#include "opengl/leaves/LeafBlocks.h"
#include "opengl/leaves/LeafClock.h"
#include "opengl/leaves/LeafList.h"

#include <cstddef>
#include <cstdint>
#include <vector>

namespace QRTInternal {

/// Spreads what a list sees over its layers. Steps that stand in one stay there, and the others get a new one, which takes up
/// those that aren't much larger: so each leaf is sorted a few times at most while the picture's border sweeps over a scene,
/// or levels of detail change, and there are few layers.
class LeafArranger
{
public:
    LeafArranger(const LeafBlocks& blocks, const LeafClock& clock) : _blocks(blocks), _clock(clock) {}

    void Arrange(LeafList& list, const View& view);
    void PutInOrder(LeafList& list, const View& view);
    /// Each leaf still shows a level that its layer holds.
    bool HoldLevels(LeafLayer& layer, const LeafList& list, const View& view) const;
    void Retire(LeafLayer&& layer); ///< others will use its rooms
    void ForgetOld() { _retired.clear(); }

private:
    struct Known // a row that may be seen again
    {
        std::uint32_t layer, row, next; // of the same first block
        std::uint32_t frame;            // in which it was seen
    };
    using Numbers = std::vector<std::uint32_t>; // of steps

    void NoteRows(LeafList& list);
    void FindRows(LeafList& list, const View& view);
    bool IsSeenAt(std::size_t place, const LeafList& list, const LeafLayer& layer, const LeafLayer::Row& row) const;
    bool HoldsLevels(const LeafLayer& layer, std::size_t row, const Frame& frame, const View& view) const;
    void TakeUp(LeafLayer& layer, Numbers& numbers);
    void AddLayer(LeafList& list, Numbers& numbers, bool isOfParts, const View& view);
    void Fill(LeafLayer& layer, const LeafList& list, const Numbers& numbers, const View& view) const;

    const LeafBlocks& _blocks;
    const LeafClock& _clock;
    std::vector<LeafLayer> _retired;
    // While a list is arranged
    std::vector<std::uint32_t> _firstRows; // of each block
    std::vector<Known> _rows;
    Numbers _new, _newParts; // in no layer yet: whole blocks, and parts of some
    std::size_t _newLeaves = 0, _newPartLeaves = 0;
};

} // namespace QRTInternal
