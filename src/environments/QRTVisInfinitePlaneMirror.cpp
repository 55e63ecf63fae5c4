/*
 * Keeps a square, from -1 to 1 in the disc's plane, as a mirror surface in a bag that places it in
 * the scene. Blurring is fixed at construction, whereas the matrix can change later.
 */
#include "environments/QRTVisInfinitePlaneMirror.h"

#include "environments/QRTVisPlaneEnvData.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DMirrorRep.h"

QRTVisInfinitePlaneMirror::QRTVisInfinitePlaneMirror(const QRTVisPlaneEnvData& ground, const QRT4x4Matrix& matrix)
    : _blur(ground._mirrorBlur), _passes(ground._mirrorBlurNum), _bag(new QRT3DBagRep)
{
    constexpr float vertices[] = {-1, -1, 0, 1, -1, 0, 1, 1, 0, -1, 1, 0}, normal[] = {0, 0, 1};
    // Offsets into the floats, not vertex numbers: 3 is (1, -1, 0) and 9 is (-1, 1, 0), so the
    // strip zigzags across the square.
    constexpr int strip[] = {0, 3, 9, 6}, length = 4;
    QRT3DMirrorRep* const surface = QRT3DMirrorRep::CreateRep(vertices, std::size(vertices), normal, nullptr, 0, strip,
                                                              1, &length, nullptr, 0, nullptr);
    surface->SetBlurring(_blur, _passes);
    _bag->AddChild(*surface);
    _bag->SetMatrix(matrix);
    QRTRepPath path;
    path.AddRep(*_bag);
    path.AddRep(*surface);
    _data = QRTRef<QRT3DMirrorData>::Take(QRT3DMirrorData::Create(surface, &path, &matrix));
}

QRTVisInfinitePlaneMirror::~QRTVisInfinitePlaneMirror()
{
    _bag->Destroy();
}

bool QRTVisInfinitePlaneMirror::IsLike(const QRTVisPlaneEnvData& ground) const
{
    return _blur == ground._mirrorBlur && _passes == ground._mirrorBlurNum;
}

void QRTVisInfinitePlaneMirror::SetMatrix(const QRT4x4Matrix& matrix)
{
    // The bag and the mirror data each take the matrix, so both must be updated together.
    _bag->SetMatrix(matrix);
    _data->Update(&matrix);
}
