#pragma once

#include "clipping/QRTSectionTree.h"
#include "foundation/QRTRepRender.h"
#include "geometry/QRT2DBoundingBox.h"
#include "geometry/QRT4x4Matrix.h"
#include "looks/QRTDisplayListEntry.h"
#include "looks/ViewModes.h"
#include "renders/Occlusion.h"
#include "renders/SceneCamera.h"
#include "reps3d/QRTLeafBlock.h"
#include "reps3d/QRTLeafForm.h"

#include <array>
#include <memory>
#include <optional>
#include <vector>

class QRT2DBagRep;
class QRT3DBagRep;
class QRT3DBoundingGP;
class QRTMutex;
class QRTPooledDisplayList;
class QRTRepPath;
class QRTSorted3DBagRep;
struct QRTSheetPage;

namespace QRTInternal {
class LitLeaves;
struct LitPiece;
} // namespace QRTInternal

/// Walks the scene of each view once a frame and records what can be seen into the view's display list: primitives, each
/// into the stream of its kind, with the matrices, attributes and materials that hold for them.
///
/// What hangs below a matrix is visited by the render itself. `_viewpoint` and `_viewport` stay those of the whole view:
/// `Get3DViewpoint` and `Get3DViewport` answer with the ones in the frame of the current matrix, made when asked for.
class QRTCullingRender : public QRTRepRender
{
    QRTDeclareClass(QRTCullingRender, QRTRepRender)
public:
    using QRTRepRender::IsDrawable;
    using QRTRepRender::IsInside;
    using QRTRepRender::IsToSmall;
    using QRTRepRender::SetCurrentAttribute;
    using QRTRepRender::SetCurrentMaterialShader;

    explicit QRTCullingRender(const QRTSupport& support);
    QRTCullingRender(const QRTCullingRender& other); ///< takes the settings of the other render, for a walk of its own
    QRTCullingRender& operator=(const QRTCullingRender& other);
    ~QRTCullingRender() override;

    /// Is it drawn with what one sees through?
    virtual int IsMaterialInDLTranspart(const QRTGraphicMaterial* material) const;
    /// Leaves out what these maps hide, in the scene of their view. They must live until the walk is over; null: nothing is
    /// hidden.
    void UseOcclusion(const QRTInternal::Occlusion* occlusion) { _givenOcclusion = occlusion; }
    int ComputeOcclusion(const QRT3DBoundingSphere& sphere); ///< 1: hidden
    /// Leaves out what lies beside this part of the window. It is in pixels, from the upper left corner; empty: nothing is left
    /// out.
    void KeepToPart(const QRT2DBoundingBox& part) { _part = part; }
    void DisableDynamicElements() { _switchedOff |= Dynamic; }
    void DisableMarkerElements() { _switchedOff |= Markers; }
    void DisableLineicElements() { _switchedOff |= Lines; }
    void DisableTransparentElements() { _switchedOff |= Transparent; }
    /// Rods and pipes are never drawn as lines: they keep their width.
    void DisableLinesForThinShapes() { _switchedOff |= LinesForThinShapes; }
    bool ShowsThinShapesAsLines() const { return !(_switchedOff & LinesForThinShapes); }
    void DisableMain3DHighlight() { _main3DHighlightOff = true; }
    /// For whatever asks for its outlines from now on, see DrawnLines.
    void SetOpacityOfOutlines(const std::array<float, 2>& opacity) { _opacityOfOutlines = opacity; }

    const QRTInternal::SceneCamera& GetCamera() const { return _camera; } ///< in the frame of what is visited

    // The places of the sprites and lights that were met. The paths belong to whoever reads them, or hands some in
    QRTList<QRTRepPath> GetSpritesRepPath() const;
    void SetSpritesRepPath(QRTList<QRTRepPath>& paths); ///< draws these sprites, and takes the paths over

    /// Bags may answer with what they keep of their leaves. Only for renders that override no visit; off in copies.
    void UseLeafBlocks() { _usesLeafBlocks = true; }

    /// The lock under which one walk at a time goes over the scenes of the process. Where renders share a walk, whoever starts it
    /// locks.
    static QRTMutex& GetWalkLock();

    /// Keeps a primitive that ends while this thread records a display list, since the list may show it: it stays as long as the
    /// list does. False: this thread records none.
    static bool KeepForList(QRTGraphicPrimitive& primitive);

    // Frames
    void Draw(QRTList<QRTViewpoint>& viewpoints, int stereo, float value) override;
    void DrawFurtive(QRTList<QRTViewpoint>& viewpoints, int stereo, float value) override;
    void DrawDialog(QRTList<QRTViewpoint>& viewpoints, int stereo, float value) override;
    void BeginDraw(QRTViewpoint& viewpoint) override;
    void BeginDraw(QRTViewpoint& viewpoint, unsigned channel) override;
    void EndDraw(QRTViewpoint& viewpoint) override;
    QRT3DViewpoint* Get3DViewpoint() const override;
    int GetCurrentMatrix(QRT4x4Matrix& modelToWorld) const override;
    void SetMultiThreadMode(int on) override;

    // The visit
    void DrawRepresentation(QRTRep& path) override;
    int DrawRepresentation(QRTRep& rep, int inside, void*& state) override;
    int EndDrawRepresentation(QRTRep& rep, void*& state) override;
    bool EnterBlock(const QRTRep& bag, int place) override;
    void LeaveBlock() override;
    QRTRender* PushMatrix(const QRT3x3Matrix& matrix) override;
    QRTRender* PushMatrix(const QRT4x4Matrix& matrix) override;
    void PopMatrix(QRTRender* child) override;
    void PushReference() override;
    void PopReference() override;
    bool DrawLeavesOf(QRTRep& bag, int inside) override;
    int IsDrawable(const QRTGraphicAttributeSet& attributes, const QRTRep& rep, QRTGraphicMaterial* material) override;
    int IsDrawable(const QRTGraphicAttributeSet& attributes, const QRT3DBoundingSphere& sphere, const QRTRep& rep,
                   QRTGraphicMaterial* material) override;
    int IsDrawable(const QRTGraphicAttributeSet& attributes, const QRT2DBoundingBox& box, const QRTRep& rep) override;
    int IsDrawable(const QRTGraphicAttributeSet& attributes, const float* center, float radius, int element) override;
    int IsInside(const QRT3DBoundingSphere& sphere) override;
    int IsToSmall(const QRT3DBoundingSphere& sphere) override;
    int IsSeen(const float* point, const float* normal) override;
    bool ClosesSolids() const override;

    // Attributes, materials and modes
    void InheritAttributes(const QRTGraphicAttributeSet* attributes, int mode) override;
    void InheritElementType(int type, int on) override;
    void SetCurrentAttribute(const QRTGraphicAttributeSet& attributes) override;
    void SetCurrentMaterial(QRTGraphicMaterial* material) override;
    QRTGraphicMaterial* SetCurrentMaterialShader(QRTGraphicMaterial* material,
                                                 const QRTBoundingElement* bounds) override;
    QRTVizVertexBuffer* SetCurrentVertexBuffer(QRTVizVertexBuffer* buffer) override;
    void SetInside(int inside) override;
    void SetFurtive(int furtive) override;
    void SetAllElementInZMode(int on) override;
    void SetPolygonMode(int mode) override;
    void SetPolygonOffset(int on) override;
    void SetClippingMode(int mode) override;
    void SetColorMask(int mask) override;
    void SetQuality(float quality) override;
    void ActivateRefinement(unsigned mode) override;
    void PushToleranceScale(float scale) override;
    void PopToleranceScale(float former) override;
    void AddClippingPlanes(const float* record) override;
    void RemoveClippingPlanes(const float* record) override;
    void AddClippingSections(l_QRTVisClippingSectionsFilter* filter) override;
    void RemoveClippingSections(l_QRTVisClippingSectionsFilter* filter) override;
    void DrawScissor(float* polygon, const QRTGraphicAttributeSet& attributes) override; ///< the polygon is read later
    void EndDrawScissor() override;

    // Primitives. Their draw operations record them
    void Draw2DMarker(QRT2DMarkerGP& marker) override;
    void Draw2DLine(QRT2DLineGP& line) override;
    void Draw2DRectangle(QRT2DRectangleGP& rectangle) override;
    void Draw2DQuadStrip(QRT2DQuadStripGP& strip) override;
    void Draw2DPolygon(QRT2DPolygonGP& polygon) override;
    void Draw2DGeometricText(QRT2DGeometricTextGP& text) override;
    void Draw2DArcCircle(QRT2DArcCircleGP& arc) override;
    void Draw2DArcEllipse(QRT2DArcEllipseGP& arc) override;
    void Draw3DMarker(QRT3DMarkerGP& marker) override;
    void Draw3DLine(QRT3DLineGP& line) override;
    void Draw3DIndexedLine(QRT3DIndexedLineGP& line) override;
    void Draw3DBufferedIndexedLine(QRT3DIndexedLineGPVBO& line) override;
    void Draw3DEdge(QRT3DEdgeGP& edge) override;
    void Draw3DBufferedEdge(QRT3DEdgeGP& edge) override;
    void Draw3DEdges(QRT3DEdgeGP** edges, int count, int first) override;
    void DrawLightSource(QRT3DLightSourceGP& light) override;
    void Draw3DFace(QRT3DFaceGP& face) override;
    void Draw3DBufferedFace(QRT3DFaceGP& face, int index) override;
    void Draw3DPlanarFace(QRT3DPlanarFaceGP& face) override;
    void Draw3DCylinder(QRT3DCylinderGP& cylinder, int orientation) override;
    void Draw3DCurvedPipe(QRT3DCurvedPipeGP& pipe) override;
    void Draw3DMirror(QRT3DMirrorGP& mirror) override;
    void DrawDynamicGP(QRTDynamicGP& primitive) override;
    void DrawQRTViz3DFace(QRTViz3DFace* face) override;
    void DrawQRTViz3DEdge(QRTViz3DEdge* edge) override;
    void DrawQRTViz3DLine(QRTViz3DLine* line) override;
    void DrawQRTViz3DMarker(QRTViz3DMarker* marker) override;
    void DrawQRTVizIndexed3DMarker(QRTVizIndexed3DMarker* marker) override;
    void DrawQRTVizDynamicPrimitive(QRTVizDynamicPrimitive& primitive) override;
    void DrawQRTVizUV3DFace(QRTVizUV3DFace* face) override;
    void DrawQRTVizUV3DEdge(QRTVizUV3DEdge* edge) override;
    void DrawQRTVizUV3DLine(QRTVizUV3DLine* line) override;
    void DrawPrimitiveSet(QRTVizPrimitiveSet* set) override;
    bool AreSurfacesSeenThrough() const; ///< true: a rep above makes them transparent
    /// True: a solid is opaque, without a picture or an effect on it, so that its near side is enough. Its cuts are closed.
    bool IsNearSideEnough(const QRTGraphicAttributeSet& look) const;

protected:
    // The pieces of DrawRepresentation and EndDrawRepresentation, for renders that put something between them
    int InitDrawRepresentation(QRTRep& rep);
    int ExitDrawRepresentation(QRTRep& rep, int inside, void*& state);
    int InitEndDrawRepresentation(QRTRep& rep, void*& state);
    void ExitEndDrawRepresentation(QRTRep& rep);

    QRT3DViewport* Get3DViewport() const override;
    /// The product of all open matrices: it leads from the current frame to that of the scene.
    QRT4x4Matrix GetProduct() const;
    std::optional<QRTLeafForm> GetLeafForm() const; ///< none: blocks can't show what is wanted

    /// Switches that leave kinds of primitives out.
    enum Kind : std::uint32_t {
        Surfaces = 0,
        Dynamic = 1,
        Markers = 2,
        Lines = 4,
        Transparent = 8,
        LinesForThinShapes = 16
    };
    int AreDynamicElementsDisabled() const { return (_switchedOff & Dynamic) != 0; }
    int AreMArkerElementsDisabled() const { return (_switchedOff & Markers) != 0; } ///< spelled as callers know it
    int AreLineicElementsDisabled() const { return (_switchedOff & Lines) != 0; }
    bool IsRecorded(Kind kind) const;
    bool IsInDrawing() const { return _isInDrawing; }
    /// `value` goes along, unless it is 0.
    void Record(const void* primitive, QRTDisplayListOpcode opcode, int stream, int value = 0);
    int GetSeenEnd(QRT3DCylinderGP& cylinder) const; ///< goes along with it
    float GetRadius(const QRT3DBoundingSphere& sphere) const;
    void BeginSolid(const QRTRep& rep); ///< call it in a cut

    static constexpr int MostMatrices = 50;

    struct OpenCut
    {
        QRTSectionTree tree;
        QRT4x4Matrix fromScene;
    };
    std::vector<OpenCut> _openCuts;               // round what is visited
    QRTPooledDisplayList* _displayList = nullptr; // being filled; null: the walk records nothing
    QRTCullingRender* _outerRecorder = nullptr;   // on this thread, while this one records
    int _elementType = 0;                         // the stream that records now
    static constexpr int ByPriority = 2;          // of the ways in which a rep chooses its stream
    int _elementTypeOverride = 0;                 // not 0: a rep chose the stream; 2: by the priority of attributes
    int _inheritedTransparency = 0;               // 1 transparent, 2 opaque
    int _occluderCopies = 0;                      // 2: surfaces are recorded for the occlusion maps too
    int _matrixDepth = 0;
    std::array<float, 2> _opacityOfOutlines = {1, 0};

private:
    struct Level // what holds outside of a matrix
    {
        const QRT4x4Matrix* matrix = nullptr; // in the display list; null: one of a 2D view
        QRTInternal::SceneCamera camera;
        QRTGraphicAttributeSet attribute;
        QRTVizVertexBuffer* vertexBuffer = nullptr; // the list forgets what came later, and so does the render
        unsigned refinement = 0;                    //
        QRTViewpoint* viewpoint = nullptr;          // of a 2D view: copies in slots that serve every push
        QRTViewport* viewport = nullptr;
    };
    /// The view in the frame of the current matrix, for those who want real objects.
    struct LevelView
    {
        QRTViewpoint* viewpoint = nullptr;
        QRTViewport* viewport = nullptr;
        bool isCurrent = false;
        QRT4x4Matrix toScene;
    };

    void CopySettings(const QRTCullingRender& other);
    void OpenCutOf(QRTSectionTree tree);
    bool IsCutAway(const QRTRep& rep) const;
    /// True: all of the rep ends there.
    bool EndsIn(QRTSectionTree::Answer answer, const OpenCut& cut, const QRTRep& rep) const;
    void StopRecording();
    QRTChosenLeaves ChooseLeaves(const QRTLeafBlock& block, int inside) const;
    QRTChosenLeaves LeaveOutLayers(const QRTChosenLeaves& chosen, std::span<const std::uint32_t> shown) const;
    QRTChosenLeaves LeaveOutHidden(const QRTLeafBlock& block, const QRTChosenLeaves& chosen,
                                   const QRTInternal::Occlusion::Frame& frame) const;
    QRTInternal::Occlusion::Answer LookAtGroup(const QRTLeafBlock& block, std::uint32_t number, bool isInDepth,
                                               const QRTInternal::Occlusion::Frame& frame);
    enum class Sizes { Large, Mixed, Small }; // Small: none is drawn
    Sizes GetSizes(const QRTLeafBounds& all) const;
    void DrawLeaves(const QRT3DBagRep& bag, QRTLeafPacker& packer, int inside);
    bool DrawHighlighted(QRTSorted3DBagRep& highlighted, int inside);
    void DrawLitLeaves(const QRTInternal::LitLeaves& lit, std::uint32_t group);
    void DrawLitPiece(const QRTInternal::LitPiece& piece);
    void DrawPages(const QRT3DBagRep& bag, QRTLeafPacker& packer, int inside);
    void DrawBlock(const QRT3DBagRep& bag, const QRTLeafBlock& block, QRTLeafPacker& packer, int inside,
                   bool areGroupsInDepth = false);
    void DrawOther(const QRT3DBagRep& bag, const QRTLeafBlock& block, std::uint32_t number, const QRTLeafPacker& packer,
                   int inside);
    bool CanDrawPages() const;
    int FindStreamOf(const QRTSheetPage& page) const;
    bool IsInView(const QRTSheetPage& page, float millimetre) const;
    bool DrawPagesOf(const QRT2DBagRep& bag, int inside);
    void FindLetteredLineTypes();
    void DrawWithSprites(QRTList<QRTViewpoint>& viewpoints);
    void RecordReference();
    void PrepareViewport(QRTViewpoint& viewpoint);
    void ResetViewport(QRTViewpoint& viewpoint);
    bool IsClippedToBox(const QRTViewpoint& viewpoint) const;
    void AddRepToPath(QRTRep& rep);
    void BeginRepViewMode(QRTRep& rep);
    void EndRepViewMode(QRTRep& rep);
    bool HasBackgroundMode() const
    {
        return _background3DViewMode & (QRTViewMode::Shading | QRTViewMode::Edges | QRTViewMode::Materials);
    }
    void UpdateLevelView() const;
    Level& EnterLevel(const QRT4x4Matrix* matrix);
    void OpenMatrix(const QRT4x4Matrix& matrix);
    void CloseMatrix();

    void ForgetStream() { _currentAttribute = {0, 255}; } // differs from all: the next element chooses its own
    bool IsFullList() const;
    bool ShowsOpaqueFaces() const;
    int ChooseStream(const QRTGraphicAttributeSet& attributes) const;
    int ChooseStreamByPriority(const QRTGraphicAttributeSet& attributes) const;
    int ChooseSurfaceStream(const QRTGraphicAttributeSet& attributes) const;
    QRTInternal::PieceView GetPieceView() const;
    QRTInternal::MaterialKind GetMaterialKind() const;
    std::uint64_t GetCutStreams(std::uint64_t furtive, std::uint64_t usual) const;
    std::uint64_t GetScissorStreams() const;
    void RecordLook(int stream);
    void RecordHere(Kind kind, const void* primitive, QRTDisplayListOpcode opcode);
    void KeepView();
    void RecordWithView(Kind kind, const void* primitive, QRTDisplayListOpcode opcode);
    std::uint16_t GetLetterOfLineType(int type) const; ///< 0: it is made of bits
    int GetLineType() const { return static_cast<int>(_recordedAttribute.GetLineType()); }
    void DrawWithLetters(QRT2DLineGP& line, TessFlag status, std::uint16_t letter);
    template <class Arc>
    void DrawArc(Arc& arc, QRTDisplayListOpcode opcode);
    float GetModelScale() const;
    void RecordSurface(const void* surface, QRTDisplayListOpcode plain, int textureStep, int value = 0);
    int GetTextureStep(QRT3DBoundingGP* surface, bool withEffect) const;
    void ReopenSubSections();
    bool SplitsSections() const;
    static bool CutsAllAtOnce();

    bool IsInView(const QRT3DBoundingSphere& sphere) const;
    bool IsSmall(const QRT3DBoundingSphere& sphere) const;
    bool IsBehindSeeThroughPlane(const QRT3DBoundingSphere& sphere) const;
    bool MarksHidden() const;
    void MarkHiddenSphere(const QRT3DBoundingSphere& sphere);

    std::unique_ptr<Level[]> _levels;
    QRTInternal::SceneCamera _camera; // in the frame of the current matrix
    QRT2DBoundingBox _part;
    const QRTInternal::Occlusion* _givenOcclusion = nullptr;
    const QRTInternal::Occlusion* _occlusion = nullptr; // null: nothing of what is visited now is hidden
    int _ignoredMatrices = 0;                           // beyond the deepest level
    std::vector<QRT4x4Matrix> _placesInBlock;           // of the bags down to what is visited; empty: it lies in none
    mutable LevelView _levelView;
    std::uint64_t _letteredLineTypes = 0; // a bit for each that is made of letters
    int* _characterCount = nullptr;       // of the texts recorded so far; in the display list
    QRTGraphicAttributeSet _recordedAttribute;
    bool _isMaterialSeenThrough = false, _opaqueFaces = false, _showsBorderEdges = false;
    int _backgroundDepth = 0;
    std::uint32_t _switchedOff = 0;
    const QRTRep* _testedRep = nullptr;

    QRTRepPath* _path = nullptr; // from the viewpoint to the rep that is visited, while sprites are collected
    QRTList<QRTRepPath> _spritePaths;
    mutable bool _ownsSpritePaths = false;
    bool _collectsSprites = false;
    bool _usesLeafBlocks = false;
    QRTLeafForm _leafForm;     // while leaves are drawn by the block
    bool _isInDrawing = false; // that stands in the scene, in a view of lines
    bool _isInSprite = false;  // whose contents aren't visited

    std::vector<l_QRTVisClippingSectionsFilter*> _sections; // that are open, the innermost last
};
