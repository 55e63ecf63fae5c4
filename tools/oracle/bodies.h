#pragma once

#include "solids.h"

#include <vector>

using Solids = std::vector<Triangles>;

/// One or several solids that stand together, about 100 long.
struct Body
{
    const char* name;
    Solids (*make)();
};

/// Each has something that lines and faces in one place make hard: holes, thin walls, parts that touch, labels, saddles …
const std::vector<Body>& GetBodies();
