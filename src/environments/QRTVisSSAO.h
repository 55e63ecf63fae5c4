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

/// The shade that parts throw on what lies near them. It is computed from a picture of depths and one of normals: in one step, or
/// in three with smoothing. Where a picture is the mean of several samples, each sample has a shade of its own, since narrow gaps
/// come and go from sample to sample. One more step then lays the shade over the sample.
class QRTVisSSAO : public QRTVizBaseIUnknown
{
public:
    static QRTVisSSAO* Create(const QRTVisSSAOGIEnvData& data);
    /// The shade while something moves. Null: there is none then. The answer is `still` where the quality allows that.
    static QRTVisSSAO* Create(const QRTVisSSAOGIEnvData& data, const QRTVisSSAOQualityData& quality, QRTVisSSAO* still);
    ~QRTVisSSAO() override;
    const QRTVisSSAOGIEnvData& GetData() const { return _data; }
    bool HasPlaneInMap() const { return _data._usePlane; }

    /// Call it in the scene's thread.
    void InitFrameData(const QRTFrameData& frame, QRTVisInfiniteSSAOUpdateData& update);
    void UpdateFromFrameData(const QRTVisInfiniteSSAOUpdateData& update);

    int GetNumStep() const { return (_data._blur ? 3 : 1) + _isJittered; }
    int GetStep() const { return _step; }
    void ResetStep() { _step = 0; }
    void NextStep() { ++_step; }
    /// The format of the map that the present step makes. A map that the last step lays over a sample is shade alone.
    QRTTextureFormat GetMapFormat() const
    {
        return _isJittered && _step + 2 == GetNumStep() ? QRTTextureGrey : QRTTextureRGBA;
    }
    QRTGraphicMaterial* GetMaterial() const; ///< the material of the present step
    QRTGraphicMaterial* GetNormalAlphaMapMaterial() const { return _normals.Get(); } ///< for the picture of normals

    /// Chooses the maps that are used now. Each main view has some of its own; views are numbered in the order in which they are
    /// drawn. Each sample has a shade of its own.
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
