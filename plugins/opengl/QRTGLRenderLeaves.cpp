/*
 * Draws runs of leaves, whose pieces are faces, edges, lines and markers kept in blocks.
 * DrawLeaves either gives the runs to the context's LeafLists, which the gatherer set on the
 * painter draws later, or draws them piece by piece at once. Both ways go through a PieceDrawer,
 * which works on a second render copied from the first, with nothing forced on it. The appearance
 * of the first render is kept when the second is made and put back when the drawer ends.
 */
#include "looks/QRTColorMap.h"
#include "opengl/CardGeometry.h"
#include "opengl/LeafLists.h"
#include "opengl/QRTGLContext.h"
#include "opengl/QRTGLRender.h"
#include "opengl/SupportPicture.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DMarkerGP.h"
#include "primitives3d/compact/QRTViz3DFace.h"

#include <iterator>
#include <memory>
#include <utility>

namespace QRTInternal {

/// Asks for the look of pieces, and draws them, by a render of its own: whatever is forced on others, or comes next in
/// their stream, is left alone.
class QRTGLRender::PieceDrawer : public LeafDrawer
{
public:
    explicit PieceDrawer(const QRTGLRender& like) : _like(like) {}
    PieceDrawer(const PieceDrawer&) = delete;
    PieceDrawer& operator=(const PieceDrawer&) = delete;
    // Without a second render nothing was kept, and the appearance must stay untouched.
    ~PieceDrawer()
    {
        if (_render)
            *_like._now = _kept;
    }

    // The colour is copied out while the lent look is still forced; the look ends after that, on
    // return.
    std::uint32_t GetColour(const QRTLeafPiece& piece, const QRTLeafBlock::Look* lent) override
    {
        QRTGLRender& render = GetRender();
        const Lent look(render, lent);
        SetLook(render, piece);
        return render._now->colour;
    }
    bool CanDraw(const QRTLeafPiece& piece) const override
    {
        return piece.opcode == QRTDrawFace3D || piece.opcode == QRTDrawEdge3D || piece.opcode == QRTDrawLine3D;
    }
    // An edge of size 5 has 10 corners, and a line with 4 points of its own has 8. Lines that
    // don't own their points, faces without triangles and other pieces are NotCut.
    std::size_t CountCorners(const QRTLeafPiece& piece) const override
    {
        int created;
        void* const primitive = const_cast<void*>(piece.primitive);
        if (piece.opcode == QRTDrawEdge3D)
            return 2 * static_cast<std::size_t>(static_cast<QRT3DEdgeGP*>(primitive)->GetSize());
        if (piece.opcode == QRTDrawLine3D) {
            const auto& line = *static_cast<QRT3DLineGP*>(primitive);
            return line.OwnsPoints() ? 2 * static_cast<std::size_t>(line.GetNbPoints()) : NotCut;
        }
        auto* const triangles =
            piece.opcode == QRTDrawFace3D ? static_cast<QRT3DFaceGP*>(primitive)->GetVizPrimitive(created) : nullptr;
        return triangles ? CardGeometry::CountCorners(static_cast<QRTViz3DFace&>(*triangles)) : NotCut;
    }
    std::uint32_t GetShape(const QRTLeafPiece& piece) override
    {
        QRTGLRender& render = GetRender();
        void* const primitive = const_cast<void*>(piece.primitive);
        if (piece.opcode == QRTDrawFace3D)
            return render.GetShape(*static_cast<QRT3DFaceGP*>(primitive));
        if (piece.opcode == QRTDrawEdge3D)
            return render.GetShape(*static_cast<QRT3DEdgeGP*>(primitive));
        return render.GetShape(*static_cast<QRT3DLineGP*>(primitive));
    }
    std::uint32_t GetLook(const QRTLeafPiece& piece, const QRTLeafBlock::Look* lent, const Shape& shape) override
    {
        QRTGLRender& render = GetRender();
        const Lent look(render, lent);
        SetLook(render, piece);
        return render.GetLook(_like._picture->GetContext()->GetPainter(),
                              shape.mode == GL_LINES ? Drawn::Line : Drawn::Surface, render.GetTextureKind(shape));
    }
    /// Where many leaves follow each other: a colour that came before is known.
    void DrawNext(const QRTLeafPiece& piece, const QRTLeafBlock::Look* lent)
    {
        // Lent line attributes take the slow way, since the table below remembers colours and
        // nothing else. It is cleared because SetLook here leaves the attributes of this piece in
        // the render, and a known colour would later skip setting them again.
        if (!lent || lent->inheritance & QRTInheritance::Lines) {
            _known.Clear();
            const Lent look(GetRender(), lent);
            SetLook(GetRender(), piece);
            DrawAsItIs(piece);
            return;
        }
        QRTGLRender& render = GetRender();
        // Known colours hold for one look of pieces and one way of lending. The old entries of
        // _colours stay, but new numbers start at its size, so they are not mixed up.
        if (piece.look != _look || lent->inheritance != _inheritance)
            _known.Clear();
        _look = piece.look;
        _inheritance = lent->inheritance;
        // The look word fills the upper half of the key and the colour word the lower: 2 and 5
        // give 0x0000000200000005. The reference stays good below, as GetColour doesn't touch the
        // table.
        std::uint32_t& known =
            _known[std::uint64_t{lent->attributes.GetLookWord()} << 32 | lent->attributes.GetColorWord()];
        if (known == NumberTable::None) {
            known = static_cast<std::uint32_t>(_colours.size());
            _colours.push_back(GetColour(piece, lent));
            // GetColour has already closed the lent look, so the attributes are set once more
            // without it; pieces that follow with a known colour rely on them.
            SetLook(render, piece); // all but the colour
        }
        const std::uint32_t former = std::exchange(render._now->colour, _colours[known]);
        DrawAsItIs(piece);
        render._now->colour = former; // as the render's attributes say
    }
    // Whatever is no face, edge or line is cast to a marker, so a piece must have one of these
    // four kinds.
    void DrawAsItIs(const QRTLeafPiece& piece)
    {
        QRTGLRender& render = GetRender();
        void* const primitive = const_cast<void*>(piece.primitive);
        if (piece.opcode == QRTDrawFace3D)
            render.Draw3DFace(*static_cast<QRT3DFaceGP*>(primitive));
        else if (piece.opcode == QRTDrawEdge3D)
            render.Draw3DEdge(*static_cast<QRT3DEdgeGP*>(primitive));
        else if (piece.opcode == QRTDrawLine3D)
            render.Draw3DLine(*static_cast<QRT3DLineGP*>(primitive));
        else
            render.Draw3DMarker(*static_cast<QRT3DMarkerGP*>(primitive));
    }
    void Place(QRTGLRender& below, const QRT4x4Matrix& matrix) ///< what is drawn next
    {
        GetRender().StandUnder(below, Affine::FromRows(matrix.GetMatrix()));
    }

private:
    /// A bag's look, forced on what it places.
    class Lent
    {
    public:
        // Opens the kinds whose bits are set in the look; a null look forces nothing. It has to be
        // made before SetLook, and the attributes must outlive it, as the destructor hands them
        // over again.
        Lent(QRTGLRender& render, const QRTLeafBlock::Look* look) : _render(render), _look(look)
        {
            if (_look)
                for (const int kind : QRTInheritance::OpeningOrder)
                    if (_look->inheritance & kind)
                        _render.InheritAttributes(&_look->attributes, kind);
        }
        Lent(const Lent&) = delete;
        Lent& operator=(const Lent&) = delete;
        // Closes the same kinds in reverse, like nested brackets.
        ~Lent()
        {
            if (_look)
                for (auto kind = std::rbegin(QRTInheritance::OpeningOrder);
                     kind != std::rend(QRTInheritance::OpeningOrder); ++kind)
                    if (_look->inheritance & *kind)
                        _render.InheritAttributes(&_look->attributes, QRTInheritance::End(*kind));
        }

    private:
        QRTGLRender& _render;
        const QRTLeafBlock::Look* const _look;
    };

    QRTGLRender& GetRender()
    {
        if (!_render) {
            // Must come before the copy is made and its attributes are set, or the destructor
            // would put back a changed appearance.
            _kept = *_like._now;
            _render.reset(new QRTGLRender(_like));
            _render->_inheritanceState = _render->_inheritanceDepth = {};
            // Other levels may have changed the appearance since.
            const QRTGraphicAttributeSet& look = _render->_currentAttribute = QRTGraphicAttributeSet();
            // Thickness, line type and colour are set to match the fresh attributes, so that
            // appearance and attributes agree from the start.
            _render->SetLineAttributes(static_cast<int>(look.GetThickness()), static_cast<int>(look.GetLineType()));
            _render->SetForeground(static_cast<int>(look.GetColor()));
        }
        return *_render;
    }
    static void SetLook(QRTGLRender& render, const QRTLeafPiece& piece)
    {
        render.SetCurrentAttribute(static_cast<int>(piece.look.GetLookWord()),
                                   static_cast<int>(piece.look.GetColorWord()));
    }

    const QRTGLRender& _like;
    std::unique_ptr<QRTGLRender> _render; // made when somebody asks
    Appearance _kept;

    // Of pieces with this look, under bags that lend colours in this way
    QRTGraphicAttributeSet _look;
    int _inheritance = 0;
    // From the words of a lent look to an index in _colours.
    NumberTable _known;
    std::vector<std::uint32_t> _colours;
};

int QRTGLRender::DrawsLeaves(QRTVizElementType)
{
    // DrawLeaves uses _drawing without testing it, and so depends on this answer.
    return _drawing && GetRenderMode() == Picture;
}

/// A list on the card isn't worth it.
static bool AreFew(std::span<const QRTLeafRun> leaves)
{
    // Counts chosen leaves, not their pieces: 255 are few, 256 are not.
    constexpr std::uint32_t Many = 256;
    std::uint32_t count = 0;
    for (const QRTLeafRun& run : leaves)
        count += run.chosen.count;
    return count < Many;
}

// Returns how many runs from the front are dealt with; the caller has to see to the rest. A silent
// drawing counts them as done without drawing.
std::size_t QRTGLRender::DrawLeaves(std::span<const QRTLeafRun> leaves)
{
    if (_drawing->IsSilent())
        return leaves.size();
    // A PieceDrawer starts with an empty inheritance state and would lose what is forced here, so
    // no run is taken.
    const PerLook& forced = _inheritanceState;
    if (forced.highlight || forced.color || forced.asmColor || forced.alpha || forced.lineWidth || forced.lineType)
        return 0;
    LeafLists& lists = _picture->GetContext()->GetLeafLists();
    PieceDrawer drawer(*this);
    const auto stream = static_cast<std::uint32_t>(_drawing->GetStream());
    // Whether the lists are empty must be asked before Add fills them.
    const bool keepsOrder = _drawing->KeepsOrder(_drawing->GetStream()), isFirst = !lists.HasAny();
    if (keepsOrder && isFirst && (!lists.CanCut() || AreFew(leaves))) {
        DrawLeaves(leaves, drawer);
        return leaves.size();
    }
    const std::size_t taken = lists.Add(leaves, stream, GetToEye(), drawer);
    // The gatherer is set once, when the lists get their first leaves. It makes a drawer of its
    // own because this one is gone by then.
    if (isFirst && taken > 0)
        _drawing->GetPainter().SetGatherer([this, &lists, stream, keepsOrder] {
            PieceDrawer later(*this);
            lists.Draw(stream, keepsOrder, later);
        });
    // The run at which Add stopped is drawn piece by piece. Of 5 runs with 2 taken, the third is
    // drawn here and 3 is returned; with 5 taken, the minimum keeps the result at 5.
    if (taken < leaves.size())
        DrawLeaves(leaves.subspan(taken, 1), drawer);
    return std::min(taken + 1, leaves.size());
}

/// Each leaf takes its place in the stream at once, and goes to the card with it.
void QRTGLRender::DrawLeaves(std::span<const QRTLeafRun> leaves, PieceDrawer& drawer)
{
    const auto stream = static_cast<std::uint32_t>(_drawing->GetStream());
    for (const QRTLeafRun& run : leaves)
        for (std::uint32_t i = 0; i < run.chosen.count; ++i) {
            const std::uint32_t leaf = run.chosen[i];
            const std::span<const QRTLeafPiece> pieces = run.block->GetContent(leaf).GetPieces(stream);
            if (pieces.empty() || run.block->IsAbsent(leaf))
                continue;
            drawer.Place(*this, run.block->matrices[leaf]);
            for (const QRTLeafPiece& piece : pieces)
                drawer.DrawNext(piece, run.block->GetLook(leaf));
        }
}

/// Changes when the attributes of a scene get other colours than before.
std::uint64_t QRTGLRender::GetColourKey() const
{
    // Each step multiplies before it adds, so the order of the colours counts, and overflow simply
    // wraps. A value of 0.5 adds 32767; without a colour map the key is the view mode alone.
    std::uint64_t key = _viewMode;
    constexpr int Colours = 256;
    for (int i = 0; i < Colours && _colorMap; ++i) {
        float red, green, blue;
        _colorMap->GetColor(i, &red, &green, &blue);
        for (const float value : {red, green, blue})
            key = key * 1099511628211u + static_cast<std::uint64_t>(value * 65535);
    }
    return key;
}

} // namespace QRTInternal
