#include "effects/QRTPassUpdateEnvironment.h"

#include "effects/EnterEffectPasses.h"
#include "effects/GroundShadows.h"
#include "effects/QRTPassDrawMap.h"
#include "effects/QRTPassGlowing.h"
#include "effects/QRTPassHighlight.h"
#include "effects/QRTPassMirroringTexture.h"
#include "effects/QRTPassOcclusionCulling.h"
#include "effects/QRTPassOcclusionDrawing.h"
#include "effects/QRTPassSSAO.h"
#include "effects/QRTPassShadowMap.h"
#include "environments/QRTVisInfiniteEnvUpdateData.h"
#include "environments/l_QRTVisInfiniteEnvironment.h"
#include "frames/EnteredPasses.h"
#include "frames/QRTFrameData.h"
#include "support/QRTSupport.h"
#include "support/l_QRTSupport.h"

QRTPassUpdateEnvironment::QRTPassUpdateEnvironment(QRTSupport* support, int step, const char* name)
    : QRTPass(support, name), _step(step)
{
    if (!support || step != Drawing)
        return;
    _toLock.Append(QRTVisualizationResource::Context());
    _toUnlock.Append(QRTVisualizationResource::Context());
}

void QRTPassUpdateEnvironment::Execute(QRTFrameData* frame)
{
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
    environment.UpdateFromFrameData(update, frame.IsDynamicMode() || l_QRTSupport::IsDynamicMode());
    if (QRTVisInfinitePlane* const ground = environment.GetPlane(0))
        QRTInternal::DrawGroundShadows(*_support, frame, *ground, environment);
}

void QRTInternal::EnterEffectPasses()
{
    EnterPass("QRTPassUpdateEnvironment", [](QRTSupport* support, const char* name, int step) -> QRTPass* {
        return new QRTPassUpdateEnvironment(support, step, name);
    });
    EnterPass("QRTPassMirroringTexture", [](QRTSupport* support, const char* name, int) -> QRTPass* {
        return new QRTPassMirroringTexture(support, name);
    });
    EnterPass("QRTPassGlowing",
              [](QRTSupport* support, const char* name, int) -> QRTPass* { return new QRTPassGlowing(support, name); });
    EnterPass("QRTPassHighlight", [](QRTSupport* support, const char* name, int) -> QRTPass* {
        return new QRTPassHighlight(support, name);
    });
    EnterPass("QRTPassSSAO",
              [](QRTSupport* support, const char* name, int) -> QRTPass* { return new QRTPassSSAO(support, name); });
    EnterPass("QRTPassOcclusionCulling", [](QRTSupport* support, const char* name, int) -> QRTPass* {
        return new QRTPassOcclusionCulling(support, name);
    });
    EnterPass("QRTPassOcclusionDrawing", [](QRTSupport* support, const char* name, int) -> QRTPass* {
        return new QRTPassOcclusionDrawing(support, name);
    });
    EnterPass("QRTPassDrawMap",
              [](QRTSupport* support, const char* name, int) -> QRTPass* { return new QRTPassDrawMap(support, name); });
    EnterPass("QRTPassShadowMap", [](QRTSupport* support, const char* name, int light) -> QRTPass* {
        return new QRTPassShadowMap(support, name, light);
    });
}
