/*
 * Builds a gearbox from few shapes, placed many times. The shapes are made once in coordinates
 * round their own axis or straight in those of the gearbox; MakeParts and MakeHoles then put them
 * into bags, each with a place of its own. One gearbox hangs its bags directly below the scene,
 * while a hall puts a bag for each gearbox between, and that decides what is taken in hand as one
 * part.
 */
#include "gearbox.h"

#include "looks/QRTGraphicMaterial.h"
#include "parts.h"
#include "reps3d/QRT3DFilterBagRep.h"

#include <cmath>
#include <numbers>

namespace {

// A full turn in radians; angles below are fractions of it.
constexpr float Turn = 2 * std::numbers::pi_v<float>;
constexpr float Left = -130, Right = 194, Front = -120, Back = 120, Top = -50; // of the bench

/// What gearboxes share: shapes, not places.
struct Shapes
{
    // Both gears use the same module, as meshing teeth need. The radii follow from it: 4 * 36 / 2
    // = 72 and 4 * 18 / 2 = 36.
    static constexpr float Module = 4, ToothHeight = 8;
    static constexpr int LargeTeeth = 36, SmallTeeth = 18;
    static constexpr float LargeRadius = Module * LargeTeeth / 2, SmallRadius = Module * SmallTeeth / 2;

    // Sizes recur between shapes and have to change together: 14 is the radius of the large shaft
    // and the bore of gear, hub and bearing, and 9 does the same for the small shaft.
    QRT3DRep* const largeGear = MakePart({GetGear(LargeTeeth, LargeRadius, ToothHeight), 14, 0, 16}, {205, 170, 80});
    QRT3DRep* const smallGear = MakePart({GetGear(SmallTeeth, SmallRadius, ToothHeight), 9, -2, 18}, {90, 140, 190});
    QRT3DRep* const hub = MakePart({GetCircle(24), 14, 16, 24, true}, {205, 170, 80});
    QRT3DRep* const largeShaft = MakePart({GetCircle(14), 0, -45, 60, true}, {190, 195, 200});
    QRT3DRep* const smallShaft = MakePart({GetCircle(9), 0, -30, 80, true}, {190, 195, 200});
    QRT3DRep* const bearing = MakePart({GetCircle(24), 14, -24, -14, true}, {120, 125, 130});
    QRT3DRep* const bolt = MakePart({GetCircle(5, 6), 0, 16, 20}, {70, 75, 80});
    QRT3DRep* const plate = MakePart(
        {{{{-95, -90}, {130, -70}, {160, -30}, {160, 30}, {130, 70}, {-95, 90}}}, 0, -30, -24}, {90, 170, 130, 110});
    QRT3DRep* const bench =
        MakePart({{{Left, Front}, {Right, Front}, {Right, Back}, {Left, Back}}, 0, Top - 10, Top}, {205, 210, 216});
    // Not cut into the bench: a disc that rises 0.1 above its top, and so isn't hidden by it.
    QRT3DRep* const hole = MakePart({GetCircle(1.1f, 12), 0, Top, Top + 0.1f, true}, {120, 125, 132});
    // Reaches from the bench's top to the plate's underside at -30; lowBolt begins on the plate's
    // upper side at -24.
    QRT3DRep* const foot = MakePart({GetCircle(6), 0, Top, -30, true}, {120, 125, 130});
    QRT3DRep* const lowBolt = MakePart({GetCircle(5, 6), 0, -24, -20}, {70, 75, 80});
    QRT3DRep* const pipe = MakePipe({{72, 108, Top}, {72, 108, 62}, {72, 6, 62}, {72, 6, 30}}, 4, 18, {196, 112, 70});

    Shapes()
    {
        bench->SetGraphicMaterial(MakeBrushedMetal());
        bench->SetMaterialInheritance(1);
    }
};

std::vector<QRT3DBagRep*> MakeParts(const Shapes& shapes)
{
    // The axes are 72 + 36 = 108 apart, so that the gears touch. The small gear is also turned by
    // 0.58 of a tooth's 20 degrees, 11.6, to bring its teeth between those of the large one.
    const QRTMathVectorf middle(0, 0, 0), smallAxis(Shapes::LargeRadius + Shapes::SmallRadius, 0, 0);
    std::vector<QRT3DBagRep*> parts{
        Place(shapes.largeGear, middle),
        Place(shapes.hub, middle),
        Place(shapes.largeShaft, middle),
        Place(shapes.bearing, middle),
        Place(shapes.smallGear, smallAxis, Turn / Shapes::SmallTeeth * 0.58f),
        Place(shapes.smallShaft, smallAxis),
        Place(shapes.plate, middle),
        Place(shapes.bench, middle),
        Place(shapes.pipe, middle),
    };
    // Six bolts, 60 degrees apart, on a circle of 42: outside the hub's 24 and inside the teeth.
    // Each is turned by its own angle, so all show the same side to the axis.
    for (int i = 0; i < 6; ++i) {
        const float angle = i * Turn / 6;
        parts.push_back(Place(shapes.bolt, {42 * std::cos(angle), 42 * std::sin(angle), 0}, angle));
    }
    for (const QRTMathVectorf& corner : {QRTMathVectorf(-84, -78, 0), QRTMathVectorf(-84, 78, 0),
                                         QRTMathVectorf(146, -28, 0), QRTMathVectorf(146, 28, 0)}) {
        parts.push_back(Place(shapes.foot, corner));
        parts.push_back(Place(shapes.lowBolt, corner));
    }
    return parts;
}

QRT3DBagRep* MakeHoles(const Shapes& shapes)
{
    constexpr float Pitch = 6;
    auto* const holes = new QRT3DBagRep;
    // Begins one pitch inside the edge and stops before the opposite one: 53 values of x by 39 of
    // y, 2067 holes. They share one bag and so count as one part.
    for (float y = Front + Pitch; y < Back; y += Pitch)
        for (float x = Left + Pitch; x < Right; x += Pitch)
            holes->AddChild(*Place(shapes.hole, {x, y, 0}));
    return holes;
}

} // namespace

Assembly MakeGearbox()
{
    const Shapes shapes;
    Assembly gearbox{new QRT3DFilterBagRep, MakeParts(shapes)};
    // Added before the loop, so that the holes get into the scene with the other parts.
    gearbox.parts.push_back(MakeHoles(shapes));
    for (QRT3DBagRep* const part : gearbox.parts)
        gearbox.scene->AddChild(*part);
    // Dimensions hang in the scene but not in `parts`, so they aren't among what one takes in
    // hand. This one spans the 108 between the axes.
    gearbox.scene->AddChild(*MakeDimension({0, 0, 60}, {Shapes::LargeRadius + Shapes::SmallRadius, 0, 60}, {0, 0, 34}));
    gearbox.scene->AddChild(*MakeDimension({Left, Front, Top}, {Right, Front, Top}, {0, -16, 0}));
    return gearbox;
}

Assembly MakeHall(int gearboxes)
{
    constexpr float Aisle = 60;
    constexpr int LayerCount = 1000, MaterialCount = 20;
    std::vector<QRTGraphicMaterial*> materials;
    for (int i = 0; i < MaterialCount; ++i)
        materials.push_back(new QRTGraphicMaterial);

    const Shapes shapes;
    Assembly hall{new QRT3DFilterBagRep, {}};
    // The side of the smallest square grid that holds them all: 5 gearboxes give 3, and fill two
    // rows.
    const int side = static_cast<int>(std::ceil(std::sqrt(gearboxes)));
    int number = 0;
    for (int i = 0; i < gearboxes; ++i) {
        auto* const gearbox = new QRT3DBagRep;
        // Column and row come from remainder and quotient, with steps of 384 and 300, aisle
        // included. With a side of 3, number 4 stands at (384, 300).
        gearbox->SetMatrix(
            QRT4x4Matrix(QRTMathVectorf(i % side * (Right - Left + Aisle), i / side * (Back - Front + Aisle), 0)));
        std::vector<QRT3DBagRep*> parts = MakeParts(shapes);
        parts.push_back(MakeHoles(shapes));
        for (QRT3DBagRep* const part : parts) {
            // The number runs on through all gearboxes, 24 parts each: the second one begins at
            // 25, with material 5 and layer 25. Materials repeat after 20, layers after 1000.
            part->SetGraphicMaterial(materials[++number % MaterialCount]);
            part->SetMaterialInheritance(1);
            part->SetLayerNumber(number % LayerCount);
            part->SetNamingContext(1);
            gearbox->AddChild(*part);
        }
        hall.parts.push_back(gearbox);
        hall.scene->AddChild(*gearbox);
    }
    return hall;
}
