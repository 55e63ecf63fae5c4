/*
 * Cuts along the three planes of a corner, each spanned by two of its axes. The public class keeps
 * its values in a TrihedronLetter, which works out three sections, each bounded by the other two
 * planes. Setters copy the corner, change the copy and make a new letter from it, so frozen copies
 * that share the old letter stay as they were.
 */
#include "clipping/QRTVisClippingTrihedron.h"

#include "clipping/l_QRTVisClippingGeom.h"

#include <algorithm>
#include <array>
#include <cmath>

using namespace QRTInternal;

namespace {

struct TrihedronCorner
{
    QRTMathPointf origin;
    std::array<QRTMathDirectionf, 3> axes;
    int orientation = 0;
};

class TrihedronLetter : public l_QRTVisClippingGeom
{
public:
    explicit TrihedronLetter(const TrihedronCorner& corner) : corner(corner) { AddSections(); }

    int GetSectionCount() const override { return 3; }
    /// Else a corner far from the origin would lie outside of what is divided.
    unsigned GetBiggestCoordinate() const override
    {
        const QRTMathPointf& at = corner.origin;
        return static_cast<unsigned>(std::min(std::max({std::abs(at.x), std::abs(at.y), std::abs(at.z)}), 4e9f));
    }

    std::vector<Polygon> GetSheet(double reach) const override
    {
        // One plane that can't cut spoils the whole corner, so there is no sheet with just two of
        // the quarters.
        if (!std::ranges::all_of(_sections, &Section::IsCutting))
            return {};
        std::vector<Polygon> sheet;
        const QRTMathPoint origin(corner.origin);
        for (int i = 0; i < 3; ++i) {
            const QRTMathVector a = GetAxis((i + 1) % 3), b = GetAxis((i + 2) % 3);
            // The quarter between axes a and b, with its far corner halfway between them. For a
            // along x, b along y and a reach of 10 the points are (0, 0), (10, 0), (7.07, 7.07)
            // and (0, 10).
            sheet.push_back({origin, origin + a * reach, origin + QRTMathDirection(a + b) * reach, origin + b * reach});
        }
        return sheet;
    }

    std::vector<int> GetLevels(std::span<const QRTMathPoint> points, double) const override
    {
        std::vector<int> levels;
        const int inside = corner.orientation > 0 ? 1 : -1;
        for (const QRTMathPoint& point : points) {
            const QRTMathVector way = point - QRTMathPoint(corner.origin);
            // Multiplying by inside undoes the sign of the orientation, so the test is the same
            // for both signs. A positive orientation gives 1 within the corner and 0 outside, a
            // negative one -1 and 0. A point on a plane counts as outside.
            const auto isInwards = [&](const Section& section) { return section.towardsRemoved * way * inside > 0; };
            levels.push_back(std::ranges::all_of(_sections, isInwards) ? inside : 0);
        }
        return levels;
    }

    const TrihedronCorner corner;

private:
    QRTMathVector GetAxis(int i) const { return {corner.axes[i].x, corner.axes[i].y, corner.axes[i].z}; }
    void AddSections();
};

/// Section i lies across axis i. The axes may be left-handed.
void TrihedronLetter::AddSections()
{
    if (corner.orientation == 0)
        return;
    const QRTMathPoint origin(corner.origin);
    const std::array<QRTMathVector, 3> axes = {GetAxis(0), GetAxis(1), GetAxis(2)};
    std::array<QRTMathVector, 3> inwards; // the side of each plane where its axis points to
    for (int i = 0; i < 3; ++i) {
        // The cross product points along axis i only if the axes are right-handed, so it is turned
        // round where needed. For x, y and -z, x ^ y is (0, 0, 1); its product with -z is -1, so
        // it becomes (0, 0, -1).
        inwards[i] = axes[(i + 1) % 3] ^ axes[(i + 2) % 3];
        if (inwards[i] * axes[i] < 0)
            inwards[i] = -inwards[i];
    }
    // Needs a loop of its own, as the limits of each section use the inward sides of the other
    // two.
    for (int i = 0; i < 3; ++i) {
        Section section;
        section.plane.SetOrigin(origin);
        // Fails if the two axes span no plane, for example when they are parallel. The section is
        // added all the same, so section i still belongs to axis i.
        if (section.plane.SetVectors(axes[(i + 1) % 3], axes[(i + 2) % 3]) == S_OK)
            section.towardsRemoved = QRTMathDirection(inwards[i]) * (corner.orientation > 0 ? 1.0 : -1.0);
        // Leaves of each plane only the quarter between its two axes. The orientation plays no
        // part: it changes the side that is removed, not the shape of the cut.
        for (const int other : {(i + 1) % 3, (i + 2) % 3})
            section.limits.push_back({HalfSpace::Behind(origin, -inwards[other]), other});
        _sections.push_back(std::move(section));
    }
}

const TrihedronCorner& ReadCorner(const l_QRTVisClippingGeom* letter)
{
    return static_cast<const TrihedronLetter&>(*letter).corner;
}

} // namespace

QRTVisClippingTrihedron* QRTVisClippingTrihedron::Create(const QRTMathPointf& origin, const QRTMathDirectionf& first,
                                                         const QRTMathDirectionf& second,
                                                         const QRTMathDirectionf& third, int orientation)
{
    auto* const trihedron = new QRTVisClippingTrihedron;
    trihedron->SetLetter(QRTMake<TrihedronLetter>(TrihedronCorner{origin, {first, second, third}, orientation}).Get());
    return trihedron;
}

void QRTVisClippingTrihedron::SetOrigin(const QRTMathPointf& origin)
{
    // A copy, since the corner in the letter is const and may be shared with frozen trihedra.
    TrihedronCorner corner = ReadCorner(GetLetter());
    corner.origin = origin;
    SetLetter(QRTMake<TrihedronLetter>(corner).Get());
}

QRTMathPointf QRTVisClippingTrihedron::GetOrigin() const
{
    return ReadCorner(GetLetter()).origin;
}

void QRTVisClippingTrihedron::SetAxis(const QRTMathDirectionf& first, const QRTMathDirectionf& second,
                                      const QRTMathDirectionf& third)
{
    TrihedronCorner corner = ReadCorner(GetLetter());
    corner.axes = {first, second, third};
    SetLetter(QRTMake<TrihedronLetter>(corner).Get());
}

void QRTVisClippingTrihedron::GetAxis(QRTMathDirectionf& first, QRTMathDirectionf& second,
                                      QRTMathDirectionf& third) const
{
    const TrihedronCorner& corner = ReadCorner(GetLetter());
    first = corner.axes[0];
    second = corner.axes[1];
    third = corner.axes[2];
}

void QRTVisClippingTrihedron::SetClippingOrientation(int orientation)
{
    TrihedronCorner corner = ReadCorner(GetLetter());
    corner.orientation = orientation;
    SetLetter(QRTMake<TrihedronLetter>(corner).Get());
}

int QRTVisClippingTrihedron::GetClippingOrientation() const
{
    return ReadCorner(GetLetter()).orientation;
}

// Shares the letter, which the setters replace and never alter, so the copy keeps today's corner
// at no cost.
QRTVisClippingGeom* QRTVisClippingTrihedron::Freeze() const
{
    auto* const frozen = new QRTVisClippingTrihedron;
    frozen->SetLetter(GetLetter());
    return frozen;
}
