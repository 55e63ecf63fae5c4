#pragma once

#include "foundation/QRTBoundedRep.h"
#include "geometry/QRT3DBoundingSphere.h"

class QRTModelIdentificator;
class QRTOutlineBuilder;

extern template class QRTBoundedRep<QRT3DBoundingSphere>;

/// Base of the nodes of 3D scene graphs: a bounding sphere, a material, and what models and views note about a node.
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
    void SetMaterialInheritance(int mode) override; ///< 0: its material isn't used; 1: where none is above; 2: always
    int GetMaterialInheritance() const override { return GetMarks().materialInheritance; }
    void SetIsValidTC(int valid) override;
    int GetIsValidTC() const override; ///< 0: the next frame lays its texture anew
    void SetGeometricModelId(unsigned id) override { _geometricModelId = id; }
    unsigned GetGeometricModelId() const override { return _geometricModelId; }
    void SetNamingContext(int context) override; ///< 0 to 3
    int GetNamingContext() const override { return GetMarks().namingContext; }
    void SetLayerNumber(int layer) override; ///< 16 bits; -1: none
    int GetLayerNumber() const override;
    /// How the rep and all below it look, in place of the mode of the view: `part->SetViewMode(QRTViewMode::Edges, 1, 0)`.
    /// It can have Shading, Edges, both, Wireframe or IsoLines; in views with Outlines also HidingFaces, that with HiddenEdges, or
    /// Edges | Outlines with Shading or without. Any other mode leaves it none. With `flag` 1 it counts only in views with
    /// RepsDecide. Views with WithoutHidden, Wireframe, IsoLines or FacesAlone show every rep in their own.
    /// What has a mode of its own shows no materials, and so no pictures: hang these beside it.
    ///
    /// Some modes bring others along, which stay when they are switched off: after Wireframe the part keeps Shading, and has no
    /// edges. `SetViewMode(QRTViewMode::AnyForm, 0, 0)` gives it the look of the view again.
    void SetViewMode(int mode, int on, int flag) override;
    int ViewMode(int mask, int* flag) const override;
    void SetRepPickMode(int mode, int on) override;
    int GetRepPickMode(int mask) const override { return GetMarks().pickMode & mask; }
    int IsA3DRep() const override { return 1; }

    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    virtual QRTOutlineBuilder* GetOutlineBuilder(); ///< null
    virtual int IsUVMeshToCompute();

    // For reps that can show a box round themselves. This one has none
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
