#pragma once

#include <utility>

class QRTRepWeakRef;

namespace QRTInternal {

/// The reps of a path from the top down, each through its weak reference. Chains that part late share what they have in
/// common, so that a million hits in one assembly keep two reps each:
///
///     link ← link ← link ← last      link: shared, and never changed
///              ↖ link ← last         last: of this chain alone; null when all stand in links
class RepChain
{
public:
    RepChain() = default;
    RepChain(const RepChain& other);
    RepChain& operator=(RepChain other) noexcept
    {
        std::swap(_above, other._above);
        std::swap(_last, other._last);
        return *this;
    }
    ~RepChain();

    int Size() const { return GetLinkCount() + (_last ? 1 : 0); }
    QRTRepWeakRef* operator[](int place) const; ///< null outside
    bool Contains(const QRTRepWeakRef& rep) const;
    void Append(QRTRepWeakRef& rep); ///< takes the caller's reference over
    void RemoveAt(int place);
    RepChain GetBeginning(int count) const; ///< of this many reps, or all

private:
    struct Link
    {
        Link* above;
        QRTRepWeakRef* rep;
        int references, size; // of the chain that ends here
    };
    int GetLinkCount() const { return _above ? _above->size : 0; }

    Link* _above = nullptr;
    QRTRepWeakRef* _last = nullptr;
};

} // namespace QRTInternal
