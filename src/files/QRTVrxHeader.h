#pragma once

#include "basics/QRTVizBaseIUnknown.h"
#include "mathematics/QRTMathPoint.h"
#include "streams/QRTDescribeVrx.h"
#include "system/QRTMetaClass.h"

#include <string>
#include <vector>

class QRT3DLightSourceRep;
class QRT3DViewpoint;
class QRTRep;

/// What a scene file tells of its scene before it is read: its box, how finely it was tessellated, a comment, and lights
/// and a camera to look at it. Lights, camera and comment are its own copies.
class QRTVrxHeader : public QRTVizBaseIUnknown
{
    QRTDeclareClass(QRTVrxHeader, QRTVizBaseIUnknown)
    friend class QRTDmuAccess; // sags, gaps, smoothness, time and text mode have no setters

public:
    QRTVrxHeader();
    QRTVrxHeader(const QRTVrxHeader& other);
    QRTVrxHeader& operator=(const QRTVrxHeader& other);
    ~QRTVrxHeader() override;

    void SetRep(QRTRep* rep); ///< measures its scale, and its box without drawings
    int GetBoundingBox(QRTMathPointf& lower, QRTMathPointf& upper) const; ///< 0: there is none, nothing is written

    QRTSettingVrx GetSetting() const { return _setting; }
    int GetSetting(int mask) const { return _setting & mask; }
    void SetSetting(QRTSettingVrx setting) { _setting = setting; }
    int GetVersionNumber() const { return _version; }
    void SetVersionNumber(int version) { _version = version; }

    // How finely, in 3D and in 2D. Modes: -1 unknown, 0 in proportion, 1 fixed
    int GetSagMode() const { return _sagMode3D; }
    void SetSagMode(int mode) { _sagMode3D = mode; }
    void Get3DSagInformations(int& mode, float& sag, float& second) const;
    void Get2DSagInformations(int& mode, float& sag) const;

    int GetWireGaps() const { return _wireGaps; }
    int GetEdgeSmoothness() const { return _edgeSmoothness; }
    int GetTimeStamp() const { return _timeStamp; }
    int GetK1TextMode() const { return _k1TextMode; }
    int GetSensitiveMode() const { return _sensitiveMode; }

    int GetToleranceScale(float& scale) const; ///< 1: its parts have several, and 0 is answered. 0: none has any
    void SetToleranceScale(float scale) { _toleranceScale = scale; }

    char* GetComment() const; ///< for delete[]; null: none
    void SetComment(const char* text);
    void GetLightSources(QRT3DLightSourceRep**& lights, int& count) const; ///< copies, in an array for delete[]
    void SetLightSources(QRT3DLightSourceRep* const* lights, int count);   ///< none given: those there stay
    QRT3DViewpoint* GetViewpoint() const;                                  ///< a copy; null: none
    /// Null changes nothing. Files keep what its picture shows, and its gravity.
    void SetViewpoint(const QRT3DViewpoint* viewpoint);

private:
    static constexpr float SeveralScales = -1;

    void EndLights();
    void Measure();
    bool NoteScales(QRTRep& rep);

    QRTSettingVrx _setting{};
    int _version = 0, _wireGaps = 0, _edgeSmoothness = 0, _timeStamp = 0, _k1TextMode = 0, _sensitiveMode = 0;
    int _sagMode3D = -1, _sagMode2D = -1;
    float _sag3D = 0, _secondSag3D = 0, _sag2D = 0, _toleranceScale = 0;
    std::vector<QRTMathPointf> _box; // two corners, or none
    std::string _comment;
    std::vector<QRT3DLightSourceRep*> _lights;
    QRT3DViewpoint* _viewpoint = nullptr;
    QRTRep* _rep = nullptr; // the host's
};

/// S_OK: the file's curves and surfaces were made as finely as this session would make them.
HRESULT CompareVrxHeaderWithSession(QRTVrxHeader* header);
