#pragma once

#include "environments/QRT3DMirrorData.h"

class QRT3DBagRep;
class QRTVisPlaneEnvData;

/// The mirror in a ground: a square round its disc, which is never drawn itself. A ground that is made anew takes it over.
class QRTVisInfinitePlaneMirror : public QRTVizBaseIUnknown
{
public:
    QRTVisInfinitePlaneMirror(const QRTVisPlaneEnvData& ground, const QRT4x4Matrix& matrix);
    ~QRTVisInfinitePlaneMirror() override;

    bool IsLike(const QRTVisPlaneEnvData& ground) const; ///< true: it is as smooth as that ground wants its mirror
    void SetMatrix(const QRT4x4Matrix& matrix);          ///< from the disc to the scene
    QRT3DMirrorData* GetMirrorData() const { return _data.Get(); }

private:
    const float _blur;
    const unsigned _passes;
    QRT3DBagRep* const _bag; // where the disc lies
    QRTRef<QRT3DMirrorData> _data;
};
