/*
 * Checks the set that pairs each light with one shadow map. Lights are made and destroyed by hand
 * around the set, which does not end them itself. Maps are read by index in the order they were
 * added, and an index past the last one gives null.
 */
#include "support/Shadows.h"

#include "renders/QRTDataShadowMapping.h"
#include "reps3d/QRT3DLightSourceRep.h"
#include "system/QRTRef.h"

#include <gtest/gtest.h>

TEST(Shadows, EachLightHasOneMap)
{
    auto *const sun = new QRT3DLightSourceRep, *const lamp = new QRT3DLightSourceRep;
    {
        QRTInternal::Shadows shadows, copy;
        EXPECT_TRUE(shadows.AddLight(sun));
        EXPECT_FALSE(shadows.AddLight(sun)) << "it is there";
        EXPECT_FALSE(shadows.SetLight(sun)) << "it is there, and so may others be";
        EXPECT_TRUE(shadows.AddLight(lamp));
        shadows.GetMap(1)->SetShadowColor({10, 20, 30, 255});
        EXPECT_TRUE(copy.AddLightsOf(shadows));
        EXPECT_NE(copy.GetMap(1), shadows.GetMap(1));
        EXPECT_EQ(copy.GetMap(1)->GetShadowColor(), QRTVisColor(10, 20, 30, 255));

        const auto map = QRTMake<QRTDataShadowMapping>(sun);
        shadows.SetMap(map.Get());
        // A new map for a light that has one drops the old map and goes to the end, so the sun
        // moves from 0 to 1.
        EXPECT_EQ(shadows.GetMap(0)->GetLightSource(), lamp);
        EXPECT_EQ(shadows.GetMap(1), map.Get());
        EXPECT_EQ(shadows.GetMap(2), nullptr);

        EXPECT_TRUE(shadows.RemoveLight(lamp));
        EXPECT_FALSE(shadows.RemoveLight(lamp));
    }
    sun->Destroy();
    lamp->Destroy();
}

TEST(Shadows, LightsThatEndLeaveNoMaps)
{
    auto *const sun = new QRT3DLightSourceRep, *const moon = new QRT3DLightSourceRep;
    {
        QRTInternal::Shadows shadows;
        shadows.AddLight(sun);
        // The set is not told; it has to notice that the light ended.
        sun->Destroy();
        EXPECT_TRUE(shadows.AddLight(moon));
        EXPECT_EQ(shadows.GetMap(0)->GetLightSource(), moon);
        EXPECT_EQ(shadows.GetMap(1), nullptr);
    }
    moon->Destroy();
}
