#pragma once

#include "foundation/OwnRep.h"
#include "geometry/QRT4x4Matrix.h"
#include "hlr/QRTVisHLRClippingVolume.h"
#include "looks/QRTGraphicAttributeSet.h"

#include <deque>
#include <memory>
#include <vector>

class QRT3DRep;
class QRT3DViewpoint;
class QRTCullingRender;
class QRTModelIdentificator;
class QRTSupport;

/// What an engine works on: each rep with outlines at each of its places, and what cuts it there. It lives for one view of
/// one frame.
class QRTHLRDisplayList
{
public:
    /// What was in force for a rep. The first three stand in its attribute; Glass and Opaque tell whether one sees through it,
    /// whatever its faces say. Without them its own material may, such as a net whose picture is clear for the most part; Looks:
    /// its faces alone do.
    enum Inherited : std::uint32_t {
        Color = 4,
        Thickness = 16,
        LineType = 64,
        Glass = 0x1000,
        Opaque = 0x2000,
        Looks = 0x4000
    };

    QRTHLRDisplayList() = default;
    QRTHLRDisplayList(const QRTHLRDisplayList&) = delete;
    QRTHLRDisplayList& operator=(const QRTHLRDisplayList&) = delete;
    virtual ~QRTHLRDisplayList();

    /// All that shows of an assembly: each body with its position in it, the look that it has there and the cuts below which
    /// it hangs.
    void AddAssembly(QRT3DRep& assembly);
    /// One body, unless a volume takes it away. Matrices within a rep don't count.
    void AddInstance(QRTRep* rep, const QRT4x4Matrix& position, const QRTGraphicAttributeSet& attribute,
                     unsigned inherited, const QRTModelIdentificator* model, unsigned view);
    void RemoveInstance(unsigned index);
    void RemoveInstances(const std::vector<bool>& gone); ///< all in one go
    void Clear();
    void Swap(QRTHLRDisplayList& other);
    unsigned NbInstances() const { return static_cast<unsigned>(_instances.size()); }
    unsigned GetNbViews() const; ///< 1 and more: 0 is the 3D view, others are views of a sheet

    // By index, which must exist
    QRTRep* GetInstanceRep(unsigned i) const { return _instances[i].rep; }
    const QRT4x4Matrix& GetInstancePosition(unsigned i) const { return _instances[i].position; }
    const QRTGraphicAttributeSet& GetInstanceAttribute(unsigned i) const { return _instances[i].attribute; }
    const QRTModelIdentificator* GetInstanceModelId(unsigned i) const { return _instances[i].model; }
    unsigned GetInstanceGasInheritanceMode(unsigned i) const { return _instances[i].inherited; }
    unsigned GetInstanceViewNumber(unsigned i) const { return _instances[i].view; }
    /// Those that cut it; null: none.
    const QRTVizPtrList<QRTVisHLRClippingVolume>* GetInstanceClippingVolume(unsigned i) const
    {
        return _instances[i].volumes.get();
    }
    const QRTRep* GetInstanceClippedRep(unsigned i) const { return _instances[i].clippedRep.get(); }
    void SetInstanceClippedRep(unsigned i, QRTRep* rep); ///< the engine's; ends with the list, or when another comes

    /// Drops what shows no pixel in a picture of this height; 0: in one as large as the view. E_FAIL: it can't be drawn, and
    /// all instances stay.
    HRESULT RunOcclusionMap(const QRTSupport* support, const QRT3DViewpoint* viewpoint, unsigned size);

    void PushClippingVolume(QRTVisHLRClippingVolume* volume); ///< takes the reference over
    void PopClippingVolume();
    const QRTVisHLRClippingVolume* GetLastClippingVolume() const ///< null: none is in force
    {
        return _active.empty() ? nullptr : _active.back();
    }

private:
    struct Instance
    {
        QRTRep* rep;
        QRT4x4Matrix position;
        QRTGraphicAttributeSet attribute;
        const QRTModelIdentificator* model;
        std::unique_ptr<QRTVizPtrList<QRTVisHLRClippingVolume>> volumes;
        QRTInternal::OwnRep<QRTRep> clippedRep;
        std::uint32_t inherited, view;
    };

    static bool DrawInstance(QRTCullingRender& render, const Instance& instance, std::uint32_t number);

    std::deque<Instance> _instances;                       // there may be millions: they stay where they are
    std::vector<QRTRef<QRTVisHLRClippingVolume>> _volumes; // all that instances may name
    std::vector<QRTVisHLRClippingVolume*> _active;
};
