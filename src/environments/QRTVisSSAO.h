#pragma once

#include "basics/QRTVizBaseIUnknown.h"
#include "environments/QRTVisDynamicRenderingQualityData.h"
#include "environments/QRTVisSSAOGIEnvData.h"
#include "images/QRTTextureTypes.h"
#include "looks/HeldMaterial.h"
#include "system/QRTRef.h"

#include <vector>

class QRTFrameData;
class QRTVisuContext;
class QRTVisuTexture;
struct QRTVisInfiniteSSAOUpdateData;

/// The shade that parts throw on what lies near them: worked out from a picture of depths and one of normals in one step, or
/// in three with smoothing. Each sample of a jittered picture has its own, which waits for it and is shown in one more step:
/// narrow gaps come and go from sample to sample.
class QRTVisSSAO : public QRTVizBaseIUnknown
{
public:
    static QRTVisSSAO* Create(const QRTVisSSAOGIEnvData& data);
    /// For while something moves: null when there is to be none then, and the other one where the quality allows that.
    static QRTVisSSAO* Create(const QRTVisSSAOGIEnvData& data, const QRTVisSSAOQualityData& quality, QRTVisSSAO* still);
    ~QRTVisSSAO() override;
    const QRTVisSSAOGIEnvData& GetData() const { return _data; }
    bool HasPlaneInMap() const { return _data._usePlane; }

    void InitFrameData(const QRTFrameData& frame, QRTVisInfiniteSSAOUpdateData& update); ///< the scene's thread
    void UpdateFromFrameData(const QRTVisInfiniteSSAOUpdateData& update);

    int GetNumStep() const { return (_data._blur ? 3 : 1) + _isJittered; }
    int GetStep() const { return _step; }
    void ResetStep() { _step = 0; }
    void NextStep() { ++_step; }
    /// Of the map that the step makes: one that waits for the picture is shade alone.
    QRTTextureFormat GetMapFormat() const
    {
        return _isJittered && _step + 2 == GetNumStep() ? QRTTextureGrey : QRTTextureRGBA;
    }
    QRTGraphicMaterial* GetMaterial() const;                                         ///< of the step
    QRTGraphicMaterial* GetNormalAlphaMapMaterial() const { return _normals.Get(); } ///< for the picture of normals

    /// Each main view has maps of its own, in the order in which they are drawn, and for each sample a shade.
    void ChooseView(unsigned number, unsigned sample);
    void SetZMapTexture(QRTVisuTexture* texture);
    void SetNormalAlphaMapTexture(QRTVisuTexture* texture);
    void SetSSAOMapTexture(QRTVisuTexture* texture);
    QRTVisuTexture* GetNormalAlphaMapTexture() const;
    QRTVisuTexture* GetSSAOMapTexture() const;

    int Bind(QRTVisuContext* context, int width, int height); ///< 0: this step can't be drawn
    void UnBind(QRTVisuContext* context);
    void CleanAfterDraw();

private:
    static constexpr int MostSteps = 4;
    enum Map { Depths, Normals, Shade, MapCount };

    explicit QRTVisSSAO(const QRTVisSSAOGIEnvData& data);
    void SetMap(Map map, QRTVisuTexture* texture);
    QRTVisuTexture* GetMap(int map) const;
    std::size_t GetPlace(int map) const { return map == Shade ? Shade + _sample : map; }

    const QRTVisSSAOGIEnvData _data;
    std::vector<std::vector<QRTRef<QRTVisuTexture>>> _maps; // of each view; the shades of further samples come last
    unsigned _view = 0, _sample = 0;
    QRTInternal::HeldMaterial _materials[MostSteps], _normals;
    int _step = 0, _projection = -1;
    bool _isSmooth = false, _isJittered = false;
    float _radius = 1;
};
