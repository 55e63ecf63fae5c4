#pragma once

#include "clipping/QRTSectionTree.h"
#include "opengl/sections/CutFaces.h"
#include "opengl/shaders/View.h"

#include <span>
#include <vector>

namespace QRTInternal {

/// The cuts that are open, one inside the other, as one tree in the eye's frame: what one keeps the next is asked for.
class CutStack
{
public:
    /// What is closed at once: solids end at the faces of these planes. Where these hide one another each sight meets some of them,
    /// and one layer is closed after the other, from 0, the farthest.
    struct Cap
    {
        std::vector<View::Four> planes; ///< the eye is on their positive side
        std::vector<View::Four> rims;   ///< two for each, see View
        std::vector<View::Four>
            corners;           ///< of triangles that make up the faces, with the number of their plane, from 1
        View::Four front = {}; ///< a plane: before it there is nothing of the cap
        bool hasLayers = false;
        int layer = 0;
        PixelRectangle place = {}; ///< in the picture
    };

    void Push(const QRTSectionTree& tree, const WayToEye& toEye, const QRTSectionTree& inScene);
    void Pop();
    void Clear();
    void BeginClosing(); ///< the innermost one, until it ends. Those round it close their own faces

    const std::vector<CutNode>& GetNodes() const { return _nodes; }
    const QRTSectionTree& GetTree() const { return _tree; } ///< the same in the scene, whatever view of it
    std::uint64_t GetNumber() const { return _number; }     ///< which no other tree has
    double GetHair() const;                                 ///< within which a plane may lie elsewhere for the card
    const std::vector<CutPlane>& GetPlanes() const { return _planes; } ///< each one once
    /// What may be seen of those of the innermost cut, by the faces of all planes. Through glass also those that turn away.
    std::vector<Cap> GetCaps(const View& view, std::span<const CutFaces> faces, bool isGlass) const;
    RoundCut GetRoundCut() const;
    static bool HasCap(const CutFaces& faces, bool isPerspective, bool isGlass);

private:
    static float GetSide(const View::Four& plane, bool isPerspective);
    void Join();
    void FindPlanes();

    void Recognise(View::Four& plane);

    std::vector<View::Four> _known; ///< planes of the view so far
    std::vector<std::vector<CutNode>> _cuts;
    std::vector<QRTSectionTree> _inScene; ///< of each
    std::size_t _closing = 0;             ///< its number, from 1
    std::vector<CutNode> _nodes;
    QRTSectionTree _tree;
    std::uint64_t _number = 0;
    std::vector<CutPlane> _planes;
};

} // namespace QRTInternal
