#pragma once

// OpenGL 3.3 core, from the dispatch library that finds the card's own driver.
#define GL_GLEXT_PROTOTYPES
#include <GL/glcorearb.h>
