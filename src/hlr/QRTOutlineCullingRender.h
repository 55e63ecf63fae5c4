#pragma once

#include "clipping/QRTVisFilter.h"
#include "looks/QRTGraphicAttributeSet.h"
#include "looks/ViewModes.h"
#include "outlines/QRTOutlineBuilder.h"
#include "renders/QRTCullingRender.h"
#include "system/QRTRef.h"

#include <mutex>
#include <vector>

/// Culls the frames of every support. What it adds: in views with hidden lines the surfaces of a rep go to its outline
/// builder, and its outlines are recorded; reps, and filters, may show what hangs below them in a view mode of its own.
class QRTOutlineCullingRender : public QRTCullingRender
{
public:
    using QRTCullingRender::IsDrawable;

    /// Lines alone, without those that lie behind faces: the depths tell which ones.
    static constexpr int LinesByDepth =
        QRTInternal::Shading | QRTInternal::HidingFaces | QRTInternal::Edges | QRTInternal::Outlines;

    explicit QRTOutlineCullingRender(const QRTSupport& support) : QRTCullingRender(support) {}

    using QRTCullingRender::BeginDraw;
    void BeginDraw(QRTViewpoint& viewpoint, unsigned channel) override;
    void EndDraw(QRTViewpoint& viewpoint) override;
    int IsDrawable(const QRTGraphicAttributeSet& attributes) override;
    int IsDrawable(const QRTGraphicAttributeSet& attributes, int element) override;
    int IsDrawable(const QRTGraphicAttributeSet& attributes, const float* center, float radius, int element) override;
    int IsSeen(const float* point, const float* normal) override;
    int DrawRepresentation(QRTRep& rep, int inside, void*& state) override;
    int EndDrawRepresentation(QRTRep& rep, void*& state) override;
    void Draw3DFace(QRT3DFaceGP& face) override;
    void Draw3DPlanarFace(QRT3DPlanarFaceGP& face) override;
    void Draw3DCylinder(QRT3DCylinderGP& cylinder, int orientation) override;
    void Draw3DCurvedPipe(QRT3DCurvedPipeGP& pipe) override;
    void DrawDynamicGP(QRTDynamicGP& primitive) override;
    void DrawQRTVizDynamicPrimitive(QRTVizDynamicPrimitive& primitive) override;
    void InheritElementType(int type, int on) override;
    void AddInstance(QRTRep* rep) override; ///< records the outlines of the rep that is visited
    bool TakesWholeOutlines() const override { return true; }
    bool MakesCutBorders() const override { return _elementTypeOverride && !_openCuts.empty(); }
    void SetFilterRepViewMode(int mode) override;
    void UnSetFilterRepViewMode() override;
    void SetClippingMode(int mode) override;

protected:
    void EnterOutlines(QRTRep& rep); ///< begins the outlines of the rep that is visited from now on
    void LeaveOutlines();
    void AddMesh(QRT3DBoundingGP& surface); ///< adds a surface to the outlines of that rep

private:
    bool IsOnlyOutlined(QRT3DBoundingGP& surface); ///< true: the surface isn't recorded itself, but only its outlines
    template <class Primitive>
    bool IsSelfDrawnOutline(Primitive& primitive);
    QRTOutlineBuilder* GetBuilder();
    QRTOutlineBuilder* GetReadyBuilder(); ///< a builder that knows the view already
    void DrawSharpEdges();
    void DrawDueOutlines(QRTRep& rep);
    void ShowCutBorder(QRT3DBoundingGP& surface);
    bool HasCutBorder(); ///< true: a cut goes through the rep that is visited
    bool IsShownAnyway(const QRTGraphicAttributeSet& attributes);

    bool IsMainView() const;
    bool MayChange(int mode) const;
    bool ChangesColours(int mode) const;
    void OpenViewMode(int mode); ///< opens the mode in the display list
    void CloseViewMode(int mode);
    void EnterViewMode(int mode);
    void LeaveViewMode(int mode, bool isMarked);

    const QRTRep* _newRep = nullptr; // nobody asked yet whether a cut goes through it
    bool _hasCutBorder = false;
    QRTRep* _outlinedRep = nullptr;
    QRTGraphicAttributeSet _outlineLook; // of that rep
    QRTOutlineBuilder _builder; // for reps without one: of packed geometry, and of all where faces only hide others
    std::unique_lock<std::mutex> _outlineLock; // while surfaces wait in a builder
    bool _knowsView = false;                   // the builder does
    bool _keepsOutlines = false;               // for the next AddInstance: hidden lines are drawn twice
    bool _isOutlineDue = false;                // the rep has shown surfaces, and not asked for their outlines
    QRTRef<QRTVisFilter> _cut;                 // of the view, where it shows or uses faces …
    std::size_t _placeOfCut = 0;               // … and among what is open in the display list
    unsigned _viewModeOfSupport = 0;           // while a view is drawn
    int _formerPolygonMode = 0;
    QRTGraphicMaterial* _formerMaterial = nullptr;
};
