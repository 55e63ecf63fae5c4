#pragma once

#include "clipping/QRTSectionTree.h"
#include "opengl/shaders/View.h"

#include <vector>

namespace QRTInternal {

View::Four Turn(const View::Four& plane); ///< its other side
bool AreSame(const View::Four& a, const View::Four& b);

/// The cuts that are open, one inside the other, as one tree in the eye's frame: what one keeps the next is asked for.
class CutStack
{
public:
    void Push(const QRTSectionTree& tree, const WayToEye& toEye, const QRTSectionTree& inScene);
    void Pop();
    void Clear();

    const std::vector<CutNode>& GetNodes() const { return _nodes; }
    const QRTSectionTree& GetTree() const { return _tree; } ///< the same in the scene, whatever view of it
    std::uint64_t GetNumber() const { return _number; }     ///< which no other tree has
    double GetHair() const;                                 ///< within which a plane may lie elsewhere for the card
    RoundCut GetRoundCut() const;

private:
    void Join();

    std::vector<std::vector<CutNode>> _cuts;
    std::vector<QRTSectionTree> _inScene; ///< of each
    std::vector<CutNode> _nodes;
    QRTSectionTree _tree;
    std::uint64_t _number = 0;
};

} // namespace QRTInternal
