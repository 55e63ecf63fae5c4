#include "card/QRTVisuTexture.h"
#include "opengl/QRTGLContext.h"
#include "opengl/QRTGLRender.h"
#include "opengl/SupportPicture.h"
#include "renders/QRTDataShadowMapping.h"
#include "support/QRTSupport.h"

#include <algorithm>

namespace QRTInternal {

/// Once all surfaces are drawn. Edges and what stands in front of the scene keep their colours.
void QRTGLRender::BlendShadowOnScene()
{
    if (!_drawing || GetRenderMode() != Picture || !GetRenderShadowStage())
        return;
    _drawing->Flush();
    QRTGLContext& context = *_picture->GetContext();
    const Affine toScene = _drawing->GetSceneToEye().Inverse();
    for (int i = 0; QRTDataShadowMapping* const data = GetShadowMappingData(i); ++i) {
        QRTVisuTexture* const map = data->GetShadowTextureToModify();
        if (!map || data->GetNothingInLightFlag())
            continue;
        const QRT4x4Matrix modelView = data->GetModelviewMatrix(), projection = data->GetProjectionMatrix();
        const Affine sceneToLight = Affine::FromRows(modelView.GetMatrix());
        const Affine lightToEye = sceneToLight.Inverse() * _drawing->GetSceneToEye();
        const float* const seen = projection.GetMatrix();
        const bool isParallel = seen[15] == 1;
        int width, height;
        map->GetDimension(width, height);

        ShadowOverlay::Shadow shadow;
        std::copy_n(_drawing->GetProjection(), 16, shadow.projection.begin());
        shadow.toMap = (toScene * sceneToLight).Then(seen);
        const std::array<float, 3> place = lightToEye(0, 0, 0), behind = lightToEye(0, 0, 1);
        for (int k = 0; k < 3; ++k)
            shadow.light[k] = isParallel ? behind[k] - place[k] : place[k];
        shadow.light[3] = isParallel ? 0 : 1;
        const QRTVisColor& colour = data->GetShadowColor();
        shadow.colour = {colour.Red() / 255.f, colour.Green() / 255.f, colour.Blue() / 255.f, colour.Alpha() / 255.f};
        shadow.cell = 2 / std::min(seen[0], seen[5]) / static_cast<float>(width);
        shadow.map = map->Bind(&context);
        map->UnBind(&context);
        context.GetShadows().Draw(_picture->GetPicture(), shadow);
    }
}

} // namespace QRTInternal
