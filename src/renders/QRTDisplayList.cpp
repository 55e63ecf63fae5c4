/*
 * Records what a frame draws as streams of values with opcodes, and writes state into a stream
 * only when something is added to it. Open brackets and values are noted on stacks that all
 * streams share, and a counter that rises with each change gives them serial numbers. Each stream
 * also keeps a stack of what it has opened itself: by comparing serials it finds how far both
 * agree, closes the rest and opens what is missing. Changed material, reference and look follow,
 * then the primitive. Finish writes the closing entries after the last primitive, and Reset begins
 * the next frame.
 */
#include "renders/QRTDisplayList.h"

#include "looks/Inheritance.h"
#include "viewpoints/QRTViewpoint.h"
#include "viewpoints/QRTViewport.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <iterator>
#include <utility>

namespace {

// Other serials are greater, since the counter starts at 1 and is raised before use. So the lowest
// level matches in each stream, and the search for common levels ends there at the latest.
constexpr std::uint32_t BaseSerial = 0;
constexpr int MostClippingPlanes = 6;

bool IsCut(std::uint32_t kind)
{
    using enum QRTDisplayList::Bracket;
    const auto bracket = static_cast<QRTDisplayList::Bracket>(kind);
    return bracket == ClippingPlanes || bracket == ClippingSections || bracket == SubClippingSections;
}

/// Kinds of inheritance are brackets of their own.
std::uint32_t InheritanceBracket(int kind)
{
    return static_cast<std::uint32_t>(QRTDisplayList::Bracket::Inheritance) + kind;
}

/// So are matrices of some streams alone.
std::uint32_t MatrixBracket(QRTDisplayList::Streams streams)
{
    // The top bit keeps these apart from the other kinds, so that a pop for one stream can't close
    // a matrix that was opened for all. Stream 3 gives 0x80000003; a set of several streams shares
    // the kind of AllStreams.
    constexpr std::uint32_t OfOneStream = 1u << 31;
    return std::has_single_bit(streams) ? OfOneStream + std::countr_zero(streams)
                                        : static_cast<std::uint32_t>(QRTDisplayList::Bracket::Matrix);
}

} // namespace

QRTDisplayList::QRTDisplayList(DisplayListType type) : _type(type)
{
    // Puts the lowest level on both stacks, without which UpdateBrackets would read before their
    // beginning.
    Reset();
}

QRTDisplayList::~QRTDisplayList()
{
    ReleaseLeaves();
    for (QRTViewpoint* viewpoint : _viewpoints)
        viewpoint->Release();
    for (QRTViewport* viewport : _viewports)
        viewport->Release();
}

void QRTDisplayList::Reset()
{
    _levels.clear();
    _levels.push_back({.serial = BaseSerial,
                       .kind = ~0u,
                       .streams = 0,
                       .push = {},
                       .open = {},
                       .close = {},
                       .isPlayedAgain = false,
                       .firstValue = 0});
    _values.clear();
    // It differs from the stateSerial of 0 that the streams get below, so the first primitive of
    // each stream goes through UpdateBrackets.
    _serial = 1;
    _matrixDepth = 0;
    _thicknesses = 0;
    _hasMarks = _coversWideLines = _leavesDepths = _mixesFaces = _hasCuts = false;
    _nearestCut = std::numeric_limits<float>::infinity();
    for (Stream& s : _streams) {
        s.entries.size = 0;
        s.geometry = 0;
        s.leafCount = 0;
        s.stateSerial = 0;
        s.open.clear();
        s.open.push_back({.serial = BaseSerial, .valuesSeen = 0, .close = {}, .isWritten = false});
        s.full.size = 0;
        s.hasLeaves = s.isWrittenOut = false;
        s.written = {};
        s.attribute = {};
        s.material = nullptr;
        s.reference = s.writtenReference = 0;
        s.viewSerial = 0;
    }
    _kept.clear();
    _walls.clear();
    _keptViews.clear();
    // The copies stay in their slots, and SetView clones into them again.
    _viewCount = 0;
    _viewSerial = 0;
    _hasView = false;
    _dialogState = 1;
    ReleaseLeaves();
    // Levels and streams had lists in the arena; they have let go of them by now. Clipping planes,
    // sprites mode, leaf view and the viewpoint of the frame stay as they were until somebody sets
    // them anew.
    _arena.Reset();
}

void QRTDisplayList::Entries::Grow(std::size_t more)
{
    constexpr std::size_t Least = 64;
    // Doubling keeps the cost of many single additions low. An empty stream gets 64 entries, then
    // 128, even if `more` is 0, as IncreaseSize passes it.
    const std::size_t wanted = std::max({2 * capacity, size + more, Least});
    values.Resize(wanted);
    types.Resize(wanted);
    // This changes last: if the second array can't grow, the old capacity still holds for both.
    capacity = wanted;
}

const std::uint64_t* QRTDisplayList::IncreaseSize(int stream)
try {
    Entries& entries = _streams[stream].entries;
    entries.Grow(0);
    // The address holds only until the stream grows again.
    return entries.values.get();
} catch (const std::bad_alloc&) {
    return nullptr;
}

void* QRTDisplayList::DuplicateElem(const void* data, std::size_t size)
{
    // This copies bytes, and no destructor will run, so the data must be of a kind that bears
    // both.
    return std::memcpy(_arena.Allocate(size), data, size);
}

std::size_t QRTDisplayList::GetSizeInBytes() const
{
    std::size_t sum = _arena.GetCapacity();
    // An entry takes 8 bytes for its value and 4 for its type, so room for 64 counts as 768 bytes.
    // Levels, values and leaves aren't counted.
    for (const Stream& s : _streams)
        sum += (s.entries.capacity + s.full.capacity) * (sizeof(std::uint64_t) + sizeof(std::uint32_t));
    return sum;
}

// --- Brackets --------------------------------------------------------------------------------------------------------

QRTDisplayList::EntryList QRTDisplayList::Keep(std::initializer_list<Entry> entries)
{
    // The array behind an initializer list ends with the caller's expression, while levels and
    // streams refer to these entries for longer.
    auto* const kept = static_cast<Entry*>(_arena.Allocate(entries.size() * sizeof(Entry)));
    std::copy(entries.begin(), entries.end(), kept);
    return {kept, entries.size()};
}

void QRTDisplayList::Open(std::uint32_t kind, EntryList open, EntryList close, Streams streams)
{
    // Nothing is written here. The entries reach a stream when it is next brought up to date, and
    // the values set from now on begin at firstValue.
    _levels.push_back({.serial = ++_serial,
                       .kind = kind,
                       .streams = streams,
                       .push = {},
                       .open = open,
                       .close = close,
                       .isPlayedAgain = IsCut(kind),
                       .firstValue = static_cast<std::uint32_t>(_values.size())});
    // This stays set until Reset, also after the bracket has closed.
    _hasCuts |= IsCut(kind) || kind == static_cast<std::uint32_t>(Bracket::Scissor);
}

void QRTDisplayList::OpenMatrix(std::uint32_t kind, Entry push, Streams streams)
{
    // The empty `close` marks a matrix for CloseLevels, which then writes a pop. Close knows it by
    // its push opcode, which therefore mustn't be 0.
    _levels.push_back({.serial = ++_serial,
                       .kind = kind,
                       .streams = streams,
                       .push = push,
                       .open = {},
                       .close = {},
                       .isPlayedAgain = false,
                       .firstValue = static_cast<std::uint32_t>(_values.size())});
    ++_matrixDepth;
    _hasView = false;
}

void QRTDisplayList::Open(Bracket kind, Entry open, Entry close, Streams streams)
{
    Open(static_cast<std::uint32_t>(kind), Keep({open}), Keep({close}), streams);
}

void QRTDisplayList::AddStateInheritAttribute(Operand colorWord, Operand lookWord, Operand kinds)
{
    using enum QRTInheritance::Kind;
    constexpr int Order[] = {LineWidth, LineType,   ASMColor, Color,    Alpha,
                             Highlight, Background, Filter,   Priority, Mode2D};
    const QRTGraphicAttributeSet look(static_cast<std::uint32_t>(lookWord), static_cast<std::uint32_t>(colorWord));
    const auto entries = [&](std::uint64_t flags) {
        return Keep({{colorWord, QRTColorWord}, {lookWord, QRTInheritedLookWord}, {flags, QRTInheritedKinds}});
    };
    for (const int kind : Order) {
        if (!(kinds & static_cast<unsigned>(kind)))
            continue;
        // One bit stands for one width: 3 sets the value 8. The shift needs a width below 64.
        if (kind == LineWidth)
            _thicknesses |= std::uint64_t{1} << look.GetThickness();
        Open(InheritanceBracket(kind), entries(kind), entries(QRTInheritance::End(kind)), Drawn);
    }
    // Going backwards closes the innermost first. If the line width closed before a colour inside
    // it, the colour would get a new serial, and streams would have to close and open it again. A
    // kind that isn't open is passed over.
    for (auto kind = std::rbegin(Order); kind != std::rend(Order); ++kind)
        if (kinds & static_cast<unsigned>(QRTInheritance::End(*kind)))
            Close(InheritanceBracket(*kind));
}

void QRTDisplayList::OpenScissor(const float* polygon, const QRTGraphicAttributeSet& border, Streams streams)
{
    const QRTGraphicAttributeSet look = QRTGetRecordedLook(border);
    // Only the address of the polygon is kept, so the points must live as long as the list is
    // read.
    Open(static_cast<std::uint32_t>(Bracket::Scissor),
         Keep({{look.GetColorWord(), QRTColorWord}, {look.GetLookWord(), QRTLookWord}, {AsValue(polygon), QRTScissor}}),
         Keep({{0, QRTEndScissor}}), streams);
}

void QRTDisplayList::Close(Bracket kind)
{
    Close(static_cast<std::uint32_t>(kind));
}

void QRTDisplayList::LeaveOut(std::size_t place, bool on)
{
    // A left-out level has its streams in leftOut and none in `streams`, so it keeps its place on
    // the stack but writes nothing. The place is an index: it no longer fits once a level below it
    // has closed.
    if (on == (_levels[place].leftOut != 0))
        return;
    std::swap(_levels[place].streams, _levels[place].leftOut);
    for (; place < _levels.size(); ++place) // those inside open anew, without it or in it
        _levels[place].serial = ++_serial;
}

void QRTDisplayList::Close(std::uint32_t kind)
{
    // Looks for the innermost level of this kind. Place 0 is the lowest level, which never closes,
    // so reaching it means that none is open.
    std::size_t place = _levels.size() - 1;
    while (place > 0 && _levels[place].kind != kind)
        --place;
    if (place == 0)
        return;
    const Level closed = _levels[place];
    const bool isMatrix = closed.push.opcode != 0;
    if (isMatrix) {
        --_matrixDepth;
        _hasView = false;
    }
    // Without a new serial, streams would take themselves to be up to date and draw on inside the
    // closed bracket.
    ++_serial;
    if (place == _levels.size() - 1) {
        // Only a matrix takes its values with it. Those set inside another bracket pass to the
        // level below and hold on there.
        if (isMatrix)
            _values.resize(closed.firstValue);
        // Once a stream has opened the level, its entries or its closing list may still refer to
        // this memory.
        if (!closed.isUsed)
            GiveBack(closed);
        _levels.pop_back();
        return;
    }

    // Those inside open anew without it. A scissor lies in the frame of the matrix that ends here: it takes it along.
    _levels.erase(_levels.begin() + static_cast<std::ptrdiff_t>(place));
    // With serials 0, 5 and 6, closing the middle level raises the counter to 7 and gives the
    // inner one 8. A stream that has 0, 5, 6 open then agrees only in the lowest level, closes two
    // and opens the inner one again.
    for (std::size_t i = place; i < _levels.size(); ++i) {
        Level& level = _levels[i];
        level.serial = ++_serial;
        if (isMatrix && level.kind == static_cast<std::uint32_t>(Bracket::Scissor)) {
            // If two matrices around a scissor close one after the other, the inner one first, the
            // list becomes push outer, push inner, scissor, pop, pop.
            auto* const framed = static_cast<Entry*>(_arena.Allocate((level.open.size() + 2) * sizeof(Entry)));
            framed[0] = closed.push;
            std::copy(level.open.begin(), level.open.end(), framed + 1);
            framed[level.open.size() + 1] = {0, QRTPopMatrix};
            level.open = {framed, level.open.size() + 2};
        }
    }
}

/// Nothing was drawn below it: of a large scene seen from afar most parts are too small.
void QRTDisplayList::GiveBack(const Level& level)
{
    if (level.push.opcode)
        _arena.GiveBackFrom(reinterpret_cast<const void*>(static_cast<std::uintptr_t>(level.push.value)));
    for (const EntryList& entries : {level.open, level.close})
        if (!entries.empty())
            _arena.GiveBackFrom(entries.data());
}

void QRTDisplayList::SetValue(std::uint32_t opcode, std::uint64_t value, Streams streams)
{
    ++_serial;
    // Only the innermost level is searched, so a value of an outer matrix stays untouched. As the
    // erased entry lies at or behind firstValue, the beginnings of the other levels don't shift.
    const std::size_t first = _levels.back().firstValue;
    const auto known = std::find_if(_values.begin() + static_cast<std::ptrdiff_t>(first), _values.end(),
                                    [&](const Value& v) { return v.opcode == opcode && v.streams == streams; });
    if (known != _values.end())
        _values.erase(known);
    // A value set again moves to the end, so values are written in the order in which they were
    // last set. BeginSolid relies on this for its pair.
    _values.push_back({_serial, opcode, value, streams});
}

void QRTDisplayList::AddSpecialState(Streams streams, Operand value, std::uint32_t opcode)
{
    switch (opcode) {
    case QRTPushMatrix4:
    case QRTPushMatrix3:
        OpenMatrix(MatrixBracket(streams), {value, opcode}, streams);
        return;
    case QRTPopMatrix:
        Close(MatrixBracket(streams));
        return;
    case QRTColorWord:
    case QRTLookWord:
    case QRTReferenceValue:
        // These belong to the look of single streams and wait for WriteAttributes. Each step takes
        // the lowest bit and clears it. The bit becomes an index into _streams, so none may stand
        // beyond the last stream.
        for (; streams; streams &= streams - 1) {
            Stream& s = _streams[std::countr_zero(streams)];
            const auto word = static_cast<std::uint32_t>(value);
            if (opcode == QRTReferenceValue)
                s.reference = static_cast<int>(word);
            else
                s.attribute = opcode == QRTColorWord ? QRTGraphicAttributeSet(s.attribute.GetLookWord(), word)
                                                     : QRTGraphicAttributeSet(word, s.attribute.GetColorWord());
        }
        return;
    default:
        SetValue(opcode, value, streams);
    }
}

/// In a full list references belong to single streams.
void QRTDisplayList::AddSpecialState(Operand value, std::uint32_t opcode)
{
    // A reference given to a full list without a stream is dropped.
    if (opcode != QRTReferenceValue && opcode != QRTColorWord && opcode != QRTLookWord)
        AddSpecialState(AllStreams, value, opcode);
    else if (opcode != QRTReferenceValue || _type == QRTReducedDisplayList)
        AddSpecialState(GetOwnStreams(), value, opcode);
}

QRTDisplayList::Streams QRTDisplayList::GetOwnStreams() const
{
    // Only(n) - 1 has the bits 0 to n - 1, so a full list answers the streams from QRTSolids up to
    // the one before QRTFlat.
    return _type == QRTReducedDisplayList ? Only(QRTFurtive) | Only(QRTFlat) : Drawn & (Only(QRTFlat) - 1);
}

void QRTDisplayList::AddState(int stream, Operand value, std::uint32_t opcode)
{
    Stream& s = _streams[stream];
    // The entry lands in whatever the stream has open at the moment, since no brackets are brought
    // up to date.
    s.entries.Add(value, opcode);
    // Keeps the record of the written look in step, which WriteAttributes compares with the wanted
    // one.
    s.written.Follow(value, opcode);
}

void QRTDisplayList::AddState(Operand value, std::uint32_t opcode)
{
    for (Streams left = GetOwnStreams(); left; left &= left - 1)
        AddState(std::countr_zero(left), value, opcode);
}

void QRTDisplayList::AddSpecialGeometry(Operand value, std::uint32_t opcode)
{
    for (Streams left = GetOwnStreams(); left; left &= left - 1)
        AddSpecialGeometry(std::countr_zero(left), value, opcode);
}

/// Streams in which solids are closed.
static constexpr QRTDisplayList::Streams Closed =
    QRTDisplayList::Surfaces | QRTDisplayList::Only(QRTHighlightedInDepth);

void QRTDisplayList::BeginSolid(std::uint32_t key, const QRTGraphicAttributeSet& edges)
{
    // The colour of the edges goes ahead as a pending value, and the solid follows with their look
    // in the upper half and the key in the lower: look 5 and key 7 give 0x0000000500000007.
    SetValue(QRTPendingValue, edges.GetColorWord(), Closed | Only(QRTInDepth));
    SetValue(QRTCutSolid, GetSolidWord(key, edges), Closed | Only(QRTInDepth));
}

void QRTDisplayList::SetWallsOfSolid(std::vector<QRTLeafPiece> pieces, const QRTInternal::SolidWalls& walls)
{
    // Addresses in a deque stay valid when more is appended, and moving the vector keeps its
    // elements in place, so the walls may go on referring to the pieces.
    const KeptWalls& kept = _walls.emplace_back(std::move(pieces), walls);
    SetValue(QRTCutWalls, AsValue(&kept.walls), Closed);
}

void QRTDisplayList::AddDialogState(int isDialog)
{
    if (isDialog)
        Open(Bracket::Dialog, {1, QRTDialog}, {0, QRTDialog});
    else
        Close(Bracket::Dialog);
    _dialogState = isDialog ? 2 : 1;
}

void QRTDisplayList::SetRepViewMode(int mode)
{
    constexpr std::uint32_t None = ~0u;
    // The old mode ends first, so that modes replace each other instead of nesting.
    Close(Bracket::RepViewMode);
    if (mode >= 0)
        Open(Bracket::RepViewMode, {static_cast<std::uint32_t>(mode), QRTRepViewMode}, {None, QRTRepViewMode});
}

void QRTDisplayList::AddRepViewMode(int stream)
{
    // Brings the stream up to date only if a mode is open. The stream still counts as having no
    // geometry.
    if (std::ranges::count(_levels, static_cast<std::uint32_t>(Bracket::RepViewMode), &Level::kind))
        UpdateStateInheritAttribute(stream);
}

void QRTDisplayList::EndStateInheritAttribute(int stream)
{
    CloseLevels(_streams[stream], 1);
    // The counter is never at this value, so the next primitive opens everything again.
    _streams[stream].stateSerial = BaseSerial;
}

void QRTDisplayList::Finish()
{
    // This changes only the notes. The closing entries come from the loop below, so a list read
    // before Finish may have brackets without an end.
    while (_levels.size() > 1)
        Close(_levels.back().kind);
    for (int stream = 0; stream < QRTStreamCount; ++stream)
        EndStateInheritAttribute(stream);
}

// --- Bringing a stream up to date --------------------------------------------------------------------------------------

void QRTDisplayList::UpdateBrackets(Stream& s, Streams bit)
{
    // Comparing from the top is enough: whenever a level closes or is left out, those above it get
    // new serials, so equal serials at one depth mean that all below is equal, too.
    std::size_t common = std::min(s.open.size(), _levels.size());
    while (s.open[common - 1].serial != _levels[common - 1].serial)
        --common;
    CloseLevels(s, common);
    // Of the levels that stay open, only the topmost can have new values, because SetValue adds to
    // the innermost one.
    WriteValues(s, bit, common - 1);
    for (std::size_t i = common; i < _levels.size(); ++i) {
        OpenLevelOf(s, bit, _levels[i]);
        if (_levels[i].isPlayedAgain && s.open.back().isWritten)
            RepeatState(s, bit, i);
        WriteValues(s, bit, i);
    }
    // Further primitives skip this work until something changes.
    s.stateSerial = _serial;
}

void QRTDisplayList::CloseLevels(Stream& s, std::size_t depth)
{
    while (s.open.size() > depth) {
        const OpenLevel& level = s.open.back();
        if (level.isWritten) {
            // The lowest level has an empty list as well, but callers pass a depth of at least 1,
            // so it isn't reached.
            if (level.close.empty())
                s.entries.Add(0, QRTPopMatrix);
            for (const Entry& entry : level.close)
                s.entries.Add(entry.value, entry.opcode);
            // These closing entries carry a colour and a look word of their own, so the stream
            // must write its look again.
            if (!level.close.empty() && level.close.back().opcode == QRTInheritedKinds)
                s.written.isAttributeKnown = false;
        }
        s.open.pop_back();
    }
}

void QRTDisplayList::OpenLevelOf(Stream& s, Streams bit, Level& level)
{
    // This holds even if the level doesn't concern the stream, which keeps a reference to the
    // closing list all the same.
    level.isUsed = true;
    const bool isWritten = level.streams & bit;
    if (isWritten) {
        if (level.push.opcode)
            s.entries.Add(level.push.value, level.push.opcode);
        for (const Entry& entry : level.open)
            s.entries.Add(entry.value, entry.opcode);
        if (std::ranges::any_of(level.open, [](const Entry& entry) { return entry.opcode == QRTColorWord; }))
            s.written.isAttributeKnown = false;
    }
    // Levels that wrote nothing are noted, too. Otherwise the depths of both stacks would no
    // longer match, and UpdateBrackets compares them by index.
    s.open.push_back({.serial = level.serial, .valuesSeen = 0, .close = level.close, .isWritten = isWritten});
}

/// What comes first in a cut must not depend on what came last.
void QRTDisplayList::RepeatState(Stream& s, Streams bit, std::size_t level)
{
    for (std::size_t i = 0; i < level; ++i) {
        // Serials of values are greater than 0, so all that concern this stream are written once
        // more, now inside the cut.
        s.open[i].valuesSeen = 0;
        WriteValues(s, bit, i);
    }
    // Makes the next primitive write look and material again, and the view as well if it needs
    // one, even where they haven't changed.
    s.written.isAttributeKnown = s.written.isMaterialKnown = false;
    s.viewSerial = 0;
    if (s.writtenReference != 0)
        s.entries.Add(static_cast<std::uint32_t>(s.writtenReference), QRTReferenceValue);
}

void QRTDisplayList::WriteValues(Stream& s, Streams bit, std::size_t level)
{
    // A level's values end where those of the next begin: with beginnings 0 and 2 and three
    // values, the lower level has the first two and the upper one the third.
    const std::size_t end = level + 1 < _levels.size() ? _levels[level + 1].firstValue : _values.size();
    for (std::size_t i = _levels[level].firstValue; i < end; ++i) {
        const Value& value = _values[i];
        if (value.serial > s.open[level].valuesSeen && value.streams & bit)
            s.entries.Add(value.value, value.opcode);
    }
    s.open[level].valuesSeen = _serial;
}

void QRTDisplayList::SetLastAttribute(int stream, const QRTGraphicAttributeSet* attribute)
{
    _streams[stream].attribute = QRTGetRecordedLook(*attribute);
}

void QRTDisplayList::InitDLForMaterial(int isCurrent, QRTGraphicMaterial* material)
{
    for (const int stream : {QRTSolids, QRTSurfaces, QRTTransparent}) {
        AddState(stream, material, QRTMaterial);
        // Otherwise the stream keeps the material noted for it, and the next primitive writes that
        // one if it differs.
        if (isCurrent)
            SetCurrentMaterial(stream, material);
    }
    AddState(QRTInDepth, 0, QRTMaterial);
}

void QRTDisplayList::WriteAttributes(Stream& s)
{
    if (!s.written.Has(s.material)) {
        s.entries.Add(AsValue(s.material), QRTMaterial);
        s.written.Set(s.material);
    }
    if (s.reference != s.writtenReference) {
        s.entries.Add(static_cast<std::uint32_t>(s.reference), QRTReferenceValue);
        s.writtenReference = s.reference;
        // Makes colour and look follow each new reference, even if they are the same as before.
        s.written.isAttributeKnown = false;
    }
    if (!s.written.Has(s.attribute)) {
        s.entries.Add(s.attribute.GetColorWord(), QRTColorWord);
        s.entries.Add(s.attribute.GetLookWord(), QRTLookWord);
        const auto is = [&](int stream) { return &s == &_streams[stream]; };
        // The widths of lines tested in depth are gathered as they are written; GetThicknesses
        // answers them.
        if (is(QRTInDepth) || is(QRTHighlightedInDepth) || is(QRTFurtiveInDepth))
            _thicknesses |= std::uint64_t{1} << s.attribute.GetThickness();
        s.written.Set(s.attribute);
    }
}

// --- Views -----------------------------------------------------------------------------------------------------------

void QRTDisplayList::SetView(const QRTViewpoint& viewpoint, const QRTViewport& viewport)
{
    if (_viewCount == _viewpoints.size()) {
        _viewpoints.push_back(nullptr);
        _viewports.push_back(nullptr);
    }
    // Each call within a frame takes a slot of its own, since entries written earlier still lead
    // to the earlier copies.
    viewpoint.Clone(&_viewpoints[_viewCount]);
    viewport.Clone(&_viewports[_viewCount]);
    ++_viewCount;
    ++_viewSerial;
    _hasView = true;
}

void QRTDisplayList::AddViewGeometry(int stream, const void* primitive, std::uint32_t opcode)
{
    // Brackets come before the view: opening a cut makes the stream forget its view, so that
    // FollowView writes it inside. AddGeometry then finds nothing left to bring up to date.
    UpdateStateInheritAttribute(stream);
    FollowView(_streams[stream]);
    AddGeometry(stream, primitive, opcode);
}

void QRTDisplayList::FollowView(Stream& s)
{
    // A stream gets each view once, however many primitives share it. Without a valid view nothing
    // is written.
    if (!_hasView || s.viewSerial == _viewSerial)
        return;
    s.entries.Add(AsValue(_viewpoints[_viewCount - 1]), QRTViewpointCopy);
    s.entries.Add(AsValue(_viewports[_viewCount - 1]), QRTViewportCopy);
    s.viewSerial = _viewSerial;
}

// --- Clipping planes ---------------------------------------------------------------------------------------------------

void QRTDisplayList::SetClippingPlanes(int count, const float* points, const float* normals, int mode)
{
    // Each plane takes three floats in both arrays, so six fill the 18 that are there. Of 8 planes
    // the last two are ignored; with a count of 0 or less nothing is read.
    _clippingPlaneCount = std::clamp(count, 0, MostClippingPlanes);
    _clippingMode = mode;
    std::copy_n(points, 3 * _clippingPlaneCount, _clippingPoints);
    std::copy_n(normals, 3 * _clippingPlaneCount, _clippingNormals);
}

int QRTDisplayList::GetClippingPlanes(const float** points, const float** normals, int* mode) const
{
    *points = _clippingPoints;
    *normals = _clippingNormals;
    *mode = _clippingMode;
    // The arrays belong to the list, so the next SetClippingPlanes changes what the caller sees
    // through these pointers.
    return _clippingPlaneCount;
}
