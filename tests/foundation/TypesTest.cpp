/*
 * Checks two lookups by class: code extensions, found by the name of an object's class and a
 * protocol name, and meta classes, which answer whether one kind is another. An extension test
 * makes its registrations as locals, so that they end with the test, then asks FindWriter for the
 * Writer and looks at which maker or instance supplied it and which object it now serves. Lookups
 * share one living Writer per registration, and the counter in Writer shows when it is made and
 * when it ends.
 */
#include "basics/QRTVizBaseCodeExtension.h"
#include "basics/QRTVizBaseCodeExtensionID.h"
#include "basics/QRTVizMetaClass.h"
#include "geometry/QRT3DBoundingSphere.h"
#include "system/QRTBaseUnknown.h"
#include "system/QRTLibraries.h"
#include "system/QRTRef.h"

#include <gmock/gmock.h>

#include <atomic>
#include <memory>
#include <thread>
#include <vector>

namespace {

class Shape : public QRTBaseUnknown
{
    QRTDeclareClass(Shape, QRTBaseUnknown)
};

class Circle : public Shape
{
    QRTDeclareClass(Circle, Shape)
};

class Writer : public QRTVizBaseCodeExtension
{
public:
    // This id carries the protocol's name alone. The lookup tests below also check that it is not
    // itself found as a registration.
    static const QRTVizBaseCodeExtensionID* ClassID()
    {
        static const QRTVizBaseCodeExtensionID id(nullptr, nullptr, "Writer", nullptr);
        return &id;
    }

    explicit Writer(const char* name) : name(name) { ++living; }
    ~Writer() override { --living; }

    const char* const name;
    // Atomic because ServeManyThreads makes and ends Writers from four threads at once.
    static inline std::atomic<int> living = 0;
};

using Registration = QRTVizBaseCodeExtensionID;

// A template so that the same helper takes an object or a class name, whichever overload of GetExt
// fits. Take adopts the reference that GetExt hands out; adding another would keep `living` above
// 0 after the last QRTRef is gone.
template <class Object>
QRTRef<Writer> FindWriter(Object* object)
{
    return QRTRef<Writer>::Take(static_cast<Writer*>(Writer::GetExt(Writer::ClassID(), object)));
}

QRTVizBaseCodeExtension* MakeShapeWriter()
{
    return new Writer("shape");
}

} // namespace

TEST(CodeExtensions, AreFoundThroughTheBaseClassOfAnObject)
{
    // The order is registration name, class, protocol, maker. Only Shape is registered, so a
    // Circle finds its Writer through its base.
    const Registration shapes("ShapeWriter", "Shape", "Writer", MakeShapeWriter);
    Circle circle;
    const QRTRef<Writer> writer = FindWriter(&circle);
    ASSERT_TRUE(writer);
    EXPECT_EQ(static_cast<QRTBaseUnknown*>(writer->GetImpl()), &circle);
    EXPECT_EQ(writer->GetID(), &shapes);

    QRTBaseUnknown other;
    QRT3DBoundingSphere volume;
    EXPECT_FALSE(FindWriter(&other));
    EXPECT_FALSE(FindWriter(&volume));
    EXPECT_FALSE(FindWriter("Circle")) << "names are taken as they are";
    // Asking by class name gives the Writer that is still held, but with no object behind it, so
    // GetImpl falls back to null.
    EXPECT_EQ(FindWriter("Shape"), writer);
    EXPECT_EQ(writer->GetImpl(), nullptr);
    EXPECT_EQ(Registration::RetrieveID("Writer", "Writer"), nullptr) << "a protocol is no registration";

    EXPECT_EQ(FindWriter(&circle), writer);
    // Both threads hold the same Writer, yet what GetImpl answers belongs to the thread that asked
    // last for itself: &another in here, still &circle outside after the join.
    std::thread([&] {
        Circle another;
        EXPECT_EQ(FindWriter(&another), writer);
        EXPECT_EQ(static_cast<QRTBaseUnknown*>(writer->GetImpl()), &another);
    }).join();
    EXPECT_EQ(static_cast<QRTBaseUnknown*>(writer->GetImpl()), &circle) << "each thread has an object of its own";

    const Registration elements("VolumeWriter", "QRTBoundingElement", "Writer", MakeShapeWriter);
    EXPECT_TRUE(FindWriter(&volume)) << "on the light base too";
}

TEST(CodeExtensions, LiveAsLongAsSomebodyHoldsThem)
{
    const Registration shapes("ShapeWriter", "Shape", "Writer", MakeShapeWriter);
    QRTRef<Writer> first = FindWriter("Shape"), second = FindWriter("Shape");
    EXPECT_EQ(first, second);
    EXPECT_EQ(Writer::living, 1);
    // The registration does not keep its extension alive. Once both references are dropped the
    // Writer ends, and the next lookup calls the maker again.
    first = second = nullptr;
    EXPECT_EQ(Writer::living, 0);
    EXPECT_TRUE(FindWriter("Shape")) << "a new one";
}

TEST(CodeExtensions, TheLatestRegistrationCounts)
{
    const Registration shapes("ShapeWriter", "Shape", "Writer", MakeShapeWriter);
    // The later registration hides the earlier one for the same class and protocol even though it
    // has no maker: lookups answer null and do not turn to `shapes`.
    auto later = std::make_unique<Registration>("OtherWriter", "Shape", "Writer", nullptr);
    EXPECT_EQ(Registration::RetrieveID("Shape", "Writer"), later.get());
    Circle circle;
    EXPECT_FALSE(FindWriter("Shape")) << "nothing makes one";
    EXPECT_FALSE(FindWriter(&circle));

    const QRTRef<Writer> writer = QRTMake<Writer>("given");
    // An instance set by hand is served as it is, without any maker.
    later->SetInstance(writer.Get());
    EXPECT_EQ(FindWriter("Shape"), writer);
    EXPECT_EQ(FindWriter(&circle), writer);
    later.reset(); // the extension outlives its registration
    EXPECT_EQ(writer->GetID(), nullptr);
    EXPECT_EQ(Registration::RetrieveID("Shape", "Writer"), &shapes);
}

TEST(CodeExtensions, AreMadeOnceTheirMakerCan)
{
    // Static so that the lambda below needs no capture and still converts to a plain function
    // pointer. It is set again in the next line because a static keeps its value when the test is
    // repeated in one process.
    static bool isReady;
    isReady = false;
    const Registration shapes("ShapeWriter", "Shape", "Writer", MakeShapeWriter);
    // While this maker returns null, the lookup goes on to the base class and yields "shape". The
    // refusal is not remembered: as soon as isReady is true, the same call yields "circle".
    const Registration circles("CircleWriter", "Circle", "Writer",
                               []() -> QRTVizBaseCodeExtension* { return isReady ? new Writer("circle") : nullptr; });
    Circle circle;
    EXPECT_STREQ(FindWriter(&circle)->name, "shape");
    isReady = true;
    EXPECT_STREQ(FindWriter(&circle)->name, "circle");
}

TEST(CodeExtensions, AreMadeWhileOthersRegister) // a maker may load a library, whose thread registers
{
    const Registration shapes("ShapeWriter", "Shape", "Writer", []() -> QRTVizBaseCodeExtension* {
        // The join makes the maker wait for a registration on another thread. If the lookup held a
        // lock that registering needs while it calls the maker, this test would hang.
        std::thread([] { const Registration others("OtherWriter", "Other", "Writer", nullptr); }).join();
        return MakeShapeWriter();
    });
    EXPECT_TRUE(FindWriter("Shape"));
}

TEST(CodeExtensions, ServeManyThreads)
{
    const Registration shapes("ShapeWriter", "Shape", "Writer", MakeShapeWriter);
    std::atomic<int> missing = 0;
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&] {
            for (int round = 0; round < 1000; ++round)
                missing += !FindWriter("Shape");
        });
    for (std::thread& thread : threads)
        thread.join();
    EXPECT_EQ(missing, 0);
    EXPECT_EQ(Writer::living, 0);
}

TEST(CodeExtensions, TheCataloguesLibraryRegistersOnDemand)
{
    struct Square : Shape
    {
        QRTDeclareClass(Square, Shape)
    } square;
    EXPECT_EQ(Writer::GetExt(Writer::ClassID(), &square), nullptr);
    // A catalogue entry whose library cannot be loaded leaves the lookup at null, as if there were
    // no entry.
    QRTSysAddToCtlg("Shape", "Writer", "NoSuchLibrary");
    EXPECT_EQ(Writer::GetExt(Writer::ClassID(), &square), nullptr);
    QRTSysAddToCtlg("Square", "Writer", "SquareWriter");
    // Held as the base type, since this extension does not come from MakeShapeWriter and need not
    // be the Writer above.
    const auto writer = QRTRef<QRTVizBaseCodeExtension>::Take(Writer::GetExt(Writer::ClassID(), &square));
    ASSERT_TRUE(writer);
    EXPECT_EQ(static_cast<QRTBaseUnknown*>(writer->GetImpl()), &square);
}

TEST(MetaClasses, KindsAreTestedAlongTheirBases)
{
    // The question has a direction: a face is a bounding kind (1), but a bounding kind is no face
    // (0).
    const struct Case
    {
        const QRTVizMetaClass &tag, &kind;
        int answer;
    } cases[] = {
        {QRTVizMetaFace, QRTVizMetaFace, 1},        {QRTVizMetaFace, QRTVizMetaBounding, 1},
        {QRTVizMetaFace, QRTVizMeta3DPrimitive, 1}, {QRTVizMetaFace, QRTVizMetaUnknown, 1},
        {QRTVizMetaFace, QRTVizMetaEdge, 0},        {QRTVizMetaFace, QRTVizMeta2DPrimitive, 0},
        {QRTVizMetaBounding, QRTVizMetaFace, 0},    {QRTVizMeta2DCurve, QRTVizMetaPrimitive, 1},
    };
    for (const Case& c : cases)
        EXPECT_EQ(c.tag.IsAKindOf(c.kind), c.answer) << c.tag.GetMetaName() << " as " << c.kind.GetMetaName();
}

TEST(MetaClasses, ListsSelectSeveralKinds)
{
    const QRTVizMetaClassList lines = QRTVizMetaEdge | QRTVizMetaCurve;
    EXPECT_TRUE(QRTVizMetaEdge.IsAKindOf(lines));
    EXPECT_TRUE(QRTVizMetaCurve.IsAKindOf(lines));
    EXPECT_FALSE(QRTVizMetaFace.IsAKindOf(lines));
    EXPECT_TRUE(QRTVizMetaPoint.IsAKindOf(lines | QRTVizMetaPoint));
    EXPECT_TRUE(lines.ContainsMetaClass(QRTVizMetaEdge));
    EXPECT_FALSE(lines.ContainsMetaClass(QRTVizMeta3DPrimitive));
    // The operator keeps the order of its operands, so index 1 is the curve; an index behind the
    // last entry gives null.
    EXPECT_EQ(lines[1], &QRTVizMetaCurve);
    EXPECT_EQ(lines[2], nullptr);
    EXPECT_FALSE(QRTVizMetaEdge.IsAKindOf(QRTVizMetaClassList()));

    QRTVizMetaClassList broken;
    broken.Append(nullptr);
    broken.AddMetaClass(QRTVizMetaEdge);
    EXPECT_FALSE(QRTVizMetaEdge.IsAKindOf(broken)) << "a list ends at its first null entry";
}

TEST(MetaClasses, ApplicationsAddTheirOwn)
{
    std::string name = "QRTVizMetaFace";
    const QRTVizMetaClass twin(name.c_str(), &QRTVizMetaFace);
    // The meta class has to keep a copy of its name, because the caller's string changes here.
    name = "changed";
    EXPECT_STREQ(twin.GetMetaName(), "QRTVizMetaFace");
    // Equality goes by object and not by name: both are called QRTVizMetaFace, yet they differ.
    // The base given to the twin still makes it a bounding kind.
    EXPECT_TRUE(twin != QRTVizMetaFace);
    EXPECT_TRUE(twin.IsAKindOf(QRTVizMetaBounding));
}
