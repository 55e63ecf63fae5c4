/*
 * Keeps a table of materials in which leaves hold rows by number. Enter gives a material its row
 * and counts the leaf, Leave counts it out and frees the row with the last one, and Update asks
 * the drawer for the rows and sends the table if one of them differs. Row 0 stands for no material
 * and is never freed.
 */
#include "opengl/leaves/LeafMaterials.h"

#include "looks/QRTGraphicMaterial.h"
#include "opengl/gl/BufferTexture.h"
#include "opengl/leaves/LeafGroups.h"

#include <utility>

namespace QRTInternal {

static void LetGo(QRTGraphicMaterial* material)
{
    if (!material)
        return;
    material->SubReference();
    material->Destroy();
}

LeafMaterials::~LeafMaterials()
{
    for (const Material& known : _materials)
        LetGo(known.material);
    glDeleteBuffers(1, &_buffer);
    glDeleteTextures(1, &_texture);
}

std::uint32_t LeafMaterials::Enter(QRTGraphicMaterial* material)
{
    if (!material)
        return 0;
    // A freed row leaves its pointer's number behind, so the row is asked too whether it still
    // holds this material.
    std::uint32_t& known = _numbers[reinterpret_cast<std::uintptr_t>(material)];
    if (known == NumberTable::Absent || _materials[known].material != material) {
        material->AddReference();
        _hasNew = true;
        if (_free.empty()) {
            known = static_cast<std::uint32_t>(_materials.size());
            _materials.push_back({material, 0});
        } else {
            known = _free.back();
            _free.pop_back();
            _materials[known] = {material, 0};
        }
    }
    ++_materials[known].leaves;
    return known;
}

void LeafMaterials::Leave(std::uint32_t row)
{
    if (row == 0 || --_materials[row].leaves > 0)
        return;
    LetGo(std::exchange(_materials[row].material, nullptr));
    _free.push_back(row);
}

void LeafMaterials::Update(LeafDrawer& drawer, bool areOld)
{
    if (!areOld && !_hasNew)
        return;
    _hasNew = false;
    bool isChanged = _rows.size() != _materials.size();
    _rows.resize(_materials.size());
    for (std::size_t i = 0; i < _materials.size(); ++i) {
        // Freed rows have no leaves and keep their old values; row 0 is filled although its
        // material is null.
        if (i > 0 && !_materials[i].material)
            continue;
        const MaterialRow row = drawer.GetMaterial(_materials[i].material);
        isChanged |= row != _rows[i];
        _rows[i] = row;
    }
    if (!isChanged)
        return;
    SendTable(_texture, _buffer, _rows);
}

} // namespace QRTInternal
