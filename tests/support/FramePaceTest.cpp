#include "frames/FramePace.h"
#include "settings/QRTVisualizationSettings.h"
#include "threads/QRTClock.h"

#include <gmock/gmock.h>

#include <utility>

// How fine pictures are while something moves

namespace {

using QRTInternal::FramePace;
using testing::FloatEq;
using testing::Pair;

struct Pace : testing::Test
{
    Pace()
    {
        QRTSetMinimumFPSMode(1);
        QRTSetNumberOfMinimumFPS(10);
        pace.SetSag(1.5f);
        pace.SetCulling(3);
    }
    ~Pace() override
    {
        QRTSetMinimumFPSMode(mode);
        QRTSetNumberOfMinimumFPS(rate);
    }

    std::pair<float, int> GetPrecision() const
    {
        const auto [sag, culling] = pace.GetPrecision();
        return {sag, culling};
    }
    std::pair<float, int> DrawNext()
    {
        pace.FrameEnds();
        pace.FrameBegins();
        return GetPrecision();
    }

    const int mode = QRTGetMinimumFPSMode(), rate = QRTGetNumberOfMinimumFPS();
    FramePace pace;
};

} // namespace

TEST_F(Pace, FramesGetCoarserAtOnceAndFinerByAndBy)
{
    pace.SetFrameTime(0.2f); // twice as long as it may take
    pace.Begin();
    pace.SetInterrupted(1);
    EXPECT_THAT(DrawNext(), Pair(FloatEq(3.5f), 5));
    for (const auto& [sag, culling] : {std::pair(2.5f, 4), {1.5f, 3}, {1.f, 2}, {1.f, 2}})
        EXPECT_THAT(DrawNext(), Pair(FloatEq(sag), culling));
    pace.End();
    EXPECT_THAT(GetPrecision(), Pair(FloatEq(1.5f), 3)) << "the movement is over";
}

TEST_F(Pace, AFrameThatDoesNotEndIsLate)
{
    QRTSetNumberOfMinimumFPS(50);
    pace.Begin();
    for (int i = 0; i < 2000 && !pace.IsInterrupted(); ++i)
        QRTSleep(5);
    EXPECT_TRUE(pace.IsInterrupted());
    pace.End();
    EXPECT_FALSE(pace.IsInterrupted());
}
