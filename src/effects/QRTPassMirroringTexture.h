#pragma once

#include "frames/QRTPass.h"

class QRTVisColorf;
class l_QRT3DMirroring;

namespace QRTInternal {
class HelperPicture;
}

/// Draws what the mirrors of the frame reflect into one texture: each of them where it is seen.
class QRTPassMirroringTexture : public QRTPass
{
public:
    QRTPassMirroringTexture(QRTSupport* support, const char* name);

    void Execute(QRTFrameData* frame) override;

protected:
    const char* GetTraceName() const override { return "QRTPassMirroringTexture"; }

private:
    void MarkMirrors(QRTFrameData& frame, l_QRT3DMirroring& mirroring, QRTInternal::HelperPicture& picture) const;
    void DrawReflections(QRTFrameData& frame, l_QRT3DMirroring& mirroring, QRTInternal::HelperPicture& picture,
                         const QRTVisColorf& background) const;
};
