#pragma once

#include "system/QRTRef.h"

#include <vector>

namespace QRTInternal {

/// The last views that a viewer has shown. The user goes back and forth in them; a view that is saved meanwhile takes the
/// place of those that he went back from.
template <class Viewpoint>
class ViewpointHistory
{
public:
    void Save(const Viewpoint& viewpoint)
    {
        _views.resize(_views.size() - _stepsBack);
        _stepsBack = 0;
        if (_views.size() == Most)
            _views.erase(_views.begin());
        _views.push_back(QRTMake<Viewpoint>(viewpoint));
    }

    /// The view that the user stands at in the history.
    bool IsShown(const Viewpoint& viewpoint) const { return !_views.empty() && GetShown().ShowsSameAs(viewpoint); }
    bool HasPrevious() const { return _stepsBack + 1 < _views.size(); }
    bool HasNext() const { return _stepsBack > 0; }

    const Viewpoint& GoBack() ///< only where there is a previous one
    {
        ++_stepsBack;
        return GetShown();
    }
    const Viewpoint& GoForth() ///< only where there is a next one
    {
        --_stepsBack;
        return GetShown();
    }

private:
    static constexpr std::size_t Most = 20;

    const Viewpoint& GetShown() const { return *_views[_views.size() - 1 - _stepsBack]; }

    std::vector<QRTRef<Viewpoint>> _views; // the oldest one first
    std::size_t _stepsBack = 0;            // from the newest one
};

} // namespace QRTInternal
