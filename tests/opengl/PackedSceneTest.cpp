/*
 * Draws one rep into a small picture by calling the culling and drawing renders directly, and
 * compares the pixels of reps that should look alike. One test sets a packed box against a stored
 * one; the other adds vertices without normals to a buffer and expects a face that doesn't use
 * them to stay as it was. Draw destroys the rep it is given, so each picture needs a new one.
 */
#include "Boxes.h"

#include "card/QRTDriver.h"
#include "images/QRTPixelImage.h"
#include "renders/QRTCullingRender.h"
#include "renders/QRTDrawRender.h"
#include "support/QRTSupport.h"
#include "system/QRTRef.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gtest/gtest.h>

#include <memory>
#include <set>
#include <vector>

namespace {

constexpr int Size = 128;
using Pixels = std::vector<unsigned char>;

/// Draws a rep and ends it.
Pixels Draw(QRT3DRep* rep)
{
    QRT3DViewpoint view;
    view.SetMain3DViewpoint(1);
    // The sight is the eye's place negated, so it passes through the origin, about 39 away: the
    // root of 400 + 900 + 225.
    view.Set(QRTMathPointf(20, -30, 15), QRTMathDirectionf(-20, 30, -15), QRTMathDirectionf(0, 0, 1));
    view.SetFocus(39);
    view.SetAngle(12);
    list<QRTViewpoint> views;
    views.Append(&view);
    rep->SetGraphicAttributeSet(Boxes::faceLook);
    rep->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, 0), 7, 0));
    view.AddRep(rep);

    const auto image = QRTMake<QRTPixelImage>(Size, Size, QRTPixelsRGB);
    QRTSupport like(Size, Size, nullptr);
    const auto support = QRTRef<QRTSupport>::Take(createSupport(&like, image.Get()));
    // An empty picture means that there was no context. The tests count distinct values first, so
    // two empty pictures don't pass as equal.
    if (!support || !support->SetContext())
        return {};
    // Culling fills the display lists that the drawing reads, and ResetDL ends them after both.
    std::unique_ptr<QRTCullingRender>(support->CreateCullingRender())->Draw(views, 0, 0);
    support->Clear();
    std::unique_ptr<QRTDrawRender>(support->CreateDrawingRender())->Draw(views, 0, 0);
    support->ResetDL(views);
    // Has to come while the context is still bound.
    support->GrabPixelImage(0, 0, Size, Size, image.Get(), 0);
    support->UnsetContext();
    rep->Destroy();
    return {image->GetPixelsToRead(), image->GetPixelsToRead() + Size * Size * 3};
}

} // namespace

TEST(PackedScene, LooksLikeAStoredOne)
{
    const Pixels stored = Draw(Boxes::MakeStoredBox()), packed = Draw(Boxes::MakePackedBox());
    EXPECT_GT(std::set(stored.begin(), stored.end()).size(), 5u);
    EXPECT_EQ(stored, packed);
}

/// The vertices of flat faces come last in a buffer, and have no normals there.
TEST(PackedScene, RoundFacesStayRoundBesideFlatOnes)
{
    constexpr unsigned RoundCount = 4, FlatCount = 3;
    const auto draw = [](unsigned vertexCount) {
        // The square uses the first four points. The last three have no normals and count only
        // when vertexCount is 7.
        const float vertices[] = {-5, -3, 0, 5, -3, 0, -5, 3, 0, 5, 3, 0, 0, 0, 9, 1, 0, 9, 0, 1, 9};
        const float normals[] = {-1, -1, 1, 1, -1, 1, -1, 1, 1, 1, 1, 1};
        // In the zigzag order of a strip: 0 1 2 and 1 2 3 fill the square.
        const std::uint8_t corners[] = {0, 1, 2, 3};
        const unsigned length = 4;
        auto** const faces = new QRTVizPrimitive* [1] {
            new QRTViz3DFace(nullptr, 0, corners, 1, &length, nullptr, 0, nullptr, 0, nullptr, 1)
        };
        auto** const sets =
            new QRTVizPrimitiveSet* [1] { new QRTVizSimplePrimitiveSet(1, faces, &Boxes::faceLook, QRTVizFaces, 0) };
        auto* const buffer =
            new QRTVizOptimizedVertexBuffer(vertexCount, RoundCount, vertices, normals, nullptr, 0, nullptr, nullptr);
        auto* const rep = QRTVizVertexBufferRep::CreateRep(buffer, 1, sets);
        buffer->Release();
        return Draw(rep);
    };
    const Pixels alone = draw(RoundCount);
    // The normals lean four ways, so round shading gives many tones, where one normal for the
    // whole face would give few.
    EXPECT_GT(std::set(alone.begin(), alone.end()).size(), 20u);
    EXPECT_TRUE(draw(RoundCount + FlatCount) == alone);
}
