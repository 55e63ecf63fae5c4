#pragma once

#include "foundation/QRTRep.h"

#include <utility>

namespace QRTInternal {

/// The level of all reps for this thread, for as long as the scope lasts: how much those that stand for a file read when they
/// are walked. Other threads keep theirs.
class SemanticLevel
{
public:
    static constexpr QRTVizSemanticLevel Everything = 6, AsItIs = -1;

    explicit SemanticLevel(QRTVizSemanticLevel level) : _former(std::exchange(_here, level)) {}
    SemanticLevel(const SemanticLevel&) = delete;
    SemanticLevel& operator=(const SemanticLevel&) = delete;
    ~SemanticLevel() { _here = _former; }

    static QRTVizSemanticLevel GetHere(QRTVizSemanticLevel ofProcess) { return _here == None ? ofProcess : _here; }

private:
    static constexpr QRTVizSemanticLevel None = -1000;
    static inline thread_local QRTVizSemanticLevel _here = None;

    const QRTVizSemanticLevel _former;
};

} // namespace QRTInternal
