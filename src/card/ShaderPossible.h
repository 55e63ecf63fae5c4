#pragma once

/// Not 0 when the graphics driver can run shaders; worked out on the first call and kept.
int ShaderPossible();
