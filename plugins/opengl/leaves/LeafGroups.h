#pragma once

#include "basics/NumberTable.h"
#include "opengl/batches/Painter.h"
#include "opengl/leaves/LeafLevels.h"
#include "reps3d/QRTLeafBlock.h"

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace QRTInternal {

/// Who knows how the pieces of leaves look. `lent` is what a bag lends to the leaf, or null. Shapes and looks are numbers of
/// the painter, good for its round.
class LeafDrawer
{
public:
    static constexpr std::uint32_t NotCut = ~0u;
    virtual MaterialRow GetMaterial(QRTGraphicMaterial* material) = 0; ///< null: the usual one
    virtual bool CanDraw(const QRTLeafPiece& piece) const = 0;
    virtual std::size_t CountCorners(const QRTLeafPiece& piece) const = 0; ///< about; NotCut: it needs calls of its own
    virtual std::uint32_t GetShape(const QRTLeafPiece& piece) = 0;
    virtual std::uint32_t GetColour(const QRTLeafPiece& piece, const QRTLeafBlock::Look* lent) = 0;
    virtual std::uint32_t GetLook(const QRTLeafPiece& piece, const QRTLeafBlock::Look* lent, const Shape& shape) = 0;
    virtual std::uint32_t GetOwner(const QRTLeafBlock::Look* lent) const = 0; ///< see LeafColours
    virtual std::uint32_t GetHighlight() const = 0;                           ///< see View

protected:
    ~LeafDrawer() = default;
};

/// What leaves have in common that are drawn together: their pieces, and what a bag lends them. Where few leaves share a
/// shape, many shapes share a call: they are cut, ready to be listed with the place of each leaf.
class LeafGroups
{
public:
    struct Group
    {
        std::shared_ptr<const QRTLeafBlock::Content> content; ///< null: no leaf has it
        std::vector<std::uint32_t> colours;    ///< of each piece: its number with the leaf. Empty: they are too many
        QRTLeafBlock::Look lent;               ///< to lines, beside their colour; where colours are too many all of it
        std::vector<std::uint32_t> levelRows;  ///< of each piece, where there are several levels of detail
        std::uint64_t entry = 0;               ///< that no other group ever has
        std::uint64_t impossible = 0;          ///< streams with a piece that isn't drawn from here, a bit each
        bool isInwards = false;                ///< the normals of its faces, see SolidTurn
        std::optional<LeafColours> usual = {}; ///< of leaves to which nothing is lent, once somebody asked

        bool IsLike(const Group& other) const ///< whatever its rows are
        {
            return colours == other.colours && lent == other.lent && content && other.content &&
                   (content == other.content || content->DrawsTheSame(*other.content));
        }
        std::span<const QRTLeafPiece> GetPieces() const
        {
            return content ? std::span<const QRTLeafPiece>(content->pieces) : std::span<const QRTLeafPiece>();
        }
        std::uint32_t GetColourPlace(std::size_t piece) const ///< see LeafColours
        {
            return (colours.empty() ? LeafColours::Other : colours[piece]) |
                   (content->pieces[piece].look.HasDirectColor() ? LeafColours::KeepsOpacity : 0) |
                   (isInwards ? LeafColours::IsInwards : 0);
        }
        const QRTLeafLevels* GetLevels() const { return content ? content->levels.get() : nullptr; } ///< null: one
        std::size_t CountLevels() const { return GetLevels() ? GetLevels()->sags.size() : 1; }
        const QRTLeafBlock::Look* GetLent() const { return lent.inheritance ? &lent : nullptr; }
    };
    /// What pieces have in common that one call draws.
    struct Kind
    {
        Pieces pieces; ///< their mode and pages
        bool hasCoordinates;
        bool areEdges, areOutlines; ///< the lines
        std::uint32_t lineLook;
        QRTLeafPiece like; ///< one of them; its primitive may be gone
        QRTLeafBlock::Look lent;
    };

    /// What the groups draw in one stream, as pieces whose leaf and frame are still to be told. They name their kinds; in
    /// place of the leaf stands their row of levels.
    class CutStream
    {
    public:
        bool Has(std::uint32_t group) const { return group < _runs.size() && _runs[group].first != None; }
        std::span<const Piece> operator[](std::uint32_t group) const
        {
            return std::span(_pieces).subspan(_runs[group].first, _runs[group].count);
        }

    private:
        friend class LeafGroups;
        struct Run
        {
            std::uint32_t first = None, count = 0;
        };

        void Drop(std::uint32_t group);

        std::uint32_t _stream;
        std::size_t _dropped = 0; // pieces that no group has any more
        std::vector<Run> _runs;   // of each group
        std::vector<Piece> _pieces;
    };

    LeafGroups(Painter& painter, LeafLevels& levels) : _painter(painter), _levels(levels) {}

    std::size_t GetSize() const { return _groups.size(); }
    const Group& operator[](std::uint32_t number) const { return _groups[number]; }
    std::vector<std::uint32_t> Find(const QRTLeafBlock& block, const LeafDrawer& drawer); ///< of each leaf
    std::uint32_t Enter(const QRTLeafBlock& block, std::uint32_t leaf, const LeafDrawer& drawer);
    void Leave(std::span<const std::uint32_t> groups); ///< by leaves that are gone
    const LeafColours& GetUsualColours(std::uint32_t number, LeafDrawer& drawer)
    {
        Group& group = _groups[number];
        if (!group.usual)
            group.usual = GetColours(group, nullptr, drawer);
        return *group.usual;
    }
    static LeafColours GetColours(const Group& group, const QRTLeafBlock::Look* lent, LeafDrawer& drawer);
    void Clear();

    bool IsRare(std::uint32_t number) const ///< so few leaves share the shapes that they are better cut
    {
        const Extent& extent = _extents[number];
        return extent.isOfLines || (extent.leaves <= MostLeaves && extent.corners <= _painter.GetCalls().GetCallCost());
    }
    CutStream& GetCut(std::uint32_t stream);
    bool Cut(CutStream& cut, std::uint32_t number, LeafDrawer& drawer); ///< false: there was no room on the card
    /// To be cut anew: what shows something kept on the card that is gone or old; see Shape. 0: anything. Answers that
    /// group, or None or All.
    std::uint32_t Forget(std::uint32_t kept);
    static constexpr std::uint32_t None = ~0u, All = None - 1;
    const Kind& GetKind(std::uint32_t number) const { return _kinds[number]; }
    static bool IsEdge(const QRTLeafPiece& piece, const Shape& shape); ///< of a body

private:
    static constexpr std::uint32_t MostLeaves = 16;
    struct Extent
    {
        std::uint32_t leaves = 0, corners = 0; // that share it, of the longest piece
        bool isOfLines = false;                // whose stretches know each other only where they are cut
    };

    void ForgetOldContents();
    void DropCut(std::uint32_t group);
    void LeaveLevels(const Group& group);
    static std::uint64_t GetHash(const Group& group);
    using Content = std::shared_ptr<const QRTLeafBlock::Content>;
    std::uint32_t Find(const Content& content, const QRTLeafBlock::Look* lent, const LeafDrawer& drawer);
    std::uint32_t FindKind(const QRTLeafPiece& piece, const QRTLeafBlock::Look& lent, const Shape& shape);

    Painter& _painter;
    LeafLevels& _levels;
    std::vector<Group> _groups;
    std::vector<Extent> _extents;     // one for each of them
    std::vector<std::uint32_t> _free; // numbers of groups without leaves
    NumberTable _numbers;
    struct Known
    {
        Content content;
        std::uint32_t group;
        std::uint64_t entry; // of the group, which may be another one by now
    };
    std::vector<Known> _known;  // contents whose lines are lent nothing
    std::size_t _mostKnown = 0; // before old ones are looked for
    NumberTable _ofContents;    // their places there, by address
    std::uint64_t _entries = 0;
    std::size_t _oldNumbers = 0; // in the table, of groups that are gone
    std::vector<Kind> _kinds;
    std::vector<CutStream> _cut;
    std::vector<std::uint32_t> _users; // of what is kept on the card, by its key: None, a group, or All for several
};

} // namespace QRTInternal
