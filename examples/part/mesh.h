#pragma once

#include "solids.h"

#include <string>

/// The triangles of an STL or OBJ file. None: it can't be read, or has none.
///
///     viewer->AddRep(MakeBody(ReadMesh("bracket.stl"), {200, 130, 60}));
Triangles ReadMesh(const std::string& path);
