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
        _steps.resize(_steps.size() - _stepsBack);
        _stepsBack = 0;
        if (_steps.size() == Most)
            _steps.erase(_steps.begin());
        _steps.push_back({QRTMake<Viewpoint>(viewpoint)});
    }

    /// True: there is no new step, for the user sees no difference to the one that he stands at.
    bool TakeTarget(const Viewpoint& viewpoint)
    {
        if (_steps.empty() || !viewpoint.DiffersInTargetAlone(GetShown()))
            return false;
        _steps[_steps.size() - 1 - _stepsBack].view->SetFocus(viewpoint.GetFocusDistance());
        return true;
    }

    // Steps that no picture has shown yet: the newest ones
    void NoteUnseen(const Viewpoint& saved)
    {
        if (IsShown(saved))
            _steps.back().isUnseen = true;
    }
    /// Until the first picture the host only sets up the camera, in as many steps as it likes.
    void NotePicture()
    {
        if (!_hasBegun && !_steps.empty() && _stepsBack == 0) {
            _steps.back().isUnseen = false;
            std::erase_if(_steps, [](const Step& step) { return step.isUnseen; });
        }
        _hasBegun = !_steps.empty();
        for (auto step = _steps.rbegin(); step != _steps.rend() && step->isUnseen; ++step)
            step->isUnseen = false;
    }
    void ForgetUnseen()
    {
        while (_stepsBack == 0 && !_steps.empty() && _steps.back().isUnseen)
            _steps.pop_back();
    }

    /// The view that the user stands at in the history.
    bool IsShown(const Viewpoint& viewpoint) const { return !_steps.empty() && GetShown().ShowsSameAs(viewpoint); }
    bool HasPrevious(bool isOneComing) const { return _stepsBack + 1 < _steps.size() + isOneComing; }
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
    struct Step
    {
        QRTRef<Viewpoint> view;
        bool isUnseen = false;
    };
    static constexpr std::size_t Most = 20;

    const Viewpoint& GetShown() const { return *_steps[_steps.size() - 1 - _stepsBack].view; }

    std::vector<Step> _steps;   // the oldest one first
    std::size_t _stepsBack = 0; // from the newest one
    bool _hasBegun = false;     // a picture has shown one
};

} // namespace QRTInternal
