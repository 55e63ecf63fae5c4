/*
 * Brings the infinite environment of a frame up to date in two steps that share one update record.
 * Geometry hands the record to the environment together with the frame; Drawing applies it as
 * constant data and then draws the shadows on the ground, so Geometry has to come first in a
 * frame. The effect passes are also entered here under their class names, each with a function
 * that makes one from a support, a name and a number.
 */
#include "effects/QRTPassUpdateEnvironment.h"

#include "effects/EnterEffectPasses.h"
#include "effects/GroundShadows.h"
#include "effects/QRTPassBlendShadow.h"
#include "effects/QRTPassComputeSprites.h"
#include "effects/QRTPassDrawMap.h"
#include "effects/QRTPassGlowing.h"
#include "effects/QRTPassHighlight.h"
#include "effects/QRTPassMirroringTexture.h"
#include "effects/QRTPassOcclusionCulling.h"
#include "effects/QRTPassOcclusionDrawing.h"
#include "effects/QRTPassSSAO.h"
#include "effects/QRTPassShadowMap.h"
#include "effects/QRTPassSmoothTexture.h"
#include "environments/QRTVisInfiniteEnvUpdateData.h"
#include "environments/l_QRTVisInfiniteEnvironment.h"
#include "frames/EnteredPasses.h"
#include "frames/QRTFrameData.h"
#include "support/QRTSupport.h"
#include "support/l_QRTSupport.h"

QRTPassUpdateEnvironment::QRTPassUpdateEnvironment(QRTSupport* support, int step, const char* name)
    : QRTPass(support, name), _step(step)
{
    // Only the drawing step asks for the graphics context; Geometry leaves both lists as they are
    // and does not wait for it.
    if (!support || step != Drawing)
        return;
    _toLock.Append(QRTVisualizationResource::Context());
    _toUnlock.Append(QRTVisualizationResource::Context());
}

void QRTPassUpdateEnvironment::Execute(QRTFrameData* frame)
{
    // A null support, frame, environment or update record ends the pass without any work.
    l_QRTVisInfiniteEnvironment* const environment = _support && frame ? frame->GetInfiniteEnvironment() : nullptr;
    QRTVisInfiniteEnvUpdateData* const update = environment ? frame->GetInfiniteEnvUpdateData() : nullptr;
    if (!update)
        return;
    if (_step == Geometry)
        environment->UpdateFrameData(*frame, *update);
    else
        Draw(*frame, *update, *environment);
}

void QRTPassUpdateEnvironment::Draw(const QRTFrameData& frame, const QRTVisInfiniteEnvUpdateData& update,
                                    l_QRTVisInfiniteEnvironment& environment) const
{
    // This comes before the plane is fetched and its shadows are drawn, so that both work on the
    // state of this frame.
    environment.UpdateFromFrameData(update, frame.IsDynamicMode() || _support->GetLetter()->IsDrawnInHaste());
    _support->GetLetter()->SetShadowsDue(update.ground.mustDrawAgain || update.ground.isWithoutShadows);
    // The ground is plane 0; an environment without one gets no ground shadows.
    if (QRTVisInfinitePlane* const ground = environment.GetPlane(0))
        QRTInternal::DrawGroundShadows(*_support, frame, *ground, environment);
}

namespace {

/// Those that need no number.
template <class Pass>
void Enter(const char* className)
{
    // The lambda captures nothing: the class comes from the template argument, and the number is
    // dropped.
    QRTInternal::EnterPass(
        className, [](QRTSupport* support, const char* name, int) -> QRTPass* { return new Pass(support, name); });
}

} // namespace

void QRTInternal::EnterEffectPasses()
{
    // Here the number is the step, 0 for Geometry and 1 for Drawing; for the two shadow passes
    // below it is a light.
    EnterPass("QRTPassUpdateEnvironment", [](QRTSupport* support, const char* name, int step) -> QRTPass* {
        return new QRTPassUpdateEnvironment(support, step, name);
    });
    Enter<QRTPassMirroringTexture>("QRTPassMirroringTexture");
    // The texture name has to match the one under which QRTPassMirroringTexture leaves its
    // picture.
    EnterPass("QRTPassSmoothTexture", [](QRTSupport* support, const char* name, int) -> QRTPass* {
        return new QRTPassSmoothTexture("AdvancedMirroring", support, name);
    });
    Enter<QRTPassGlowing>("QRTPassGlowing");
    Enter<QRTPassHighlight>("QRTPassHighlight");
    Enter<QRTPassSSAO>("QRTPassSSAO");
    Enter<QRTPassOcclusionCulling>("QRTPassOcclusionCulling");
    Enter<QRTPassOcclusionDrawing>("QRTPassOcclusionDrawing");
    Enter<QRTPassDrawMap>("QRTPassDrawMap");
    Enter<QRTPassComputeSprites>("QRTPassComputeSprites");
    EnterPass("QRTPassShadowMap", [](QRTSupport* support, const char* name, int light) -> QRTPass* {
        return new QRTPassShadowMap(support, name, light);
    });
    EnterPass("QRTPassBlendShadow", [](QRTSupport* support, const char* name, int light) -> QRTPass* {
        return new QRTPassBlendShadow(support, name, static_cast<unsigned>(light));
    });
}
