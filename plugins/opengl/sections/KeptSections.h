#pragma once

#include "opengl/sections/ClosingFaces.h"
#include "opengl/sections/CutBlocks.h"
#include "opengl/sections/SolidCuts.h"

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace QRTInternal {

/// Closes the solids that the cuts of a view open. The content of a cut tells its solids, then they are cut, and get their faces. It lives
/// as long as its context, and keeps what it found for the next pictures: see SolidCuts and CutBlocks.
class KeptSections
{
public:
    void BeginView(const WayToEye& sceneToEye);
    void GoOn(const ClosingFaces::Kept& before); ///< in the picture of another view
    /// Of a cut. Highlighted ones cover themselves, sheets have a border alone.
    enum Kind { Solids, Highlighted, Sheets };
    void BeginSolids(const std::vector<CutNode>& nodes, Kind kind);
    void BeginSolid(std::uint32_t key); ///< of CutOrder. What nobody tells of is one
    /// The cut stands in the frame of the wall, as the nodes do in that of the eye. True: nobody told yet how the solid looks.
    bool Add(const SolidCuts::Wall& wall, const WayToEye& toEye, const QRTSectionTree& cut);
    void SetStyle(const ClosingStyle& style) { _solids[_toldCount - 1].style = _faces.Add(style); }
    /// The faces of those that were told since the last time, in their order.
    std::span<ClosingFace> Find();

    ClosingFaces& GetFaces() { return _faces; } ///< of the view
    CutBlocks& GetBlocks() { return _blocks; }

private:
    struct Solid
    {
        std::uint32_t key;
        SolidCuts::Solid solid;
        WayToEye toEye;
        const ClosingStyle* style = nullptr;
        const SolidCuts::Faces* found = nullptr;
        std::size_t firstFace = 0;
    };

    void AddFaces(Solid& told);
    void PlaceFaces(const Solid& told);

    std::vector<CutNode> _cuts;
    Kind _kind = Solids;
    std::vector<Solid> _solids; // of the cut, and memory for more
    std::size_t _toldCount = 0;
    std::uint32_t _key = 0; ///< of the current one
    bool _isNew = true;     ///< and has no wall yet
    ClosingFaces _faces;
    std::uint32_t _number = 0; ///< of the next solid
    int _viewsWithout = 0;     ///< solids, up to now
    SolidCuts _known;
    CutBlocks _blocks;
};

} // namespace QRTInternal
