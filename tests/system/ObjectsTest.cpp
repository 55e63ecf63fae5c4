// Classes by name, interfaces through forwarders, components.
#include "system/QRTComponents.h"
#include "system/QRTNotification.h"
#include "system/QRTRef.h"
#include "system/QRTTie.h"

#include <gtest/gtest.h>

#include <array>
#include <atomic>
#include <barrier>
#include <thread>
#include <vector>

namespace {

// Checks the run-time class system: classes found by name, interfaces reached through
// QueryInterface, and components made by name. Animal and Dog are the objects, IWalker and
// ISpeaker the interfaces, and the two ties forward interface calls to the object they stand for.
// EnterInterfaces fills the dictionary with identifiers and link functions, so a test that asks
// for those interfaces calls it first. CountReferences then shows whether the forwarders have
// given back what they held.
struct Animal : QRTBaseUnknown
{
    QRTDeclareClass(Animal, QRTBaseUnknown)
public:
    int legs = 4;
};
struct Dog : Animal
{
    QRTDeclareClass(Dog, Animal)
};
struct Unregistered : Dog // answers as its base does
{};

struct IWalker : QRTBaseUnknown
{
    QRTDeclareClass(IWalker, QRTBaseUnknown)
public:
    virtual int CountLegs() = 0;
};
struct ISpeaker : QRTBaseUnknown
{
    QRTDeclareClass(ISpeaker, QRTBaseUnknown)
public:
    virtual const char* Speak() = 0;
};

struct WalkerTie : QRTTie<IWalker, Animal>
{
    using QRTTie::QRTTie;
    int CountLegs() override { return _object->legs; }
};
struct SpeakerTie : QRTTie<ISpeaker, Dog>
{
    using QRTTie::QRTTie;
    const char* Speak() override { return "woof"; }
};

constexpr IID IID_IWalker = "{4E59AA66-C3B3-4828-932D-C53885683662}"_iid;
constexpr IID IID_ISpeaker = "{035a95ef-de09-44bc-ba00-0feddd0fd2f5}"_iid;

void EnterInterfaces()
{
    QRTFillDictionary(IID_IWalker, IWalker::MetaObject());
    QRTFillDictionary(IID_ISpeaker, ISpeaker::MetaObject());
    // Animal offers IWalker, so a Dog is served through its base class. ISpeaker is offered by Dog
    // alone, which is why a plain Animal must refuse it.
    QRTFillDictionary(Animal::MetaObject(), IWalker::MetaObject(), QRTLinkTie<WalkerTie, Animal>);
    QRTFillDictionary(Dog::MetaObject(), ISpeaker::MetaObject(), QRTLinkTie<SpeakerTie, Dog>);
}

// Release returns the count that remains, so the pair reads the count and leaves it as it was. An
// object held by a single QRTRef gives 1.
std::uint32_t CountReferences(QRTBaseUnknown& object)
{
    object.AddRef();
    return object.Release();
}

} // namespace

TEST(MetaClass, AnswersByNameOverSeveralLevels)
{
    const auto object = QRTMake<Unregistered>();
    EXPECT_STREQ(object->IsA(), "Dog");
    EXPECT_TRUE(object->IsAKindOf("Animal"));
    EXPECT_TRUE(object->IsAKindOf(QRTBaseUnknown::MetaObject()));
    EXPECT_FALSE(object->IsAKindOf("Nobody"));
    EXPECT_FALSE(Animal::MetaObject()->IsAKindOf("Dog"));
    EXPECT_EQ(QueryMetaObject("Dog"), Dog::MetaObject());
    EXPECT_EQ(QueryMetaObject("Nobody"), nullptr);
    EXPECT_EQ(Dog::MetaObject()->GetBase(), Animal::MetaObject());
    EXPECT_FALSE(Dog::ClassId() == Animal::ClassId());
}

TEST(MetaClass, IsRegisteredOnceFromManyThreads)
{
    std::vector<std::thread> threads;
    // The vector has its full size before the first thread starts, so the references handed to the
    // threads stay valid, and each thread writes only its own slot.
    std::vector<QRTMetaClass*> found(64);
    for (QRTMetaClass*& meta : found)
        threads.emplace_back([&meta] {
            meta = fct_RetrieveMetaObject("FromThreads", QRTOrdinaryClass, nullptr, "QRTNull", "Kestrova", 1);
        });
    for (std::thread& thread : threads)
        thread.join();
    for (const QRTMetaClass* meta : found)
        EXPECT_EQ(meta, found[0]);
}

TEST(Identifier, IsReadFromItsText)
{
    const GUID id = "{4E59AA66-C3B3-4828-932D-C53885683662}"_iid;
    // The first three groups are read as numbers, the last two as single bytes in the order of the
    // text: 932D gives 0x93, 0x2D.
    EXPECT_EQ(id, (GUID{0x4E59AA66, 0xC3B3, 0x4828, {0x93, 0x2D, 0xC5, 0x38, 0x85, 0x68, 0x36, 0x62}}));
}

TEST(Interfaces, MayBeOfferedBeforeTheyAreEntered) // libraries are loaded in any order
{
    struct IEarly : QRTBaseUnknown
    {
        QRTDeclareClass(IEarly, QRTBaseUnknown)
    };
    constexpr IID IID_IEarly = "{9d5c3d0c-58e6-4b1e-9f0b-6a3a5a8f7c11}"_iid;
    // Here the link function is entered before the identifier, the reverse of the order in
    // EnterInterfaces, and the query must still succeed.
    QRTFillDictionary(Dog::MetaObject(), IEarly::MetaObject(),
                      [](QRTBaseUnknown*) -> QRTBaseUnknown* { return new IEarly; });
    QRTFillDictionary(IID_IEarly, IEarly::MetaObject());
    void* early = nullptr;
    EXPECT_EQ(QRTMake<Dog>()->QueryInterface(IID_IEarly, &early), S_OK);
    const auto found = QRTRef<IEarly>::Take(static_cast<IEarly*>(early));
    EXPECT_TRUE(found);
}

TEST(Interfaces, AreServedByForwardersOfOneObject)
{
    EnterInterfaces();
    const auto dog = QRTMake<Dog>();
    {
        void *walker = nullptr, *again = nullptr, *speaker = nullptr;
        ASSERT_EQ(dog->QueryInterface(IID_IWalker, &walker), S_OK); // offered by the base class
        ASSERT_EQ(dog->QueryInterface(IID_IWalker, &again), S_OK);
        EXPECT_EQ(walker, again);
        // Both answers are the same forwarder, but each came with a reference of its own, so each
        // needs its own Take to be released.
        const auto first = QRTRef<IWalker>::Take(static_cast<IWalker*>(walker));
        const auto second = QRTRef<IWalker>::Take(static_cast<IWalker*>(again));
        EXPECT_EQ(first->CountLegs(), 4);

        ASSERT_EQ(first->QueryInterface(IID_ISpeaker, &speaker), S_OK); // from one interface to the other
        const auto third = QRTRef<ISpeaker>::Take(static_cast<ISpeaker*>(speaker));
        EXPECT_STREQ(third->Speak(), "woof");
        // Equality and GetImpl look through the forwarder to the object behind it, so two
        // different interfaces of one dog count as equal.
        EXPECT_TRUE(third->IsEqual(first.Get()));
        EXPECT_EQ(third->GetImpl(), dog.Get());
        EXPECT_STREQ(third->IsA(), "Dog");
    }
    EXPECT_EQ(CountReferences(*dog), 1u);
    // The forwarder went with its last reference, and Tie_Link only looks for a living one.
    EXPECT_EQ(Tie_Link(dog.Get(), IID_IWalker), nullptr);

    // Starts as a non-null pointer, so that the null found below proves that a failing query
    // clears it.
    void* missing = dog.Get();
    const auto cat = QRTMake<Animal>();
    EXPECT_EQ(cat->QueryInterface(IID_ISpeaker, &missing), E_NOINTERFACE);
    EXPECT_EQ(missing, nullptr);
    const auto itself = QRTRef<QRTBaseUnknown>::Take(dog->QueryInterface("Animal"));
    EXPECT_EQ(itself, dog.Get());
}

TEST(Interfaces, HaveOneForwarderForAllThreads)
{
    EnterInterfaces();
    const auto dog = QRTMake<Dog>();
    constexpr int Count = 4;
    std::array<void*, Count> walkers = {};
    std::atomic<int> differences = 0;
    // The barrier is passed twice a round. The first wait makes sure that all four pointers are
    // written before they are compared with walkers[0], the second that none is released or
    // overwritten before all threads have compared.
    std::barrier together(Count);
    std::vector<std::thread> threads;
    for (void*& own : walkers)
        threads.emplace_back([&] {
            for (int round = 0; round < 1000; ++round) { // the last round's forwarder may just be dying
                dog->QueryInterface(IID_IWalker, &own);
                together.arrive_and_wait();
                differences += own != walkers[0];
                together.arrive_and_wait();
                static_cast<IWalker*>(own)->Release();
            }
        });
    for (std::thread& thread : threads)
        thread.join();
    EXPECT_EQ(differences, 0);
    EXPECT_EQ(CountReferences(*dog), 1u);
    {
        // Each tie, the copied one included, holds a reference to the dog: 1 + 2 = 3.
        const WalkerTie walker(dog.Get()), copy = walker;
        EXPECT_EQ(CountReferences(*dog), 3u);
    }
    EXPECT_EQ(CountReferences(*dog), 1u);
}

namespace {

struct DogMaker : QRTICreateInstance
{
    HRESULT CreateInstance(void** out) override
    {
        *out = static_cast<QRTBaseUnknown*>(new Dog);
        return S_OK;
    }
};

} // namespace

TEST(Components, AreMadeByNameAndAskedForTheirInterface)
{
    EnterInterfaces();
    void* out = nullptr;
    EXPECT_EQ(QRTInstantiateComponent("Kennel", IID_IWalker, &out), E_NOINTERFACE);

    // A code extension of the class makes it.
    QRTMetaClass* const extension =
        fct_RetrieveMetaObject("KennelFactory", QRTCodeExtensionClass, nullptr, "Kennel", "Kestrova", 0);
    QRTFillDictionary(extension, QRTICreateInstance::MetaObject(),
                      [](QRTBaseUnknown*) -> QRTBaseUnknown* { return new DogMaker; });
    ASSERT_EQ(QRTInstantiateComponent("Kennel", IID_IWalker, &out), S_OK);
    const auto walker = QRTRef<IWalker>::Take(static_cast<IWalker*>(out));
    EXPECT_EQ(walker->CountLegs(), 4);

    // The registered function now goes before the code extension, whose Dog could have answered
    // ISpeaker. The Animal made here cannot, so the refusal and the count of 1 together show which
    // of the two was used.
    static int made = 0;
    QRTRegisterComponent("Kennel", []() -> QRTBaseUnknown* { return ++made, new Animal; });
    EXPECT_EQ(QRTInstantiateComponent("Kennel", IID_ISpeaker, &out), E_NOINTERFACE); // made, asked, released
    EXPECT_EQ(made, 1);
    constexpr IID Unknown = {1, 2, 3, {4}};
    EXPECT_EQ(QRTInstantiateComponent("Kennel", Unknown, &out), E_NOINTERFACE);
    EXPECT_EQ(made, 1) << "nothing is made for an interface that nobody entered";
    // A null function takes the place of the one above, so the name no longer leads into this
    // test.
    QRTRegisterComponent("Kennel", nullptr);
}
