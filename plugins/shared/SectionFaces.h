#pragma once

#include "clipping/QRTSectionTree.h"
#include "clipping/SolidCut.h"

#include <array>
#include <cstdint>
#include <functional>
#include <vector>

namespace QRTInternal {

/// Closes a solid where a plane of a section cuts it, as far as the other planes leave that.
struct SectionFace
{
    struct Side
    {
        QRTMathPointf from, to;
        enum Kind : std::uint8_t {
            End,  ///< of the solid, in its face
            Wall, ///< of a wall that lies in the plane: the solid ends there by itself, and this is an edge of its own
            Corner, ///< where the face meets that of another plane
        } kind;
    };
    std::int32_t node; ///< of the tree: its plane
    bool looksUp;      ///< towards the plane's positive side, which goes
    QRTMathPoint origin;
    std::vector<QRTMathPointf> corners; ///< three for each triangle, from the origin
    std::vector<Side> border;
};

/// Finds these faces, in the frame of each solid. One for each thread: it keeps nothing but memory.
class SectionFaceFinder
{
public:
    struct Solid
    {
        QRTMathPoint middle;
        double radius; ///< of a sphere that holds it
        SolidTurn turn;
        std::function<void(SolidCutter&)> addWalls; ///< asked once for each cut
        double rounding = 0;                        ///< of its place
    };
    /// Adds them. The tree stands in the frame of the solid.
    void Find(const Solid& solid, const QRTSectionTree& tree, std::vector<SectionFace>& faces);

private:
    struct Part // of the face in one plane
    {
        std::vector<std::array<QRTMathPointf, 3>> triangles;
        std::vector<SectionFace::Side> border;

        bool empty() const { return triangles.empty() && border.empty(); }
    };
    struct Sides // what lies on both sides of the plane: nodes, or what becomes of it
    {
        std::int32_t above = 0, below = 0;

        Sides GoOn(std::int32_t from, std::int32_t ifAbove, std::int32_t ifBelow) const
        {
            return {above == from ? ifAbove : above, below == from ? ifBelow : below};
        }
    };
    using Window = std::vector<QRTMathPoint>; // a convex part of a plane

    void FindWaysToPlane();
    Window MakeWindow(const Solid& solid, double height) const;
    template <class Content, class Divide, class Use>
    void GoDown(const Sides& sides, Content content, const Divide& divide, const Use& use) const;
    void FindSides(const Window& all);
    bool PartsNothing(const Sides& sides) const;
    void CutAt(const Solid& solid, bool looksUp, std::vector<SectionFace>& faces);
    void KeepNear(const Window& window);
    Part Fill() const;
    void AddFaces(Part all, std::vector<SectionFace>& faces) const;
    void Split(const QRTSectionTree::Node& node, const Part& part, Part& above, Part& below,
               std::vector<SectionFace::Side>& seam) const;
    bool AreSame(const QRTSectionTree::Node& a, const QRTSectionTree::Node& b, double turn) const;
    static void DropSeams(std::vector<SectionFace>& faces, std::size_t first);

    SolidCutter _cutter;
    SolidCut _cut;
    const QRTSectionTree* _tree = nullptr;
    double _hair = 0;
    std::int32_t _node = 0;                      // that is cut now
    std::vector<bool> _leadsToPlane;             // of each node
    std::array<std::vector<Window>, 2> _windows; // in which it has faces that look down, or up
    bool _looksUp = false;
};

} // namespace QRTInternal
