#pragma once

#include "hlr/LinesInBackground.h"
#include "hlr/QRTHLRCullingRender.h"
#include "hlr/QRTPassHLR.h"
#include "reps3d/QRT3DBagRep.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <chrono>
#include <cstdint>
#include <memory>
#include <vector>

// What the pass has from its engine. Private to its sources.

/// Of all that lines depend on, and of where they run. 0: nobody can tell.
struct QRTPassHLR::Fingerprints
{
    std::uint64_t lines = 0, places = 0;
};

/// Of a view. It stays until the next one, for windows that were covered.
struct QRTPassHLR::Result
{
    explicit Result(const QRT3DViewpoint& scene)
        : viewpoint(QRTRef<QRT3DViewpoint>::Take(static_cast<QRT3DViewpoint*>(scene.Clone())))
    {
        if (!scene.IsShowSpace()) {
            lines.SetShowMode(1, 0);
            others.SetShowMode(1, 0);
        }
    }
    Result(const Result&) = delete;
    Result& operator=(const Result&) = delete;
    ~Result()
    {
        for (QRTRep* placed : *others.GetChildren())
            placed->Empty(); // of a rep of the scene
        others.Destroy();
        lines.Destroy();
    }

    QRT3DBagRep &lines = *new QRT3DBagRep, &others = *new QRT3DBagRep;
    const QRTRef<QRT3DViewpoint> viewpoint; // as it was
    Fingerprints fingerprints;              // of what they were computed from
    bool hasRest = true;                    // something in the scene that needs no engine
    double seconds = 0;                     // that it took
};

/// What the engine works out in the background, for a frame that comes by itself.
struct QRTPassHLR::Awaited
{
    std::size_t number;             // of the scene
    std::unique_ptr<Result> result; // all but the lines
    std::unique_ptr<QRTInternal::LinesInBackground> lines;
    bool hasFollowers = false;   // other scenes of the window
    bool hasOtherColors = false; // by now
};

/// What serves one frame.
struct QRTPassHLR::Engine
{
    QRTHLRCullingRender lister;
    QRTInternal::LineTask task{}; // without a view: there is no engine, or no time for it
    double patience = 0;          // that is left, in seconds
    bool mayComeBack = false;
    bool isAtRest = false;    // the window came back by itself
    bool isHurried = false;   // it is only asked for what it knows
    double formerSeconds = 0; // that it took for the last frame
    const std::chrono::steady_clock::time_point start = std::chrono::steady_clock::now();
    std::size_t sceneCount = 0;
    std::vector<std::unique_ptr<Result>> former{}; // of the last frame, for scenes in which nothing has changed
};
