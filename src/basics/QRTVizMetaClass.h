#pragma once

#include "basics/list.h"

#include <type_traits>

class QRTVizMetaClassList;

/// The light tag of a kind of graphic primitive, for the kind tests of a frame: it is known by its address and leads
/// to the tag of its parent kind. The tags are constants, valid before any static initialiser runs.
class QRTVizMetaClass
{
public:
    constexpr QRTVizMetaClass(const char* name, const QRTVizMetaClass* base)
        : _base(base), _name(name), _ownsName(!std::is_constant_evaluated() && name)
    {
        if (_ownsName)
            CopyName();
    }
    QRTVizMetaClass(const QRTVizMetaClass&) = delete;
    QRTVizMetaClass& operator=(const QRTVizMetaClass&) = delete;
    constexpr ~QRTVizMetaClass()
    {
        if (_ownsName)
            delete[] _name;
    }

    /// The same tag, whatever the names say.
    bool operator==(const QRTVizMetaClass& other) const { return this == &other; }
    int IsA(const QRTVizMetaClass& other) const { return this == &other; }

    /// 1: this tag or one of its bases is the other one, or in the list up to its first null entry.
    int IsAKindOf(const QRTVizMetaClass& other) const
    {
        for (const QRTVizMetaClass* tag = this; tag; tag = tag->_base)
            if (tag == &other)
                return 1;
        return 0;
    }
    int IsAKindOf(const QRTVizMetaClassList& kinds) const;

    const QRTVizMetaClass* GetMetaObjectOfBaseClass() const { return _base; } ///< null for the root
    const char* GetMetaName() const { return _name; }                         ///< for display

    operator QRTVizMetaClassList() const; ///< a list of this one tag

private:
    void CopyName();

    const QRTVizMetaClass* _base;
    const char* _name;
    bool _ownsName; // false for constants, whose names are literals
};

/// Several kinds at once, as renders select them: `QRTVizMetaFace | QRTVizMetaEdge`.
class QRTVizMetaClassList : public QRTList<const QRTVizMetaClass>
{
public:
    void AddMetaClass(const QRTVizMetaClass& tag) { Append(&tag); }
    int ContainsMetaClass(const QRTVizMetaClass& tag) const { return Contains(&tag); }
    QRTVizMetaClassList& operator|=(const QRTVizMetaClass& tag)
    {
        Append(&tag);
        return *this;
    }
    const QRTVizMetaClass* operator[](int i) const { return 0 <= i && i < Size() ? begin()[i] : nullptr; }
};

QRTVizMetaClassList operator|(const QRTVizMetaClass& a, const QRTVizMetaClass& b);
QRTVizMetaClassList operator|(const QRTVizMetaClassList& kinds, const QRTVizMetaClass& tag);

inline int QRTVizMetaClass::IsAKindOf(const QRTVizMetaClassList& kinds) const
{
    for (const QRTVizMetaClass* kind : kinds) {
        if (!kind)
            break;
        if (IsAKindOf(*kind))
            return 1;
    }
    return 0;
}

extern const QRTVizMetaClass QRTVizMetaUnknown;
extern const QRTVizMetaClass QRTVizMetaPrimitive;
extern const QRTVizMetaClass QRTVizMeta3DPrimitive;
extern const QRTVizMetaClass QRTVizMeta2DPrimitive;
extern const QRTVizMetaClass QRTVizMetaBounding;
extern const QRTVizMetaClass QRTVizMetaFace;
extern const QRTVizMetaClass QRTVizMetaEdge;
extern const QRTVizMetaClass QRTVizMetaCurve;
extern const QRTVizMetaClass QRTVizMetaPoint;
extern const QRTVizMetaClass QRTVizMetaLight;
extern const QRTVizMetaClass QRTVizMeta2DCurve;
extern const QRTVizMetaClass QRTVizMeta2DPoint;
