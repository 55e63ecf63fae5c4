#pragma once

#include <vector>

class QRT3DBagRep;
class QRT3DFilterBagRep;

/// A scene, and what hangs directly below it: the parts that one takes in hand.
struct Assembly
{
    QRT3DFilterBagRep* scene = nullptr;
    std::vector<QRT3DBagRep*> parts;
};

/// Two gears on their shafts over a plate, on a bench with thousands of threaded holes.
Assembly MakeGearbox();

/// So many gearboxes in a hall, each of parts of its own, with a material, a layer and a name: 470 have a million parts.
Assembly MakeHall(int gearboxes);
