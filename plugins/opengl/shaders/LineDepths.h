#pragma once

#include "opengl/shaders/View.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>

namespace QRTInternal {

/// Who is seen where lines and faces lie in one place.
///
/// An edge lies in its faces, and touching parts have edges in common: rounding would choose anew in each pixel. So they keep
/// apart in depth, by less than one sees:
///
///         the eye
///            │   ● round outlines of highlighted elements GetHairOfOutlines: steep faces beside them cover none
///            │   ● highlighted, furtive elements          GetStepOfHighlights, by PassDrawing::BringNearer
///            │   ● lines that are highlighted             OfLines, a part of the hair
///            │   ● … like the foreground                  … 0.85 of that, by GetPrecedence
///            │   ● … like the background                  … least of all
///            │   ● wires of faces                         … a part of what lines of their colour have
///            │   ● faces of highlighted elements          GetStepBackOfHighlights: less than any line
///            │   ● glass, before which no line is yet     … GetStepOfGlass
///            │   ● faces of cuts                          HairOfCuts, to cover the walls that end there
///            ┼   the true place: faces
///            │   ● prints, in views of lines              labels with clear pixels go back into the part a little above which
///            │                                            they lie, so that they hide none of its lines: PixelsUnderPrints,
///            │                                            MostUnderPrints at most. Others cover them
///            ↓
///
/// Each pixel tells the depth of its face, and what that rises within a pixel, to the right and upwards: the plane in which the face
/// lies. A line is hidden where it lies behind that plane, at its own place in the pixel: see IsUnderFace. An edge lies in the planes
/// of both its faces, so it shows whichever of them the pixel belongs to. What shows comes before the face of its pixel then, and keeps
/// its order among lines: see ComeBeforeFace. What that leaves open:
/// - Where another face begins beside the pixel a line shows that lies in its plane, and round faces turn away before their outline:
///   IsBehindFaces.
/// - In views of lines alone the border of a white label would wipe out the dark edges right below it: what stands out comes nearer
///   by as much as prints go back, see GetStepOverLabels.
/// - Parts that touch may have their edges a hair apart: the lines of a highlighted one cover those that lie a part of a pixel before
///   them, see GetStepOverEdges.
/// - Free lines round a part are chords of its skin: they rise to that, by a pixel at most, see ShapePoint.
/// - Wide lines ask the face at their middle. Beside it only others than that cover them: IsCovered.
/// - Outlines are chords of round faces, and the wall of a hole lies behind them: IsHidden.
/// - On saddles triangles make steps that the surface doesn't have: their edges stand behind what follows, see GetStepOfSaddle.
///
/// Of hidden lines the last one shows, wherever it lies: highlighted ones are drawn once more.
///
/// Lines that stand for thin rods are lit among the faces. They come nearer than their near side by a pixel, to lie on faces and before
/// edges; what covers that side hides them all the same, by IsUnderFace, once all faces are there.
///
/// Depths run from 0 to 1.
struct LineDepths
{
    static constexpr float OfHalf = 2;        ///< those of projections run from -1 to 1
    static constexpr float Finest = 0x1p-24f; ///< step of the card's depths
    static constexpr float OfLines = 0.95f;
    /// By which prints step back, whatever is less. The second one in parts of the whole depth
    static constexpr float PixelsUnderPrints = 2, MostUnderPrints = 1e-3f;
    static constexpr float PixelsOverEdges = 0.5f; ///< by which highlighted lines come nearer
    /// Those of cuts stand so far before their place, in parts of the way to the eye: they cover the walls that end in them.
    static constexpr float HairOfCuts = 8e-6f;
    /// … and so much more, always, with a part of what they rise within a pixel: they cover faces in their plane, whose depths and
    /// corners the card rounds.
    static constexpr float RiseOfCuts = 1 / 256.f;
    /// Those of ClosingFaces lie so far before one below them in the same plane, and twice as far before other faces there.
    static constexpr float StepOfCuts = 0x1p-20f, RoundingOfCuts = 2 * StepOfCuts;

    // That they come nearer in perspective
    static constexpr float PixelsOfHighlights = 1 / 64.f, StepsOfHighlights = 6;
    static constexpr float MostOfHighlights = 1.2e-6f; ///< of the pixels, for faces

    /// In parallel views no more than a pixel is wide, as far as depths are as fine: else one would see lines behind the faces of a
    /// screw in a ship.
    static float GetHair(const View& view)
    {
        constexpr float Usual = 1e-5f, Least = 1e-6f;
        return view.IsPerspective() ? Usual : std::clamp(GetPixel(view), Least, Usual);
    }
    /// How much nearer all of a stream comes, to cover what lies in the same place however matrices round. In perspective a hair is
    /// centimetres long in a hall, and one would see faces through covers. A few steps of the depth are enough there, with a part of
    /// GetHairOfLines where depths are finer than places.
    struct Step
    {
        float ofDepth, ofPixel;
    };
    static Step GetStepOfHighlights(const View& view) ///< their lines go on as far as others do
    {
        return view.IsPerspective() ? Step{StepsOfHighlights * Finest, PixelsOfHighlights} : Step{GetHair(view), 0};
    }
    /// Their faces stay behind any line that lies on them: so much of it is taken back, before the division by the distance.
    static float GetStepBackOfHighlights(const View& view)
    {
        const float most = std::min(PixelsOfHighlights * GetPixel(view), MostOfHighlights);
        return view.IsPerspective() ? (PixelsOfHighlights - most / GetPixel(view)) * GetHairOfLines(view)
                                    : std::max(GetHair(view) - most - StepsOfHighlights * Finest, 0.f);
    }
    /// It covers no label on it, and highlighted ones cover those.
    static Step GetStepOfGlass(const View& view)
    {
        return view.IsPerspective() ? Step{4 * Finest, 1 / 64.f} : Step{GetHair(view) / 2, 0};
    }
    static void BringNearer(View& view, const Step& step)
    {
        const float ofLines = GetHairOfLines(view);
        for (float* row = view.projection; row < std::end(view.projection); row += 4)
            row[2] -= OfHalf * step.ofDepth * row[3];
        view.projection[14] -= OfHalf * step.ofPixel * ofLines;
    }
    /// Lines come no more than a pixel's width nearer in perspective either: where the eye is near to something, all that lies
    /// half a metre away has hardly any depth. There it is divided by the distance later, as depths are.
    static float GetHairOfLines(const View& view)
    {
        const float* const projection = view.projection;
        return view.IsPerspective() ? std::abs(projection[14] / projection[0]) / view.size[0] : GetHair(view);
    }
    /// A few pixels' width, so that no cover before them is passed; in perspective divided by the distance later, too. Those of
    /// thin rods come nearer by as much as these are thick, and little more.
    static float GetHairOfOutlines(const View& view)
    {
        constexpr float Pixels = 8, Most = 5e-3f;
        return view.IsPerspective() ? Pixels * GetHairOfLines(view) : std::min(Pixels * GetPixel(view), Most);
    }
    /// By which faces come before others, or stay behind them, where they are steep: also in small pictures. One that is seen within a
    /// degree of its edge goes so many pixels into the picture where it rises by one.
    static float GetMostOffset(const View& view)
    {
        constexpr float Least = 0.01f, Most = 0.2f, Pixels = 60;
        return std::clamp(Pixels * GetPixel(view), Least, Most);
    }

    /// How deep a place lies, before the faces that a line asks: see View.
    static Vec3 GetRuleOfPlaces(const View& view)
    {
        const float* const projection = view.projection;
        const Step nearer = view.isNearer ? GetStepOfHighlights(view) : Step{0, 0};
        return view.IsPerspective() ? Vec3{(1 - projection[10]) / 2 + nearer.ofDepth,
                                           projection[14] / 2 + nearer.ofPixel * GetHairOfLines(view), 0}
                                    : Vec3{(1 + projection[14]) / 2 + nearer.ofDepth, projection[10] / 2, 1};
    }

    static float GetPixel(const View& view) ///< as deep as the nearest one is wide
    {
        const float* const projection = view.projection;
        return std::abs(projection[10] + projection[11]) / (std::abs(projection[0]) * view.size[0]);
    }
    static std::array<float, 2> GetPixels(const View& view) ///< the same, and by how much less the farthest one is
    {
        return {GetPixel(view), view.IsPerspective() ? OfHalf / (std::abs(view.projection[0]) * view.size[0]) : 0};
    }
};

} // namespace QRTInternal
