/*
 * Feeds records with impossible values to the UnStream methods and expects the streamer to be
 * marked as corrupted. IsRefused does the round trip for the tests of texts, sets and pipes. The
 * last test needs no stream and bounds the number of points worked out for an arc.
 */
#include "geometry/ArcPoints.h"
#include "primitives3d/QRT3DAnnotationTextGP.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTVizSimplePrimitiveSet.h"
#include "streams/QRTStreamer.h"
#include "system/QRTUnicodeString.h"

#include <gtest/gtest.h>

// Records that are sound to the last byte, and would lead astray whoever draws what was read

namespace {

// The caller passes the writing as a function, so a test can also put together a record by hand.
template <class Write, class Record>
bool IsRefused(Write write, Record& record)
{
    QRTStreamer streamer;
    write(streamer);
    record.UnStream(streamer);
    return streamer.IsCorrupted();
}

TEST(DamagedRecords, TextsHaveOneOfNineAnchors)
{
    // Only 0 to 8 are valid, so both edges are tried from either side.
    for (const int anchor : {-1, 0, 8, 9}) {
        QRT3DAnnotationTextGP text(QRTMathPointf(), "x", static_cast<QRTAnchorPoint>(anchor), 1, 0), read = text;
        EXPECT_EQ(IsRefused([&](QRTStreamer& streamer) { text.Stream(streamer, 0); }, read), anchor < 0 || anchor > 8)
            << anchor;
    }
}

TEST(DamagedRecords, SetsOfFacesHoldFaces)
{
    // The set claims to hold faces, but its one primitive is an edge.
    auto** const edges = new QRTVizPrimitive* [1] { new QRTViz3DEdge };
    QRTVizSimplePrimitiveSet set(1, edges, nullptr, QRTVizFaces, 0), read(0, nullptr, nullptr, QRTVizFaces, 0);
    EXPECT_TRUE(IsRefused([&](QRTStreamer& streamer) { set.Stream(streamer, 0); }, read));
}

TEST(DamagedRecords, PipesDontPromiseMoreThanCanBeCounted)
{
    QRT3DCurvedPipeGP pipe;
    const auto write = [&](QRTStreamer& streamer) {
        // The qualified call writes only the part of the base class. Two counts follow by hand,
        // each the largest int, so their sum would overflow.
        QRT3DCurvedPipeGP().QRT3DBoundingGP::Stream(streamer, 0);
        constexpr int Most = 0x7FFFFFFF;
        streamer.WriteInt(Most);
        streamer.WriteInt(Most);
    };
    EXPECT_TRUE(IsRefused(write, pipe));
}

TEST(DamagedRecords, ArcsHaveNoMorePointsThanCanBeSeen)
{
    EXPECT_LT(QRTInternal::CountArcPoints(1e13, 0.01, QRTInternal::FullTurn, false), 100000);
}

} // namespace
