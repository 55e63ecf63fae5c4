/*
 * Picks the texts of drawings and the voxels of a tree. A text with applicative metrics gives one
 * hit that names a character and a caret. Other texts are first tested by their frame, then their
 * font turns them into polylines or triangles, which go through the same immediate calls as other
 * geometry. A voxel tree is walked from its root down to the last level, with a cursor in each
 * level that tells which mask comes next.
 */
#include "fonts/QRT2DGeomTextLists.h"
#include "fonts/QRTFont.h"
#include "fonts/QRTFontTextOutput.h"
#include "geometry/QRT2DBoundingBox.h"
#include "geometry/QRT3DBoundingSphere.h"
#include "mathematics/QRTTolerance.h"
#include "picking/QRTPickingRender.h"
#include "primitives2d/QRT2DGeometricTextGP.h"
#include "primitives3d/QRTVizVoxelGP.h"
#include "support/PaperScale.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <cmath>
#include <numbers>

// Texts of drawings, by their letters' outlines or character by character, and trees of voxels.

namespace {

// The array holds four points, and points 0 and 2 span the first box, 1 and 3 the second. Both are
// needed for turned texts: with (0, 0), (2, 2), (0, 4) and (-2, 2) the first diagonal has no
// width, and the second adds x from -2 to 2.
QRT2DBoundingBox GetBox(const float corners[8])
{
    QRT2DBoundingBox box(corners[0], corners[4], corners[1], corners[5]);
    box += QRT2DBoundingBox(corners[2], corners[6], corners[3], corners[7]);
    return box;
}

} // namespace

// --- Texts -----------------------------------------------------------------------------------------------------------

/// Most texts lie beside the cursor, and their frames tell so.
void QRTPickingRender::Draw2DGeometricText(QRT2DGeometricTextGP& text)
{
    // Such texts skip the frame test and are picked only in a view with a 2D viewport.
    if (text.GetApplicativeMetrics()) {
        if (_viewport2D)
            PickCharacter(text);
        return;
    }
    float corners[8];
    text.GetBoundingBox(corners);
    const QRT2DBoundingBox frame = GetBox(corners);
    if (_viewport2D ? IsOutside2DViewport(frame) : IsOutside3DViewport(QRT3DBoundingSphere(frame)))
        return;

    int count = 0;
    const char16_t* codes = nullptr;
    QRTFont* font = nullptr;
    QRT2DGeomTextAttributeSet attributes;
    QRT2DGeomTextBoundingBox box;
    text.Get(&count, &codes, &font, &attributes, &box);
    if (!font || count == 0)
        return;
    // GetStroke replaces font, codes, attributes and box together, so the kind of the font must be
    // asked anew below.
    if (font->GetKind() != QRTFontTypeStroke && font->GetKind() != QRTFontTypeCID &&
        IsTooSmallToRead(attributes.Height))
        text.GetStroke(&count, &codes, &font, &attributes, &box);

    if (font->GetKind() == QRTFontTypeStroke || QRTFont::sTextFill == 0) {
        const auto& lines = *static_cast<const QRT2DGeomTextPolylineList*>(
            font->Show2DText(QRTTextAsPolylines, nullptr, count, codes, attributes, box));
        const QRTMathPoint2Df* point = lines.Points.data();
        // The points of all contours stand in one array. With sizes 4 and 3 the second contour
        // starts at point 4.
        for (const std::uint32_t size : lines.ContourSizes) {
            ImmediateDraw2DPolyline(point->Data(), static_cast<int>(size), QRTTessOrdinary);
            point += size;
        }
        return;
    }
    const auto& letters = *static_cast<const QRT2DGeomTextTriPrimitiveList*>(
        font->Show2DText(QRTTextAsTriangles, nullptr, count, codes, attributes, box));
    // Hands the numbers on without a copy, so the result is valid only as long as the vector.
    const auto numbers = [](const std::vector<std::uint32_t>& values) {
        return reinterpret_cast<const int*>(values.data());
    };
    // Vertices[0] needs at least one vertex.
    if (!letters.Vertices.empty())
        ImmediateDraw2DPolygon(letters.Vertices[0].Data(), static_cast<int>(letters.Vertices.size()), 1,
                               letters.GetPrimitiveCount(), numbers(letters.PrimitiveKinds),
                               numbers(letters.PrimitiveSizes), numbers(letters.Indices), QRTTessOrdinary);
}

bool QRTPickingRender::IsTooSmallToRead(float height) const
{
    // Measures a stroke of the text's height at the origin of the model, not at the place of the
    // text. Without a view or a resolution the answer is false, and the text keeps its font.
    const QRTViewpoint* const view = _viewpoint3D ? Get3DViewpoint() : _viewpoint;
    if (!view || _pixelsPerMillimetre <= 0)
        return false;
    QRTMathPoint2Df low, high;
    view->ComputePixelFromModel({0, 0, 0}, low, _width, _height, _pixelsPerMillimetre, _pixelRatio);
    view->ComputePixelFromModel({0, height, 0}, high, _width, _height, _pixelsPerMillimetre, _pixelRatio);
    return (high - low).Length() < QRTInternal::GetSmallestReadable(_pixelsPerMillimetre);
}

/// The hit tells the character under the cursor, and between which ones a caret belongs.
void QRTPickingRender::PickCharacter(const QRT2DGeometricTextGP& text)
{
    const QRT2DGeometricTextGP::ApplicativeMetrics& metrics = *text.GetApplicativeMetrics();
    const std::vector<QRTMathPoint2Df>&base = metrics.base, &top = metrics.top;
    const int count = metrics.last - metrics.first + 1;
    // Characters have one boundary more than their count: 4 to 6 are three characters and need
    // four entries in both base and top.
    if (count < 1 || base.size() <= static_cast<std::size_t>(count) || top.size() <= static_cast<std::size_t>(count))
        return;
    const float tolerance = _toleranceScale * static_cast<float>(QRTGetDefaultTolerance().merge);
    QRTMathVector2Df along = base[count] - base[0], up = top[count] - base[count];
    // A direction counts as nothing only if both parts are below the tolerance. It couldn't be
    // normalized in a useful way.
    const auto isNothing = [=](const QRTMathVector2Df& v) {
        return std::abs(v.x) < tolerance && std::abs(v.y) < tolerance;
    };
    if (isNothing(along) || isNothing(up))
        return;
    along.Normalize();
    up.Normalize();

    // The frame of the text, wider by the window.
    float xMin, xMax, yMin, yMax;
    Get2DPickingSquare(&xMin, &xMax, &yMin, &yMax);
    const float margin = std::max(xMax - xMin, yMax - yMin);
    const QRTMathPoint2Df cursor(_near.x, _near.y);
    // Goes round from the start of the base. With a base from (0, 0) to (10, 0), a height of 3 and
    // a margin of 2 the corners are (-2, -2), (12, -2), (12, 5) and (-2, 5).
    const QRTMathPoint2Df corners[] = {base[0] - (along + up) * margin, base[count] + (along - up) * margin,
                                       top[count] + (along + up) * margin, top[0] + (up - along) * margin};
    const auto isWithin = [&](int a, int b, int c) {
        return IsCursorIn(corners[a].Data(), corners[b].Data(), corners[c].Data());
    };
    // The two triangles share the diagonal from corner 0 to corner 2 and fill the frame together.
    if ((!isWithin(0, 1, 2) && !isWithin(0, 2, 3)) || IsCursorOutsideClipped2DViewport())
        return;

    const float place = (cursor - base[0]) * along;
    const auto getPlace = [&](int boundary) { return (base[boundary] - base[0]) * along; };
    int next = 1; // the boundary behind the character
    // Ends between 1 and count, so a cursor in the margin before the text takes the first
    // character, and one behind it the last.
    while (next < count && getPlace(next) < place)
        ++next;
    // The nearer boundary wins, and a tie goes to the one behind. With boundaries at 0, 4 and 10
    // and a place of 6, next is 2 and the caret is 1.
    const int caret = std::abs(getPlace(next) - place) <= std::abs(getPlace(next - 1) - place) ? next : next - 1;
    constexpr int CaretShift = 16;
    SetPickPath(_near, DimensionOfSurface);
    // The caret stands above the low 16 bits and the character in them. With first = 5, caret 1
    // and next 2 both numbers are 6, and the id is 6 * 65536 + 6 = 393222.
    _path.SetId((metrics.first + caret) << CaretShift | (metrics.first + next - 1));
    AddPickPath();
}

// --- Voxels ----------------------------------------------------------------------------------------------------------

/// Their masks stand one after the other in the order of this walk.
struct QRTPickingRender::VoxelWalk
{
    const QRTVizPtrList<_QRTVizVoxelLevel>& levels;
    int lastLevel;
};

void QRTPickingRender::ImmediateDrawVoxelTree(QRTVizVoxelGP* tree, int lastLevel, int, float)
{
    if (!tree || !_viewpoint)
        return;
    // The cursors live in the tree and keep their place after a walk, so each walk has to set them
    // back or it would read the wrong masks.
    for (_QRTVizVoxelLevel* level : tree->GetLevels())
        level->cursor = 0;
    PickVoxel({tree->GetLevels(), lastLevel}, 0, tree->GetCenter(), tree->GetHalfSize());
}

/// Each one on the last level is a hit of its own.
void QRTPickingRender::PickVoxel(const VoxelWalk& walk, int level, const QRTMathPointf& center, float halfSize)
{
    // A last level beyond the depth of the tree ends at the deepest level there is.
    if (level == walk.lastLevel || level + 1 >= walk.levels.Size()) {
        // Half the diagonal of the cube, so that the sphere holds its corners: a half size of 2
        // gives about 3.46.
        const float radius = halfSize * std::numbers::sqrt3_v<float>;
        float depth;
        if (!_viewport3D || _viewport3D->IsOutside(center.Data(), radius) || !FindDepth(center, depth))
            return;
        if (SetPickPath(center, QRTMathDirectionf(center - _near), depth, radius, 0))
            AddPickPath();
        return;
    }
    _QRTVizVoxelLevel& here = *walk.levels[level];
    if (!here.masks || here.cursor >= here.count)
        return;
    const unsigned mask = here.masks[here.cursor];
    constexpr int Children = 8;
    for (int child = 0; child < Children; ++child) {
        // Bit n stands for child n: a mask of 5 has the children 0 and 2.
        if (!(mask >> child & 1))
            continue;
        QRTMathPointf childCenter;
        float childHalfSize;
        QRTVizVoxelGP::GetChildPosition(center, halfSize, child, childCenter, childHalfSize);
        // Children outside of the window are walked as well. Leaving out a branch would keep the
        // cursors of deeper levels from moving past its masks, and later voxels would get those of
        // others.
        PickVoxel(walk, level + 1, childCenter, childHalfSize);
    }
    ++here.cursor;
}
