#pragma once

#include "opengl/meshes/Shape.h"
#include "opengl/sections/CutBlocks.h"
#include "opengl/sections/SolidCuts.h"

#include <array>
#include <cstdint>
#include <span>
#include <vector>

namespace QRTInternal {

/// Cut faces of a view. First the content of a cut tells its solids, then they are cut, and each draws its faces when it comes again.
///
/// In one plane the slimmest solid lies on top, see CutOrder, though others were drawn before by other cuts and streams: each face lies
/// on its level, a step nearer than those that it covers. Of their borders it cuts off what it covers.
///
/// It lives as long as its context, and keeps what it found for the next pictures: see SolidCuts and CutBlocks.
class KeptSections
{
public:
    struct Style // of a solid's faces
    {
        Look look;
        std::uint32_t colour = 0, colourOfBorder = 0, colourOfEdges = 0;
        bool hasBorder = false, hasHoles = false; ///< a picture with clear pixels
        bool isBorderAlone = false;
    };
    struct Face // in the eye's frame
    {
        std::vector<QRTMathPointf> corners; ///< three for each triangle
        std::vector<SectionFace::Side> border;
        float level = 0;
        Style style = {};
        bool isBorderDrawn = false;
        bool comesAgain = false; ///< over a highlighted one

        // In which order
        int stream = 0;
        std::uint32_t rank = 0, number = 0;
        View::Four plane = {}; ///< the solid lies on its negative side
        QRTMathPointf low, high;

        bool CoversBefore(const Face& other) const
        {
            return rank != other.rank ? rank < other.rank : number < other.number;
        }
        bool Meets(const Face& other) const; ///< perhaps
    };

    void BeginStream(int stream); ///< and what came later, where it comes again
    void ForgetStream();          ///< it comes once more
    void BeginView();
    /// Of a cut: all come twice. Highlighted ones cover themselves, sheets have a border alone.
    enum Kind { Solids, Highlighted, Sheets };
    void BeginSolids(const std::vector<CutNode>& nodes, Kind kind);
    bool AreTold() const { return _areTold; }
    void Find(); ///< after the first time

    void BeginSolid(std::uint32_t key); ///< of CutOrder
    /// The first time. The cut stands in the frame of the wall, as the nodes do in that of the eye. True: nobody told yet how the solid
    /// looks.
    bool Add(const SolidCuts::Wall& wall, const WayToEye& toEye, const QRTSectionTree& cut);
    void SetStyle(const Style& style);
    /// The second time: those of the current solid, once.
    std::span<Face> TakeFaces();

    /// Many solids that come together: the second time nobody has to look for them again.
    struct Series
    {
        std::size_t count;     ///< of solids
        std::size_t takenRuns; ///< of leaves
    };
    std::size_t CountSolids() const { return _count; }
    void EndSeries(const Series& series) { _series.push_back(series); } ///< the first time
    Series TakeSeries();                                                ///< the second time: they are begun one by one
    std::vector<Face>& GetFaces() { return _faces; }
    CutBlocks& GetBlocks() { return _blocks; }
    bool HasBorders(bool areDrawn) const; ///< or are still to be drawn

private:
    struct Solid
    {
        std::uint32_t key = 0;
        SolidCuts::Solid solid;
        WayToEye toEye;
        Style style;
        const SolidCuts::Faces* found = nullptr;
        std::size_t firstFace = 0, endFace = 0;
        bool isDrawn = false;
    };

    void AddFaces(const Solid& told);
    void PlaceFaces(const Solid& told); ///< that were added
    void FindLevels(std::size_t firstNew);
    Solid& GetSolid();

    Face& AddFace();

    std::vector<Face> _faces;  // of the view
    std::vector<Face> _former; // of the one before: they lend their memory
    std::size_t _lentCount = 0;
    std::vector<CutNode> _cuts;
    std::vector<Solid> _solids; // of the cut, and memory for more
    std::size_t _toldCount = 0, _current = 0, _count = 0;
    std::vector<Series> _series;
    std::size_t _nextSeries = 0;
    std::uint32_t _number = 0; ///< of the next solid
    int _stream = 0;
    int _viewsWithout = 0;        ///< solids, up to now
    std::size_t _countBefore = 0; ///< this stream
    bool _areHighlighted = false, _areSheets = false;
    bool _areTold = false, _isBegun = false;
    SolidCuts _known;
    CutBlocks _blocks;
};

} // namespace QRTInternal
