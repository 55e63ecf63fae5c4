/*
 * Keeps depths from before lines were drawn, by taking over the caller's buffers or copying from
 * them. Expect asks for them, the next PutAside fulfils that once, and Get answers them until they
 * are forgotten. Those with glass count only in the part they were found for.
 */
#include "opengl/targets/KeptFaces.h"

#include "opengl/gl/DrawState.h"

#include <utility>

namespace QRTInternal {

void KeptFaces::Delete()
{
    _faces.Delete();
    _withGlass.Delete();
    _areDue = _areKept = _areSavedKept = false;
}

bool KeptFaces::PutAside(PictureBuffers& copy, const PictureForm& form)
{
    if (!std::exchange(_areDue, false))
        return false;
    _areSavedKept = false; // theirs are gone
    // New faces without glass make older glass depths of the same part void.
    if (std::exchange(_isGlassFound, false))
        _glassPart = CardState::Get().part;
    else if (_glassPart == CardState::Get().part)
        _glassPart = {};
    // Made before the swap, so that the caller gets a frame in return.
    if (!copy.frame || (!_faces.frame && !_faces.Make(form.GetPlain())))
        return true;
    if (std::exchange(_areKept, true)) // by another view of the picture
        CopyPixels(copy.frame, _faces.frame, form, GL_DEPTH_BUFFER_BIT);
    else
        std::swap(copy, _faces);
    return true;
}

GLuint KeptFaces::GetWithGlass() const
{
    return _areKept && _glassPart == CardState::Get().part ? _withGlass.depths : 0;
}

PictureBuffers* KeptFaces::FindGlass(const PictureForm& form)
{
    if (_withGlass.frame || _withGlass.Make(form.GetPlain()))
        return &_withGlass;
    _withGlass.Delete();
    return nullptr;
}

} // namespace QRTInternal
