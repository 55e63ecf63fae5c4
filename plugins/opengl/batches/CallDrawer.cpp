/*
 * Turns calls into draw commands of the card. Between Begin and End, Draw asks FindKind which
 * program a call needs under the present manner, and DrawAs sets program, state and uniforms
 * before it hands over to DrawShape or DrawPieces. Shapes get their points through vertex arrays,
 * cut pieces through buffer textures. What was set last is remembered in _applied to skip repeated
 * bindings, so whoever changes these bindings elsewhere has to call Forget before the next call is
 * drawn.
 */
#include "opengl/batches/CallDrawer.h"

#include "opengl/batches/Interlude.h"
#include "opengl/gl/CardContext.h"
#include "opengl/meshes/ShapeStore.h"

#include <algorithm>

namespace QRTInternal {

namespace {

// The values are the attribute locations of the programs and also the bits in _usedArrays.
enum Attribute : GLuint { Place, Normal, Coordinates, Tint, InstanceNumbers, InstanceColour, AttributeCount };

// While a buffer is bound, OpenGL takes these pointer arguments as offsets in bytes.
const void* At(std::size_t offset)
{
    return reinterpret_cast<const void*>(offset);
}

} // namespace

// Both functions are looked up by extension and are used only if both were found; otherwise Point
// shifts the instance arrays instead.
CallDrawer::CallDrawer(const Stage& stage)
    : _stage(stage),
      _drawElementsFrom(CardContext::Find<PFNGLDRAWELEMENTSINSTANCEDBASEVERTEXBASEINSTANCEPROC>(
          "GL_ARB_base_instance", "glDrawElementsInstancedBaseVertexBaseInstance")),
      _drawArraysFrom(CardContext::Find<PFNGLDRAWARRAYSINSTANCEDBASEINSTANCEPROC>("GL_ARB_base_instance",
                                                                                  "glDrawArraysInstancedBaseInstance"))
{
    glGenVertexArrays(1, &_arrays);
}

CallDrawer::~CallDrawer()
{
    glDeleteVertexArrays(1, &_arrays);
}

void CallDrawer::Begin(const Manner& manner, const Staged& staged)
{
    _manner = manner;
    _staged = staged;
    // Others may have bound things since the last End. _usedArrays isn't reset, because which
    // arrays are on is kept in the vertex array object, which nobody else gets from here.
    _applied = {};
    glBindVertexArray(_arrays);
}

void CallDrawer::Forget()
{
    // For use after foreign drawing: the own vertex array comes back, and the empty record makes
    // the next call set its program and buffers anew.
    glBindVertexArray(_arrays);
    glBindSampler(PictureUnit, 0); // their textures may have no coarser pixels
    _applied = {};
}

void CallDrawer::End()
{
    glBindVertexArray(0);
    glActiveTexture(GL_TEXTURE0 + PictureUnit);
    // A sampler overrides the parameters of whatever texture is bound to the unit, so it mustn't
    // stay behind.
    glBindSampler(PictureUnit, 0);
}

// ---- state of the card

void CallDrawer::UseArray(GLuint attribute, bool on)
{
    // Compares with the remembered bit, so that the card is told only of changes; the flip below
    // is right because the two differ here.
    const std::uint32_t bit = 1u << attribute;
    if (on == ((_usedArrays & bit) != 0))
        return;
    (on ? glEnableVertexAttribArray : glDisableVertexAttribArray)(attribute);
    _usedArrays ^= bit;
}

void CallDrawer::Bind(TextureUnit unit, GLuint texture)
{
    if (texture == _applied.textures[unit])
        return;
    _applied.textures[unit] = texture;
    glActiveTexture(GL_TEXTURE0 + unit);
    glBindTexture(GL_TEXTURE_BUFFER, texture);
}

/// Tells the card where the points of a shape lie.
void CallDrawer::Point(const Shape& shape)
{
    // Shapes without a page lie in the staged buffers of this frame.
    const GLuint points = shape.pointPage ? shape.pointPage->buffer : _staged.points;
    if (points != _applied.points) {
        _applied.points = points;
        // The attribute pointers take the buffer that is bound at this moment, so the binding has
        // to come first.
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
    // With the array off, the card uses the constant normal for all points of the shape.
    UseArray(Normal, !shape.hasNormal);
    if (shape.hasNormal)
        glVertexAttrib3fv(Normal, shape.normal);
    UseArray(Tint, shape.hasTints);
    if (shape.hasTints) {
        // This doesn't upset _applied.points, which tells where the point attributes lead and not
        // which buffer is bound.
        glBindBuffer(GL_ARRAY_BUFFER, _staged.tints);
        glVertexAttribPointer(Tint, 4, GL_FLOAT, GL_FALSE, 0, nullptr);
    }
    const GLuint corners = shape.cornerPage ? shape.cornerPage->buffer : _staged.corners;
    // Shapes without corners leave the last corner buffer in place, as they don't read it.
    if (shape.firstCorner != Shape::None && corners != _applied.corners) {
        _applied.corners = corners;
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, corners);
    }
}

/// … and where the shape is drawn.
void CallDrawer::Point(const Call& call)
{
    const Places& places = call.places;
    // If the card can start at a given instance, the pointers stay at 0 and calls that share a
    // buffer need no new ones. Otherwise the start goes into the offset: for first 5 the data
    // begin at 5 * size bytes.
    const std::uint32_t first = _drawElementsFrom && _drawArraysFrom ? 0 : places.first;
    const std::size_t size = call.kind == Call::Kept ? sizeof(LeafPlace) : sizeof(Instance);
    const auto point = [&](Attribute attribute, GLint components, std::size_t offset) {
        // The integer form hands the numbers to the shader unchanged; a divisor of 1 moves on once
        // for each instance and not for each point.
        glVertexAttribIPointer(attribute, components, GL_UNSIGNED_INT, static_cast<GLsizei>(size),
                               At(first * size + offset));
        glVertexAttribDivisor(attribute, 1);
    };
    UseArray(InstanceNumbers, true);
    UseArray(InstanceColour, call.kind != Call::Kept);
    // The kind counts too, because it decides the size of an entry and with it the stride.
    if (call.kind != _applied.kind || places.instances != _applied.instances || first != _applied.first) {
        _applied.kind = call.kind;
        _applied.instances = places.instances;
        _applied.first = first;
        glBindBuffer(GL_ARRAY_BUFFER, places.instances);
        point(InstanceNumbers, 2, 0);
        if (call.kind != Call::Kept)
            point(InstanceColour, 1, offsetof(Instance, colour));
    }
    // Kept leaves have no colour in their entries. The call tells one for all, which may differ
    // even if the buffer is the same and so is set every time.
    if (call.kind == Call::Kept)
        glVertexAttribI1ui(InstanceColour, call.colour);
    if (call.kind == Call::Kept)
        Bind(ColourUnit, places.colours);
    // Without materials or levels FindKind leaves their bits out of the program, so whatever is
    // still bound there doesn't matter.
    if (places.materials)
        Bind(MaterialUnit, places.materials);
    if (places.levels)
        Bind(LevelUnit, places.levels);
    if (_manner.TellsCutLeaves())
        Bind(CutLeafUnit, places.areCut);
    Bind(LeafUnit, places.leaves);
    Bind(FrameUnit, places.frames);
}

/// Thin triangles seen from their edge would step behind all that they cover. Cards move corners by parts of a pixel, and with them
/// faces that lie in one plane: as much is enough to come ahead.
DrawState::Offset CallDrawer::GetOffset() const
{
    // The factor is multiplied by the slope of the depth: at a slope of 0.64 a face comes 0.01
    // nearer, and one seen from the front hardly moves.
    constexpr float Ahead = -1.f / 64;
    if (_manner.AreSurfacesAhead())
        return {Ahead, 0, -_manner.filled.mostOffset};
    if (_manner.filled.offsetFactor == 0 && _manner.filled.offsetUnits == 0)
        return {};
    return {_manner.filled.offsetFactor, _manner.filled.offsetUnits, _manner.filled.mostOffset};
}

/// Nothing in it depends on the call before.
DrawState CallDrawer::GetState(const Call& call, std::uint32_t kind) const
{
    const Look& look = _stage.GetLook(call.look);
    const GLenum mode = GetMode(call);
    const bool isSurface = mode == GL_TRIANGLES; // bands of lines are triangles too: they take no offset
    // Starts from the common state for each call, so that no change for one call lingers in the
    // next.
    DrawState state = _manner.state;
    state.isCutOff = ProgramKind::ClipsAtCut(kind);
    // A filling that the look asks for itself goes before that of the manner.
    if (isSurface)
        state.filling = look.filling != GL_FILL ? look.filling : _manner.filled.filling;
    const bool isFilled = state.filling == GL_FILL;
    // Of two wires in one place that of the flatter face wins
    const bool isOffsetNow = _manner.surfaces != Surfaces::TellPlanes || !isFilled;
    const bool keepsPlace = look.isCutFace && _manner.AreSurfacesAhead();      // its order tells who is ahead
    const DrawState::Offset beforeFaces = {-1, 0, -_manner.filled.mostOffset}; // as far as these rise within a pixel
    // Wires on faces have to beat faces that may be offset themselves, hence the factor of -1, a
    // whole pixel's slope. Other surfaces take the common offset.
    if (isSurface && isOffsetNow && !keepsPlace)
        state.offset = isFilled || !_manner.filled.areWiresOnFaces ? GetOffset() : beforeFaces;
    if (!isFilled)
        state.lineWidth = _manner.filled.wireWidth;
    if (_manner.areMarksOnTop && kind & (ProgramKind::Symbols | ProgramKind::Pixels))
        state.depth.isWritten = true;
    if (_manner.lines.tellFaces && mode == GL_LINES) // they lie over glass
        state.stencil.mark = AllBits - UnderGlass;
    if (look.fading != Look().fading && !_manner.isSeenThrough) {
        state.blending.targets = 1;
        // What fades is blended, so what is drawn later behind it still has to show.
        state.depth.isWritten = false; // it hides no thinner one in its place
    }
    // Has to follow the assignment to the mark above, which would overwrite this bit.
    if (_manner.lines.fadingWidth > 0 && IsFading(call))
        state.stencil.mark |= FadingEdge;
    if (!isSurface && _manner.isSeenThrough && !_manner.filled.showColours) // a line that shows among what only hides
        state.channels[0] = DrawState::AllChannels;
    return state;
}

// ---- calls

GLenum CallDrawer::GetMode(const Call& call) const
{
    // Cut pieces bring their own mode. Calls of the kind Other mustn't come here: their shape
    // number is meant for the interlude and not for the stage, which is why IsParted and IsMark
    // sort them out first.
    return call.kind == Call::Cut ? call.pieces.mode : _stage.GetShape(call.shape).mode;
}

bool CallDrawer::IsParted(const Call& call) const
{
    if (call.kind == Call::Other)
        return false;
    const Look& look = _stage.GetLook(call.look);
    // Only surfaces whose picture can make them partly clear need a pass of their own for opaque
    // and clear pixels.
    return look.kind & ProgramKind::Textured && !(look.kind & ProgramKind::Pixels) && TakesOpacity(look.rule) &&
           GetMode(call) == GL_TRIANGLES;
}

bool CallDrawer::IsBodyLine(const Call& call) const
{
    return IsLine(call) && _stage.GetLook(call.look).kind & ProgramKind::Lit;
}

bool CallDrawer::IsMark(const Call& call) const
{
    constexpr std::uint32_t Kinds = ProgramKind::Symbols | ProgramKind::Pixels;
    return call.kind != Call::Other && _stage.GetLook(call.look).kind & Kinds;
}

bool CallDrawer::IsFading(const Call& call) const
{
    // Lines that are lit belong to a body and keep their edge; of the others only those up to the
    // fading width count.
    return IsLine(call) && !IsBodyLine(call) && _stage.GetLook(call.look).width <= _manner.lines.fadingWidth;
}

/// The program that the call needs. False: it isn't seen now.
bool CallDrawer::FindKind(const Call& call, std::uint32_t more, std::uint32_t& kind) const
{
    // The bits are settled in order, and later steps ask for earlier ones: what is lit, then
    // pictures, then the relation to faces, then where colours and levels come from. A step that
    // is moved may ask for a bit that isn't decided yet.
    const bool isCut = call.kind == Call::Cut;
    const GLenum mode = GetMode(call);
    const Look& look = _stage.GetLook(call.look);
    const bool isSurface = mode == GL_TRIANGLES;
    const bool isLitSurface =
        isSurface && look.kind & ProgramKind::Lit && (_manner.filled.showColours || _manner.shownInstead);
    constexpr std::uint32_t Pictures = ProgramKind::Textured | ProgramKind::MadeCoordinates;
    const bool isParted = _manner.pass.pixels != Pass::Pixels::All && !_manner.shownInstead && IsParted(call);
    // In the additional draw for parted pixels, calls that aren't parted have nothing to add and
    // would be drawn twice.
    if (more == ProgramKind::Parted && !isParted)
        return false;
    kind = look.kind | _manner.viewKind | (isParted ? std::uint32_t{ProgramKind::Parted} : 0);
    if (isParted && _manner.pass.hasBorders)
        kind |= ProgramKind::Bordered;
    // Only lit surfaces take the additional bits of the caller. The rest has no backs, and in a
    // pass that shows something else instead of colours only lit lines take part, and only for
    // normals.
    if (isLitSurface)
        kind |= more;
    else if (_manner.pass.drawn == Pass::Drawn::Backs ||
             (_manner.shownInstead && !(_manner.shownInstead == ProgramKind::Normals && IsBodyLine(call))))
        return false;
    else if (isSurface && !(kind & ProgramKind::Pixels)) {
        constexpr std::uint32_t Light = ProgramKind::Lit;
        // An unlit surface loses Lit unless it is cut. With cuts both bits stay, as the program
        // needs the normal.
        kind =
            (kind & ProgramKind::Cut ? kind | Light : kind & ~Light) | ProgramKind::Unlit; // cuts ask how it is turned
        // Without colours a picture matters only if its opacity decides which pixels are there.
        if (!_manner.filled.showColours && !TakesOpacity(look.rule))
            kind &= ~Pictures;
    }
    const bool isBeforeGlow = _manner.shownInstead == ProgramKind::Shining && _manner.isSeenThrough;
    if (_manner.shownInstead && !isBeforeGlow) // that comes through clear pixels
        kind &= ~Pictures;
    // Added after the pictures were removed, so that what is shown instead can't be lost with
    // them.
    kind |= _manner.shownInstead;
    if (kind & ProgramKind::Outline)
        kind |= _manner.faces.outlineKind;
    if (mode == GL_LINES)
        kind |= _manner.faces.lineKind;
    else if (kind & (ProgramKind::Symbols | ProgramKind::Pixels))
        kind |= _manner.faces.markKind;
    // The comparison asks for all bits of Head, since some of them may be set for another reason.
    if (!_manner.faces.markKind && (kind & ProgramKind::Head) == ProgramKind::Head) // nobody knows the faces
        kind &= ~std::uint32_t{ProgramKind::Head};
    if (mode == GL_LINES && (_manner.lines.areJoined || _manner.lines.coverBlurred || look.width > Look::Wide ||
                             look.pattern != Look::Solid))
        kind |= ProgramKind::Pen;
    constexpr float WideOutline = 2.8f; // they step aside
    // An outline of width 2.5 still counts as thin, one of width 3 as wide; other lines are
    // measured by Look::Wide.
    const float wide = kind & ProgramKind::Outline ? WideOutline : Look::Wide;
    // A thin line with OnFaces ends up with UnderFaces alone. A wide one that has UnderFaces
    // without BehindFaces gets OnFaces as well.
    if (mode == GL_LINES && look.width <= wide && !_manner.lines.coverBlurred) {
        if (kind & ProgramKind::OnFaces)
            kind |= ProgramKind::UnderFaces;
        kind &= ~std::uint32_t{ProgramKind::OnFaces};
    } else if ((kind & (ProgramKind::UnderFaces | ProgramKind::BehindFaces)) == ProgramKind::UnderFaces)
        kind |= ProgramKind::OnFaces; // wide lines that are seen
    if (mode == GL_LINES && kind & ProgramKind::Lit)
        kind |= ProgramKind::LitLine;
    else if (mode == GL_LINES)
        kind &= ~std::uint32_t{ProgramKind::PointColours}; // it is told, see ShapeProgram::Apply
    // Asks for Pen, so it can't come before the step that decides on it.
    if (isCut && kind & ProgramKind::Pen && _manner.isSeenThrough)
        kind |= ProgramKind::Joined;
    if (isCut)
        kind |= ProgramKind::Pieces;
    else if (call.kind == Call::Kept || (mode == GL_LINES && !(kind & ProgramKind::Tinted)))
        kind |= ProgramKind::LeafColours; // lines have one program, whoever tells their colour
    // Unlit surfaces don't need materials, so they share one program whether there are any or not.
    if (isSurface && !(kind & ProgramKind::Unlit) && (isCut ? call.pieces.materials : call.places.materials))
        kind |= ProgramKind::LeafMaterials;
    if (isCut ? call.pieces.levels : call.places.levels)
        kind |= ProgramKind::Levels;
    return true;
}

void CallDrawer::Draw(const Call& call, std::uint32_t more)
{
    if (call.kind == Call::Other) {
        // An interlude can't draw backs, parted pixels or replacements for colours, so it is left
        // out of those passes.
        if (_manner.pass.drawn != Pass::Drawn::Backs && more != ProgramKind::Parted && !_manner.shownInstead) {
            DrawState state = _manner.state;
            // Nothing is written to these targets, where foreign programs would leave undefined
            // values.
            if (_manner.surfaces == Surfaces::TellPlanes) // which others don't know
                state.channels[1] = state.channels[2] = 0;
            CardState::Set(state);
            call.interlude->DrawPart(call.shape, _manner.viewKind);
            glBindVertexArray(_arrays);
            // The interlude may have bound anything, so nothing that was remembered holds any
            // more.
            _applied = {};
        }
        return;
    }
    std::uint32_t kind;
    if (!FindKind(call, more, kind))
        return;
    DrawAs(kind, call, more);
}

void CallDrawer::DrawAs(std::uint32_t kind, const Call& call, std::uint32_t more)
{
    const ShapeProgram& program = _programs.Get({kind, _manner.light});
    // Without a usable program the call is left out, and _applied still tells the truth about the
    // one before.
    if (!program.program.GetName())
        return;
    const Look& look = _stage.GetLook(call.look);
    // What depends only on program and look is set once for a run of equal calls. The uniforms
    // below depend on the call or the pass and are set each time.
    if (_applied.program != &program || _applied.look != call.look)
        program.Apply(look, kind, _manner.lines.coverBlurred ? 1 : 0);
    _applied.program = &program;
    _applied.look = call.look;
    // In the ordinary draw 0 is sent too, because a uniform keeps its value from the additional
    // one.
    if ((kind & ProgramKind::Parted) == ProgramKind::Parted)
        glUniform1i(program.showsOpaque, more == ProgramKind::Parted ? static_cast<GLint>(_manner.pass.pixels) : 0);
    if (kind & (ProgramKind::UnderFaces | ProgramKind::OnFaces | ProgramKind::FaceDepths))
        glUniform3fv(program.facePlace, 1, _manner.faces.GetPlace().data());

    const DrawState state = GetState(call, kind);
    CardState::Set(state);
    // Taken from the finished state, as either the look or the manner may have asked for wires.
    glUniform1i(program.isWire, state.filling != GL_FILL);
    const bool isCut = call.kind == Call::Cut;
    if ((kind & ProgramKind::LitLine) == ProgramKind::LitLine)
        glUniform1i(program.tellsWidth, _manner.lines.tellWidths);
    glUniform1i(program.areHighlightsAlone, _manner.pass.drawn == Pass::Drawn::HighlightedLines);
    if (kind & ProgramKind::OneSide)
        glUniform1i(program.shownSide, _manner.pass.drawn == Pass::Drawn::Backs);
    if (isCut) {
        DrawPieces(call.pieces, program);
    } else {
        // -1 means that the colour comes with the instance and isn't looked up by leaf.
        if (kind & ProgramKind::LeafColours)
            glUniform1i(program.leafColour, call.kind == Call::Kept ? static_cast<GLint>(call.places.colour) : -1);
        if (kind & ProgramKind::Levels)
            glUniform1i(program.level, static_cast<GLint>(call.places.level));
        // An outline needs more than its own point, so the shader reads the points through a
        // texture of the same buffer that Point chooses.
        if (const CardPage* const page = _stage.GetShape(call.shape).pointPage; kind & ProgramKind::Outline)
            Bind(PointUnit, page ? page->fours : _staged.pointTexture);
        DrawShape(call);
    }
}

void CallDrawer::DrawShape(const Call& call)
{
    const Shape& shape = _stage.GetShape(call.shape);
    Point(shape);
    Point(call);
    const auto count = static_cast<GLsizei>(shape.count), instances = static_cast<GLsizei>(call.places.count);
    const auto firstPoint = static_cast<GLint>(shape.firstPoint);

    const std::uint32_t first = call.places.first;
    // The offset is in bytes: first corner 6 lies at 24.
    const void* const corners = At(std::size_t{shape.firstCorner} * sizeof(std::uint32_t));
    const bool hasCorners = shape.firstCorner != Shape::None;
    // Has to ask the same question as Point for calls. If only one of them counted from first, the
    // instances would be shifted twice or not at all.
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

// Draws the bare shape once with the program and state that the caller has set; only the offset is
// changed, to match that of the surfaces.
void CallDrawer::DrawCorners(const Shape& shape)
{
    glBindVertexArray(_arrays);
    Point(shape);
    // No instance is told here, and arrays left on would read from the buffer of some earlier
    // call.
    UseArray(InstanceNumbers, false);
    UseArray(InstanceColour, false);
    CardState::Modify([this](DrawState& state) { state.offset = GetOffset(); });
    const auto count = static_cast<GLsizei>(shape.count);
    const auto firstPoint = static_cast<GLint>(shape.firstPoint);
    if (shape.firstCorner == Shape::None)
        glDrawArrays(shape.mode, firstPoint, count);
    else
        glDrawElementsBaseVertex(shape.mode, count, GL_UNSIGNED_INT,
                                 At(std::size_t{shape.firstCorner} * sizeof(std::uint32_t)), firstPoint);
}

/// The shader finds all by the number of the corner. Who may be interrupted draws a part at a time.
void CallDrawer::DrawPieces(const Pieces& pieces, const ShapeProgram& program)
{
    // With 6 corners a piece, one command draws up to 178956970 pieces, or 174762 if it may be
    // interrupted. A piece must have at least one corner and no more than the limit, or the loop
    // would divide by zero or never advance.
    constexpr std::uint32_t MostCorners = 1 << 30, MostInHurry = 1 << 20;
    if (pieces.count == 0)
        return;
    // The points come from textures, so arrays of earlier shapes are switched off and can't be
    // read past their end.
    for (GLuint attribute = 0; attribute < AttributeCount; ++attribute)
        UseArray(attribute, false);
    Bind(PieceUnit, pieces.list);
    Bind(PointUnit, pieces.pointPage ? pieces.pointPage->fours : _staged.pointTexture);
    Bind(CornerUnit, pieces.cornerPage ? pieces.cornerPage->numbers : _staged.cornerTexture);
    Bind(LeafUnit, pieces.leaves);
    Bind(FrameUnit, pieces.frames);
    Bind(ColourUnit, pieces.colours);
    Bind(MaterialUnit, pieces.materials);
    Bind(LevelUnit, pieces.levels);
    if (_manner.TellsCutLeaves())
        Bind(CutLeafUnit, pieces.areCut);
    const std::uint32_t most = (_isInterrupted ? MostInHurry : MostCorners) / pieces.cornerCount;
    for (std::uint32_t drawn = 0; drawn < pieces.count; drawn += most) {
        // The first part is drawn in any case, so even a hurried frame shows something of each
        // call that gets here.
        if (drawn > 0 && IsInterrupted())
            return;
        // Corner numbers start at 0 again in each command, so the shader is told which piece this
        // part begins with.
        glUniform2i(program.cut, static_cast<GLint>(pieces.first + drawn), static_cast<GLint>(pieces.cornerCount));
        glDrawArrays(pieces.mode, 0, static_cast<GLsizei>(std::min(pieces.count - drawn, most) * pieces.cornerCount));
    }
}

} // namespace QRTInternal
