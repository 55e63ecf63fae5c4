#pragma once

#include <vector>

class QRTRep;

namespace QRTInternal {

/// One of the bags that this thread works on, one inside the other. Models have some ten levels; a tree that goes on for
/// thousands must not overflow the stack. Each kind of work counts for itself.
template <class Work>
class NestedBag
{
public:
    NestedBag() { ++depth; }
    NestedBag(const NestedBag&) = delete;
    NestedBag& operator=(const NestedBag&) = delete;
    ~NestedBag() { --depth; }

    static bool IsDeepest() { return depth >= Deepest; } ///< what hangs below needs another way

protected:
    static constexpr int Deepest = 1000;
    static inline thread_local int depth = 0;
};

/// Deeper bags are measured from the bottom.
class MeasuredBag : public NestedBag<MeasuredBag>
{
public:
    static void MeasureFromBelow(QRTRep& top);
};

/// Deeper bags aren't drawn, which is logged once.
class DrawnBag : public NestedBag<DrawnBag>
{
public:
    static void ReportRest();
};

/// Deeper children end with the outermost bag.
class DestroyedBag : public NestedBag<DestroyedBag>
{
public:
    DestroyedBag();
    ~DestroyedBag();

    static void Destroy(QRTRep& child);

private:
    static inline thread_local DestroyedBag* _outermost = nullptr;
    std::vector<QRTRep*> _waiting; // of the outermost bag
};

} // namespace QRTInternal
