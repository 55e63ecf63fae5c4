#include "foundation/RepChain.h"

#include "foundation/QRTRepWeakRef.h"

#include <atomic>

namespace QRTInternal {

// Chains that share links may belong to several threads.

RepChain::RepChain(const RepChain& other) : _above(other._above), _last(other._last)
{
    if (_above)
        ++std::atomic_ref(_above->references);
    if (_last)
        _last->AddRef();
}

RepChain::~RepChain()
{
    if (_last)
        _last->Release();
    while (_above && --std::atomic_ref(_above->references) == 0) {
        const Link* const ended = std::exchange(_above, _above->above);
        ended->rep->Release();
        delete ended;
    }
}

QRTRepWeakRef* RepChain::operator[](int place) const
{
    if (place < 0 || place >= Size())
        return nullptr;
    const Link* link = _above;
    if (place == GetLinkCount())
        return _last;
    while (link->size > place + 1)
        link = link->above;
    return link->rep;
}

bool RepChain::Contains(const QRTRepWeakRef& rep) const
{
    const Link* link = _above;
    while (link && link->rep != &rep)
        link = link->above;
    return link || _last == &rep;
}

void RepChain::Append(QRTRepWeakRef& rep)
{
    if (_last)
        _above = new Link{_above, _last, 1, GetLinkCount() + 1};
    _last = &rep;
}

RepChain RepChain::GetBeginning(int count) const
{
    if (count > GetLinkCount())
        return *this;
    RepChain beginning;
    beginning._above = _above;
    while (beginning._above && beginning._above->size > count)
        beginning._above = beginning._above->above;
    if (beginning._above)
        ++std::atomic_ref(beginning._above->references);
    return beginning;
}

void RepChain::RemoveAt(int place)
{
    if (place < 0 || place >= Size())
        return;
    RepChain kept = GetBeginning(place);
    for (int i = place + 1; i < Size(); ++i) {
        QRTRepWeakRef* const next = (*this)[i];
        next->AddRef();
        kept.Append(*next);
    }
    *this = std::move(kept);
}

} // namespace QRTInternal
