#pragma once

#include <array>
#include <utility>

class QRTRepWeakRef;

namespace QRTInternal {

/// The reps of a path from the top down, each through its weak reference. Chains that part late share what they have in
/// common, so that a million hits in one assembly keep two reps each:
///
///     link ← link ← own, own      links: shared, and never changed
///              ↖ own, own         own: the last reps, of this chain alone
class RepChain
{
public:
    RepChain() = default;
    RepChain(const RepChain& other);
    RepChain& operator=(RepChain other) noexcept
    {
        std::swap(_above, other._above);
        std::swap(_own, other._own);
        return *this;
    }
    ~RepChain();

    int Size() const { return GetLinkCount() + GetOwnCount(); }
    QRTRepWeakRef* operator[](int place) const; ///< null outside
    bool Contains(const QRTRepWeakRef& rep) const;
    /// True: one was copied from the other, and neither has changed since.
    bool IsCopyOf(const RepChain& other) const { return _above == other._above && _own == other._own; }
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
    int GetOwnCount() const { return _own[1] ? 2 : _own[0] ? 1 : 0; }

    Link* _above = nullptr;
    std::array<QRTRepWeakRef*, 2> _own{}; // null behind the last one
};

} // namespace QRTInternal
