#pragma once

#include "reps3d/QRTLeafBlock.h"
#include "reps3d/QRTLeafForm.h"
#include "reps3d/QRTLeafPacker.h"

#include <cstdint>
#include <optional>
#include <vector>

class QRT3DBagRep;
class QRT3DRep;
class QRTGraphicMaterial;
class QRTRep;

/// A child of a bag as its block sees it: what it is, and the reps that it draws, through as many bags as there are below it.
struct QRTLeafPacker::Child
{
    /// What a bag makes of the leaves below it, together with all bags above it up to the child. Bags that do nothing but hold
    /// others have none of their own.
    struct Frame
    {
        const QRT3DBagRep* bag;
        std::uint32_t above; ///< the frame of the bags above this one
        QRTLeafForm form;
        QRTLeafBlock::Look look;
        bool isHidden;
        /// It leads to the frame in which the child and its neighbours stand. None: nobody asked yet.
        std::optional<QRT4x4Matrix> matrix;
    };

    struct Leaf
    {
        QRT3DRep* rep;
        QRTGraphicMaterial* material;
        std::uint32_t frame;  ///< 0: that of the child itself
        std::uint32_t number; ///< among the leaves of the child
    };

    /// Memory for one child at a time. Whoever looks at many children lends it to one after the other.
    struct Room
    {
        std::vector<Leaf> leaves;
        std::vector<Frame> frames;           ///< of bags below the child
        std::vector<QRTLeafPacker*> packers; ///< the packers of bags that had a block once
    };
    class MaterialHere;

    enum State { Shown, Hidden, Marked } state = Shown;
    QRTRep* rep;
    QRT3DBagRep* bag = nullptr;      ///< null: a rep without children
    bool isPlain = false;            ///< a bag that does nothing but place what it holds
    QRTLeafForm form;                ///< the form in which its leaves are drawn
    const std::vector<Leaf>& leaves; ///< in the order in which they hang
    std::uint32_t leafCount = 0;     ///< 0: it can't be packed
    bool isLarge = false;            ///< it can't be packed since it has too many leaves

    /// Adds the layers of all that it looks at to `layers`. A child with more than `mostLeaves` leaves can't be packed. Below
    /// bags that haven't changed since `since` it only counts the leaves.
    Child(QRTRep& rep, const QRTLeafForm& form, QRTLayerSet& layers, Room& room, std::uint32_t mostLeaves,
          std::optional<std::uint32_t> since = {});

    bool DrawsNothing() const;
    bool IsPackable() const;
    const QRT4x4Matrix& GetMatrix(const Leaf& leaf) const { return GetMatrix(leaf.frame); }
    const QRTLeafForm& GetForm(const Leaf& leaf) const { return leaf.frame ? GetFrame(leaf).form : form; }
    QRTLeafBlock::Look GetLook(const Leaf& leaf) const ///< the look that bags lend to this leaf
    {
        return leaf.frame ? GetFrame(leaf).look : GetLook(*rep);
    }
    bool IsAbsent(const Leaf& leaf) const;

private:
    const QRT4x4Matrix& GetMatrix(std::uint32_t frame) const;
    static QRTLeafBlock::Look GetLook(const QRTRep& rep); ///< the look that the rep lends to its leaves
    const Frame& GetFrame(const Leaf& leaf) const { return _room.frames[leaf.frame - 1]; }
    static std::optional<QRTLeafBlock::Look> Unite(const QRTLeafBlock::Look& outer, const QRTLeafBlock::Look& inner);
    bool AddFrame(const QRT3DBagRep& inner, std::uint32_t& frame);
    bool IsAsItWas(const QRT3DBagRep& bag) const;
    bool AddLeavesOf(const QRT3DBagRep& bag, const MaterialHere& material, QRTLayerSet& layers, bool isNew,
                     std::uint32_t frame = 0, int depth = 0);
    bool AddChild(QRTRep& inner, const MaterialHere& material, QRTLayerSet& layers, bool isNew, std::uint32_t frame,
                  int depth);

    Room& _room;
    const std::uint32_t _mostLeaves;
    const std::optional<std::uint32_t> _since;
    bool _haveMovedOn = false; // the leaves that are still to come, since bags before them hold more or fewer now
};
