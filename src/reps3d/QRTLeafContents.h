#pragma once

#include "basics/NumberTable.h"
#include "foundation/QRTRep.h"
#include "reps3d/QRTLeafBlock.h"
#include "reps3d/QRTLeafForm.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

class QRTGraphicMaterial;

namespace QRTInternal {

/// True: what the rep draws can be told without a visit, apart from these kinds of inheritance.
bool IsSimple(const QRTRep& rep, unsigned inheritance);

/// How a piece of a part is drawn in this form of the view: its stream, its look, and whether as wires. Nothing: it doesn't show.
std::optional<QRTLeafPiece> ShowPiece(const QRTLeafPiece& piece, const QRTLeafForm& form, MaterialKind material);

/// What reps draw in a form of the view. Thousands of bags place the same shapes: while one walk goes over the scene each is
/// asked once, and blocks share the answer.
class LeafContents
{
public:
    using Content = std::shared_ptr<const QRTLeafBlock::Content>;

    class Walk;

    /// What the rep draws. Null: only a visit can tell.
    static Content Get(const QRTRep& rep, const QRTLeafForm& form, const QRTGraphicMaterial* material);
    static void Forget() ///< call it when something changes during the walk
    {
        if (_current)
            _current->_kept.clear();
    }

private:
    struct Kept
    {
        QRTLeafForm form;
        NumberTable numbers = {}; // by the rep and the kind of its material
        std::vector<Content> contents = {};
    };
    LeafContents() = default;
    Kept& Find(const QRTLeafForm& form);

    std::vector<Kept> _kept;
    static thread_local LeafContents* _current;
};

/// As long as such an object lives, answers are kept for this thread.
class LeafContents::Walk
{
public:
    Walk() : _outer(std::exchange(_current, &_contents)) {}
    Walk(const Walk&) = delete;
    Walk& operator=(const Walk&) = delete;
    ~Walk() { _current = _outer; }

private:
    LeafContents* const _outer;
    LeafContents _contents;
};

} // namespace QRTInternal
