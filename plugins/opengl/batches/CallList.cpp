/*
 * Whatever is added either lands in a call that already draws the same, is cut to pieces that
 * share one with others of its look, or starts a new one. Where the order shows, only the last
 * call may take more; otherwise a table finds the right one, wherever it lies. Sort then writes
 * keys and numbers of calls to a list of their own, by which they are drawn, so that the calls
 * themselves never move for it. Clear ends the round but leaves the memory for the next.
 */
#include "opengl/batches/CallList.h"

#include "opengl/gl/CardFacts.h"
#include "opengl/meshes/ShapeStore.h"
#include "opengl/shaders/ShaderTexts.h"

#include <algorithm>

namespace QRTInternal {

CallList::CallList(const Stage& stage) : _stage(stage)
{
    GLint texels = 0;
    glGetIntegerv(GL_MAX_TEXTURE_BUFFER_SIZE, &texels);
    _mostTexels = static_cast<std::size_t>(texels);
    constexpr std::uint32_t OnProcessor = 256, OnCard = 1536;
    _callCost = CardFacts::Ask().isSoftware ? OnProcessor : OnCard;
}

// ---- gathering

void CallList::Add(std::uint32_t shape, std::uint32_t look, const Instance& instance)
{
    std::size_t at = _count;
    constexpr std::uint32_t Opaque = 255;
    const Look& shown = _stage.GetLook(look);
    // Lines with a pattern, or wide ones that let something through, are cut however long they are
    // and even where the order does not show. The top byte of the colour is its opacity: width 2
    // with 0x80 there counts, with 0xFF it does not.
    const bool isOfLine = _stage.GetShape(shape).mode == GL_LINES && // see GetLineStart
                          (shown.pattern != Look::Solid || (shown.width > 1 && instance.colour >> 24 != Opaque));
    if (_keepsOrder || isOfLine) {
        // The limit is in corners: a shape of 300 is cut where a call costs 1536, but keeps its
        // own call where it costs 256.
        if ((isOfLine || _stage.GetShape(shape).count <= _callCost) && CanCut(_stage.GetShape(shape))) {
            Piece::Cut(_stage.GetShape(shape), instance, LeafColours::Other, GetCut(look, _stage.GetShape(shape)).cut);
            return;
        }
    }
    if (_keepsOrder) {
        // Joining an earlier call would draw this before what came in between: shapes A, B, A make
        // three calls.
        if (at > 0 && _calls[at - 1].shape == shape && _calls[at - 1].look == look &&
            _calls[at - 1].kind == Call::Instances)
            --at;
    } else {
        std::uint32_t& known = _byShape[std::uint64_t{shape} << 32 | look];
        // The number is noted before the call exists. It is right because AddCall takes just this
        // place.
        if (known == NumberTable::Absent)
            known = static_cast<std::uint32_t>(at);
        at = known;
    }
    (at == _count ? AddCall(shape, look) : _calls[at]).instances.push_back(instance);
}

void CallList::Add(std::uint32_t shape, std::uint32_t look, const Places& places, std::uint32_t colour)
{
    // It always gets a call of its own, and the table does not learn of it, so that no instance is
    // put there later.
    Call& call = AddCall(shape, look);
    call.kind = Call::Kept;
    call.places = places;
    call.colour = colour;
}

void CallList::Add(const Pieces& pieces, std::uint32_t look)
{
    Call& call = AddCall(Shape::None, look);
    call.kind = Call::Cut;
    call.pieces = pieces;
}

void CallList::Add(Interlude& interlude, std::uint32_t part)
{
    // The part stands where shapes have their number, so the kind must be asked before the stage
    // is.
    Call& call = AddCall(part, 0);
    call.kind = Call::Other;
    call.interlude = &interlude;
}

bool CallList::IsLast(const Interlude& interlude) const
{
    return _count > 0 && _calls[_count - 1].kind == Call::Other && _calls[_count - 1].interlude == &interlude;
}

std::uint32_t CallList::GetLast(std::uint32_t look, const Instance& instance) const
{
    if (_count == 0)
        return Shape::None;
    const Call& last = _calls[_count - 1];
    const bool isAlike = last.kind == Call::Instances && last.look == look && last.instances.size() == 1 &&
                         last.instances[0] == instance;
    return isAlike ? last.shape : Shape::None;
}

// The reference holds until the next call is added, as the list may move then. An entry used
// before still has its old pieces, colour and interlude: who needs these must set them.
Call& CallList::AddCall(std::uint32_t shape, std::uint32_t look)
{
    if (_count == _calls.size())
        _calls.emplace_back();
    Call& call = _calls[_count++];
    call.shape = shape;
    call.look = look;
    call.places = {};
    call.kind = Call::Instances;
    return call;
}

void CallList::Clear()
{
    // This must come before the count is reset, since GetAll shows only the calls in use.
    for (Call& call : GetAll()) {
        call.instances.clear();
        call.cut.clear();
    }
    _count = 0;
    _byShape.Clear();
}

// ---- pieces

bool CallList::CanCut(const Shape& shape) const
{
    // Without a page the numbers come from the stage, whose whole buffer must fit a texture: a
    // point takes two texels, a corner one. With a limit of 65536 that is 32768 points.
    const auto isReadable = [this](const CardPage* page, std::size_t stagedTexels) {
        return page ? page->numbers != 0 : stagedTexels <= _mostTexels;
    };
    return shape.firstCorner != Shape::None && !shape.hasTints &&
           isReadable(shape.pointPage, 2 * _stage.GetPoints().size()) &&
           isReadable(shape.cornerPage, _stage.GetCorners().size());
}

/// The call for pieces that look alike. Where the order shows it is the last one, or new.
Call& CallList::GetCut(std::uint32_t look, const Shape& like)
{
    const auto fits = [&](const Call& call) {
        return call.kind == Call::Cut && !call.pieces.list && call.look == look && call.pieces.mode == like.mode &&
               call.pieces.pointPage == like.pointPage && call.pieces.cornerPage == like.cornerPage;
    };
    if (_keepsOrder && _count > 0 && fits(_calls[_count - 1]))
        return _calls[_count - 1];
    std::uint32_t* known = nullptr;
    if (!_keepsOrder) {
        const std::uint64_t pages =
            reinterpret_cast<std::uintptr_t>(like.pointPage) * 31 + reinterpret_cast<std::uintptr_t>(like.cornerPage);
        // The key is a mix, so unlike pieces may meet at one entry. That is why a found call is
        // compared in full; if it does not fit, the newer one takes the entry, and the older is
        // still drawn but gets no more from here.
        known = &_byShape[~(pages << 20 ^ std::uint64_t{look} << 4 ^ like.mode)];
        if (*known != NumberTable::Absent && fits(_calls[*known]))
            return _calls[*known];
        *known = static_cast<std::uint32_t>(_count);
    }
    Call& call = AddCall(Shape::None, look);
    call.kind = Call::Cut;
    call.pieces = {};
    call.pieces.mode = like.mode;
    call.pieces.pointPage = like.pointPage;
    call.pieces.cornerPage = like.cornerPage;
    return call;
}

// ---- their order

/// Lines come last: the wires of surfaces may lie in the same places, and outlines on edges, which they cover. Where hidden
/// lines cross, the later one is seen, so that these stay as they came.
std::uint64_t CallList::GetOrder(const Call& call) const
{
    // Surfaces have neither bit, lines the highest, outlines both, so sorting upwards gives this
    // sequence.
    constexpr std::uint64_t Last = std::uint64_t{1} << 63, Cover = std::uint64_t{1} << 62;
    const auto getRank = [&](GLenum mode) {
        return mode == GL_TRIANGLES ? 0 : _stage.GetLook(call.look).kind & ProgramKind::Outline ? Last | Cover : Last;
    };
    switch (call.kind) {
    case Call::Other:
        return 0;
    case Call::Cut:
        return getRank(call.pieces.mode);
    default: {
        const Shape& shape = _stage.GetShape(call.shape);
        return getRank(shape.mode) | (shape.mode == GL_TRIANGLES ? shape.order : 0);
    }
    }
}

void CallList::Sort()
{
    _order.clear();
    // The number as second part settles equal keys: such calls stay as they were added.
    for (std::uint32_t i = 0; i < _count; ++i)
        _order.emplace_back(_keepsOrder ? 0 : GetOrder(_calls[i]), i);
    if (!_keepsOrder) {
        std::ranges::sort(_order);
        JoinSmallCalls();
    }
}

/// Shapes that few share.
void CallList::JoinSmallCalls()
{
    constexpr std::size_t Few = 32;
    // All instances count together: 10 of a shape with 100 corners are 1000, which is small for a
    // cost of 1536 but not for 256.
    const auto isSmall = [&](const Call& call) {
        return call.kind == Call::Instances && call.instances.size() * _stage.GetShape(call.shape).count <= _callCost &&
               CanCut(_stage.GetShape(call.shape));
    };
    const std::size_t count = _order.size();
    if (count <= Few)
        return;
    std::size_t kept = 0;
    // Calls that stay move to the front, new ones for pieces go behind the old end, and what lies
    // between is erased. Of 40 calls with 30 small ones that look alike, 10 stay and one is
    // appended: 11 are left.
    for (std::size_t i = 0; i < count; ++i) {
        const std::uint32_t number = _order[i].second;
        if (!isSmall(_calls[number])) {
            _order[kept++] = _order[i];
            continue;
        }
        const std::size_t before = _count;
        const Shape& shape = _stage.GetShape(_calls[number].shape);
        Call& cut = GetCut(_calls[number].look, shape); // other calls may lie elsewhere now
        for (const Instance& instance : _calls[number].instances)
            Piece::Cut(shape, instance, LeafColours::Other, cut.cut);
        _calls[number].instances.clear();
        // Only a new call needs an entry, with the key of the first that went into it. One that
        // took pieces before is listed already.
        if (_count > before)
            _order.emplace_back(_order[i].first, before);
    }
    _order.erase(_order.begin() + static_cast<std::ptrdiff_t>(kept),
                 _order.begin() + static_cast<std::ptrdiff_t>(count));
    std::ranges::sort(_order); // joined surfaces before the lines of others
}

} // namespace QRTInternal
