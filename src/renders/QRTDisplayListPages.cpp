#include "renders/QRTDisplayList.h"
#include "reps2d/QRTSheetPage.h"

#include <iterator>

// Pages of drawings. One entry stands for those that follow each other; written out, a stream holds what a visit of each
// child would record.

/// What comes after it writes its look anew.
void QRTDisplayList::AddPage(int stream, const QRTSheetRun& page)
{
    page.page->AddRef();
    const auto number = static_cast<std::uint32_t>(_pages.size());
    _pages.push_back(page);
    Stream& s = _streams[stream];
    if (s.stateSerial != _serial)
        UpdateBrackets(s, Only(stream));
    FollowView(s); // for primitives that depend on it, once they are written out
    s.geometry = _dialogState;
    s.hasLeaves = true;
    s.written.isAttributeKnown = false;
    Entries& entries = s.entries;
    if (!entries.size || entries.types[entries.size - 1] != QRTSheetPages ||
        !QRTLeafRuns::Extend(entries.values[entries.size - 1], number))
        entries.Add(QRTLeafRuns{number, 1}.AsValue(), QRTSheetPages);
}

void QRTDisplayList::WritePage(Entries& entries, Written& written, const QRTSheetRun& run)
{
    const QRTSheetPage& page = *run.page;
    const QRTSheetPage::Look* last = nullptr; // whose inheritance is open
    const auto inherit = [&](const QRTSheetPage::Look& look, int kind) {
        entries.Add(look.lent.GetColorWord(), QRTColorWord);
        entries.Add(look.lent.GetLookWord(), QRTInheritedLookWord);
        entries.Add(static_cast<std::uint32_t>(kind), QRTInheritedKinds);
        written.isAttributeKnown = false;
    };
    const auto close = [&] {
        for (auto kind = std::rbegin(QRTInheritance::OpeningOrder);
             last && kind != std::rend(QRTInheritance::OpeningOrder); ++kind)
            if (last->inheritance & *kind)
                inherit(*last, 2 * *kind);
        last = nullptr;
    };
    for (const QRTSheetPage::Piece& piece : page.pieces) {
        if (page.groups[piece.group].IsTooSmall(run.smallest, run.millimetre))
            continue;
        const QRTSheetPage::Look& look = page.looks[piece.look];
        if (!last || last->inheritance != look.inheritance || !(last->lent == look.lent)) {
            close();
            for (const int kind : QRTInheritance::OpeningOrder)
                if (look.inheritance & kind)
                    inherit(look, kind);
            last = &look;
        }
        if (!written.Has(look.attributes)) {
            entries.Add(look.attributes.GetColorWord(), QRTColorWord);
            entries.Add(look.attributes.GetLookWord(), QRTLookWord);
            written.Set(look.attributes);
        }
        entries.Add(AsValue(piece.primitive), piece.opcode);
    }
    close();
}
