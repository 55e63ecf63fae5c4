/*
 * Turns an ambiance grey and mixes in the colour that the settings give for hidden parts.
 * Backgrounds are covered by one more layer at the end of their list, while the grounds have the
 * colour blended into their own.
 */
#include "environments/QRTVisInfiniteEnvNoShowSpaceOverload.h"

#include "environments/QRTVisInfiniteEnvironmentExtendedData.h"
#include "settings/QRTVisualizationSettings.h"

void QRTVisInfiniteEnvNoShowSpaceOverload::Overload(QRTVisInfiniteEnvironmentExtendedData& data) const
{
    constexpr int HalfOpaque = 128;
    unsigned red = 150, green = 185, blue = 165;
    QRTGetNoShowBackgroundRGB(&red, &green, &blue);
    const QRTVisColor tint(static_cast<int>(red), static_cast<int>(green), static_cast<int>(blue), HalfOpaque);

    // This comes before the veil is added, so the veil keeps its colour.
    for (QRTVisBackgroundEnvExtendedData& background : data.backgrounds)
        for (QRTVisColor* const color : {&background._color, &background.sky._color, &background.sky._skyLineCol})
            color->Desaturate();
    // Without backgrounds the list stays empty.
    if (!data.backgrounds.empty()) {
        QRTVisBackgroundEnvExtendedData veil;
        veil._layerMode = 1;
        veil._color = tint;
        data.backgrounds.push_back(veil);
    }
    // Desaturating first keeps the tint itself from turning grey.
    const auto veilPlane = [&](QRTVisPlaneEnvData& plane) {
        for (QRTVisColor* const color : {&plane._color, &plane._colorBackgound, &plane._gridCol, &plane._subGridCol}) {
            color->Desaturate();
            color->AlphaBlend(tint);
        }
    };
    veilPlane(data.plane);
    if (data.gridPlane)
        veilPlane(*data.gridPlane);
}
