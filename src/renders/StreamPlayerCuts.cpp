/*
 * Repeats ranges of the stream between calls that open, switch and close a cut on the current
 * render. PlayCut finds the matching closing entry and calls one of the methods for planes,
 * sections or subsections with that range, and these go back to PlayRange for each round. View
 * modes and subsections met during a round leave their traces in member flags, which the enclosing
 * cut reads or sets to choose what the next round draws.
 */
#include "clipping/QRTVisClippingPlanes.h"
#include "renders/StreamPlayer.h"
#include "support/QRTClusterEngine.h"

// What is played more than once: parts that planes or sections cut, and those of their parts with a view mode of their own.

/// Plays all between the entry that opens a cut and the one that closes it.
int QRTDrawRender::Player::PlayCut(void (Player::*play)(int begin, int end), int begin, std::uint32_t closing)
{
    const std::uint32_t opening = _types[begin];
    int end = begin;
    // Cuts of one kind can be nested, so openings are counted. Open, open, close, close at places
    // 3 to 6 count 1, 2, 1, 0, and the cut ends at 6. The entry at `begin` has to be an opening
    // one, or the count is 0 at once. Without a closing entry the cut runs to _count.
    for (int open = 0; end < _count; ++end) {
        open += _types[end] == opening;
        open -= _types[end] == closing;
        if (open == 0)
            break;
    }
    (this->*play)(begin, end);
    return end;
}

// Leaves and whole bags count as primitives, since they draw without an entry for each primitive.
// Sections use this to spare the render a cut with nothing in it, while the other entries are
// still played for their effect on the state.
bool QRTDrawRender::Player::HasPrimitives(int first, int end) const
{
    for (int i = first; i < end; ++i)
        if (QRTIsPrimitive(_types[i]) || _types[i] == QRTLeaves || _types[i] == QRTBagAsAWhole)
            return true;
    return false;
}

/// What planes cut is drawn twice: as it is, then to close the solids that were opened.
void QRTDrawRender::Player::PlayClippingPlanes(int begin, int end)
{
    float* const record = AsPointer<float>(_values[begin]);
    const auto playTwice = [&] {
        GetRender().DrawClippingPlanes(record);
        PlayRange(begin + 1, end);
        GetRender().DrawClippingPlanesPass2(record);
        PlayRange(begin + 1, end);
        GetRender().EndDrawClippingPlanes(record);
    };
    const bool hasOnePlane = QRTVisClippingPlanes::Of(record).count <= 1;
    // An enclosing cut that is already sorting parts keeps control: a nested one plays plainly
    // under its choice, or it would put _viewModes back to Inline too early.
    if (_type != QRTSolids || hasOnePlane || _isInViewMode || _viewModes != ViewModes::Inline) {
        playTwice();
        return;
    }
    _viewModes = ViewModes::Left;
    playTwice();
    _viewModes = ViewModes::One;
    for (int place = begin + 1; place < end; ++place) {
        if (_types[place] != QRTRepViewMode || _values[place] == NoViewMode)
            continue;
        // One full cut for each part with a view mode. The mode is set round both passes, so it
        // also holds for the calls that open and close the cut. _isSkipped starts as true because
        // what comes before the wanted entry was drawn in the Left round.
        _wantedViewMode = place;
        GetRender().SetRepViewMode(_type, AsInt(_values[place]));
        _isSkipped = true;
        playTwice();
        _isSkipped = false;
        GetRender().SetRepViewMode(_type, AsInt(NoViewMode));
    }
    _viewModes = ViewModes::Inline;
}

void QRTDrawRender::Player::PlayCluster(std::uint32_t opcode, std::uint64_t word)
{
    QRTClusterEngine* const engine = QRTClusterEngine::GetClusterEngine();
    if (!engine)
        return;
    if (opcode == QRTClusterBlock) {
        // Zero opens a block and any other word closes it.
        word == 0 ? engine->BeginBlock() : engine->EndBlock();
    } else if (opcode == QRTClusterSphere) {
        // The word is the address of at least four floats, the last of which is also passed by
        // itself.
        const float* const sphere = AsPointer<const float>(word);
        engine->BeginSphere(sphere, sphere[3]);
    } else {
        engine->EndSphere();
    }
}

void QRTDrawRender::Player::PlayViewMode(int i)
{
    const std::uint64_t mode = _values[i];
    const bool isOpening = mode != NoViewMode;
    // In the Left round an opening entry starts a gap and NoViewMode ends it. In a round for one
    // part, with _wantedViewMode at 12 and the closing entry at 15, place 12 clears _isSkipped and
    // 15 sets it again, so just 13 and 14 are drawn.
    switch (_viewModes) {
    case ViewModes::Inline:
        _isInViewMode = isOpening;
        GetRender().SetRepViewMode(_type, AsInt(mode));
        break;
    case ViewModes::Left:
        _isSkipped = isOpening;
        break;
    case ViewModes::One:
        _isSkipped = i != _wantedViewMode;
        break;
    }
}

void QRTDrawRender::Player::PlaySections(int begin, int end)
{
    if (!HasPrimitives(begin, end)) {
        PlayRange(begin + 1, end);
        return;
    }
    auto* const filter = AsPointer<l_QRTVisClippingSectionsFilter>(_values[begin]);
    // Cleared before the first round, which sets it when it meets a subsection with primitives.
    // Subsections make their second passes themselves, so the one here is then left out.
    _hadSubSections = false;
    GetRender().DrawClippingSections(filter);
    PlayRange(begin + 1, end);
    if (_render.IsClippingSectionsPass2Activated() && !_hadSubSections) {
        GetRender().DrawClippingSectionsPass2(filter);
        PlayRange(begin + 1, end);
    }
    GetRender().EndDrawClippingSections(filter);
}

/// A transparent part is cut by itself: its far half, then its near one, and the same for what closes it.
void QRTDrawRender::Player::PlaySubSections(int begin, int end)
{
    if (!HasPrimitives(begin, end)) {
        PlayRange(begin + 1, end);
        return;
    }
    auto* const filter = AsPointer<l_QRTVisClippingSectionsFilter>(_values[begin]);
    _hadSubSections = true;
    GetRender().DrawSubClippingSections(filter, 1);
    PlayRange(begin + 1, end);
    // The range is played once without second passes, and four times with them.
    if (_render.IsClippingSectionsPass2Activated()) {
        GetRender().DrawSubClippingSections(filter, 0);
        PlayRange(begin + 1, end);
        for (const int part : {1, 0}) {
            GetRender().DrawSubClippingSectionsPass2(filter, part);
            PlayRange(begin + 1, end);
        }
    }
    GetRender().EndDrawSubClippingSections(filter);
}
