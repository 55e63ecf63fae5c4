#pragma once

#include "basics/NumberTable.h"
#include "clipping/QRTSectionTree.h"
#include "primitives3d/SolidTurn.h"
#include "shared/SectionFaces.h"

#include <cstddef>
#include <cstdint>
#include <deque>
#include <unordered_map>
#include <vector>

class QRT3DBoundingGP;
class QRTViz3DFace;
class QRTVizVertexBuffer;

namespace QRTInternal {

/// Faces that close solids at cuts, in the frame of each solid. They are kept as long as the solid stays, and the cut in its frame: a
/// view that turns, samples, mirrors and pages find them here, and many places of one part share theirs where the same planes meet them.
class SolidCuts
{
public:
    struct Wall
    {
        QRTViz3DFace* face;
        const QRTVizVertexBuffer* buffer;
        const QRT3DBoundingGP* shape; ///< null: it is a face

        bool operator==(const Wall&) const = default;
    };
    struct Solid
    {
        std::vector<Wall> walls;
        bool ignoresNormals = false, isInwards = false; ///< see SolidTurn
        QRTSectionTree cut;
    };
    struct Faces
    {
        std::vector<SectionFace> all;
    };

    void BeginView();
    void Begin(); ///< before solids are asked for. What was known before their edits is forgotten
    const Faces& Ask(const Solid& solid); ///< empty until Find
    void Find();                          ///< those of all that are new, on all processors

private:
    struct Sphere
    {
        QRTMathPoint middle;
        double radius = -1; // below 0: nobody measured it yet
    };
    struct Known
    {
        Solid solid;
        Sphere sphere;
        Faces faces;

        bool IsOf(const Solid& other) const;
        std::size_t CountCorners() const;
        void Find(SectionFaceFinder& finder);
        Sphere Measure() const;
    };

    std::uint32_t TakeOldest();

    std::deque<Known> _known;                       // old ones lend their memory to others
    std::vector<std::uint64_t> _hashes, _lastViews; // of each
    NumberTable _numbers;                           // by the hash: of what the last views asked for
    std::uint32_t _next = 0;                        // to look at for an old one
    std::vector<Known*> _new;
    std::vector<SectionFaceFinder> _finders;            // one for each thread: they keep their memory
    std::unordered_map<std::uint64_t, Sphere> _spheres; // of the walls of large solids
    std::uint64_t _view = 0;
    bool _isViewNew = false;
    std::uint32_t _vertexChanges = 0;
};

} // namespace QRTInternal
