#pragma once

#include "system/QRTWatched.h"

#include <vector>

class QRTViewpointEditor;

namespace QRTInternal {

/// Keeps viewpoint editors from moving the view, and gives them back what they were allowed before.
class EditorLocks
{
public:
    EditorLocks() = default;
    EditorLocks(const EditorLocks&) = delete;
    EditorLocks& operator=(const EditorLocks&) = delete;
    ~EditorLocks() { Unlock(); }

    void Lock(QRTViewpointEditor* editor, int locks); ///< null is ignored, and who is locked already
    void Unlock();

private:
    struct Locked
    {
        QRTWatched<QRTViewpointEditor> editor;
        int former;
    };
    std::vector<Locked> _locked;
};

} // namespace QRTInternal
