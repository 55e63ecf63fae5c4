#pragma once

#include "foundation/QRTLayerTable.h"
#include "foundation/QRTRender.h"

#include <limits>

class Visit;
class QRTVisFiltersStack;
class l_QRTVisClippingSectionsFilter;

/// A render that walks through the reps of viewpoints. It applies filters, and the view modes that reps have.
class QRTRepRender : public QRTRender
{
    QRTDeclareClass(QRTRepRender, QRTRender)
public:
    using QRTRender::DrawRepresentation;
    using QRTRender::IsDrawable;
    using QRTRender::IsInside;

    explicit QRTRepRender(const QRTSupport& support); ///< takes the filters of the support
    ~QRTRepRender() override;

    // Frames
    void Draw(QRTList<QRTViewpoint>& viewpoints, int stereo, float value) override;
    void DrawFurtive(QRTList<QRTViewpoint>& viewpoints, int stereo, float value) override;
    void DrawDialog(QRTList<QRTViewpoint>& viewpoints, int stereo, float value) override;
    void BeginDraw(QRTViewpoint& viewpoint) override;
    virtual void BeginDraw(QRTViewpoint& viewpoint, unsigned list); ///< list 0: the scene, 1: furtive reps, 2: dialogs
    void EndDraw(QRTViewpoint& viewpoint) override;

    // A visit of a rep sets its filter, scissor, style, material and attributes, and undoes them in reverse order
    int DrawRepresentation(QRTRep& rep, int inside, void*& state) override;
    int EndDrawRepresentation(QRTRep& rep, void*& state) override;
    int FilterRepresentation(QRTRep& rep) override;
    void EndFilterRepresentation(QRTRep& rep) override;
    void PushFilter(QRTVisFilter* filter) override;
    void PopFilter(QRTVisFilter* filter) override;
    void PushReference() override;
    void PopReference() override;

    // The parallelepiped that a support may be clipped to
    int IsDrawable(float x, float y, float z) override;
    int CheckTriangleVersusBox(const float* nine, const QRT4x4Matrix* matrix, float tolerance) override;
    int CheckTriangleStripVersusBox(const float* vertices, int length, const void* indices, int indexType,
                                    const QRT4x4Matrix* matrix, float tolerance) override;
    int CheckTriangleFanVersusBox(const float* vertices, int length, const void* indices, int indexType,
                                  const QRT4x4Matrix* matrix, float tolerance) override;
    int CheckPolylineVersusBox(const float* points, int count, int closed, const void* indices, int indexType, int step,
                               const QRT4x4Matrix* matrix, float tolerance) override;

    // What filters switch while they are pushed
    virtual void SetFilterRepViewMode(int mode);
    virtual void UnSetFilterRepViewMode();
    virtual void AddClippingPlanes(const float* record); ///< the record has the layout of QRTVisClippingPlanes
    virtual void RemoveClippingPlanes(const float* record);
    virtual void AddClippingSections(l_QRTVisClippingSectionsFilter* filter);
    virtual void RemoveClippingSections(l_QRTVisClippingSectionsFilter* filter);
    virtual int IsOutside(float x, float y, float z) const;
    int CheckParallelepipedBox(const float* corner, const float* vectors, int mode);
    void AddFilterForMainViewpoints(QRTVisFilter* filter);
    void SetLayersFilter(const unsigned char table[1024]);
    QRTVisFiltersStack* GetFiltersStack() const { return _filters; } ///< null: there was no filter yet
    /// Not 0: what this render measures is cut by filters.
    virtual int GetFiltersApply() const { return 0; }
    /// The length of a pixel at the place of the cursor, in the present coordinates. Infinite: this render doesn't pick.
    virtual float GetPickedPixel() const { return std::numeric_limits<float>::infinity(); }

    // Several renders may walk through one scene together. The first number is that of the walk, the other one that of the render
    void SetDrawId(int id) { _drawId = id; }
    int GetDrawId() const { return _drawId; }
    void SetParity(int parity) { _parity = parity; }
    int GetParity() const { return _parity; }
    void SetRepRenderId(int id) { _repRenderId = id; }
    int GetRepRenderId() const { return _repRenderId; }
    void SetCurrentRepFatherIndex(int index) { _currentRepFatherIndex = index; }
    int GetCurrentRepFatherIndex() const { return _currentRepFatherIndex; }
    void EndSharedWalk(); ///< call it when all of them have ended

protected:
    QRTRepRender(const QRTRepRender& parent); ///< shares the filters; its references start anew
    QRTRepRender& operator=(const QRTRepRender& other);

    void DrawViewpoint(QRTViewpoint* viewpoint);
    void DrawFurtiveViewpoint(QRTViewpoint* viewpoint);
    void SetFilterActivation(bool on) { _filtersActive = on; }
    bool GetFilterActivation() const { return _filtersActive; }
    bool HasFilters() const;                            ///< that may treat a rep in its own way
    bool HasFiltersConcerning(const QRTRep& bag) const; ///< or something below it
    const QRTLayerSet& GetHiddenLayers() const { return _hiddenLayerSet; }
    int GetInheritedMaterialMode() const { return _materialInheritance; } ///< of the rep whose material holds

    bool _main3DHighlightOff = false;
    int _priority = 4; // of the current attribute
    std::vector<int> _references;
    int _referenceTop = 0;
    QRTVisFiltersStack* _filters = nullptr;
    QRTList<QRTVisFilter> _mainViewpointFilters;

    // View modes that a rep, or a filter, switches for what hangs below
    enum FilterViewModeState { Idle, Pending, Applied };
    int _repSavedViewMode = 0;
    QRTRep* _viewModeRep = nullptr;
    FilterViewModeState _filterViewModeState = Idle;
    int _filterViewMode = 0, _filterNesting = 0;

private:
    static constexpr int MostMaterials = 10;
    struct Visit;
    struct StyleState // as it was before the style
    {
        QRTGraphicAttributeSet attribute;
        PerLook inheritance;
        QRTGraphicAttributeSet color, asmColor, line; // that were inherited
    };
    struct ClippingBox
    {
        float center[3], axes[9], half[3];
    };

    void CopyWalk(const QRTRepRender& parent);
    void DropWalk();
    void PrepareClippingBox();
    bool IsMainViewpoint(const QRTViewpoint& viewpoint) const;

    void DrawList(QRTList<QRTRep>& reps, bool refresh);
    void DrawLists(QRTViewpoint& viewpoint, bool furtive, bool withHighlight);
    void DrawInParallel(QRTList<QRTViewpoint>& viewpoints, bool furtive);

    bool EnterShare(const QRTRep& rep);
    void LeaveShare();
    void EnterMaterialMode(QRTRep& rep, int inside, Visit& visit);
    void LeaveMaterialMode(QRTRep& rep, const Visit& visit);
    void EnterMaterial(QRTRep& rep, Visit& visit);
    void LeaveMaterial(QRTRep& rep, const Visit& visit);
    void EnterStyle(QRTRep& rep);
    void LeaveStyle(QRTRep& rep);
    void UpdateTextureCoordinates(QRTRep& rep, Visit& visit);
    void LayTextureOfLeaf(QRTRep& rep);
    void PushMaterial(QRTGraphicMaterial* material);
    QRTGraphicMaterial* PopMaterial();
    void ChangeCurrentMaterial(QRTGraphicMaterial* material, QRTRep& rep);

    int _drawId = 0, _parity = 0, _repRenderId = 0, _currentRepFatherIndex = 0;
    struct
    {
        int depth = 0, turnDepth = 0; // of the rep that is visited, and of the one whose turn it is; 0: none
        int turnCount = 0;
        std::vector<QRTRep*> renewed; // that all renders enter, and find with texture coordinates out of date
    } _share;
    bool _filtersActive = true;
    bool _hasClippingBox = false;
    ClippingBox _clippingBox{};
    QRTLayerTable _hiddenLayers{};
    QRTLayerSet _hiddenLayerSet;

    QRTGraphicMaterial* _materials[MostMaterials] = {}; // held; deeper ones are only counted
    int _materialDepth = 0;
    QRTList<QRTGraphicMaterial> _orphanedMaterials; // held by nobody else; they end with the walk
    int _materialInheritance = 0;
    int _invalidTextureDepth = 0; // reps above whose texture coordinates were brought up to date in this walk
    int _styleDepth = 0;
    StyleState _beforeStyle;
};
