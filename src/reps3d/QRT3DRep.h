#pragma once

#include "foundation/QRTBoundedRep.h"
#include "geometry/QRT3DBoundingSphere.h"

class QRTModelIdentificator;
class QRTOutlineBuilder;

extern template class QRTBoundedRep<QRT3DBoundingSphere>;

/// Base of all that a 3D scene consists of, both parts and groups. It has a bounding sphere, a material, a layer and a view mode.
class QRT3DRep : public QRTBoundedRep<QRT3DBoundingSphere>
{
    QRTDeclareClass(QRT3DRep, QRTRep)
    friend class QRTDmuAccess;

public:
    QRT3DRep() = default;
    explicit QRT3DRep(QRTModelIdentificator& identificator, void* controller = nullptr);
    QRT3DRep(const QRT3DRep& other);
    QRT3DRep& operator=(const QRT3DRep& other);
    ~QRT3DRep() override;

    void SetGraphicMaterial(QRTGraphicMaterial* material) override;
    QRTGraphicMaterial* GetGraphicMaterial() const override { return _material; }
    /// 0: its material isn't used, 1: it is used unless a group above lends one, 2: it is always used.
    void SetMaterialInheritance(int mode) override;
    int GetMaterialInheritance() const override { return GetMarks().materialInheritance; }
    void SetIsValidTC(int valid) override;
    int GetIsValidTC() const override; ///< 0: the next frame computes the place of its texture anew
    void SetGeometricModelId(unsigned id) override { _geometricModelId = id; }
    unsigned GetGeometricModelId() const override { return _geometricModelId; }
    void SetNamingContext(int context) override; ///< 0 to 3
    int GetNamingContext() const override { return GetMarks().namingContext; }
    void SetLayerNumber(int layer) override; ///< from 0 to 65534; -1: it is on no layer
    int GetLayerNumber() const override;
    /// Gives the rep and all below it a view mode of their own, as `part->SetViewMode(QRTViewMode::Edges, 1, 0)`. With `flag` 1 it
    /// counts only in views with RepsDecide. Views with WithoutHidden, Wireframe, IsoLines or FacesAlone show all reps in the
    /// view's own mode.
    ///
    /// The mode can be Shading, Edges, both, Wireframe or IsoLines. In views with Outlines it can also be HidingFaces, HidingFaces
    /// | HiddenEdges, or Edges | Outlines with Shading or without. With any other mode the rep looks as the view does.
    ///
    /// A rep with a mode of its own shows no materials, and so no pictures: hang these beside it.
    ///
    /// `SetViewMode(QRTViewMode::AnyForm, 0, 0)` ends it. To switch off a single mode isn't enough: after Wireframe the part would
    /// keep Shading, and have no edges.
    void SetViewMode(int mode, int on, int flag) override;
    int ViewMode(int mask, int* flag) const override;
    void SetRepPickMode(int mode, int on) override;
    int GetRepPickMode(int mask) const override { return GetMarks().pickMode & mask; }
    int IsA3DRep() const override { return 1; }

    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    virtual QRTOutlineBuilder* GetOutlineBuilder(); ///< what finds the outlines of a body; null: this rep has none
    virtual int IsUVMeshToCompute();

    // Reps that can show a box round themselves answer it here. Others answer null
    virtual QRTRepPath* GetBoundingBoxPath() { return nullptr; }
    virtual void CreateBoundingBoxRep(QRTRepPath*) {}
    virtual void DetachBoundingBoxRep() {}
    virtual void RemoveBoundingBoxRep() {}
    virtual void RemoveBoundingBoxRep(QRTRepPath*) {}

private:
    struct Marks // as scene streams and the codec know them
    {
        std::uint32_t validTextureCoordinates : 1 = 0;
        std::uint32_t materialInheritance : 2 = 0;
        std::uint32_t layer : 16 = NoLayer;
        std::uint32_t viewMode : 5 = 0; // its place among the ten
        std::uint32_t pickMode : 5 = 0;
        std::uint32_t viewFlag : 1 = 0;
        std::uint32_t namingContext : 2 = 0;
    };
    static constexpr std::uint32_t NoLayer = 0xFFFF;

    Marks GetMarks() const { return _marks.load(std::memory_order_relaxed); }
    template <class Change>
    void ChangeMarks(const Change& change);
    void ReadMaterial(QRTStreamer& streamer);

    std::atomic<std::uint32_t> _layout = 0;  // of the material, when the coordinates became valid; in a gap of the base
    QRTGraphicMaterial* _material = nullptr; // held by AddReference
    std::uint32_t _geometricModelId = 0;
    std::atomic<Marks> _marks{Marks()}; // threads that cull note there whose texture coordinates are valid
};
