#pragma once

/// How the graphics driver runs shaders: 0 not at all, 2 by programs, 128 as the environment variable QRTSHADER wants it.
/// Worked out on the first call and kept.
int ShaderPossible();
