// How a text is drawn: as outlines, strokes, pictures of its letters, or a frame, by its size on the screen.

#include "fonts/GlyphFilling.h"
#include "fonts/QRT2DGeomTextLists.h"
#include "fonts/QRTFont.h"
#include "fonts/QRTFontTextOutput.h"
#include "fonts/StepsWithoutGaps.h"
#include "foundation/QRTRender.h"
#include "looks/ColorEntries.h"
#include "looks/QRTColorMap.h"
#include "primitives2d/QRT2DGeometricTextGP.h"
#include "settings/LoadedEnvironment.h"
#include "support/PaperScale.h"
#include "system/QRTEnvironment.h"
#include "viewpoints/QRT2DViewpoint.h"

#include <cmath>
#include <numbers>

namespace {

// A choice made through the environment, which goes before the choice by size.
enum class Force { Nothing, Strokes, NoStrokes };
Force GetForce()
{
    // Read once, at the first call, so later changes of the environment have no effect. Where both
    // variables are set, NoStrokes wins.
    static const Force force = QRTGetEnv("QRTForceNoStrokeFont") ? Force::NoStrokes
                               : QRTGetEnv("QRTForceStrokeFont") ? Force::Strokes
                                                                 : Force::Nothing;
    return force;
}

/// From a text's plane to pixels and back, in one view.
struct Screen
{
    // Keeps a reference to the viewpoint, so a Screen must not outlive it.
    Screen(const QRTRender& render, const QRTViewpoint& viewpoint)
        : view(viewpoint), pixelsPerMillimetre(render.GetMMInSupportUnit()), ratio(render.GetPixelRatioWH())
    {
        render.GetWidthAndHeight(width, height);
    }

    QRTMathPoint2Df ToPixels(QRTMathPoint2Df point) const
    {
        QRTMathPoint2Df pixel;
        view.ComputePixelFromModel({point.x, point.y, 0}, pixel, width, height, pixelsPerMillimetre, ratio);
        return pixel;
    }
    QRTMathPoint2Df ToModel(QRTMathPoint2Df pixel) const
    {
        // A pixel stands for a line through space. Taking x and y of its near end fits views that
        // look straight at the plane, and the pictures that need this are drawn in 2D views only.
        QRTMathPointf near, far;
        view.ComputeModelFromPixel(pixel.x, pixel.y, near, far, width, height, pixelsPerMillimetre, ratio);
        return {near.x, near.y};
    }

    const QRTViewpoint& view;
    float pixelsPerMillimetre, ratio, width = 0, height = 0;
};

/// The colour that the render gives to what it draws now.
void FillColor(const QRTRender& render, std::uint8_t color[4])
{
    enum Furtive { Highlighted = 1, Coloured };
    const int furtive = render.GetFurtive();
    // An inherited look goes before the render's own one, unless the mode is Coloured.
    const QRTGraphicAttributeSet& look =
        render.ColorInheritance() && furtive <= Highlighted ? render.GetInheritedColor() : render.GetCurrentAttribute();
    // Coloured also switches off a highlight that is inherited.
    const bool isHighlighted = (furtive == Highlighted || render.HighlightInheritance()) && furtive != Coloured;
    int rgb[3] = {};
    // A highlighted text takes its colour from the map even if it has a direct one. With neither a
    // direct colour nor a map it stays black.
    if (look.GetColor() == QRTGraphicAttributeSet::DirectColor && !isHighlighted)
        look.GetColorRGBA(&rgb[0], &rgb[1], &rgb[2], nullptr);
    else if (const QRTColorMap* map = render.GetQRTColorMap())
        map->GetColor(isHighlighted ? int{QRTColorEntry::SelectedElement} : static_cast<int>(look.GetColor()), &rgb[0],
                      &rgb[1], &rgb[2]);
    for (int i = 0; i < 3; ++i)
        color[i] = static_cast<std::uint8_t>(rgb[i]);
    color[3] = 255;
}

void DrawTriangles(QRTRender& render, const QRT2DGeomTextTriPrimitiveList& list)
{
    // The call below takes the address of the first vertex, so there must be one.
    if (list.Vertices.empty())
        return;
    // Kept to be put back after the drawing. Where the mode is off it isn't touched.
    const int inZ = render.IsAllElementInZMode();
    constexpr int AsGroup = 2; // the letters' triangles don't hide each other
    if (inZ)
        render.SetAllElementInZMode(AsGroup);
    const auto numbers = [](const std::vector<std::uint32_t>& values) {
        return reinterpret_cast<const int*>(values.data());
    };
    render.ImmediateDraw2DPolygon(list.Vertices[0].Data(), static_cast<int>(list.Vertices.size()), 1,
                                  list.GetPrimitiveCount(), numbers(list.PrimitiveKinds), numbers(list.PrimitiveSizes),
                                  numbers(list.Indices), QRTTessOrdinary);
    if (inZ)
        render.SetAllElementInZMode(inZ);
}

void DrawPolylines(QRTRender& render, const QRT2DGeomTextPolylineList& list)
{
    // The contours lie one after another in a single array. With sizes 4 and 3 the second one
    // begins at point 4.
    const QRTMathPoint2Df* point = list.Points.data();
    for (const std::uint32_t size : list.ContourSizes) {
        render.ImmediateDraw2DPolyline(point->Data(), static_cast<int>(size), QRTTessOrdinary);
        point += size;
    }
}

void DrawImage(QRTRender& render, const Screen& screen, QRTMathPoint2Df at, float anchorX, float anchorY,
               const QRTPixelImage* image)
{
    enum AlphaMode { OldAlpha = 2, Coverage = 6 };
    const AlphaMode alphaMode = QRTInternal::LoadedEnvironment::Get().usesOldImageAlpha ? OldAlpha : Coverage;
    const QRTMathPoint2Df pixel = screen.ToPixels(at);
    // The anchor counts in pixels, whose rows go downwards, so adding anchorY moves down. A letter
    // at pixel (100, 50) with the anchor (3, 5) has its corner at (97, 55). The render wants that
    // corner in units of the model, hence the way back.
    const QRTMathPoint2Df corner = screen.ToModel({pixel.x - anchorX, pixel.y + anchorY});
    if (image)
        render.ImmediateDraw2DImagePixel(corner.Data(), image, alphaMode, 0, 0);
}

} // namespace

/// What is drawn for the text in one frame: itself or its twin.
struct QRT2DGeometricTextGP::Shown
{
    int count = 0;
    // Points into the text of the drawn object, which must not change during the frame.
    const char16_t* text = nullptr;
    QRTFont* font = nullptr;
    QRT2DGeomTextAttributeSet attributes;
    QRT2DGeomTextBoundingBox frame;
};

bool QRT2DGeometricTextGP::HasPlainLetters() const
{
    // Each condition that fails here lets ImmediateDraw take another way: no drawing, bare
    // outlines, pictures of letters, or a forced choice.
    return _font && (_font->GetKind() == QRTFontTypeStroke || QRTFont::sTextFill != 0) && !_font->HasLetterImages() &&
           GetForce() == Force::Nothing;
}

bool QRT2DGeometricTextGP::IsOfStrokes() const
{
    return _font && _font->GetKind() == QRTFontTypeStroke;
}

bool QRT2DGeometricTextGP::HasStrokes() const
{
    // Fonts of the kind CID may have a twin too, but it isn't shown for them.
    return _twin && _font->GetKind() != QRTFontTypeCID;
}

bool QRT2DGeometricTextGP::ShowsStrokes(const QRTRender& render, const QRTViewpoint* viewpoint, bool isSmall) const
{
    constexpr int ManyLetters = 1000;
    // With a forced choice the size doesn't count: strokes are shown only where they are asked for
    // and a usable twin exists.
    if (!_twin || _font->GetKind() == QRTFontTypeCID || GetForce() != Force::Nothing)
        return _twin && _font->GetKind() != QRTFontTypeCID && GetForce() == Force::Strokes;
    // In motion speed matters, so a crowd of more than 1000 texts gets strokes at any size. At
    // rest only small texts do, and not those whose font has pictures of its letters.
    return viewpoint && viewpoint->IsAnimated() ? isSmall || render.GetGeomTextNumber() > ManyLetters
                                                : isSmall && !_font->HasLetterImages();
}

void QRT2DGeometricTextGP::DrawBackground(QRTRender& render) const
{
    if (!_background)
        return;
    constexpr int KeepsChannel = 256, Opaque = 255;
    const QRTGraphicAttributeSet former = render.GetCurrentAttribute();
    int rgb[3];
    former.GetColorRGBA(&rgb[0], &rgb[1], &rgb[2], nullptr);
    // A channel of 256 or more lets the current colour through. The background (256, 0, 0) over
    // the current colour (10, 20, 30) gives (10, 0, 0).
    for (int i = 0; i < 3; ++i)
        if (_background->rgb[i] < KeepsChannel)
            rgb[i] = _background->rgb[i];
    QRTGraphicAttributeSet look = former;
    look.SetColor(QRTGraphicAttributeSet::DirectColor);
    look.SetColorRGBA(rgb[0], rgb[1], rgb[2], Opaque);
    render.BeginCover(look);
    const Corners corners = GetFontCorners();
    // Points are pairs of numbers, hence the half of their count. Without any, the cell of the
    // font around the text is filled.
    const bool hasPoints = !_background->points.empty();
    render.ImmediateDraw2DPolygon(hasPoints ? _background->points.data() : corners[0].Data(),
                                  hasPoints ? static_cast<int>(_background->points.size() / 2) : 4, 1, 0, nullptr,
                                  nullptr, nullptr, QRTTessOrdinary);
    render.EndCover();
}

void QRT2DGeometricTextGP::ImmediateDraw(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport*)
{
    Shown shown;
    Get(&shown.count, &shown.text, &shown.font, &shown.attributes, &shown.frame);
    if (!shown.font || _text.empty())
        return;
    if (render.IsAKindOf("QRTPrintRender")) { // printers have letters of their own
        render.ImmediateDraw2DGeomText(shown.font, QRTUnicodeString(shown.text, shown.count), shown.attributes,
                                       shown.attributes.Height, 0);
        return;
    }

    // Without a viewpoint the size is unknown and counts as huge, so the text is neither small nor
    // drawn with pictures.
    float pixels = std::numeric_limits<float>::max();
    bool isSmall = false; // too small to read
    PixmapRenderingInformationType information;
    if (viewpoint) {
        const Screen screen(render, *viewpoint);
        // Taking the difference of two points removes the shift of the view, and the length of the
        // result holds in turned views too.
        const QRTMathVector2Df height = screen.ToPixels({0, _attributes.Height}) - screen.ToPixels({0, 0});
        pixels = std::hypot(height.x, height.y);
        isSmall = pixels < QRTInternal::GetSmallestReadable(screen.pixelsPerMillimetre);
        information.Projection = viewpoint;
        const float values[] = {screen.width, screen.height, screen.pixelsPerMillimetre, screen.ratio};
        std::ranges::copy(values, information.ViewportValues);
    }

    constexpr int FramesOnly = 4000;
    // Comes before the letters, which would be covered otherwise.
    DrawBackground(render);
    if (viewpoint && viewpoint->IsAnimated() && render.GetGeomTextNumber() > FramesOnly && isSmall) {
        // Five points make the four sides of the frame.
        render.ImmediateDraw2DPolyline(_frame.Corners[0].Data(), 5, QRTTessOrdinary);
        return;
    }
    // From here on `shown` may be the twin, while _font and _attributes still belong to the
    // outlines. A twin is drawn and left in the branch for strokes, so the pictures below only
    // meet the text itself.
    if (shown.font->GetKind() != QRTFontTypeStroke && ShowsStrokes(render, viewpoint, isSmall))
        GetStroke(&shown.count, &shown.text, &shown.font, &shown.attributes, &shown.frame);

    // The type behind the returned pointer goes with the output that was asked for, so each cast
    // below must match its request.
    const auto show = [&](QRTTextOutput output) {
        return shown.font->Show2DText(output, &information, shown.count, shown.text, shown.attributes, shown.frame);
    };
    if (shown.font->GetKind() == QRTFontTypeStroke || QRTFont::sTextFill == 0) {
        const auto& lines = *static_cast<const QRT2DGeomTextPolylineList*>(show(QRTTextAsPolylines));
        DrawPolylines(render, lines);
        // One unit of the font covers pixels / units pixels. Once StepsWithoutGaps units cover a
        // whole pixel, strokes would stand apart, so the space between them is filled. Were that
        // constant 4, a font of 100 units would be filled from 25 pixels on.
        if (shown.font->GetKind() == QRTFontTypeStroke &&
            pixels * QRTInternal::StepsWithoutGaps >= static_cast<float>(shown.font->GetUnits())) {
            QRT2DGeomTextTriPrimitiveList between;
            QRTInternal::FillBetweenStrokes(lines, between);
            DrawTriangles(render, between);
            // Takes the vertices as separate triangles of three, and draws the side from the first
            // to the third of each.
            for (std::size_t i = 0; i < between.Vertices.size(); i += 3) { // the border
                const QRTMathPoint2Df ends[] = {between.Vertices[i], between.Vertices[i + 2]};
                render.ImmediateDraw2DPolyline(ends[0].Data(), 2, QRTTessOrdinary);
            }
        }
        return;
    }

    constexpr float LargestPicture = 57;
    const bool is2D = viewpoint && viewpoint->IsAKindOf(QRT2DViewpoint::MetaObject());
    // Stretched or slanted texts, and those in motion, go on to the triangles.
    if (is2D && pixels < LargestPicture && !viewpoint->IsAnimated() && _font->HasLetterImages() &&
        _attributes.WidthRatio == 1 && _attributes.Slant == 0 && std::abs(_attributes.Angle) < 180) {
        const Screen screen(render, *viewpoint);
        const QRTMathVector2Df along = screen.ToPixels({1, 0}) - screen.ToPixels({0, 0}),
                               up = screen.ToPixels({0, 1}) - screen.ToPixels({0, 0});
        // Along (2, 0) and up (0, -2) give -4, the usual case. In a mirrored view the product is
        // positive, and the text is drawn as triangles, which follow the mirror.
        if ((along ^ up) < 0) { // pixels count downwards, so the view is not mirrored
            constexpr float QuarterTurn = 90, Nearly = 5, LargeImage = 60, SmallImage = 20;
            const float turned = -std::atan2(along.y, along.x) * 180 / std::numbers::pi_v<float>;
            // The large surplus keeps the sum positive, as fmod keeps the sign of its argument. A
            // view turned by -90 and a text at -100 give 530, thus 170.
            information.ScreenAngle = std::fmod(turned + _attributes.Angle + 720, 360.0f);
            information.SizeIndex = pixels <= SmallImage;
            information.PixelScale = pixels / _attributes.Height;
            FillColor(render, information.Color);
            // Only angles at or just above a quarter turn count as straight: 92 leaves 2 and gets
            // one image, while 88 leaves 88 and is drawn letter by letter.
            const bool isOneImage = std::fmod(information.ScreenAngle, QuarterTurn) <= Nearly && pixels < LargeImage;
            // Null means that no picture could be had, and the triangles below take over.
            if (const void* result = show(isOneImage ? QRTTextAsImage : QRTTextAsGlyphImages)) {
                if (isOneImage) {
                    const auto& picture = *static_cast<const QRT2DGeomTextPixmap*>(result);
                    DrawImage(render, screen, picture.Position, picture.AnchorX, picture.AnchorY, picture.Image.Get());
                    return;
                }
                const auto& list = *static_cast<const QRT2DGeomTextPixmapList*>(result);
                QRTMathPoint2Df at = list.Position;
                for (const QRT2DGeomTextPixmapList::Entry& entry : list.Entries) {
                    DrawImage(render, screen, at, entry.anchorX, entry.anchorY, entry.image.Get());
                    // Moves on even where an entry has no image, so the letters after it keep
                    // their places.
                    at += QRTMathVector2Df(entry.dx, entry.dy);
                }
                return;
            }
        }
    }
    DrawTriangles(render, *static_cast<const QRT2DGeomTextTriPrimitiveList*>(show(QRTTextAsTriangles)));
}
