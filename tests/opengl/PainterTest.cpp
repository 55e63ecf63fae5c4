/*
 * Draws simple shapes through Painter into a picture of 32 by 32 and checks single pixels or the
 * number of those lit. Start clears the picture and sets a view in which a unit is a pixel;
 * shapes, looks, leaves and frames go into the painter's stage, Draw refers to them by number, and
 * Read flushes before it fetches the colours. Other tests build shader programs in many
 * combinations, and check that memory taken for one large frame is given up in later ones.
 */
#include "opengl/batches/Painter.h"
#include "CommaLocale.h"
#include "opengl/gl/CardContext.h"
#include "opengl/gl/Program.h"
#include "opengl/shaders/ShaderTexts.h"
#include "opengl/shaders/Variant.h"
#include "opengl/targets/Picture.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <functional>
#include <iterator>
#include <numeric>
#include <ranges>
#include <utility>
#include <vector>

using namespace QRTInternal;

// Shapes in a small picture whose pixels are the units of the scene.

namespace {

using Pixel = std::array<std::uint8_t, 4>;
constexpr int Size = 32;

class PainterTest : public testing::Test
{
protected:
    void SetUp() override
    {
        context = CardContext::Create(nullptr);
        // The picture and the painter live on the card, so the context has to be current before
        // they are made.
        ASSERT_TRUE(context && context->MakeCurrent());
        picture = std::make_unique<Picture>();
        painter = std::make_unique<Painter>();
        Start(0);
    }
    void TearDown() override
    {
        // In this order, while there is still a context in which to free what they have on the
        // card.
        painter.reset();
        picture.reset();
        CardContext::Release();
    }

    void Start(int samples)
    {
        ASSERT_TRUE(picture->Resize(Size, Size, samples));
        DrawState state;
        state.view = {0, 0, Size, Size};
        state.WriteDepths(GL_LEQUAL);
        // Comes before the clearing, because glClear obeys the depth mask: without writing depths
        // the old ones would stay.
        CardState::Set(state);
        glClearColor(0, 0, 0, 0);
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        View view;
        view.size = {Size, Size};
        // Maps 0 to -1 and 32 to 1, so that a unit is a pixel and pixel centres lie at halves.
        view.projection[0] = view.projection[5] = 2.f / Size;
        view.projection[12] = view.projection[13] = -1;
        // A greater z is nearer: 5 becomes -0.05, in front of 0. Up to 100 either way is in range.
        view.projection[10] = -0.01f;
        painter->SetView(view);
    }

    std::uint32_t AddShape(GLenum mode, const std::vector<float>& places)
    {
        Shape shape;
        shape.mode = mode;
        shape.count = static_cast<std::uint32_t>(places.size() / 3);
        painter->GetStage().AddPoints(places.data(), shape.count, 3, shape);
        return painter->GetStage().AddShape(nullptr, shape);
    }
    std::uint32_t AddSquare(float x, float y, float size, float z)
    {
        // Two triangles that cover exactly size * size pixels where the corners are whole numbers.
        return AddShape(GL_TRIANGLES, {x, y, z, x + size, y, z, x, y + size, z, //
                                       x, y + size, z, x + size, y, z, x + size, y + size, z});
    }
    void Draw(std::uint32_t shape, std::uint32_t colour, const Look& look = {})
    {
        // An unmoved leaf and a plain frame. The lowest byte of the colour is red and the highest
        // is alpha.
        painter->Draw(shape, painter->GetStage().AddLook(look),
                      {painter->GetStage().AddLeaf({}), painter->GetStage().AddFrame({}), colour});
    }
    std::vector<Pixel> Read()
    {
        // Shapes may still be waiting in the painter, and would be missing without this. Rows come
        // from y = 0 up, so the pixel (x, y) is at y * Size + x.
        painter->Flush();
        std::vector<Pixel> pixels(Size * Size);
        picture->ReadColours(0, 0, Size, Size, pixels[0].data());
        return pixels;
    }

    std::unique_ptr<CardContext> context;
    std::unique_ptr<Picture> picture;
    std::unique_ptr<Painter> painter;
};

int CountLit(const std::vector<Pixel>& pixels)
{
    // Start clears alpha to 0, so any other alpha means that something was drawn there.
    return static_cast<int>(std::ranges::count_if(pixels, [](const Pixel& pixel) { return pixel[3] != 0; }));
}

} // namespace

/// Some ten thousand are valid. Those that are made have each two bits together that can be.
TEST_F(PainterTest, EachTwoThingsThatProgramsCanDoGoTogether)
{
    constexpr int MostBits = 6;
    constexpr LightKind Lights[] = {
        {}, {.isOne = true}, {.shadows = 2}, {.isOne = true, .shadows = 1, .passesRods = true}};
    std::array<std::uint32_t, ProgramKind::Count> met{}; // for each bit: those that came with it
    std::vector<Variant> chosen;
    // Goes through the choices of count bits, and takes a valid kind if it brings two bits
    // together for the first time. The lambda gets itself as an argument, as it can't name itself.
    const auto choose = [&](auto&& chooseMore, std::uint32_t kind, int first, int count) -> void {
        if (count > 0) {
            // Leaves room above for the bits still to come, and going upwards meets each set of
            // bits once.
            for (int bit = first; bit <= ProgramKind::Count - count; ++bit)
                chooseMore(chooseMore, kind | 1u << bit, bit + 1, count - 1);
            return;
        }
        // After kind 3, met[0] is 3; kind 5 is then new, because its bit 2 is missing there.
        const auto isNew = [&](int bit) { return kind >> bit & 1 && kind & ~met[bit]; };
        const auto bits = std::views::iota(0, ProgramKind::Count);
        if (!Variant{kind, {}}.IsValid() || std::ranges::none_of(bits, isNew))
            return;
        for (const int bit : bits)
            met[bit] |= kind >> bit & 1 ? kind : 0;
        // The kinds take the lights in turn, so programs for all four are built without building
        // each kind four times.
        chosen.push_back(Variant{kind, Lights[chosen.size() % std::size(Lights)]}.WithoutNeedless());
    };
    // Large kinds come first, as they bring many pairs at once, and few small ones are needed
    // after them.
    for (int count = MostBits; count >= 0; --count)
        choose(choose, 0, 0, count);
    // A bit that is in no valid kind would still have 0 here.
    EXPECT_TRUE(std::ranges::all_of(met, std::identity())) << "each bit is of use";
    for (const Variant& variant : chosen) {
        const auto& [kind, light] = variant;
        EXPECT_TRUE(
            Program(GetVertexShader(kind, light), GetGeometryShader(kind), GetFragmentShader(kind, light)).GetName())
            << std::hex << kind << ", shadows: " << light.shadows;
    }
    RecordProperty("programs", static_cast<int>(chosen.size()));
}

TEST_F(PainterTest, WhatNobodyMeansIsNoProgram)
{
    using enum ProgramKind::Bit;
    // The additional parentheses keep the macro from taking the comma within the braces as its
    // own.
    EXPECT_TRUE((Variant{Lit | Levels | Pieces, {}}.IsValid()));
    for (const std::uint32_t kind : {Symbols | Pen, Lit | Pieces | LeafColours, ProgramKind::Band | Lit | OneSide})
        EXPECT_FALSE((Variant{kind, {}}.IsValid())) << std::hex << kind;
}

TEST_F(PainterTest, PlainColoursArriveBitForBit)
{
    // Fills eight rows of 32, and each channel takes all 256 values. The value 33 lies at (1, 1)
    // with red 33, green 222 and blue 33 ^ 85 = 116.
    for (std::uint32_t value = 0; value < 256; value += 1)
        Draw(AddSquare(value % 32, value / 32, 1, 0), 0xff000000 | value | (255 - value) << 8 | (value ^ 85) << 16);
    const std::vector<Pixel> pixels = Read();
    for (int value = 0; value < 256; ++value) {
        const Pixel expected = {static_cast<std::uint8_t>(value), static_cast<std::uint8_t>(255 - value),
                                static_cast<std::uint8_t>(value ^ 85), 255};
        EXPECT_EQ(pixels[value], expected) << value;
    }
}

TEST_F(PainterTest, LinesKeepWidthAndPattern)
{
    struct Case
    {
        const char* what;
        float width;
        std::uint16_t pattern, ratio;
        // From 8 to 24 are 16 pixels. A wide solid line has one more at both ends, hence 18.
        // 0x00ff lights 8 of 16; with a ratio of 2 a bit lasts two pixels, so 8 bits of 0x0f0f are
        // used, and 4 * 2 are lit.
        int pixels;
    } cases[] = {
        {"thin", 1, Look::Solid, 1, 16},
        {"wide", 2, Look::Solid, 1, 2 * 18},
        {"dashed", 1, 0x00ff, 1, 8},
        {"dashes twice as long", 1, 0x0f0f, 2, 8},
        {"wide and dashed", 4, 0x3333, 1, 4 * 8},
    };
    for (const Case& c : cases) {
        Start(0);
        Look look;
        look.width = c.width;
        look.pattern = c.pattern;
        look.patternRatio = c.ratio;
        // A thin line runs through pixel centres, and one of even width along the border between
        // two rows, so that rounding can't add or drop a row.
        const float y = c.width == 1 ? 10.5f : 10;
        Draw(AddShape(GL_LINES, {8, y, 0, 24, y, 0}), 0xffffffff, look);
        EXPECT_EQ(CountLit(Read()), c.pixels) << c.what;
    }
}

TEST_F(PainterTest, DiagonalsKeepTheirDashesWhereverTheyAreRounded)
{
    Look dashed;
    dashed.pattern = 0x0f0f;
    std::vector<Pixel> pictures[2];
    // The line is 20 wide and 20 high but for this error, which makes now the one, now the other
    // the longer side. The dashes mustn't depend on which it is.
    for (const float error : {-1e-5f, 1e-5f}) {
        Start(0);
        Draw(AddShape(GL_LINES, {2, 5, 0, 22, 25 + error, 0}), 0xffffffff, dashed);
        pictures[error > 0] = Read();
    }
    EXPECT_TRUE(pictures[0] == pictures[1]);
}

TEST_F(PainterTest, WideLinesThatComeFromBehindTheEyeAreCutInTheirPlace)
{
    const auto countCut = [&](float width) {
        Start(0);
        View view = painter->GetView();
        constexpr float Near = 1, Far = 100;
        const float perspective[] = {
            1, 0, 0, 0, 0, 1, 0, 0, 0, 0, (Far + Near) / (Near - Far), -1, 0, 0, 2 * Far * Near / (Near - Far), 0};
        std::ranges::copy(perspective, view.projection);
        // The plane keeps z up to -6. The line gets there at 0.6 of its way, with y = 4, so it is
        // seen from 4 / 6 to 8 / 30 of the half height: about 6 pixels.
        view.clipPlanes[0] = {0, 0, -1, -6}; // what is nearer than 6 goes
        view.clipPlaneCount = 1;
        painter->SetView(view);
        Look look;
        look.width = width;
        Draw(AddShape(GL_LINES, {0, -2, 30, 0, 8, -30}), 0xffffffff, look);
        return CountLit(Read());
    };
    // Twice as wide is twice as many pixels, give or take a few at the ends; a line cut in the
    // wrong place would be longer or shorter by more.
    const int length = countCut(1);
    EXPECT_GT(length, 2);
    EXPECT_NEAR(countCut(2), 2 * length, 3);
}

TEST_F(PainterTest, EdgesLieOnTheirFacesAndBehindOthers)
{
    // Moves faces back a little, so that a line in the plane of the first square wins over it.
    painter->SetPolygonOffset(1, 1);
    Draw(AddSquare(4, 4, 20, 0), 0xff0000ff);
    Draw(AddShape(GL_LINES, {4, 10.5f, 0, 24, 10.5f, 0}), 0xffffffff);
    Draw(AddSquare(10, 4, 8, 5), 0xff00ff00);
    const std::vector<Pixel> pixels = Read();
    const Pixel white = {255, 255, 255, 255}, green = {0, 255, 0, 255};
    // At x = 6 the line lies on the red square; at x = 12 the green one, which is nearer, has to
    // cover it.
    EXPECT_EQ(pixels[10 * Size + 6], white);
    EXPECT_EQ(pixels[10 * Size + 12], green);
}

/// Squares of two shapes in turn, no two in one place.
TEST_F(PainterTest, GatheredShapesLookAsThoseInTheirOrder)
{
    const auto draw = [&](bool keepOrder, int samples) {
        Start(samples);
        painter->KeepOrder(keepOrder);
        // Used in turn below, so gathering by shape changes the order. Sizes of 2 and 3 on a grid
        // of 4 never touch, which makes the order irrelevant to the picture.
        const std::uint32_t shapes[] = {AddSquare(0, 0, 2, 0), AddSquare(0, 0, 3, 1)};
        const std::uint32_t look = painter->GetStage().AddLook({}), frame = painter->GetStage().AddFrame({});
        for (int i = 0; i < 50; ++i) {
            Affine place;
            // The shift by 0.3 puts edges inside pixels, where four samples can be covered in
            // part.
            place.columns[0][3] = static_cast<float>(i % 7 * 4) + 0.3f;
            place.columns[1][3] = static_cast<float>(i / 7 * 4);
            const std::uint32_t colour = 0xff000000 | static_cast<std::uint32_t>(i) * 1001;
            painter->Draw(shapes[i % 2], look, {painter->GetStage().AddLeaf(place), frame, colour});
        }
        return Read();
    };
    EXPECT_EQ(draw(true, 0), draw(false, 0));
    EXPECT_EQ(draw(true, 4), draw(false, 4));
}

/// Half transparent fans of some sizes, each in front of a part of the others.
TEST_F(PainterTest, SmallShapesBlendInTheirOrderInOneCall)
{
    const auto draw = [&](bool together) {
        Start(0);
        painter->KeepOrder(true);
        painter->SetPasses({});
        CardState::Modify([](DrawState& state) { state.BlendOver(); });
        std::uint32_t shapes[3];
        for (int fan = 0; fan < 3; ++fan) {
            constexpr int Triangles[] = {1, 12, 40};
            Shape shape;
            shape.count = static_cast<std::uint32_t>(3 * Triangles[fan]);
            int i = 0;
            for (ShapePoint& point : painter->GetStage().AddPoints(shape.count, shape)) {
                // The first point of three is the centre, the others are on the rim: angles 0.15
                // and 0.3, then 0.3 and 0.45, so neighbours share an edge. Forty triangles make 6
                // radians, nearly a circle.
                const float angle = static_cast<float>(i / 3 + i % 3) * 0.15f, radius = i % 3 ? 9 : 0;
                point = {{radius * std::cos(angle), radius * std::sin(angle), 0.1f * radius},
                         {std::sin(angle), 0.3f, 1},
                         {}};
                ++i;
            }
            if (together) { // what has corners can be cut
                const std::span<std::uint32_t> corners = painter->GetStage().AddCorners(shape.count, shape);
                // Corners in plain order give the same triangles as no corners, so both pictures
                // must agree.
                std::iota(corners.begin(), corners.end(), 0u);
            }
            shapes[fan] = painter->GetStage().AddShape(nullptr, shape);
        }
        Look lit;
        lit.kind = ProgramKind::Lit;
        const std::uint32_t look = painter->GetStage().AddLook(lit), frame = painter->GetStage().AddFrame({});
        for (std::uint32_t i = 0; i < 60; ++i) {
            Affine place;
            // 7 and 11 share no factor with 30, so thirty places come without a repeat; then fan i
            // + 30 lies right on fan i. Blended in another order, the overlaps get other colours.
            place.columns[0][3] = static_cast<float>(i * 7 % 30);
            place.columns[1][3] = static_cast<float>(i * 11 % 30);
            painter->Draw(shapes[i % 3], look, {painter->GetStage().AddLeaf(place), frame, 0x70000000 | i * 99991});
        }
        return Read();
    };
    const std::vector<Pixel> oneByOne = draw(false);
    // With so much covered, the fans do overlap and the order matters.
    EXPECT_GT(CountLit(oneByOne), Size * Size / 2);
    EXPECT_TRUE(draw(true) == oneByOne);
}

/// Squares that stay on the card while others come and go there, and pages with them.
TEST_F(PainterTest, KeptShapesStayAsTheyAre)
{
    ShapeStore& store = painter->GetStore();
    const auto keep = [&](float size, std::size_t count) { // the last three points are a triangle
        const ShapeStore::Place place = store.Add(count * sizeof(ShapePoint));
        auto* const points = reinterpret_cast<ShapePoint*>(store.Write(place, count * sizeof(ShapePoint)));
        // Any three points in a row are the corners of the same triangle, so a count needn't be a
        // multiple of 3: for 31 the last three have remainders 1, 2 and 0.
        for (std::size_t i = 0; i < count; ++i)
            points[i] = {{i % 3 == 1 ? size : 0, i % 3 == 2 ? size : 0, 0}, {}, {}};
        return place;
    };
    const auto draw = [&](const ShapeStore::Place& place, std::size_t count) {
        Start(0);
        Shape shape;
        shape.pointPage = &store.GetPage(place.page);
        // Draws from the end of the place, where points would be damaged first if a neighbour took
        // too much room or the place were too short.
        shape.firstPoint = place.first + static_cast<std::uint32_t>(count) - 3;
        shape.count = 3;
        Draw(painter->GetStage().AddShape(nullptr, shape), 0xffffffff);
        return CountLit(Read());
    };
    constexpr std::size_t Small = 30, Large = 50000; // more than a page
    const ShapeStore::Place first = keep(8, Small);
    // Half of 8 * 8 is about 32. The others, of about 200 and 128, are well over twice that, so a
    // mix-up of places shows.
    const int lit = draw(first, Small);
    EXPECT_GT(lit, 20);
    for (int round = 0; round < 5; ++round) {
        const ShapeStore::Place other = keep(20, Small + round), large = keep(16, Large);
        EXPECT_GT(draw(other, Small + round), 2 * lit) << round;
        EXPECT_GT(draw(large, Large), 2 * lit) << round;
        EXPECT_EQ(draw(first, Small), lit) << round;
        const std::uint64_t names[] = {other.name, large.name, 0};
        ShapeStore::GiveBack(names);
        // Room that was given back by name is free only after this. The 0 among the names stands
        // for no place and must be harmless.
        store.TakeBack();
        // The freed room is taken again rather than a new page, or the store would grow with each
        // round.
        EXPECT_EQ(keep(20, Small + round).page, other.page) << round;
    }
}

TEST_F(PainterTest, BuffersOfOneLargeFrameGoSoon)
{
    constexpr std::size_t Large = 8 << 20, Small = 1 << 12;
    const std::vector<std::byte> data(Large);
    StreamBuffers buffers;
    for (int i = 0; i < 4; ++i)
        buffers.Fill(data.data(), Large);
    buffers.Done();
    // Waits for the card, so that the buffers are no longer in use and the next pass can have
    // them.
    glFinish();
    GLuint name = 0;
    for (int pass = 0; pass < 60; ++pass) {
        const GLuint former = std::exchange(name, buffers.Fill(data.data(), Small));
        // The first two passes may still change buffers; from then on one buffer has to serve.
        EXPECT_TRUE(pass < 2 || name == former) << "the one in use stays";
        buffers.Done();
        glFinish();
    }
    // Less than a single large buffer is left, so all four have gone.
    EXPECT_LT(buffers.GetFreeBytes(), Large);
}

/// Texts come by the hundred thousand, and may never come again.
TEST_F(PainterTest, RoomOfOneLargeFrameGoesSoon)
{
    constexpr std::size_t Many = 1 << 20;
    Stage& stage = painter->GetStage();
    Shape shape;
    stage.AddPoints(Many, shape);
    stage.AddTints(Many, shape);
    // Ends the frame's contents but keeps the memory; Rest gives it up after enough passes without
    // need.
    painter->Forget();
    EXPECT_GE(stage.GetPoints().capacity(), Many) << "the next frame may be as large";
    for (int pass = 0; pass < 80; ++pass)
        painter->Rest();
    EXPECT_LT(stage.GetPoints().capacity(), Many);
    EXPECT_LT(stage.GetTints().capacity(), Many);
}

TEST_F(PainterTest, SavedPicturesComeBack)
{
    for (const int samples : {0, 4}) {
        Start(samples);
        Draw(AddSquare(4, 4, 8, 0), 0xff0000ff);
        const std::vector<Pixel> before = Read();
        picture->Save();
        // Nearer and larger than the red square, so it changes both colours and depths.
        Draw(AddSquare(0, 0, 30, 5), 0xff00ff00);
        EXPECT_NE(Read(), before) << samples;
        picture->Restore();
        EXPECT_EQ(Read(), before) << samples;
        // Lies behind the red square, so the pixel (5, 5) stays red only where a nearer depth
        // stands.
        Draw(AddSquare(0, 0, 30, -5), 0xff00ff00); // the old depths are back as well
        EXPECT_EQ(Read()[5 * Size + 5], before[5 * Size + 5]) << samples;
    }
}

TEST_F(CommaLocale, ShadersReadTheSameNumbers)
{
    // Made in the fixture's locale, then again in the plain one. Numbers in a shader need a point:
    // 0,5 would be two of them.
    const std::string there = GetShaderStart(0);
    std::setlocale(LC_ALL, "C");
    EXPECT_EQ(there, GetShaderStart(0));
}
