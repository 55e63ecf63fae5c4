#include "clipping/QRTVisLayerFilter.h"
#include "foundation/QRTStreamer.h"

#include <gtest/gtest.h>

TEST(Filters, StayOutOfStreamsWhenTheyChange)
{
    const unsigned char shown[1024] = {1};
    QRTVisLayerFilter* const filter = QRTVisLayerFilter::Create(shown, QRTLayersMergeAndReplace);
    QRTStreamer stream;
    EXPECT_EQ(filter->Stream(stream, 0), S_OK);
    filter->DesactivateStreaming();
    filter->UpdateLayerFilter(shown);
    EXPECT_EQ(filter->Stream(stream, 0), E_FAIL);
    filter->Release();
}
