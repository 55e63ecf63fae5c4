/*
 * Draws an indexed line that has storage on the graphics card, and frees this storage at the end.
 * Vertices and indices have a storage number each, in separate spaces, so either can be emptied
 * without the other. The driver switch is asked before storage is freed or its frame counter
 * updated.
 */
#include "primitives3d/QRT3DIndexedLineGPVBO.h"

#include "card/QRTDriver.h"
#include "card/QRTVisGPUStorageManager.h"
#include "foundation/QRTRender.h"

namespace {

constexpr std::uint32_t IndexSpace = 0, VertexSpace = 1; // of the storage on the card

constinit QRTDriverSwitch keepsIndexedLines(120);

} // namespace

QRT3DIndexedLineGPVBO::~QRT3DIndexedLineGPVBO()
{
    if (_vertexStorage.IsValid() && keepsIndexedLines.IsOn())
        QRTVisGPUStorageManager::sFreeStorageInAllManagers(_vertexStorage.GetNumber(), VertexSpace);
    if (_indexStorage.IsValid() && keepsIndexedLines.IsOn())
        QRTVisGPUStorageManager::sFreeStorageInAllManagers(_indexStorage.GetNumber(), IndexSpace);
}

void QRT3DIndexedLineGPVBO::Draw(QRTRender& render)
{
    if (_vertexStorage.IsValid() && keepsIndexedLines.IsOn())
        render.UpdateFrameCounterOnGPUStorage(_vertexStorage.GetNumber(), VertexSpace);
    if (_indexStorage.IsValid() && keepsIndexedLines.IsOn())
        render.UpdateFrameCounterOnGPUStorage(_indexStorage.GetNumber(), IndexSpace);
    render.Draw3DBufferedIndexedLine(*this);
}

void QRT3DIndexedLineGPVBO::EmptyVertices()
{
    if (!HasVertices())
        return;
    // The vertex count outlives the array, so GetVertices then gives null with the old count. A
    // second call returns above and leaves the storage mark alone.
    DropVertices();
    _vertexStorage.SetAlone();
}

void QRT3DIndexedLineGPVBO::EmptyIndices()
{
    if (!HasIndices())
        return;
    DropIndices();
    _indexStorage.SetAlone();
}
