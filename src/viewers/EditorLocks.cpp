/*
 * Sets event locks on viewpoint editors and restores the former ones on Unlock, at the latest in
 * the destructor.
 */
#include "viewers/EditorLocks.h"

#include "navigation/QRTViewpointEditor.h"

#include <algorithm>
#include <utility>

using namespace QRTInternal;

void EditorLocks::Lock(QRTViewpointEditor* editor, int locks)
{
    const auto isSame = [editor](const Locked& locked) { return locked.editor.Get() == editor; };
    // A second entry would record our own locks as the former ones.
    if (!editor || std::ranges::any_of(_locked, isSame))
        return;
    _locked.push_back({editor, editor->GetTransformationsEventsLocks()});
    editor->SetTransformationsEventsLocks(locks);
}

void EditorLocks::Unlock()
{
    // The list is emptied first, so a repeated call restores nothing; editors that are gone are
    // skipped.
    for (const Locked& locked : std::exchange(_locked, {}))
        if (locked.editor)
            locked.editor->SetTransformationsEventsLocks(locked.former);
}
