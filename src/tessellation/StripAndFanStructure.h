#pragma once

/// A mesh as callers exchange it (,). Three floats a vertex; indices are places of its x among them.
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
int MakeStripAndFan(const StripAndFanStructure*, StripAndFanStructure** made); ///< 1: made
void ClearStripAndFanStructure(StripAndFanStructure**);
int MakeLods(const StripAndFanStructure*, int* levelCount, const double* ratios, double* sag, int computeSag,
             double** errors, StripAndFanStructure*** levels);
void ClearLods(StripAndFanStructure*** levels, double** errors, int levelCount);
