#pragma once

#include "opengl/gl/GL.h"

namespace QRTInternal {

/// What a query of that kind finds while something is drawn. It waits for the card.
template <class Draw>
GLuint Count(GLenum kind, const Draw& draw)
{
    GLuint query, count = 0;
    glGenQueries(1, &query);
    glBeginQuery(kind, query);
    draw();
    glEndQuery(kind);
    glGetQueryObjectuiv(query, GL_QUERY_RESULT, &count);
    glDeleteQueries(1, &query);
    return count;
}

} // namespace QRTInternal
