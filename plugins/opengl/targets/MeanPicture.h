#pragma once

#include "opengl/targets/PictureBuffers.h"

namespace QRTInternal {

class ScreenQuad;

/// The mean of several pictures that are drawn one after the other, each by a part of a pixel aside.
class MeanPicture
{
public:
    void Delete();
    void Add(GLuint colours, int number, int count, const PictureForm& form,
             ScreenQuad& quad); ///< another frame is bound then
    void Draw(int count, const PictureForm& form, ScreenQuad& quad) const;

    bool IsShown() const { return _isShown; }
    void Forget() { _isShown = false; }
    void Save() { _isSaved = _isShown; }
    void Restore() { _isShown = _isSaved; }

private:
    GLuint _frame = 0, _sum = 0; ///< a texture
    bool _isShown = false, _isSaved = false;
};

} // namespace QRTInternal
