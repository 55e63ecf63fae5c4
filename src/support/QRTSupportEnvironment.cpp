#include "environments/QRTVisDynamicRenderingQualityData.h"
#include "environments/QRTVisInfiniteEnvironmentStack.h"
#include "support/QRTSupport.h"
#include "support/l_QRTSupport.h"

#include <string_view>

// What surrounds the scene. The stack of ambiances does the work; it is made when somebody asks for the first one.

using Environment = QRTVisInfiniteEnvironmentStack;

Environment& QRTSupport::GetEnvironment()
{
    if (!_environment)
        _environment = Environment::Create(this);
    return *_environment;
}

int QRTSupport::AskEnvironment(unsigned question, int answerWithout) const
{
    return _environment ? _environment->IsEnvironmentActivated(question) : answerWithout;
}

/// Its effects have passes of their own.
void QRTSupport::UpdateInfiniteEnvironment()
{
    if (_environment) {
        _environment->ComputeEffectiveEnvironment(1);
        const int effects = _environment->IsEnvironmentActivated(Environment::Effects);
        if (std::exchange(_environmentEffects, effects) != effects)
            SetUpdatePassAlgoFlag(1);
    }
    UpdateMirroring();
}

void QRTSupport::CopyEnvironment(const QRTSupport& other, int withOverloads)
{
    Environment::Destroy(_environment);
    _environment = Environment::CreateCopy(this, other._environment, withOverloads);
    UpdateInfiniteEnvironment();
}

// --- Ambiances -------------------------------------------------------------------------------------------------------

void QRTSupport::SetInfiniteEnvironment(const QRTString& name)
{
    GetEnvironment().SetInfiniteEnvironment(name);
    UpdateInfiniteEnvironment();
}

void QRTSupport::SetInfiniteEnvironment(QRTVisInfiniteEnvironment* ambiance)
{
    GetEnvironment().SetInfiniteEnvironment(ambiance);
    UpdateInfiniteEnvironment();
}

void QRTSupport::PushInfiniteEnvironment(const QRTString& name)
{
    GetEnvironment().PushInfiniteEnvironment(name);
    UpdateInfiniteEnvironment();
}

void QRTSupport::PopInfiniteEnvironment()
{
    GetEnvironment().PopInfiniteEnvironment();
    UpdateInfiniteEnvironment();
}

void QRTSupport::PushOverloadInfiniteEnvironment(QRTVisInfiniteEnvironmentOverload* overload)
{
    GetEnvironment().PushOverloadInfiniteEnvironment(overload);
    UpdateInfiniteEnvironment();
}

void QRTSupport::PopOverloadInfiniteEnvironment(QRTVisInfiniteEnvironmentOverload* overload)
{
    GetEnvironment().PopOverloadInfiniteEnvironment(overload);
    UpdateInfiniteEnvironment();
}

void QRTSupport::CloneInfiniteEnvironment(const QRTSupport& other)
{
    if (this != &other)
        CopyEnvironment(other, 0);
}

void QRTSupport::InvalidInfiniteEnv()
{
    if (_environment)
        _environment->Invalidate();
}

void QRTSupport::SetDynamicRenderingQuality(const QRTVisDynamicRenderingQualityData& quality)
{
    _letter->SetDynamicRenderingQuality(quality);
    InvalidInfiniteEnv();
}

// --- The ground ------------------------------------------------------------------------------------------------------

void QRTSupport::ActivateGridPlane(int on, const QRTMathDirectionf& normal, const QRTMathDirectionf& mainDirection)
{
    GetEnvironment().ActivateGridPlane(on, normal, mainDirection);
    UpdateInfiniteEnvironment();
}

void QRTSupport::ModifyGridPlane(int isAutomatic, QRTMathPointf origin, float radius)
{
    GetEnvironment().ModifyGridPlane(isAutomatic, origin, radius);
    UpdateInfiniteEnvironment();
}

void QRTSupport::LockGridPlaneAutoPosition(int on)
{
    GetEnvironment().LockGridPlaneAutoPosition(on);
}

void QRTSupport::UpdateGridPlane()
{
    if (!_environment)
        return;
    _environment->InvalidPosition();
    _environment->InvalidShadows();
}

int QRTSupport::IsGridPlaneActivated() const
{
    return _environment && _environment->IsGridPlaneActivated();
}

// --- Questions -------------------------------------------------------------------------------------------------------

QRTVisInfiniteEnvironment* QRTSupport::GetCloneOfInfiniteEnvironment()
{
    return _environment ? _environment->GetCloneOfInfiniteEnvironment() : nullptr;
}

const QRTString& QRTSupport::GetInfiniteEnvironmentRootName() const
{
    static const QRTString none;
    return _environment ? _environment->GetInfiniteEnvironmentRootName() : none;
}

int QRTSupport::IsEnvironmentActivated(const char* name)
{
    constexpr struct
    {
        std::string_view name;
        Environment::Question question;
        int answerWithout; // any ambiance
    } questions[] = {
        {"PushEnv", Environment::PushedAmbiances, 0},       {"DefaultBackground", Environment::DefaultBackground, 1},
        {"DefaultLights", Environment::DefaultLights, 1},   {"DefaultProjection", Environment::DefaultProjection, 1},
        {"DefaultGravity", Environment::DefaultGravity, 1},
    };
    const std::string_view asked = name ? name : "";
    if (asked == "Update")
        return _environment && !_environment->IsPlaneUpdated();
    for (const auto& known : questions)
        if (asked == known.name)
            return AskEnvironment(known.question, known.answerWithout);
    return AskEnvironment(Environment::AnyAmbiance, 0);
}

int QRTSupport::IsGlowingActivated()
{
    return AskEnvironment(Environment::Glowing, 0);
}

int QRTSupport::IsSSAOActivated()
{
    return AskEnvironment(Environment::Occlusion, 0);
}
