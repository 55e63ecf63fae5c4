/*
 * Builds paths of plain test objects and checks how levels and brothers are added, stepped
 * through, hidden, removed, searched and compared. The fixture keeps the objects as members, so
 * they outlive the paths local to a test body, and its helpers turn levels and brothers into lists
 * of names. Wheel answers to its own class id, which gives searches something to find. The last
 * test runs a second process that leaves one path undeleted and looks at its exit status.
 */
#include "SecondProcess.h"
#include "foundation/QRTPathElement.h"
#include "foundation/QRTPathElementGC.h"
#include "system/QRTComponents.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

/// An object of the application; some have an interface, under their own name.
class Part : public QRTBaseUnknown
{
public:
    explicit Part(const char* name) : name(name) {}

    const std::string name;
};

class Wheel : public Part
{
    QRTDeclareClass(Wheel, QRTBaseUnknown)
public:
    using Part::Part;
    HRESULT QueryInterface(const IID& id, void** out) override
    {
        if (id != ClassId())
            return Part::QueryInterface(id, out);
        // The caller gets a reference of its own, so tests that search for a Wheel call Release on
        // it afterwards.
        AddRef();
        *out = static_cast<QRTBaseUnknown*>(this);
        return S_OK;
    }
    // Wheels are equal by kind, whatever their names: w1 takes w2 as its equal.
    int IsEqual(const QRTBaseUnknown* other) const override { return other->IsAKindOf("Wheel"); }
};

std::string GetName(const QRTBaseUnknown* object)
{
    return object ? static_cast<const Part*>(object)->name : "-";
}

struct PathElements : testing::Test
{
    using Names = std::vector<std::string>;

    PathElements() { Wheel::MetaObject(); } // known by its name from now on

    static Names GetLevels(const QRTPathElement& path)
    {
        Names names;
        for (int level = 0; level < path.GetSize(); ++level)
            names.push_back(GetName(path[level]));
        return names;
    }
    static Names GetBrothers(const QRTPathElement& path, const Part& part)
    {
        Names names;
        // The list is dereferenced at once, so part must be an object for which the path has one;
        // without brothers it is empty, not null.
        for (const QRTBaseUnknown* brother : *path.BrotherList(&part))
            names.push_back(GetName(brother));
        return names;
    }
    // Calls the given member function until it returns null. The path keeps the position, so the
    // caller must set the starting point first.
    static Names Step(QRTPathElement& path, QRTBaseUnknown* (QRTPathElement::*next)())
    {
        Names names;
        while (const QRTBaseUnknown* const element = (path.*next)())
            names.push_back(GetName(element));
        return names;
    }
    static Names StepRight(QRTPathElement& path)
    {
        path.InitToTopElement();
        return Step(path, &QRTPathElement::NextRightElement);
    }
    static Names StepLeft(QRTPathElement& path)
    {
        path.InitToLeafElement();
        return Step(path, &QRTPathElement::NextLeftElement);
    }

    Part a{"a"}, b{"b"}, c{"c"}, a1{"a1"}, a2{"a2"};
    Wheel w1{"w1"}, w2{"w2"};
};

} // namespace

TEST_F(PathElements, GrowAtBothEndsAndBetween)
{
    QRTPathElement path(&a);
    path.AddChildElement(&c);
    path.AddChildElement(&b, &a);
    EXPECT_THAT(GetLevels(path), ElementsAre("a", "b", "c"));
    EXPECT_EQ(path.CurrentElement(), &b);

    // A father given with its child goes right above that child; without one it becomes the new
    // top.
    path.AddFatherElement(&a1, &b);
    path.AddFatherElement(&a2);
    EXPECT_THAT(GetLevels(path), ElementsAre("a2", "a", "a1", "b", "c"));
    EXPECT_EQ(path.CurrentElement(), &a2);

    // None of these changes the path: a is in it already, w2 is no level of it, and null is no
    // object.
    path.AddChildElement(&a);
    path.AddChildElement(&w1, &w2);
    path.AddChildElement(nullptr);
    EXPECT_EQ(path.GetSize(), 5) << "objects that are there, and fathers that are not";
    path.Reverse();
    EXPECT_THAT(GetLevels(path), ElementsAre("c", "b", "a1", "a", "a2"));
}

TEST_F(PathElements, StepThroughLevelsAndBrothers)
{
    QRTPathElement path(&a);
    path.AddBrotherElement(&a2);
    // Goes right after a and so before a2, which was added earlier.
    path.AddBrotherElement(&a1, &a);
    path.AddChildElement(&b);
    EXPECT_THAT(StepRight(path), ElementsAre("a", "a1", "a2", "b"));
    EXPECT_THAT(StepLeft(path), ElementsAre("b", "a2", "a1", "a"));

    path.AddChildElement(&c);
    path.Last();
    EXPECT_THAT(StepRight(path), ElementsAre("a", "a1", "a2", "b")) << "the last level is hidden";
    EXPECT_THAT(StepLeft(path), ElementsAre("b", "a2", "a1", "a"));
    // Three levels and three calls in all: the first hid c, the second hides b, and the third
    // finds just the top.
    path.Last();
    path.Last();
    EXPECT_THAT(StepRight(path), ElementsAre("a", "a1", "a2")) << "the top level stays";
    path.InitToTopObject();
    EXPECT_EQ(path.NextChildObject(), &a);
    EXPECT_EQ(path.NextChildObject(), nullptr);

    QRTPathElement none;
    EXPECT_EQ(none.NextChildObject(), nullptr);
    EXPECT_THAT(StepRight(none), IsEmpty());
}

TEST_F(PathElements, LoseALevelWithItsBrothersAndABrotherWithThoseAfterIt)
{
    QRTPathElement path(&a);
    path.AddChildElement(&b);
    for (Part* brother : {&a1, &a2, static_cast<Part*>(&w1)})
        path.AddBrotherElement(brother);
    path.AddChildElement(&c);

    // The brothers of b are a1, a2 and w1; w1 goes with a2 because it comes after it.
    path.RemoveElement(&a2);
    EXPECT_THAT(GetBrothers(path, b), ElementsAre("a1"));
    EXPECT_EQ(path.CurrentElement(), &c);
    path.RemoveElement(&b);
    EXPECT_THAT(GetLevels(path), ElementsAre("a", "c"));
    EXPECT_EQ(path.CurrentElement(), &c);
    path.RemoveElement(&a);
    path.RemoveElement(&c);
    EXPECT_EQ(path.GetSize(), 0);
    EXPECT_EQ(path.CurrentElement(), nullptr);
}

TEST_F(PathElements, AreCutWhereAnInterfaceIsFound)
{
    QRTPathElement path(&a);
    path.AddBrotherElement(&a1);
    path.AddChildElement(&b);
    path.AddBrotherElement(&w1);
    path.AddBrotherElement(&a2);
    path.AddChildElement(&c);

    // The search finds w1 among the brothers of b. The cut path ends there, with w1 in the place
    // of b, and has neither c nor the brothers of a.
    const auto cut = QRTRef<QRTPathElement>::Take(path.GetSubPath("Wheel"));
    ASSERT_TRUE(cut);
    EXPECT_THAT(GetLevels(*cut), ElementsAre("a", "w1"));
    EXPECT_THAT(GetBrothers(*cut, a), IsEmpty());
    EXPECT_EQ(path.GetSubPath("Engine"), nullptr);

    void* wheel = nullptr;
    EXPECT_EQ(path.Search(Wheel::ClassId(), &wheel), S_OK);
    EXPECT_EQ(wheel, &w1);
    EXPECT_EQ(path.CurrentElement(), &w1);
    w1.Release();
    // The path has this interface itself, but a search asks its elements, and none of them offers
    // it.
    EXPECT_EQ(path.Search(QRTISearchObject::ClassId(), &wheel), E_NOINTERFACE);
}

TEST_F(PathElements, SearchesMaySkipElements)
{
    QRTPathElement path(&a);
    path.AddBrotherElement(&w1);
    path.AddChildElement(&b);
    path.AddBrotherElement(&w2);
    path.AddBrotherElement(&a1);

    QRTListValQRTString names;
    names.Append("Engine");
    names.Append("Wheel");
    // The offset adds to what the path has kept from earlier searches: the same 2 leads first to
    // w1 and then to nothing, and -9 leads back to w2. The number found is the place of the
    // matching name counted from 1, here 2 for Wheel, or -1.
    const auto search = [&](int more) {
        int found = 0;
        path.SetOffsetForSearch(more);
        const auto cut = QRTRef<QRTPathElement>::Take(path.GetSubPath(names, found));
        return std::pair(cut ? GetName((*cut)[cut->GetSize() - 1]) : "-", found);
    };
    EXPECT_EQ(search(0), std::pair(std::string("w2"), 2));
    EXPECT_EQ(search(2), std::pair(std::string("w1"), 2)) << "past both brothers";
    EXPECT_EQ(search(2), std::pair(std::string("-"), -1));
    EXPECT_EQ(search(-9), std::pair(std::string("w2"), 2));
}

TEST_F(PathElements, AreEqualByTheirObjects)
{
    QRTPathElement first(&a), second(&a);
    first.AddChildElement(&w1);
    second.AddChildElement(&w2);
    EXPECT_FALSE(first == second);
    // The flag belongs to the left path and makes it ask its leaf, and w1 takes w2 as equal. That
    // is why the reversed comparison still fails.
    first.SetFlag(1);
    EXPECT_TRUE(first == second) << "the leaf says so";
    EXPECT_FALSE(second == first);
    second = first;
    EXPECT_TRUE(second == first);
    EXPECT_EQ(second.CurrentElement(), nullptr) << "there is no first brother";
}

TEST_F(PathElements, AreFoundByTheSearchInterface)
{
    const auto path = QRTMake<QRTPathElement>(&w1);
    void* search = nullptr;
    ASSERT_EQ(path->QueryInterface(QRTISearchObject::ClassId(), &search), S_OK);
    void* wheel = nullptr;
    EXPECT_EQ(static_cast<QRTISearchObject*>(search)->Search(Wheel::ClassId(), &wheel), S_OK);
    EXPECT_EQ(wheel, &w1);
    w1.Release();
    static_cast<QRTISearchObject*>(search)->Release();
}

static const SecondProcess forgetful("forgetful", [] {
    const auto released = QRTMake<QRTPathElement>();
    auto* const kept = new QRTPathElement;
    EXPECT_EQ(QRTPathElementGC::AddComment(kept, "kept by a test"), 2);
});

TEST(PathElementCheckUp, EndsAProcessThatForgetsSome)
{
    // A null argument removes its variable. Both are settled before Run, so that the second
    // process starts with them.
    const auto run = [](const char* harness, const char* book) {
        harness ? setenv("QRT_TEST_HARNESS", harness, 1) : unsetenv("QRT_TEST_HARNESS");
        book ? setenv("QRTPathElementMlkAction", book, 1) : unsetenv("QRTPathElementMlkAction");
        return WEXITSTATUS(forgetful.Run());
    };
    EXPECT_EQ(run("1", ""), QRTPathElementGC::LeakFound);
    unsetenv("QRT_TEST_HARNESS");
    unsetenv("QRTPathElementMlkAction");
}
