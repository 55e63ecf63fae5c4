/*
 * Records pages of drawings as single entries and expands them into the primitives of their
 * pieces. AddPage stores the page and merges neighbouring numbers into one entry; on expansion
 * WritePage runs a PageWriter over the pieces. The writer keeps at most one lent look and one
 * group matrix open, with the matrix inside the look, and changes them only when a piece needs
 * others. At the end of a page both are closed, so the entries that follow stand in the frame that
 * held before it.
 */
#include "geometry/QRT4x4Matrix.h"
#include "renders/QRTDisplayList.h"
#include "reps2d/QRTSheetPage.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT2DViewport.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRT3DViewport.h"

#include <iterator>

// Pages of drawings. One entry stands for those that follow each other; written out, a stream holds what a visit of each
// child would record.

/// What comes after it writes its look anew.
void QRTDisplayList::AddPage(int stream, const QRTSheetRun& page)
{
    // Balanced by the Release in ReleaseLeaves, once for each entry of _pages.
    page.page->AddRef();
    const auto number = static_cast<std::uint32_t>(_pages.size());
    _pages.push_back(page);
    Stream& s = _streams[stream];
    if (s.stateSerial != _serial)
        UpdateBrackets(s, Only(stream));
    FollowView(s); // for primitives that depend on it, once they are written out
    s.geometry = _dialogState;
    s.hasLeaves = true;
    // The material stays known, because a page writes looks but no material.
    s.written.isAttributeKnown = false;
    Entries& entries = s.entries;
    if (!entries.size || entries.types[entries.size - 1] != QRTSheetPages ||
        !QRTLeafRuns::Extend(entries.values[entries.size - 1], number))
        entries.Add(QRTLeafRuns{number, 1}.AsValue(), QRTSheetPages);
}

/// Writes what brackets would stand around each primitive: what its bag lends, and the matrix that places it.
class QRTDisplayList::PageWriter
{
public:
    // Remembers the viewpoint and viewport in force before the page, to which PutUnder returns
    // after each placed group.
    PageWriter(const QRTDisplayList& list, Entries& entries, Written& written)
        : _list(list), _entries(entries), _written(written), _viewpoint(written.viewpoint), _viewport(written.viewport)
    {}

    void Write(const QRTSheetRun& run)
    {
        const QRTSheetPage& page = *run.page;
        for (const QRTSheetPage::Piece& piece : page.pieces) {
            const QRTSheetPage::Group& group = page.groups[piece.group];
            if (group.IsTooSmall(run.smallest, run.millimetre))
                continue;
            const QRTSheetPage::Look& look = page.looks[piece.look];
            // Lenders are compared by what they lend and not by address, so equal looks share one
            // bracket. The matrix is popped before the lender changes, because it stands inside
            // that bracket.
            if (!_lender || _lender->inheritance != look.inheritance || !(_lender->lent == look.lent)) {
                PutUnder(nullptr);
                Inherit(&look);
            }
            PutUnder(group.IsPlaced() ? &group : nullptr);
            if (!_written.Has(look.attributes)) {
                _entries.Add(look.attributes.GetColorWord(), QRTColorWord);
                _entries.Add(look.attributes.GetLookWord(), QRTLookWord);
                _written.Set(look.attributes);
            }
            _entries.Add(AsValue(piece.primitive), piece.opcode);
        }
        // The same order as above: first the matrix, then what was lent.
        PutUnder(nullptr);
        Inherit(nullptr);
    }

private:
    // Closes the kinds of the old lender in reverse order and then opens those of the new one;
    // null on either side skips that half. The look becomes unknown, so the next piece writes its
    // own even if it is unchanged.
    void Inherit(const QRTSheetPage::Look* lender)
    {
        const auto add = [this](const QRTSheetPage::Look& look, int kinds) {
            _entries.Add(look.lent.GetColorWord(), QRTColorWord);
            _entries.Add(look.lent.GetLookWord(), QRTInheritedLookWord);
            _entries.Add(static_cast<std::uint32_t>(kinds), QRTInheritedKinds);
            _written.isAttributeKnown = false;
        };
        for (auto kind = std::rbegin(QRTInheritance::OpeningOrder);
             _lender && kind != std::rend(QRTInheritance::OpeningOrder); ++kind)
            if (_lender->inheritance & *kind)
                add(*_lender, 2 * *kind);
        for (const int kind : QRTInheritance::OpeningOrder)
            if (lender && lender->inheritance & kind)
                add(*lender, kind);
        _lender = lender;
    }

    /// Null: the frame of the page.
    void PutUnder(const QRTSheetPage::Group* group)
    {
        // Groups are compared by address: pieces in A, A, B push A once, then pop it and push B.
        if (group == _placed)
            return;
        if (_placed)
            _entries.Add(0, QRTPopMatrix);
        _placed = group;
        if (!group) {
            // The pop restores only the matrix, so the views of the page must be told again.
            Tell(_viewpoint, _viewport);
            return;
        }
        const QRT3x3Matrix matrix = group->GetMatrix();
        const bool is3D = _viewpoint && _viewpoint->Is3D();
        // The matrix is made in the arena of the list because the entry holds only its address.
        // Without a viewpoint the flat 3x3 form is used.
        if (is3D)
            _entries.Add(AsValue(_list._arena.Make<QRT4x4Matrix>(matrix.GetInSpace())), QRTPushMatrix4);
        else
            _entries.Add(AsValue(_list._arena.Make<QRT3x3Matrix>(matrix)), QRTPushMatrix3);
        if (!_viewpoint || !_viewport)
            return;
        QRTViewpoint* viewpoint = nullptr;
        QRTViewport* viewport = nullptr;
        // The views of the page stay unchanged; copies are adapted and kept in _keptViews, since
        // the entries point at them.
        _viewpoint->Clone(&viewpoint);
        _viewport->Clone(&viewport);
        _list._keptViews.push_back(QRTRef<QRTBaseUnknown>::Take(viewpoint));
        _list._keptViews.push_back(QRTRef<QRTBaseUnknown>::Take(viewport));
        // The inverse carries the view into the coordinates of the group: if the group is shifted
        // by 10, the view is shifted by -10, and point 12 of the page is point 2 of the group.
        if (is3D) {
            QRT4x4Matrix inverse;
            matrix.GetInSpace().GetInvertedMatrix(inverse);
            static_cast<QRT3DViewpoint&>(*viewpoint) *= inverse;
            static_cast<QRT3DViewport&>(*viewport) *= inverse;
        } else {
            const QRT3x3Matrix inverse = matrix.GetInvertedMatrix();
            static_cast<QRT2DViewpoint&>(*viewpoint) *= inverse;
            static_cast<QRT2DViewport&>(*viewport) *= inverse;
        }
        Tell(viewpoint, viewport);
    }
    void Tell(const QRTViewpoint* viewpoint, const QRTViewport* viewport)
    {
        // These entries bypass Follow, so Written keeps the views of the page while a group is
        // open.
        _entries.Add(AsValue(viewpoint), QRTViewpointCopy);
        _entries.Add(AsValue(viewport), QRTViewportCopy);
    }

    const QRTDisplayList& _list;
    Entries& _entries;
    Written& _written;
    const QRTViewpoint* const _viewpoint; // where the page stands
    const QRTViewport* const _viewport;
    const QRTSheetPage::Look* _lender = nullptr;
    const QRTSheetPage::Group* _placed = nullptr;
};

// Each run gets a new writer, so no lender or group carries over; only Written does.
void QRTDisplayList::WritePage(Entries& entries, Written& written, const QRTSheetRun& run) const
{
    PageWriter(*this, entries, written).Write(run);
}
