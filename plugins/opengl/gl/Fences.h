#pragma once

#include "opengl/gl/GL.h"

namespace QRTInternal {

/// The software renderer frees the fence of what it drew as soon as that is done, while one of its threads may still be leaving it:
/// on a busy machine it then writes into memory that others have by now. So each fence is held a while longer. It begins another one
/// wherever what it draws into changes. Renderers on a card need none of this.

void HoldFence();                            ///< of what was drawn last
void BindFrame(GLenum target, GLuint frame); ///< in place of glBindFramebuffer
void EndFence(GLsync fence);                 ///< in place of glDeleteSync

} // namespace QRTInternal
