#pragma once

/// Model units of the session against the standard ones. Files keep it as a float: compare it as one.
struct QRTGeometrySessionScale
{
    static double GetSessionScale(); ///< 1 at first
    static int IsStandardScaleSession();
    static void SetSessionScale(double scale); ///< for the program, before it reads scenes
};
