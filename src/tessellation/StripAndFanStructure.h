#pragma once

/// A mesh as callers exchange it. Three floats a vertex; indices are places of its x among them. Arrays that the library
/// makes are ended by its functions.
struct StripAndFanStructure
{
    float* vertices = nullptr;
    int verticesSize = 0; ///< floats
    float* normals = nullptr;
    int normalsSize = 0;
    float* textureCoordinates = nullptr; ///< null: none
    int nbTriangles = 0;
    int* triangles = nullptr;
    int nbStrips = 0;
    int* stripLengths = nullptr;
    int* strips = nullptr;
    int nbFans = 0;
    int* fanLengths = nullptr;
    int* fans = nullptr;
};

/// The same surface, with vertices that lie together joined, and neighbours in strips and fans where their normals agree.
int MakeStripAndFan(const StripAndFanStructure* mesh, StripAndFanStructure** made); ///< 1: made
void ClearStripAndFanStructure(StripAndFanStructure** mesh);

/// Coarser and coarser meshes. `ratios`: the shares of the triangles that go, rising. `sag`: how far the mesh lies from what
/// it stands for, or with `computeSag` an estimate of that, which comes back. 1: there is a level; `levelCount` tells how
/// many, `errors` how far each lies away on average.
int MakeLods(const StripAndFanStructure* mesh, int* levelCount, const double* ratios, double* sag, int computeSag,
             double** errors, StripAndFanStructure*** levels);
void ClearLods(StripAndFanStructure*** levels, double** errors, int levelCount);
