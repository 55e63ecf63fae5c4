#pragma once

#include "PrimitiveFields.h"
#include "files/QRTVRXSetting.h"

class QRTGraphicMaterial;
class QRTMetaClass;
class QRTRep;
class QRTSurfacicRep;

namespace QRTInternal {

/// What the records of reps refer to beside their own fields.
class RepFields : public PrimitiveFields
{
public:
    using PrimitiveFields::PrimitiveFields;
    virtual ~RepFields() = default;

    virtual void Material(QRTGraphicMaterial*& material) = 0; ///< null: none
    virtual void Owned(QRTRep*& rep) = 0;                     ///< a rep that is no child. Null when read: damaged
    virtual void Body(QRTSurfacicRep& body) = 0;              ///< its geometry
    virtual bool Wants(QRTVRXSetting::Flag flag) const = 0;   ///< of the writer
};

/// A class of reps that stands in files.
struct RepClass
{
    const char* name;
    unsigned char ownCode; ///< 0: it has that of the streamer. Older programs read those with one as bags
    QRTRep* (*make)();
    void (*take)(RepFields&, QRTRep&); ///< the fields that its reps have beside those of all
};

const std::vector<RepClass>& GetRepClasses();
const RepClass* FindRepClass(const char* name); ///< null: it has no record
const RepClass* FindRepClass(unsigned char code);
const RepClass* FindRepClass(const QRTMetaClass* kind, int version); ///< the nearest one that programs of it know

} // namespace QRTInternal
