#pragma once

#include "opengl/gl/PixelRectangle.h"
#include "opengl/targets/PictureBuffers.h"

namespace QRTInternal {

/// The depths of faces as they were before lines came, which stand before these: for who draws over lines later, also over the finished
/// picture. And the same with glass, where marks stand on that.
class KeptFaces
{
public:
    void Delete();
    void Forget() { _areKept = false; }
    void Save() { _areSavedKept = _areKept; }
    void Restore() { _areKept = _areSavedKept; }

    void Expect() { _areDue = true; }
    /// If they are expected: takes the last copy of depths, in the part that is drawn into. What the copy holds then isn't defined, and
    /// another frame is bound. False: they aren't.
    bool PutAside(PictureBuffers& copy, const PictureForm& form);

    // Textures. 0: there were no such lines
    GLuint Get() const { return _areKept ? _faces.depths : 0; }
    GLuint GetWithGlass() const;

    PictureBuffers* FindGlass(const PictureForm& form); ///< what its depths are drawn into. Null: the card has no room
    void SetGlassFound() { _isGlassFound = true; }

private:
    PictureBuffers _faces, _withGlass; ///< made when somebody needs them
    PixelRectangle _glassPart;         ///< where it belongs to the faces that are kept
    bool _areDue = false, _areKept = false, _areSavedKept = false, _isGlassFound = false;
};

} // namespace QRTInternal
