#include "clipping/QRTVisLayerFilter.h"

#include "clipping/QRTVisPublisher.h"
#include "clipping/l_QRTVisLayerFilter.h"
#include "foundation/QRTRepRender.h"
#include "foundation/QRTStreamer.h"

#include <algorithm>

namespace {

QRTLayerTable Invert(const unsigned char shown[1024])
{
    QRTLayerTable hidden;
    std::transform(shown, shown + hidden.size(), hidden.begin(), [](unsigned char isShown) { return !isShown; });
    return hidden;
}

void TakeOver(QRTRepRender& render, const QRTVisFiltersStack& stack)
{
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
    auto* const letter = new l_QRTVisLayerFilter(Invert(shown), mode);
    SetLetter(letter);
    letter->Release();
}

void QRTVisLayerFilter::UpdateLayerFilter(const unsigned char shown[1024])
{
    const auto* const current = static_cast<l_QRTVisLayerFilter*>(GetLetter());
    if (l_QRTVisLayerFilter* const updated = current->Updated(Invert(shown))) {
        SetLetter(updated);
        updated->Release();
    }
}

void QRTVisLayerFilter::GetLayerFilter(unsigned char hidden[1024], QRTVisFilterMergeMode& mode) const
{
    const auto* const letter = static_cast<l_QRTVisLayerFilter*>(GetLetter());
    std::copy(letter->GetTable().begin(), letter->GetTable().end(), hidden);
    mode = letter->GetMode();
}

int QRTVisLayerFilter::IsATypeOfFilter(unsigned type) const
{
    return type == Layer || QRTVisFilter::IsATypeOfFilter(type);
}

// --- Its letter ------------------------------------------------------------------------------------------------------

l_QRTVisLayerFilter::l_QRTVisLayerFilter(const QRTLayerTable& hidden, QRTVisFilterMergeMode mode)
    : _hidden(hidden), _hiddenAtFirst(hidden)
{
    SetMode(mode);
}

void l_QRTVisLayerFilter::SetMode(unsigned mode)
{
    _mode = mode <= QRTLayersReplaceAndExtend ? static_cast<QRTVisFilterMergeMode>(mode) : QRTLayersReplace;
}

const QRTLayerTable& l_QRTVisLayerFilter::GetTable() const
{
    return _mode == QRTLayersReplaceAndExtend ? _hiddenAtFirst : _hidden;
}

l_QRTVisLayerFilter* l_QRTVisLayerFilter::Updated(const QRTLayerTable& hidden) const
{
    if (_mode == QRTLayersMergeAndReplace)
        return new l_QRTVisLayerFilter(hidden, _mode);
    if (_mode != QRTLayersReplaceAndExtend)
        return nullptr;
    auto* const extended = new l_QRTVisLayerFilter(_hiddenAtFirst, _mode);
    std::transform(hidden.begin(), hidden.end(), _hiddenAtFirst.begin(), extended->_hidden.begin(),
                   [](unsigned char isHidden, unsigned char atFirst) { return isHidden || atFirst; });
    return extended;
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
    constexpr const char* section = "QRTVisLayerFilter";
    if (publisher.OpenSection(section) < 0)
        return E_FAIL;
    publisher.PublishData("layers", _hidden.data(), static_cast<int>(_hidden.size()));
    publisher.CloseSection(section);
    return S_OK;
}

HRESULT l_QRTVisLayerFilter::Stream(QRTStreamer& streamer, int withTag)
{
    if (withTag)
        streamer.WriteChar(StreamTag);
    streamer.WriteUChar(GetTable().data(), static_cast<int>(GetTable().size()));
    streamer.WriteUInt(_mode);
    return S_OK;
}

void l_QRTVisLayerFilter::UnStream(QRTStreamer& streamer)
{
    streamer.ReadUChar(_hidden.data(), static_cast<int>(_hidden.size()));
    unsigned mode = 0;
    streamer.ReadUInt(mode);
    SetMode(mode & 7);
    _hiddenAtFirst = _hidden;
}

bool l_QRTVisLayerFilter::Concerns(const QRTRep&, const QRTRepRender&) const
{
    return false;
}
