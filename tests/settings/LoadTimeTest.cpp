// What stands when the library is loaded, and what the environment of that moment decides.
#include "../Sandbox.h"
#include "../SecondProcess.h"

#include "basics/QRTVizAllocator.h"
#include "settings/LoadedEnvironment.h"
#include "settings/QRTInterfaceIdentifiers.h"
#include "settings/QRTVisTraces.h"
#include "settings/QRTVisVRXAdhesionSettingCtrl.h"
#include "settings/QRTVizVisualizationSettingCtrl.h"
#include "system/QRTComponents.h"
#include "system/QRTRef.h"
#include "system/QRTSysParamMap.h"

#include <cstring>

using namespace QRTInternal;

TEST(LoadTime, MakesTracesMapsAndPools)
{
    ASSERT_NE(dbgQRTGviBuildRep, nullptr);
    EXPECT_STREQ(dbgQRTGviBuildRep->GetName(), "QRTGviBuild");
    EXPECT_NE(QRTVizAllocator::GetPermanentPool(), nullptr);
    void* const block = QRTVizAllocator::VolatileAllocate(100);
    EXPECT_NE(block, nullptr);
    QRTVizAllocator::VolatileDeallocate(block);

    int count = 0, renamed = 0;
    for (const QRTSysParamMap* map = QRTVizVisualizationSettingCtrl::parameterMaps; map; map = map->GetNext()) {
        ++count;
        renamed += std::strcmp(map->GetParameter(), map->GetKey()) != 0;
    }
    EXPECT_EQ(count, 78);
    EXPECT_EQ(renamed, 31);
}

TEST(LoadTime, EntersControllersAndInterfaces)
{
    EXPECT_TRUE(QueryMetaObject("QRTISpaceDriver")->GetId() == IID_QRTISpaceDriver);
    for (const char* name : {"QRTVizVisualizationSettingCtrl", "QRTVisVRXAdhesionSettingCtrl"}) {
        void *first = nullptr, *second = nullptr;
        ASSERT_EQ(QRTInstantiateComponent(name, QRTISysSettingController::ClassId(), &first), S_OK) << name;
        ASSERT_EQ(QRTInstantiateComponent(name, QRTISysSettingController::ClassId(), &second), S_OK) << name;
        EXPECT_EQ(first, second) << name;
        static_cast<QRTBaseUnknown*>(first)->Release();
        static_cast<QRTBaseUnknown*>(second)->Release();
    }
    EXPECT_EQ(QRTVizVisualizationSettingCtrl::GetController(IID_IUnknown, nullptr), E_FAIL);
}

const SecondProcess loader("loader", [] {});

TEST(LoadTime, LeavesNothingBehind)
{
    EXPECT_EQ(loader.Run(), 0) << "a process that only loads the library and ends";
}

const SecondProcess asker("asker", [] {
    const LoadedEnvironment& environment = LoadedEnvironment::Get();
    EXPECT_TRUE(environment.watchesPathElements) << "presence alone counts";
    EXPECT_EQ(environment.trackedPathElement, 12);
    EXPECT_FALSE(environment.omitsSchemaLocation);
    EXPECT_EQ(_Nb_Jittering_Samples, 8);
    EXPECT_EQ(environment.defaultUVVersion, 13) << "the level wins over the version";
});

TEST(LoadTime, ReadsTheEnvironmentOnce)
{
    EXPECT_EQ(LoadedEnvironment::Get().defaultUVVersion, 12);
    Sandbox box;
    box.Set("QRTPathElementMlkAction", "");
    box.Set("QRTPathElementToTrack", " 12 apples");
    box.Set("XSD_VALID_KVXML", "0");
    box.Set("QRTVIS_NB_SAMPLES_FSAA", "8");
    box.Set("UVVersion", "11");
    box.Set("UVLevel3", "0");
    EXPECT_EQ(LoadedEnvironment::Get().defaultUVVersion, 12);
    EXPECT_FALSE(LoadedEnvironment::Get().watchesPathElements);
    EXPECT_EQ(asker.Run(), 0);
}
