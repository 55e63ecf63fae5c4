#pragma once

#include "opengl/meshes/Shape.h"
#include "shared/SectionFaces.h"

#include <array>
#include <cstdint>
#include <span>
#include <vector>

class QRT3DFaceGP;

namespace QRTInternal {

/// Cut faces of a view. First the content of a cut tells its solids, then they are cut, and each draws its faces when it comes again.
///
/// In one plane the slimmest solid lies on top, see CutOrder, though others were drawn before by other cuts and streams: each face lies
/// on its level, a step nearer than those that it covers. Of their borders it cuts off what it covers.
///
/// It stands beside CapPainter, which counts solids on the card, and draws in its place while HasSections. Solids of all kinds are
/// closed, with their colours, glass, borders and order. Each picture still cuts them anew, in one thread; borders don't know the clear
/// parts of a sheet's picture, and replace the own edges of a solid that ends in the plane.
class KeptSections
{
public:
    struct Face // in the eye's frame
    {
        std::vector<QRTMathPointf> corners; ///< three for each triangle
        std::vector<SectionFace::Side> border;
        float level = 0;
        Look look = {}; ///< of the border; without one that isn't drawn
        std::uint32_t colour = 0, colourOfBorder = 0;
        bool hasBorder = false;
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
    void Clear();                 ///< before a view
    /// Of a cut: all come twice. Highlighted ones cover themselves, sheets have a border alone.
    enum Kind { Solids, Highlighted, Sheets };
    void BeginSolids(const std::vector<CutNode>& nodes, Kind kind);
    bool AreTold() const { return _areTold; }
    void Find(); ///< after the first time

    void BeginSolid(std::uint32_t key); ///< of CutOrder
    // The first time
    void Add(QRTViz3DFace& face, const QRTVizVertexBuffer& buffer, const WayToEye& toEye);
    void Add(QRT3DBoundingGP& shape, const WayToEye& toEye);
    void Add(std::span<const QRTLeafPiece> pieces, const WayToEye& toEye);
    /// The second time: those of the current solid, once.
    std::span<Face> TakeFaces();
    std::vector<Face>& GetFaces() { return _faces; }
    bool HasBorders() const;
    void ForgetBorders();

private:
    struct Wall
    {
        QRTViz3DFace* face;
        const QRTVizVertexBuffer* buffer;
        const QRT3DBoundingGP* shape; ///< null: it is a face
    };
    struct Solid
    {
        std::uint32_t key = 0;
        std::vector<Wall> walls;
        WayToEye toEye;
        std::size_t firstFace = 0, endFace = 0;
        bool isDrawn = false;
    };

    void Cut(Solid& solid);
    void FindLevels(std::size_t firstNew);
    Solid& GetSolid();

    std::vector<Face> _faces; // of the view
    std::vector<CutNode> _cuts;
    std::vector<Solid> _solids; // of the cut
    std::size_t _current = 0, _count = 0;
    std::uint32_t _number = 0; ///< of the next solid
    int _stream = 0;
    std::size_t _countBefore = 0; ///< this stream
    bool _areHighlighted = false, _areSheets = false;
    bool _areTold = false, _isBegun = false;
    SectionFaceFinder _finder;
    std::vector<SectionFace> _found;
};

} // namespace QRTInternal
