#pragma once

#include "foundation/QRTGraphicMaterial.h"

#include <utility>

namespace QRTInternal {

/// Holds a material the way its users do, beside the count of its base, and lets go of it in the end.
class HeldMaterial
{
public:
    HeldMaterial() = default;
    explicit HeldMaterial(QRTGraphicMaterial* material) : _material(material)
    {
        if (_material)
            _material->AddReference();
    }
    HeldMaterial(const HeldMaterial& other) : HeldMaterial(other._material) {}
    HeldMaterial& operator=(HeldMaterial other)
    {
        std::swap(_material, other._material);
        return *this;
    }
    ~HeldMaterial()
    {
        if (_material) {
            _material->SubReference();
            _material->Destroy();
        }
    }

    QRTGraphicMaterial* Get() const { return _material; }

private:
    QRTGraphicMaterial* _material = nullptr;
};

} // namespace QRTInternal
