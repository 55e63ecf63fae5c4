#pragma once

#include "RepFields.h"
#include "reps3d/DrawnBody.h"
#include "system/QRTRef.h"

class QRT2DArrowSymbolRep;
class QRT2DBagRep;
class QRT2DBitmapGP;
class QRT2DCustomRep;
class QRT2DGeometricTextGP;
class QRT2DImagePixelRep;
class QRT2DLineGeometryGP;
class QRT2DPerforatedPolygonRep;
class QRT2DQuadStripGP;
class QRT2DRep;
class QRT2DScissorBagRep;
class QRT2DTo3DRep;
class QRT3DArcEllipseGP;
class QRT3DArcEllipseRep;
class QRT3DAxisRep;
class QRT3DAxisSystemRep;
class QRT3DBagRep;
class QRT3DCurveRep;
class QRT3DCurvedPipeRep;
class QRT3DCustomRep;
class QRT3DCylinderRep;
class QRT3DFilterBagRep;
class QRT3DLightSourceGP;
class QRT3DLineRep;
class QRT3DLodRep;
class QRT3DMirrorGP;
class QRT3DMirrorRep;
class QRT3DPlanRep;
class QRT3DPointRep;
class QRT3DRep;
class QRT3DScalePlaneRep;
class QRT3DSemanticBagRep;
class QRT3DLightSourceRep;
class QRTDescribeVrx;
class QRTGroundRep;
class QRTMonoWireRep;
class QRTRoundRep;
class QRTSurfacicRep;
class QRTVRXRep;
class QRTVisClippingGeom;
class QRTVisFilter;
class QRTVizSurfacicRepProxy;
class QRTVizVertexBufferRep;
class QRTVizVoxelRep;
class QRTVrxHeader;
struct QRTLightParameters;

namespace QRTInternal {

template <class Bag>
class BagWithToleranceScale;

/// The few triangles that stand for a large body.
struct LightForm
{
    std::vector<DrawnBody::Kind> kinds; ///< of the pieces that the whole body draws
    QRTGraphicAttributeSet look;
    float sag = 0;
    std::vector<float> points, normals;
    std::vector<std::uint32_t> places; ///< of vertices, in both arrays

    struct Level
    {
        float sag;
        std::vector<std::uint32_t> places;
    };
    std::vector<Level> levels; ///< still coarser ones, by rising sag
};

} // namespace QRTInternal

/// The one friend of the classes whose fields stand in files.
class QRTDmuAccess
{
    using Fields = QRTInternal::Fields;
    using LightForm = QRTInternal::LightForm;
    using PrimitiveFields = QRTInternal::PrimitiveFields;
    using RepFields = QRTInternal::RepFields;

public:
    static void TakeCommon(RepFields&, QRTRep&); ///< what every rep has
    static void TakeModes(Fields&, QRT3DRep&);   ///< what the streams of refinable bodies leave out
    static bool KeepsBounds(const QRTRep&); ///< bags measure their children, but for those that hide a part of them

    /// Stands behind the record of a material, which has one itself only where the environment says so.
    static void WriteEffect(QRTStreamer&, const QRTGraphicMaterial&, bool withPictures);
    static void ReadEffect(QRTStreamer&, QRTGraphicMaterial&);
    static void ReadPicturesOfEffect(QRTStreamer&, QRTGraphicMaterial&); ///< older files have none

    static void TakeBody(PrimitiveFields&, QRTSurfacicRep&, bool withEdges = true, bool withIsos = true,
                         bool withLevels = true);

    static bool MakeLightForm(QRTSurfacicRep&, LightForm&); ///< false: the body is light itself
    static void TakeLightForm(Fields&, LightForm&);
    static void TakeLevels(Fields&, LightForm&);
    static void Show(QRTVizSurfacicRepProxy&, LightForm&);
    static void TakeOver(QRTSurfacicRep&, const QRTVizSurfacicRepProxy&);

    static void TakeHeader(Fields&, QRTVrxHeader&);
    static void TakeLight(Fields&, QRTLightParameters&);
    static void SetReadVersion(QRTDescribeVrx&, int version);

    /// Bags that only place what hangs below them have no record each: many of them are a few columns.
    static bool IsPlace(const QRT3DBagRep&);
    static bool IsAsMade(const QRTVRXRep&);                      ///< no look, place or mark of its own
    static void TakePlaces(Fields&, std::vector<QRT3DBagRep*>&); ///< empty when read: they are made
    static void TakeLaidMarks(Fields&, const std::vector<QRT3DBagRep*>&);
    static void Fill(QRT3DBagRep& place, QRT3DRep& shape); ///< a new one, which is nobody's parent yet

    /// What reps without a record draw, so that custom reps stand in for them. Empty: they are surroundings.
    struct Piece
    {
        QRTRef<QRTGraphicPrimitive> primitive;
        QRTGraphicAttributeSet look;
    };
    static std::vector<Piece> GetPieces(QRTRep&);

    template <class Primitive>
    static QRTInternal::OwnRecord DescribeOwn(unsigned char tag);

    template <class Rep>
    static constexpr QRTInternal::RepClass Describe(const char* name, unsigned char ownCode = 0)
    {
        return {name, ownCode, [] { return Make<Rep>(); },
                [](RepFields& fields, QRTRep& rep) { Take(fields, static_cast<Rep&>(rep)); }};
    }

private:
    class BodyFields;

    template <class Rep>
    static QRTRep* Make()
    {
        if constexpr (std::is_same_v<Rep, QRT2DScissorBagRep>)
            return new Rep(0, nullptr, 0);
        else if constexpr (std::is_same_v<Rep, QRT3DMirrorRep>)
            return new Rep(nullptr, 0, nullptr, nullptr, 0, nullptr, 0, nullptr, nullptr, 0, nullptr);
        else if constexpr (std::is_same_v<Rep, QRTGroundRep>)
            return new Rep({}, {0, 0, 1}, 0, 0, 1, 0, 0, 0);
        else
            return new Rep;
    }

    static bool HasUsualModes(const QRT3DBagRep&);
    template <class Rep>
    static void TakeBounds(RepFields&, Rep&);
    template <class Shape>
    static void TakeLevels(RepFields&, QRTRoundRep&);
    template <class Part>
    static void TakeParts(RepFields&, std::vector<Part>&);

    static void Take(RepFields&, QRT3DBagRep&);
    static void Take(RepFields&, QRT3DSemanticBagRep&);
    static void Take(RepFields&, QRTVRXRep&);
    static void Take(RepFields&, QRT3DFilterBagRep&);
    template <class Bag>
    static void Take(RepFields&, QRTInternal::BagWithToleranceScale<Bag>&);
    static void Take(RepFields&, QRT3DAxisRep&);
    static void Take(RepFields&, QRT3DAxisSystemRep&);
    static void Take(RepFields&, QRT3DCustomRep&);
    static void Take(RepFields&, QRT3DCylinderRep&);
    static void Take(RepFields&, QRT3DCurvedPipeRep&);
    static void Take(RepFields&, QRT3DLodRep&);
    static void Take(RepFields&, QRT3DLineRep&);
    static void Take(RepFields&, QRT3DCurveRep&);
    static void Take(RepFields&, QRT3DPointRep&);
    static void Take(RepFields&, QRT3DPlanRep&);
    static void Take(RepFields&, QRT3DArcEllipseRep&);
    static void Take(RepFields&, QRTMonoWireRep&);
    static void Take(RepFields&, QRTVizVertexBufferRep&);
    static void Take(RepFields&, QRTVizVoxelRep&);
    static void Take(RepFields&, QRTSurfacicRep&);
    static void Take(RepFields&, QRT3DLightSourceRep&);
    static void Take(RepFields&, QRT3DMirrorRep&);
    static void Take(RepFields&, QRT3DScalePlaneRep&);
    static void Take(RepFields&, QRTGroundRep&);

    static void Take(RepFields&, QRT2DBagRep&);
    static void Take(RepFields&, QRT2DScissorBagRep&);
    static void Take(RepFields&, QRT2DTo3DRep&);
    static void Take(RepFields&, QRT2DCustomRep&);
    static void Take(RepFields&, QRT2DImagePixelRep&);
    static void Take(RepFields&, QRT2DPerforatedPolygonRep&);
    template <class Leaf>
    requires requires(Leaf& leaf) { leaf._primitive.get(); }
    static void Take(RepFields&, Leaf&);

    // Filters that have no record. Read: with a reference; null: the tag isn't that of one
    static bool WriteFilter(RepFields&, QRTVisFilter&); ///< false: it can't be written
    static QRTVisFilter* TakeFilter(Fields&, unsigned char tag, QRTVisFilter*);
    static QRTVisClippingGeom* TakeSection(Fields&, QRTVisClippingGeom*);

    // What the streams of primitives leave out
    static void TakeMore(Fields&, QRT2DQuadStripGP&);
    static void TakeMore(Fields&, QRT2DBitmapGP&);
    static void TakeMore(Fields&, QRT2DGeometricTextGP&);
    static void TakeMore(Fields&, QRT2DLineGeometryGP&);
    static void TakeMore(Fields&, QRT3DArcEllipseGP&);
    static void TakeMore(Fields&, QRT3DLightSourceGP&);
    static void TakeMore(Fields&, QRT3DMirrorGP&);
    template <class Arrow>
    requires requires(Arrow& arrow) { arrow._arrow.offset; }
    static void TakeMore(Fields&, Arrow&);
    template <class Primitive>
    static bool HasMore(const Primitive&);
};
