/*
 * Declares the state that goes along on a walk over a scene while it is turned into XML, and a
 * text buffer for numbers. A walk pushes and pops matrices and materials and switches inherited
 * looks on and off, so that the operations on elements can ask for what is in force where they are
 * called. Beside this, arrays of floats and indices become text and come back, or a text is gone
 * through value by value. Stacks, inherited looks, the text and its position exist once in each
 * object, so two walks can't share a streamer.
 */
#pragma once

#include "geometry/QRT4x4Matrix.h"
#include "looks/QRTGraphicAttributeSet.h"
#include "looks/QRTRenderTypes.h"
#include "system/QRTRef.h"
#include "system/QRTResult.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

class QRT3DEdgeGP;
class QRT3DFaceGP;
class QRT3DLightSourceRep;
class QRT3DLineGP;
class QRT3DMarkerGP;
class QRTColorMap;
class QRTGraphicMaterial;
class QRTLightXmlElementItf;
class QRTUnicodeString;
class QRTVizVertexBuffer;
class QRTVizXMLStreamOptions;

// The values run from 0 to 4, and Inherited::count has five entries to match. A sixth kind, used
// as an index there, would lie past the end of that array.
enum _XMLInheritance : std::int32_t { QRTXMLColor, QRTXMLAlpha, QRTXMLLineType, QRTXMLThickness, QRTXMLSecondColor };
enum _XMLMaterialInheritance : std::int32_t { QRTXMLOwnMaterial, QRTXMLInheritedMaterial, QRTXMLForcedMaterial };
struct RGBAStruct
{
    // The order of the bytes counts wherever the struct is read as one 32-bit word. On a
    // little-endian machine alpha is the lowest byte: red 0x11, green 0x22, blue 0x33 and alpha
    // 0x44 make 0x11223344.
    std::uint8_t alpha, blue, green, red;
};

/// What is known on the way through a scene that becomes XML, and arrays of numbers as text. Matrices, materials and looks
/// that are lent from above hold for what is written next.
///
/// Derived by the plug-in, which fills the operations on elements. Here they answer E_NOTIMPL.
class QRTVizXMLStreamer
{
public:
    using Element = QRTLightXmlElementItf;
    // The options are kept as a reference and not as a copy, so they must live longer than the
    // streamer. A temporary would compile here and leave the reference dangling.
    explicit QRTVizXMLStreamer(const QRTVizXMLStreamOptions&);
    QRTVizXMLStreamer(const QRTVizXMLStreamer&) = delete;
    QRTVizXMLStreamer& operator=(const QRTVizXMLStreamer&) = delete;
    // Must be defined where QRTColorMap is a complete type, since the unique_ptr to it can't
    // delete a type that is only declared, as it is here.
    virtual ~QRTVizXMLStreamer();

    virtual HRESULT StreamEdge(QRT3DEdgeGP*, Element*, int);
    virtual HRESULT StreamEdgeAsLine(QRT3DEdgeGP*, Element*, int);
    virtual HRESULT StreamFace(QRT3DFaceGP*, Element*, int);
    virtual HRESULT StreamFaceAttribute(const QRTGraphicAttributeSet&, Element*, int);
    virtual HRESULT StreamIndexedPoint(QRT3DMarkerGP*, Element*, int);
    virtual HRESULT StreamLightSource(QRT3DLightSourceRep*, Element*, int);
    virtual HRESULT StreamLine(QRT3DLineGP*, Element*, int);
    virtual HRESULT StreamLineAttribute(const QRTGraphicAttributeSet&, Element*, int);
    virtual HRESULT StreamPoint(QRT3DMarkerGP*, Element*, int);
    virtual HRESULT StreamPointAttribute(const QRTGraphicAttributeSet&, Element*, QRTSymbolType, int);
    virtual HRESULT StreamVertexBuffer(QRTVizVertexBuffer*, Element*, int);
    virtual HRESULT UnStreamEdge(Element*, QRT3DEdgeGP*&, int&, int&);
    virtual HRESULT UnStreamFace(Element*, QRT3DFaceGP*&);
    virtual HRESULT UnStreamFaceAttribute(Element*, QRTGraphicAttributeSet&);
    virtual HRESULT UnStreamIndexedPoint(Element*, QRT3DMarkerGP*&);
    virtual HRESULT UnStreamLightSource(Element*, QRT3DLightSourceRep*&);
    virtual HRESULT UnStreamLine(Element*, QRT3DLineGP*&);
    virtual HRESULT UnStreamLineAttribute(Element*, QRTGraphicAttributeSet&);
    virtual HRESULT UnStreamPoint(Element*, QRT3DMarkerGP*&);
    virtual HRESULT UnStreamPointAttribute(Element*, QRTGraphicAttributeSet&, QRTSymbolType&);
    virtual HRESULT UnStreamVertexBuffer(Element*, QRTVizVertexBuffer*&);

    // On the way through the scene
    const QRTVizXMLStreamOptions& GetOptions() const;
    void SetVertexBuffer(QRTVizVertexBuffer*);
    void PushMatrix(const QRT4x4Matrix&);
    void PopMatrix();
    // Matrices lie by value in a vector, which may move them when it grows. A pointer to one of
    // them shouldn't be kept across a PushMatrix or its own PopMatrix.
    const QRT4x4Matrix* GetCurrentMatrix() const; ///< null: none
    void PushMaterial(QRTGraphicMaterial*, _XMLMaterialInheritance);
    void PopMaterial();
    QRTGraphicMaterial* GetCurrentMaterial() const;
    void ConvertIndexedColorToRGBColor(unsigned index, RGBAStruct&) const;
    // The two overloads differ in the order of their last two arguments: a word of flags is
    // followed by the look and then the bool, a single kind by the bool and then the look.
    void SetInheritanceMode(unsigned flags, const QRTGraphicAttributeSet&, bool entering);
    void SetInheritanceMode(_XMLInheritance, bool on, const QRTGraphicAttributeSet&);
    bool GetInheritanceMode(_XMLInheritance, QRTGraphicAttributeSet&) const;

    // Write arrays as text, and read them back. Free arrays that were read by delete[]. 1: there is nothing to write or read
    HRESULT StreamVertexArray(const float*, unsigned count, QRTUnicodeString&, bool areNormals = false);
    HRESULT StreamNormalArray(const float*, unsigned count, QRTUnicodeString&);
    HRESULT StreamVertexArrayFromIndices(const float*, unsigned count, const unsigned* indices, QRTUnicodeString&);
    HRESULT StreamIndexArray(const unsigned*, unsigned count, QRTUnicodeString&, bool asTheyAre = false);
    HRESULT StreamTextureArray(const float*, unsigned count, unsigned dimension, unsigned stride, QRTUnicodeString&,
                               unsigned* found = nullptr);
    HRESULT UnStreamVertexArray(const QRTUnicodeString&, float*&, unsigned& count);
    HRESULT UnStreamNormalArray(const QRTUnicodeString&, float*&, unsigned& count);
    HRESULT UnStreamIndexArray(const QRTUnicodeString&, unsigned*&, unsigned& count);
    HRESULT UnStreamTextureArray(const QRTUnicodeString&, float*&, unsigned& count, unsigned& dimension);

    // Read a text number by number
    void SetTextBuffer(const char*, unsigned length);
    void SetTextBuffer(const QRTUnicodeString&);
    HRESULT GetTextBuffer(const char*&, unsigned& length) const;
    const char* GetTextBuffer() const;
    unsigned GetLength() const;
    unsigned GetCurrentPosition() const;
    void SetCurrentPosition(unsigned);
    void ResetBuffer();
    // The type of the argument picks the overload, and no conversion is preferred: Write(3) is
    // ambiguous and doesn't compile, while Write(3u) takes the unsigned one.
    HRESULT Write(char);
    HRESULT Write(unsigned);
    HRESULT Write(float);
    HRESULT WriteTriangle(const unsigned*);
    HRESULT WriteVertex(const float*);
    HRESULT Read(char&);
    HRESULT Read(unsigned&);
    HRESULT Read(float&);
    HRESULT ReadTriangle(unsigned*);
    HRESULT ReadVertex(float*);

protected:
    unsigned GetVertexCount() const { return _vertexCount; } ///< of the current vertex buffer

private:
    struct Material
    {
        // A plain pointer, so taking an entry off the stack releases nothing by itself, unlike
        // _vertexBuffer, which is held by a QRTRef.
        QRTGraphicMaterial* material = nullptr;
        _XMLMaterialInheritance inheritance = QRTXMLOwnMaterial;
    };
    // Holds one value for each kind and no stack, so an outer value can't be found here again once
    // an inner one has replaced it.
    struct Inherited
    {
        int count[5] = {};
        std::uint32_t color = 0, secondColor = 0;
        unsigned lineType = 0;
        QRTGraphicAttributeSet thickness; ///< the rest of it says nothing
        int alpha = 0;
    };

    HRESULT Append(const char* text, std::size_t size);
    // The templates are only declared here. They can be instantiated just where their definitions
    // are visible, so a derived class in another source file couldn't use them even if they were
    // protected.
    template <class Number>
    HRESULT AppendNumber(Number value);
    template <class Number>
    HRESULT AppendNumbers(const Number* values, int count);
    template <class Number>
    HRESULT ReadNumbers(Number* values, int count);
    void Separate(unsigned i, char separator);
    HRESULT AppendPoint(const float* point, bool isNormal);
    void Capture(_XMLInheritance kind, const QRTGraphicAttributeSet& look);
    std::uint32_t GetColorWord(const QRTGraphicAttributeSet& look) const;
    HRESULT HandOver(QRTUnicodeString& text, HRESULT result) const;

    const QRTVizXMLStreamOptions& _options;
    const std::unique_ptr<QRTColorMap> _colorMap;
    QRTRef<QRTVizVertexBuffer> _vertexBuffer;
    unsigned _vertexCount = 0;
    std::vector<QRT4x4Matrix> _matrices;
    std::vector<Material> _materials; // in force at each level
    Inherited _inherited;
    // Pointers to its characters hold only until the text is next changed, because a string may
    // move them when it grows.
    std::string _text;
    std::size_t _position = 0;
};
