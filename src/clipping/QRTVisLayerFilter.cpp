/*
 * Hides layers by a table of 1024 flags that callers give as shown and the letter keeps as hidden.
 * Creating, modifying or updating a filter builds a new letter and sets it, leaving the table of
 * the former one as it was. During a walk, Push puts the table on the stack, merged or not, and
 * Pop takes it off; both then pass the table in force to the render. The letter doesn't push
 * itself, so it acts through that table alone.
 */
#include "clipping/QRTVisLayerFilter.h"

#include "clipping/QRTVisPublisher.h"
#include "clipping/l_QRTVisLayerFilter.h"
#include "foundation/QRTRepRender.h"
#include "streams/QRTStreamer.h"
#include "streams/RecordTags.h"

#include <algorithm>

namespace {

QRTLayerTable Invert(const unsigned char shown[1024])
{
    // Null leaves the table at zero, which hides nothing. Otherwise 0 becomes 1, and any other
    // value becomes 0.
    QRTLayerTable hidden{};
    if (shown)
        std::transform(shown, shown + hidden.size(), hidden.begin(), [](unsigned char isShown) { return !isShown; });
    return hidden;
}

void TakeOver(QRTRepRender& render, const QRTVisFiltersStack& stack)
{
    // After the last pop this is all zeros, which replaces the former table in the render.
    QRTLayerTable inForce;
    stack.GetLayerFilter(inForce.data());
    render.SetLayersFilter(inForce.data());
}

} // namespace

// --- The filter ------------------------------------------------------------------------------------------------------

QRTVisLayerFilter* QRTVisLayerFilter::Create(const unsigned char shown[1024], QRTVisFilterMergeMode mode)
{
    auto* const filter = new QRTVisLayerFilter;
    filter->Modify(shown, mode);
    return filter;
}

void QRTVisLayerFilter::Modify(const unsigned char shown[1024], QRTVisFilterMergeMode mode)
{
    l_QRTVisLayerFilter* const letter = l_QRTVisLayerFilter::Create(shown, mode);
    SetLetter(letter);
    letter->Release();
}

void QRTVisLayerFilter::UpdateLayerFilter(const unsigned char shown[1024])
{
    const auto* const current = static_cast<l_QRTVisLayerFilter*>(GetLetter());
    if (l_QRTVisLayerFilter* const updated = current->Updated(shown)) {
        SetLetter(updated);
        updated->Release();
    }
}

void QRTVisLayerFilter::GetLayerFilter(unsigned char hidden[1024], QRTVisFilterMergeMode& mode) const
{
    const auto* const letter = static_cast<l_QRTVisLayerFilter*>(GetLetter());
    // These flags mean hidden, the reverse of what Modify takes, so they can't be passed back as
    // they are.
    std::copy(letter->GetTable().begin(), letter->GetTable().end(), hidden);
    mode = letter->GetMode();
}

// --- Its letter ------------------------------------------------------------------------------------------------------

l_QRTVisLayerFilter* l_QRTVisLayerFilter::Create(const unsigned char shown[1024], QRTVisFilterMergeMode mode)
{
    auto* const letter = new l_QRTVisLayerFilter;
    letter->Build(Invert(shown), mode);
    return letter;
}

void l_QRTVisLayerFilter::Build(const QRTLayerTable& hidden, unsigned mode)
{
    _hidden = _hiddenAtFirst = hidden;
    // A number above QRTLayersReplaceAndExtend, which a stream may hold, falls back to plain
    // replacing.
    _mode = mode <= QRTLayersReplaceAndExtend ? static_cast<QRTVisFilterMergeMode>(mode) : QRTLayersReplace;
}

const QRTLayerTable& l_QRTVisLayerFilter::GetTable() const
{
    return _mode == QRTLayersReplaceAndExtend ? _hiddenAtFirst : _hidden;
}

l_QRTVisLayerFilter* l_QRTVisLayerFilter::Updated(const unsigned char shown[1024]) const
{
    // The other modes keep their table; null tells the caller to leave the present letter in
    // place.
    if (_mode != QRTLayersMergeAndReplace && _mode != QRTLayersReplaceAndExtend)
        return nullptr;
    l_QRTVisLayerFilter* const updated = Create(shown, _mode);
    if (_mode == QRTLayersReplaceAndExtend) {
        // Each update starts from the first table, so updates don't pile up: if the first hides
        // layer 5, an update that hides 7 gives 5 and 7, and the next one that hides 9 gives 5 and
        // 9.
        for (std::size_t i = 0; i < _hidden.size(); ++i)
            updated->_hidden[i] = updated->_hidden[i] || _hiddenAtFirst[i];
        updated->_hiddenAtFirst = _hiddenAtFirst;
    }
    return updated;
}

void l_QRTVisLayerFilter::Push(QRTRepRender& render, QRTVisFiltersStack& stack)
{
    const bool merges = _mode == QRTLayersMerge || _mode == QRTLayersMergeAndReplace;
    stack.PushLayerFilter(_hidden.data(), merges ? QRTVisFiltersStack::MergeLayers : QRTVisFiltersStack::ReplaceLayers);
    TakeOver(render, stack);
}

void l_QRTVisLayerFilter::Pop(QRTRepRender& render, QRTVisFiltersStack& stack)
{
    stack.PopLayerFilter();
    TakeOver(render, stack);
}

HRESULT l_QRTVisLayerFilter::Publish(QRTVisPublisher& publisher)
{
    constexpr const char* Section = "QRTVisLayerFilter";
    if (publisher.OpenSection(Section) < 0)
        return E_FAIL;
    publisher.PublishData("layers", _hidden.data(), static_cast<int>(_hidden.size()));
    publisher.CloseSection(Section);
    return S_OK;
}

HRESULT l_QRTVisLayerFilter::Stream(QRTStreamer& streamer, int withTag)
{
    if (withTag)
        streamer.WriteUChar(QRTRecordTag::LayerFilter);
    // In the extending mode this is the first table, so layers that an update added aren't
    // written.
    streamer.WriteUChar(GetTable().data(), static_cast<int>(GetTable().size()));
    streamer.WriteUInt(_mode);
    return S_OK;
}

void l_QRTVisLayerFilter::UnStream(QRTStreamer& streamer)
{
    QRTLayerTable hidden{};
    streamer.ReadUChar(hidden.data(), static_cast<int>(hidden.size()));
    unsigned mode = 0;
    streamer.ReadUInt(mode);
    Build(hidden, mode & 7);
}

bool l_QRTVisLayerFilter::Concerns(const QRTRep&, const QRTRepRender&) const
{
    return false;
}
