/*
 * Fits a 2D view round a drawing together with the texts that keep their size on the screen. The
 * texts are gathered once from the view, each with its place and scale in the model. The zoom loop
 * then asks for their box at the present length of a pixel, joins it with the drawing's box and
 * reframes. Each new zoom changes that length, and with it the boxes, so the loop measures again
 * until all fits or its steps run out.
 */
#include "viewpoints/ScreenTexts.h"

#include "primitives2d/QRT2DAnnotationTextGP.h"
#include "renders/ScreenBoxes.h"
#include "reps2d/QRT2DAnnotationTextRep.h"
#include "reps2d/QRT2DBagRep.h"
#include "reps2d/QRT2DCustomRep.h"
#include "support/QRTSupport.h"
#include "system/As.h"
#include "system/QRTUnicodeString.h"
#include "viewers/QRTVizViewer.h"
#include "viewpoints/QRT2DViewpoint.h"

#include <vector>

namespace QRTInternal {

namespace {

class ScreenTexts
{
public:
    explicit ScreenTexts(const QRT2DViewpoint& view)
    {
        const QRTVizViewer* const viewer = view.GetVizViewer();
        if (const QRTSupport* const support = viewer ? viewer->GetSupport() : nullptr)
            _font = support->GetCharacterFont();
        // Only the show space is searched. For the other one the list stays empty, and
        // ReframeWithTexts returns before it touches the view.
        if (view.IsShowSpace())
            for (const ::list<QRTRep>* const reps : {&view.GetRepList(), &view.GetFurtiveRepList()})
                Find(*reps, {}, 0);
    }

    bool IsEmpty() const { return _texts.empty(); }
    QRT2DBoundingBox GetPlaces() const
    {
        QRT2DBoundingBox all;
        for (const Text& text : _texts)
            all += QRT2DBoundingBox(text.place.x, text.place.y, 0);
        return all;
    }
    /// Where a pixel is so long in the model. What is longer than `most` would leave no room for all else.
    QRT2DBoundingBox GetBox(float pixel, float most) const
    {
        // Starting from the places keeps a point of each text in the result, even where its
        // outline is unknown or longer than `most`.
        QRT2DBoundingBox all = GetPlaces();
        for (const Text& text : _texts) {
            const ScreenBox box = FindText2D(pixel, text.unit, _font, text.place.Data(), text.text->GetText(),
                                             text.text->GetAnchor(), text.text->GetSize());
            if (box && (*box)[2].x - (*box)[0].x <= most)
                all += QRT2DBoundingBox((*box)[0].x, (*box)[2].x, (*box)[0].y, (*box)[2].y);
        }
        return all;
    }

private:
    struct Text
    {
        QRTMathPoint2Df place;
        // Points into the reps of the view, so a ScreenTexts may be used only as long as these
        // stay as they are.
        const QRT2DAnnotationTextGP* text;
        float unit; // of its size, in the model
    };

    void Find(const ::list<QRTRep>& reps, const QRT3x3Matrix& frame, int depth)
    {
        constexpr int Deepest = 1000; // of bags in each other
        for (QRTRep* const rep : reps) {
            // A bag whose bounds have no infinite part is passed over with all that it holds.
            if (rep->IsHidden() || !static_cast<const QRT2DRep*>(rep)->GetBoundingElement().HasInfinitePart())
                continue;
            if (const ::list<QRTRep>* const children = rep->GetChildren()) {
                const auto* const bag = As<QRT2DBagRep>(rep);
                const QRT3x3Matrix* const matrix = bag ? bag->GetMatrix() : nullptr;
                // Children of bags at the limit are left out, which bounds the recursion.
                if (depth < Deepest)
                    Find(*children, matrix ? *matrix * frame : frame, depth + 1);
            } else if (const auto* const text = As<QRT2DAnnotationTextRep>(rep)) {
                Add(text->GetText(), frame);
            } else if (const auto* const custom = As<QRT2DCustomRep>(rep)) {
                for (int i = 0; i < custom->GetGPSize(); ++i)
                    if (const auto* const part = As<QRT2DAnnotationTextGP>(custom->GetGP(i)))
                        Add(*part, frame);
            }
        }
    }
    void Add(const QRT2DAnnotationTextGP& text, const QRT3x3Matrix& frame)
    {
        _texts.push_back({frame * text.GetPosition(), &text, frame.GetScaling()});
    }

    std::vector<Text> _texts;
    const QRTCharacterFont* _font = nullptr; // of the view's window; null: only the places are known
};

} // namespace

/// The smaller the drawing is shown, the more of it the texts take: the zoom is found step by step.
void ReframeWithTexts(QRT2DViewpoint& view, const QRT2DBoundingBox& box, float width, float height,
                      float pixelsPerMillimetre, float ratio)
{
    const ScreenTexts texts(view);
    if (texts.IsEmpty())
        return;
    const auto show = [&](const QRT2DBoundingBox& shown) {
        float xMin, xMax, yMin, yMax;
        shown.GetParameter(&xMin, &xMax, &yMin, &yMax);
        view.ReframeOn(xMin, xMax, yMin, yMax, width, height, pixelsPerMillimetre, ratio);
    };
    int x, y, partWidth, partHeight;
    view.GetGLViewport(x, y, partWidth, partHeight);
    // A part of the window shows the same width of the model in fewer pixels, so a pixel is longer
    // there.
    const float pixels = partWidth > 0 && partHeight > 0 ? static_cast<float>(partWidth) : width;
    constexpr int MostSteps = 8;
    constexpr float MostOfWidth = 0.4f;
    view.BeginModification();
    // Without a finite box the first zoom is taken from the places alone, as the loop needs a
    // pixel length to start from.
    if (!box.HasFinitePart())
        show(texts.GetPlaces());
    for (int i = 0; i < MostSteps; ++i) {
        float left, right, bottom, top;
        view.ComputeModelFromPixel(0, height, left, bottom, width, height, pixelsPerMillimetre, ratio);
        view.ComputeModelFromPixel(width, 0, right, top, width, height, pixelsPerMillimetre, ratio);
        // With 400 units of the model across 800 pixels a pixel is 0.5 long. A size of 2 mm at 4
        // pixels per millimetre then gives a margin of 2 * 4 * 0.5 = 4 units. Texts longer than
        // 0.4 * 400 = 160 units count by their places only.
        const float pixel = (right - left) / pixels, margin = box.GetSizeMM() * pixelsPerMillimetre * pixel;
        QRT2DBoundingBox all = texts.GetBox(pixel, MostOfWidth * (right - left));
        float xMin, xMax, yMin, yMax;
        if (box.HasFinitePart()) {
            box.GetParameter(&xMin, &xMax, &yMin, &yMax);
            all += QRT2DBoundingBox(xMin - margin, xMax + margin, yMin - margin, yMax + margin);
        }
        all.GetParameter(&xMin, &xMax, &yMin, &yMax);
        // A pixel to spare on each side ends the loop once another step would gain next to
        // nothing.
        if (left - pixel <= xMin && xMax <= right + pixel && bottom - pixel <= yMin && yMax <= top + pixel)
            break;
        show(all);
    }
    view.EndModification(1);
}

} // namespace QRTInternal
