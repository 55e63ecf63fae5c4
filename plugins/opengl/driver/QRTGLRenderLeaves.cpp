/*
 * Draws leaves of bags in bulk: most go into lists for the card, and the others are drawn piece by
 * piece by a PieceDrawer, which owns a separate render. GetLeafFrame first turns what is forced on
 * the leaves into a Frame; if it can't, they are left to an ordinary visit. DrawLeaves then sends
 * them to CloseLeaves, DrawRestOfCuts or DrawSeenLeaves, depending on whether cuts are being
 * closed or exist at all. These return how many runs they have dealt with, counted from the front,
 * so that a caller knows where to go on. Listed leaves are drawn later, by a gatherer that is left
 * with the painter.
 */
#include "clipping/CutOrder.h"
#include "looks/ColorEntries.h"
#include "looks/QRTColorMap.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/ViewModes.h"
#include "opengl/driver/QRTGLContext.h"
#include "opengl/driver/QRTGLRender.h"
#include "opengl/driver/SupportPicture.h"
#include "opengl/leaves/LeafLists.h"
#include "opengl/meshes/CardGeometry.h"
#include "opengl/shaders/ShaderTexts.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DMarkerGP.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "reps3d/QRTWholeBag.h"
#include "support/QRTSupport.h"

#include <algorithm>
#include <iterator>
#include <memory>
#include <optional>
#include <utility>

namespace QRTInternal {

/// Asks for the look of pieces, and draws them, by a render with an appearance of its own: whatever is forced on others, or
/// comes next in their stream, is left alone.
class QRTGLRender::PieceDrawer : public LeafDrawer
{
public:
    explicit PieceDrawer(const QRTGLRender& like) : _render(new QRTGLRender(like))
    {
        QRTGLRender& render = *_render;
        // A copy, so that what is set for a piece doesn't reach the appearance of the render that
        // this one was made from.
        render._ownAppearance = std::make_unique<Appearance>(*like._now);
        render._now = render._ownAppearance.get();
        // The copied appearance must not share in a drawer, or a drawer could end up holding one
        // inside itself.
        render._now->pieceDrawer = nullptr;
        // Nothing counts as forced in here. What is forced on the leaves from outside comes with
        // the Frame instead.
        render._inheritanceState = render._inheritanceDepth = {};
        render.SetViewMode(QRTViewMode::AnyForm, 0); // the colours that it finds serve the picture and all its helpers
        render.SetViewMode(like.GetSupport()->GetViewMode() & QRTViewMode::AnyForm, 1);
        const QRTGraphicAttributeSet& look = render._currentAttribute = QRTGraphicAttributeSet();
        // Width, line type and colour are set explicitly too, because the copied appearance still
        // holds those of the other render.
        render.SetLineAttributes(static_cast<int>(look.GetThickness()), static_cast<int>(look.GetLineType()));
        render.SetForeground(static_cast<int>(look.GetColor()));
        render.SetCurrentMaterial(nullptr);
    }
    PieceDrawer(const PieceDrawer&) = delete;
    PieceDrawer& operator=(const PieceDrawer&) = delete;
    ~PieceDrawer() = default;

    MaterialRow GetMaterial(QRTGraphicMaterial* material) override
    {
        SetMaterial(material);
        const Appearance& now = *_render->_now;
        const Look& look = now.look;
        // Copied out before the material is taken away again, since look refers to the appearance
        // that this changes.
        const MaterialRow row{
            look.ambient, look.diffuse, look.specular, {look.opacity, now.ambientShare, now.diffuseShare, 0}};
        SetMaterial(nullptr);
        return row;
    }
    /// Many leaves are lent the same; what each piece shows then is remembered for a while. A direct colour that is lent shows
    /// as it is, or not at all: two of them tell which, for all others.
    std::uint32_t GetColour(const QRTLeafPiece& piece, const QRTLeafBlock::Look* lent) override
    {
        // The two test colours differ in each of their three colour bytes by 0x88, so their
        // exclusive or is 0x88888800. The lowest byte is left free for the opacity.
        constexpr std::uint32_t Opacity = 0xFF, Some = 0x12345600, Other = 0x9ABCDE00;
        ColourKey key{piece.look, lent ? lent->attributes : QRTGraphicAttributeSet(), lent ? lent->inheritance : 0,
                      piece.stream};
        const bool isDirect = lent && lent->attributes.HasDirectColor();
        const std::uint32_t rgba = key.lent.GetColorWord();
        // The test colour stands in for the lent one, so all direct colours of the same opacity
        // share one entry. The opacity stays in the key, as it may change what shows.
        if (isDirect)
            key.lent.SetColorRGBA(Some | (rgba & Opacity));
        KnownColour& known = _knownColours[key.GetPlace()];
        // Another key with the same place is simply overwritten. The table never grows, and a lost
        // entry only costs another search.
        if (!known.isKnown || !(known.key == key)) {
            known = {key, FindColour(piece, key), true, false, false};
            if (isDirect) {
                ColourKey other = key;
                other.lent.SetColorRGBA(Other | (rgba & Opacity));
                // Asked with both test colours. No change means that the piece ignores what is
                // lent; a change of 0x00888888, the difference with its bytes swapped, means that
                // it shows it as it is. Anything else is odd.
                const std::uint32_t change = known.colour ^ FindColour(piece, other);
                known.isLent = change == GetBytes(Some ^ Other);
                known.isOdd = change != 0 && !known.isLent;
            }
        }
        // Can't be derived from the test colours, so it is looked up with the real one each time.
        if (known.isOdd) {
            key.lent = lent->attributes;
            return FindColour(piece, key);
        }
        // Swaps the test colour for the real one. If 0xFF000080 is lent, the entry holds
        // 0x80563412; the exclusive or with 0x005634ED gives 0x800000FF, which is full red with
        // the opacity untouched.
        return known.isLent ? known.colour ^ GetBytes(Some ^ (rgba & ~Opacity)) : known.colour;
    }
    bool CanDraw(const QRTLeafPiece& piece) const override
    {
        // Markers are left out here, though Draw can handle them.
        return piece.opcode == QRTDrawFace3D || piece.opcode == QRTDrawEdge3D || piece.opcode == QRTDrawLine3D;
    }
    std::size_t CountCorners(const QRTLeafPiece& piece) const override
    {
        int created;
        void* const primitive = const_cast<void*>(piece.primitive);
        // Two corners for each point, which is enough for a strip: 5 points have 4 segments with 8
        // ends, and 10 are counted. Lines that don't own their points, faces without triangles and
        // other kinds of pieces give NotCut.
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
        // Expects a piece that CanDraw accepts: what is neither a face nor an edge is cast to a
        // line.
        void* const primitive = const_cast<void*>(piece.primitive);
        if (piece.opcode == QRTDrawFace3D)
            return _render->GetShape(*static_cast<QRT3DFaceGP*>(primitive));
        if (piece.opcode == QRTDrawEdge3D)
            return _render->GetShape(*static_cast<QRT3DEdgeGP*>(primitive));
        return _render->GetShape(*static_cast<QRT3DLineGP*>(primitive));
    }
    std::uint32_t GetLook(const QRTLeafPiece& piece, const QRTLeafBlock::Look* lent, const Shape& shape) override
    {
        const Lent look(*_render, lent, QRTInheritance::Lines); // leaves tell their colours, and share this one
        SetLook(piece);
        // Matters only for shapes made of lines; everything else gets the look of a surface.
        const Drawn line = LeafGroups::IsEdge(piece, shape) ? Drawn::Edge : Drawn::Line;
        return _render->GetLook(_render->_picture->GetContext()->GetPainter(),
                                shape.mode == GL_LINES ? line : Drawn::Surface, _render->GetKind(shape));
    }
    std::uint32_t GetOwner(const QRTLeafBlock::Look* lent) const override
    {
        const int inheritance = lent ? lent->inheritance : 0;
        const bool isHighlighted = inheritance & QRTInheritance::Highlight,
                   isOfPart = inheritance & QRTInheritance::ASMColor;
        // A highlight outranks the colour of a part, and that outranks a plain lent colour. With a
        // part's colour alone, lines get it unless lent lines are to be black; a highlight reaches
        // them in either case.
        const bool isLentToLines =
            isHighlighted || (isOfPart ? !_render->AreLentLinesBlack() : inheritance & QRTInheritance::Color);
        return (isHighlighted ? LeafColours::KeptByAll : 0) | (isOfPart ? LeafColours::KeptByLines : 0) |
               (isLentToLines ? LeafColours::LentToLines : 0) |
               (inheritance & QRTInheritance::Alpha ? LeafColours::HasOpacity : 0);
    }
    std::uint32_t GetHighlight() const override { return _render->_drawing->GetScene().Get().GetHighlight(); }
    /// Each leaf takes its place in the stream at once, and goes to the card with it.
    void Draw(const QRTLeafRun& run, std::uint32_t stream, QRTGLRender& below, const Frame& frame)
    {
        for (std::uint32_t i = 0; i < run.chosen.count; ++i) {
            const std::uint32_t leaf = run.chosen[i];
            const QRTLeafBlock::Content& content = run.block->GetContent(leaf);
            const std::span<const QRTLeafPiece> pieces = content.GetPieces(stream),
                                                borders = content.GetBorders(stream);
            // A leaf may have nothing in this stream, or be absent from the block for now.
            if ((pieces.empty() && borders.empty()) || run.block->IsAbsent(leaf))
                continue;
            // The leaf's matrix comes on top of the frame that the other render stands in, and has
            // to be in place before any of its pieces is drawn.
            _render->StandUnder(below, Affine::FromRows(run.block->matrices[leaf].GetMatrix()));
            if (below._drawing->IsClosing() || below._drawing->HasEdgesAtCuts()) {
                const QRTLeafPiece* const edge = FindEdge(content.pieces);
                // While cuts are closed, the leaves come from CloseLeaves, which has already
                // picked those that are cut; the question is spared then. Otherwise a leaf that no
                // plane goes through is marked as staying whole.
                const bool isCut = below._drawing->IsClosing() || below.IsCut(run, leaf);
                _render->BeginSolid(CutOrder::GetKey(GetSolidTurn(content.GetWalls())) |
                                        (isCut ? 0 : CutOrder::StaysWhole),
                                    edge ? edge->look : QRTGraphicAttributeSet());
                // The outline of the cut takes the colour that this edge shows, including whatever
                // is lent to it.
                if (edge && below._drawing->IsClosing())
                    below._drawing->GetSolid().colourOfEdges = GetShownColour(*edge, run.block->GetLook(leaf), frame);
            }
            // If the walls bring colours, the largest one decides how the cut face is coloured.
            if (content.walls.haveColours && below._drawing->IsClosing()) {
                _render->SetWallsOfSolid(content.walls);
                below.SetColourOfCut(GetShownColour(*content.walls.largest, run.block->GetLook(leaf), frame));
            }
            // Materials count only for the streams from solids to transparent ones, which relies
            // on their order in the enumeration. Elsewhere a material left from the leaf before is
            // taken off.
            SetMaterial(QRTSolids <= stream && stream <= QRTTransparent ? run.block->GetMaterial(leaf) : nullptr);
            // A leaf without levels stays at level 0. Otherwise its place and the view decide, and
            // pieces of other levels are skipped below.
            std::uint32_t level = 0;
            if (const QRTLeafLevels* const levels = content.levels.get())
                level = LevelFrame::Choose(*levels, LevelFrame::GetPlace(*levels, run.block->matrices[leaf]), frame,
                                           below._drawing->GetPainter().GetView());
            for (const std::span<const QRTLeafPiece> some : {pieces, borders})
                for (const QRTLeafPiece& piece : some)
                    if (piece.IsAt(level))
                        Draw(piece, run.block->GetLook(leaf), frame);
        }
    }

private:
    struct ColourKey
    {
        // All that a found colour depends on. Anything else that starts to affect it has to be
        // added here, or a remembered colour would be given to the wrong piece.
        QRTGraphicAttributeSet look, lent;
        int inheritance;
        std::uint32_t stream;

        std::size_t GetPlace() const
        {
            // Multiplying carries differences upwards, so the place is taken from the upper half
            // of the hash and not from its lowest bits.
            constexpr std::uint64_t Spread = 0x9e3779b97f4a7c15;
            std::uint64_t hash = stream + 64 * static_cast<std::uint64_t>(inheritance);
            // Both words of an attribute set fill one 64-bit number, the look above the colour.
            for (const QRTGraphicAttributeSet& a : {look, lent})
                hash = (hash ^ (std::uint64_t{a.GetLookWord()} << 32 | a.GetColorWord())) * Spread;
            return hash >> 32 & (KnownColours - 1);
        }
        bool operator==(const ColourKey&) const = default;
    };
    struct KnownColour
    {
        ColourKey key;
        std::uint32_t colour;
        bool isKnown, isLent, isOdd; // odd: the lent colour shows as another one
    };
    // Has to be a power of two, as GetPlace uses one less than it as a mask: 255 keeps the lowest
    // eight bits.
    static constexpr std::size_t KnownColours = 256;

    /// A bag's look, forced on what it places.
    class Lent
    {
    public:
        // Without a look no kind is forced, and both loops do nothing. The look must outlive this
        // object, which reads it again when it ends.
        Lent(QRTGLRender& render, const QRTLeafBlock::Look* look, int kinds = ~0)
            : _render(render), _look(look), _kinds(look ? look->inheritance & kinds : 0)
        {
            for (const int kind : QRTInheritance::OpeningOrder)
                if (_kinds & kind)
                    _render.InheritAttributes(&_look->attributes, kind);
        }
        Lent(const Lent&) = delete;
        Lent& operator=(const Lent&) = delete;
        ~Lent()
        {
            // Ended in the reverse of the opening order, so that each end meets the kind that was
            // begun last.
            for (auto kind = std::rbegin(QRTInheritance::OpeningOrder); kind != std::rend(QRTInheritance::OpeningOrder);
                 ++kind)
                if (_kinds & *kind)
                    _render.InheritAttributes(&_look->attributes, QRTInheritance::End(*kind));
        }

    private:
        QRTGLRender& _render;
        const QRTLeafBlock::Look* const _look;
        const int _kinds;
    };

    // 0x11223344 becomes 0x44332211, with the opacity on top.
    static std::uint32_t GetBytes(std::uint32_t rgba) { return __builtin_bswap32(rgba); } // red lowest
    std::uint32_t FindColour(const QRTLeafPiece& piece, const ColourKey& key)
    {
        const QRTLeafBlock::Look lent{key.inheritance, key.lent};
        LeafLists& lists = _render->_picture->GetContext()->GetLeafLists();
        lists.NoteColour(piece.look.GetColor());
        // The lent colour has a say only if something is inherited at all.
        if (key.inheritance)
            lists.NoteColour(key.lent.GetColor());
        _render->SetPlayedStream(piece.stream); // lines on faces may be black
        // The lent look has to be open while the piece's own is set, and stays so until the colour
        // has been read; it ends only after the return value is copied.
        const Lent look(*_render, key.inheritance ? &lent : nullptr);
        SetLook(piece);
        return _render->_now->colour;
    }
    void SetMaterial(QRTGraphicMaterial* material)
    {
        // Neighbouring leaves with the same material set it just once.
        if (material != _render->_currentMaterial)
            _render->SetCurrentMaterial(material);
    }
    void SetLook(const QRTLeafPiece& piece)
    {
        _render->ShowWire(piece.stream, piece.isWire);
        _render->SetCurrentAttribute(static_cast<int>(piece.look.GetLookWord()),
                                     static_cast<int>(piece.look.GetColorWord()));
    }
    void Draw(const QRTLeafPiece& piece, const QRTLeafBlock::Look* lent, const Frame& frame)
    {
        QRTGLRender& render = *_render;
        // Asked for first: finding a colour may set attributes on this same render, and the lent
        // look and the piece's own have to be the last ones set before it draws.
        const std::uint32_t colour = GetShownColour(piece, lent, frame);
        const Lent look(render, lent, QRTInheritance::Lines);
        SetLook(piece);
        // Replaces the colour that the attributes gave, because this one already takes in what the
        // frame lends.
        const std::uint32_t former = std::exchange(render._now->colour, colour);
        render._now->isLentToLines = frame.LendsToBorders(GetOwner(lent));
        render._now->isHighlighted = frame.IsHighlighted(GetOwner(lent));
        // A border is drawn as a face, whatever its opcode. What is left at the end is cast to a
        // marker, so no other kind of piece may come here.
        void* const primitive = const_cast<void*>(piece.primitive);
        if (piece.isBorder)
            render.DrawSurfaceAtCut(*static_cast<QRT3DFaceGP*>(primitive));
        else if (piece.opcode == QRTDrawFace3D)
            render.Draw3DFace(*static_cast<QRT3DFaceGP*>(primitive));
        else if (piece.opcode == QRTDrawEdge3D)
            render.Draw3DEdge(*static_cast<QRT3DEdgeGP*>(primitive));
        else if (piece.opcode == QRTDrawLine3D)
            render.Draw3DLine(*static_cast<QRT3DLineGP*>(primitive));
        else
            render.Draw3DMarker(*static_cast<QRT3DMarkerGP*>(primitive));
        render._now->colour = former; // as the render's attributes say
        render._now->isLentToLines = render._now->isHighlighted = false;
    }
    std::uint32_t GetShownColour(const QRTLeafPiece& piece, const QRTLeafBlock::Look* lent, const Frame& frame)
    {
        // A fourth component that isn't negative is a real opacity. GetLeafFrame leaves one for a
        // highlight outside of glass, and it replaces the piece's own colour entirely.
        if (frame.colour[3] >= 0)
            return PackBytes(frame.colour);
        const std::uint32_t colour = GetColour(piece, lent), owner = GetOwner(lent);
        View::Four shown;
        for (int i = 0; i < 4; ++i)
            shown[i] = static_cast<float>(colour >> 8 * i & 0xFF);
        if (frame.LendsTo(owner)) {
            std::copy_n(frame.colour.begin(), 3, shown.begin());
            // A piece without a direct colour loses its own opacity along with its colour, unless
            // the bag lends one.
            if (!piece.look.HasDirectColor() && !(owner & LeafColours::HasOpacity))
                shown[3] = 255;
        }
        // Comes last, so that it wins over the opacity of the piece and of the bag.
        if (frame.LendsOpacity())
            shown[3] = frame.GetOpacity();
        return PackBytes(shown);
    }
    static std::uint32_t PackBytes(const View::Four& bytes)
    {
        std::uint32_t packed = 0;
        // Adding a half rounds to the nearest: 127.6 becomes 128. The values have to lie between 0
        // and 255, or they would spill into the next byte.
        for (int i = 0; i < 4; ++i)
            packed |= static_cast<std::uint32_t>(bytes[i] + 0.5f) << 8 * i;
        return packed;
    }

    const std::unique_ptr<QRTGLRender> _render;
    // The entries start out with isKnown false, so an empty place never matches a key.
    std::vector<KnownColour> _knownColours = std::vector<KnownColour>(KnownColours);
};

/// In the picture, and in those of its helpers that play streams as the picture does.
bool QRTGLRender::DrawsBlocks() const
{
    constexpr QRTRenderMode Modes[] = {Picture, MirroredScene, GroundShadow, NormalAlphaMap, SceneGlow, BackgroundGlow};
    return _drawing && std::ranges::find(Modes, GetRenderMode()) != std::end(Modes);
}

int QRTGLRender::DrawsLeaves(QRTVizElementType)
{
    // In other modes leaves are claimed only if they are silent, which means that there is nothing
    // to draw for them.
    if (!DrawsBlocks())
        return _drawing && _drawing->AreLeavesSilent();
    // The next one is made from the render as it is by then, and starts without remembered
    // colours. A gatherer that still waits keeps the old one alive.
    _now->pieceDrawer = nullptr;
    // With a gatherer waiting, the lists still have to be drawn and can't be finished yet.
    if (!_drawing->GetPainter().HasGatherer())
        _picture->GetContext()->GetLeafLists().Finish();
    return 1;
}

/// What leaves stand in here. None: something is forced on them that only an ordinary visit shows.
std::optional<Frame> QRTGLRender::GetLeafFrame() const
{
    const PerLook& forced = _inheritanceState;
    // A Frame can't express a forced width, line type or wire, so such leaves have to be visited.
    if (forced.lineWidth || forced.lineType || _now->isWire)
        return {};
    Frame frame{GetToEye()};
    const bool isAllSeenThrough = _viewMode & QRTViewMode::SeeThrough,
               isGlass = _drawing->GetStream() == QRTTransparent && !isAllSeenThrough;
    // The opacity is the top byte of a packed colour, so it is lent as a number from 0 to 255,
    // like the bytes of the colour below.
    if (forced.alpha && (isGlass || isAllSeenThrough))
        frame.LendOpacity(static_cast<float>(Pack(0, 0, 0, GetLentOpacity()) >> 24));
    if (!forced.highlight && !forced.color && !forced.asmColor)
        return frame;
    const std::optional<LentColor> lent = GetLentColor();
    if (!lent)
        return {};
    const Color& colour = lent->color;
    const std::uint32_t packed = Pack(colour.red, colour.green, colour.blue, colour.alpha);
    View::Four& bytes = frame.colour;
    for (int i = 0; i < 4; ++i)
        bytes[i] = static_cast<float>(packed >> 8 * i & 0xFF);
    // A highlight outside of glass keeps its opacity here: opaque red stays 255, 0, 0, 255 and
    // replaces everything. In the other cases the fourth component is overwritten with a mark that
    // says who takes the colour, and each piece works out its own opacity.
    if (forced.highlight && isGlass)
        bytes[3] = Frame::Highlight;
    else if (!forced.highlight) // that takes everything
        bytes[3] = !lent->isForAll                                 ? Frame::LentToMost
                   : _drawing->IsClosing() && !AreLinesLentColor() ? Frame::LentToFaces
                                                                   : Frame::Lent;
    return frame;
}

QRTGLRender::PieceDrawer& QRTGLRender::GetPieceDrawer()
{
    // Made when first needed and then kept, with its remembered colours, until DrawsLeaves drops
    // it.
    if (!_now->pieceDrawer)
        _now->pieceDrawer = std::make_shared<PieceDrawer>(*this);
    return *_now->pieceDrawer;
}

/// Where the order shows, a list on the card isn't worth it for a few leaves.
bool QRTGLRender::ListsLeaves() const
{
    constexpr std::size_t Many = 256;
    // A stream that doesn't keep its order is always listed, and so are leaves that follow others
    // already waiting in a list. Otherwise the lists must be able to cut and the drawing must have
    // enough leaves: 255 are drawn directly, 256 are listed.
    return !GetStreamState(_drawing->GetStream()).keepsOrder || _picture->GetContext()->GetPainter().HasGatherer() ||
           (_picture->GetContext()->GetLeafLists().CanCut() && _drawing->GetLeafCount() >= Many);
}

/// What was listed is drawn before anything else that has to come behind it.
void QRTGLRender::DrawListsLater()
{
    // One gatherer is enough: leaves that are listed after it was set are drawn by it as well.
    if (_picture->GetContext()->GetPainter().HasGatherer())
        return;
    Painter& painter = _drawing->GetPainter();
    const auto stream = static_cast<std::uint32_t>(_drawing->GetStream());
    LeafLists& lists = _picture->GetContext()->GetLeafLists();
    // The drawer is captured as a shared pointer, since the appearance may drop its own before
    // this runs; it must exist by now, so callers ask for it first. Stream and order are those of
    // this moment, as the drawing may have moved on by then.
    painter.SetGatherer([drawer = _now->pieceDrawer, &lists, stream, keepsOrder = painter.KeepsOrder()] {
        lists.Draw(stream, keepsOrder, *drawer);
    });
}

bool QRTGLRender::DrawBagAgain(const QRTWholeBag& bag)
{
    // True means that the bag is dealt with, false that its leaves have to be visited.
    if (_drawing->AreLeavesSilent())
        return true;
    // Only a bag that a plane goes through has walls to tell; any other is done.
    if (_drawing->IsClosing())
        return AskCuts(bag) != QRTSectionTree::Cut;
    // A removed bag is done without drawing anything. One that is cut has to be visited, as its
    // leaves differ.
    if (const QRTSectionTree::Answer rest = AskCuts(bag); rest != QRTSectionTree::Kept)
        return rest == QRTSectionTree::Removed;
    const std::optional<Frame> frame = GetLeafFrame();
    if (!frame || !ListsLeaves())
        return false;
    const auto stream = static_cast<std::uint32_t>(_drawing->GetStream());
    if (!_picture->GetContext()->GetLeafLists().AddAgain(bag, stream, *frame, GetPieceDrawer()))
        return false;
    DrawListsLater();
    return true;
}

void QRTGLRender::EndBag(const QRTWholeBag& bag, bool isComplete)
{
    // Only a bag that is kept whole is remembered for DrawBagAgain, which likewise asks the lists
    // for no other.
    if (!_drawing->IsClosing() && AskCuts(bag) == QRTSectionTree::Kept)
        _picture->GetContext()->GetLeafLists().EndBag(bag, isComplete);
}

std::size_t QRTGLRender::DrawLeaves(std::span<const QRTLeafRun> leaves)
{
    // Counted as drawn, or the caller would go on to visit them.
    if (_drawing->AreLeavesSilent())
        return leaves.size();
    if (!_drawing->IsClosing())
        return _drawing->GetCuts().GetNodes().empty() ? DrawSeenLeaves(leaves) : DrawRestOfCuts(leaves);
    _drawing->GetPainter().MakeRoom(); // others may be listed that have no lines there
    return CloseLeaves(leaves);
}

namespace {

/// Those of the leaves that the run has, too.
std::span<const std::uint32_t> FindCommon(const std::vector<std::uint32_t>& leaves, const QRTChosenLeaves& chosen,
                                          std::vector<std::uint32_t>& common)
{
    // Without numbers the run is a range, and a part of the sorted list is enough: first 10 and
    // count 5 pick 11 and 14 from 3, 11, 14, 15, as the end isn't included.
    if (!chosen.numbers)
        return {std::ranges::lower_bound(leaves, chosen.first),
                std::ranges::lower_bound(leaves, chosen.first + chosen.count)};
    // Both lists have to be sorted in ascending order. The result points into common, and is valid
    // only until that is filled again.
    common.clear();
    std::ranges::set_intersection(leaves, std::span(chosen.numbers, chosen.count), std::back_inserter(common));
    return common;
}

QRTLeafRun Choose(const QRTLeafRun& run, std::span<const std::uint32_t> leaves)
{
    // The new run only borrows the numbers, so they have to stay in place for as long as it is
    // used.
    return {run.block, run.number, run.version, false, {leaves.data(), 0, static_cast<std::uint32_t>(leaves.size())}};
}

} // namespace

/// They tell their walls.
std::size_t QRTGLRender::CloseLeaves(std::span<const QRTLeafRun> leaves)
{
    // Worked out when the first cut leaf turns up, since many calls may find none.
    std::optional<Frame> frame;
    std::vector<std::uint32_t> common;
    for (std::size_t taken = 0; taken < leaves.size(); ++taken) {
        const QRTLeafRun& run = leaves[taken];
        if (AskCuts(run) != QRTSectionTree::Cut)
            continue;
        const std::span<const std::uint32_t> cut = FindCommon(AskCutsOfLeaves(run).cut, run.chosen, common);
        if (cut.empty())
            continue;
        // The runs before this one are finished; the caller has to deal with this one and those
        // after it.
        if (!frame && !(frame = GetLeafFrame()))
            return taken;
        GetPieceDrawer().Draw(Choose(run, cut), static_cast<std::uint32_t>(_drawing->GetStream()), *this, *frame);
    }
    return leaves.size();
}

/// What is left of a sphere.
QRTSectionTree::Answer QRTGLRender::AskCuts(const QRTMathPointf& center, float radius)
{
    const QRTSectionTree& cuts = GetCutsHere();
    // The margin makes a sphere that all but touches a plane count as reaching it, so that
    // rounding doesn't decide.
    return cuts.Ask(QRTMathPoint(center), radius + _level.hairOfCuts);
}

/// Cut: which of its leaves are drawn may change while it stays the same.
QRTSectionTree::Answer QRTGLRender::AskCuts(const QRTWholeBag& bag)
{
    return AskCuts(bag.GetBounds().center, bag.GetBounds().outerRadius);
}

QRTSectionTree::Answer QRTGLRender::AskCuts(const QRTLeafRun& run)
{
    const auto& [center, radius] = _drawing->GetSections().GetBlocks().GetSphere(run);
    return AskCuts(center, radius);
}

const CutBlocks::Answers& QRTGLRender::AskCutsOfLeaves(const QRTLeafRun& run)
{
    const Affine toEye = GetToEye().GetMatrix();
    return _drawing->GetSections().GetBlocks().Ask(run, {_drawing->GetCuts().GetNodes(), toEye, GetCutsHere()});
}

/// A plane goes through it.
bool QRTGLRender::IsCut(const QRTLeafRun& run, std::uint32_t leaf)
{
    // The list of cut leaves is sorted, which this search and FindCommon both rely on.
    return std::ranges::binary_search(AskCutsOfLeaves(run).cut, leaf);
}

/// Without those that lie beyond the cuts, or only touch one from there. Faces and edges come from the same leaves, so that all streams
/// follow one list. Edges of leaves that are cut may lie in the plane.
std::size_t QRTGLRender::DrawRestOfCuts(std::span<const QRTLeafRun> leaves)
{
    const bool hasEdges = _drawing->HasEdgesAtCuts();
    LeafLists& lists = _picture->GetContext()->GetLeafLists();
    std::vector<std::uint32_t> common;
    std::size_t drawn = 0;
    // Draws the kept runs that have piled up since the last one that wasn't, in a single call.
    // False means that not all of them were taken, and then nothing after them may be drawn, since
    // the count runs from the front.
    const auto drawWholeOnes = [&](std::size_t end) {
        const std::size_t first = drawn;
        if (first < end)
            drawn += DrawSeenLeaves(leaves.subspan(first, end - first));
        // An empty list is told for whole runs too, so that cut leaves noted for them earlier
        // don't linger.
        for (std::size_t i = first; hasEdges && i < drawn; ++i)
            lists.TellCut(leaves[i], {});
        return drawn == end;
    };
    for (std::size_t i = 0; i < leaves.size(); ++i) {
        const QRTSectionTree::Answer answer = AskCuts(leaves[i]);
        // Only put off: with kept, kept, cut, kept, the first two are drawn together at the third,
        // and the last one after the loop.
        if (answer == QRTSectionTree::Kept)
            continue;
        if (!drawWholeOnes(i))
            return drawn;
        std::span<const std::uint32_t> cut;
        if (answer == QRTSectionTree::Cut) {
            const CutBlocks::Answers& answers = AskCutsOfLeaves(leaves[i]);
            const QRTLeafRun left = Choose(leaves[i], FindCommon(answers.left, leaves[i].chosen, common));
            // For a single run, 0 comes back only if there is no frame for the leaves; the run
            // then isn't counted, and the caller has to visit it.
            if (left.chosen.count > 0 && DrawSeenLeaves({&left, 1}) == 0)
                return drawn;
            cut = answers.cut;
        }
        if (hasEdges)
            lists.TellCut(leaves[i], cut);
        // A removed run counts as well, though nothing of it was drawn.
        drawn = i + 1;
    }
    drawWholeOnes(leaves.size());
    return drawn;
}

std::size_t QRTGLRender::DrawSeenLeaves(std::span<const QRTLeafRun> leaves)
{
    const std::optional<Frame> frame = GetLeafFrame();
    // None taken: all of them need an ordinary visit.
    if (!frame)
        return 0;
    const auto stream = static_cast<std::uint32_t>(_drawing->GetStream());
    PieceDrawer& drawer = GetPieceDrawer();
    std::size_t taken = 0;
    if (ListsLeaves()) {
        taken = _picture->GetContext()->GetLeafLists().Add(leaves, stream, *frame, drawer);
        if (taken > 0)
            DrawListsLater();
        // The first run that the lists refuse is drawn directly, so that each call gets on by at
        // least one. If they take 4 of 10, the fifth is drawn here and 5 is returned; the rest can
        // then be offered to the lists again.
        if (taken < leaves.size())
            drawer.Draw(leaves[taken++], stream, *this, *frame);
        return taken;
    }
    for (const QRTLeafRun& run : leaves)
        drawer.Draw(run, stream, *this, *frame);
    return leaves.size();
}

/// What depends on the view mode has blocks of its own. Highlighted parts write the colour that they bring along.
LeafLists::ColourMap QRTGLRender::GetColours() const
{
    LeafLists::ColourMap colours = {};
    // Without a colour map all entries stay 0.
    for (std::size_t i = 0; i < colours.size() && _colorMap; ++i) {
        if (i == QRTColorEntry::DirectHighlight)
            continue;
        float red, green, blue;
        _colorMap->GetColor(static_cast<int>(i), &red, &green, &blue);
        for (const float value : {red, green, blue})
            colours[i] = colours[i] << 16 | static_cast<std::uint64_t>(value * 65535);
    }
    return colours;
}

} // namespace QRTInternal
