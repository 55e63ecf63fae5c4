/*
 * Counts the pixels that pass between two calls of Count, and lets Sort bind the nearest depths
 * for the shaders only where these are many. Copying depths and fading are handed on to the
 * picture and the crowded lines, which Set must have given before.
 */
#include "opengl/batches/FacesOfTubes.h"

#include "opengl/batches/ShapePrograms.h"
#include "opengl/shaders/ShaderTexts.h"
#include "opengl/targets/CrowdedLines.h"
#include "opengl/targets/Picture.h"

namespace QRTInternal {

FacesOfTubes::FacesOfTubes()
{
    glGenQueries(1, &_pixels);
    // An empty count gives the query a result, so that Sort may ask before anything was drawn.
    Count(true); // none yet
    Count(false);
}

FacesOfTubes::~FacesOfTubes()
{
    glDeleteQueries(1, &_pixels);
}

void FacesOfTubes::Set(Picture* picture, ScreenQuad* quad, CrowdedLines* crowds)
{
    _picture = picture;
    _quad = quad;
    _crowds = crowds;
}

GLuint FacesOfTubes::CopyDepths()
{
    return _picture->CopyDepths(*_quad, true);
}

bool FacesOfTubes::BeginFading(DrawState::Stencil& stencil)
{
    // Rods begin only once the picture has begun. Without crowds the answer is false, and
    // EndFading, which needs them, must not follow.
    return _crowds && _picture->BeginFading() && _crowds->BeginRods(stencil);
}

void FacesOfTubes::EndFading(const View& view)
{
    _picture->Fade(*_crowds, true, view);
}

void FacesOfTubes::Count(bool on)
{
    if (on)
        glBeginQuery(GL_SAMPLES_PASSED, _pixels);
    else
        glEndQuery(GL_SAMPLES_PASSED);
}

bool FacesOfTubes::Sort(GLuint depths)
{
    // A quarter of the picture: 518400 pixels of 1920 by 1080.
    const int width = _picture->GetWidth(), height = _picture->GetHeight(), many = width * height / 4;
    GLint isKnown = 0, pixels = 0;
    // Asking first avoids waiting for the card. A count that is not ready is taken as zero.
    glGetQueryObjectiv(_pixels, GL_QUERY_RESULT_AVAILABLE, &isKnown);
    if (isKnown)
        glGetQueryObjectiv(_pixels, GL_QUERY_RESULT, &pixels);
    if (pixels < many)
        return false;
    BindForLong(SeenTextureUnit, _nearest.Find(depths, width, height));
    return true;
}

} // namespace QRTInternal
