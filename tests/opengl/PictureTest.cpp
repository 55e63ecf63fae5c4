#include "Boxes.h"

#include "files/QRTReadVrx.h"
#include "files/QRTWriteVrx.h"
#include "images/QRTPixelImage.h"
#include "plugins/Scenes.h"
#include "reps3d/QRT3DBagRep.h"
#include "support/QRTGraphicWindow.h"
#include "support/QRTVisPrintSupport.h"
#include "viewers/QRTViz3DViewer.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gtest/gtest.h>

#include <vector>

// Pictures of what a viewer shows, larger than its window.

namespace {

constexpr int Width = 320, Height = 240;

struct PicturesOfAViewer : testing::Test
{
    PicturesOfAViewer()
    {
        for (const float x : {-8.f, 8.f}) {
            auto* const place = new QRT3DBagRep;
            QRT3DRep* const box = x < 0 ? Boxes::MakeStoredBox() : Boxes::MakePackedBox();
            box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
            place->SetMatrix(QRT4x4Matrix(QRTMathVectorf(x, 0, x)));
            place->AddChild(*box);
            scene->AddChild(*place);
        }
        viewer->SetReferenceAxis(0);
        viewer->AddRep(scene);
        viewer->Create(nullptr);
        viewer->Reframe();
    }
    ~PicturesOfAViewer() override
    {
        viewer = {};
        scene->Destroy();
    }

    QRTSupport& GetSupport() const { return *viewer->GetSupport(); }

    QRTRef<QRTViz3DViewer> viewer = QRTMake<QRTViz3DViewer>("Scene", Width, Height);
    QRT3DBagRep* const scene = new QRT3DBagRep;
};

/// How many pixels differ, by more than rounding does.
int CountDifferences(const QRTPixelImage& a, const QRTPixelImage& b)
{
    int width, height, otherWidth, otherHeight, different = 0;
    a.GetSize(width, height);
    b.GetSize(otherWidth, otherHeight);
    if (width != otherWidth || height != otherHeight || a.GetFormat() != b.GetFormat())
        return -1;
    const int depth = a.GetbytesPerPixel();
    const unsigned char *first = a.GetPixelsToRead(), *second = b.GetPixelsToRead();
    for (int i = 0; i < width * height; ++i, first += depth, second += depth)
        different +=
            std::abs(first[0] - second[0]) + std::abs(first[1] - second[1]) + std::abs(first[2] - second[2]) > 6;
    return different;
}

} // namespace

TEST_F(PicturesOfAViewer, HaveNoSeams)
{
    QRTVisPrintSupport printer;
    const auto atOnce = QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(GetSupport(), 900u, 700u));
    ASSERT_TRUE(atOnce);
    int white = 0;
    unsigned red, green, blue, alpha;
    for (const unsigned side : {256u, 300u, 512u}) {
        printer.SetTilingSize(side);
        const auto tiled = QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(GetSupport(), 900u, 700u));
        ASSERT_TRUE(tiled);
        EXPECT_EQ(CountDifferences(*tiled, *atOnce), 0) << side;
    }
    printer.SetWhiteBackgroundMode(1);
    const auto onPaper = QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(GetSupport(), 2.5f));
    int width, height;
    onPaper->GetSize(width, height);
    EXPECT_EQ(width, 800);
    EXPECT_EQ(height, 600);
    onPaper->GetColorAtPixel(1, 1, &red, &green, &blue, &alpha);
    EXPECT_EQ(red + green + blue, 765u);
    for (int x = 0; x < width; x += 10)
        white += onPaper->GetColorAtPixel(x, height / 2, &red, &green, &blue, &alpha) == QRTPixelsRGB && red == 255;
    EXPECT_LT(white, width / 10) << "the boxes";
}

TEST_F(PicturesOfAViewer, FillImagesOfTheCaller)
{
    QRTVisPrintSupport printer;
    const struct
    {
        QRTPixelImageFormat format;
        bool isFilled;
    } cases[] = {{QRTPixelsRGB, true}, {QRTPixelsRGBA, true}, {QRTPixelsBilevel, false}};
    for (const auto& c : cases) {
        const auto image = QRTMake<QRTPixelImage>(300, 200, c.format);
        const auto before = QRTRef<QRTPixelImage>::Take(image->Duplicate());
        EXPECT_EQ(printer.GeneratePicture(GetSupport(), image.Get()), c.isFilled) << c.format;
        if (c.isFilled) {
            EXPECT_GT(CountDifferences(*image, *before), 1000) << c.format;
        }
    }
    EXPECT_FALSE(printer.GeneratePicture(GetSupport(), nullptr));
    EXPECT_EQ(printer.GeneratePicture(GetSupport(), 0u, 100u), nullptr);
}

TEST_F(PicturesOfAViewer, LookAlikeOnceTheirSceneWasSaved)
{
    viewer->RemoveRep(scene);
    QRTVisPrintSupport printer;
    const auto takePicture = [&](QRTRep& rep) {
        viewer->AddRep(static_cast<QRT3DRep*>(&rep));
        viewer->Reframe();
        auto picture = QRTRef<QRTPixelImage>::Take(printer.GeneratePicture(GetSupport(), 900u, 700u));
        viewer->RemoveRep(static_cast<QRT3DRep*>(&rep));
        return picture;
    };
    const OwnRep everything(MakeEverything3D(1)), original(MakeBag({}));
    for (QRTRep* const child : *everything->GetChildren()) {
        auto* const place = MakeBag({child});
        const int i = original->GetChildren()->Size();
        place->SetMatrix(QRT4x4Matrix(QRTMathVectorf{30.f * (i % 4), 30.f * (i / 4), 0}));
        original->AddChild(*place);
    }
    void* bytes = nullptr;
    int size = 0;
    ASSERT_EQ(QRTWriteVrx(original.get(), bytes, size, QRTVrxUsual), 0u);
    const OwnRep read(QRTReadVrx(bytes, size));
    std::free(bytes);
    ASSERT_TRUE(read);
    const auto empty = takePicture(*OwnRep(MakeBag({}))), before = takePicture(*original), after = takePicture(*read);
    EXPECT_GT(CountDifferences(*before, *empty), 20'000);
    EXPECT_EQ(CountDifferences(*before, *after), 0);
}
