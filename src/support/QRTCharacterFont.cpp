/*
 * Builds the annotation font in its fixed sizes from the font that the desktop uses for messages,
 * and measures and places texts with it. The constructor settles the face first and makes the
 * sizes from that one description, which is kept so that GetScaledFont can later make further
 * sizes with the same face. Callers choose a size with GetFontIndex and pass the index on to the
 * measuring methods. GetModelSizeOfAnnotation follows that path for a view and converts the pixels
 * into model units.
 */
#include "support/QRTCharacterFont.h"

#include "command/QRTRecord.h"
#include "fonts/QRTFont.h"
#include "mathematics/QRTMathPoint.h"
#include "support/QRTSupport.h"
#include "system/QRTEnvironment.h"
#include "viewers/QRTVizViewer.h"
#include "viewpoints/QRTViewpoint.h"
#include "window/QRTScreenFont.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <string>

namespace {

// Must grow from index 1 on, as GetFontIndex and the search for the default height rely on it.
// Index 0 repeats the height of index 4.
constexpr int RequestedHeights[QRTCharacterFont::FontCount] = {-14, -5, -8, -11, -14, -17, -20}; // of the letters alone
constexpr float AnnotationHeight = 5; // millimetres on the screen

/// Takes the face of a registered font, if there is one of that name.
void SetFace(const char* name, QRTFontDescription& description)
{
    // An unknown name leaves the face as it was.
    if (!QRTFont::sGetFont(name))
        return;
    QRTString longName, shortName, family, style, fullName, postScriptName;
    int bold, italic, proportional;
    float italicAngle;
    QRTFont::sGetFontOtherGeneralInformation(QRTFont::sFindFontIndex(name), longName, shortName, bold, italic, family,
                                             proportional, italicAngle, style, fullName, postScriptName);
    const QRTUnicodeString face(family);
    // One place is kept back for the closing zero; a longer family name is cut.
    const int length = std::min<int>(face.GetLengthInChar(), std::size(description.face) - 1);
    std::fill(std::begin(description.face), std::end(description.face), u'\0');
    std::copy_n(face.ConvertToUCChar(), length, description.face);
}

/// Recordings measure texts the same way on every machine. A face that the user chose wins.
void ChooseFace(QRTFontDescription& description)
{
    if (QRTRecord::IsRecorded())
        SetFace("Tahoma.ttf", description);
    // The variable is asked for until it gives a name, which then holds for the rest of the
    // process.
    static std::string chosen;
    const char* const variable = chosen.empty() ? QRTGetEnv("SET_DEFAULT_FONT") : nullptr;
    if (variable)
        chosen = variable;
    // Comes after the face for recordings and so replaces it, provided that the chosen font is
    // registered.
    if (!chosen.empty())
        SetFace(chosen.c_str(), description);
}

QRTRef<QRTScreenFont> GetFont(QRTFontDescription description, int height)
{
    // The description is passed by value, so the caller's keeps its own height.
    description.height = height;
    return QRTRef<QRTScreenFont>::Take(QRTScreenFont::Get(description));
}

} // namespace

QRTCharacterFont::QRTCharacterFont()
{
    if (!QRTGetMessageFont(_description))
        return;
    ChooseFace(_description);
    std::transform(std::begin(RequestedHeights), std::end(RequestedHeights), _fonts.begin(),
                   [&](int height) { return GetFont(_description, height); });

    // Climbs from the smallest font to the first that is at least as tall as the desktop's. With
    // heights 7, 11, 14 and 18, a wanted 16 gives 18; if all are lower, the tallest remains.
    const int wanted = GetFont(_description, _description.height)->GetHeight();
    for (int i = 1; i < FontCount && _defaultHeight < wanted; ++i)
        _defaultHeight = _fonts[i]->GetHeight();
}

QRTCharacterFont::~QRTCharacterFont() = default;

void QRTCharacterFont::Destroy()
{
    delete this;
}

int QRTCharacterFont::GetFontIndex(float height) const
{
    int index = 0;
    // The last font that fits wins. The tolerance lets a height that was computed as 16.9999 still
    // take a font of 17, which counts as 16.99983.
    for (int i = 1; i < FontCount; ++i)
        if (_fonts[i] && static_cast<float>(_fonts[i]->GetHeight()) * (1 - Rounding) <= height)
            index = i;
    return index;
}

void QRTCharacterFont::GetStringSize(const QRTUnicodeString& text, int* width, int* height, int* descent,
                                     int index) const
{
    // The index must be below FontCount, so callers have to deal with TooSmall before. A missing
    // font gives zero sizes.
    const QRTScreenFont* const font = _fonts[index].Get();
    *width = font ? font->GetTextWidth(text.ConvertToUCChar(), text.GetLengthInChar()) : 0;
    *height = font ? font->GetHeight() : 0;
    *descent = font ? font->GetDescent() : 0;
}

QRTRef<QRTScreenFont> QRTCharacterFont::GetScaledFont(int index, float scale) const
{
    if (scale == 1 || !_fonts[index])
        return _fonts[index];
    // Height -8 at scale 3 becomes -24. At scale 0.05 it rounds to 0, and the limit makes it -1,
    // so that the request stays a negative height.
    const long height = std::lround(scale * static_cast<float>(RequestedHeights[index]));
    return GetFont(_description, std::min(static_cast<int>(height), -1));
}

/// The anchor is a column (left, middle, right) and a row (bottom, base line, top).
QRTCharacterFont::Pen QRTCharacterFont::GetStart(const QRTUnicodeString& text, QRTAnchorPoint anchor,
                                                 const QRTScreenFont* letters)
{
    const int count = text.GetLengthInChar();
    const int width = letters ? letters->GetTextWidth(text.ConvertToUCChar(), count) : count;
    const int height = letters ? letters->GetHeight() : BarHeight, descent = letters ? letters->GetDescent() : 0;
    const int rows[] = {descent, 0, descent - height};
    // The remainder of the anchor by 3 is the column, the quotient the row. For a text 40 wide and
    // 15 high with descent 3, anchor 8 (right, top) gives x = -2 * 40 / 2 = -40 and y = 3 - 15 =
    // -12. The bar has no descent, so its top row gives -3.
    return {-(anchor % 3) * width / 2, rows[anchor / 3]};
}

void GetModelSizeOfAnnotation(QRTUnicodeString* text, QRTViewpoint* viewpoint, float& width, float& height)
{
    QRTVizViewer* const viewer = viewpoint ? viewpoint->GetVizViewer() : nullptr;
    const QRTSupport* const support = viewer ? viewer->GetSupport() : nullptr;
    const QRTCharacterFont* const font = support ? support->GetCharacterFont() : nullptr;
    if (!font || !text)
        return;
    float w = 0, h = 0;
    viewer->GetGraphicSize(&w, &h);
    const float pixelsPerMillimetre = support->GetMMInSupportUnit(), ratio = support->GetRatioWH();
    const float scale = viewpoint->GetScaleFactor(w, h, pixelsPerMillimetre, ratio);
    int textWidth, textHeight, descent;
    // The wanted height shrinks as the view is enlarged: scale 0.25 and zoom 2 ask for 5 / 0.5 =
    // 10.
    font->GetStringSize(*text, &textWidth, &textHeight, &descent,
                        font->GetFontIndex(AnnotationHeight / (scale * viewpoint->GetZoom())));

    QRTMathPointf first, last, unused;
    viewpoint->ComputeModelFromPixel(0, 0, first, unused, w, h, pixelsPerMillimetre, ratio);
    // The last pixel counts from 0, so a text 40 pixels wide reaches from pixel 0 to pixel 39. The
    // differences are taken without sign, as a model axis may run against the pixels.
    viewpoint->ComputeModelFromPixel(textWidth - 1, textHeight - 1, last, unused, w, h, pixelsPerMillimetre, ratio);
    width = std::abs(last.x - first.x);
    height = std::abs(last.y - first.y);
}
