#pragma once

#include "navigation/QRTViewpointEditor.h"
#include "system/QRTWatched.h"

#include <utility>
#include <vector>

namespace QRTInternal {

/// Keeps viewpoint editors from moving the view, and gives them back what they were allowed before.
class EditorLocks
{
public:
    EditorLocks() = default;
    EditorLocks(const EditorLocks&) = delete;
    EditorLocks& operator=(const EditorLocks&) = delete;
    ~EditorLocks() { Unlock(); }

    void Lock(QRTViewpointEditor* editor, int locks) ///< null is ignored, and who is locked already
    {
        const auto isSame = [editor](const Locked& locked) { return locked.editor.Get() == editor; };
        if (!editor || std::any_of(_locked.begin(), _locked.end(), isSame))
            return;
        _locked.push_back({editor, editor->GetTransformationsEventsLocks()});
        editor->SetTransformationsEventsLocks(locks);
    }

    void Unlock()
    {
        for (const Locked& locked : std::exchange(_locked, {}))
            if (locked.editor)
                locked.editor->SetTransformationsEventsLocks(locked.former);
    }

private:
    struct Locked
    {
        QRTWatched<QRTViewpointEditor> editor;
        int former;
    };
    std::vector<Locked> _locked;
};

} // namespace QRTInternal
