#pragma once

#include "opengl/gl/DrawState.h"
#include "opengl/targets/NearestDepths.h"

namespace QRTInternal {

class CrowdedLines;
class Picture;
class ScreenQuad;
struct View;

/// Thin cylinders come as lines once the faces of their list are there. They ask the planes of these, and grow faint where they crowd.
class FacesOfTubes
{
public:
    FacesOfTubes();
    FacesOfTubes(const FacesOfTubes&) = delete;
    FacesOfTubes& operator=(const FacesOfTubes&) = delete;
    ~FacesOfTubes();

    /// Null: no more, and without crowds they don't grow faint.
    void Set(Picture* picture, ScreenQuad* quad, CrowdedLines* crowds);
    bool AreKnown() const { return _picture != nullptr; }

    GLuint CopyDepths();                           ///< 0: the card has no room
    bool BeginFading(DrawState::Stencil& stencil); ///< see CrowdedLines::BeginRods
    void EndFading(const View& view);
    /// Where they take many pixels it pays to find those that lie well before all faces.
    bool Sort(GLuint depths);
    void Count(bool on); ///< the pixels of what is drawn in between

private:
    Picture* _picture = nullptr;
    ScreenQuad* _quad = nullptr;
    CrowdedLines* _crowds = nullptr;
    NearestDepths _nearest; ///< before which they need no test
    GLuint _pixels = 0;     ///< a query: how many they had when they were drawn last
};

} // namespace QRTInternal
