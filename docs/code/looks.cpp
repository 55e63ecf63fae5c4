/*
 * Makes three pictures of how bodies can look: colours on single places, labels and materials, and
 * values painted on a surface. Each function builds a scene, hands it to the page, which ends the
 * former one, and saves what is seen. Bodies are shared or moved by bags that carry a matrix, so a
 * look can be given to one place or to the body itself.
 */
#include "part/looks.h"
#include "images/QRTPixelImage.h"
#include "looks/ViewModes.h"
#include "page.h"
#include "part/solids.h"
#include "reps3d/QRT3DBagRep.h"
#include "tessellation/QRTSurfacicRep.h"

#include <cmath>

namespace {

// Takes a reference to the part and wraps it in a new bag, so one body can stand in several
// places. The caller has to add the bag to a parent.
QRT3DBagRep* Place(QRT3DRep& part, float x, float y)
{
    auto* const bag = new QRT3DBagRep;
    bag->SetMatrix(QRT4x4Matrix(QRTMathVectorf(x, y, 0)));
    bag->AddChild(part);
    return bag;
}

void ShowColors(Page& page)
{
    QRTSurfacicRep* const wheel =
        MakeBody(Turn({{6, 0}, {30, 0}, {30, 4}, {12, 7}, {12, 14}, {30, 17}, {30, 21}, {6, 21}}), {200, 200, 205});
    auto* const scene = new QRT3DBagRep;
    QRT3DBagRep* bags[4];
    for (int i = 0; i < 4; ++i)
        scene->AddChild(*(bags[i] = Place(*wheel, 70.f * i, 0)));
    QRT3DBagRep &painted = *bags[1], &glass = *bags[2], &faded = *bags[3];
    // [colours]
    Paint(painted, {200, 60, 50});     // the bag: other places of the same body keep their colour
    Paint(glass, {90, 170, 130, 110}); // an alpha below 255 lets one see through
    Fade(faded);                       // … and this keeps the colour, hides the edges, and lets clicks through
    // [end]
    page.Show(scene, 1.5f);
    page.Save("colours.png");
}

QRTPixelImage* MakePicture()
{
    constexpr int Width = 120, Height = 40;
    auto* const picture = new QRTPixelImage(Width, Height, QRTPixelsRGBA);
    // Moves on by four bytes for each pixel, through one row after the other, which counts on rows
    // without gaps between them.
    unsigned char* pixel = picture->GetPixelsToModify();
    for (int y = 0; y < Height; ++y)
        for (int x = 0; x < Width; ++x, pixel += 4) {
            const bool isBorder = x < 4 || y < 4 || x >= Width - 4 || y >= Height - 4;
            // Slanting stripes, 10 pixels wide along a row: a sum of 10 to 19 is in a stripe, 20
            // to 29 is not.
            const bool isStripe = (x + y) / 10 % 2;
            pixel[0] = isBorder ? 20 : 250;
            pixel[1] = isBorder ? 20 : 200;
            pixel[2] = isBorder ? 20 : 30;
            // Between the stripes the picture is transparent, so the surface below a label shows
            // there. The border is solid throughout.
            pixel[3] = isBorder || isStripe ? 255 : 0;
        }
    return picture;
}

void ShowMaterials(Page& page)
{
    auto* const scene = new QRT3DBagRep;
    // Held until the function ends, as both labels are made from it.
    const auto picture = QRTRef<QRTPixelImage>::Take(MakePicture());
    QRTSurfacicRep* const can = MakeBody(Turn({{0, 0}, {20, 0}, {20, 40}, {0, 40}}), {225, 228, 232});
    QRTSurfacicRep* const block = MakeBody(Extrude({{-20, -20}, {20, -20}, {20, 20}, {-20, 20}}, 40), {90, 140, 190});
    scene->AddChild(*Place(*can, 0, 0));
    scene->AddChild(*Place(*block, 60, 0));
    // [label]
    constexpr float ModelSize = 200; // of the whole model
    // 30 by 10 has the proportions of the picture, 120 by 40, so it isn't stretched.
    const QRTMathVectorf right(30, 0, 0), up(0, 0, 10);
    scene->AddChild(*MakeLabel(*picture, {45, -20, 15}, right, up, ModelSize));    // on the flat front of a block
    scene->AddChild(*MakeLabel(*picture, {0, -20, 15}, right, up, ModelSize, 20)); // round a can with a radius of 20
    // [end]
    QRTSurfacicRep* const chrome = MakeBody(Turn(MakeCircle(10, {20, 10})), {235, 238, 242});
    QRTSurfacicRep* const bulb =
        MakeBody(Turn([] {
                     Outline half;
                     // 24 steps of 0.1309 make half a turn, from (0, 0) over (12, 12) at i = 12 to
                     // (0, 24): half the outline of a ball with a radius of 12.
                     for (int i = 0; i <= 24; ++i)
                         half.push_back({12 * std::sin(i * 0.1309f), 12 - 12 * std::cos(i * 0.1309f)});
                     return half;
                 }()),
                 {255, 255, 255});
    // [materials]
    chrome->SetGraphicMaterial(MakeChrome());
    bulb->SetGraphicMaterial(MakeGlow({255, 240, 170}));
    for (QRTRep* const part : {chrome, bulb})
        part->SetMaterialInheritance(1);
    page.viewer->SetViewMode(QRTViewMode::Materials, 1);
    // [end]
    scene->AddChild(*Place(*chrome, 0, -60));
    // The same place as the chrome ring, so the bulb sits in its opening.
    scene->AddChild(*Place(*bulb, 0, -60));
    page.Show(scene, 1.4f);
    page.Save("materials.png");
}

void ShowValues(Page& page)
{
    QRTSurfacicRep* const body =
        MakeBody(Turn({{20, 0}, {40, 0}, {40, 8}, {28, 20}, {28, 40}, {20, 40}}), {255, 255, 255});
    // [values]
    PaintValues(*body, [](const QRTMathPointf& point) { return 0.5f + point.x / 80; }); // from 0 to 1
    // [end]
    page.Show(body, 1.1f);
    page.Save("values.png");
}

} // namespace

void ShowLooks(Page& page)
{
    ShowColors(page);
    ShowMaterials(page);
    ShowValues(page);
}
