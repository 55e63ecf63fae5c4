#pragma once

#include "opengl/gl/GL.h"

namespace QRTInternal {

class CrowdedLines;
class Painter;
class Picture;
class QRTGLStateMachine;
struct View;

/// The stencil tells which pixels a view may change, and which ones have edges that grow faint where they crowd.
class MarkedPixels
{
public:
    /// That a view may change, by their stencil, and what marks them then.
    struct Rule
    {
        GLenum test = GL_ALWAYS;
        GLint mark = 0;
        GLuint tested = 0, marked = 0; ///< bits of it
    };

    MarkedPixels(Painter& painter, QRTGLStateMachine& state) : _painter(painter), _state(state) {}

    void KeepTo(const Rule& rule); ///< until it is told others
    /// Of edges, in pixels. 0: none grow faint.
    void SetWidthOfFading(float width) { _width = width; }
    bool DoCrowdsFade() const { return _width > 0; }
    void BeginFading(Picture& picture);
    void EndFading(Picture& picture, CrowdedLines& crowds, const View& view);
    void ClearEdges();                              ///< those of views before
    void ForgetEdges() { _areEdgesMarked = false; } ///< the next picture has none yet

private:
    void Mark(GLuint more); ///< bits

    Painter& _painter;
    QRTGLStateMachine& _state;
    Rule _rule;
    float _width = 0;
    bool _areEdgesFading = false; ///< of this stream …
    bool _areEdgesMarked = false; ///< … and of the picture, perhaps by other views
};

} // namespace QRTInternal
