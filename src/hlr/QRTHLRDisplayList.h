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

/// The parts for which an engine finds the visible lines: each body in each of its places, and the sections that cut it there.
class QRTHLRDisplayList
{
public:
    /// What groups above lend to a body. For the first three the values stand in its attribute. Glass and Opaque tell whether one
    /// sees through it, whatever its faces tell. With Looks only its faces tell that. Without any of these its material may, as
    /// that of a net whose picture is mostly clear.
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

    /// Adds all visible bodies of an assembly, each with its place, its look there, and the sections that cut it.
    void AddAssembly(QRT3DRep& assembly);
    /// Adds one body, unless a section takes all of it away. Matrices inside the rep aren't used.
    void AddInstance(QRTRep* rep, const QRT4x4Matrix& position, const QRTGraphicAttributeSet& attribute,
                     unsigned inherited, const QRTModelIdentificator* model, unsigned view);
    void RemoveInstance(unsigned index);
    void RemoveInstances(const std::vector<bool>& gone); ///< takes out all for which `gone` is true
    void Clear();
    void Swap(QRTHLRDisplayList& other);
    unsigned NbInstances() const { return static_cast<unsigned>(_instances.size()); }
    unsigned GetNbViews() const; ///< at least 1: number 0 is the 3D view, others are views of a sheet

    // These functions take an index below NbInstances()
    QRTRep* GetInstanceRep(unsigned i) const { return _instances[i].rep; }
    const QRT4x4Matrix& GetInstancePosition(unsigned i) const { return _instances[i].position; }
    const QRTGraphicAttributeSet& GetInstanceAttribute(unsigned i) const { return _instances[i].attribute; }
    const QRTModelIdentificator* GetInstanceModelId(unsigned i) const { return _instances[i].model; }
    unsigned GetInstanceGasInheritanceMode(unsigned i) const { return _instances[i].inherited; }
    unsigned GetInstanceViewNumber(unsigned i) const { return _instances[i].view; }
    /// The sections that cut the body; null: none does.
    const QRTVizPtrList<QRTVisHLRClippingVolume>* GetInstanceClippingVolume(unsigned i) const
    {
        return _instances[i].volumes.get();
    }
    const QRTRep* GetInstanceClippedRep(unsigned i) const { return _instances[i].clippedRep.get(); }
    void SetInstanceClippedRep(unsigned i, QRTRep* rep); ///< what the engine's cuts leave of the body. The list ends it

    /// Takes out the bodies of which a picture of this height shows no pixel. With 0 the picture is as large as the view. E_FAIL:
    /// no picture can be drawn, and all bodies stay.
    HRESULT RunOcclusionMap(const QRTSupport* support, const QRT3DViewpoint* viewpoint, unsigned size);

    /// It cuts all bodies that are added until PopClippingVolume. The list takes over the caller's reference.
    void PushClippingVolume(QRTVisHLRClippingVolume* volume);
    void PopClippingVolume();
    const QRTVisHLRClippingVolume* GetLastClippingVolume() const ///< null: nothing is cut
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
