#pragma once

#include "reps3d/QRTLeafBlock.h"
#include "reps3d/QRTLeafForm.h"
#include "reps3d/QRTLeafPacker.h"

#include <cstddef>

class QRT3DBagRep;
class QRT3DRep;
class QRTGraphicMaterial;
class QRTRep;

/// A child of a bag as its block sees it: what it is, and the reps that it draws where it stands.
struct QRTLeafPacker::Child
{
    /// A block is examined often, so they need no memory of their own.
    class Leaves
    {
    public:
        static constexpr std::size_t Most = 8;
        struct Leaf
        {
            QRT3DRep* rep;
            QRTGraphicMaterial* material;
        };

        void Add(QRT3DRep& leaf, QRTGraphicMaterial* material) { _leaves[_count++] = {&leaf, material}; }
        void Clear() { _count = 0; }
        std::size_t GetSize() const { return _count; }
        const Leaf& operator[](std::size_t i) const { return _leaves[i]; }
        const Leaf* begin() const { return _leaves; }
        const Leaf* end() const { return _leaves + _count; }

    private:
        Leaf _leaves[Most];
        std::size_t _count = 0;
    };
    class MaterialHere;

    enum State { Shown, Hidden, Marked } state = Shown;
    QRTRep* rep;
    QRT3DBagRep* bag = nullptr; ///< null: a rep without children
    bool isPlain = false;       ///< a bag that does nothing but place what it holds
    QRTLeafForm form;           ///< of its leaves
    Leaves leaves;              ///< none: it can't be packed

    Child(QRTRep& rep, const QRTLeafForm& form, QRTLayerSet& layers); ///< adds the layers of all that was looked at

    bool DrawsNothing() const;
    bool IsPackable() const;
    const QRT4x4Matrix& GetMatrix() const;
    QRTLeafBlock::Look GetLook() const; ///< what it lends to its leaves

private:
    bool AddLeavesOf(const QRT3DBagRep& bag, const MaterialHere& material, QRTLayerSet& layers, int depth = 0);
};
