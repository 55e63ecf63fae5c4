/*
 * Checks that a watcher learns of changes below a viewpoint, and that drawing a scene activates
 * lights only up to the limit. The watcher keeps a flag for each algorithm; a change anywhere
 * under the camera clears those it concerns, and they stay cleared until someone sets them again.
 * The tests make and destroy their own reps.
 */
#include "renders/QRTLightSourceCountRender.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DLightSourceRep.h"
#include "support/QRTSupport.h"
#include "support/QRTUpdateWatcher.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gtest/gtest.h>

#include <utility>

TEST(UpdateWatcher, HearsOfEveryChangeInTheScene)
{
    QRT3DViewpoint camera;
    camera.SetMain3DViewpoint(1);
    list<QRTViewpoint> viewpoints;
    viewpoints.Append(&camera);
    auto* const bag = new QRT3DBagRep;
    auto* const leaf = new QRT3DRep;
    auto* const highlighted = new QRT3DRep;
    bag->AddChild(*leaf);
    camera.AddRep(bag);
    camera.AddRepForHighlight(highlighted);

    constexpr int All = 0, Scene = 2, Unwatched = 7;
    {
        QRTUpdateWatcher watcher(viewpoints);
        // An algorithm that is not watched reads as up to date from the start, a watched one does
        // not.
        EXPECT_TRUE(watcher.GetUpToDateFlag(Unwatched));
        EXPECT_FALSE(watcher.GetUpToDateFlag(Scene));
        for (int change = 0; change < 3; ++change) { // nobody measures the scene in between
            for (const int algorithm : {All, Scene})
                watcher.SetUpToDateFlag(algorithm);
            EXPECT_TRUE(watcher.GetUpToDateFlag(All));
            // The radius differs in each round, and the leaf lies two levels below the camera, so
            // the news has to climb through the bag.
            leaf->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), static_cast<float>(change), 0));
            EXPECT_FALSE(watcher.GetUpToDateFlag(All)) << change;
            EXPECT_FALSE(watcher.GetUpToDateFlag(Scene)) << change;
        }
        watcher.SetUpToDateFlag(All);
        watcher.SetUpToDateFlag(Scene);
        highlighted->SetInvalid();
        EXPECT_FALSE(watcher.GetUpToDateFlag(All));
        // Highlighted reps concern All but not Scene.
        EXPECT_TRUE(watcher.GetUpToDateFlag(Scene));
    }
    // With the watcher gone the camera's bag has no parent left and still holds its one child.
    EXPECT_EQ(camera.GetBag().GetNbParents(), 0);
    EXPECT_EQ(camera.GetBag().GetChildren()->Size(), 1);
    bag->Destroy();
    highlighted->Destroy();
}

TEST(LightSources, ShineUntilTheCardHasNoneLeft)
{
    // The limit is static and holds for every support in the process, so the former value is put
    // back at the end.
    const int former = std::exchange(QRTSupport::_MaxNbLight, 2);
    auto* const scene = new QRT3DBagRep;
    auto* const moved = new QRT3DBagRep;
    moved->SetMatrix(QRT4x4Matrix(QRTMathVectorf(5, 0, 0)));
    scene->AddChild(*moved);
    QRT3DLightSourceRep* lights[3];
    for (QRT3DLightSourceRep*& light : lights)
        moved->AddChild(*(light = new QRT3DLightSourceRep));

    QRTSupport support(100, 100, nullptr);
    QRTLightSourceCountRender render(support);
    // Lights are counted in drawing order: the first two use up the limit of 2 and the third stays
    // off. They lie below a moved bag, so the count must work through nested reps.
    scene->Draw(render, 1);
    EXPECT_TRUE(lights[0]->IsActive());
    EXPECT_TRUE(lights[1]->IsActive());
    EXPECT_FALSE(lights[2]->IsActive());
    scene->Destroy();
    QRTSupport::_MaxNbLight = former;
}
