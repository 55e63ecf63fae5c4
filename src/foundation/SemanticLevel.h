#pragma once

#include "foundation/QRTRep.h"

namespace QRTInternal {

/// The level of all reps, for as long as the scope lasts: how much those that stand for a file read when they are walked.
class SemanticLevel
{
public:
    static constexpr QRTVizSemanticLevel Everything = 6, AsItIs = -1;

    explicit SemanticLevel(QRTVizSemanticLevel level) : _former(QRTRep::GetSemanticLevel())
    {
        QRTRep::SetSemanticLevel(level);
    }
    SemanticLevel(const SemanticLevel&) = delete;
    SemanticLevel& operator=(const SemanticLevel&) = delete;
    ~SemanticLevel() { QRTRep::SetSemanticLevel(_former); }

private:
    const QRTVizSemanticLevel _former;
};

} // namespace QRTInternal
