#pragma once

#include "geometry/QRTGeomType.h"
#include "looks/QRTGraphicAttributeSet.h"
#include "system/QRTResult.h"

#include <memory>
#include <vector>

class QRTGraphicPrimitive;

/// The primitives of one kind that a tessellated body holds, with their looks. The sets of a body form a chain, by
/// ascending kind, and end with its head. Primitives and looks that are set belong to the set.
class QRTGeomGPSet
{
public:
    static QRTGeomGPSet* Allocate(int size, QRTGeomType type); ///< points, lines and faces have a look each

    virtual ~QRTGeomGPSet(); ///< with the sets behind it
    QRTGeomGPSet(const QRTGeomGPSet&) = delete;
    QRTGeomGPSet& operator=(const QRTGeomGPSet&) = delete;

    virtual HRESULT Resize(unsigned size); ///< E_FAIL: sets don't shrink. New elements are null
    virtual int WithNotStreamedGas() const { return 0; }
    virtual QRTGraphicAttributeSet* GetGAS(int) { return nullptr; }
    virtual QRTGraphicAttributeSet* GetGAS() { return nullptr; } ///< the one that all share
    virtual QRTGraphicPrimitive* GetGP(int i);
    virtual HRESULT SetGAS(int, QRTGraphicAttributeSet*) { return E_FAIL; }
    virtual HRESULT SetGAS(QRTGraphicAttributeSet*) { return E_FAIL; }
    virtual HRESULT SetGP(int i, QRTGraphicPrimitive* primitive);

    QRTGeomType GetType() const { return _type; }
    int GetSize() const { return static_cast<int>(_primitives.size()) - _withBuffer; } ///< without the buffer
    int WithGAS() const { return _type >= QRTGeomPoints && _type <= QRTGeomFaces; }
    int WithBuffer() const { return _withBuffer; } ///< the last element is a buffer for the others
    void SetBuffer(unsigned on) { _withBuffer = on & 1; }
    QRTGeomGPSet* GetNext() const { return _next; }
    void SetNext(QRTGeomGPSet* next) { _next = next; } ///< the former one isn't ended

    QRTGeomGPSet* Get(QRTGeomType type); ///< from here on; null: none
    HRESULT Insert(QRTGeomGPSet* set);   ///< behind this head; E_FAIL: null, or there is one of its type

protected:
    explicit QRTGeomGPSet(QRTGeomType type, int size = 0) : _type(type), _primitives(size) {}
    bool HasElement(int i) const { return 0 <= i && i < static_cast<int>(_primitives.size()); }
    void TakeContent(QRTGeomGPSet& other); ///< all but the looks; the other one is left empty and alone

private:
    QRTGeomType _type;
    int _withBuffer = 0;
    std::vector<QRTGraphicPrimitive*> _primitives;
    QRTGeomGPSet* _next = nullptr;
};

/// With a look for each primitive.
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

/// With one look for all.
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

/// With one look for all in streams, and another for each in pictures.
class QRTGeomGPColoredSet : public QRTGeomGPSharedGASSet
{
public:
    using QRTGeomGPSharedGASSet::GetGAS;
    using QRTGeomGPSharedGASSet::QRTGeomGPSharedGASSet;
    using QRTGeomGPSharedGASSet::SetGAS;
    HRESULT Resize(unsigned size) override;
    int WithNotStreamedGas() const override { return 1; }
    QRTGraphicAttributeSet* GetGAS(int i) override { return HasElement(i) ? &_looks[i] : nullptr; }
    HRESULT SetGAS(int i, QRTGraphicAttributeSet* look) override; ///< copied

private:
    friend QRTGeomGPColoredSet* QRTUpgradeGeomGPSet(QRTGeomGPSharedGASSet* set, QRTGeomGPSet* previous);

    std::vector<QRTGraphicAttributeSet> _looks;
};

// A set in the other form, in the place of the given one, which ends. `previous` stands before it in the chain, or is null.
QRTGeomGPColoredSet* QRTUpgradeGeomGPSet(QRTGeomGPSharedGASSet* set, QRTGeomGPSet* previous);
QRTGeomGPSharedGASSet* QRTDowngradeGeomGPSet(QRTGeomGPColoredSet* set, QRTGeomGPSet* previous);
