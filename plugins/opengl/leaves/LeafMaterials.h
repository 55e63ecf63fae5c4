#pragma once

#include "basics/NumberTable.h"
#include "opengl/gl/GL.h"
#include "opengl/meshes/Shape.h"

#include <cstdint>
#include <vector>

class QRTGraphicMaterial;

namespace QRTInternal {

class LeafDrawer;

/// The materials of leaves on the card, each a row of a table: a material that changes sends its row, and nothing else.
class LeafMaterials
{
public:
    LeafMaterials() { _materials.push_back({nullptr, 1}); }
    LeafMaterials(const LeafMaterials&) = delete;
    LeafMaterials& operator=(const LeafMaterials&) = delete;
    ~LeafMaterials();

    std::uint32_t Enter(QRTGraphicMaterial* material); ///< its row, held for one leaf more. Null: 0
    void Leave(std::uint32_t row);                     ///< by one of its leaves
    void Update(LeafDrawer& drawer, bool areOld);      ///< sends those that are new, or that changed since all were old
    GLuint GetTexture() const { return _texture; }

private:
    struct Material
    {
        QRTGraphicMaterial* material; // held
        std::uint32_t leaves;
    };

    std::vector<Material> _materials;
    std::vector<MaterialRow> _rows;   // as they were sent
    std::vector<std::uint32_t> _free; // rows without leaves
    NumberTable _numbers;
    bool _hasNew = true;
    GLuint _buffer = 0, _texture = 0;
};

} // namespace QRTInternal
