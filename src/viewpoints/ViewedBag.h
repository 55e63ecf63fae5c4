#pragma once

#include "foundation/DeepTrees.h"
#include "foundation/QRTBoundedRep.h"

#include <optional>

namespace QRTInternal {

class SearchedBag : public NestedBag<SearchedBag>
{};

/// What a viewpoint shows. The bounds of a bag leave out what is hidden below it; whoever looks into the no-show space sees
/// that too.
template <class Bag>
class ViewedBag : public Bag
{
public:
    using Bounds = typename Bag::BoundsOfBag;

    const Bounds& Measure(int showSpace)
    {
        const Bounds& shown = this->GetBoundingElement();
        if (showSpace)
            return shown;
        if (!_withHidden) {
            _withHidden = MeasureHidden(*this);
            *_withHidden += shown;
        }
        return *_withHidden;
    }

    /// Call it after `RemoveChildren`, which tells nobody: whoever watches the scene hears of all that went.
    void EndRemoveChildren()
    {
        SetInvalid();
        this->GetBoundingElement();
    }

private:
    /// Placed as the bag is. All that it has measured tells of its next change.
    static Bounds MeasureHidden(const Bag& bag)
    {
        Bounds hidden;
        if (SearchedBag::IsDeepest()) // it isn't drawn either
            return hidden;
        const SearchedBag nested;
        for (QRTRep* const child : *bag.GetChildren()) {
            const Bounds& shown = static_cast<QRTBoundedRep<Bounds>&>(*child).GetBoundingElement();
            if (child->IsHidden())
                hidden += shown;
            if (child->GetChildren() && child->IsAKindOf(Bag::MetaObject()))
                hidden += MeasureHidden(static_cast<const Bag&>(*child));
        }
        if (bag.GetMatrix())
            hidden *= *bag.GetMatrix();
        return hidden;
    }

    void SetInvalid() override
    {
        _withHidden.reset();
        Bag::SetInvalid();
    }

    std::optional<Bounds> _withHidden; // until the next change
};

} // namespace QRTInternal
