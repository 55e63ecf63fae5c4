#pragma once

#include "files/QRTVizXMLStreamOptions.h"
#include "files/QRTVizXMLStreamer.h"
#include "outlines/PointNumbers.h"
#include "system/QRTUnicodeString.h"

#include <unordered_map>
#include <utility>
#include <vector>

class QRT3DAnnotationTextGP;
class QRT3DBoundingGP;
class QRTRep;

namespace QRTInternal {

/// Whether something is highlighted, dimmed, hidden …, and its priority. Attributes that aren't there change nothing.
void WriteFlags(const QRTGraphicAttributeSet& look, QRTLightXmlElementItf& element);
void ReadFlags(const QRTLightXmlElementItf& element, QRTGraphicAttributeSet& look);

/// The colour and lines that were set, where groups above lend others: these groups lend them again when they are read.
void WriteOwnLook(const QRTGraphicAttributeSet& look, QRTLightXmlElementItf& element);
void ReadOwnLook(const QRTLightXmlElementItf& element, QRTGraphicAttributeSet& look);

/// Elements of both dialects. KVXML has an element of its own for each list of numbers; XAML has attributes, and is only
/// written:
///
///     <Face>                                             <GeometryModel3D>
///       <SurfaceAttributes color="200 130 60 255"/>        <GeometryModel3D.Material> …
///       <Positions>0 0 0,1 0 0,0 1 0</Positions>           <GeometryModel3D.Geometry>
///       <Normals>0 0 1</Normals>                             <MeshGeometry3D Positions="…" TriangleIndices="0 1 2"/>
///       <Triangles>0 1 2</Triangles>
///     </Face>
///
/// The number behind an element tells what it is of: the face of a body, or nothing.
class SceneXMLStreamer final : public QRTVizXMLStreamer
{
public:
    explicit SceneXMLStreamer(const QRTVizXMLStreamOptions& options) : QRTVizXMLStreamer(options) {}

    HRESULT StreamFace(QRT3DFaceGP* face, Element* element, int number) override;
    HRESULT StreamEdge(QRT3DEdgeGP* edge, Element* element, int number) override;
    HRESULT StreamEdgeAsLine(QRT3DEdgeGP* edge, Element* element, int number) override;
    HRESULT StreamLine(QRT3DLineGP* line, Element* element, int number) override;
    HRESULT StreamPoint(QRT3DMarkerGP* marker, Element* element, int number) override;
    HRESULT StreamIndexedPoint(QRT3DMarkerGP* marker, Element* element, int number) override;
    HRESULT StreamVertexBuffer(QRTVizVertexBuffer* buffer, Element* element, int number) override;
    HRESULT StreamLightSource(QRT3DLightSourceRep* light, Element* element, int number) override;
    HRESULT StreamFaceAttribute(const QRTGraphicAttributeSet& look, Element* element, int number) override;
    HRESULT StreamLineAttribute(const QRTGraphicAttributeSet& look, Element* element, int number) override;
    HRESULT StreamPointAttribute(const QRTGraphicAttributeSet& look, Element* element, QRTSymbolType symbol,
                                 int number) override;

    HRESULT UnStreamFace(Element* element, QRT3DFaceGP*& face) override;
    HRESULT UnStreamEdge(Element* element, QRT3DEdgeGP*& edge, int& first, int& second) override;
    HRESULT UnStreamLine(Element* element, QRT3DLineGP*& line) override;
    HRESULT UnStreamPoint(Element* element, QRT3DMarkerGP*& marker) override;
    HRESULT UnStreamIndexedPoint(Element* element, QRT3DMarkerGP*& marker) override;
    HRESULT UnStreamVertexBuffer(Element* element, QRTVizVertexBuffer*& buffer) override;
    HRESULT UnStreamLightSource(Element* element, QRT3DLightSourceRep*& light) override;
    HRESULT UnStreamFaceAttribute(Element* element, QRTGraphicAttributeSet& look) override;
    HRESULT UnStreamLineAttribute(Element* element, QRTGraphicAttributeSet& look) override;
    HRESULT UnStreamPointAttribute(Element* element, QRTGraphicAttributeSet& look, QRTSymbolType& symbol) override;

    /// A text faces the screen: the groups above move its place alone.
    HRESULT StreamText(const QRT3DAnnotationTextGP& text, Element& element);
    HRESULT UnStreamText(const Element& element, QRT3DAnnotationTextGP*& text);

    /// The faces of the body that is written or read: its edges lie on them.
    void SetFaces(std::vector<QRT3DFaceGP*> faces);
    void AddFace(QRT3DFaceGP* face) { _faces.push_back({face, {}}); }
    /// Its first face is written with the vertices that it runs through, also with those that no triangle has.
    void NoteVerticesOf(QRT3DEdgeGP& edge);

    /// What a body holds and its element can't: the bag that holds the body writes it next, as a record. False: there is none.
    bool AddBeside(QRTRep& part);
    std::vector<QRTUnicodeString> TakeBeside() { return std::exchange(_beside, {}); }
    void EnterBag() { _isInBag = true; }

    /// Nothing that is read of the document counts.
    void Refuse() { _isRefused = true; }
    bool IsRefused() const { return _isRefused; }
    /// An element of the document can't be read, and the scene lacks it.
    void NoteLoss() { _isWhole = false; }
    bool IsWhole() const { return _isWhole; }

private:
    struct FaceOfBody
    {
        QRT3DFaceGP* face;
        VerticesByPoint vertices; // from the first edge on that is read
    };

    HRESULT StreamPointsOf(QRT3DEdgeGP* edge, Element* element);
    HRESULT StreamPolyline(const float* points, unsigned count, Element* element);
    HRESULT StreamLook(const char* name, const QRTGraphicAttributeSet& look, Element* element,
                       const QRTSymbolType* symbol = nullptr);
    HRESULT UnStreamLook(const char* name, Element* element, QRTGraphicAttributeSet& look,
                         QRTSymbolType* symbol = nullptr);
    int FindPlace(FaceOfBody& face, const float* point); ///< -1: no vertex is there

    std::vector<FaceOfBody> _faces;
    std::unordered_map<const QRT3DBoundingGP*, std::vector<int>> _placesOfEdges;
    std::vector<QRTUnicodeString> _beside;
    bool _isInBag = false, _isRefused = false, _isWhole = true;
};

} // namespace QRTInternal
