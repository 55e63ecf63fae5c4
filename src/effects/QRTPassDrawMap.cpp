/*
 * Lays out the frame's textures in a grid over the window and draws each as a square in the middle
 * of its cell. Divide picks the grid along the longer side, and Execute turns it into columns and
 * rows by comparing width and height.
 */
#include "effects/QRTPassDrawMap.h"

#include "card/QRTVisuTexture.h"
#include "frames/QRTFrameData.h"
#include "support/QRTSupport.h"

#include <algorithm>

QRTPassDrawMap::QRTPassDrawMap(QRTSupport* support, const char* name) : QRTPass(support, name)
{
    if (!support)
        return;
    using Resource = QRTVisualizationResource;
    _toLock.Append(Resource::Context());
    _toLock.Append(Resource::Support(support, Resource::SHARE_IN_FRAME));
    _toUnlock.Append(Resource::Context());
}

namespace {

struct Grid
{
    int along, across; ///< cells along the longer side of the picture, and along the other one
};

/// Further rows as long as the cells are higher than wide.
Grid Divide(float longer, float shorter, int count)
{
    Grid grid = {count, 1};
    // With 1600 by 900 and 6 textures, one row gives cells of 267 by 900; two rows of three give
    // 533 by 450, which are wider than high, so it ends there.
    while (longer / static_cast<float>(grid.along) < shorter / static_cast<float>(grid.across)) {
        const int across = grid.across + 1, along = (count + across - 1) / across;
        if (across >= along)
            break;
        grid = {along, across};
    }
    return grid;
}

} // namespace

void QRTPassDrawMap::Execute(QRTFrameData* frame)
{
    if (!_support || !frame || !_support->GetVisuContext())
        return;
    const ::list<QRTVisuTexture> textures = frame->GetAllTextures();
    if (textures.IsEmpty())
        return;
    float width, height;
    _support->GetWidthAndHeight(width, height);
    const Grid grid = Divide(std::max(width, height), std::min(width, height), textures.Size());
    const int columns = width >= height ? grid.along : grid.across;
    const float cellWidth = width / static_cast<float>(columns),
                cellHeight = height / static_cast<float>(width >= height ? grid.across : grid.along);
    // The rest stays as a gap: cells of 533 by 450 give squares of 427.5.
    const float side = 0.95f * std::min(cellWidth, cellHeight);
    // Rows fill first: with 3 columns, texture 4 goes to column 1 of row 1, both counted from 0.
    for (int i = 0; i < textures.Size(); ++i)
        _support->DrawMapToWindow(textures[i], (static_cast<float>(i % columns) + 0.5f) * cellWidth - side / 2,
                                  (static_cast<float>(i / columns) + 0.5f) * cellHeight - side / 2, side, side);
}
