#pragma once

#include "foundation/QRTLeafContent.h"
#include "looks/QRTGraphicAttributeSet.h"
#include "system/QRTRef.h"

#include <atomic>
#include <memory>
#include <span>
#include <vector>

class QRT3DBoundingGP;
class QRTGraphicPrimitive;
class QRTRender;
class QRTViz3DEdge;
class QRTViz3DFace;
class QRTVizVertexBuffer;

namespace QRTInternal {

class DrawnLines;

/// The few pieces that stand for a body in shading: its faces look by look, then its edges the same way. Flat faces get
/// points of their own, with their normal. A small body gets new points for all faces, so that a look is one piece; faces
/// of a large one share theirs.
class DrawnBody
{
public:
    struct Face
    {
        QRTViz3DFace* face;
        const QRTGraphicAttributeSet* look;
        QRTVizVertexBuffer* points; ///< in edit mode each has its own
    };
    struct Edge
    {
        QRTViz3DEdge* edge;
        const QRTGraphicAttributeSet* look;
        QRTVizVertexBuffer* points; ///< those of its first face
    };
    struct Content
    {
        std::span<const Face> faces;
        std::span<const Edge> edges;
        std::span<const Edge> wires = {};  ///< edges that are shown always
        std::span<const Face> levels = {}; ///< of detail, coarser and coarser
        std::span<QRT3DBoundingGP* const> outlined = {};
        const QRTGraphicAttributeSet* lookOfOutline = nullptr;
        bool showsSharpEdges = false; ///< with the outline, wherever one looks from
    };
    /// How a piece looks, whatever it shows.
    struct Kind
    {
        QRTGraphicAttributeSet look;
        bool isEdge;
        bool operator==(const Kind&) const = default;
    };
    static std::vector<Kind> GetKinds(const Content& content); ///< of the pieces that it would give

    explicit DrawnBody(const Content& content);
    DrawnBody(const Content& content,
              std::span<const Kind> kinds); ///< a piece for each of these: some may show nothing yet
    DrawnBody(std::shared_ptr<DrawnLines> outline, const QRTGraphicAttributeSet& look); ///< null: there is none
    DrawnBody(const DrawnBody&) = delete;
    DrawnBody& operator=(const DrawnBody&) = delete;
    ~DrawnBody();

    /// What `kept` holds, made when somebody asks first. Threads may ask at once.
    template <class Make>
    static const DrawnBody& Get(std::atomic<DrawnBody*>& kept, Make make)
    {
        if (const DrawnBody* const known = kept.load(std::memory_order_acquire))
            return *known;
        auto* const made = new DrawnBody(make());
        DrawnBody* first = nullptr;
        if (kept.compare_exchange_strong(first, made))
            return *made;
        delete made;
        return *first;
    }

    void Draw(QRTRender& render) const; ///< all of it, as the render's look is
    std::span<const QRTLeafPiece> GetPieces() const { return _pieces; }
    std::span<const QRTLeafPiece> GetLevels() const { return _levels; } ///< one for each
    std::vector<float> GetSidesOfEdges() const;                         ///< both ends of each
    const DrawnLines* GetOutline() const { return _outline.get(); }
    /// Of an outline, in views that show edges with these sides too: without their lines, so that its dashes don't fill the gaps of
    /// theirs. getSides() is asked once.
    template <class GetSides>
    const DrawnBody& GetBeside(GetSides getSides) const
    {
        return _outline ? Get(_beside, [&] { return MakeBeside(getSides()); }) : *this;
    }
    /// The same pieces with the geometry of others: who packed them need not be told. False: the looks differ, and nothing
    /// changed.
    bool TakeGeometryOf(const DrawnBody& other);

private:
    DrawnBody MakeBeside(std::span<const float> sides) const;
    void AddFaces(std::span<const Face> faces);
    void AddEdges(std::span<const Edge> edges, bool areAlwaysShown);
    void AddLevels(std::span<const Face> levels);
    void AddOutline(std::shared_ptr<DrawnLines> outline, const QRTGraphicAttributeSet& look);
    QRTLeafPiece& Add(std::vector<QRTLeafPiece>& to, QRTGraphicPrimitive* primitive, int opcode,
                      const QRTGraphicAttributeSet& look);
    void AddEmpty(const Kind& kind);

    std::vector<QRTLeafPiece> _pieces, _levels;
    std::vector<QRTRef<QRTGraphicPrimitive>> _primitives; // of each piece
    std::shared_ptr<DrawnLines> _outline;                 // of all who have the same shape
    mutable std::atomic<DrawnBody*> _beside = nullptr;    // own; see GetBeside
};

} // namespace QRTInternal
