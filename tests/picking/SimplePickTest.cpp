// What lies under a cursor.
#include "opengl/Boxes.h"
#include "picking/PickedView.h"

#include "reps3d/QRT3DBagRep.h"

#include <gtest/gtest.h>

namespace {

QRTPickPath* GetBest(QRTPickPathList& hits)
{
    hits.SortGraphicAttributeSet(QRTPickByDepth);
    return (*hits.GetPickPathList())[0];
}

} // namespace

TEST(SimplePick, FindsTheNearestFaceWithItsPathPointAndNormal)
{
    for (const QRTProjectionType projection : {QRTPerspectiveProjection, QRTParallelProjection})
        for (const bool isPacked : {false, true}) {
            PickedView view(projection);
            auto& bag = view.Add(new QRT3DBagRep);
            QRT3DRep* const box = isPacked ? Boxes::MakePackedBox() : Boxes::MakeStoredBox();
            box->SetBoundingElement({{0, 0, 0}, 6.2f, 0});
            bag.AddChild(*box);
            bag.SetMatrix(QRT4x4Matrix(QRTMathVectorf(20, 10, 5)));

            QRTPickPathList& hits = view.Pick({21, 11, 7});
            ASSERT_EQ(hits.GetPathCount(), 2) << "top and bottom";
            const QRTPickPath& best = *GetBest(hits);
            ASSERT_EQ(best.Size(), 2);
            EXPECT_EQ(best[0], &bag);
            EXPECT_EQ(best[1], box);
            EXPECT_EQ(best.GetTopRep(), &bag);
            EXPECT_EQ(best.GetViewpoint(), view.camera.Get());
            EXPECT_EQ(best.GetCurrentSubElement(), 1);
            EXPECT_EQ(best.GetDimension(), 2);
            EXPECT_LT(best.GetGlobalIntersection().DistanceTo({21, 11, 7}), 0.01f);
            EXPECT_LT((best.GetGlobalNormal() ^ QRTMathVectorf(0, 0, 1)).Length(), 1e-5f);
            EXPECT_EQ(view.Pick({27, 11, 7}).GetPathCount(), 0) << "beside it";
        }
}
