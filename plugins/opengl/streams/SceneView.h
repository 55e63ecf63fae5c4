#pragma once

#include "opengl/shaders/View.h"
#include "reps3d/QRTLeafLevels.h"

#include <array>
#include <span>
#include <vector>

namespace QRTInternal {

struct ViewPlace;

/// A light in the eye's frame.
struct SceneLight
{
    std::array<float, 3> place;  ///< of a directional one: the direction towards it
    std::array<float, 3> colour; ///< on matt surfaces …
    std::array<float, 3> shine;  ///< … and on shining ones
    std::array<float, 3> ambient = {0, 0, 0};
    bool isDirectional = true;
    int shadow = 0;        ///< see View
    bool isOfView = false; ///< of its viewer or ambiance, not a part of the scene
    std::array<float, 3> axis = {0, 0, 0};
    float cone = -2;                 ///< cosine of half its angle; below -1: it shines all around
    View::Four fades = {1, 0, 0, 0}; ///< always, with the distance, with its square; exponent in the cone
};

/// What the renders of one view tell all shaders of its scene: where the eye is, lights, planes and fences.
class SceneView
{
public:
    void Begin(const ViewPlace& place, float pixelScale); ///< pixels that stand for one of a screen

    const WayToEye& GetSceneToEye() const { return _sceneToEye; }
    View::Four
    GetPlaneInEye(const double* plane) const; ///< of the scene, by its equation: kept is where that is positive

    void SetFirstColours(const Vec3& highlight, const Vec3& foreground); ///< of lines, see View
    void SetGlow(float ofShine, float ofItself);                         ///< how strong it is, see View
    void SetMirror(const Vec3& normal, float offset);                    ///< see View
    void SetLeafView(const QRTLeafView& view);                           ///< in the frame of the scene
    void SetAmbientLight(float red, float green, float blue);
    void AddLight(const SceneLight& light); ///< of too many, the last ones of the scene are left out

    // In the eye's frame. Planes keep the side where they are positive, a fence the prism over its polygon.
    using Planes = std::vector<View::Four>;
    void SetFramePlanes(Planes planes);
    void PushFence(const Affine& toPolygon, const float* points, int count); ///< x, y; fences nest
    void PopFence();

    const View& Get() const { return _view; } ///< as it was updated last
    View& Change()                            ///< what others know of it
    {
        return _view;
    }
    bool HasChanged() const { return _hasChanged; }
    void Update(std::span<const double* const> planes); ///< further ones, of the scene

private:
    struct Fence
    {
        Affine toPolygon;
        std::vector<std::array<float, 2>> points;
    };

    void UpdateLights();
    void UpdatePlanes(std::span<const double* const> planes);
    void UpdateFences();

    View _view;
    bool _hasChanged = false;
    WayToEye _sceneToEye;
    std::array<float, 3> _ambientLight = {0, 0, 0};
    std::vector<SceneLight> _lights;
    Planes _framePlanes;
    std::vector<Fence> _fences;
};

} // namespace QRTInternal
