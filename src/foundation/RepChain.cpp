/*
 * Stores a path as shared links followed by one or two reps of the chain's own. Append moves the
 * older of these into a new link when both places are taken; copies count only the last link, and
 * removal builds a new chain from a shared beginning. Each link and each own place holds one
 * reference to its rep.
 */
#include "foundation/RepChain.h"

#include "basics/BulkHeap.h"
#include "foundation/QRTRepWeakRef.h"

#include <atomic>

namespace QRTInternal {

// Chains that share links may belong to several threads.

RepChain::RepChain(const RepChain& other) : _above(other._above), _own(other._own)
{
    if (_above)
        ++std::atomic_ref(_above->references);
    for (QRTRepWeakRef* const rep : _own)
        if (rep)
            rep->AddRef();
}

RepChain::~RepChain()
{
    for (QRTRepWeakRef* const rep : _own)
        if (rep)
            rep->Release();
    // A link holds one count on the link above it, so the walk stops at the first one that another
    // chain or link still uses.
    while (_above && --std::atomic_ref(_above->references) == 0) {
        Link* const ended = std::exchange(_above, _above->above);
        ended->rep->Release();
        BulkHeap::Delete(ended);
    }
}

QRTRepWeakRef* RepChain::operator[](int place) const
{
    if (place < 0 || place >= Size())
        return nullptr;
    if (place >= GetLinkCount())
        return _own[place - GetLinkCount()];
    const Link* link = _above;
    while (link->size > place + 1)
        link = link->above;
    return link->rep;
}

bool RepChain::Contains(const QRTRepWeakRef& rep) const
{
    const Link* link = _above;
    while (link && link->rep != &rep)
        link = link->above;
    return link || _own[0] == &rep || _own[1] == &rep;
}

void RepChain::Append(QRTRepWeakRef& rep)
{
    if (_own[1]) {
        // No count changes: the link takes over this chain's hold on the old links and on the rep.
        // Appending a, b, c leaves a in a link of size 1, and b, c as own.
        _above = new (BulkHeap::New(sizeof(Link))) Link{_above, _own[0], 1, GetLinkCount() + 1};
        _own[0] = std::exchange(_own[1], nullptr);
    }
    _own[GetOwnCount()] = &rep;
}

RepChain RepChain::GetBeginning(int count) const
{
    RepChain beginning;
    beginning._above = _above;
    while (beginning._above && beginning._above->size > count)
        beginning._above = beginning._above->above;
    if (beginning._above)
        ++std::atomic_ref(beginning._above->references);
    // With three links, two own reps and a count of 4, all links are shared and one own rep is
    // added.
    for (QRTRepWeakRef* const rep : _own)
        if (rep && beginning.Size() < count) {
            rep->AddRef();
            beginning.Append(*rep);
        }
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
