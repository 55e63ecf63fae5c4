/*
 * Changes what surrounds the scene, its ambiances and the ground plane, and answers questions
 * about it. All of it goes through the surroundings that the support holds. A change to the
 * ambiances is mostly followed by an Update of the surroundings, in that order, so that the update
 * sees the new state. Code that only invalidates or asks looks for the ambiances with
 * FindAmbiances, which may answer null, and then does nothing or gives a neutral answer.
 */
#include "environments/QRTVisDynamicRenderingQualityData.h"
#include "environments/QRTVisInfiniteEnvironmentStack.h"
#include "support/QRTSupport.h"
#include "support/l_QRTSupport.h"

// What surrounds the scene.

// --- Ambiances -------------------------------------------------------------------------------------------------------

void QRTSupport::SetInfiniteEnvironment(const QRTString& name)
{
    // GetAmbiances answers a reference, so the setters need no test for null, unlike the callers
    // of FindAmbiances.
    _surroundings.GetAmbiances().SetInfiniteEnvironment(name);
    _surroundings.Update();
}

void QRTSupport::SetInfiniteEnvironment(QRTVisInfiniteEnvironment* ambiance)
{
    _surroundings.GetAmbiances().SetInfiniteEnvironment(ambiance);
    _surroundings.Update();
}

void QRTSupport::PushInfiniteEnvironment(const QRTString& name)
{
    _surroundings.GetAmbiances().PushInfiniteEnvironment(name);
    _surroundings.Update();
}

void QRTSupport::PopInfiniteEnvironment()
{
    _surroundings.GetAmbiances().PopInfiniteEnvironment();
    _surroundings.Update();
}

void QRTSupport::PushOverloadInfiniteEnvironment(QRTVisInfiniteEnvironmentOverload* overload)
{
    _surroundings.GetAmbiances().PushOverloadInfiniteEnvironment(overload);
    _surroundings.Update();
}

// Takes the overload to remove as an argument, whereas PopInfiniteEnvironment takes none.
void QRTSupport::PopOverloadInfiniteEnvironment(QRTVisInfiniteEnvironmentOverload* overload)
{
    _surroundings.GetAmbiances().PopOverloadInfiniteEnvironment(overload);
    _surroundings.Update();
}

void QRTSupport::CloneInfiniteEnvironment(const QRTSupport& other)
{
    // A support that is given itself keeps its ambiances as they are.
    if (this != &other)
        _surroundings.TakeAmbiancesOf(other._surroundings);
}

void QRTSupport::InvalidInfiniteEnv()
{
    // Without ambiances there is nothing out of date, so none are asked for with GetAmbiances
    // here.
    if (auto* const ambiances = _surroundings.FindAmbiances())
        ambiances->Invalidate();
}

void QRTSupport::SetDynamicRenderingQuality(const QRTVisDynamicRenderingQualityData& quality)
{
    // The quality is stored before the ambiances are invalidated, so that whatever is made anew
    // finds the new value.
    _letter->SetDynamicRenderingQuality(quality);
    InvalidInfiniteEnv();
}

// --- The ground ------------------------------------------------------------------------------------------------------

void QRTSupport::ActivateGridPlane(int on, const QRTMathDirectionf& normal, const QRTMathDirectionf& mainDirection)
{
    _surroundings.GetAmbiances().ActivateGridPlane(on, normal, mainDirection);
    _surroundings.Update();
}

void QRTSupport::ModifyGridPlane(int isAutomatic, QRTMathPointf origin, float radius)
{
    _surroundings.GetAmbiances().ModifyGridPlane(isAutomatic, origin, radius);
    _surroundings.Update();
}

void QRTSupport::LockGridPlaneAutoPosition(int on)
{
    _surroundings.GetAmbiances().LockGridPlaneAutoPosition(on);
}

void QRTSupport::UpdateGridPlane()
{
    auto* const ambiances = _surroundings.FindAmbiances();
    if (!ambiances)
        return;
    // Position and shadows are both marked, as shadows that fall on the ground depend on where it
    // lies.
    ambiances->InvalidPosition();
    ambiances->InvalidShadows();
}

int QRTSupport::IsGridPlaneActivated() const
{
    const auto* const ambiances = _surroundings.FindAmbiances();
    // Gives 0 without ambiances, and otherwise 1 or 0, whatever other number the ambiances may
    // answer.
    return ambiances && ambiances->IsGridPlaneActivated();
}

// --- Questions -------------------------------------------------------------------------------------------------------

QRTVisInfiniteEnvironment* QRTSupport::GetCloneOfInfiniteEnvironment()
{
    auto* const ambiances = _surroundings.FindAmbiances();
    // Null when there are no ambiances, so the caller has to test the answer.
    return ambiances ? ambiances->GetCloneOfInfiniteEnvironment() : nullptr;
}

const QRTString& QRTSupport::GetInfiniteEnvironmentRootName() const
{
    // Static because a reference to it is returned, which must outlive the call.
    static const QRTString none;
    const auto* const ambiances = _surroundings.FindAmbiances();
    return ambiances ? ambiances->GetInfiniteEnvironmentRootName() : none;
}

int QRTSupport::IsEnvironmentActivated(const char* name)
{
    return _surroundings.Ask(name);
}

int QRTSupport::IsGlowingActivated()
{
    return _surroundings.Ask(QRTVisInfiniteEnvironmentStack::Glowing, 0);
}

int QRTSupport::IsSSAOActivated()
{
    return _surroundings.Ask(QRTVisInfiniteEnvironmentStack::Occlusion, 0);
}
