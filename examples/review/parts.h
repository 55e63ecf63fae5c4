#pragma once

#include "looks/QRTGraphicAttributeSet.h"
#include "mathematics/QRTMathPoint.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCustomRep.h"

#include <vector>

class QRTGraphicMaterial;

struct Color
{
    int red, green, blue;
    int alpha = 255;
};

/// A flat ring or disc with an outline of any shape round its axis, which is z: gears, washers, flanges, shafts. Its faces
/// are shaded, its sharp edges drawn.
struct Profile
{
    std::vector<QRTMathPoint2Df> outline; ///< counter-clockwise round the axis
    float hole = 0;                       ///< radius; 0: none
    float bottom = 0, top = 1;
    bool isSmooth = false; ///< the outline is a curve, not a polygon
};
QRT3DCustomRep* MakePart(const Profile& profile, Color color);

std::vector<QRTMathPoint2Df> GetCircle(float radius, int points = 64);
std::vector<QRTMathPoint2Df> GetGear(int teeth, float pitchRadius, float toothHeight);

/// A tube through these points, round at its bends.
QRT3DCustomRep* MakePipe(const std::vector<QRTMathPointf>& corners, float radius, float bend, Color color);

/// The distance between two points, drawn and written this far beside them.
QRT3DCustomRep* MakeDimension(const QRTMathPointf& from, const QRTMathPointf& to, const QRTMathVectorf& aside);

/// Metal with the fine lines of a brush along x. It lies on the surfaces from above, wherever they stand.
QRTGraphicMaterial* MakeBrushedMetal();

/// A bag that places a part; parts may stand in many of them.
QRT3DBagRep* Place(QRT3DRep* part, const QRTMathVectorf& position, float turn = 0);
