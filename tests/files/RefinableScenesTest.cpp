// Files of bodies that can be refined.

#include "Sandbox.h"
#include "files/QRTSceneServices.h"
#include "files/QRTVizUVRStreamOptions.h"
#include "reps3d/QRT3DBagRep.h"
#include "system/QRTILockBytes2.h"
#include "system/QRTStorage.h"
#include "tessellation/Cylinder.h"
#include "tessellation/QRTMeshRefiner.h"
#include "tessellation/QRTSurfacicRep.h"
#include "tessellation/QRTVizUV3DRep.h"

#include <gmock/gmock.h>

#include <memory>

namespace {

// Reps are ended by Destroy, not by delete, so a plain unique_ptr wouldn't do.
struct Destroyed
{
    void operator()(QRTRep* rep) const { rep->Destroy(); }
};
using Own = std::unique_ptr<QRTRep, Destroyed>;

TEST(RefinableScenes, ComeBackInBothForms)
{
    const Sandbox sandbox;
    const Own body(MakeCylinder(8, true));
    const QRTUnicodeString path(sandbox.Path("body.uvr").c_str());
    QRTRep* missing = nullptr;
    // Asked before the first write, so that a missing file is told apart from one that can't be
    // read.
    EXPECT_EQ(QRTReadUVR(path, missing), QRTStgNotFound);
    for (const auto format : {QRTUVBodies, QRTDmuBodies}) {
        // The second round writes over a file that is already there, which must work as well as
        // making a new one.
        for (int i = 0; i < 2; ++i) {
            QRTVizUVRStreamOptions options(format);
            EXPECT_EQ(QRTWriteUVR(body.get(), path, options), S_OK);
            // Settings that the writer may need for itself must not stay behind in the caller's
            // options.
            EXPECT_EQ(options.GetVRXSettings(), nullptr);
        }
        QRTRep* read = nullptr;
        EXPECT_TRUE(SUCCEEDED(QRTReadUVR(path, read)));
        ASSERT_TRUE(read);
        // The format decides the class that comes back: a body that can be refined, or a plain one
        // with faces.
        EXPECT_STREQ(read->IsA(), format == QRTUVBodies ? "QRTVizUV3DRep" : "QRTSurfacicRep");
        EXPECT_NEAR(static_cast<QRT3DRep*>(read)->GetBoundingElement().GetRadius(),
                    static_cast<QRT3DRep*>(body.get())->GetBoundingElement().GetRadius(), 0.01);
        read->Destroy();
    }
}

/// Makes twice as many sides.
struct Fitter : QRTMeshFitter
{
    HRESULT CreateUVBaseMesh(const QRTRep*, float accuracy, int, QRTRep*& fitted) override
    {
        // This is the accuracy set in the options of the test below. It can be compared exactly
        // because 0.25 has no rounding in binary.
        EXPECT_EQ(accuracy, 0.25f);
        // The body given has 8 sides, so 16 in the file can only come from here.
        fitted = MakeCylinder(16, true);
        return S_OK;
    }
    void FreeApplicativeData(void*) override {}
};

TEST(RefinableScenes, HaveTheShapeThatAFitterMakes)
{
    const Own body(MakeCylinder(8, true));
    QRTGraphicAttributeSet look;
    look.SetColor(QRTGraphicAttributeSet::DirectColor);
    look.SetColorRGBA(200, 100, 50, 255);
    // The look is put on the body, not on the fitted shape, so it reaches the file only if the
    // writer carries it over face by face.
    static_cast<QRTSurfacicRep*>(body.get())->SetGeomFaceAttribut(1, look);
    const Sandbox sandbox;
    const QRTUnicodeString path(sandbox.Path("body.uvr").c_str());
    QRTVizUVRStreamOptions options(QRTUVBodies);
    options.SetUVAccuracy(0.25f);
    QRTMeshFitter::SetFitter(new Fitter);
    EXPECT_EQ(QRTWriteUVR(body.get(), path, options), S_OK);
    // The fitter is set for the whole process, so it has to be unset, or later tests would write
    // its shape too.
    QRTMeshFitter::SetFitter(nullptr);

    QRTRep* found = nullptr;
    EXPECT_TRUE(SUCCEEDED(QRTReadUVR(path, found)));
    const Own read(found);
    ASSERT_TRUE(read);
    const auto& smooth = static_cast<const QRTVizUV3DRep&>(*read);
    // One ring of 16 vertices at each end makes 32. Caps with vertices of their own would double
    // that.
    EXPECT_EQ(smooth.GetVertexBuffer()->GetNumberOfVertices(), 2 * 16u) << "the caps share them";
    const QRTVizPrimitiveSet& faces = *smooth.GetSet(QRTVizFaces);
    ASSERT_EQ(faces.GetNumberOfPrimitives(), 3u);
    EXPECT_EQ(*faces.GetGraphicAttributeSet(1), look);
}

TEST(RefinableScenes, MayHaveNoScene)
{
    QRTVizUVRStreamOptions options;
    void* bytes = nullptr;
    std::size_t size = 0;
    // Having no scene is valid here: the bytes are written, and reading them succeeds with a null
    // rep. Having no bytes at all, or bytes of another kind, is an error.
    EXPECT_EQ(QRTWriteUVRNoGeometry(nullptr, bytes, size, options), S_OK);
    // The block comes from malloc, so it has to go back through free.
    const std::unique_ptr<void, decltype(&std::free)> block(bytes, std::free);
    QRTRep* read = nullptr;
    EXPECT_TRUE(SUCCEEDED(QRTReadUVR(bytes, size, read)));
    EXPECT_EQ(read, nullptr);
    EXPECT_EQ(QRTReadUVR(nullptr, 0, read), E_INVALIDARG);
    EXPECT_TRUE(FAILED(QRTReadUVR("text", 4, read)));
}

TEST(RefinableScenes, StayWhereTheNextOneIsMissing)
{
    const Sandbox sandbox;
    const QRTUnicodeString path(sandbox.Path("scene.uvr").c_str());
    QRTVizUVRStreamOptions options;
    const Own scene(new QRT3DBagRep);
    EXPECT_EQ(QRTWriteUVR(scene.get(), path, options), S_OK);
    // A missing scene is refused before the file is touched, so the one written above can still be
    // read.
    EXPECT_EQ(QRTWriteUVR(nullptr, path, options), E_INVALIDARG);
    QRTRep* read = nullptr;
    EXPECT_TRUE(SUCCEEDED(QRTReadUVR(path, read)));
    // The temporary owner checks the pointer and destroys the rep in the same statement.
    EXPECT_TRUE(Own(read));
}

} // namespace
