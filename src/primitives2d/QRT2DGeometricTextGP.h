#pragma once

#include "fonts/QRT2DGeomTextAttributeSet.h"
#include "fonts/QRT2DGeomTextBoundingBox.h"
#include "primitives2d/PageMark.h"
#include "primitives2d/QRT2DTextGP.h"

#include <array>
#include <memory>
#include <vector>

/// A line of text in a drawing that has its true height there, as dimensions need it.
///
/// The default font, for null, has Latin letters and a few signs made of strokes, and an underscore for all others. A TrueType or
/// OpenType font takes letters that it lacks from other fonts. Pass QRTFont::sGetVisuFontCurrentVersion() as `fontVersion`: lower
/// numbers are for texts of older files, which look as they did.
///
/// `height` is that of capitals of the default font, in units of the drawing. `angle` is that of the baseline, in degrees. A
/// `spacing` of -10000 is the usual one of the font, and with 0 letters touch each other. `slant` leans the letters; an italic font
/// leans by itself and ignores all but 180, which turns the text upside down. QRT2DGeomTextAttributeSet lists the numbers for
/// anchors, pitch mode and path: vertically 0 is the top, and 3 the baseline.
class QRT2DGeometricTextGP : public QRT2DTextGP
{
    QRTDeclareClass(QRT2DGeometricTextGP, QRT2DTextGP)
    friend class QRTDmuAccess;

public:
    using QRT2DTextGP::IsAKindOf;

    QRT2DGeometricTextGP();
    QRT2DGeometricTextGP(const float position[2], const QRTUnicodeString& text, float height, int horizontalAnchor,
                         int verticalAnchor, int pitchMode, QRTFont* font, int path, float angle, float spacing,
                         float ratio, float slant, int option, unsigned fontVersion);
    QRT2DGeometricTextGP(const QRTUnicodeString& text, QRT2DGeomTextAttributeSet attributes, const QRTFont* font);
    QRT2DGeometricTextGP(const QRT2DGeometricTextGP&) = delete;
    QRT2DGeometricTextGP& operator=(const QRT2DGeometricTextGP&) = delete;
    ~QRT2DGeometricTextGP() override;

    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    void Draw(QRTRender& render) override; ///< draws nothing where there is no font
    void ImmediateDraw(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport* viewport) override;

    // Pass all arguments: where one is null, these functions do nothing
    virtual void Get(int* count, const char16_t** text, QRTFont** font, QRT2DGeomTextAttributeSet* attributes,
                     QRT2DGeomTextBoundingBox* frame) const;
    virtual void GetBoundingBox(float corners[8]) const;
    virtual void GetStroke(int* count, const char16_t** text, QRTFont** font, QRT2DGeomTextAttributeSet* attributes,
                           QRT2DGeomTextBoundingBox* frame) const; ///< the twin in strokes
    static void sComputeBoundingBox(const QRT2DGeomTextAttributeSet& attributes, const QRT2DGeomTextBoundingBox& frame,
                                    float corners[8]);
    int GetCharacterCount() const { return static_cast<int>(_text.size()); }
    bool HasPlainLetters() const; ///< outlines, and strokes where it is too small: nothing else depends on the view
    bool HasBackground() const { return _background != nullptr; }
    void DrawBackground(QRTRender& render) const; ///< if there is any
    bool LieOnPage() const { return _pageMark.LieOnPage(); }
    bool HasStrokes() const;  ///< which stand in for it
    bool IsOfStrokes() const; ///< in whatever size
    void GetApplicativeUpValues(float values[5]) const;
    void SetTextBackground(const float* points, int count,
                           const int* rgb); ///< GetBoundingBox has the usual four points
    void UnsetTextBackground();

    /// The part of the text that clicks find, if the application has chosen one.
    struct ApplicativeMetrics
    {
        float rectangle[6];
        int first, last;
        std::vector<QRTMathPoint2Df> base, top;
    };
    /// Lets clicks find a rectangle in place of the strokes. It goes from a to b along the text, and from c to d above its
    /// position.
    void SetApplicativePickingRectangle(float a, float b, float c, float d);
    void ResetApplicativePickingRectangle();
    /// Null: none was set.
    const ApplicativeMetrics* GetApplicativeMetrics() const { return _applicativeMetrics.get(); }

private:
    using Corners = std::array<QRTMathPoint2Df, 4>;
    struct StrokeTwin
    {
        QRT2DGeomTextAttributeSet attributes;
        QRT2DGeomTextBoundingBox frame;
    };
    struct Background
    {
        std::vector<float> points;
        std::array<int, 3> rgb; // 256 and more: that of the text
    };
    struct Shown;

    void Initialize(QRT2DGeomTextAttributeSet attributes);
    QRTFont* FindTwinFont() const;
    void MakeStrokeTwin(bool isItalic);
    std::int16_t GetTwinPitch() const;
    void FitTwin(QRTFont& strokes);
    void ReadTwin(QRTStreamer& streamer);
    Corners GetFontCorners() const; // with what hangs below the baseline
    bool ShowsStrokes(const QRTRender& render, const QRTViewpoint* viewpoint, bool isSmall) const;

    QRT2DGeomTextAttributeSet _attributes;
    QRT2DGeomTextBoundingBox _frame;
    std::unique_ptr<StrokeTwin> _twin; // of outline fonts, where the strokes can show all of it
    std::unique_ptr<Background> _background;
    QRTInternal::PageMark _pageMark;
    std::unique_ptr<ApplicativeMetrics> _applicativeMetrics;
};
