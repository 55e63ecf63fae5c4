#pragma once

#include "basics/NumberTable.h"
#include "hlr/QRTHLRDisplayList.h"
#include "renders/QRTCullingRender.h"

#include <array>
#include <cstdint>
#include <functional>
#include <vector>

/// Walks a view whose hidden lines are to be computed. It records what needs no computing, and lists all reps that do.
class QRTHLRCullingRender : public QRTCullingRender
{
public:
    using QRTCullingRender::BeginDraw;

    explicit QRTHLRCullingRender(const QRTSupport& support);
    ~QRTHLRCullingRender() override;

    virtual QRTHLRDisplayList* GetHLRDisplayList() { return &_instances; }
    HRESULT ClearDLs();                             ///< call it before the next view
    void ListNothing() { _listsInstances = false; } ///< records what needs no computing, and lists nothing
    void ListEdges(bool on) { _listsEdges = on; }   ///< lists the edges of custom reps, in place of recording them
    void ListAll() { _listsAll = true; }            ///< lists all reps that are no groups, and records none
    /// Ends the walk early; it is asked now and then. What was listed by then is of no use.
    void SetInterruption(std::function<bool()> isOver) { _isOver = std::move(isOver); }
    bool IsInterrupted() const { return _isInterrupted; }
    /// True: the view shows more sections than anybody waits for, or more reps of a body than the one that is listed.
    bool HasLeftOut() const { return _hasLeftOut; }

    void DrawDialog(QRTList<QRTViewpoint>&, int, float) override {}
    void BeginDraw(QRTViewpoint& viewpoint, unsigned channel) override;
    int DrawRepresentation(QRTRep& rep, int inside, void*& state) override;
    int EndDrawRepresentation(QRTRep& rep, void*& state) override;
    void AddInstance(QRTRep* rep) override;
    void SetCurrentAttribute(const QRTGraphicAttributeSet& attributes) override;
    void Draw3DEdge(QRT3DEdgeGP& edge) override;
    void Draw3DFace(QRT3DFaceGP& face) override;
    void Draw3DPlanarFace(QRT3DPlanarFaceGP& face) override;
    void Draw3DMirror(QRT3DMirrorGP& mirror) override;
    void Draw3DCylinder(QRT3DCylinderGP& cylinder, int orientation) override;
    void Draw3DCurvedPipe(QRT3DCurvedPipeGP& pipe) override;
    void DrawQRTViz3DFace(QRTViz3DFace* face) override;
    void DrawDynamicGP(QRTDynamicGP& primitive) override;
    void DrawQRTVizDynamicPrimitive(QRTVizDynamicPrimitive& primitive) override;
    void AddClippingPlanes(const float* record) override;
    void RemoveClippingPlanes(const float* record) override;
    void AddClippingSections(l_QRTVisClippingSectionsFilter* filter) override;
    void RemoveClippingSections(l_QRTVisClippingSectionsFilter* filter) override;
    void DrawScissor(float* polygon, const QRTGraphicAttributeSet& attributes) override;
    void EndDrawScissor() override;

private:
    struct Listed // beside each instance
    {
        const QRTVisHLRClippingVolume* volume; // the last one in force there
        std::uint32_t before;                  // the instance before it with the same key
    };
    using Cell = std::array<double, 3>;

    void LookAtInterruption();
    void ListVisitedRep();
    bool IsInScene() const;
    bool IsListedSurface();
    template <class Primitive, class Base>
    void RecordSelfDrawn(Primitive& primitive, Base record);
    double GetTolerance() const;
    Cell GetCell(const QRT4x4Matrix& position, double shift) const;
    std::uint64_t GetKey(const QRTRep& rep, const Cell& cell) const;
    bool IsListed(const QRTRep& rep, const QRT4x4Matrix& position) const;
    void PushPlanes(int count, const float* points, const float* normals, const int* identifiers,
                    const QRT3DBoundingSphere& sphere, const QRT4x4Matrix& position);
    void PopVolume();

    QRTHLRDisplayList _instances;
    std::vector<Listed> _listed;
    QRTInternal::NumberTable _lastListed; // by rep, volume and place
    bool _listsInstances = true, _listsEdges = false, _listsAll = false;
    std::vector<bool> _hasPushed;      // for each cut that is open
    QRTGraphicAttributeSet _attribute; // of the next instance
    QRT3DBoundingSphere _sphere;       // of the rep that is visited, in the scene
    QRTRep* _visited = nullptr;
    const QRTRep* _body = nullptr; // is one instance, with its own identity
    bool _isBodyListed = false;
    unsigned _sheetView = 0, _sheetViewCount = 0; // the number of the one that is visited; 0: none
    int _sheetViewDepth = 0;                      // they nest: those inside belong to the outermost one
    bool _isSheetViewEmpty = false;
    bool _hasLeftOut = false;
    std::function<bool()> _isOver; // empty: never
    unsigned _visitCount = 0;
    bool _isInterrupted = false;
};
