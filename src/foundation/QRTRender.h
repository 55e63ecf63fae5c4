#pragma once

#include "basics/list.h"
#include "foundation/QRTRep.h"
#include "geometry/QRT4x4Matrix.h"
#include "looks/QRTGraphicAttributeSet.h"
#include "looks/QRTRenderTypes.h"
#include "mathematics/QRTMathTypes.h"
#include "system/QRTRef.h"

#include <vector>

class QRT2DArcCircleGP;
class QRT2DArcEllipseGP;
class QRT2DBoundingBox;
class QRT2DGeomTextAttributeSet;
class QRT2DGeometricTextGP;
class QRT2DLineGP;
class QRT2DMarkerGP;
class QRT2DPolygonGP;
class QRT2DQuadStripGP;
class QRT2DRectangleGP;
class QRT2DViewpoint;
class QRT2DViewport;
class QRT3DBoundingSphere;
class QRT3DCurvedPipeGP;
class QRT3DCylinderGP;
class QRT3DEdgeGP;
class QRT3DFaceGP;
class QRT3DIndexedLineGP;
class QRT3DIndexedLineGPVBO;
class QRT3DLightSourceGP;
class QRT3DLineGP;
class QRT3DMarkerGP;
class QRT3DMirrorGP;
class QRT3DPlanarFaceGP;
class QRT3DViewpoint;
class QRT3DViewport;
class QRT3x3Matrix;
class QRTCharacterFont;
class QRTColorMap;
class QRTDynamicGP;
class QRTFont;
class QRTPixelImage;
class QRTSupport;
class QRTUnicodeString;
class QRTViewpoint;
class QRTViewport;
class QRTVisFilter;
class QRTVisGPUStorageManager;
class QRTVisTexturesStorageManager;
class QRTViz3DEdge;
class QRTViz3DFace;
class QRTViz3DLine;
class QRTViz3DMarker;
class QRTVizDynamicPrimitive;
class QRTVizIndexed3DMarker;
class QRTVizPrimitiveSet;
class QRTRefinementEngine;
class QRTVizUV3DEdge;
class QRTVizUV3DFace;
class QRTVizUV3DLine;
class QRTVizVertexBuffer;
class QRTVizVoxelGP;

enum QRTSymbolType : std::int32_t;

/// Walks through a scene, to draw, pick or measure it. Each rep asks the render whether it is drawn, and each primitive calls the
/// operation for its kind. What a rep changes on the way, such as the colour, is undone after it. Derived renders override what
/// they need. In this base, operations without a comment do nothing, and questions answer 0.
///
/// A render serves one walk on one thread. For reps below a matrix `PushMatrix` answers another render, which knows the view in the
/// coordinates of these reps. The caller draws with it, and gives it back to `PopMatrix`.
class QRTRender
{
    QRTDeclareClass(QRTRender, QRTNoBase)
public:
    explicit QRTRender(const QRTSupport& support);
    virtual ~QRTRender();

    // Frames
    virtual void Draw(QRTList<QRTViewpoint>& viewpoints, int stereo, float value);
    virtual void DrawFurtive(QRTList<QRTViewpoint>& viewpoints, int stereo, float value);
    virtual void DrawDialog(QRTList<QRTViewpoint>& viewpoints, int stereo, float value);
    virtual void DrawPath(QRTRepPath& path, QRTViewpoint& viewpoint, int furtiveLevel);
    virtual void DrawPathes(QRTList<QRTRepPath>& paths, QRTViewpoint& viewpoint, int furtiveLevel);
    virtual void BeginDraw(QRTViewpoint& viewpoint);
    virtual void EndDraw(QRTViewpoint& viewpoint);
    virtual QRT3DViewpoint* Get3DViewpoint() const; ///< null: this is no 3D view
    /// 0: it is unknown, and the argument stays as it is.
    virtual int GetCurrentMatrix(QRT4x4Matrix& modelToWorld) const;

    // Attributes
    virtual void InheritAttributes(const QRTGraphicAttributeSet* attributes, int mode); ///< null does nothing
    virtual void InheritElementType(int type, int on);
    virtual void SetCurrentAttribute(const QRTGraphicAttributeSet& attributes);
    void SetCurrentAttribute(int lookWord, int colorWord);
    virtual void SetCurrentMaterial(QRTGraphicMaterial* material); ///< null stands for the default material
    virtual QRTGraphicMaterial* SetCurrentMaterialShader(QRTGraphicMaterial* material,
                                                         const QRTBoundingElement* bounds);
    /// Answers the material where its effect can be drawn.
    QRTGraphicMaterial* SetCurrentMaterialShader(QRTGraphicMaterial* material);
    virtual const QRTGraphicAttributeSet& GetInheritedColor() const { return _inheritedColor; }
    virtual const QRTGraphicAttributeSet& GetInheritedASMColor() const { return _inheritedASMColor; }
    virtual const QRTGraphicAttributeSet& GetInherited2DModeColor() const { return _inherited2DModeColor; }
    virtual void SetForeground(const int& index);
    virtual void SetForegroundRGBA(int rgba);
    /// A primitive calls it before it lays something under itself, and EndCover after that. Neither highlights nor groups change
    /// this look.
    virtual void BeginCover(const QRTGraphicAttributeSet& look);
    void EndCover() { ApplyColor(_currentAttribute); }
    virtual void SetLineAttributes(const int& thickness, const int& lineType);
    bool ShowsMaterialOf(const QRTRep& rep) const; ///< false: it has none, or another rep lends it one
    virtual void SetMaterialProperties(QRTGraphicMaterial& material);
    virtual void SetTexture(int on, QRTGraphicMaterial& material);

    // Whether something is drawn. 1: yes. `element` is the place of a primitive in its rep
    virtual int IsDrawable(const QRTList<int>& elements);
    virtual int IsDrawable(int element);
    virtual int IsDrawable(const QRTGraphicAttributeSet& attributes);
    virtual int IsDrawable(const QRTGraphicAttributeSet& attributes, QRTGraphicMaterial* material);
    virtual int IsDrawable(const QRTGraphicAttributeSet& attributes, const QRTRep& rep, QRTGraphicMaterial* material);
    virtual int IsDrawable(const QRTGraphicAttributeSet& attributes, const QRTList<int>& elements);
    virtual int IsDrawable(const QRTGraphicAttributeSet& attributes, int element);
    virtual int IsDrawable(const QRTGraphicAttributeSet& attributes, const QRTList<int>& elements, int flag);
    virtual int IsDrawable(const QRTGraphicAttributeSet& attributes, int element, int flag);
    virtual int IsDrawable(const QRTGraphicAttributeSet& attributes, const QRT3DBoundingSphere& sphere,
                           const QRTRep& rep, QRTGraphicMaterial* material);
    virtual int IsDrawable(const QRTGraphicAttributeSet& attributes, const float* center, float radius, int element);
    virtual int IsDrawable(const QRTGraphicAttributeSet& attributes, const QRT2DBoundingBox& box, int element);
    virtual int IsDrawable(const QRTGraphicAttributeSet& attributes, const QRT2DBoundingBox& box, const QRTRep& rep);
    int IsDrawable(const QRTGraphicAttributeSet& attributes, const QRT3DBoundingSphere& sphere, int element);
    /// 1: the side to which the normal points is turned to the eye.
    virtual int IsSeen(const float* point, const float* normal);
    virtual int IsToSmall(const QRT2DBoundingBox& box);
    virtual int IsToSmall(const QRT3DBoundingSphere& sphere);
    virtual int IsInside(const QRT2DBoundingBox& box);
    virtual int IsInside(const QRT3DBoundingSphere& sphere);
    virtual float Get2DModelCulling();
    virtual float Get3DModelCulling(const QRT3DBoundingSphere& sphere);
    virtual int Get3DLODNumber(const QRT3DBoundingSphere& sphere, int count, const float* sags);
    virtual float Get3DModelSag(const QRT3DBoundingSphere& sphere);
    virtual float Get2DModelSag();

    // Whether single points of primitives are drawn. Renders with a clipping box or a cursor override these
    virtual int IsDrawable(float x, float y, float z);
    virtual int CheckTriangleVersusBox(const float* nine, const QRT4x4Matrix* matrix, float tolerance);
    virtual int CheckTriangleStripVersusBox(const float* vertices, int length, const void* indices, int indexType,
                                            const QRT4x4Matrix* matrix, float tolerance);
    virtual int CheckTriangleFanVersusBox(const float* vertices, int length, const void* indices, int indexType,
                                          const QRT4x4Matrix* matrix, float tolerance);
    virtual int CheckPolylineVersusBox(const float* points, int count, int closed, const void* indices, int indexType,
                                       int step, const QRT4x4Matrix* matrix, float tolerance);

    // The visit of a rep. `inside`: an ancestor lies wholly inside the view. `state` is null at first and belongs to one
    // pair of calls; the low 32 bits are used
    virtual void DrawRepresentation(QRTRep& rep);
    /// Calls the function above. 0: nothing below the rep is visited.
    virtual int DrawRepresentation(QRTRep& rep, int inside, void*& state);
    virtual int EndDrawRepresentation(QRTRep& rep, void*& state); ///< always called after DrawRepresentation
    virtual int FilterRepresentation(QRTRep& rep);                ///< not 0: a filter leaves the rep out
    virtual void EndFilterRepresentation(QRTRep& rep);
    virtual void PushFilter(QRTVisFilter* filter);
    virtual void PopFilter(QRTVisFilter* filter);
    virtual void AddInstance(QRTRep* rep);
    /// True: the render takes all lines that may be outlines, and the driver shows those that are. Others get the faces before
    /// AddInstance.
    virtual bool TakesWholeOutlines() const { return false; }
    /// True: the render shows where a cut ends highlighted parts, for which it needs their faces.
    virtual bool MakesCutBorders() const { return false; }
    /// True: the parts that are visited are cut, and solids are closed there.
    virtual bool ClosesSolids() const { return false; }
    /// Chooses which children are visited. False: all of them. True: `chosen` has their places, in ascending order.
    virtual bool ChooseChildren(QRTRep& parent, std::vector<std::uint32_t>& chosen);
    virtual bool DrawLeavesOf(QRTRep& bag, int inside); ///< true: its children are drawn, the simple ones all at once
    /// Frames draw parts in blocks, with one matrix for each part that leads to the bag of the block. After this call a visit
    /// rounds places in the same way, for the child with this number, or -1 for none. True: call LeaveBlock afterwards.
    virtual bool EnterBlock(const QRTRep&, int) { return false; }
    virtual void LeaveBlock() {}
    virtual QRTRender* PushMatrix(const QRT3x3Matrix& matrix); ///< null: what hangs below isn't visited
    virtual QRTRender* PushMatrix(const QRT4x4Matrix& matrix);
    virtual void PopMatrix(QRTRender* child); ///< null is ignored
    virtual void operator*=(const QRT3x3Matrix& matrix);
    virtual void operator*=(const QRT4x4Matrix& matrix);
    virtual void PushReference();
    virtual void PopReference();

    // Modes
    virtual void SetInside(int inside) { _inside = inside; }
    virtual void SetPolygonOffset(int on);
    virtual int ViewMode(int mask) const { return _viewMode & mask; }
    virtual void SetPolygonMode(int mode);
    virtual void SetClippingPlanes(int count, const float* points, const float* normals,
                                   int mode); ///< keeps the arrays
    virtual void SetClippingMode(int mode);
    virtual void SetColorMask(int mask);
    virtual void SetFurtive(int furtive);
    virtual int GetFurtive() const { return _furtive; }
    virtual void SetAllElementInZMode(int on) { _allElementsInZ = on; }
    virtual int IsMultiThreadMode() const { return _multiThreadMode; }
    virtual void SetMultiThreadMode(int on);
    virtual void SetGPUStorageManager(QRTVisGPUStorageManager* manager) { _gpuStorageManager = manager; }
    virtual void SetTexturesStorageManager(QRTVisTexturesStorageManager* manager) { _texturesStorageManager = manager; }
    virtual void PushToleranceScale(float scale) { _toleranceScale = scale; }  ///< read the former scale before
    virtual void PopToleranceScale(float former) { _toleranceScale = former; } ///< takes the former scale
    virtual void GetToleranceScale(float& scale) const { scale = _toleranceScale; }
    /// For ActivateRefinement: all pixels have the same length.
    static constexpr unsigned EvenRefinement = 3;
    /// 0: none, 1: for reps inside the view, 2: for reps partly inside.
    virtual void ActivateRefinement(unsigned mode) { _refinement = mode; }
    virtual void SetQuality(float quality) { _quality = quality; }
    float GetEvenPixel() const { return _refinement == EvenRefinement ? _quality : 0; }
    /// Tells that lines were computed for dots of this size. Faces that cover them are refined as they were. 0: there are no such
    /// lines.
    void CoverLines(double sizeOfDots) { _sizeOfDots = sizeOfDots; }
    double GetSizeOfDots() const { return _sizeOfDots; }
    virtual QRTVizVertexBuffer* SetCurrentVertexBuffer(QRTVizVertexBuffer* buffer); ///< the former one

    // Primitives. Comments tell what this base does
    virtual void Draw2DMarker(QRT2DMarkerGP& marker);             ///< calls ImmediateDraw2DMarker
    virtual void Draw2DLine(QRT2DLineGP& line);                   ///< calls ImmediateDraw2DLine
    virtual void Draw2DRectangle(QRT2DRectangleGP& rectangle);    ///< calls ImmediateDraw2DPolygon with four points
    virtual void Draw2DQuadStrip(QRT2DQuadStripGP& strip);        ///< calls ImmediateDraw2DQuadStrip
    virtual void Draw2DPolygon(QRT2DPolygonGP& polygon);          ///< calls ImmediateDraw2DPolygon
    virtual void Draw2DGeometricText(QRT2DGeometricTextGP& text); ///< calls DrawDynamicGP
    virtual void Draw2DArcCircle(QRT2DArcCircleGP& arc);          ///< calls DrawDynamicGP
    virtual void Draw2DArcEllipse(QRT2DArcEllipseGP& arc);        ///< calls DrawDynamicGP
    virtual void Draw3DMarker(QRT3DMarkerGP& marker);             ///< calls ImmediateDraw3DMarker
    virtual void Draw3DLine(QRT3DLineGP& line);                   ///< calls ImmediateDraw3DLine
    virtual void Draw3DIndexedLine(QRT3DIndexedLineGP& line);
    virtual void Draw3DBufferedIndexedLine(QRT3DIndexedLineGPVBO& line); ///< calls Draw3DIndexedLine
    virtual void Draw3DEdge(QRT3DEdgeGP& edge);
    virtual void Draw3DBufferedEdge(QRT3DEdgeGP& edge); ///< calls Draw3DEdge
    virtual void Draw3DEdges(QRT3DEdgeGP** edges, int count,
                             int first); ///< calls Draw3DEdge where IsDrawable(first + i)
    virtual void DrawLightSource(QRT3DLightSourceGP& light);
    virtual void Draw3DFace(QRT3DFaceGP& face);
    virtual void Draw3DFaces(QRT3DFaceGP** faces, int count, int* types); ///< calls Draw3DFace
    virtual void Draw3DBufferedFace(QRT3DFaceGP& face, int index);        ///< calls Draw3DFace
    virtual void Draw3DBufferedFaces(QRT3DFaceGP** faces, int count, int* indices);
    virtual void Draw3DPlanarFace(QRT3DPlanarFaceGP& face);
    virtual void Draw3DMirror(QRT3DMirrorGP& mirror); ///< calls Draw3DPlanarFace
    virtual void Draw3DCylinder(QRT3DCylinderGP& cylinder, int orientation);
    virtual void Draw3DCurvedPipe(QRT3DCurvedPipeGP& pipe);
    virtual void DrawDynamicGP(QRTDynamicGP& primitive);
    virtual void DrawScissor(float* polygon, const QRTGraphicAttributeSet& attributes);
    virtual void EndDrawScissor();

    // Packed primitives
    virtual void DrawQRTViz3DFace(QRTViz3DFace* face);
    virtual void DrawQRTViz3DEdge(QRTViz3DEdge* edge);
    virtual void DrawQRTViz3DLine(QRTViz3DLine* line);
    virtual void DrawQRTViz3DMarker(QRTViz3DMarker* marker);
    virtual void DrawQRTVizIndexed3DMarker(QRTVizIndexed3DMarker* marker);
    virtual void DrawQRTVizDynamicPrimitive(QRTVizDynamicPrimitive& primitive);
    virtual void DrawQRTVizUV3DFace(QRTVizUV3DFace* face);
    virtual void DrawQRTVizUV3DFace(QRTVizUV3DFace* face, QRT3DViewpoint* viewpoint,
                                    QRT3DViewport* viewport); ///< calls DrawQRTViz3DFace
    virtual void DrawQRTVizUV3DEdge(QRTVizUV3DEdge* edge);
    virtual void DrawQRTVizUV3DEdge(QRTVizUV3DEdge* edge, QRT3DViewpoint* viewpoint,
                                    QRT3DViewport* viewport); ///< calls DrawQRTViz3DEdge
    virtual void DrawQRTVizUV3DLine(QRTVizUV3DLine* line);
    virtual void DrawQRTVizUV3DLine(QRTVizUV3DLine* line, QRT3DViewpoint* viewpoint,
                                    QRT3DViewport* viewport); ///< calls DrawQRTViz3DLine
    virtual void DrawPrimitiveSet(QRTVizPrimitiveSet* set);
    virtual void DrawPrimitiveSet(QRTVizPrimitiveSet* set, QRT3DViewpoint* viewpoint,
                                  QRT3DViewport* viewport); ///< lets each member draw itself

    // Primitives with a texture. Those for faces call the operation without one
    virtual void Draw3DFace1DTexture(QRT3DFaceGP& face);
    virtual void Draw3DFace2DTexture(QRT3DFaceGP& face);
    virtual void Draw3DFaceMultiTexture(QRT3DFaceGP& face);
    virtual void Draw3DFaces1DTexture(QRT3DFaceGP** faces, int count, int* types);
    virtual void Draw3DFaces2DTexture(QRT3DFaceGP** faces, int count, int* types);
    virtual void Draw3DFacesMultiTexture(QRT3DFaceGP** faces, int count, int* types);
    virtual void Draw3DBufferedFace1DTexture(QRT3DFaceGP& face, int index);
    virtual void Draw3DBufferedFace2DTexture(QRT3DFaceGP& face, int index);
    virtual void Draw3DBufferedFaceMultiTexture(QRT3DFaceGP& face, int index); ///< calls Draw3DFaceMultiTexture
    virtual void Draw3DPlanarFace1DTexture(QRT3DPlanarFaceGP& face);
    virtual void Draw3DPlanarFace2DTexture(QRT3DPlanarFaceGP& face);
    virtual void Draw3DPlanarFaceMultiTexture(QRT3DPlanarFaceGP& face);
    virtual void Draw3DCylinder1DTexture(QRT3DCylinderGP& cylinder, int orientation);
    virtual void Draw3DCylinder2DTexture(QRT3DCylinderGP& cylinder, int orientation);
    virtual void Draw3DCylinderMultiTexture(QRT3DCylinderGP& cylinder, int orientation);
    virtual void Draw3DCurvedPipe1DTexture(QRT3DCurvedPipeGP& pipe);
    virtual void Draw3DCurvedPipe2DTexture(QRT3DCurvedPipeGP& pipe);
    virtual void Draw3DCurvedPipeMultiTexture(QRT3DCurvedPipeGP& pipe);
    virtual void DrawQRTViz3DFace1DTexture(QRTViz3DFace* face);
    virtual void DrawQRTViz3DFace2DTexture(QRTViz3DFace* face);
    virtual void DrawQRTViz3DFaceMultiTexture(QRTViz3DFace* face);

    // Plain geometry. Primitives whose shape depends on the view draw themselves by these operations
    virtual void ImmediateDraw3DMarker(const float* points, int count, QRTSymbolType symbol);
    virtual void ImmediateDraw3DPolyline(const float* points, int count,
                                         TessFlag flag); ///< calls ImmediateDraw3DLine, kind 1
    virtual void ImmediateDraw3DLine(const float* points, int count, int kind, TessFlag flag);
    virtual void ImmediateDraw3DAnnotationText(const float* point, const QRTUnicodeString& text, QRTAnchorPoint anchor,
                                               float size, int flag);
    virtual void ImmediateDraw3DImagePixel(const float* point, const QRTPixelImage* image, int dx, int dy,
                                           int alphaMode);
    virtual void ImmediateDraw2DMarker(const float* points, int count, QRTSymbolType symbol);
    virtual void ImmediateDraw2DPolyline(const float* points, int count,
                                         TessFlag flag); ///< calls ImmediateDraw2DLine, kind 1
    virtual void ImmediateDraw2DLine(const float* points, int count, int kind, TessFlag flag);
    virtual void ImmediateDraw2DAnnotationText(const float* point, const QRTUnicodeString& text, QRTAnchorPoint anchor,
                                               float size, int flag, const QRTGraphicAttributeSet* textAttributes,
                                               const QRTGraphicAttributeSet* frameAttributes);
    virtual void ImmediateDraw2DImagePixel(const float* point, const QRTPixelImage* image, int alphaMode, int dx,
                                           int dy);
    virtual void ImmediateDraw2DPolygon(const float* points, int count, int fill, int groups, const int* types,
                                        const int* sizes, const int* indices, TessFlag flag);
    virtual void ImmediateDraw2DQuadStrip(const float* points, int count, const float* colors);
    virtual void ImmediateDraw2DGeomText(QRTFont* font, const QRTUnicodeString& text,
                                         QRT2DGeomTextAttributeSet& attributes, float size, int flag);
    virtual void ImmediateDraw2DNurbsOrPolyBezier(int order, const float* controlPoints, int controlPointCount,
                                                  const float* knots, int knotCount, float first, float last,
                                                  const float* weights, const float* bezierPoints, int bezierCount);
    virtual void ImmediateDrawTriangle(float* a, float* b, float* c);
    virtual void ImmediateDrawOcclusionBox(float xMin, float yMin, float zMin, float xMax, float yMax, float zMax);
    virtual void ImmediateDrawVoxelTree(QRTVizVoxelGP* tree, int level, int flag, float size);
    virtual void ReadFrontBuffer(const int* rectangle, QRTPixelImage* image);

    // State
    QRTSupport* GetSupport() const { return _support; }
    QRTColorMap* GetQRTColorMap() const { return _colorMap; }
    const QRTGraphicAttributeSet& GetCurrentAttribute() const { return _currentAttribute; }
    void SetViewMode(int bits, int on); ///< the only way to change the view mode
    void GetWidthAndHeight(float& width, float& height) const;
    void SetWidthAndHeight(float width, float height);
    void SetDomeWH(float size); ///< sets a square view with square pixels
    float GetMMInSupportUnit() const { return _pixelsPerMillimetre; }
    float GetPixelRatioWH() const { return _pixelRatio; }
    // The length in the model of a pixel, and of a millimetre on the screen. 3D views need a point for that, 2D views don't
    float GetPixelFromModelRatio() const;
    float GetPixelFromModelRatio(const QRTMathPointf& at) const;
    float GetMMFromModelRatio() const;
    float GetMMFromModelRatio(const QRTMathPointf& at) const;

    int HighlightInheritance() const { return _inheritanceState.highlight; }
    int ColorInheritance() const { return _inheritanceState.color; }
    int ASMColorInheritance() const { return _inheritanceState.asmColor; }
    int AlphaInheritance() const { return _inheritanceState.alpha; }
    int LineWidthInheritance() const { return _inheritanceState.lineWidth; }
    int LineTypeInheritance() const { return _inheritanceState.lineType; }
    int FilterInheritance() const { return _inheritanceState.filter; }
    int Get2DModeInheritanceCounter() const { return _inheritanceDepth.mode2D; }

    int IsAPickingRender() const { return _isPicking; }
    int IsADrawingRender() const { return _isDrawing; }
    int IsAllElementInZMode() const { return _allElementsInZ; }
    void SetAdvancedPriority(int priority) { _advancedPriority = priority; }
    int GetAdvancedPriority() const { return _advancedPriority; }
    void SetSemanticLevel(QRTVizSemanticLevel level) { _semanticLevel = level; }
    QRTVizSemanticLevel GetSemanticLevel() const { return _semanticLevel; }
    void DisableLighting(int off) { _lightingDisabled = off; }
    int IsLightingDisabled() const { return _lightingDisabled; }
    void ActivateSprites(int on) { _spritesActivated = on; }
    int AreSpritesActivated() const { return _spritesActivated; }
    int IsDrawingLeft() const { return _drawingLeft; }
    int GetGeomTextNumber() const { return _geomTextNumber; }
    QRTVisGPUStorageManager* GetGPUStorageManager() const { return _gpuStorageManager; }
    QRTVizVertexBuffer* GetCurrentVertexBuffer() const { return _currentVertexBuffer; }
    /// Notes that the card needs this data now.
    void UpdateFrameCounterOnGPUStorage(unsigned identifier, unsigned space);

    // How parts beside the working plane look in a 2D mode. The state stays until the last lock is released
    void Set2DMode(QRTVis2DModeType mode) { _2DMode = mode; }
    QRTVis2DModeType Get2DMode() const { return _2DMode; }
    void Set2DModeState(int state); ///< keeps -1 or 1; 0 only locks the present state
    int Get2DModeState() const { return _2DModeState; }
    void Lock2DMode() { ++_2DModeLocks; }
    void Unlock2DMode();

    int showSpace = 1; ///< 1: hidden reps are skipped, 0: the others are
    int insideHiddenBag =
        0; ///< in the hidden space all that hangs below a hidden bag is drawn; bags set and restore it

protected:
    QRTRender(const QRTRender& parent); ///< the child that PushMatrix makes: with a view of its own
    QRTRender& operator=(const QRTRender& other);
    int IntersectionFrustum(const float* point, const float* a, const float* b, const float* c) const;
    virtual QRT3DViewport* Get3DViewport() const; ///< null outside a 3D view
    bool CanHideBacks() const;
    void TakeView(QRTViewpoint* viewpoint, QRTViewport* viewport); ///< without ending the former ones

    QRTSupport* _support;
    QRTColorMap* _colorMap;
    QRTCharacterFont* _characterFont;

    // The view: own copies. Both typed pointers lead to the same object; that of the other kind is null
    QRTViewpoint* _viewpoint = nullptr;
    QRT2DViewpoint* _viewpoint2D = nullptr;
    QRT3DViewpoint* _viewpoint3D = nullptr;
    QRTViewport* _viewport = nullptr;
    QRT2DViewport* _viewport2D = nullptr;
    QRT3DViewport* _viewport3D = nullptr;
    QRT4x4Matrix _inverseMatrix; // of the matrix that made this render

    // Clipping: the arrays are the support's, or a filter's
    QRT3DViewport* _clippingViewport = nullptr; // own, made of them
    int _clippingPlaneCount = 0, _clippingMode = 0;
    const float *_clippingPoints = nullptr, *_clippingNormals = nullptr;

    /// Cuts primitives finer for this view, as long as refinement is on. Null: it is off.
    QRTRef<QRTRefinementEngine> GetRefinementEngine(QRT3DViewpoint* viewpoint, QRT3DViewport* viewport) const;

    // Sizes, of which the first two are in pixels
    float _cullingPrecision, _sagPrecision;
    float _scaleFactor = 1, _modelCulling, _modelSag;
    float _width, _height, _pixelRatio, _pixelsPerMillimetre;
    float _toleranceScale = 1, _quality = 0;

    QRTGraphicAttributeSet _currentAttribute;
    QRTGraphicMaterial* _currentMaterial = nullptr;
    QRTGraphicMaterial* _defaultMaterial = nullptr; // stands in where there is none

    unsigned _viewMode;
    int _savedViewMode = 0;
    int _plmViewMode = -1; // negative: none
    int _polygonMode, _backFaceCullingMode, _background3DViewMode, _stereoMode;
    int _isPicking = 0, _isDrawing = 0, _furtive = 0, _allElementsInZ = 0, _geomTextNumber = 0;
    int _drawingLeft = 0, _inside = -1, _multiThreadMode = 0;
    int _lightingDisabled, _spritesActivated;
    int _advancedPriority = 0;
    unsigned _refinement = 0;
    double _sizeOfDots = 0;
    QRTVizSemanticLevel _semanticLevel = 6;
    QRTVis2DModeType _2DMode = QRT2DModeOff;
    int _2DModeState = 0, _2DModeLocks = 0;

    // What ancestors force on the reps below them: how many of them do, and whether it holds now
    struct PerLook
    {
        int highlight = 0, color = 0, asmColor = 0, alpha = 0, lineWidth = 0, lineType = 0, filter = 0, mode2D = 0;
    };
    /// Where a colour comes from: the states of `color` and `asmColor`. The last two are for textures, which lowlighted
    /// parts do without.
    enum ColorState { Own, Inherited, Highlighted, Lowlighted, BelowLowlight, AfterLowlight = 8 };
    PerLook _inheritanceDepth, _inheritanceState;
    QRTGraphicAttributeSet _inheritedColor, _inheritedASMColor, _inherited2DModeColor;
    QRTGraphicAttributeSet _savedLook; // colour, thickness and line type to come back to

    QRTVizVertexBuffer* _currentVertexBuffer = nullptr;
    QRTVisGPUStorageManager* _gpuStorageManager = nullptr;
    QRTVisTexturesStorageManager* _texturesStorageManager = nullptr;

private:
    void CopyState(const QRTRender& parent);
    void EndViews();

    void DrawOnePath(QRTRepPath& path, int furtiveLevel);
    float GetScreenScale(const QRT3DBoundingSphere& sphere) const;
    float GetDepth(const QRT3DBoundingSphere& sphere) const;
    int IsInView(const QRT2DBoundingBox& box) const;

    void ApplyColor(const QRTGraphicAttributeSet& attributes);
    void RestoreColor();
    void BeginColorInheritance(const QRTGraphicAttributeSet& attributes, int& depth, int& state,
                               QRTGraphicAttributeSet& inherited);
    void BeginAlphaInheritance(const QRTGraphicAttributeSet& attributes);
    void EndAlphaInheritance();
    void BeginHighlightInheritance(const QRTGraphicAttributeSet& attributes);
    void EndHighlightInheritance();
    void Begin2DModeInheritance(const QRTGraphicAttributeSet& attributes);
    void End2DModeInheritance(const QRTGraphicAttributeSet& attributes);
};
