// What is answered where an installation lacks its plug-ins.
#include "Sandbox.h"
#include "SecondProcess.h"
#include "plugins/Scenes.h"

#include "files/QRTReadVrx.h"
#include "files/QRTVizXMLStreamOptions.h"
#include "files/QRTWriteVrx.h"
#include "files/QRTXMLServices.h"
#include "images/QRTImageReaders.h"
#include "images/QRTTexturePixelImage.h"
#include "looks/QRTShaderManager.h"
#include "system/QRTLibraries.h"
#include "system/QRTRef.h"
#include "tessellation/QRTVisMeshServices.h"

#include <gtest/gtest.h>

namespace {

// A namespace-scope object, so it is constructed before the test below asks it to run.
const SecondProcess poorProgram("poorProgram", [] {
    // Both pointers are null for each library, and this comes before the first call that could
    // need one of them.
    for (const char* library : {"QRTVisTesselation", "QRTMMediaImageFormat", "QRTVisImageFormat", "QRTVisDmuStream",
                                "QRTVizLOD", "QRTVisShader", "QRTVisXMLStream", "QRTVisTextureObjects"})
        QRTSetEntryPoint(library, nullptr, nullptr);
    const Sandbox box;
    const auto image = QRTMake<QRTPixelImage>(4, 4, QRTPixelsRGB);
    image->GetPixelsToModify();
    EXPECT_EQ(image->WriteToFile("PNG", box.Path("picture.png").c_str()), -444);
    EXPECT_EQ(image->WriteToFile("RGB", box.Path("picture.rgb").c_str()), -444);
    // The file does begin with the first four bytes of the PNG signature, yet the type stays 0
    // without a reader to recognise it.
    EXPECT_EQ(GetBitmapFileType(box.Write("some.png", "\x89PNG").c_str()), 0);

    const OwnRep body(MakeBody(12));
    double shares[] = {0.5};
    EXPECT_EQ(QRTComputeLODs(body.get(), 1, shares), 0);
    constexpr std::uint32_t NoCodec = 10;
    EXPECT_EQ(QRTWriteVrx(body.get(), box.Path("scene.vrx").c_str(), QRTVrxUsual), NoCodec);
    // The write above was refused, so null is the right answer whether or not that left a file
    // behind.
    EXPECT_EQ(QRTReadVrx(box.Path("scene.vrx").c_str(), QRTVrxUsual), nullptr);
    // This write is told apart from the one above by its answer: a failed HRESULT instead of a
    // number.
    const QRTVizXMLStreamOptions options(_QRTVizXMLFormat{});
    EXPECT_EQ(QRTWriteXML(body.get(), box.Path("scene.xml").c_str(), options), E_FAIL);
    EXPECT_EQ(QRTShaderManager::CreateShader(), nullptr);
});

} // namespace

TEST(PlugIns, MayBeMissing)
{
    EXPECT_EQ(poorProgram.Run(), 0);
}
