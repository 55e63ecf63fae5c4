/*
 * Gathers what is to be drawn and sends it to the card together. Frames, leaves, looks and shapes
 * get numbers by which Draw refers to them, and which end with the next Flush or Forget. Instances
 * of the same shape and look share a call where the order allows it, and small shapes are cut into
 * pieces that many shapes share. Flush puts the calls in order, uploads their data and draws them.
 * Setters that would change how gathered calls look flush first. _applied notes what is bound, to
 * spare repeated binding.
 */
#include "opengl/card/Painter.h"

#include "opengl/card/CardContext.h"
#include "opengl/card/CardFacts.h"
#include "opengl/card/ShaderTexts.h"
#include "opengl/card/Symbols.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <utility>

namespace QRTInternal {

namespace {

// The values are the attribute locations in the shaders and also the bit numbers in _usedArrays.
enum Attribute : GLuint { Place, Normal, Coordinates, Tint, InstanceNumbers, InstanceColour, AttributeCount };

const void* At(std::size_t offset)
{
    return reinterpret_cast<const void*>(offset);
}

} // namespace

// The three entry points found here may be null; StepBack and DrawShape then take other ways.
Painter::Painter()
    : _offsetWithin(
          CardContext::Find<PFNGLPOLYGONOFFSETCLAMPPROC>("GL_ARB_polygon_offset_clamp", "glPolygonOffsetClamp")),
      _drawElementsFrom(CardContext::Find<PFNGLDRAWELEMENTSINSTANCEDBASEVERTEXBASEINSTANCEPROC>(
          "GL_ARB_base_instance", "glDrawElementsInstancedBaseVertexBaseInstance")),
      _drawArraysFrom(CardContext::Find<PFNGLDRAWARRAYSINSTANCEDBASEINSTANCEPROC>("GL_ARB_base_instance",
                                                                                  "glDrawArraysInstancedBaseInstance"))
{
    glGenVertexArrays(1, &_arrays);
    glGenBuffers(1, &_viewBuffer);
    glGenTextures(TableCount, _tables);
    GLint texels = 0;
    glGetIntegerv(GL_MAX_TEXTURE_BUFFER_SIZE, &texels);
    _mostTexels = static_cast<std::size_t>(texels);
    constexpr std::uint32_t OnProcessor = 256, OnCard = 1536;
    // What a call of its own costs, counted in corners. A shape with 300 corners is worth its own
    // call in software, but on a card it is still a candidate for joining.
    _callCost = CardFacts::Ask().isSoftware ? OnProcessor : OnCard;
    glEnable(GL_PROGRAM_POINT_SIZE);
    glDisable(GL_DITHER); // colours arrive as they are
}

Painter::~Painter()
{
    glDeleteVertexArrays(1, &_arrays);
    glDeleteBuffers(1, &_viewBuffer);
    glDeleteTextures(TableCount, _tables);
    glDeleteTextures(1, &_cutTable);
    glDeleteBuffers(1, &_cutBuffer);
    glDeleteTextures(static_cast<GLsizei>(_oldTextures.size()), _oldTextures.data());
}

void Painter::SetView(const View& view)
{
    // This compares bytes, so 0 and -0 differ, which costs no more than a needless flush.
    if (std::memcmp(&view, &_view, sizeof view) == 0)
        return;
    // The calls gathered so far belong to the old view and must be drawn before it is replaced.
    Flush();
    _view = view;
    _viewChanged = true;
}

void Painter::SetCuts(std::span<const CutNode> nodes)
{
    if (std::ranges::equal(nodes, _cuts))
        return;
    Flush();
    _cuts.assign(nodes.begin(), nodes.end());
    if (nodes.empty())
        return;
    if (!_cutTable) {
        glGenTextures(1, &_cutTable);
        glGenBuffers(1, &_cutBuffer);
    }
    glBindBuffer(GL_TEXTURE_BUFFER, _cutBuffer);
    glBufferData(GL_TEXTURE_BUFFER, static_cast<GLsizeiptr>(nodes.size_bytes()), nodes.data(), GL_STREAM_DRAW);
    glActiveTexture(GL_TEXTURE0 + CutTextureUnit); // nothing else is bound there
    Show(_cutTable, GL_RGBA32F, _cutBuffer);
    // Other code binds pictures without choosing the unit first, so the active unit goes back to
    // this one.
    glActiveTexture(GL_TEXTURE0 + PictureUnit);
}

// With a kind other than 0, lit surfaces are drawn by that kind without their pictures, and lines,
// unlit surfaces and interludes are left out.
void Painter::ShowInstead(std::uint32_t kind)
{
    if (kind == _shownInstead)
        return;
    Flush();
    _shownInstead = kind;
}

// Until EndCap, a flush goes through _capPainter and draws closed lit surfaces instead of the
// scene itself.
void Painter::BeginCap()
{
    Flush();
    const View::Four &size = _view.target, &corner = _view.corner;
    // The far corner of the target in pixels: corner 100 and size 800 give 900.
    _capPainter.Begin(static_cast<int>(corner[0] + size[0]), static_cast<int>(corner[1] + size[1]));
    _isCapping = true;
}

void Painter::EndCap()
{
    // This has to run while _isCapping is still set, or the last gathered calls would be drawn as
    // ordinary ones.
    Flush();
    _isCapping = false;
    // Flush uploads the view just when there are calls, so Close could otherwise meet an old one.
    UploadView();
    _capPainter.Close(GetViewKind());
    glActiveTexture(GL_TEXTURE0 + PictureUnit);
}

void Painter::KeepOrder(bool keep)
{
    if (keep == _keepsOrder)
        return;
    Flush();
    _keepsOrder = keep;
}

void Painter::SetPolygonOffset(float factor, float units)
{
    if (factor == _offsetFactor && units == _offsetUnits)
        return;
    Flush();
    _offsetFactor = factor;
    _offsetUnits = units;
}

void Painter::SetFilling(GLenum filling)
{
    if (filling == _filling)
        return;
    Flush();
    _filling = filling;
}

// Belongs before the numbers for the next shape are asked for: the flush in here ends all numbers
// given out earlier.
void Painter::MakeRoom()
{
    // The exchange empties _gatherer before it runs, so that it isn't started a second time if it
    // comes back here by drawing.
    if (_keepsOrder) // what was gathered comes before what is drawn now
        if (const std::function<void()> gatherer = std::exchange(_gatherer, nullptr))
            gatherer();
    constexpr std::size_t MostStaged = 1 << 24, MostTexels = sizeof(Frame) / sizeof(View::Four);
    // A point fills two texels and a corner one, so 9 million points count as 18 million and pass
    // the limit of 16777216.
    const std::size_t staged = std::max(_stagedPoints.size() * 2, _stagedCorners.size());
    // Leaves and frames are both counted with the size of a frame, plus one row for the next that
    // is added.
    if ((std::max(_leaves.size(), _frames.size()) + 1) * MostTexels >= _mostTexels || staged > MostStaged)
        Flush();
}

std::uint32_t Painter::AddFrame(const Affine& toEye)
{
    _frames.push_back({toEye});
    return static_cast<std::uint32_t>(_frames.size() - 1);
}

std::uint32_t Painter::AddLeaf(const Affine& place)
{
    _leaves.push_back(place);
    return static_cast<std::uint32_t>(_leaves.size() - 1);
}

std::uint32_t Painter::AddLook(const Look& look)
{
    // The search runs from the end, where a look that was just used is found at once. With five
    // looks and a match in the last, rend - known is 5, which gives number 4.
    const auto known = std::find(_looks.rbegin(), _looks.rend(), look);
    if (known != _looks.rend())
        return static_cast<std::uint32_t>(_looks.rend() - known - 1);
    _looks.push_back(look);
    return static_cast<std::uint32_t>(_looks.size() - 1);
}

std::uint32_t Painter::FindShape(const void* key) const
{
    return _shapesByKey.Find(reinterpret_cast<std::uintptr_t>(key));
}

// Without a key the shape can't be found again. A key that is already known leads to the new shape
// from here on. Keys are forgotten when the round ends.
std::uint32_t Painter::AddShape(const void* key, const Shape& shape)
{
    _shapes.push_back(shape);
    const auto number = static_cast<std::uint32_t>(_shapes.size() - 1);
    if (key)
        _shapesByKey[reinterpret_cast<std::uintptr_t>(key)] = number;
    return number;
}

// Calls of earlier flushes are used again, so that their lists keep their memory; Send,
// JoinSmallCalls and Forget leave these lists empty. Fields not set here still hold old values,
// which the caller must replace if its kind reads them. The reference ends with the next AddCall,
// which may move all calls.
Painter::Call& Painter::AddCall(std::uint32_t shape, std::uint32_t look)
{
    if (_callCount == _calls.size())
        _calls.emplace_back();
    Call& call = _calls[_callCount++];
    call.shape = shape;
    call.look = look;
    call.places = {};
    call.kind = Call::Instances;
    return call;
}

// ---- what goes along with the next flush

std::span<ShapePoint> Painter::StagePoints(std::size_t count, Shape& shape)
{
    // No page means that the data lies in the buffers of the next flush. The span returned ends
    // when more is staged.
    shape.pointPage = nullptr;
    shape.firstPoint = static_cast<std::uint32_t>(_stagedPoints.size());
    _stagedPoints.resize(_stagedPoints.size() + count);
    return std::span(_stagedPoints).last(count);
}

std::span<std::uint32_t> Painter::StageCorners(std::size_t count, Shape& shape)
{
    // The normal goes right before the corners, where the shader for pieces can find it. With 10
    // numbers staged, its three floats take places 10 to 12 and firstCorner becomes 13. hasNormal
    // must therefore be set before the corners are staged.
    if (shape.hasNormal)
        for (const float value : shape.normal)
            _stagedCorners.push_back(std::bit_cast<std::uint32_t>(value));
    shape.cornerPage = nullptr;
    shape.firstCorner = static_cast<std::uint32_t>(_stagedCorners.size());
    shape.count = static_cast<std::uint32_t>(count);
    _stagedCorners.resize(_stagedCorners.size() + count);
    return std::span(_stagedCorners).last(count);
}

void Painter::StagePoints(const float* places, std::size_t count, int dimension, Shape& shape)
{
    for (ShapePoint& point : StagePoints(count, shape)) {
        std::copy_n(places, dimension, point.place);
        places += dimension;
    }
}

void Painter::StageCorners(std::span<const std::uint32_t> corners, Shape& shape)
{
    std::ranges::copy(corners, StageCorners(corners.size(), shape).begin());
}

/// Beside the points, so that both have the same numbers.
std::span<View::Four> Painter::StageTints(std::size_t count, Shape& shape)
{
    shape.hasTints = true;
    // Needs the points staged just before. If 100 points without tints came first and this shape
    // has 20, the table grows to 120 and the last 20 are returned; the ones before are filler.
    _stagedTints.resize(shape.firstPoint + count);
    return std::span(_stagedTints).last(count);
}

// ---- pieces

bool Painter::CanCut(const Shape& shape) const
{
    // Pieces fetch points and corners through buffer textures, so a page needs its texture and
    // staged data must fit into one. Shapes without corner numbers or with tints have to be drawn
    // as instances.
    const auto isReadable = [this](const CardPage* page, std::size_t stagedTexels) {
        return page ? page->numbers != 0 : stagedTexels <= _mostTexels;
    };
    return shape.firstCorner != Shape::None && !shape.hasTints &&
           isReadable(shape.pointPage, 2 * _stagedPoints.size()) && isReadable(shape.cornerPage, _stagedCorners.size());
}

void Painter::Cut(const Shape& shape, const Instance& instance, std::uint32_t colour, std::vector<Piece>& pieces)
{
    // A shape of MostCorners + 6 corners becomes a full piece and one of 6. The count shares its
    // number with the colour, which lies above ColourShift. The last field leads to the shared
    // normal or else to the start of the line.
    for (std::uint32_t i = 0; i < shape.count; i += Piece::MostCorners)
        pieces.push_back({instance, shape.firstPoint, shape.firstCorner + i,
                          std::min(shape.count - i, Piece::MostCorners) | colour << Piece::ColourShift,
                          shape.hasNormal ? shape.firstCorner : Piece::GetLineStart(shape)});
}

// The pieces of one call are all drawn with the same number of corners, so short ones waste the
// rest. This finds the size with the least cost, splits longer pieces to fit it, and returns it.
// Pieces before `first` belong to other calls and stay as they are.
std::uint32_t Painter::Balance(std::vector<Piece>& pieces, std::size_t first)
{
    constexpr std::uint32_t CountMask = (1 << Piece::ColourShift) - 1;
    std::uint32_t counts[Piece::MostCorners + 1] = {}, longest = 0;
    for (std::size_t i = first; i < pieces.size(); ++i)
        ++counts[pieces[i].count & CountMask];
    for (std::uint32_t count = 0; count <= Piece::MostCorners; ++count)
        if (counts[count] > 0)
            longest = count;

    constexpr std::uint64_t PieceCost = 12; // in corners
    std::uint32_t best = longest;
    std::uint64_t least = ~std::uint64_t{0}, bestCount = 0;
    // Ten pieces of 12 corners and one of 48 cost 11 * 60 = 660 at size 48, 12 * 36 = 432 at size
    // 24 and 14 * 24 = 336 at size 12, so they become 14 pieces of 12. Sizes above the longest
    // piece could just add waste and are passed over.
    for (const std::uint32_t size : {longest, 48u, 24u, 12u}) { // whole triangles, and whole lines
        std::uint64_t pieceCount = 0;
        for (std::uint32_t count = 1; count <= longest; ++count)
            pieceCount += std::uint64_t{counts[count]} * ((count + size - 1) / size);
        const std::uint64_t cost = pieceCount * (size + PieceCost);
        if (size <= longest && cost < least) {
            least = cost;
            best = size;
            bestCount = pieceCount;
        }
    }
    if (best == longest)
        return best;
    std::size_t from = pieces.size(), to = first + bestCount; // from the end, so that none is overwritten
    pieces.resize(to);
    while (from > first) {
        // A copy, because one of the parts may be written into the very place it was read from.
        const Piece piece = pieces[--from];
        const std::uint32_t count = piece.count & CountMask;
        // With 30 corners and size 12, start begins at 29 / 12 * 12 + 12 = 36, and the parts are
        // written from 24, 12 and 0 with 6, 12 and 12 corners.
        for (std::uint32_t start = (count - 1) / best * best + best; start > 0;) {
            start -= best;
            Piece& part = pieces[--to] = piece;
            // The field for the normal or line start is copied unchanged, so a pattern runs on
            // across the parts.
            part.corner += start;
            part.count = std::min(count - start, best) | (piece.count & ~CountMask);
        }
    }
    return best;
}

/// The call for pieces that look alike. Where the order shows it is the last one, or new.
Painter::Call& Painter::GetCut(std::uint32_t look, const Shape& like)
{
    // Calls whose list is set hold pieces that are on the card already, and nothing can be added
    // to them.
    const auto fits = [&](const Call& call) {
        return call.kind == Call::Cut && !call.pieces.list && call.look == look && call.pieces.mode == like.mode &&
               call.pieces.pointPage == like.pointPage && call.pieces.cornerPage == like.cornerPage;
    };
    if (_keepsOrder && _callCount > 0 && fits(_calls[_callCount - 1]))
        return _calls[_callCount - 1];
    std::uint32_t* known = nullptr;
    if (!_keepsOrder) {
        // The key is a mix of pages, look and mode, so different calls may meet in it. That is why
        // fits() checks the call found; if it differs, the new call takes over the entry.
        const std::uint64_t pages =
            reinterpret_cast<std::uintptr_t>(like.pointPage) * 31 + reinterpret_cast<std::uintptr_t>(like.cornerPage);
        known = &_callsByShape[~(pages << 20 ^ std::uint64_t{look} << 4 ^ like.mode)];
        if (*known != NumberTable::None && fits(_calls[*known]))
            return _calls[*known];
        *known = static_cast<std::uint32_t>(_callCount);
    }
    // This call gets the number _callCount that was just noted in the table. It has no shape of
    // its own, as its pieces may come from many shapes on the same pages.
    Call& call = AddCall(Shape::None, look);
    call.kind = Call::Cut;
    call.pieces = {};
    call.pieces.mode = like.mode;
    call.pieces.pointPage = like.pointPage;
    call.pieces.cornerPage = like.cornerPage;
    return call;
}

/// Shapes that few share.
void Painter::JoinSmallCalls()
{
    // With 32 calls or fewer there is too little to gain.
    constexpr std::size_t Few = 32;
    const auto isSmall = [&](const Call& call) {
        // On a card, 4 instances of 36 corners make 144, below 1536, and are joined; 50 instances
        // make 1800 and keep their call.
        return call.kind == Call::Instances && call.instances.size() * _shapes[call.shape].count <= _callCost &&
               CanCut(_shapes[call.shape]);
    };
    const std::size_t count = _order.size();
    if (count <= Few)
        return;
    std::size_t kept = 0;
    for (std::size_t i = 0; i < count; ++i) {
        const std::uint32_t number = _order[i].second;
        // Calls that stay move to the front of _order, while new cut calls are appended behind the
        // first `count` entries.
        if (!isSmall(_calls[number])) {
            _order[kept++] = _order[i];
            continue;
        }
        // Tells whether GetCut made a new call, which needs an entry in _order; one that was found
        // has its entry already.
        const std::size_t before = _callCount;
        const Shape& shape = _shapes[_calls[number].shape];
        Call& cut = GetCut(_calls[number].look, shape); // other calls may lie elsewhere now
        for (const Instance& instance : _calls[number].instances)
            Cut(shape, instance, Piece::OwnColour, cut.cut);
        // The emptied call remains in _calls but no longer in _order, so Send uploads nothing for
        // it and it isn't drawn.
        _calls[number].instances.clear();
        if (_callCount > before)
            _order.emplace_back(_order[i].first, before);
    }
    // If 30 of 40 calls were joined into 2 new ones, entries 10 to 39 go and 12 are left.
    _order.erase(_order.begin() + static_cast<std::ptrdiff_t>(kept),
                 _order.begin() + static_cast<std::ptrdiff_t>(count));
}

// ---- drawing

void Painter::Draw(std::uint32_t shape, std::uint32_t look, const Instance& instance)
{
    std::size_t at = _callCount;
    const bool hasPattern = _shapes[shape].mode == GL_LINES && _looks[look].pattern != Look::Solid; // see GetLineStart
    if (_keepsOrder || hasPattern) {
        // Lines with a pattern are cut whatever their size, since pieces carry the start of their
        // line. Others are cut when the order is kept and they are small, so that neighbours with
        // different shapes can still share a call.
        if ((hasPattern || _shapes[shape].count <= _callCost) && CanCut(_shapes[shape])) {
            Cut(_shapes[shape], instance, Piece::OwnColour, GetCut(look, _shapes[shape]).cut);
            return;
        }
    }
    if (_keepsOrder) {
        // Where the order counts, just the last call may take more: A, A, B, A makes three calls.
        if (at > 0 && _calls[at - 1].shape == shape && _calls[at - 1].look == look &&
            _calls[at - 1].kind == Call::Instances)
            --at;
    } else {
        // Without order, any call of this round with the same shape and look will do: A, A, B, A
        // makes two.
        std::uint32_t& known = _callsByShape[std::uint64_t{shape} << 32 | look];
        if (known == NumberTable::None)
            known = static_cast<std::uint32_t>(at);
        at = known;
    }
    (at == _callCount ? AddCall(shape, look) : _calls[at]).instances.push_back(instance);
}

// Draws instances that already lie on the card, all in one colour. The buffers and textures in
// `places` are used at the next flush and must exist until then.
void Painter::Draw(std::uint32_t shape, std::uint32_t look, const Places& places, std::uint32_t colour)
{
    Call& call = AddCall(shape, look);
    call.kind = Call::Kept;
    call.places = places;
    call.colour = colour;
}

void Painter::Draw(const Pieces& pieces, std::uint32_t look)
{
    Call& call = AddCall(Shape::None, look);
    call.kind = Call::Cut;
    // The list must be set, since a call without one is taken by Send for pieces that were
    // gathered here.
    call.pieces = pieces;
}

void Painter::Draw(Interlude& interlude, std::uint32_t part)
{
    // For interludes the shape field holds the number of the part, not of a shape. The interlude
    // is kept as a pointer and must outlive the next flush.
    Call& call = AddCall(part, 0);
    call.kind = Call::Other;
    call.interlude = &interlude;
}

bool Painter::IsLast(const Interlude& interlude) const
{
    return _callCount > 0 && _calls[_callCount - 1].kind == Call::Other &&
           _calls[_callCount - 1].interlude == &interlude;
}

/// Lines come last: the wires of surfaces may lie in the same places.
std::uint64_t Painter::GetOrder(const Call& call) const
{
    // The top bit puts lines and points behind all triangles, whatever the order of their shapes.
    constexpr std::uint64_t Last = std::uint64_t{1} << 63;
    const auto getRank = [](GLenum mode) { return mode == GL_TRIANGLES ? 0 : Last; };
    switch (call.kind) {
    case Call::Other:
        return 0;
    case Call::Cut:
        return getRank(call.pieces.mode);
    default:
        return getRank(_shapes[call.shape].mode) | _shapes[call.shape].order;
    }
}

void Painter::Flush()
{
    // Runs before the calls are counted, because it may add some.
    if (const std::function<void()> gatherer = std::exchange(_gatherer, nullptr))
        gatherer();
    if (_callCount > 0) {
        _order.clear();
        for (std::uint32_t i = 0; i < _callCount; ++i)
            _order.emplace_back(_keepsOrder ? 0 : GetOrder(_calls[i]), i);
        // Sorting pairs of order and number leaves calls of equal order as they came. Joining
        // moves instances into pieces and so has to be done before Send uploads both. With the
        // order kept, all keys are 0 and the list stays as it was filled.
        if (!_keepsOrder) {
            std::ranges::sort(_order);
            JoinSmallCalls();
        }
        UploadView();
        Send({_calls.data(), _callCount});
        glBindVertexArray(_arrays);
        // Send binds textures without noting them, so this is forgotten after it and not before.
        _applied = {};
        if (_isCapping) {
            _capPainter.Add([this](std::uint32_t kind) {
                // The cap painter does its own work between the passes, so what was noted may no
                // longer be bound.
                _applied = {};
                DrawCalls(kind);
            });
        } else if (_keepsOrder) {
            // Inner sides go first, so that the outer ones blend over them. Lines and unlit
            // surfaces wait for the second pass.
            DrawCalls(ProgramKind::Backs);
            DrawCalls(ProgramKind::Fronts);
        } else {
            DrawCalls(0);
        }
        glBindVertexArray(0);
        glActiveTexture(GL_TEXTURE0 + PictureUnit);
        // A sampler left here would overrule the settings of textures that are bound to this unit
        // later.
        glBindSampler(PictureUnit, 0);
        _callCount = 0;
        if (_buffers.AreMany())
            _buffers.Done();
    }
    // Gathered calls could still use these, so they are deleted after drawing.
    if (!_oldTextures.empty()) {
        glDeleteTextures(static_cast<GLsizei>(_oldTextures.size()), _oldTextures.data());
        _oldTextures.clear();
    }
    // This happens even if there was nothing to draw: after any Flush, numbers must be asked for
    // again.
    EndRound();
}

void Painter::Forget()
{
    // Send would empty these lists, but it isn't run here, and AddCall expects them empty.
    for (Call& call : std::span(_calls.data(), _callCount)) {
        call.instances.clear();
        call.cut.clear();
    }
    _callCount = 0;
    _gatherer = nullptr;
    _isInterrupted = nullptr;
    EndRound();
}

// Ends all numbers given out since the last round, together with the tables that find them. The
// lists keep their memory for the next one.
void Painter::EndRound()
{
    _leaves.clear();
    _frames.clear();
    _looks.clear();
    _shapes.clear();
    _stagedPoints.clear();
    _stagedCorners.clear();
    _stagedTints.clear();
    _shapesByKey.Clear();
    _callsByShape.Clear();
    ++_round;
}

// The texture stays bound to whichever unit is active, past the notes in _applied.
void Painter::Show(GLuint texture, GLenum format, GLuint buffer)
{
    glBindTexture(GL_TEXTURE_BUFFER, texture);
    glTexBuffer(GL_TEXTURE_BUFFER, format, buffer);
}

void Painter::ShowTable(GLuint& texture, GLuint& buffer, const void* rows, std::size_t size)
{
    if (!buffer) {
        glGenBuffers(1, &buffer);
        glGenTextures(1, &texture);
    }
    glBindBuffer(GL_TEXTURE_BUFFER, buffer);
    glBufferData(GL_TEXTURE_BUFFER, static_cast<GLsizeiptr>(size), rows, GL_DYNAMIC_DRAW);
    Show(texture, GL_RGBA32F, buffer);
}

/// All that the calls read and that isn't there yet.
void Painter::Send(std::span<Call> calls)
{
    _store.Send();
    _instances.clear();
    _pieces.clear();
    bool areStagedCut = false;
    for (Call& call : calls) {
        // All instances go into one buffer: calls with 3 and 5 instances get first 0 and 3.
        if (call.kind == Call::Instances) {
            call.places = {.first = static_cast<std::uint32_t>(_instances.size()),
                           .count = static_cast<std::uint32_t>(call.instances.size()),
                           .leaves = _tables[Leaves],
                           .frames = _tables[Frames]};
            _instances.insert(_instances.end(), call.instances.begin(), call.instances.end());
            call.instances.clear();
        } else if (call.kind == Call::Cut && !call.pieces.list) {
            Pieces& pieces = call.pieces;
            const std::size_t first = _pieces.size();
            _pieces.insert(_pieces.end(), call.cut.begin(), call.cut.end());
            call.cut.clear();
            // Balance may add pieces, so the count is taken after it. For an empty call it returns
            // 0.
            pieces.cornerCount = Balance(_pieces, first);
            pieces.first = static_cast<std::uint32_t>(first);
            pieces.count = static_cast<std::uint32_t>(_pieces.size() - first);
            // The tables are filled further down; their names are known already and don't change.
            pieces.list = _tables[PieceList];
            pieces.leaves = _tables[Leaves];
            pieces.frames = _tables[Frames];
            // Staged points and corners are shown as textures just when some piece reads them from
            // there.
            areStagedCut |= !pieces.pointPage || !pieces.cornerPage;
        }
    }

    const auto fill = [this](const auto& rows) {
        return rows.empty() ? 0 : _buffers.Fill(rows.data(), rows.size() * sizeof rows[0]);
    };
    _pointBuffer = fill(_stagedPoints);
    _cornerBuffer = fill(_stagedCorners);
    _tintBuffer = fill(_stagedTints);
    // Kept calls and ready pieces bring their own tables, but they may use staged shapes, so the
    // buffers above are filled in any case.
    if (_instances.empty() && _pieces.empty())
        return;
    SendTable<Affine>(_tables[Leaves], _leaves);
    SendTable<Frame>(_tables[Frames], _frames);
    // The buffer is known once all instances have been collected, so the calls get it in a second
    // pass.
    if (const GLuint instances = fill(_instances))
        for (Call& call : calls)
            if (call.kind == Call::Instances)
                call.places.instances = instances;
    if (!_pieces.empty())
        Show(_tables[PieceList], GL_RGBA32UI, fill(_pieces));
    if (areStagedCut) {
        Show(_tables[Points], GL_RGBA32F, _pointBuffer);
        Show(_tables[Corners], GL_R32UI, _cornerBuffer);
    }
}

void Painter::Rest()
{
    Flush();
    _buffers.Done();
}

void Painter::UploadView()
{
    // This binds the general target too, which glBufferData fills next.
    glBindBufferBase(GL_UNIFORM_BUFFER, 0, _viewBuffer);
    if (_viewChanged)
        glBufferData(GL_UNIFORM_BUFFER, sizeof _view, &_view, GL_STREAM_DRAW);
    _viewChanged = false;
}

const Painter::KnownProgram& Painter::GetProgram(std::uint32_t kind)
{
    const auto [found, isNew] = _programs.try_emplace(kind);
    KnownProgram& known = found->second;
    // A program that came out without a name stays here as well, so it isn't built again at every
    // call; DrawCall passes over it.
    if (!isNew)
        return known;
    _applied.program = nullptr; // the new one comes into use here
    known.program = Program(GetVertexShader(kind), GetGeometryShader(kind), GetFragmentShader(kind));
    const Program& program = known.program;
    known.ambient = program.GetPlace("ambient");
    known.diffuse = program.GetPlace("diffuse");
    known.specular = program.GetPlace("specular");
    known.opacity = program.GetPlace("opacity");
    known.pictureRule = program.GetPlace("pictureRule");
    known.pictureFrame = program.GetPlace("pictureFrame");
    known.reflects = program.GetPlace("reflects");
    known.pen = program.GetPlace("pen");
    known.symbol = program.GetPlace("symbol");
    known.leafColour = program.GetPlace("leafColour");
    known.cut = program.GetPlace("cut");
    known.level = program.GetPlace("level");
    const GLuint name = program.GetName();
    // glUniform1i writes to the program in use. The units never change, so they are set once here.
    glUseProgram(name);
    glUniformBlockBinding(name, glGetUniformBlockIndex(name, "View"), 0);
    glUniform1i(program.GetPlace("picture"), PictureUnit);
    glUniform1i(program.GetPlace("leaves"), LeafUnit);
    glUniform1i(program.GetPlace("frames"), FrameUnit);
    glUniform1i(program.GetPlace("leafColours"), ColourUnit);
    glUniform1i(program.GetPlace("pieces"), PieceUnit);
    glUniform1i(program.GetPlace("points"), PointUnit);
    glUniform1i(program.GetPlace("corners"), CornerUnit);
    glUniform1i(program.GetPlace("cuts"), CutTextureUnit);
    glUniform1i(program.GetPlace("materials"), MaterialUnit);
    glUniform1i(program.GetPlace("levels"), LevelUnit);
    return known;
}

void Painter::Apply(const Look& look, std::uint32_t kind, const KnownProgram& program) const
{
    glUseProgram(program.program.GetName());
    glUniform1f(program.opacity, look.opacity);
    // Leaves with materials of their own read them from a table instead.
    if (kind & ProgramKind::Lit && !(kind & ProgramKind::LeafMaterials)) {
        glUniform4fv(program.ambient, 1, look.ambient.data());
        glUniform4fv(program.diffuse, 1, look.diffuse.data());
        glUniform4fv(program.specular, 1, look.specular.data());
    }
    if (kind & ProgramKind::Textured) {
        glActiveTexture(GL_TEXTURE0 + PictureUnit);
        glBindTexture(GL_TEXTURE_2D, look.picture);
        glBindSampler(PictureUnit, look.sampler);
        glUniform1i(program.pictureRule, static_cast<GLint>(look.rule));
    }
    if (kind & ProgramKind::MadeCoordinates) {
        glUniform1i(program.reflects, look.reflects);
        glUniformMatrix4fv(program.pictureFrame, 1, GL_FALSE, look.pictureFrame);
    }
    if (kind & ProgramKind::Pen)
        glUniform4f(program.pen, look.width, look.pattern, look.patternRatio, 0);
    if (kind & ProgramKind::Symbols) {
        const std::span symbol = GetSymbol(look.symbol);
        glUniform1iv(program.symbol, static_cast<GLsizei>(symbol.size()), symbol.data());
    }
}

// _usedArrays mirrors what is enabled in _arrays, so _arrays must be bound here. The vertex array
// keeps this state between flushes, which is why it isn't reset with _applied.
void Painter::UseArray(GLuint attribute, bool on)
{
    const std::uint32_t bit = 1u << attribute;
    if (on == ((_usedArrays & bit) != 0))
        return;
    (on ? glEnableVertexAttribArray : glDisableVertexAttribArray)(attribute);
    _usedArrays ^= bit;
}

void Painter::Bind(TextureUnit unit, GLuint texture)
{
    if (texture == _applied.textures[unit])
        return;
    _applied.textures[unit] = texture;
    glActiveTexture(GL_TEXTURE0 + unit);
    glBindTexture(GL_TEXTURE_BUFFER, texture);
}

/// Tells the card where the points of a shape lie.
void Painter::Point(const Shape& shape)
{
    const GLuint points = shape.pointPage ? shape.pointPage->buffer : _pointBuffer;
    // The pointers start at the beginning of the buffer and the first point is given with the draw
    // call, so shapes on the same page need no new pointers.
    if (points != _applied.points) {
        _applied.points = points;
        glBindBuffer(GL_ARRAY_BUFFER, points);
        const auto point = [](Attribute attribute, GLint components, std::size_t offset) {
            glVertexAttribPointer(attribute, components, GL_FLOAT, GL_FALSE, sizeof(ShapePoint), At(offset));
        };
        point(Place, 3, offsetof(ShapePoint, place));
        point(Normal, 3, offsetof(ShapePoint, normal));
        point(Coordinates, 2, offsetof(ShapePoint, coordinates));
    }
    UseArray(Place, true);
    UseArray(Coordinates, true);
    UseArray(Normal, !shape.hasNormal);
    // With its array off, an attribute has this one value for all points.
    if (shape.hasNormal)
        glVertexAttrib3fv(Normal, shape.normal);
    UseArray(Tint, shape.hasTints);
    if (shape.hasTints) {
        // Tints are numbered like the points, so firstPoint fits both buffers.
        glBindBuffer(GL_ARRAY_BUFFER, _tintBuffer);
        glVertexAttribPointer(Tint, 4, GL_FLOAT, GL_FALSE, 0, nullptr);
    }
    const GLuint corners = shape.cornerPage ? shape.cornerPage->buffer : _cornerBuffer;
    if (shape.firstCorner != Shape::None && corners != _applied.corners) {
        _applied.corners = corners;
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, corners);
    }
}

/// … and where the shape is drawn.
void Painter::Point(const Call& call)
{
    const Places& places = call.places;
    // If the card takes the first instance with the draw call, the pointers can stay at 0 for all
    // calls in the same buffer. Otherwise the start moves into them: first 3 skips three
    // instances.
    const std::uint32_t first = _drawElementsFrom && _drawArraysFrom ? 0 : places.first;
    const std::size_t size = call.kind == Call::Kept ? sizeof(LeafPlace) : sizeof(Instance);
    const auto point = [&](Attribute attribute, GLint components, std::size_t offset) {
        glVertexAttribIPointer(attribute, components, GL_UNSIGNED_INT, static_cast<GLsizei>(size),
                               At(first * size + offset));
        glVertexAttribDivisor(attribute, 1);
    };
    UseArray(InstanceNumbers, true);
    UseArray(InstanceColour, call.kind != Call::Kept);
    if (call.kind != _applied.kind || places.instances != _applied.instances || first != _applied.first) {
        _applied.kind = call.kind;
        _applied.instances = places.instances;
        _applied.first = first;
        glBindBuffer(GL_ARRAY_BUFFER, places.instances);
        point(InstanceNumbers, 2, 0);
        if (call.kind != Call::Kept)
            point(InstanceColour, 1, offsetof(Instance, colour));
    }
    // Kept leaves carry no colour of their own, so the whole call gets one value.
    if (call.kind == Call::Kept)
        glVertexAttribI1ui(InstanceColour, call.colour);
    if (call.kind == Call::Kept)
        Bind(ColourUnit, places.colours);
    // Without materials or levels, the old binding may stay: DrawCall then chooses a shader that
    // doesn't read them.
    if (places.materials)
        Bind(MaterialUnit, places.materials);
    if (places.levels)
        Bind(LevelUnit, places.levels);
    Bind(LeafUnit, places.leaves);
    Bind(FrameUnit, places.frames);
}

/// Thin triangles seen from their edge would step behind all that they cover.
void Painter::StepBack(bool on)
{
    constexpr float Most = 0.01f; // of the whole depth
    // New factors need no check here, because SetPolygonOffset flushes before it changes them and
    // the next flush forgets _applied.
    if (_applied.stepsBack == on)
        return;
    _applied.stepsBack = on;
    (on ? glEnable : glDisable)(GL_POLYGON_OFFSET_FILL);
    if (!on)
        return;
    if (_offsetWithin)
        _offsetWithin(_offsetFactor, _offsetUnits, Most);
    else
        glPolygonOffset(_offsetFactor, _offsetUnits);
}

/// Where the order shows, one sees the inside of lit surfaces through their outside: `side` is drawn alone.
void Painter::DrawCalls(std::uint32_t side)
{
    for (const auto& [order, number] : _order) {
        // Asked before each call; after a yes, the rest of the calls are dropped, as Flush still
        // ends the round.
        if (_isInterrupted && _isInterrupted())
            break;
        DrawCall(_calls[number], side);
    }
}

std::uint32_t Painter::GetViewKind() const
{
    std::uint32_t kind = 0;
    if (_view.GetPlaneCount() > 0 || _view.GetCutCount() > 0)
        kind |= ProgramKind::Cut;
    if (_view.GetFencePointCount() > 0)
        kind |= ProgramKind::Fenced;
    return kind;
}

void Painter::DrawCall(const Call& call, std::uint32_t side)
{
    if (call.kind == Call::Other) {
        // Interludes are drawn once, so the pass for the backs leaves them out.
        if (side != ProgramKind::Backs && !_isCapping && !_shownInstead) {
            StepBack(false);
            call.interlude->DrawPart(call.shape, GetViewKind());
            // An interlude may bind what it likes, so the vertex array is bound again and all
            // notes are dropped.
            glBindVertexArray(_arrays);
            _applied = {};
        }
        return;
    }
    const bool isCut = call.kind == Call::Cut;
    const GLenum mode = isCut ? call.pieces.mode : _shapes[call.shape].mode;
    const Look& look = _looks[call.look];
    std::uint32_t kind = look.kind | GetViewKind();
    const bool isSurface = mode == GL_TRIANGLES;
    if (_isCapping) {
        if (!isSurface || !look.isClosed || !(kind & ProgramKind::Lit) || _filling != GL_FILL)
            return;
        // Built from the look alone, so that the cuts and fences of the view don't apply while the
        // caps are gathered.
        kind = look.kind & ~(ProgramKind::Textured | ProgramKind::MadeCoordinates);
    }
    // `side` is Backs, Fronts, the kind asked for by the cap painter, or 0. What isn't a lit
    // surface has no sides and is skipped in the pass for the backs.
    if (isSurface && kind & ProgramKind::Lit)
        kind |= side;
    else if (side == ProgramKind::Backs)
        return;
    if (_shownInstead) {
        if (!isSurface || !(kind & ProgramKind::Lit))
            return;
        kind = (kind & ~(ProgramKind::Textured | ProgramKind::MadeCoordinates)) | _shownInstead;
    }
    // Plain lines up to 1.5 wide are left to GL; wider or patterned ones need the shaders with a
    // pen.
    if (mode == GL_LINES && (look.width > 1.5f || look.pattern != Look::Solid))
        kind |= ProgramKind::Pen;
    if (isCut)
        kind |= ProgramKind::Pieces;
    else if (call.kind == Call::Kept)
        kind |= ProgramKind::LeafColours;
    if (isSurface && (isCut ? call.pieces.materials : call.places.materials))
        kind |= ProgramKind::LeafMaterials;
    if (isCut ? call.pieces.levels : call.places.levels)
        kind |= ProgramKind::Levels;
    const KnownProgram& program = GetProgram(kind);
    if (!program.program.GetName())
        return;
    // Numbers of looks start again with each round, which works because Flush resets _applied.
    if (_applied.program != &program || _applied.look != call.look)
        Apply(look, kind, program);
    _applied.program = &program;
    _applied.look = call.look;

    // Bands of lines are triangles too: they must not step back with the surfaces.
    const GLenum filling = look.filling != GL_FILL ? look.filling : _filling;
    // The filling of a look goes before the general one. Lines count as filled, so that their
    // bands don't turn into outlines.
    const bool isFilled = !isSurface || filling == GL_FILL;
    StepBack(isSurface && (_offsetFactor != 0 || _offsetUnits != 0));
    if (!isFilled)
        glPolygonMode(GL_FRONT_AND_BACK, filling);
    if (isCut) {
        DrawPieces(call.pieces, program);
    } else {
        if (kind & ProgramKind::LeafColours)
            glUniform1i(program.leafColour, call.places.colour);
        if (kind & ProgramKind::Levels)
            glUniform1i(program.level, static_cast<GLint>(call.places.level));
        DrawShape(call);
    }
    // Set back at once, as the next call may be lines drawn as bands.
    if (!isFilled)
        glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
}

void Painter::DrawShape(const Call& call)
{
    const Shape& shape = _shapes[call.shape];
    Point(shape);
    Point(call);
    const auto count = static_cast<GLsizei>(shape.count), instances = static_cast<GLsizei>(call.places.count);
    // Added by GL to every corner number: corner 2 of a shape whose firstPoint is 100 reads point
    // 102.
    const auto firstPoint = static_cast<GLint>(shape.firstPoint);

    const std::uint32_t first = call.places.first;
    // An offset in bytes: firstCorner 13 lies at 52.
    const void* const corners = At(std::size_t{shape.firstCorner} * sizeof(std::uint32_t));
    const bool hasCorners = shape.firstCorner != Shape::None;
    if (_drawElementsFrom && _drawArraysFrom) {
        if (hasCorners)
            _drawElementsFrom(shape.mode, count, GL_UNSIGNED_INT, corners, instances, firstPoint, first);
        else
            _drawArraysFrom(shape.mode, firstPoint, count, instances, first);
    } else if (hasCorners) {
        glDrawElementsInstancedBaseVertex(shape.mode, count, GL_UNSIGNED_INT, corners, instances, firstPoint);
    } else {
        glDrawArraysInstanced(shape.mode, firstPoint, count, instances);
    }
}

// Draws a shape once, without look or instances. The program in use is left to the caller.
void Painter::DrawCorners(const Shape& shape)
{
    glBindVertexArray(_arrays);
    Point(shape);
    UseArray(InstanceNumbers, false);
    UseArray(InstanceColour, false);
    StepBack(_offsetFactor != 0 || _offsetUnits != 0);
    const auto count = static_cast<GLsizei>(shape.count);
    const auto firstPoint = static_cast<GLint>(shape.firstPoint);
    if (shape.firstCorner == Shape::None)
        glDrawArrays(shape.mode, firstPoint, count);
    else
        glDrawElementsBaseVertex(shape.mode, count, GL_UNSIGNED_INT,
                                 At(std::size_t{shape.firstCorner} * sizeof(std::uint32_t)), firstPoint);
}

/// The shader finds all by the number of the corner. Who may be interrupted draws a part at a time.
void Painter::DrawPieces(const Pieces& pieces, const KnownProgram& program)
{
    constexpr std::uint32_t MostCorners = 1 << 30, MostInHurry = 1 << 20;
    // An empty list can have a cornerCount of 0, by which the number of pieces is divided below.
    if (pieces.count == 0)
        return;
    // The shader fetches its data itself; an array left on would still be read for each corner and
    // might be shorter than the count drawn.
    for (GLuint attribute = 0; attribute < AttributeCount; ++attribute)
        UseArray(attribute, false);
    Bind(PieceUnit, pieces.list);
    Bind(PointUnit, pieces.pointPage ? pieces.pointPage->fours : _tables[Points]);
    Bind(CornerUnit, pieces.cornerPage ? pieces.cornerPage->numbers : _tables[Corners]);
    Bind(LeafUnit, pieces.leaves);
    Bind(FrameUnit, pieces.frames);
    Bind(ColourUnit, pieces.colours);
    Bind(MaterialUnit, pieces.materials);
    Bind(LevelUnit, pieces.levels);
    // With 12 corners each, 1 << 20 allows 87381 pieces at a time, so 200000 pieces take three
    // parts. The larger limit keeps the corner count within GLsizei.
    const std::uint32_t most = (_isInterrupted ? MostInHurry : MostCorners) / pieces.cornerCount;
    for (std::uint32_t drawn = 0; drawn < pieces.count; drawn += most) {
        // DrawCalls has just asked before the first part.
        if (drawn > 0 && _isInterrupted && _isInterrupted())
            return;
        // The corner numbers start at 0 in every part, so the shader has to be told the first
        // piece.
        glUniform2i(program.cut, static_cast<GLint>(pieces.first + drawn), static_cast<GLint>(pieces.cornerCount));
        glDrawArrays(pieces.mode, 0, static_cast<GLsizei>(std::min(pieces.count - drawn, most) * pieces.cornerCount));
    }
}

} // namespace QRTInternal
