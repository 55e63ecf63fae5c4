#pragma once

#include "clipping/QRTSectionTree.h"
#include "opengl/card/View.h"

#include <vector>

namespace QRTInternal {

/// The cuts that are open, one inside the other, as one tree in the eye's frame: what one keeps the next is asked for.
class CutStack
{
public:
    void Push(const QRTSectionTree& tree, const Affine& toEye);
    void Pop();
    void Clear();

    const std::vector<CutNode>& GetNodes() const { return _nodes; }
    /// Each plane once, with a unit normal. The eye is on its positive side; planes that it looks along are left out.
    std::vector<View::Four> GetPlanes(bool isPerspective) const;

private:
    void Join();

    std::vector<std::vector<CutNode>> _cuts;
    std::vector<CutNode> _nodes;
};

} // namespace QRTInternal
