#pragma once

#include "foundation/QRTBoundedRep.h"

#include <memory>

namespace QRTInternal {
template <class Rep>
class ChildBounds;
}

/// A group of reps, its children, with a matrix that places them all. The same rep may stand in
/// many groups. However many children there are, adding, changing and removing one takes no longer.
/// QRT3DBagRep and QRT2DBagRep are the groups of 3D scenes and of drawings.
template <class Rep, class Matrix>
class QRTBagOfReps : public Rep
{
public:
    using BoundsOfBag = typename Rep::BoundsOfRep;

    QRTBagOfReps();
    explicit QRTBagOfReps(QRTModelIdentificator& identificator, void* controller = nullptr);
    QRTBagOfReps(const QRTBagOfReps& other); ///< it holds the same children, and has a matrix of its own
    QRTBagOfReps& operator=(const QRTBagOfReps& other);
    ~QRTBagOfReps() override;

    void Empty() override;
    void Destroy() override; ///< it ends children too, unless another group holds them
    QRTList<QRTRep>* GetChildren() const override { return &_children; }
    HRESULT AddChild(QRTRep& child) override; ///< E_FAIL: it is here already, above this bag, or of the other dimension
    void RemoveChild(QRTRep& child) override;
    void RemoveChildren(QRTRep& child) override;
    void ForgetChild(QRTRep& child) override;
    void ChildChanged(QRTRep& child) override;
    void ChildLookChanged(QRTRep& child) override;
    void SortGraphicAttributeSet() override;
    void SetHighlightMode(int on, int recursive) override;

    void Draw(QRTRender& render, int inside) override;
    void DrawPath(QRTRender& render, int inside, QRTRepPath& path) override;
    void DrawShading(QRTRender& render, int inside) override;
    void DrawChildren(QRTRender& render, int inside); ///< in the frame of this render
    int IsOkToDraw(QRTRender& render, int inside) override;

    void ComputeBoundingElement(int space) override;
    BoundsOfBag GetNoshowBoundingElement(int& hidden) override;
    BoundsOfBag GetShowBoundingElement() override;

    void SetMatrix(const Matrix& matrix);
    void ResetMatrix();
    const Matrix* GetMatrix() const { return _matrix; } ///< null: there is none

protected:
    void DrawPathWithoutFilter(QRTRender& render, int inside, QRTRepPath* path);
    void UpdateBoundingElement(const BoundsOfBag& bounds); ///< a child grew: so do all above it

    bool IsAbove(const QRTRep& child) const; ///< the child holds this bag, directly or not
    bool Link(QRTRep& child);                ///< false: it was here already
    virtual void ChildAdded(QRTRep& child);  ///< also when it was here already
    void NoteChild(QRTRep& child);           ///< it came or went

    virtual void BeginContent(QRTRender&) {} ///< around each visit of children, with the render that they get
    virtual void EndContent(QRTRender&) {}

    /// Whoever keeps something that follows from the looks below this bag reads them through here, and hears of the next
    /// change. Changes that nobody has read anything since go no further.
    void MarkLooksRead() const { _looksAreRead = true; }
    bool AreLooksRead() const { return _looksAreRead; }

    // For who keeps the leaves below in their order: what is older than its last look, it passes over.
    bool HasItselfChangedSince(std::uint32_t time) const
    {
        return _ownChangeAt > time;
    }                                                                            ///< its place, look or children
    bool HasChangedSince(std::uint32_t time) const { return _changedAt > time; } ///< something below it did
    void NoteOwnChange();
    bool IsPassingOn() const { return _isPassingOn; } ///< its parents hear that something below it changed its look
    /// No other child has changed since then, nor anything below one. Null: several may have, or the bag itself.
    QRTRep* GetOnlyChange(std::uint32_t since) const
    {
        return _othersChangedAt > since || _changedChild == this ? nullptr : _changedChild;
    }
    void SetLeafCount(std::uint32_t count) const;                         ///< of looks that are read; see above
    std::uint32_t GetFormerLeafCount() const { return this->_leafCount; } ///< the last one, however old it is
    /// Those that hang before this bag in the one above. Whoever counts that one sets it; it holds for a bag with one parent.
    void SetLeavesBefore(std::uint32_t count) const { _leavesBefore = count; }
    std::uint32_t GetLeavesBefore() const { return _leavesBefore; }
    bool HasNewCountSince(std::uint32_t time) const { return _newCountAt > time; }

private:
    template <class Visit>
    void WithMatrix(QRTRender& render, Visit visit);
    void Unlink(const QRTRep& child);
    void LetGo(QRTRep& child);
    void PlaceBounds(BoundsOfBag& bounds) const;
    template <class Measure>
    void UniteChildren(int space, Measure measure); ///< placed; 1: of shown ones only

    void NoteBelow(QRTRep& child);

    mutable QRTList<QRTRep> _children;
    QRTRep* _changedChild = nullptr; // the last one that changed, or this bag when one came or went
    // See ChangeTime.h
    std::uint32_t _ownChangeAt = 0, _changedAt = 0, _othersChangedAt = 0; // but for that child
    mutable std::uint32_t _leavesBefore = 0, _newCountAt = 0; // when another count than the last one was found
    bool _wasMeasured = false, _isPassingOn = false;
    mutable bool _looksAreRead = false;
    Matrix* _matrix = nullptr;                                   // counted
    std::unique_ptr<QRTInternal::ChildBounds<Rep>> _childBounds; // of wide bags, from the second time on mostly
};
