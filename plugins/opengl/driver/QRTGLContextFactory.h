/*
 * Makes contexts and textures for the library by way of OpenGL; GetFacts is static, so that code
 * without a factory at hand can ask what the card offers.
 */
#pragma once

#include "card/QRTVisuContextFactory.h"

namespace QRTInternal {

struct CardFacts;

class QRTGLContextFactory : public QRTVisuContextFactory
{
public:
    static const CardFacts& GetFacts(); ///< of the first context that there was

    void GetSpecialExtention() override;
    QRTVisuTexture* CreateVisuTexture(int width, int height, QRTTextureFormat format) override;
    QRTVisuContext* NewContext(QRTVisuContext* partner, QRTNativeDevice* device) override;
    QRTVisuContext* NewOffScreenContext(QRTVisuContext* partner, QRTNativeDevice* device, short mode, int width,
                                        int height, short flag) override;
};

} // namespace QRTInternal
