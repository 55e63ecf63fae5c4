// View modes whose bits bring others along or exclude them

#include "looks/QRTVizGetValidViewerViewMode.h"

#include <gtest/gtest.h>

TEST(ViewModes, AreBroughtIntoOrder)
{
    struct Case
    {
        int mode, valid;
    } cases[] = {{0x3200, 0x2003}, {0x40, 0x43}, {0, 0}, {0x88, 0x81}};
    for (const Case& c : cases)
        EXPECT_EQ(QRTVizGetValidViewerViewMode(c.mode, 1, 0), c.valid) << std::hex << c.mode;
    EXPECT_EQ(QRTVizGetValidRepFilterViewMode(0x100, 1, 0), 0x100);
    EXPECT_EQ(QRTVizGetValidRepFilterViewMode(0, 1, 0), 0);
}

TEST(ViewModes, OfFiltersAndViewersAreCompared)
{
    using Feedback = QRTVizViewModesFeedback;
    struct Case
    {
        const char* what;
        int filter, viewer;
        Feedback::Answer status;
    } cases[] = {
        {"any with none", 0x3, 0, Feedback::Agree},
        {"a filter that can't be", 0x3200, 0x3, Feedback::FilterIsInvalid},
        {"a viewer that can't be", 0x3, 0x3200, Feedback::ViewerIsInvalid},
        {"reps may be left to decide", 0x3, 0x3, Feedback::MayBeAdded},
        {"they do", 0x803, 0x3, Feedback::Agree},
        {"they do, without outlines", 0x803, 0x7, Feedback::MayBeAdded},
        {"wires have no reps that decide", 0x83, 0x3, Feedback::Exclude},
    };
    for (const Case& c : cases)
        EXPECT_EQ(QRTVizValidateRepFilterViewerViewMode(c.filter, c.viewer).status, c.status) << c.what;

    int incompatible = 0, removed = 0;
    QRTVizGetIncompatibleAndRemovedViewModes(0x10, 0x83, incompatible, removed);
    EXPECT_EQ(incompatible, 0);
    EXPECT_EQ(removed, 0x83) << "lines alone leave no faces";
}
