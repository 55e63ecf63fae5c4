#pragma once

#include "system/QRTResult.h"

class QRTRep;
class QRTVizSurfacicRepProxy;

namespace QRTInternal {

/// Brings the bodies of one scene file behind the pictures. Counted: the file's rep and its light forms hold it, and it holds the file open.
class BodyLoader
{
public:
    static BodyLoader*
    Open(const char* path,
         HRESULT& result); ///< null: no scene file. An open one stays as it is, also when another takes its place
    void AddRef();
    void Release();
    QRTRep* Read(int position, QRTVizSurfacicRepProxy&); ///< the whole body, the caller's; null: damaged
    void Enter(QRTVizSurfacicRepProxy&);
    void Leave(QRTVizSurfacicRepProxy&);
    bool
    Continue(); ///< the scene's thread, between two frames: puts in place what was read, and sends workers for what views wanted, the largest first. False: nothing to do
    int GetDamagedCount() const;
};

} // namespace QRTInternal
