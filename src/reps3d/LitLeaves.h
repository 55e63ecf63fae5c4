#pragma once

#include "basics/NumberTable.h"
#include "foundation/RepChain.h"
#include "looks/QRTGraphicAttributeSet.h"
#include "reps3d/QRTLeafBlock.h"
#include "reps3d/QRTLeafForm.h"
#include "reps3d/ShownLeaves.h"
#include "system/QRTRef.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

class QRT3DBagRep;
class QRT3DFilterBagRep;
class QRTLeafPacker;
class QRTRep;
class QRTRepPath;
class QRTVizBasePathElementRep;

namespace QRTInternal {

/// Highlighted faces and edges of a leaf, which draws them itself.
struct LitPiece
{
    QRTVizBasePathElementRep* element;
    QRT4x4Matrix matrix;
    QRTLeafBlock::Look look; ///< that is lent to the leaf
    QRTMathPointf center;    ///< of the leaf's sphere, in the frame in which the matrix places it
    float radius;

    bool IsOnOneOf(const QRTLayerSet& layers) const; ///< the leaf, or a bag that holds it
};

/// Highlighted paths that lead to simple leaves, as the blocks of their bags hold these: a frame records them bag by bag, in place
/// of a visit along each path. They hold until something in the scene changes, or what is highlighted.
class LitLeaves
{
public:
    struct Group ///< a bag on the way, with those of its leaves that are highlighted
    {
        const QRT3DBagRep* bag;
        QRTRef<const QRTLeafBlock> block;     ///< null: no leaf of it is highlighted as a whole
        std::uint32_t firstChild;             ///< from which the block counts
        const QRT4x4Matrix* matrix = nullptr; ///< null: none
        QRT3DFilterBagRep* filter = nullptr;  ///< the bag, where it has filters for what hangs below it
        std::uint32_t editsOfFilter = 0;
        std::vector<std::uint32_t> leaves = {}; ///< ascending
        std::vector<LitPiece> pieces = {};
        std::vector<std::uint32_t> below = {};                 ///< numbers of groups
        mutable std::unique_ptr<const ShownLeaves> shown = {}; ///< null: no layer was hidden

        /// The leaves of the block that remain where these layers are hidden.
        std::span<const std::uint32_t> GetShown(const QRTLayerSet& hiddenLayers) const;
        bool IsCurrent() const; ///< of its filters, and what hangs below them, the scene isn't told
    };

    void Follow(const QRT3DBagRep& highlighted, const QRT3DBagRep& scene, const QRTLeafForm& form);
    /// Nothing changed since then: all but the others lead to where they led.
    bool AreCurrent(const QRT3DBagRep& highlighted, const QRT3DBagRep& scene) const;

    const QRTGraphicAttributeSet& GetLook() const { return _look; } ///< of all that is in the groups
    /// The first one is the scene. None: nothing is packed.
    const std::vector<Group>& GetGroups() const { return _groups; }
    const std::vector<QRTRep*>& GetOthers() const { return _others; } ///< highlighted reps that need a visit

private:
    struct Path ///< what it was when it was packed: nobody tells of its changes
    {
        const QRTRepPath* path;
        RepChain reps;
        int kind;
    };
    class Finder;

    std::vector<Group> _groups;
    std::vector<QRTRep*> _others;
    std::vector<Path> _paths;
    QRTGraphicAttributeSet _look;
    std::optional<QRTLeafForm> _form; // none: nothing was packed yet
    std::uint32_t _editsOfScene = 0, _editsHere = 0;
};

} // namespace QRTInternal
