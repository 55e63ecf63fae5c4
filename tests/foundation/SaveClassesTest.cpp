/*
 * Checks how a streamer sorts reps into save classes by what they hold, and how class names are
 * written in two stream versions. Classify runs the first pass over a rep in a new streamer and
 * returns the answer, and MakeLeaf builds leaves from a list of letters.
 */
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DPlanarFaceGP.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRT3DLineRep.h"
#include "streams/QRTStreamer.h"

#include <gtest/gtest.h>

namespace {

constexpr int OnlyWires = 0, OtherContent = 1, Mixed = 2;

std::int64_t Classify(QRTRep& rep)
{
    QRTStreamer stream;
    EXPECT_EQ(stream.RepToSave(&rep), OtherContent) << "not looked at yet";
    stream.PreProcessVRX(&rep);
    return stream.RepToSave(&rep);
}

QRT3DCustomRep* MakeLeaf(std::initializer_list<char> primitives)
{
    // The caller owns the leaf. Each 'l' adds a line and any other letter a planar face, in the
    // order given, which matters to the result.
    auto* const leaf = new QRT3DCustomRep;
    for (const char kind : primitives)
        leaf->AddGP(kind == 'l' ? static_cast<QRTGraphicPrimitive*>(new QRT3DLineGP) : new QRT3DPlanarFaceGP, {});
    return leaf;
}

} // namespace

TEST(SaveClasses, FollowFromWhatALeafHolds)
{
    const struct Case
    {
        const char* what;
        std::initializer_list<char> primitives;
        int expected;
    } cases[] = {
        {"nothing", {}, OnlyWires},
        {"lines", {'l', 'l'}, OnlyWires},
        {"a line before a face", {'l', 'f'}, OtherContent},
        {"a line after a face", {'f', 'l'}, Mixed},
    };
    for (const Case& c : cases) {
        QRT3DCustomRep* const leaf = MakeLeaf(c.primitives);
        EXPECT_EQ(Classify(*leaf), c.expected) << c.what;
        leaf->Destroy();
    }
}

TEST(SaveClasses, OfABagAreThoseOfItsChildren)
{
    auto* const top = new QRT3DBagRep;
    auto* const lines = new QRT3DBagRep;
    lines->AddChild(*new QRT3DLineRep);
    lines->AddChild(*new QRT3DLineRep);
    top->AddChild(*lines);
    EXPECT_EQ(Classify(*top), OnlyWires);
    top->AddChild(*MakeLeaf({'f'}));
    // Among children a face after lines gives Mixed, unlike a line before a face within one leaf.
    EXPECT_EQ(Classify(*top), Mixed);
    top->Destroy();
}

TEST(SaveClasses, SharedPartsAreLookedAtOnce)
{
    QRT3DBagRep* top = new QRT3DBagRep;
    top->AddChild(*new QRT3DLineRep);
    for (int level = 0; level < 50; ++level) { // 2^50 ways lead down to the line
        // Each round reaches the old top twice, directly and through between, which doubles the
        // ways down. A pass that followed each of them would not end in any useful time.
        auto* const above = new QRT3DBagRep;
        auto* const between = new QRT3DBagRep;
        between->AddChild(*top);
        above->AddChild(*top);
        above->AddChild(*between);
        top = above;
    }
    EXPECT_EQ(Classify(*top), OnlyWires);
    top->Destroy();
}

TEST(ClassNames, AreOneByteInNewStreams)
{
    constexpr int Named = 1100500, Coded = 1100600;
    for (const int version : {Named, Coded}) {
        QRTStreamer stream;
        stream.SetCurrentVersion(version);
        EXPECT_EQ(stream.WriteClassName("QRT3DBagRep"), S_OK);
        EXPECT_EQ(stream.WriteClassName("MyOwnRep"), version == Coded ? E_FAIL : S_OK);
        // In the coded version MyOwnRep is refused, so this byte is what the second read takes for
        // a code.
        stream.WriteUChar(105);
        stream.Reset();

        int allocated = 0;
        char* name = stream.ReadClassName(allocated);
        EXPECT_STREQ(name, "QRT3DBagRep") << version;
        // The old form hands out a new array that the caller deletes; in the coded form the name
        // is not the caller's.
        EXPECT_EQ(allocated, version == Named);
        if (allocated)
            delete[] name;
        if (version == Named)
            continue;
        name = nullptr;
        stream.ReadClassName(name);
        EXPECT_EQ(name, nullptr) << "no class has this code";
    }
}
