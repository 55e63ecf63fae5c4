#pragma once

#include "foundation/QRTRepRender.h"
#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTMathVector.h"
#include "picking/QRTPickPath.h"
#include "picking/WindowFromEye.h"
#include "tessellation/QRTRefinementEngine.h"
#include "viewpoints/QRT3DViewport.h"

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

class QRT2DBagRep;
class QRT3DBagRep;
class QRT3DBoundingGP;
class QRTGraphicMaterial;
class QRTLeafPacker;
class QRTPickPathList;
class QRTVisTetrahedron;

namespace QRTInternal {
class BestHits;
class CutFaces;
struct KeptStretch;
struct RaySegment;
struct TriangleOnRay;
} // namespace QRTInternal

/// Finds what lies under a window of a view. It is walked over the scene like a render that draws, in one visit for each
/// view, and tests each primitive that reps hand it against the window, and surfaces against the ray through its middle.
///
/// Below a matrix a child of it goes on, with window and ray in the frame of what hangs there: one for each depth, used
/// again and again. What a part costs counts, since hundreds lie under a cursor.
class QRTPickingRender : public QRTRepRender
{
    QRTDeclareClass(QRTPickingRender, QRTRepRender)
public:
    using QRTRepRender::BeginDraw;
    using QRTRepRender::DrawRepresentation;
    using QRTRepRender::IsDrawable;
    using QRTRepRender::IsInside;
    using QRTRepRender::SetCurrentAttribute;

    /// The middle of the window and half its size, in pixels. The list stays the caller's.
    QRTPickingRender(const QRTSupport& support, float x, float y, float halfWidth, float halfHeight,
                     QRTPickPathList& list);
    ~QRTPickingRender() override;

    // Options. Set them before the walk
    void StopAfterFirstPick(int on) { _stopsAfterFirst = on; }
    void SetSubSubElementsMode(int mode) { _subSubElements = mode; } ///< as in QRTPickOptions
    /// Rays through the corners of the window find faces, too.
    void UsePickingWindowSizeForFaces(int on) { _usesWindowForFaces = on; }
    /// Finds surfaces anywhere in the window if none lies under its middle.
    void FindSurfacesBeside() { _findsBeside = true; }
    /// Finds what lies behind clear places in the pictures of surfaces.
    void LookThroughPictures() { _looksThroughPictures = true; }
    /// Finds the sides of round shapes as lines; thin shapes are lines as a whole.
    void FindLinesOfRoundShapes() { _findsLinesOfShapes = true; }
    void FindAllFaces() ///< finds also faces of parts that pictures leave out, or that lie in the window as a whole
    {
        _findsAllFaces = true;
        _cullingPrecision = 0;
    }

    bool FindsThinShapesAsLines() const { return _findsLinesOfShapes; }

    // The walk
    void BeginDraw(QRTViewpoint& viewpoint) override;
    void EndDraw(QRTViewpoint& viewpoint) override;
    QRT3DViewpoint* Get3DViewpoint() const override;
    float GetPickedPixel() const override;
    int GetCurrentMatrix(QRT4x4Matrix& modelToWorld) const override;
    int DrawRepresentation(QRTRep& rep, int inside, void*& state) override;
    int EndDrawRepresentation(QRTRep& rep, void*& state) override;
    bool ChooseChildren(QRTRep& bag, std::vector<std::uint32_t>& chosen) override;
    QRTRender* PushMatrix(const QRT3x3Matrix& matrix) override;
    QRTRender* PushMatrix(const QRT4x4Matrix& matrix) override;
    void PopMatrix(QRTRender* child) override;
    void operator*=(const QRT3x3Matrix& matrix) override;
    void operator*=(const QRT4x4Matrix& matrix) override;
    void PushReference() override;
    void PopReference() override;
    void PushFilter(QRTVisFilter* filter) override;
    void PopFilter(QRTVisFilter* filter) override;
    void SetFurtive(int furtive) override;

    // Attributes
    void InheritAttributes(const QRTGraphicAttributeSet* attributes, int mode) override;
    void InheritElementType(int type, int mode) override;
    void SetCurrentAttribute(const QRTGraphicAttributeSet& attributes) override;

    // What cuts the scene
    void AddClippingPlanes(const float* record) override;
    void RemoveClippingPlanes(const float* record) override;
    void DrawScissor(float* polygon, const QRTGraphicAttributeSet& attributes) override;
    void EndDrawScissor() override;

    // Can it be picked? If it can, what is known of it is noted for the next hit
    int IsDrawable(const QRTList<int>& elements) override;
    int IsDrawable(int element) override;
    int IsDrawable(const QRTGraphicAttributeSet& attributes) override;
    int IsDrawable(const QRTGraphicAttributeSet& attributes, QRTGraphicMaterial* material) override;
    int IsDrawable(const QRTGraphicAttributeSet& attributes, const QRTRep& rep, QRTGraphicMaterial* material) override;
    int IsDrawable(const QRTGraphicAttributeSet& attributes, const QRTList<int>& elements) override;
    int IsDrawable(const QRTGraphicAttributeSet& attributes, int element) override;
    int IsDrawable(const QRTGraphicAttributeSet& attributes, const QRTList<int>& elements, int usesDepth) override;
    int IsDrawable(const QRTGraphicAttributeSet& attributes, int element, int usesDepth) override;
    int IsDrawable(const QRTGraphicAttributeSet& attributes, const QRT3DBoundingSphere& sphere, const QRTRep& rep,
                   QRTGraphicMaterial* material) override;
    int IsDrawable(const QRTGraphicAttributeSet& attributes, const float* center, float radius, int element) override;
    int IsDrawable(const QRTGraphicAttributeSet& attributes, const QRT2DBoundingBox& box, int element) override;
    int IsDrawable(const QRTGraphicAttributeSet& attributes, const QRT2DBoundingBox& box, const QRTRep& rep) override;
    int IsSeen(const float*, const float*) override { return 1; }
    bool ClosesSolids() const override { return _isParted; }
    int IsInside(const QRT3DBoundingSphere&) override
    {
        return 0;
    }                                                        ///< or small groups were hit by other rules than large
    int IsOutside(float x, float y, float z) const override; ///< of the support's box
    int Get3DLODNumber(const QRT3DBoundingSphere&, int, const float*) override { return 0; }
    float Get3DModelCulling(const QRT3DBoundingSphere& sphere) override;

    // Primitives
    void Draw3DEdge(QRT3DEdgeGP& edge) override;
    void Draw3DFace(QRT3DFaceGP& face) override;
    void Draw3DPlanarFace(QRT3DPlanarFaceGP& face) override;
    void Draw3DIndexedLine(QRT3DIndexedLineGP& line) override;
    void Draw3DCylinder(QRT3DCylinderGP& cylinder, int orientation) override;
    void Draw3DCurvedPipe(QRT3DCurvedPipeGP& pipe) override;
    void DrawQRTViz3DFace(QRTViz3DFace* face) override;
    void DrawQRTViz3DEdge(QRTViz3DEdge* edge) override;
    void DrawQRTViz3DLine(QRTViz3DLine* line) override;
    void DrawQRTViz3DMarker(QRTViz3DMarker* marker) override;
    void DrawQRTVizIndexed3DMarker(QRTVizIndexed3DMarker* marker) override;
    void DrawQRTVizUV3DFace(QRTVizUV3DFace* face) override;
    void DrawQRTVizUV3DEdge(QRTVizUV3DEdge* edge) override;
    void DrawQRTVizUV3DLine(QRTVizUV3DLine* line) override;
    void DrawDynamicGP(QRTDynamicGP& primitive) override;
    void DrawQRTVizDynamicPrimitive(QRTVizDynamicPrimitive& primitive) override;
    void Draw2DGeometricText(QRT2DGeometricTextGP& text) override;
    void ImmediateDrawVoxelTree(QRTVizVoxelGP* tree, int lastLevel, int flag, float size) override;
    void ImmediateDraw3DMarker(const float* points, int count, QRTSymbolType symbol) override;
    void ImmediateDraw2DMarker(const float* points, int count, QRTSymbolType symbol) override;
    void ImmediateDraw3DLine(const float* points, int count, int kind, TessFlag flag) override;
    void ImmediateDrawTriangle(float* a, float* b, float* c) override; ///< all triangles of a primitive are one hit
    void ImmediateDraw2DLine(const float* points, int count, int kind, TessFlag flag) override;
    void ImmediateDraw3DAnnotationText(const float* point, const QRTUnicodeString& text, QRTAnchorPoint anchor,
                                       float size, int flag) override;
    void ImmediateDraw2DAnnotationText(const float* point, const QRTUnicodeString& text, QRTAnchorPoint anchor,
                                       float size, int flag, const QRTGraphicAttributeSet* textAttributes,
                                       const QRTGraphicAttributeSet* frameAttributes) override;
    void ImmediateDraw3DImagePixel(const float* point, const QRTPixelImage* image, int dx, int dy,
                                   int alphaMode) override;
    void ImmediateDraw2DImagePixel(const float* point, const QRTPixelImage* image, int alphaMode, int dx,
                                   int dy) override;
    void ImmediateDraw2DPolygon(const float* points, int count, int fill, int groups, const int* types,
                                const int* sizes, const int* indices, TessFlag flag) override;
    void ImmediateDraw2DQuadStrip(const float* points, int count, const float* colors) override;

protected:
    QRTPickingRender(const QRTPickingRender& parent); ///< the child below a matrix

    // What was hit has a dimension: where hits lie at the same depth the smallest wins
    static constexpr float DimensionOfPoint = 0, DimensionOfImage = 0.5f, DimensionOfLine = 1;

    // What the other styles override
    virtual void SetCurrentAttribute(const QRTGraphicAttributeSet& attributes, int usesDepth);
    virtual void ImmediateDraw2DQuadStrip(const float* points, int count, const float* colors, const unsigned char&);

    // The next hit; 0: refused, since a nearer one is there already
    virtual int SetPickPath(const QRTMathPointf& point, const QRTMathDirectionf& direction, float depth,
                            float dimension, int element);
    virtual int SetPickPath(const QRTMathPointf& point, float dimension);
    virtual void AddPickPath(int kind); ///< of HitKind
    virtual void AddPickPath();

    // Does the window, or for surfaces the ray, meet it? 1: it does, and the next hit tells where
    virtual int PickTriangle2D(const float* a, const float* b, const float* c, int withEdges);
    virtual int PickTriangle3D(const float* a, const float* b, const float* c, const float* normal, int element);
    virtual int PickLine3D(const float* a, const float* b, float dimension, const float* direction, int element);
    virtual int PickLine2D(const float* a, const float* b, float dimension);
    virtual int PickPoint3D(const float* point, float dimension, const float* direction, int element);
    virtual int PickPoint2D(const float* point, float dimension);

    virtual int IsOutside3DViewport(const float* center, const float& radius);
    virtual int IsOutside3DViewport(const QRT3DBoundingSphere& sphere);
    virtual int IsInside3DViewport(const float* center, const float& radius);
    virtual int IsInside3DViewport(const QRT3DBoundingSphere& sphere);
    virtual int IsInside2DViewport(const float* point);
    virtual int IsInside2DViewport(const QRT2DBoundingBox& box, float millimetre);
    virtual int IsOutside2DViewport(float x, float y);
    virtual int IsOutside2DViewport(const QRTMathPoint2Df& point);
    virtual int IsOutside2DViewport(const QRT2DBoundingBox& box);
    virtual int IsCursorOutsideClipped2DViewport();
    virtual int IsOutsideClipped2DViewport(const float* point);
    virtual int IsInsideClipped2DViewport(const QRT2DBoundingBox& box);
    virtual int IsInsideScissorPolygon(const QRT2DBoundingBox& box);
    virtual int IsOutsideScissorPolygon(const QRTMathPointf& point);
    virtual int IsOutsideScissorPolygon(); ///< the middle of the window
    virtual void Get2DPickingSquare(float* xMin, float* xMax, float* yMin, float* yMax);

    // Behind the hooks
    virtual std::unique_ptr<QRTPickingRender> MakeChild() const; ///< of the same kind
    virtual void TakeStyle(const QRTPickingRender&) {} ///< what a kind keeps itself, when a child is used again
    virtual void GiveStyle(QRTPickingRender&) const {} ///< … and what its parent learns from it
    virtual bool LooksOutsideOfWindow() const { return false; } ///< then every child is visited
    virtual bool HasOneHitForEachFace() const { return !(_subSubElements & EachTriangle); }
    virtual bool FindsFarSides() const { return false; } ///< of what lies between two cuts

    void SetCurrentPath(const QRTRep* rep);
    void SetCurrentPath(int element); ///< -1: none
    void SetCurrentPath(const QRTList<int>& elements);
    /// Adds the cells of the filter's partition that the pick ray can meet.
    void GetTetrahedraSelectionZone(const l_QRTVisClippingSectionsFilter* filter,
                                    QRTList<QRTVisTetrahedron>& zone) const;

    enum HitKind : std::int32_t { OtherHit, MarkerHit, LineHit };
    enum LineMode : std::int32_t { Lines3DInDepth = 3, Lines3DOnTop = 26, Lines2D = 46 };
    void AddLineHit() { _lineMode == Lines3DOnTop ? AddPickPath(LineHit) : AddPickPath(); }
    void AddMarkerHit() { _lineMode == Lines3DOnTop ? AddPickPath(MarkerHit) : AddPickPath(); }
    void SetWhole(const QRTMathPointf& center); ///< the next hit is all that lies round this point
    virtual bool HoldsWhole(const QRT3DBoundingSphere&) { return false; } ///< each rep in it is a hit as a whole
    bool PickWholeParts(const QRTRep& bag, int inside);                   ///< false: its children ask for a visit

    struct Met // where the window meets something
    {
        QRTMathPointf point;
        float depth;
    };
    std::optional<Met> FindPoint(const float* point);
    std::optional<Met> FindOnLine(const float* a, const float* b);

    // Steps of the test of a triangle
    static constexpr float DimensionOfSurface = 2;
    float GetDeterminant(const QRTMathVectorf& normal) const; ///< with the ray; 0: it is seen edge-on, or has no area
    bool IsBesideWindow(const float* a, const float* b, const float* c) const;
    bool PickEdges(const float* a, const float* b, const float* c, const QRTMathPointf& at,
                   const QRTMathDirectionf& normal, int element,
                   std::optional<float> depthUnderCursor); ///< none: the surface lies beside it

    // Texts and pictures: the corner at the bottom left, and on round them. Nothing where nothing is shown
    using Corners = std::array<QRTMathPointf, 4>;
    std::optional<Corners> FindText2D(const float* point, const QRTUnicodeString& text, QRTAnchorPoint anchor,
                                      float size) const;
    std::optional<Corners> FindText3D(const float* point, const QRTUnicodeString& text, QRTAnchorPoint anchor,
                                      float size) const;
    std::optional<Corners> FindImage2D(const float* point, const QRTPixelImage* image, int dx, int dy) const;
    std::optional<Corners> FindImage3D(const float* point, const QRTPixelImage* image, int dx, int dy) const;
    /// Texts and pictures stand at a point, turned to the eye. Where a cut takes that, all of them is gone; else they stay whole.
    void PickStanding(const float* point, const std::optional<Corners>& corners);
    virtual void PickRectangle(const Corners& corners);
    virtual void NoteGone() {} ///< what stands where a cut has taken its point

    // Of the frustum, what is the window's and what cuts the scene
    bool IsInWindow(const float* point) const;
    bool IsCutAway(const float* point) const;
    bool IsCut() const { return _cutPlanes != 0; }
    // By sections and by scissors in space
    bool IsRemoved(const QRTMathPointf& point);
    bool IsLeftWhole(const QRT3DBoundingSphere& sphere) const;                     ///< … also by planes
    bool IsBeyondCut(const QRTRep& leaf, const QRT3DBoundingSphere& sphere) const; ///< it touches a plane at most
    std::vector<QRTInternal::KeptStretch> CutLine(const QRTMathPoint& a, const QRTMathPoint& b) const;
    /// It lies in the plane of a cut, which removes its solid. `outwards`: of that; null: as its corners turn. Without a place: where
    /// the ray meets it.
    bool IsGoneWithSolid(const QRTInternal::TriangleOnRay& triangle, const float* outwards) const;
    bool IsGoneWithSolid(const QRTInternal::TriangleOnRay& triangle, const float* outwards,
                         const QRTMathPoint& place) const;
    bool IsGoneWithFaces(const QRTMathPointf& point); ///< of an edge
    using Corners3 = std::array<QRTMathPointf, 3>;
    Corners3 GetCornersInCut(const float* a, const float* b, const float* c);            ///< of a triangle of a solid
    bool HasEdgeBetweenCuts(const QRTRep& rep, const QRT3DBoundingSphere& sphere) const; ///< in the window
    float GetReachOverCuts() const;
    // Solids are closed where they are cut: those that draw them tell their surfaces
    void AddWallsOf(QRTViz3DFace& face);
    void AddWallsOf(QRT3DBoundingGP& shape);
    bool MayBeCut(const QRT3DBoundingSphere& sphere) const;                 ///< a part of what lies in it is gone
    bool ClipToPlanes(QRTMathPointf& a, QRTMathPointf& b, int count) const; ///< false: nothing is left
    bool MeetsWindow2D(const float* a, const float* b) const;
    bool IsCursorIn(const float* a, const float* b, const float* c) const; ///< a triangle of a 2D view

    struct Window // in pixels
    {
        float x, halfWidth, y, halfHeight;
    };
    QRTPickPath _path; // the next hit, without its reps and elements
    QRTPickPathList& _list;
    Window _window;
    QRTViewpoint* _pickViewpoint = nullptr; // the caller's

    // In the frame of the current matrix
    QRTMathPointf _near, _far;                 // the ray, as far as no plane cuts it …
    QRTMathVectorf _ray;                       // … and from end to end
    std::optional<QRT3DViewport> _box2D;       // the window of a 2D view
    int _isTurned2D = 0;                       // then only the box tells what lies in it
    std::optional<QRT3DViewport> _clippingBox; // the support's

    std::vector<std::vector<float>> _scissors; // all open ones, each x, y, x, y … in pixels: a hit lies inside of all
    LineMode _lineMode = Lines3DInDepth;
    enum Pieces : int { EachMarker = 1, EachSegment = 2, EachTriangle = 4 }; // that are hits of their own
    int _subSubElements = 0, _stopsAfterFirst = 0, _usesWindowForFaces = 0;
    bool _findsBeside = false, _looksThroughPictures = false, _findsLinesOfShapes = false, _findsAllFaces = false;
    int _acceptsSameElement = 0; // a deeper hit, too, when it is of the same element
    bool _isTriangleHit = false; // of the primitive that draws itself, and no hit has told it

private:
    /// The reps from the view down to the one that is visited. A hit makes a path of them, with its references.
    struct Way
    {
        std::vector<const QRTRep*> reps;
        std::vector<int> elements;
        int level = -1;

        void Push() { ++level; }
        void Pop();
        void Load(const QRTRep& rep);
    };
    struct Plane // what stays lies where the normal points
    {
        QRTMathPointf point;
        QRTMathVectorf normal;
        float margin = 0; // by which more stays
    };
    using Cut = std::vector<Plane>; // in the world
    struct Ray
    {
        QRTMathPointf near, far;
    };
    struct Eye // how deep things lie in front of it, in the frame of the current matrix
    {
        QRTMathVectorf sight;
        float offset = 0, depth = 1; // depth: of everything, in parallel views
        bool isPerspective = false;
    };

    /// The matrix, or `thick` in its place. Null: it makes a point or a line of all, and no ray meets these.
    static const QRT4x4Matrix* MakeInvertible(const QRT4x4Matrix& matrix, QRT4x4Matrix& thick);
    QRTPickingRender& EnterLevel();
    void ChooseFromFew(const QRTList<QRTRep>& children, std::vector<std::uint32_t>& chosen);
    bool ChooseOnSheet(const QRT2DBagRep& bag, std::vector<std::uint32_t>& chosen);
    float GetReachOfWindow() const;
    void MoveFrustumBelow(const QRT4x4Matrix& matrix);
    void MoveRayBelow(const QRT4x4Matrix& matrix);
    void PlaceWindow();
    void PlaceWindow2D();
    bool HoldsPartsWhole(const QRT3DBagRep& bag, QRTLeafPacker& packer);
    void PickParts(const QRT3DBagRep& bag, QRTLeafPacker& packer, int inside);
    using Levels = std::vector<QRTPickingRender*>; // below the matrices of nested parts, one for each depth
    void PickPart(const QRT3DBagRep& part, const QRT4x4Matrix& toWorld, Levels& below, std::size_t depth);
    void PickPartsOf(const QRT3DBagRep& part, const QRT4x4Matrix& toWorld, Levels& below, std::size_t depth);
    void PickWhole(const QRTRep& rep);
    void Begin3D(const QRT3DViewpoint& view);
    void MakeBox2D();

    void UpdateCuts();
    bool IsBehindPlane(const float* point, int first, int end) const;
    void CorrectDepth(float& depth) const;
    const std::vector<Ray>& GetCornerRays();
    std::vector<QRTInternal::RaySegment> GetRays();

    template <class Add>
    void AddWalls(bool isGlass, bool areFaces, Add add);
    bool CutsSight(int firstLetter) const;
    void FindOpenings();
    void FindCutOf(const QRTRep& rep, const QRT3DBoundingSphere* sphere); ///< null: it may be anywhere
    bool IsClosedAtCut() const;
    void AddCutFaces();
    double FindDepthOfCut(double onLine, const QRTMathVector& outwards) const; ///< in parts of the ray

    int GetPriority(int kind) const;
    float GetPrecedence() const;
    bool IsSeenThrough() const;
    void LoadElements(QRTPickPath& hit) const;
    void ApplyDepth();
    float GetMillimetre(const QRT3DBoundingSphere& sphere) const;
    bool IsPixelClipped(const QRTMathPoint2Df& pixel) const;
    bool IsPixelOutsideScissors(const QRTMathPoint2Df& pixel) const;

    bool MeetsTurnedWindow(const QRTMathPoint2Df& first, const QRTMathPoint2Df& second) const;
    bool FindDepth(const QRTMathPointf& point, float& depth) const;
    bool IsBehindHit(const float* a, const float* b, const float* c) const; ///< all of a triangle, of the next hit
    float GetDistanceFromRay(const QRTMathPointf& point) const;
    QRTMathPointf FindNearestToRay(const float* a, const float* b) const; ///< of what lies in the window of a segment
    bool MeetsRay(const QRTInternal::TriangleOnRay& triangle, float& depth);
    struct Corner
    {
        const float *place, *texture; // null: it has no texture coordinates
    };
    bool PickTextured(const Corner& a, const Corner& b, const Corner& c, const float* normal, const float* outwards,
                      int element);
    bool IsClear(const Corner& a, const Corner& b, const Corner& c);
    QRTMathPoint2Df GetPlaceOnPicture(const Corner& corner, const QRTGraphicMaterial& material) const;
    bool HasSideInWindow(const QRTInternal::TriangleOnRay& triangle, float& depth) const;

    /// True: a hit is still to be added.
    bool PickRefined(QRTRefinementEngine::MeshCBData& mesh, int firstElement);
    /// False: it is to be picked as it is.
    template <class Refine>
    bool PickRefined(Refine refine);
    struct Ring
    {
        const float *points, *textures; // null: none
        int step = 1;                   // from one texture coordinate to the next

        Corner Get(int i) const { return {points + 3 * i, textures ? textures + 3 * step * i : nullptr}; }
    };
    bool PickCap(const Ring& ring, int count, const float* normal, const float* outwards);
    bool PickTube(const Ring& ring, const Ring& next, int count);
    void AddRoundHit(bool isMet, const float* rings, int ringCount, int size);
    class NearestPiece;
    template <class GetPoint>
    void PickSegments(int count, int kind, GetPoint getPoint);
    template <class Primitive>
    void PickDynamic(Primitive& primitive);
    bool IsTooSmallToRead(float height) const;
    void PickCharacter(const QRT2DGeometricTextGP& text);
    struct VoxelWalk;
    void PickVoxel(const VoxelWalk& walk, int level, const QRTMathPointf& center, float halfSize);

    std::unique_ptr<QRTPickingRender> _child; // of the next matrix
    const QRT3DViewpoint* _worldViewpoint = nullptr;
    mutable bool _isViewpointCurrent = true; // else it is moved into this frame when somebody asks

    Way _way;
    Ray _whole;                                         // the ray that nothing cuts
    std::optional<QRTInternal::WindowFromEye> _fromEye; // far from the origin
    Eye _eye;
    Cut _supportCut;              // of the main 3D view
    std::vector<Cut> _cuts;       // of filters
    int _cutPlanes = 0;           // in the viewport, behind those of the window
    bool _isParted = false;       // a cut goes through the rep that is visited, and what it draws tells its walls
    std::vector<Ray> _cornerRays; // made when somebody asks

    std::vector<int> _viewModes;              // as they were before reps with a pick mode
    static constexpr int ElementsOfPlane = 2; // 2D reps that stand in space
    int _priorityRepDepth = 0, _elementMode = 0;
    int _isEnabled = 1, _disabledDepth = 0;
    struct LentOpacity
    {
        int depth = 0; // of reps that lend theirs. The first one counts
        bool isGlass = false;
    };
    LentOpacity _lentOpacity;
    struct LentColour
    {
        int depth = 0,
            ofParts = 0; // of reps that lend theirs, and of those among them that do so as parts. The first one counts
        QRTGraphicAttributeSet look;
    };
    LentColour _lentColour;
    std::shared_ptr<QRTInternal::BestHits> _bestHits;
    std::shared_ptr<QRTInternal::CutFaces> _cutFaces;
};
