#pragma once

#include "mathematics/QRTMathDirection.h"
#include "viewpoints/ViewpointAnimation.h"

class QRT3DViewpoint;

/// Moves a camera step by step to the place of another one.
class QRTVisu3DViewpointAnimation : public QRTInternal::ViewpointAnimation
{
public:
    QRTVisu3DViewpointAnimation(float seconds, QRT3DViewpoint* viewpoint, const QRT3DViewpoint* target);
    ~QRTVisu3DViewpointAnimation() override;

    const QRT3DViewpoint* GetTarget() const;

    /// How new animations move. 0: the eye goes straight, and always looks at the target. 1: the direction of sight turns, and the
    /// eye keeps its distance.
    static void SetAnimationMode(int mode);

private:
    struct Pose;

    void MoveTo(float part) override;
    Place GetPlace(const QRTViewpoint& viewpoint) const override;
    Pose GetPose(float part) const;
    QRTMathDirectionf Turn(const QRTMathDirectionf& from, const QRTMathDirectionf& to, float part) const;
    QRTMathVectorf GetAxis(const QRTMathDirectionf& from, const QRTMathDirectionf& to) const;
    std::optional<QRTMathDirectionf> FindVertical() const;
    bool DoesUpPassSight() const;
    QRTMathDirectionf Roll(const QRTMathDirectionf& sight, float part) const;

    const bool _turnsSight;
    std::optional<QRTMathDirectionf> _vertical; // the up direction stays there …
    bool _rolls = false;                        // … or follows the sight, and turns round it
};
