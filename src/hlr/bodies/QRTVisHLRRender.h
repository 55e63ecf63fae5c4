#pragma once

#include "basics/list.h"
#include "geometry/QRT4x4Matrix.h"
#include "hlr/bodies/LeafReader.h"

#include <cstdint>
#include <memory>
#include <vector>

class QRT3DBoundingGP;
class QRTSurfacicRep;
class QRTVisHLRBody;
class QRTVisHLREdge;
class QRTVisHLRFace;
class QRTVisHLRPoint;
class QRTVisHLRSortAndMergeRender;
class QRTVisHLRTesselEdge;
class QRTVisHLRTriangle;

enum VisHLRModelGenerationMode : std::int32_t {
    QRTHLRPlainEdges,     ///< one for each side along the border of a face
    QRTHLRGeometricEdges, ///< also those of bodies, as they are; the others are joined
    QRTHLRMergedEdges     ///< joined between junctions
};

/// Makes a polyhedral body of each leaf below some reps that has surfaces or lines, for an engine of somebody else. Bodies
/// stand in the scene.
class QRTVisHLRRender : public QRTInternal::LeafReader
{
    QRTDeclareClass(QRTVisHLRRender, QRTRepRender)
public:
    using LeafReader::Draw;
    using LeafReader::DrawRepresentation;
    explicit QRTVisHLRRender(const QRTSupport& support);
    ~QRTVisHLRRender() override;

    void SetVisHLRGenerationMode(VisHLRModelGenerationMode mode) { _mode = mode; }
    void Draw(QRTList<QRTRep>& reps);
    const QRTList<QRTVisHLRBody>& GetVisHLRBodies() const { return _bodies; } ///< the render's, of all drawings so far
    void DestroyBodies();
    /// Makes the edges of the body that is visited. `vertices` are its merged vertices.
    HRESULT BuildEdges(const QRTSurfacicRep* rep, const float* vertices);

    int DrawRepresentation(QRTRep& rep, int inside, void*& state) override;
    int EndDrawRepresentation(QRTRep& rep, void*& state) override;
    QRTRender* PushMatrix(const QRT3x3Matrix& matrix) override;
    QRTRender* PushMatrix(const QRT4x4Matrix& matrix) override;
    void PopMatrix(QRTRender* render) override;
    void AddInstance(QRTRep* rep) override; ///< the rest of the leaf would come twice

    void Draw3DFace(QRT3DFaceGP& face) override;
    void Draw3DPlanarFace(QRT3DPlanarFaceGP& face) override;
    void Draw3DBoundingGP(QRT3DBoundingGP& surface);
    void Draw3DCylinder(QRT3DCylinderGP& cylinder, int orientation) override;
    void Draw3DCurvedPipe(QRT3DCurvedPipeGP& pipe) override;
    void DrawQRTViz3DFace(QRTViz3DFace* face) override;
    void Draw3DLine(QRT3DLineGP& line) override;
    void ImmediateDraw3DPolyline(const float* points, int count, TessFlag status) override;

private:
    struct Leaf;
    class FaceBuilder;

    QRTVisHLRBody& GetBody() const;
    QRTVisHLRTesselEdge* MakeSide(int a, int b);
    QRTVisHLRTesselEdge* FindSide(int a, int b);
    void AddLine(int count, int kind);
    const int* TakeSurface();
    template <class GetFace>
    void AddFaces(QRT3DBoundingGP& surface, GetFace getFace);
    HRESULT ProcessEdge(const float* vertices, QRTGraphicPrimitive* primitive);

    VisHLRModelGenerationMode _mode = QRTHLRPlainEdges;
    QRTList<QRTVisHLRBody> _bodies;
    std::vector<QRT4x4Matrix> _matrices; // each with those above it
    std::unique_ptr<Leaf> _leaf;         // that is visited
};
