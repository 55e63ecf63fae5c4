#pragma once

#include "reps3d/QRT3DBagRep.h"

#include <utility>
#include <vector>

/// Neighbours in bags of this width, and these in others, up to the one bag that holds all.
inline QRT3DBagRep* PutInBags(std::vector<QRT3DBagRep*> level, std::size_t width)
{
    while (level.size() > 1) {
        std::vector<QRT3DBagRep*> above((level.size() + width - 1) / width);
        for (std::size_t i = 0; i < level.size(); ++i) {
            QRT3DBagRep*& bag = above[i / width];
            if (!bag)
                bag = new QRT3DBagRep;
            bag->AddChild(*level[i]);
        }
        level = std::move(above);
    }
    return level[0];
}
