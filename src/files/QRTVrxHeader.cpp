/*
 * Gathers what is told about a scene ahead of the scene itself. SetRep does the work: it draws the
 * scene into a render that only measures, which gives the box, and then walks the tree for a
 * tolerance scale that holds for all parts. Lights and camera are copied on the way in and on the
 * way out, so callers and header never share one. The scene is only pointed to.
 */
#include "files/QRTVrxHeader.h"

#include "mathematics/QRTMathTransformation.h"
#include "renders/QRTCullingRender.h"
#include "renders/SceneBoxRender.h"
#include "reps3d/QRT3DBagRepWithToleranceScale.h"
#include "reps3d/QRT3DLightSourceRep.h"
#include "support/QRTSupport.h"
#include "system/As.h"
#include "threads/QRTMutex.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <mutex>
#include <utility>

QRTVrxHeader::QRTVrxHeader() = default;

// The member initialisers have run by now, so the assignment finds no lights and a null camera to
// end.
QRTVrxHeader::QRTVrxHeader(const QRTVrxHeader& other) : QRTVizBaseIUnknown(other)
{
    *this = other;
}

QRTVrxHeader& QRTVrxHeader::operator=(const QRTVrxHeader& other)
{
    // Without this test the lights and the camera would be ended below before they could be copied
    // from the same object.
    if (this == &other)
        return *this;
    _setting = other._setting;
    _version = other._version;
    _wireGaps = other._wireGaps;
    _edgeSmoothness = other._edgeSmoothness;
    _timeStamp = other._timeStamp;
    _k1TextMode = other._k1TextMode;
    _sensitiveMode = other._sensitiveMode;
    _sagMode3D = other._sagMode3D;
    _sagMode2D = other._sagMode2D;
    _sag3D = other._sag3D;
    _secondSag3D = other._secondSag3D;
    _sag2D = other._sag2D;
    _toleranceScale = other._toleranceScale;
    _box = other._box;
    _comment = other._comment;
    _rep = other._rep;
    // SetLightSources leaves the present lights alone when it is given none, so they have to go
    // first, or a header without lights would not pass that on. The camera below is released for
    // the same reason.
    EndLights();
    SetLightSources(other._lights.data(), static_cast<int>(other._lights.size()));
    if (_viewpoint)
        std::exchange(_viewpoint, nullptr)->Release();
    SetViewpoint(other._viewpoint);
    return *this;
}

QRTVrxHeader::~QRTVrxHeader()
{
    EndLights();
    if (_viewpoint)
        _viewpoint->Release();
}

// --- The scene ---------------------------------------------------------------------------------------------------------

void QRTVrxHeader::SetRep(QRTRep* rep)
{
    _rep = rep;
    // 0 stands for no scale found yet, which is how NoteScales knows the first one it meets.
    _toleranceScale = 0;
    if (!rep)
        return;
    Measure();
    NoteScales(*rep);
}

void QRTVrxHeader::Measure()
{
    constexpr int Size = 100;
    QRTSupport::MakeCharacterFont(); // without it marks aren't measured, and a program may never make a window
    const QRTSupport support(Size, Size, nullptr);
    QRTInternal::SceneBoxRender render(support, QRTMathTransformation());
    // Held until the function returns, so both the drawing and the reading of the box happen under
    // the lock.
    const std::lock_guard walk(QRTCullingRender::GetWalkLock());
    _rep->Draw(render, 0); // 1 would enter also what lies within the box that is known already
    // From here on GetBoundingBox answers 1, since it only looks whether there are corners.
    _box.resize(2);
    render.GetBoundingBox(_box[0], _box[1]);
}

/// False: there are several, so that none holds for the scene.
bool QRTVrxHeader::NoteScales(QRTRep& rep)
{
    // The first scale is kept and later ones are compared with it. With 2, 2 and 3 the third
    // differs, SeveralScales is stored and false goes up.
    if (const auto* const bag = QRTInternal::As<QRT3DBagRepWithToleranceScale>(&rep)) {
        float scale = 0;
        bag->GetToleranceScale(scale);
        if (_toleranceScale == 0)
            _toleranceScale = scale;
        if (_toleranceScale != scale) { // nor does one that is no number
            _toleranceScale = SeveralScales;
            return false;
        }
    }
    const list<QRTRep>* const children = rep.GetChildren();
    // all_of stops at the first false, so the rest of the tree isn't visited once two scales
    // differ, and nothing can overwrite the mark.
    return !children || std::ranges::all_of(*children, [this](QRTRep* child) { return NoteScales(*child); });
}

int QRTVrxHeader::GetBoundingBox(QRTMathPointf& lower, QRTMathPointf& upper) const
{
    if (_box.empty())
        return 0;
    lower = _box[0];
    upper = _box[1];
    return 1;
}

int QRTVrxHeader::GetToleranceScale(float& scale) const
{
    const bool areSeveral = _toleranceScale == SeveralScales;
    scale = areSeveral ? 0 : _toleranceScale;
    return areSeveral;
}

void QRTVrxHeader::Get3DSagInformations(int& mode, float& sag, float& second) const
{
    mode = _sagMode3D;
    sag = _sag3D;
    second = _secondSag3D;
}

void QRTVrxHeader::Get2DSagInformations(int& mode, float& sag) const
{
    mode = _sagMode2D;
    sag = _sag2D;
}

// --- What comes with it ------------------------------------------------------------------------------------------------

char* QRTVrxHeader::GetComment() const
{
    if (_comment.empty())
        return nullptr;
    // One more char for the terminating zero, which copy_n takes along.
    auto* const copy = new char[_comment.size() + 1];
    std::copy_n(_comment.c_str(), _comment.size() + 1, copy);
    return copy;
}

void QRTVrxHeader::SetComment(const char* text)
{
    // A std::string must not be assigned from a null pointer. Null and an empty text both read
    // back as null from GetComment.
    _comment = text ? text : "";
}

void QRTVrxHeader::EndLights()
{
    while (!_lights.empty()) {
        _lights.back()->Destroy();
        _lights.pop_back();
    }
}

void QRTVrxHeader::GetLightSources(QRT3DLightSourceRep**& lights, int& count) const
{
    count = static_cast<int>(_lights.size());
    // Without lights the array is null and the transform below has nothing to go through.
    // Otherwise the caller gets new lights as well as a new array, and has to end both.
    lights = _lights.empty() ? nullptr : new QRT3DLightSourceRep*[_lights.size()];
    std::ranges::transform(_lights, lights,
                           [](const QRT3DLightSourceRep* own) { return new QRT3DLightSourceRep(*own); });
}

void QRTVrxHeader::SetLightSources(QRT3DLightSourceRep* const* lights, int count)
{
    if (!lights || count < 1)
        return;
    std::vector<QRT3DLightSourceRep*> copies; // the given ones may be ours
    for (int i = 0; i < count; ++i)
        if (lights[i])
            copies.push_back(new QRT3DLightSourceRep(*lights[i]));
    EndLights();
    _lights = std::move(copies);
}

QRT3DViewpoint* QRTVrxHeader::GetViewpoint() const
{
    return _viewpoint ? new QRT3DViewpoint(*_viewpoint) : nullptr;
}

void QRTVrxHeader::SetViewpoint(const QRT3DViewpoint* viewpoint)
{
    if (!viewpoint)
        return;
    // Copied before the former camera is released, so the header's own camera may be passed in.
    auto* const copy = new QRT3DViewpoint(*viewpoint);
    copy->SetViewer(nullptr); // nobody shows it
    if (QRT3DViewpoint* const former = std::exchange(_viewpoint, copy))
        former->Release();
}
