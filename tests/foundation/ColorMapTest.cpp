// The table behind the colour indices, and the notification of contextual menus.
#include "looks/QRTColorMap.h"
#include "settings/QRTVisualizationSettings.h"
#include "viewers/QRTContext.h"

#include <gtest/gtest.h>

#include <array>

namespace {

using Color = std::array<float, 3>;

Color Get(const QRTColorMap& map, int index)
{
    Color color;
    map.GetColor(index, &color[0], &color[1], &color[2]);
    return color;
}

constexpr int White = 248, Black = 249, Foreground = 253, Background = 254;

} // namespace

TEST(ColorMap, HoldsRampsAndReservedColors)
{
    const QRTColorMap map;
    struct Case
    {
        int index;
        Color color;
    } cases[] = {
        {0, {0, 0, 0}},
        {12, {0.33f, 0.26f, 0.26f}},
        {22, {1, 1, 1}},
        {26, {0.26f, 0, 0}},
        {27, {0.26f, 0, 0}},
        {82, {1, 1, 0}},
        {102, {0, 0.26f, 0.26f}},
        {117, {0.33f, 0.5f, 0.5f}},
        {157, {0.5f, 0.5f, 1}},
        {238, {0.5f, 0.5f, 0.5f}},
        {244, {0.86f, 0.86f, 0}},
        {255, {0, 0, 0}},
        {239, {1, 0, 0}}, // from the settings
        {251, {1, 128 / 255.f, 0}},
        {Background, {0.2f, 0.2f, 0.4f}},
        {Foreground, {1, 1, 1}},
    };
    for (const Case& c : cases)
        EXPECT_EQ(Get(map, c.index), c.color) << c.index;
    int red, green, blue;
    // The int overload scales to 255: a component of 0.5 gives 127.5, which ends as 127.
    map.GetColor(158, &red, &green, &blue);
    EXPECT_EQ(red, 127) << "cut, not rounded";
}

TEST(ColorMap, TheForegroundStandsOut)
{
    QRTColorMap map;
    // Setting the background also chooses the foreground anew, black on a light one and white on a
    // dark one. Ints count up to 255 and floats up to 1, so the type of the arguments matters.
    map.SetColor(Background, 255, 255, 255);
    EXPECT_EQ(Get(map, Foreground), Get(map, Black));
    map.SetColor(Background, 0.f, 0.f, 0.f);
    EXPECT_EQ(Get(map, Foreground), Get(map, White));
    EXPECT_EQ(map.GetForegroundColor(0.5f, 0.5f, 0.5f), Black);
    EXPECT_EQ(map.GetForegroundColor(0.39f, 0.39f, 0.39f), White);

    // A foreground set by hand survives assignment, but the copy constructor derives it again from
    // the background, here black, and so gets white. The assignment needs a statement of its own,
    // as an initialisation would call the copy constructor.
    map.SetColor(Foreground, 1, 2, 3);
    QRTColorMap assigned;
    assigned = map;
    EXPECT_EQ(Get(assigned, Foreground), Get(map, Foreground));
    EXPECT_EQ(Get(QRTColorMap(map), Foreground), Get(map, White)) << "a copy works it out again";
}

TEST(Context, CarriesItsMenu)
{
    QRTNotification step;
    // The address of the notification passes for a menu: only the pointer is compared, and it must
    // not be followed.
    QRTDlgContextualMenu* const menu = reinterpret_cast<QRTDlgContextualMenu*>(&step);
    const QRTContext context(&step, menu), copy = context;
    EXPECT_EQ(copy.GetContextualMenu(), menu);
    EXPECT_EQ(copy.GetDataNotification(), &step);
    EXPECT_TRUE(copy.IsAKindOf("QRTManipulatorNotification"));
}
