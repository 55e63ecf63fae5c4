#pragma once

#include "images/QRTTextureTypes.h"
#include "looks/ViewModes.h"
#include "opengl/driver/WindowParts.h"
#include "opengl/leaves/LeafLists.h"
#include "opengl/meshes/GlyphAtlas.h"
#include "opengl/meshes/ImageAtlas.h"
#include "opengl/sheets/SheetPainter.h"
#include "opengl/streams/PassDrawing.h"
#include "opengl/streams/ViewPlace.h"
#include "opengl/surroundings/SurroundingsPainter.h"
#include "opengl/targets/ShadowOverlay.h"
#include "renders/QRTDrawRender.h"
#include "reps2d/QRTSheetPage.h"

#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

class QRTDataShadowMapping;
class QRTTexturePixelImage;
class QRTVisInfinitePlaneShadow;

namespace QRTInternal {

class SupportPicture;

/// A rectangle of the screen beside a place, and the part of a texture that covers it.
struct ScreenPatch
{
    int x, y, width, height; ///< pixels from the place
    GlyphAtlas::Place picture;
};

/// Draws what the library plays. One serves a pass; below each matrix stands one more, which is kept for the next matrix
/// of the same level.
class QRTGLRender : public QRTDrawRender
{
    QRTDeclareClass(QRTGLRender, QRTDrawRender)
public:
    QRTGLRender(const QRTSupport& support, SupportPicture& picture);
    ~QRTGLRender() override;

    using QRTDrawRender::Draw3DMirror;

    // Views and streams
    void Draw(::list<QRTViewpoint>& viewpoints, int stereo, float value) override;
    void DrawFurtive(::list<QRTViewpoint>& viewpoints, int stereo, float value) override;
    void BeginDraw(QRTViewpoint& viewpoint) override;
    // Both eyes see the same
    void BeginDrawLeft(QRTViewpoint& viewpoint, int, float) override { BeginDraw(viewpoint); }
    void BeginDrawRight(QRTViewpoint& viewpoint, int, float) override { BeginDraw(viewpoint); }
    void EndDraw(QRTViewpoint& viewpoint) override;
    void BeginDrawDL(QRTVizElementType type) override;
    void DrawDLL(const ::list<QRTPooledDisplayList>& lists, QRTVizElementType type) override;
    void DrawDL(QRTDisplayList& displayList, QRTVizElementType type) override;
    void EndDrawDL(QRTVizElementType type) override;
    void EndJitteringDraw(unsigned sample) override;

    // Leaves by the block
    int DrawsLeaves(QRTVizElementType type) override;
    std::size_t DrawLeaves(std::span<const QRTLeafRun> leaves) override;
    bool DrawBagAgain(const QRTWholeBag& bag) override;
    void EndBag(const QRTWholeBag& bag, bool isComplete) override;

    using QRTDrawRender::Draw2DGeometricText;
    void Draw2DGeometricText(QRT2DGeometricTextGP& text, QRTViewpoint* viewpoint, QRTViewport* viewport) override;

    // Drawings by the page
    int DrawsPages(QRTVizElementType type) override;
    void DrawPages(std::span<const QRTSheetRun> pages) override;

    // Surroundings
    void DrawInfiniteBackgrounds(const ::list<QRTVisInfiniteBackground>& backgrounds) override;
    void DrawSSAO(QRTVisSSAO* shade) override;
    void DrawGlowing(QRTVisGlowing* glow) override;
    void DrawAdvancedHighlight(l_QRTVisAdvancedHighlight* highlight) override;
    void DrawInfinitePlane(QRTVisInfinitePlane& plane, float ratio) override;
    void BlendShadowOnScene() override;
    void BindShaderShadowTexture() override;
    void UnbindShaderShadowTexture() override;

    // Matrices
    QRTRender* PushMatrix(const QRT3x3Matrix& matrix) override;
    QRTRender* PushMatrix(const QRT4x4Matrix& matrix) override;

    // Look
    void SetColor(float red, float green, float blue, float alpha) override;
    void SetLineAttributes(const int& thickness, const int& lineType) override;
    void SetMaterialProperties(QRTGraphicMaterial& material) override;
    void SetTexture(int on, QRTGraphicMaterial& material) override;
    void SetAlphaTransparency(int dialog) override;
    void SetPolygonOffset(int on) override;
    void SetPolygonMode(int mode) override;
    void SetRepViewMode(QRTVizElementType type, int mode) override;
    void SetColorMask(int mask) override;
    void SetAllElementInZMode(int on) override;
    void DrawLightSource(QRT3DLightSourceGP& light) override;

    // Cuts
    void SetClippingPlanes(int count, const float* points, const float* normals, int mode) override;
    void SetClippingMode(int mode) override;
    void DrawClippingPlanes(float* record) override;
    void DrawClippingPlanesPass2(float* record) override;
    void EndDrawClippingPlanes(float* record) override;
    void DrawClippingSections(l_QRTVisClippingSectionsFilter* filter) override;
    void DrawClippingSectionsPass2(l_QRTVisClippingSectionsFilter* filter) override;
    void EndDrawClippingSections(l_QRTVisClippingSectionsFilter* filter) override;
    int IsClippingSectionsPass2Activated() override { return 1; }
    void BeginSolid(std::uint32_t key, const QRTGraphicAttributeSet& edges) override;
    void SetWallsOfSolid(const SolidWalls& walls) override { _drawing->GetSolid().walls = &walls; }
    void DrawSurfaceAtCut(QRT3DBoundingGP& surface) override;
    void DrawScissor(float* polygon, const QRTGraphicAttributeSet& attributes) override;
    void EndDrawScissor() override;

    // Primitives that keep their geometry
    void Draw3DFace(QRT3DFaceGP& face) override;
    void Draw3DPlanarFace(QRT3DPlanarFaceGP& face) override;
    void Draw3DMirror(QRT3DMirrorGP& mirror, unsigned dimension) override;
    void Draw3DCylinder(QRT3DCylinderGP& cylinder, int orientation) override;
    void Draw3DCurvedPipe(QRT3DCurvedPipeGP& pipe) override;
    void Draw3DEdge(QRT3DEdgeGP& edge) override;
    void Draw3DLine(QRT3DLineGP& line) override;
    void Draw3DMarker(QRT3DMarkerGP& marker) override;
    void Draw3DIndexedLine(QRT3DIndexedLineGP& line) override;
    void DrawQRTViz3DFace(QRTViz3DFace* face) override;
    void DrawQRTViz3DEdge(QRTViz3DEdge* edge) override;
    void DrawQRTViz3DLine(QRTViz3DLine* line) override;
    void DrawQRTViz3DMarker(QRTViz3DMarker* marker) override;
    void DrawQRTVizIndexed3DMarker(QRTVizIndexed3DMarker* marker) override;
    void DrawQRTVizUV3DFace(QRTVizUV3DFace* face, QRT3DViewpoint* viewpoint, QRT3DViewport* viewport) override;
    void DrawQRTVizUV3DEdge(QRTVizUV3DEdge* edge, QRT3DViewpoint* viewpoint, QRT3DViewport* viewport) override;
    void DrawQRTVizUV3DLine(QRTVizUV3DLine* line, QRT3DViewpoint* viewpoint, QRT3DViewport* viewport) override;

    // The texture is part of the look, so these are drawn as all others
    void Draw3DCylinder1DTexture(QRT3DCylinderGP& cylinder, int end) override { Draw3DCylinder(cylinder, end); }
    void Draw3DCylinder2DTexture(QRT3DCylinderGP& cylinder, int end) override { Draw3DCylinder(cylinder, end); }
    void Draw3DCurvedPipe1DTexture(QRT3DCurvedPipeGP& pipe) override { Draw3DCurvedPipe(pipe); }
    void Draw3DCurvedPipe2DTexture(QRT3DCurvedPipeGP& pipe) override { Draw3DCurvedPipe(pipe); }
    void DrawQRTViz3DFace1DTexture(QRTViz3DFace* face) override { DrawQRTViz3DFace(face); }
    void DrawQRTViz3DFace2DTexture(QRTViz3DFace* face) override { DrawQRTViz3DFace(face); }

    // Immediate operations
    using QRTDrawRender::DrawDynamicGP;
    void DrawDynamicGP(QRTDynamicGP& primitive) override;
    void ImmediateDraw3DMarker(const float* points, int count, QRTSymbolType symbol) override;
    void ImmediateDrawVoxelTree(QRTVizVoxelGP* tree, int level, int flag, float size) override;
    void ImmediateDraw3DLine(const float* points, int count, int kind, TessFlag flag) override;
    void ImmediateDraw3DAnnotationText(const float* point, const QRTUnicodeString& text, QRTAnchorPoint anchor,
                                       float size, int flag) override;
    void ImmediateDraw3DImagePixel(const float* point, const QRTPixelImage* image, int dx, int dy,
                                   int alphaMode) override;
    void ImmediateDraw2DMarker(const float* points, int count, QRTSymbolType symbol) override;
    void ImmediateDraw2DLine(const float* points, int count, int kind, TessFlag flag) override;
    void ImmediateDraw2DAnnotationText(const float* point, const QRTUnicodeString& text, QRTAnchorPoint anchor,
                                       float size, int flag, const QRTGraphicAttributeSet* textAttributes,
                                       const QRTGraphicAttributeSet* frameAttributes) override;
    void ImmediateDraw2DImagePixel(const float* point, const QRTPixelImage* image, int alphaMode, int dx,
                                   int dy) override;
    void ImmediateDraw2DImage(const float* low, const float* high, const QRTPixelImage* image) override;
    void ImmediateDraw2DPolygon(const float* points, int count, int fill, int groups, const int* types,
                                const int* sizes, const int* indices, TessFlag flag) override;
    void ImmediateDraw2DQuadStrip(const float* points, int count, const float* colors) override;
    void ImmediateDrawTriangle(float* a, float* b, float* c) override;
    void ImmediateDrawOcclusionBox(float xMin, float yMin, float zMin, float xMax, float yMax, float zMax) override;
    void ReadFrontBuffer(const int* rectangle, QRTPixelImage* image) override;

    void BeginSample(::list<QRTViewpoint>& viewpoints) override;

private:
    static constexpr int Lines =
        QRTViewMode::Edges | QRTViewMode::Outlines; ///< where cuts end solids they have a border too

    bool IsSeen() const { return GetRenderMode() == Picture || GetRenderMode() == MirroredScene; } ///< what is drawn
    void ShowWire(int stream, bool isWire);
    GLuint GetPicture(QRTTexturePixelImage& image, TextureRule rule = TextureRule::Replace); ///< 0: it has none
    std::array<float, 16> GetBackgroundProjection() const;
    GLuint GetSkySampler(const QRTVisInfiniteBackground& background) const;
    void DrawOverView(const QRTGraphicMaterial& effect, bool isAdded = false);
    PixelRectangle FindOnView(const QRT3DBoundingSphere& sphere, float border, const PixelRectangle& within) const;
    CutBorders GetBorders() const;
    ViewFacts GetViewFacts() const;
    StreamContent GetContent(const QRTDisplayList& displayList, QRTVizElementType type) const;
    void DrawGlass(const ::list<QRTPooledDisplayList>& lists);
    ViewPlace FindPlace(QRTViewpoint& viewpoint);
    struct Content ///< of the view that is drawn
    {
        std::uint64_t thicknesses = 0; ///< of all lines, a bit each
        bool hasLines = false;         ///< in depth; of reps with a mode of their own where its own shows none
        bool hasMarks = false;         ///< the same
        bool hasMarksUnderGlass = false, hasHighlightsUnderGlass = false;
    };
    Content FindContent(const QRTViewpoint& viewpoint);
    void ShowWhatTheModeAsks();
    void CoverPart();
    void KeepToOwnPixels(QRTVizElementType type);
    std::optional<ShadowOverlay::Shadow> GetShadow(const QRTDataShadowMapping& data, int light) const;
    void AddShadows(int number, std::vector<ShadowOverlay::Shadow>& shadows);
    void DrawShadows(const std::vector<ShadowOverlay::Shadow>& shadows);
    void ShadeSurfaces(std::span<const ShadowOverlay::Shadow> shadows);
    void ShadeGlow();
    bool BlendPictureOfShadow(QRTDataShadowMapping& data);
    bool KeepsScene() const;
    bool ShowsKeptScene() const;

    // Mirrors
    void MarkBorder(QRT3DMirrorGP& mirror); ///< in the stencil buffer
    void ShowGlowInMirror();
    void BeginMirrors();
    void EndMirrors();
    bool FindMirrorPlane(QRTMathPointf& point, QRTMathVectorf& normal) const;
    Affine GetReflectionOfEye() const;
    Affine GetReflectionOfSurroundings() const;
    DrawState GetStateOfSurroundings() const;
    unsigned FindMirror(QRT3DMirrorGP& mirror) const;
    Reflection GetReflection() const;
    int GetPixelSize() const;
    void DrawWithEffect(std::uint32_t shape, const QRTGraphicMaterial& effect, bool isHighlighted = false);

    std::function<GLuint(const std::string&, QRTTexturePixelImage*)> GetEffectTextures();

    class GroundDrawer;
    void DrawInfiniteBackground(const QRTVisInfiniteBackground& background, const float* toClip);
    float GetPixelScale() const;
    float GetWidth(int thickness) const;
    std::pair<std::uint16_t, float> GetPattern(int lineType) const;
    /// A number that the painter gave, good for one of its rounds.
    struct PainterNumber
    {
        std::uint32_t number = 0, round = 0;

        template <class Add>
        std::uint32_t Get(const Painter& painter, Add add)
        {
            if (round != painter.GetRound()) {
                number = add();
                round = painter.GetRound();
            }
            return number;
        }
        void Forget() { round = 0; }
    };
    /// What follows from the matrix that made this render.
    struct Level
    {
        Affine own;
        WayToEye toEye; ///< with all above it
        bool isToEyeKnown = false;
        std::uint64_t numberOfCuts = 0; ///< as CutStack tells
        QRTSectionTree cuts;
        double hairOfCuts = 0; ///< from a plane, in which pixels may be taken for some on its other side
        PainterNumber leaf, sheetFrame;
        bool isLeafCut = false;
        PainterNumber frameBelow;  ///< the frame that the leaves one level below stand in
        PainterNumber centerBelow; ///< a leaf in its centre

        void Begin(const Affine& matrix);
    };
    /// What a stream says only where it changes: it goes on through all levels.
    class PieceDrawer;
    struct Appearance
    {
        std::uint32_t colour;
        Look look;                                      ///< its parts for surfaces and for lines
        float ambientShare = 0.3f, diffuseShare = 0.8f; ///< the material's, with whatever colour
        QRTMappingFunction mapping{};                   ///< of the texture
        bool hasClearPixels = false;                    ///< that one
        struct
        {
            PainterNumber surface, line, edge;
        } looks;                             ///< that follow from it
        QRTGraphicAttributeSet edgesOfSolid; ///< in a cut
        bool isWire = false;                 ///< whatever its look says
        // By who isn't among the render's attributes
        bool isLentToLines = false; ///< the colour
        bool isHighlighted = false;
        bool isSurfaceHighlighted = false;        ///< that of looks.surface
        bool isBorderAlone = false;               ///< of surfaces that come now: where cuts end them
        std::shared_ptr<PieceDrawer> pieceDrawer; ///< of the stream
        std::vector<std::uint32_t> triangles;     ///< of the polygon that is being drawn
    };
    struct Border // of a scissor whose content is being drawn
    {
        const float* polygon = nullptr; ///< null: it isn't shown
        Appearance look;
    };
    void DrawBorder(const float* polygon);

    class SheetWriter;
    void SetSheetLetters(SheetPainter& sheet) const;
    SheetFrame GetSheetFrame() const;
    std::uint32_t AddLooksOfPages(SheetPainter& sheet, std::span<const QRTSheetPage::Look> looks);
    SheetLook GetSheetLook() const;
    enum class Drawn { Surface, Line, Edge, Marker, Pixels }; ///< edges are those of bodies

    QRTGLRender(const QRTGLRender& parent);
    std::unique_ptr<QRTDrawRender> CreateLevel() const override;
    void StandUnder(QRTGLRender& parent, const Affine& own);

    std::optional<Frame> GetLeafFrame() const;
    PieceDrawer& GetPieceDrawer();
    bool DrawsBlocks() const;
    bool ListsLeaves() const;
    void DrawListsLater();
    std::size_t DrawSeenLeaves(std::span<const QRTLeafRun> leaves);
    std::size_t DrawRestOfCuts(std::span<const QRTLeafRun> leaves);
    std::size_t CloseLeaves(std::span<const QRTLeafRun> leaves);
    QRTSectionTree::Answer AskCuts(const QRTMathPointf& center, float radius);
    QRTSectionTree::Answer AskCuts(const QRTWholeBag& bag);
    QRTSectionTree::Answer AskCuts(const QRTLeafRun& run);
    const CutBlocks::Answers& AskCutsOfLeaves(const QRTLeafRun& run);
    bool IsCut(const QRTLeafRun& run, std::uint32_t leaf);

    // Faces that close solids
    class CutDrawer;
    void CloseWall(const SolidCuts::Wall& wall, bool hasCoordinates);
    void CloseSolids();
    void DrawBordersOfCuts();
    ClosingStyle FindStyleOfCut(bool haveCoordinates);
    std::uint32_t FindColourOfEdges(); ///< of the solid that is closed
    bool AreClosedTogether(const SolidWalls& walls) const;
    void SetLookOfCut(const SolidWalls& walls);
    void SetColourOfCut(std::uint32_t colour);
    bool CloseTogether(const QRT3DFaceGP& face);

    static std::uint32_t Pack(float red, float green, float blue, float alpha);
    LeafLists::ColourMap GetColours() const;
    const WayToEye& GetToEye() const;    ///< from the frame of this render
    const QRTSectionTree& GetCutsHere(); ///< that are open now, in this frame
    QRTSectionTree MoveIntoScene(QRTSectionTree cut) const;
    std::uint32_t GetFrame(Painter& painter);
    const std::array<float, 4>& GetFrameCenter() const;
    void PlaceFromCenter(const float* point, const std::array<float, 4>& center, float* place) const;
    Instance GetInstance(Painter& painter);
    std::uint32_t GetKind(const Shape& shape) const;
    bool IsHighlighted() const;
    bool IsThinGlassOverItself() const;
    bool IsOpaqueAmongGlass() const;
    std::uint32_t GetLook(Painter& painter, Drawn drawn, std::uint32_t kind = 0, const Shape* shape = nullptr);
    // Of what keeps its geometry: numbers of the painter
    template <class Make>
    std::uint32_t GetShape(const void* key, Make make);
    std::uint32_t GetShape(QRT3DFaceGP& face);
    std::uint32_t GetShape(QRT3DEdgeGP& edge);
    std::uint32_t GetShape(QRT3DLineGP& line);
    void DrawShape(std::uint32_t number, Drawn drawn);
    void DrawSurface(QRT3DBoundingGP& surface, std::uint32_t shape);
    template <class Make>
    void DrawKept(const void* key, Drawn drawn, Make make);
    void DrawArrow(const float* points);
    void DrawShape(Painter& painter, const Shape& shape, Drawn drawn, std::uint32_t kind = 0);
    template <class Refine>
    /// False: it is to be drawn as it is.
    bool DrawRefined(QRT3DViewpoint* viewpoint, QRT3DViewport* viewport, Drawn drawn, Refine refine);

    // What keeps its size in pixels
    void DrawPatches(const std::array<float, 3>& place, std::span<const ScreenPatch> patches, GLuint texture,
                     TextureRule rule = TextureRule::ModulateAll, bool areSmoothLetters = false);
    struct ScaledFont
    {
        int number;
        float scale; ///< pixels for one of its letters' pictures
    };
    ScaledFont FindFont(float height) const;
    void DrawText(const std::array<float, 3>& place, const QRTUnicodeString& text, QRTAnchorPoint anchor,
                  const ScaledFont& scaled);
    float GetTextPixels(float height) const;
    std::array<float, ScreenSizes> GetTextHeights() const;
    void DrawTextBar(const float* point, const QRTUnicodeString& text, QRTAnchorPoint anchor);
    const ImageAtlas::Place* FindImage(const QRTPixelImage* image);
    void DrawImage(const std::array<float, 3>& place, const QRTPixelImage* image, int x, int y, float scale);
    void DrawOnSheet(QRTSheetRecord::Kind kind, const float* point, const std::array<float, 2>& more,
                     const QRTPixelImage* image);

    SupportPicture* _picture;
    std::unique_ptr<PassDrawing> _ownDrawing; ///< of the first level
    PassDrawing* _drawing;
    std::unique_ptr<Appearance> _ownAppearance; ///< of the first level
    Appearance* _now;
    QRTGLRender* _parent = nullptr;
    mutable Level _level;
    Content _content;
    bool _isArrow = false;        ///< what is drawn now
    std::vector<Border> _borders; ///< one inside the other
    int _mirrorPlane = -1;        ///< of the state machine, while the scene behind a mirror is drawn
    std::optional<std::array<float, 16>> _sceneProjection; ///< of the main view
    WindowParts _parts;                                    ///< that views fill in this picture
    bool _keepsToOwnPixels = false;                        ///< in this stream
};

} // namespace QRTInternal
