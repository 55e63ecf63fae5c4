/*
 * Holds two tables of cases, one for the stream and wire flag that PlacePiece picks for a piece,
 * the other for the pieces that ShowPiece lets through. In the first, a row gives the type and
 * glass of a look, a material kind and a view, from which the loop builds the look and compares
 * the place. In the second, a row gives a form and the pieces it shows, and the loop tries five
 * sample pieces on it.
 */
#include "looks/PiecePlace.h"

#include "looks/QRTDisplayListEntry.h"
#include "reps3d/QRTLeafContents.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

using namespace QRTInternal;

/// Each rule of where a piece goes, with the cases in which another one wins.
TEST(PiecePlace, FollowsFromLookMaterialAndView)
{
    using enum PieceView::Opacity;
    using enum PieceView::Lit;
    using enum QRTGraphicAttributeSet::Type;
    using Kind = MaterialKind;
    // Names for the bare flags in the rows. Kind stays qualified because MaterialKind and Opacity
    // both have an Opaque, and its Glass would clash with the one here.
    constexpr bool Wire = true, Glass = true;
    // The rules have no single order of rank. For a body, edges alone win over glass, a filled
    // highlight wins over edges alone, and glass wins over a filled highlight. A highlighted line
    // leaves the glass stream, though. A view that shows glass as opaque overrules a rep above
    // that makes it see-through, whereas a glass material that shows overrules a rep above that
    // makes it opaque.
    const struct
    {
        const char* what;
        unsigned type;
        bool isGlass;
        Kind material;
        // Fields that a row leaves out keep the defaults of PieceView, so a row names just what
        // sets it apart.
        PieceView view;
        // A row without Wire expects the piece not to be drawn as wire.
        PiecePlace place;
    } rows[] = {
        {"a closed body", SolidType, false, Kind::None, {}, {QRTSolids}},
        {"a sheet", SurfaceType, false, Kind::None, {}, {QRTSurfaces}},
        {"a line", LineType, false, Kind::None, {}, {QRTInDepth}},
        {"a mark before all else", PlainType, false, Kind::None, {}, {QRTDefault}},
        {"… where nothing stands there", PlainType, false, Kind::None, {.areAllInDepth = true}, {QRTInDepth}},

        {"glass", SolidType, Glass, Kind::None, {}, {QRTTransparent}},
        {"a line of glass", LineType, Glass, Kind::None, {}, {QRTTransparent}},
        {"… that a rep above makes opaque", SolidType, Glass, Kind::None, {.opacity = Opaque}, {QRTSolids}},
        {"… in a view that shows it so", SolidType, Glass, Kind::None, {.showsGlassOpaque = true}, {QRTSolids}},
        {"what a rep above makes glass", SolidType, false, Kind::None, {.opacity = SeeThrough}, {QRTTransparent}},
        {"… in a view that shows it opaque",
         SolidType,
         false,
         Kind::None,
         {.opacity = SeeThrough, .showsGlassOpaque = true},
         {QRTSolids}},

        {"a material of glass", SolidType, false, Kind::Glass, {.showsMaterials = true}, {QRTTransparent}},
        {"… that nobody makes opaque",
         SolidType,
         false,
         Kind::Glass,
         {.opacity = Opaque, .showsMaterials = true},
         {QRTTransparent}},
        {"an opaque material on glass", SolidType, Glass, Kind::Opaque, {.showsMaterials = true}, {QRTSolids}},
        {"… where materials don't show", SolidType, Glass, Kind::Opaque, {}, {QRTTransparent}},
        {"a material of glass that hides no lines", SolidType, false, Kind::Glass, {}, {QRTTransparent}},

        {"a surface as its edges", SolidType, false, Kind::None, {.showsEdgesAlone = true}, {QRTInDepth, Wire}},
        {"… of glass", SolidType, Glass, Kind::None, {.showsEdgesAlone = true}, {QRTInDepth, Wire}},

        {"a highlighted body", SolidType, false, Kind::None, {.lit = LitLines}, {QRTInDepth, Wire}},
        {"… that is filled", SolidType, false, Kind::None, {.lit = LitFaces}, {QRTHighlightedInDepth}},
        {"… also where edges alone show",
         SolidType,
         false,
         Kind::None,
         {.lit = LitFaces, .showsEdgesAlone = true},
         {QRTHighlightedInDepth}},
        {"… of glass", SolidType, Glass, Kind::None, {.lit = LitFaces}, {QRTTransparent}},
        {"a highlighted line", LineType, Glass, Kind::None, {.lit = LitLines}, {QRTHighlightedInDepth}},
        {"a highlighted mark", PlainType, false, Kind::None, {.lit = LitFaces}, {QRTHighlighted}},
        {"… that stays before all else", PlainType, false, Kind::None, {.lit = LitAsItIs}, {QRTDefault}},

        {"a line that comes and goes", LineType, false, Kind::None, {.isFurtive = true}, {QRTFurtiveInDepth}},
        {"a mark that comes and goes", PlainType, false, Kind::None, {.isFurtive = true}, {QRTFurtive}},
    };
    for (const auto& row : rows) {
        QRTGraphicAttributeSet look;
        look.SetType(row.type);
        look.SetTransparentMode(row.isGlass);
        const PiecePlace place = PlacePiece(look, row.material, row.view);
        EXPECT_EQ(place.stream, row.place.stream) << row.what;
        EXPECT_EQ(place.isWire, row.place.isWire) << row.what;
    }
}

/// What a form leaves out, and what it keeps beside it. Where the others go, the table above tells.
TEST(PiecePlace, NothingIsDrawnOfWhatAFormHides)
{
    using enum QRTGraphicAttributeSet::Type;
    const auto make = [](std::uint8_t opcode, unsigned type, bool isGlass = false, bool isEdge = false) {
        QRTLeafPiece piece{nullptr, opcode, 0, {}, isEdge};
        piece.look.SetType(type);
        piece.look.SetTransparentMode(isGlass);
        return piece;
    };
    // Edge and line differ in isEdge alone, and face and pane in the transparent mode alone, so a
    // row that shows one and not the other pins down that flag. The table below keeps the
    // addresses of these pieces.
    const QRTLeafPiece face = make(QRTDrawFace3D, SolidType), pane = make(QRTDrawFace3D, SolidType, true),
                       edge = make(QRTDrawLine3D, LineType, false, true), line = make(QRTDrawLine3D, LineType),
                       mark = make(QRTDrawMarker3D, PlainType);
    // Starts from a form that shows faces and edges and applies a change to it, so a row states
    // its difference from the first one.
    const auto shaded = [](auto change) {
        QRTLeafForm form;
        form.showsFaces = form.showsEdges = true;
        change(form);
        return form;
    };
    // Hiding lines takes edge, line and mark away, hiding points the mark alone. Without
    // showsEdges the edge goes but the free line stays. Showing lines alone doesn't drop the
    // opaque face: in the row that also hides glass, the face stays and just the pane goes.
    const struct
    {
        const char* what;
        QRTLeafForm form;
        std::vector<const QRTLeafPiece*> shown;
    } rows[] = {
        {"a shaded view with edges", shaded([](QRTLeafForm&) {}), {&face, &pane, &edge, &line, &mark}},
        {"without edges", shaded([](QRTLeafForm& form) { form.showsEdges = false; }), {&face, &pane, &line, &mark}},
        {"edges of bodies alone", shaded([](QRTLeafForm& form) { form.showsFaces = false; }), {&edge, &line, &mark}},
        {"what hides others", shaded([](QRTLeafForm& form) { form.hidesLines = true; }), {&face, &pane}},
        {"without points", shaded([](QRTLeafForm& form) { form.hidesPoints = true; }), {&face, &pane, &edge, &line}},
        {"glass hides no lines",
         shaded([](QRTLeafForm& form) { form.showsLinesAlone = form.hidesGlass = true; }),
         {&face, &edge, &line, &mark}},
        {"a highlight among lines",
         shaded([](QRTLeafForm& form) {
             form.showsLinesAlone = true;
             // Together with this highlight, lines alone drop face and pane, whereas in the row
             // above the face stays.
             form.lit = QRTLeafForm::LitLines;
         }),
         {&edge, &line, &mark}},
    };
    // Tries five pieces on seven forms, 35 cases. Pieces are compared by address: one that the row
    // lists has to get a value from ShowPiece, and one that it doesn't list has to get none.
    for (const auto& row : rows)
        for (const QRTLeafPiece* const piece : {&face, &pane, &edge, &line, &mark})
            EXPECT_EQ(ShowPiece(*piece, row.form, MaterialKind::None).has_value(),
                      std::ranges::count(row.shown, piece) == 1)
                << row.what << ": " << int{piece->opcode} << ", " << piece->look.GetType();
}
