#pragma once

#include "looks/QRTGraphicAttributeSet.h"

#include <vector>

class QRTGraphicPrimitive;
class QRTRender;

namespace QRTInternal {

/// The primitives of a custom rep in the order in which they are drawn, each with a look of its own. It ends them.
/// Functions that answer bool tell whether something changed.
class PartList
{
public:
    struct Part
    {
        QRTGraphicPrimitive* primitive;
        QRTGraphicAttributeSet attributes;
    };

    PartList() = default;
    PartList(const PartList&) = delete;
    PartList& operator=(const PartList&) = delete;
    ~PartList();

    bool Add(QRTGraphicPrimitive* primitive, const QRTGraphicAttributeSet& attributes); ///< takes it over …
    bool Remove(const QRTGraphicPrimitive* primitive);                                  ///< … and hands it back
    bool Replace(const QRTGraphicPrimitive* former, QRTGraphicPrimitive* primitive,
                 const QRTGraphicAttributeSet* attributes); ///< null: as they were
    bool SetLook(int i, const QRTGraphicAttributeSet& attributes);

    int Size() const { return static_cast<int>(_parts.size()); }
    QRTGraphicPrimitive* GetPrimitive(int i) const;     ///< null outside of the list
    const QRTGraphicAttributeSet& GetLook(int i) const; ///< outside of the list the first one, or the usual one
    const Part& operator[](int i) const { return _parts[i]; }
    std::vector<Part>& GetAll() { return _parts; } ///< for files
    auto begin() { return _parts.begin(); }
    auto end() { return _parts.end(); }
    auto begin() const { return _parts.begin(); }
    auto end() const { return _parts.end(); }

    bool IsDrawable(int i, QRTRender& render) const;
    bool HasDetailInSight(QRTRender& render) const; ///< cut to a box, they are drawn only when one of them lies there

private:
    bool Has(int i) const { return 0 <= i && i < Size(); }
    int FindLast(const QRTGraphicPrimitive* primitive) const; // -1: not here

    std::vector<Part> _parts;
};

} // namespace QRTInternal
