#include "devices3d/QRTSpaceDevice.h"

#include "basics/GetTimeInMilliseconds.h"
#include "devices3d/QRTSpaceCalibration.h"
#include "input/QRTIncrementEvent.h"
#include "input/QRTPressEvent.h"
#include "navigation/QRT2DViewpointEditor.h"
#include "navigation/QRT3DViewpointEditor.h"
#include "system/As.h"
#include "viewers/QRTVizViewer.h"

#include <algorithm>
#include <cmath>

using QRTInternal::As;

namespace {

const QRTSpaceDevice* lastUsed = nullptr; // its viewer had input of another device; null: none yet

} // namespace

QRTSpaceDevice::~QRTSpaceDevice()
{
    if (lastUsed == this)
        lastUsed = nullptr;
}

// --- Events ----------------------------------------------------------------------------------------------------------

void QRTSpaceDevice::OnOtherInput()
{
    lastUsed = this;
}

bool QRTSpaceDevice::IsMeant() const
{
    const QRTVizViewer* const current = QRTVizViewer::GetCurrentViewer();
    return current ? current == _viewer : !lastUsed || lastUsed == this;
}

int QRTSpaceDevice::InterpretDeviceEvent(QRTNotification* event, void*)
{
    if (!_editor || !event)
        return 0;
    if (!IsMeant()) {
        StopMove();
        return 1;
    }
    if (const auto* const increment = As<QRTIncrementEvent>(event)) {
        Move(increment->motion);
    } else if (const auto* const press = As<QRTPressEvent>(event)) {
        QRTSpaceCalibration* const calibration = QRTSpaceCalibration::GetInstance();
        calibration->OnButtonBase(press->button, _viewer);
        calibration->Release();
    }
    return 1;
}

void QRTSpaceDevice::SetViewpointEditor(QRTViewpointEditor* editor)
{
    StopMove();
    QRTDevice::SetViewpointEditor(editor);
}

void QRTSpaceDevice::OnCurrentViewerChange()
{
    StopMove();
}

void QRTSpaceDevice::StopMove()
{
    if (!std::exchange(_isMoving, false))
        return;
    QRTMathVectorf none, noTurn;
    if (auto* const editor3D = As<QRT3DViewpointEditor>(_editor))
        editor3D->SpaceMove(none, noTurn);
    else if (auto* const editor2D = As<QRT2DViewpointEditor>(_editor))
        editor2D->SpaceMove(none);
}

void QRTSpaceDevice::Move(const QRT4x4Matrix& motion)
{
    constexpr float MotionTime = 40, LongestStep = 500, StepOf2D = 4;
    constexpr double Nothing = 1e-8;
    QRTMathVectorf x, y, z, translation;
    QRTMathPointf origin;
    motion.GetComponents(x, y, z, origin);
    motion.GetTranslation(translation);
    const double size = (x - QRTMathVectorf(1, 0, 0)).Length() + (y - QRTMathVectorf(0, 1, 0)).Length() +
                        (z - QRTMathVectorf(0, 0, 1)).Length() + translation.Length();
    if (!(size >= Nothing))
        return StopMove();

    if (auto* const editor = As<QRT3DViewpointEditor>(_editor)) {
        double quaternion[4], angle = 0;
        QRTMathVectorf axis;
        QRT4x4MatrixToQuaternion(motion, translation, quaternion);
        QuaternionToRotation(quaternion, axis, angle);
        axis.Normalize();
        QRTMathVectorf rotation = axis * static_cast<float>(angle);
        _isMoving = true;
        editor->SpaceMove(translation, rotation);
    } else if (auto* const sheetEditor = As<QRT2DViewpointEditor>(_editor)) {
        // An event holds the motion for so long, however often they come.
        const std::uint64_t now = GetTimeInMilliseconds();
        const float time = _isMoving ? std::min(static_cast<float>(now - _lastMove), LongestStep) : MotionTime;
        _lastMove = now;
        _isMoving = true;
        sheetEditor->SpaceMove(translation * (StepOf2D * time / MotionTime));
    }
}

// --- Rotations -------------------------------------------------------------------------------------------------------

void QRTSpaceDevice::QRT4x4MatrixToQuaternion(const QRT4x4Matrix& matrix, double* seven)
{
    const auto r = [&](int row, int column) -> double { return matrix.GetMatrix()[4 * row + column]; };
    double* const q = seven + 3;
    std::copy_n(matrix.GetMatrix() + 12, 3, seven);
    std::fill_n(q, 4, 0.0);

    const double trace = r(0, 0) + r(1, 1) + r(2, 2) + 1;
    constexpr double Nearly0 = 1e-6; // of half turns, by rounding
    if (trace > Nearly0) {
        const double s = 2 * std::sqrt(trace);
        q[0] = (r(1, 2) - r(2, 1)) / s;
        q[1] = (r(2, 0) - r(0, 2)) / s;
        q[2] = (r(0, 1) - r(1, 0)) / s;
        q[3] = s / 4;
        return;
    }
    const int i = r(0, 0) > r(1, 1) ? (r(0, 0) > r(2, 2) ? 0 : 2) : (r(1, 1) > r(2, 2) ? 1 : 2);
    const int j = (i + 1) % 3, k = (i + 2) % 3;
    const double s = 2 * std::sqrt(std::max(r(i, i) + 1 - r(j, j) - r(k, k), 0.0));
    if (s == 0)
        return;
    q[i] = s / 4;
    q[j] = (r(j, i) + r(i, j)) / s;
    q[k] = (r(k, i) + r(i, k)) / s;
    q[3] = (r(j, k) - r(k, j)) / s;
    if (q[3] < 0)
        std::transform(q, q + 4, q, std::negate());
}

void QRTSpaceDevice::QRT4x4MatrixToQuaternion(const QRT4x4Matrix& matrix, QRTMathVectorf& translation, double* four)
{
    double seven[7];
    QRT4x4MatrixToQuaternion(matrix, seven);
    translation = QRTMathVectorf(QRTMathVector(seven));
    std::copy_n(seven + 3, 4, four);
}

int QRTSpaceDevice::QuaternionToRotation(double* four, QRTMathVectorf& axis, double& angle)
{
    constexpr double Nothing = 0.0005;
    const double length = std::sqrt(four[0] * four[0] + four[1] * four[1] + four[2] * four[2] + four[3] * four[3]);
    if (length == 0)
        return 0;
    for (int i = 0; i < 4; ++i)
        four[i] /= length;
    const double cosine = std::clamp(four[3], -1.0, 1.0), sine = std::sqrt(1 - cosine * cosine);
    angle = 2 * std::acos(cosine);
    axis = QRTMathVectorf(QRTMathVector(four) / (sine < Nothing ? 1 : sine));
    return 1;
}
