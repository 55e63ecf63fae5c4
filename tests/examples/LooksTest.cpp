/*
 * Checks that a part painted opaque and then see-through ends up with the same inheritance mode as
 * one painted see-through at once.
 */
#include "part/looks.h"

#include "reps3d/QRT3DBagRep.h"

#include <gtest/gtest.h>

TEST(Paint, MakesGlassOfWhatWasOpaque)
{
    auto *const part = new QRT3DBagRep, *const glass = new QRT3DBagRep;
    for (const Color color : {Color{200, 30, 30}, {90, 170, 230, 90}})
        Paint(*part, color);
    Paint(*glass, {90, 170, 230, 90});
    EXPECT_EQ(part->GetInheritanceMode(), glass->GetInheritanceMode());
    part->Destroy();
    glass->Destroy();
}
