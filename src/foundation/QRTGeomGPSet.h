#pragma once

#include "geometry/QRTGeomType.h"
#include "looks/QRTGraphicAttributeSet.h"
#include "system/QRTResult.h"

#include <memory>
#include <vector>

class QRTGraphicPrimitive;

/// The primitives of one kind that a body has, with their looks. The sets of a body form a chain, sorted by their kind. The first
/// set ends all others. A set takes over the primitives and looks that it gets.
class QRTGeomGPSet
{
public:
    /// Makes the kind of set that fits: points, lines and faces have a look each.
    static QRTGeomGPSet* Allocate(int size, QRTGeomType type);

    virtual ~QRTGeomGPSet(); ///< ends the sets behind it, too
    QRTGeomGPSet(const QRTGeomGPSet&) = delete;
    QRTGeomGPSet& operator=(const QRTGeomGPSet&) = delete;

    virtual HRESULT Resize(unsigned size); ///< new elements are null. E_FAIL: the set would become smaller
    virtual int WithNotStreamedGas() const { return 0; }
    virtual QRTGraphicAttributeSet* GetGAS(int) { return nullptr; }
    /// The look that all elements share; null: each has its own.
    virtual QRTGraphicAttributeSet* GetGAS() { return nullptr; }
    virtual QRTGraphicPrimitive* GetGP(int i);
    virtual HRESULT SetGAS(int, QRTGraphicAttributeSet*) { return E_FAIL; }
    virtual HRESULT SetGAS(QRTGraphicAttributeSet*) { return E_FAIL; }
    virtual HRESULT SetGP(int i, QRTGraphicPrimitive* primitive);

    QRTGeomType GetType() const { return _type; }
    /// How many primitives there are. A buffer at the end doesn't count.
    int GetSize() const { return static_cast<int>(_primitives.size()) - _withBuffer; }
    int WithGAS() const { return _type >= QRTGeomPoints && _type <= QRTGeomFaces; }
    int WithBuffer() const { return _withBuffer; } ///< 1: the last element is the vertex buffer of the others
    void SetBuffer(unsigned on) { _withBuffer = on & 1; }
    QRTGeomGPSet* GetNext() const { return _next; }
    void SetNext(QRTGeomGPSet* next) { _next = next; } ///< doesn't end the former next set

    QRTGeomGPSet* Get(QRTGeomType type); ///< searches from this set on; null: there is none
    /// Puts the set into the chain behind this first one. E_FAIL: it is null, or there is one of its kind.
    HRESULT Insert(QRTGeomGPSet* set);

protected:
    explicit QRTGeomGPSet(QRTGeomType type, int size = 0) : _type(type), _primitives(size) {}
    bool HasElement(int i) const { return 0 <= i && i < static_cast<int>(_primitives.size()); }
    /// Takes the primitives, but not the looks. The other set is empty afterwards, and in no chain.
    void TakeContent(QRTGeomGPSet& other);

private:
    QRTGeomType _type;
    int _withBuffer = 0;
    std::vector<QRTGraphicPrimitive*> _primitives;
    QRTGeomGPSet* _next = nullptr;
};

/// A set in which each primitive has a look of its own.
class QRTGeomGPAndGASSet : public QRTGeomGPSet
{
public:
    QRTGeomGPAndGASSet(QRTGeomType type, int size) : QRTGeomGPSet(type, size), _looks(size) {}

    using QRTGeomGPSet::GetGAS;
    using QRTGeomGPSet::SetGAS;
    HRESULT Resize(unsigned size) override;
    QRTGraphicAttributeSet* GetGAS(int i) override { return HasElement(i) ? _looks[i].get() : nullptr; }
    HRESULT SetGAS(int i, QRTGraphicAttributeSet* look) override;

private:
    std::vector<std::unique_ptr<QRTGraphicAttributeSet>> _looks;
};

/// A set in which all primitives share one look.
class QRTGeomGPSharedGASSet : public QRTGeomGPSet
{
public:
    explicit QRTGeomGPSharedGASSet(QRTGeomType type, int size = 0) : QRTGeomGPSet(type, size) {}

    using QRTGeomGPSet::GetGAS;
    using QRTGeomGPSet::SetGAS;
    QRTGraphicAttributeSet* GetGAS() override { return _look.get(); }
    HRESULT SetGAS(QRTGraphicAttributeSet* look) override;

protected:
    void TakeContent(QRTGeomGPSharedGASSet& other);

private:
    friend QRTGeomGPSharedGASSet* QRTDowngradeGeomGPSet(class QRTGeomGPColoredSet* set, QRTGeomGPSet* previous);

    std::unique_ptr<QRTGraphicAttributeSet> _look;
};

/// A set in which each primitive has a look of its own in pictures, while files keep one for all.
class QRTGeomGPColoredSet : public QRTGeomGPSharedGASSet
{
public:
    using QRTGeomGPSharedGASSet::GetGAS;
    using QRTGeomGPSharedGASSet::QRTGeomGPSharedGASSet;
    using QRTGeomGPSharedGASSet::SetGAS;
    HRESULT Resize(unsigned size) override;
    int WithNotStreamedGas() const override { return 1; }
    QRTGraphicAttributeSet* GetGAS(int i) override { return HasElement(i) ? &_looks[i] : nullptr; }
    HRESULT SetGAS(int i, QRTGraphicAttributeSet* look) override; ///< copies the look

private:
    friend QRTGeomGPColoredSet* QRTUpgradeGeomGPSet(QRTGeomGPSharedGASSet* set, QRTGeomGPSet* previous);

    std::vector<QRTGraphicAttributeSet> _looks;
};

// Replaces a set by one of the other kind, and ends the former. `previous` is the set before it in the chain, or null.
QRTGeomGPColoredSet* QRTUpgradeGeomGPSet(QRTGeomGPSharedGASSet* set, QRTGeomGPSet* previous);
QRTGeomGPSharedGASSet* QRTDowngradeGeomGPSet(QRTGeomGPColoredSet* set, QRTGeomGPSet* previous);
