#pragma once

#include "frames/QRTPass.h"

class QRTDrawRender;
class QRTViewpoint;
class QRTVisSSAO;
namespace QRTInternal {
class HelperPicture;
}

/// Draws the depths and normals from which the shade in corners is worked out, and all steps of it but the last one, which
/// goes over the picture.
class QRTPassSSAO : public QRTPass
{
    QRTDeclareClass(QRTPassSSAO, QRTVizBaseIUnknown)
public:
    QRTPassSSAO(QRTSupport* support, const char* name);
    void Execute(QRTFrameData* frame) override;

protected:
    const char* GetTraceName() const override { return "QRTPassSSAO"; }

private:
    void DrawMaps(QRTViewpoint& view, QRTVisSSAO& shade, QRTInternal::HelperPicture& picture,
                  QRTDrawRender& render) const;
};
