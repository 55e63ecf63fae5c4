#include "opengl/sections/OpenCuts.h"

namespace QRTInternal {

void OpenCuts::BeginView(const WayToEye& sceneToEye)
{
    _stack.Clear();
    _levels.clear();
    _sections->BeginView(sceneToEye);
    _isSilent = _isClosing = false;
}

void OpenCuts::Open(const QRTSectionTree& tree, const WayToEye& toEye, const QRTSectionTree& inScene)
{
    _levels.push_back({!_isSilent, _isSilent});
    if (!_isSilent)
        _stack.Push(tree, toEye, inScene);
    _isSilent |= _isClosing; // it has closed its own before
}

void OpenCuts::Close()
{
    _isClosing &= _isSilent; // else it was this one
    if (_levels.back().isOpen)
        _stack.Pop();
    _isSilent = _levels.back().wasSilent;
    _levels.pop_back();
}

bool OpenCuts::BeginClosing(KeptSections::Kind kind)
{
    _isSilent |= _isClosing; // a cut within one that is being closed has closed its own before
    if (_isSilent)
        return false;
    _isClosing = true;
    _sections->BeginSolids(_stack.GetNodes(), kind);
    return true;
}

} // namespace QRTInternal
