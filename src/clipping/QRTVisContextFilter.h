#pragma once

#include "clipping/QRTVisFilter.h"

#include <atomic>
#include <cstdint>

class QRTPathElement;
class QRTRepPath;
class l_QRTVisContextFilter;

/// How a filter shows an object. It may be hidden, dimmed, or not found by clicks. Some of its elements may be shown or hidden
/// whatever the view mode is.
class QRTVisContextFilterValue
{
public:
    QRTVisContextFilterValue() : QRTVisContextFilterValue(0, 0, 0) {} ///< changes nothing
    QRTVisContextFilterValue(int invisible, int notPickable, int lowIntensity);

    int IsInvisible() const { return Get(0); }
    void SetInvisible(int on) { Set(0, on != 0); }
    int IsNotPickable() const { return Get(1); }
    int IsLowIntensified() const { return Get(2); }

    /// 1: some elements are shown or hidden whatever the view mode is.
    int IsViewModeOverload() const { return (_bits & Overloads) != 0; }
    int IsViewMeshOverload() const { return Get(3); }
    int GetViewMesh() const { return Get(4); }
    void OverloadViewMesh(unsigned shown) { Overload(3, shown); }
    int IsViewEdgeOverload() const { return Get(5); }
    int GetViewEdge() const { return Get(6); }
    void OverloadViewEdge(unsigned shown) { Overload(5, shown); }
    int IsViewLineOverload() const { return Get(7); }
    int GetViewLine() const { return Get(8); }
    void OverloadViewLine(unsigned shown) { Overload(7, shown); }
    int IsViewAxisOverload() const { return Get(9); }
    int GetViewAxis() const { return Get(10); }
    void OverloadViewAxis(unsigned shown) { Overload(9, shown); }
    int IsViewPointOverload() const { return Get(11); }
    int GetViewPoint() const { return Get(12); }
    void OverloadViewPoint(unsigned shown) { Overload(11, shown); }

private:
    static constexpr std::uint32_t Overloads = 0xAA8, Shown = 0x1550;

    int Get(int bit) const { return _bits >> bit & 1; }
    void Set(int bit, unsigned on) { _bits = (_bits & ~(1u << bit)) | (on & 1) << bit; }
    void Overload(int bit, unsigned shown)
    {
        Set(bit, 1);
        Set(bit + 1, shown);
    }

    std::uint32_t _bits;
};

/// Finds the reps of objects in the host's model. The host derives a class from it.
class QRTVisContextFilterStrategy
{
public:
    unsigned AddRef() { return ++_references; }
    unsigned Release()
    {
        const unsigned count = --_references;
        if (count == 0)
            delete this;
        return count;
    }
    /// Tells the way down to the rep. It may begin below the bag that has the filter.
    virtual void ComputeRepPath(QRTRepPath& reps, QRTPathElement& model) = 0;

protected:
    virtual ~QRTVisContextFilterStrategy() = default;

private:
    std::atomic<unsigned> _references = 1;
};

/// Shows, hides or dims parts that are named by objects of the host's model.
///
/// Change it only while no frame is being drawn. It looks for the reps of new paths before the next frame, and again when they end
/// or move to another bag.
class QRTVisContextFilter : public QRTVisFilter
{
    QRTDeclareFilter(QRTVisContextFilter, Context)

public:
    /// With `showsOnlyItsPaths` it hides everything but the parts below its paths. Null: there is no strategy.
    static QRTVisContextFilter* Create(QRTVisContextFilterStrategy* strategy, unsigned showsOnlyItsPaths);

    /// Replaces the former value of this path.
    HRESULT AddPath(const QRTPathElement* path, const QRTVisContextFilterValue& value);
    HRESULT RemovePath(const QRTPathElement* path);
    HRESULT IsPathVisible(const QRTPathElement* path) const; ///< E_FAIL: it is hidden
    void Empty();
    void Initialize(); ///< looks for the reps of new paths now

protected:
    ~QRTVisContextFilter() override;

private:
    QRTVisContextFilter() = default;
    l_QRTVisContextFilter& GetContext() const;
};
