/*
 * Turns arrays of points, normals, indices and texture coordinates into XML text and back, and
 * keeps track of the matrices, materials and inherited looks in force on the way through a scene.
 * The array writers share one text buffer with the methods that work number by number: they reset
 * it, append entry by entry and hand the result over, so earlier contents and the position are
 * lost. Points and normals are written through the matrix on top of the stack, which must
 * therefore be pushed first. The array readers parse the given string and leave the buffer alone.
 * The methods for whole elements just answer E_NOTIMPL.
 */
#include "files/QRTVizXMLStreamer.h"

#include "files/QRTVizXMLStreamOptions.h"
#include "files/XMLNumbers.h"
#include "geometry/TurnNormal.h"
#include "looks/Inheritance.h"
#include "looks/QRTColorMap.h"
#include "looks/QRTGraphicMaterial.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "system/QRTTokens.h"
#include "system/QRTUnicodeString.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <new>

using namespace QRTInternal;

namespace {

// A positive HRESULT passes SUCCEEDED, so a caller that needs data has to look at the count as
// well.
constexpr HRESULT NothingThere = 1;
constexpr unsigned LargestDimension = 3;

template <class Number>
Number ToNumber(std::string_view token)
{
    Number number;
    ReadNumber(token, number);
    return number;
}

/// The numbers between separators, in an array for delete[].
template <class Number>
HRESULT ParseNumbers(const QRTUnicodeString& text, const char* separators, Number*& numbers, unsigned& count,
                     unsigned ofEach)
{
    // Cleared first, so that each early return leaves null and 0.
    numbers = nullptr;
    count = 0;
    const QRTString bytes = text.ConvertToString();
    std::vector<Number> found;
    QRTTokens tokens(bytes.ConvertToChar(), separators);
    for (std::string_view token; tokens.Next(token);)
        found.push_back(ToNumber<Number>(token));
    if (found.empty())
        return NothingThere;
    // Incomplete groups are refused: 7 numbers with 3 for each point are an error, not two points
    // and a rest.
    if (found.size() % ofEach != 0)
        return E_FAIL;
    numbers = new (std::nothrow) Number[found.size()];
    if (!numbers)
        return E_OUTOFMEMORY;
    std::ranges::copy(found, numbers);
    // Counts groups, not numbers: 12 numbers with 3 for each give 4.
    count = static_cast<unsigned>(found.size() / ofEach);
    return S_OK;
}

} // namespace

QRTVizXMLStreamer::QRTVizXMLStreamer(const QRTVizXMLStreamOptions& options)
    : _options(options), _colorMap(std::make_unique<QRTColorMap>())
{}

QRTVizXMLStreamer::~QRTVizXMLStreamer() = default;

const QRTVizXMLStreamOptions& QRTVizXMLStreamer::GetOptions() const
{
    return _options;
}

// --- Elements: the plug-in's -----------------------------------------------------------------------------------------

HRESULT QRTVizXMLStreamer::StreamEdge(QRT3DEdgeGP*, Element*, int)
{
    return E_NOTIMPL;
}
HRESULT QRTVizXMLStreamer::StreamEdgeAsLine(QRT3DEdgeGP*, Element*, int)
{
    return E_NOTIMPL;
}
HRESULT QRTVizXMLStreamer::StreamFace(QRT3DFaceGP*, Element*, int)
{
    return E_NOTIMPL;
}
HRESULT QRTVizXMLStreamer::StreamFaceAttribute(const QRTGraphicAttributeSet&, Element*, int)
{
    return E_NOTIMPL;
}
HRESULT QRTVizXMLStreamer::StreamIndexedPoint(QRT3DMarkerGP*, Element*, int)
{
    return E_NOTIMPL;
}
HRESULT QRTVizXMLStreamer::StreamLightSource(QRT3DLightSourceRep*, Element*, int)
{
    return E_NOTIMPL;
}
HRESULT QRTVizXMLStreamer::StreamLine(QRT3DLineGP*, Element*, int)
{
    return E_NOTIMPL;
}
HRESULT QRTVizXMLStreamer::StreamLineAttribute(const QRTGraphicAttributeSet&, Element*, int)
{
    return E_NOTIMPL;
}
HRESULT QRTVizXMLStreamer::StreamPoint(QRT3DMarkerGP*, Element*, int)
{
    return E_NOTIMPL;
}
HRESULT QRTVizXMLStreamer::StreamPointAttribute(const QRTGraphicAttributeSet&, Element*, QRTSymbolType, int)
{
    return E_NOTIMPL;
}
HRESULT QRTVizXMLStreamer::StreamVertexBuffer(QRTVizVertexBuffer*, Element*, int)
{
    return E_NOTIMPL;
}
HRESULT QRTVizXMLStreamer::UnStreamEdge(Element*, QRT3DEdgeGP*&, int&, int&)
{
    return E_NOTIMPL;
}
HRESULT QRTVizXMLStreamer::UnStreamFace(Element*, QRT3DFaceGP*&)
{
    return E_NOTIMPL;
}
HRESULT QRTVizXMLStreamer::UnStreamFaceAttribute(Element*, QRTGraphicAttributeSet&)
{
    return E_NOTIMPL;
}
HRESULT QRTVizXMLStreamer::UnStreamIndexedPoint(Element*, QRT3DMarkerGP*&)
{
    return E_NOTIMPL;
}
HRESULT QRTVizXMLStreamer::UnStreamLightSource(Element*, QRT3DLightSourceRep*&)
{
    return E_NOTIMPL;
}
HRESULT QRTVizXMLStreamer::UnStreamLine(Element*, QRT3DLineGP*&)
{
    return E_NOTIMPL;
}
HRESULT QRTVizXMLStreamer::UnStreamLineAttribute(Element*, QRTGraphicAttributeSet&)
{
    return E_NOTIMPL;
}
HRESULT QRTVizXMLStreamer::UnStreamPoint(Element*, QRT3DMarkerGP*&)
{
    return E_NOTIMPL;
}
HRESULT QRTVizXMLStreamer::UnStreamPointAttribute(Element*, QRTGraphicAttributeSet&, QRTSymbolType&)
{
    return E_NOTIMPL;
}
HRESULT QRTVizXMLStreamer::UnStreamVertexBuffer(Element*, QRTVizVertexBuffer*&)
{
    return E_NOTIMPL;
}

// --- On the way through the scene ------------------------------------------------------------------------------------

void QRTVizXMLStreamer::SetVertexBuffer(QRTVizVertexBuffer* buffer)
{
    // The buffer may be null, which makes the count 0.
    _vertexBuffer = QRTRef(buffer);
    _vertexCount = buffer ? buffer->GetNumberOfVertices() : 0;
}

void QRTVizXMLStreamer::PushMatrix(const QRT4x4Matrix& matrix)
{
    // Each entry already contains the product with those before it. The last one is therefore the
    // full matrix, and PopMatrix gets back to the previous state without computing an inverse.
    _matrices.push_back(_matrices.empty() ? matrix : matrix * _matrices.back());
}

void QRTVizXMLStreamer::PopMatrix()
{
    if (!_matrices.empty())
        _matrices.pop_back();
}

const QRT4x4Matrix* QRTVizXMLStreamer::GetCurrentMatrix() const
{
    // The pointer leads into the stack, so it mustn't be used once its entry has been popped.
    return _matrices.empty() ? nullptr : &_matrices.back();
}

/// A forced material counts in any case, an inherited one where none is above.
void QRTVizXMLStreamer::PushMaterial(QRTGraphicMaterial* material, _XMLMaterialInheritance inheritance)
{
    const Material above = _materials.empty() ? Material() : _materials.back();
    // An own material counts only where no material is in force. An inherited one also replaces an
    // own one, but not another inherited or a forced one.
    const bool counts = !above.material || inheritance == QRTXMLForcedMaterial ||
                        (inheritance == QRTXMLInheritedMaterial && above.inheritance == QRTXMLOwnMaterial);
    // Something is pushed even if the material doesn't count, namely a copy of the entry above.
    // Otherwise PopMaterial, which is called without knowing the outcome, would remove somebody
    // else's entry.
    _materials.push_back(counts ? Material{material, inheritance} : above);
}

void QRTVizXMLStreamer::PopMaterial()
{
    if (!_materials.empty())
        _materials.pop_back();
}

QRTGraphicMaterial* QRTVizXMLStreamer::GetCurrentMaterial() const
{
    return _materials.empty() ? nullptr : _materials.back().material;
}

void QRTVizXMLStreamer::ConvertIndexedColorToRGBColor(unsigned index, RGBAStruct& color) const
{
    // Sets red, green and blue only; the alpha of the given color stays as the caller left it.
    int red, green, blue;
    _colorMap->GetColor(static_cast<int>(index), &red, &green, &blue);
    color.red = static_cast<std::uint8_t>(red);
    color.green = static_cast<std::uint8_t>(green);
    color.blue = static_cast<std::uint8_t>(blue);
}

std::uint32_t QRTVizXMLStreamer::GetColorWord(const QRTGraphicAttributeSet& look) const
{
    if (look.GetColor() == QRTGraphicAttributeSet::DirectColor)
        return look.GetColorWord();
    RGBAStruct color = {};
    ConvertIndexedColorToRGBColor(look.GetColor(), color);
    QRTGraphicAttributeSet direct;
    // The color map supplies no alpha, so it comes from the look itself.
    direct.SetColorRGBA(color.red, color.green, color.blue, look.GetAlpha());
    return direct.GetColorWord();
}

void QRTVizXMLStreamer::Capture(_XMLInheritance kind, const QRTGraphicAttributeSet& look)
{
    switch (kind) {
    case QRTXMLColor:
        _inherited.color = GetColorWord(look);
        break;
    case QRTXMLSecondColor:
        _inherited.secondColor = GetColorWord(look);
        break;
    case QRTXMLAlpha:
        // With an indexed color, the alpha captured earlier stays in place.
        if (look.GetColor() == QRTGraphicAttributeSet::DirectColor)
            _inherited.alpha = look.GetAlpha();
        break;
    case QRTXMLLineType:
        _inherited.lineType = look.GetLineType();
        break;
    case QRTXMLThickness:
        _inherited.thickness.TakeThickness(look);
        break;
    }
}

void QRTVizXMLStreamer::SetInheritanceMode(_XMLInheritance kind, bool on, const QRTGraphicAttributeSet& look)
{
    // Counts how many nested levels have opened this kind, and the outermost one decides the
    // value. Opening with red and then with blue gives 2 and keeps red, and it takes two closings
    // to get back to 0.
    int& count = _inherited.count[kind];
    // Closing what isn't open is ignored, so the count can't become negative. Past this line, a
    // count of 0 means that the kind is being opened.
    if (count == 0 && !on)
        return;
    if (count == 0)
        Capture(kind, look);
    count += on ? 1 : -1;
}

/// Whoever enters a rep tells what will end when it is left, QRTInheritance::End of what it lends: that opens it here.
void QRTVizXMLStreamer::SetInheritanceMode(unsigned flags, const QRTGraphicAttributeSet& look, bool entering)
{
    constexpr struct
    {
        QRTInheritance::Kind bit;
        _XMLInheritance kind;
    } kinds[] = {{QRTInheritance::Color, QRTXMLColor},
                 {QRTInheritance::LineWidth, QRTXMLThickness},
                 {QRTInheritance::LineType, QRTXMLLineType},
                 {QRTInheritance::ASMColor, QRTXMLSecondColor},
                 {QRTInheritance::Alpha, QRTXMLAlpha}};
    // The two bits of a kind work in opposite directions. The End bit opens the kind on entering
    // and closes it on leaving, while the plain bit closes it on entering and opens it on leaving.
    // Both calls for a rep therefore need the same flags to balance the counts.
    for (const auto& [bit, kind] : kinds) {
        if (flags & QRTInheritance::End(bit))
            SetInheritanceMode(kind, entering, look);
        if (flags & bit)
            SetInheritanceMode(kind, !entering, look);
    }
}

bool QRTVizXMLStreamer::GetInheritanceMode(_XMLInheritance kind, QRTGraphicAttributeSet& look) const
{
    // If the kind isn't open, the look is left untouched.
    if (_inherited.count[kind] == 0)
        return false;
    switch (kind) {
    case QRTXMLColor:
    case QRTXMLSecondColor:
        look.SetColor(QRTGraphicAttributeSet::DirectColor);
        // The stored word includes alpha and so replaces that of the look too. Whoever wants both
        // kinds has to ask for QRTXMLAlpha after the color.
        look.SetColorRGBA(kind == QRTXMLColor ? _inherited.color : _inherited.secondColor);
        break;
    case QRTXMLAlpha: {
        int red, green, blue;
        // The setter below takes the four components together, so the look's own red, green and
        // blue are fetched first to be kept.
        look.GetColorRGBA(&red, &green, &blue, nullptr);
        look.SetColor(QRTGraphicAttributeSet::DirectColor);
        look.SetTransparentMode(1);
        look.SetColorRGBA(red, green, blue, _inherited.alpha);
        break;
    }
    case QRTXMLLineType:
        look.SetLineType(_inherited.lineType);
        break;
    case QRTXMLThickness:
        look.TakeThickness(_inherited.thickness);
        break;
    }
    return true;
}

// --- Number by number ------------------------------------------------------------------------------------------------

void QRTVizXMLStreamer::SetTextBuffer(const char* text, unsigned length)
{
    // Copies exactly this many bytes, so the text needn't end with a zero.
    _text.assign(text, length);
    _position = 0;
}

void QRTVizXMLStreamer::SetTextBuffer(const QRTUnicodeString& text)
{
    _text = text.ConvertToString().ConvertToChar();
    _position = 0;
}

HRESULT QRTVizXMLStreamer::GetTextBuffer(const char*& text, unsigned& length) const
{
    // The pointer leads into the buffer and holds only until the buffer is changed.
    text = _text.c_str();
    length = GetLength();
    return S_OK;
}

const char* QRTVizXMLStreamer::GetTextBuffer() const
{
    return _text.c_str();
}

unsigned QRTVizXMLStreamer::GetLength() const
{
    return static_cast<unsigned>(_text.size());
}

unsigned QRTVizXMLStreamer::GetCurrentPosition() const
{
    return static_cast<unsigned>(_position);
}

void QRTVizXMLStreamer::SetCurrentPosition(unsigned position)
{
    // Keeps the position within the text. Append relies on that: it subtracts the position from
    // the size, and a position past the end would make the difference wrap around.
    _position = std::min<std::size_t>(position, _text.size());
}

void QRTVizXMLStreamer::ResetBuffer()
{
    _text.clear();
    _position = 0;
}

/// Over what stands at the position, and on.
HRESULT QRTVizXMLStreamer::Append(const char* text, std::size_t size)
{
    try {
        // Overwrites as far as there is text and extends it beyond. With "12345" and position 1,
        // appending "ab" gives "1ab45" and position 3; at the end of the text nothing is replaced.
        _text.replace(_position, std::min(size, _text.size() - _position), text, size);
    } catch (const std::bad_alloc&) {
        // The position hasn't moved yet, so it still fits the text.
        return E_FAIL;
    }
    _position += size;
    return S_OK;
}

/// The shortest text that reads back as the same number.
template <class Number>
HRESULT QRTVizXMLStreamer::AppendNumber(Number value)
{
    // Large enough for the longest unsigned or float in its shortest form, which is why the error
    // code of to_chars isn't looked at.
    char text[32];
    return Append(text, std::to_chars(text, std::end(text), value).ptr - text);
}

template <class Number>
HRESULT QRTVizXMLStreamer::AppendNumbers(const Number* values, int count)
{
    HRESULT result = S_OK;
    for (int i = 0; i < count && SUCCEEDED(result); ++i) {
        // Spaces stand between the numbers, not after the last. Two calls in a row need a
        // separator from the caller: the triangles 0 1 2 and 3 4 5 would otherwise run together as
        // "0 1 23 4 5".
        if (i > 0)
            result = Write(' ');
        if (SUCCEEDED(result))
            result = AppendNumber(values[i]);
    }
    return result;
}

HRESULT QRTVizXMLStreamer::Write(char value)
{
    return Append(&value, 1);
}
HRESULT QRTVizXMLStreamer::Write(unsigned value)
{
    return AppendNumber(value);
}
HRESULT QRTVizXMLStreamer::Write(float value)
{
    return AppendNumber(value);
}
HRESULT QRTVizXMLStreamer::WriteTriangle(const unsigned* corners)
{
    return AppendNumbers(corners, 3);
}
HRESULT QRTVizXMLStreamer::WriteVertex(const float* point)
{
    return AppendNumbers(point, 3);
}

/// All of them, or the position stays.
template <class Number>
HRESULT QRTVizXMLStreamer::ReadNumbers(Number* values, int count)
{
    // Works on a copy of the position, so that a triangle with two readable corners can be tried
    // again from its start. The values read before the failure have been stored nevertheless.
    std::size_t position = _position;
    for (int i = 0; i < count; ++i) {
        const char* const next = ReadNumber(std::string_view(_text).substr(position), values[i]);
        if (!next)
            return E_FAIL;
        // The view starts inside _text, so the distance from the start of _text is the absolute
        // position.
        position = next - _text.data();
    }
    _position = position;
    return S_OK;
}

HRESULT QRTVizXMLStreamer::Read(char& value)
{
    if (_position >= _text.size())
        return E_FAIL;
    // Takes the next byte as it is, be it a space or a separator.
    value = _text[_position++];
    return S_OK;
}

HRESULT QRTVizXMLStreamer::Read(unsigned& value)
{
    return ReadNumbers(&value, 1);
}
HRESULT QRTVizXMLStreamer::Read(float& value)
{
    return ReadNumbers(&value, 1);
}
HRESULT QRTVizXMLStreamer::ReadTriangle(unsigned* corners)
{
    return ReadNumbers(corners, 3);
}
HRESULT QRTVizXMLStreamer::ReadVertex(float* point)
{
    return ReadNumbers(point, 3);
}

// --- Arrays as text --------------------------------------------------------------------------------------------------

void QRTVizXMLStreamer::Separate(unsigned i, char separator)
{
    // Entries 0, 1 and 2 get a separator before 1 and 2, so the text neither starts nor ends with
    // one.
    if (i > 0)
        Write(separator);
}

HRESULT QRTVizXMLStreamer::AppendPoint(const float* point, bool isNormal)
{
    // Without an effective matrix the numbers go out as given, normals included, even those of
    // length 0.
    if (_matrices.empty() || _matrices.back().IsIdentity())
        return WriteVertex(point);
    const QRT4x4Matrix& matrix = _matrices.back();
    if (!isNormal)
        return WriteVertex((matrix * QRTMathPointf(point)).Data());
    constexpr float Shortest = 1e-14f;
    // A normal has to stay perpendicular to its face, which the plain matrix doesn't ensure when
    // it scales unevenly. The plainly moved vector serves only for the test of length below.
    const QRTMathVectorf given(point), moved = matrix * given, turned = QRTInternal::TurnNormal(given, matrix);
    const float side = matrix.GetDeterminant() < 0 ? -1.f : 1.f; // as the triangles go there
    // The products are squared lengths, so the limit of 1e-14 means a length of 1e-7. A normal
    // that the matrix flattens, or that was 0 already, is replaced by the x axis, so that no
    // vector without a direction is written.
    const bool isLeft = moved * moved > Shortest && turned * turned > 0;
    return WriteVertex((isLeft ? turned * side : QRTMathVectorf(1, 0, 0)).Data());
}

HRESULT QRTVizXMLStreamer::HandOver(QRTUnicodeString& text, HRESULT result) const
{
    // Adds to the text of the caller instead of replacing it. After a failure that text stays as
    // it was, without half an array.
    if (SUCCEEDED(result))
        text.Append(QRTUnicodeString(_text.c_str()));
    return result;
}

HRESULT QRTVizXMLStreamer::StreamVertexArray(const float* points, unsigned count, QRTUnicodeString& text,
                                             bool areNormals)
{
    // Comes before the test for null, so an empty array may be given without a pointer.
    if (count == 0)
        return NothingThere;
    if (!points)
        return E_INVALIDARG;
    ResetBuffer();
    HRESULT result = S_OK;
    for (unsigned i = 0; i < count && SUCCEEDED(result); ++i) {
        Separate(i, ',');
        // The multiplication is done in size_t, so that it doesn't overflow in unsigned with very
        // many points.
        result = AppendPoint(points + 3 * std::size_t{i}, areNormals);
    }
    return HandOver(text, result);
}

HRESULT QRTVizXMLStreamer::StreamNormalArray(const float* normals, unsigned count, QRTUnicodeString& text)
{
    return StreamVertexArray(normals, count, text, true);
}

HRESULT QRTVizXMLStreamer::StreamVertexArrayFromIndices(const float* points, unsigned count, const unsigned* indices,
                                                        QRTUnicodeString& text)
{
    if (count == 0)
        return NothingThere;
    if (!points || !indices)
        return E_INVALIDARG;
    ResetBuffer();
    HRESULT result = S_OK;
    for (unsigned i = 0; i < count && SUCCEEDED(result); ++i) {
        Separate(i, ',');
        // The indices count floats, not points: 6 leads to the third point, whose coordinates are
        // at 6, 7 and 8.
        result = AppendPoint(points + indices[i], false);
    }
    return HandOver(text, result);
}

HRESULT QRTVizXMLStreamer::StreamIndexArray(const unsigned* indices, unsigned count, QRTUnicodeString& text,
                                            bool asTheyAre)
{
    if (count == 0)
        return NothingThere;
    if (!indices)
        return E_INVALIDARG;
    ResetBuffer();
    HRESULT result = S_OK;
    for (unsigned i = 0; i < count && SUCCEEDED(result); ++i) {
        Separate(i, ' ');
        // Turns an offset in floats into the number of a point, so 6 becomes 2. With asTheyAre the
        // indices are taken as numbers of points already.
        result = Write(asTheyAre ? indices[i] : indices[i] / 3);
    }
    return HandOver(text, result);
}

HRESULT QRTVizXMLStreamer::StreamTextureArray(const float* coordinates, unsigned count, unsigned dimension,
                                              unsigned stride, QRTUnicodeString& text, unsigned* found)
{
    if (count == 0)
        return NothingThere;
    if (!coordinates || dimension > LargestDimension)
        return E_INVALIDARG;
    if (dimension == 0) // as many components as anywhere say something
        for (std::size_t i = 0; i < count; ++i)
            while (dimension < std::min(stride, LargestDimension) && coordinates[i * stride + dimension] != 0)
                ++dimension;
    // Tells the caller how many components each entry has in the text, which matters when 0 was
    // given to have them counted.
    if (found)
        *found = dimension;
    ResetBuffer();
    HRESULT result = S_OK;
    for (unsigned i = 0; i < count && SUCCEEDED(result); ++i) {
        Separate(i, ',');
        // The stride counts floats from one entry to the next. With stride 3 and dimension 2, the
        // numbers at 0 and 1 are written, then those at 3 and 4, and the third of each entry is
        // passed over.
        result = AppendNumbers(coordinates + std::size_t{i} * stride, static_cast<int>(dimension));
    }
    return HandOver(text, result);
}

// --- … and back ------------------------------------------------------------------------------------------------------

HRESULT QRTVizXMLStreamer::UnStreamVertexArray(const QRTUnicodeString& text, float*& points, unsigned& count)
{
    // Commas count like spaces, so only the total is checked: "0 0 0,1 0 0" gives 2 points, and so
    // does the same text without the comma.
    return ParseNumbers(text, " ,\t\r\n", points, count, 3);
}

HRESULT QRTVizXMLStreamer::UnStreamNormalArray(const QRTUnicodeString& text, float*& normals, unsigned& count)
{
    return UnStreamVertexArray(text, normals, count);
}

HRESULT QRTVizXMLStreamer::UnStreamIndexArray(const QRTUnicodeString& text, unsigned*& indices, unsigned& count)
{
    // A comma doesn't separate here, unlike for points. The numbers are returned as they stand,
    // without being turned back into offsets in floats.
    return ParseNumbers(text, " \t\r\n", indices, count, 1);
}

HRESULT QRTVizXMLStreamer::UnStreamTextureArray(const QRTUnicodeString& text, float*& coordinates, unsigned& count,
                                                unsigned& dimension)
{
    coordinates = nullptr;
    count = dimension = 0;
    const QRTString bytes = text.ConvertToString();
    std::vector<float> found; // three for each, those that lack are 0
    QRTTokens places(bytes.ConvertToChar(), ",", true);
    for (std::string_view place; places.Next(place);) {
        QRTTokens components(place, " \t\r\n");
        const std::size_t first = found.size();
        // The new places are filled with 0, which pads entries that have fewer than three
        // components.
        found.resize(first + LargestDimension);
        unsigned component = 0;
        for (std::string_view token; components.Next(token); ++component)
            if (component < (first ? dimension : LargestDimension))
                found[first + component] = ToNumber<float>(token);
        // The first entry fixes the dimension, and further components of later ones are skipped.
        // "0.5 0.25,1 2 3" gives the dimension 2 and the numbers 0.5 0.25 0 and 1 2 0.
        if (first == 0)
            dimension = component;
        if (dimension == 0)
            return NothingThere;
        if (dimension > LargestDimension) {
            // Reset, so that a failed call doesn't leave a dimension of 4 or more with the caller.
            dimension = 0;
            return E_FAIL;
        }
    }
    // Was needed for the loop; from here on it must be 0 again in case the allocation fails.
    dimension = 0;
    // The array passes to the caller, who has to release it with delete[].
    coordinates = new (std::nothrow) float[found.size()];
    if (!coordinates)
        return E_OUTOFMEMORY;
    std::ranges::copy(found, coordinates);
    count = static_cast<unsigned>(found.size() / LargestDimension);
    // Describes the padded array, not the text: the answer is 3 even if the entries had two
    // components.
    dimension = LargestDimension;
    return S_OK;
}
