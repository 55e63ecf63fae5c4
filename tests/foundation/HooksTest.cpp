/*
 * Checks what the library reports to objects that an application registers, and how primitives,
 * cached elements and old reps are written, read back or ended. The registered objects and the
 * destructor of Note write into the shared list heard, which the tests compare. Tests that read it
 * clear it first, because entries of earlier ones stay in it.
 */
#include "foundation/QRTDynamicGP.h"
#include "foundation/QRTOld3DRep.h"
#include "foundation/QRTVizBaseAbstractManager.h"
#include "foundation/QRTVizBaseManipulatorMediator.h"
#include "frames/QRTCacheOfDestroyedElements.h"
#include "looks/QRTGraphicMaterial.h"
#include "reps2d/QRT2DBagRep.h"
#include "reps3d/QRT3DRep.h"
#include "streams/QRTStreamer.h"
#include "viewers/QRTManipulator.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gmock/gmock.h>

#include <memory>

// What an application hangs on to the library, and what it attaches to primitives.

using testing::ElementsAre;

namespace {

std::vector<std::string> heard;

// Registered for as long as it lives; the destructor sets null so that the library does not call a
// dead object.
struct Listener : QRTVizBaseAbstractManager
{
    Listener() { sSetVizBaseManager(this); }
    ~Listener() { sSetVizBaseManager(nullptr); }

    void UnreferenceRep(QRTRep*, QRTModelIdentificator* id, int is2D) override
    {
        heard.push_back((is2D ? "2D rep " : "3D rep ") + std::to_string(id->GetIntId()));
    }
    void UnreferenceViewpoint(QRTViewpoint*) override { heard.emplace_back("viewpoint"); }
    void UnreferenceManipulator(QRTManipulator*) override { heard.emplace_back("manipulator"); }
};

struct Mediators : QRTVizManipulatorMediatorAbstractFactory
{
    Mediators() { fSetManipulatorMediatorFactory(this); }
    ~Mediators() { fSetManipulatorMediatorFactory(nullptr); }

    QRTVizBaseManipulatorMediator* CreateMediator(const char* name) const override
    {
        heard.emplace_back(name);
        return new QRTVizBaseManipulatorMediator;
    }
};

struct Note : QRTDynamicGP
{
    explicit Note(const char* name = "") : name(name) {}
    ~Note() override { heard.emplace_back(name); }
    void ImmediateDraw(QRTRender&, const QRTViewpoint*, const QRTViewport*) override {}

    // The caller owns the array that GetDecoration returns and frees it with delete[]. The size
    // bounds the text, so no closing zero is needed.
    std::string GetText() const
    {
        char* data = nullptr;
        int size = 0;
        if (FAILED(GetDecoration(data, size)))
            return "none";
        const std::unique_ptr<char[]> owner(data);
        return {data, data + size};
    }

    const char* const name;
};

struct OldRep : QRTOld3DRep
{
    ::list<QRTOldRep>* GetChildren() override { return &children; }
    ::list<QRTOldRep> children;
};

} // namespace

TEST(Hooks, TellTheApplicationWhatGoesAway)
{
    heard.clear();
    const Listener listener;
    QRTModelIdentificator id(std::int64_t{77});
    (new QRT3DRep(id))->Destroy();
    (new QRT2DBagRep)->Destroy();
    (new QRT3DViewpoint)->Release();
    // Other reports may come as well and in any order. A rep made without an identifier is
    // reported with 0.
    EXPECT_THAT(heard, testing::IsSupersetOf({"3D rep 77", "2D rep 0", "viewpoint"}));
}

TEST(Hooks, GiveManipulatorsTheirMediators)
{
    heard.clear();
    const Listener listener;
    const Mediators mediators;
    // Creation asks the factory for a mediator by name, and deletion tells the manager, hence the
    // fixed order of the two entries.
    delete new QRTManipulator(nullptr, "move", nullptr);
    EXPECT_THAT(heard, ElementsAre("QRTManipulatorMediator", "manipulator"));
}

TEST(Decorations, ComeBackFromFilesThatAreNewEnough)
{
    // The version decides what is written: nothing at 1100100, four bytes for the identifier at
    // 1100200, and five more with the decoration at 1100800 and 1101910. What was not written
    // comes back as 0 or as no text.
    const struct
    {
        int version;
        unsigned length, id;
        const char* text;
    } rows[] = {{1100100, 0, 0, "none"}, {1100200, 4, 300, "none"}, {1100800, 9, 300, "xyz"}, {1101910, 9, 300, "xyz"}};
    for (const auto& [version, length, id, text] : rows) {
        SCOPED_TRACE(version);
        Note written, read;
        written.SetGeometricModelId(300);
        written.SetDecoration("xyz", 3);
        QRTStreamer streamer;
        streamer.SetCurrentVersion(version);
        written.Stream(streamer, 0);
        EXPECT_EQ(streamer.GetLength(), length);
        read.UnStream(streamer);
        EXPECT_EQ(read.GetGeometricModelId(), id);
        EXPECT_EQ(read.GetText(), text);
        streamer.Reset();
        // Skip has to stop exactly where the written data ends, or whatever follows in a stream
        // would be read from the wrong place.
        QRTGraphicPrimitive::Skip(streamer);
        EXPECT_EQ(streamer.GetCurrentPosition(), length);
    }
}

TEST(DestroyedElements, EndWithTheLastFrameInTheirOrder)
{
    heard.clear();
    auto* const cache = new QRTCacheOfDestroyedElements;
    const auto material = QRTMake<QRTGraphicMaterial>();
    material->AddRef();
    cache->AddMaterial(material.Get());
    cache->AddGP(new Note("first"));
    cache->AddGP(new Note("second"));
    cache->AddNewedFloat(new float[2]);
    // A new cache has one reference, so with this one it takes two calls of Release to end it. The
    // first must leave the notes alive.
    cache->AddRef();
    cache->Release();
    EXPECT_THAT(heard, ElementsAre());
    cache->Release();
    EXPECT_THAT(heard, ElementsAre("first", "second"));
}

TEST(OldReps, LeaveTheChildrenOfTheirParents)
{
    OldRep parent;
    {
        OldRep child;
        child.AddParent(parent);
        // A parent counts once however often it is added, and a rep is not taken as its own
        // parent.
        child.AddParent(parent);
        child.AddParent(child);
        EXPECT_EQ(child.GetParents()->Size(), 1);
        // The end of the inner scope destroys the child, which has to take itself out of this
        // list, or the parent would keep a pointer to a dead object.
        parent.children.Append(&child);
    }
    EXPECT_EQ(parent.children.Size(), 0);
}
