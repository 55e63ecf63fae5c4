#pragma once

#include "opengl/sections/CutStack.h"
#include "opengl/sections/KeptSections.h"

#include <memory>
#include <utility>
#include <vector>

namespace QRTInternal {

/// The cuts that are open, and what their content comes for: once to be seen, and then to tell its solids.
/// A cut inside another one closes its own before.
class OpenCuts
{
public:
    explicit OpenCuts(std::shared_ptr<KeptSections> sections) : _sections(std::move(sections)) {}

    void BeginView(const WayToEye& sceneToEye);
    void Open(const QRTSectionTree& tree, const WayToEye& toEye, const QRTSectionTree& inScene);
    void Close();
    bool IsAnyOpen() const { return !_levels.empty(); }
    bool BeginClosing(KeptSections::Kind kind); ///< false: nothing is to be closed here
    void PassOver() { _isSilent = true; }       ///< what comes until this cut closes

    bool IsClosing() const { return !_isSilent && _isClosing; }
    bool IsSilent() const { return _isSilent || _isClosing; } ///< what is no wall of a solid isn't drawn
    bool AreWallsSilent() const { return _isSilent; }

    const CutStack& GetStack() const { return _stack; }
    KeptSections& GetSections() { return *_sections; }

private:
    struct Level
    {
        bool isOpen;    // not one that is left out
        bool wasSilent; // before it
    };

    const std::shared_ptr<KeptSections> _sections; // of the context
    CutStack _stack;
    std::vector<Level> _levels;
    bool _isSilent = false, _isClosing = false;
};

} // namespace QRTInternal
