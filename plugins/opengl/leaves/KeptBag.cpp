#include "opengl/leaves/KeptBag.h"

#include "geometry/QRT4x4Matrix.h"
#include "looks/QRTDisplayListEntry.h"
#include "reps3d/QRTWholeBag.h"

namespace QRTInternal {

/// In the order in which they are played; `used` are those in which leaves stand.
void KeptBag::AddNodes(const QRTWholeBag& bag, std::uint32_t stream, std::uint32_t parent,
                       std::vector<std::uint32_t>& used)
{
    const QRTWholeBag::Stream& entries = bag.GetStream(stream);
    std::uint32_t node = parent;
    for (std::size_t i = 0; i < entries.types.size(); ++i)
        switch (entries.types[i]) {
        case QRTPushMatrix4: // they don't nest within a bag
            node = static_cast<std::uint32_t>(nodes.size());
            nodes.push_back(
                {Affine::FromRows(reinterpret_cast<const QRT4x4Matrix*>(entries.values[i])->GetMatrix()), parent});
            break;
        case QRTPopMatrix:
            node = parent;
            break;
        case QRTBagAsAWhole:
            AddNodes(*bag.GetParts()[entries.values[i]], stream, node, used);
            break;
        default:
            used.push_back(node);
            break;
        }
}

/// Multiplied as renders do it, so that no bit differs.
void KeptBag::PlaceNodes(const WayToEye& toEye, std::vector<WayToEye>& places) const
{
    places.clear();
    for (const Node& node : nodes)
        places.push_back(node.own * (node.parent == None ? toEye : places[node.parent]));
}

bool KeptBag::FindNodes(const QRTWholeBag& bag, std::uint32_t stream, const std::vector<Frame>& frames)
{
    std::vector<std::uint32_t> used;
    AddNodes(bag, stream, None, used);
    std::vector<WayToEye> places;
    PlaceNodes(frame.toEye, places);
    Frame last;
    for (const std::uint32_t node : used) {
        nodeOfFrames.push_back(node);
        const Frame here = GetFrame(nodeOfFrames.size() - 1, frame, places);
        if (nodeOfFrames.size() > 1 && here == last) { // leaves under the same matrices share a frame
            nodeOfFrames.pop_back();
            continue;
        }
        const std::size_t place = firstFrame + nodeOfFrames.size() - 1;
        if (place >= endFrame || !(frames[place] == here))
            return false; // some of it was drawn in another way
        last = here;
    }
    return firstFrame + nodeOfFrames.size() == endFrame;
}

} // namespace QRTInternal
