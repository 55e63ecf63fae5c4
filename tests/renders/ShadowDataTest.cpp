#include "renders/QRTDataShadowMapping.h"
#include "reps3d/QRT3DLightSourceRep.h"

#include <gtest/gtest.h>

#include <cmath>

TEST(ShadowData, KnowsWhetherItsMapIsOld)
{
    QRT3DLightSourceRep* const light = QRT3DLightSourceRep::CreateRep();
    const auto data = QRTMake<QRTDataShadowMapping>(light);
    EXPECT_TRUE(data->GetLightModificationFlag()) << "there is none yet";
    data->RecordLightPosition();
    EXPECT_FALSE(data->GetLightModificationFlag());

    QRTMathPointf position;
    QRTMathDirectionf direction;
    light->GetLocationParameters(position, direction);
    position.x = std::nextafter(position.x, 1e9f);
    light->SetLocationParameters(position, direction);
    EXPECT_TRUE(data->GetLightModificationFlag());
    data->RecordLightPosition();
    light->SetSpotLightParameters(30, 2);
    EXPECT_TRUE(data->GetLightModificationFlag());
    data->RecordLightPosition();
    light->SetType(QRTPointLight);
    EXPECT_TRUE(data->GetLightModificationFlag());
    data->RecordLightPosition();
    light->SetMode(QRTLightOfScene);
    EXPECT_TRUE(data->GetLightModificationFlag());

    data->SetLightSource(nullptr);
    EXPECT_EQ(data->GetLightSource(), light);
    light->Destroy();
    EXPECT_EQ(data->GetLightSource(), nullptr);
    EXPECT_FALSE(data->GetLightModificationFlag());
}

TEST(ShadowData, MakesItsMaterialOnce)
{
    const auto data = QRTMake<QRTDataShadowMapping>(nullptr);
    EXPECT_EQ(data->GetLightViewFitting(), QRTFitBoxOfScene);
    QRTGraphicMaterial* const material = data->GetBlendMaterial();
    ASSERT_NE(material, nullptr);
    EXPECT_EQ(data->GetBlendMaterial(), material);
}
