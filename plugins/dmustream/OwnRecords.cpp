/*
 * Takes primitives and filters in both directions with the same code: a sequence of field calls
 * writes the values or replaces them with those of the stream, so its order is the format.
 * GetOwnRecords gives the table that PrimitiveFields::TakeAny searches, by class when writing and
 * by tag when reading. An entry lets the primitive stream itself first and then hands it to
 * TakeMore. Filters go another way: WriteFilter puts the kind in front, and TakeFilter takes the
 * fields and creates the filter if it gets none.
 */
#include "QRTDmuAccess.h"
#include "RecordCodes.h"

#include "clipping/QRTVis2DModeFilter.h"
#include "clipping/QRTVisClippingProfile.h"
#include "clipping/QRTVisClippingSectionsFilter.h"
#include "clipping/QRTVisClippingTrihedron.h"
#include "clipping/QRTVisRepViewModeFilter.h"
#include "primitives2d/QRT2DBitmapGP.h"
#include "primitives2d/QRT2DGeometricTextGP.h"
#include "primitives2d/QRT2DLineGeometryGP.h"
#include "primitives2d/QRT2DQuadStripGP.h"
#include "primitives3d/QRT3DArcCircleGP.h"
#include "primitives3d/QRT3DArrowGP.h"
#include "primitives3d/QRT3DFixedArrowGP.h"
#include "primitives3d/QRT3DLightSourceGP.h"
#include "primitives3d/QRT3DMirrorGP.h"

// What streams of other programs don't hold: filters and primitives without a record, and what lacks in the record of a
// primitive. It comes behind that.

using namespace QRTInternal;

// --- Without a record --------------------------------------------------------------------------------------------------

void QRTDmuAccess::TakeMore(Fields& fields, QRT2DQuadStripGP& strip)
{
    fields.Array(strip._points);
    fields.Array(strip._colors);
    constexpr int Channels = 3, Coordinates = 2;
    // A point has two coordinates and a colour three values, and a strip with fewer colours than
    // points loses its points. Eight coordinates are 4 points; 9 colour values are 3 colours, so
    // the points go, while 12 are enough.
    if (strip._colors.size() / Channels < strip._points.size() / Coordinates)
        strip._points.clear();
}

void QRTDmuAccess::TakeMore(Fields& fields, QRT2DBitmapGP& bitmap)
{
    // Count gets the size of a run in memory, while the loop below takes three numbers for it.
    // This keeps both at 12 bytes: a member added to Run must be taken there too.
    static_assert(sizeof(QRT2DBitmapGP::Run) == 3 * sizeof(std::int32_t));
    fields(bitmap._x, bitmap._y, bitmap._pixelWidth, bitmap._pixelHeight, bitmap._width, bitmap._height);
    bitmap._runs.resize(fields.Count(bitmap._runs.size(), sizeof(QRT2DBitmapGP::Run)));
    for (QRT2DBitmapGP::Run& run : bitmap._runs)
        fields(run.row, run.first, run.end);
}

// --- With more than it holds -------------------------------------------------------------------------------------------

template <class Arrow>
requires requires(Arrow& arrow)
{
    arrow._arrow.offset;
}
void QRTDmuAccess::TakeMore(Fields& fields, Arrow& arrow)
{
    fields(arrow._arrow.offset);
}

void QRTDmuAccess::TakeMore(Fields& fields, QRT3DArcEllipseGP& arc)
{
    fields(arc._isFixedSize);
}

void QRTDmuAccess::TakeMore(Fields& fields, QRT3DLightSourceGP& light)
{
    TakeLight(fields, light._light);
}

void QRTDmuAccess::TakeMore(Fields& fields, QRT3DMirrorGP& mirror)
{
    fields(mirror._blurringLevel, mirror._blurringPasses);
}

void QRTDmuAccess::TakeMore(Fields& fields, QRT2DGeometricTextGP& text)
{
    // HasMore asks for an own record only if there is a background, so one is made here just for a
    // text that is read.
    if (!text._background)
        text._background = std::make_unique<QRT2DGeometricTextGP::Background>();
    fields.Array(text._background->points);
    fields.Array(text._background->rgb.data(), text._background->rgb.size());
}

void QRTDmuAccess::TakeMore(Fields& fields, QRT2DLineGeometryGP& line)
{
    for (QRTMathDirection2Df* const tangent : {&line._startTangent, &line._endTangent})
        fields(tangent->x, tangent->y);
}

// Chooses by the members of the class, at compile time. An arrow with offset 0 keeps its usual
// record, one with offset 2.5 needs its own. A class with none of these members needs its own in
// any case.
template <class Primitive>
bool QRTDmuAccess::HasMore(const Primitive& primitive)
{
    if constexpr (requires { primitive._arrow.offset; })
        return primitive._arrow.offset != 0;
    else if constexpr (requires { primitive._isFixedSize; })
        return primitive._isFixedSize;
    else if constexpr (requires { primitive._background; })
        return primitive._background != nullptr;
    else
        return true;
}

// --- Filters -----------------------------------------------------------------------------------------------------------

bool QRTDmuAccess::WriteFilter(RepFields& fields, QRTVisFilter& filter)
{
    // False, here or after the loop, means that nothing was written, so the caller can still write
    // something else.
    if (fields.GetStreamer().GetCurrentVersion() < FirstWithOwnRecords)
        return false;
    for (unsigned char kind : {QRTVisFilter::Mode2D, QRTVisFilter::ClippingSections, QRTVisFilter::RepViewMode})
        if (filter.IsATypeOfFilter(kind)) {
            fields.NoteOwnRecord();
            fields(kind);
            return TakeFilter(fields, kind, &filter);
        }
    return false;
}

/// Their tags are the numbers of their kinds.
QRTVisFilter* QRTDmuAccess::TakeFilter(Fields& fields, unsigned char tag, QRTVisFilter* filter)
{
    // This branch and the next fill their locals from the filter, or with defaults if it is null.
    // Then fields writes or replaces them, and a new filter is made from them only if none was
    // passed.
    if (tag == QRTVisFilter::Mode2D) {
        auto* const mode = static_cast<QRTVis2DModeFilter*>(filter);
        QRTMathPlane plane = mode ? mode->GetPlane() : QRTMathPlane();
        QRTVis2DModeType type = mode ? mode->Get2DModeType() : QRTVis2DModeType{};
        QRTMathPoint origin = plane.GetOrigin();
        QRTMathVector first(plane.GetFirstDirection()), second(plane.GetSecondDirection());
        fields(type, origin, first, second);
        plane.SetOrigin(origin);
        plane.SetVectors(first, second);
        return mode ? mode : QRTVis2DModeFilter::Create(plane, type);
    }
    if (tag == QRTVisFilter::RepViewMode) {
        int mode = 0;
        if (filter)
            static_cast<QRTVisRepViewModeFilter*>(filter)->GetRepViewMode(mode);
        fields(mode);
        return filter ? filter : QRTVisRepViewModeFilter::Create(mode);
    }
    if (tag != QRTVisFilter::ClippingSections)
        return nullptr;
    auto* const sections =
        filter ? static_cast<QRTVisClippingSectionsFilter*>(filter) : QRTVisClippingSectionsFilter::Create();
    int known = 0;
    sections->GetClippingGeomCount(known);
    const int count = static_cast<int>(fields.Count(static_cast<std::size_t>(known)));
    for (int i = 0; i < count && !fields.GetStreamer().IsCorrupted(); ++i) {
        QRTVisClippingGeom* geometry = nullptr;
        // When reading, one section was added in each pass before, so the filter holds none at i
        // yet. The geometry has to stay null then, as that makes TakeSection create one.
        sections->GetClippingGeom(i, geometry);
        geometry = TakeSection(fields, geometry);
        if (!fields.IsReading())
            continue;
        sections->AddClippingGeom(geometry);
        // Gives up the reference that came with creating it, now that the filter holds the
        // geometry.
        geometry->Release();
    }
    return sections;
}

QRTVisClippingGeom* QRTDmuAccess::TakeSection(Fields& fields, QRTVisClippingGeom* geometry)
{
    auto* profile = dynamic_cast<QRTVisClippingProfile*>(geometry);
    auto* corner = dynamic_cast<QRTVisClippingTrihedron*>(geometry);
    bool isProfile = profile;
    int orientation = profile ? profile->GetClippingOrientation() : corner ? corner->GetClippingOrientation() : 0;
    fields(isProfile, orientation);
    if (isProfile) {
        QRTMathDirectionf direction = profile ? profile->GetDirection() : QRTMathDirectionf();
        int floats = 0;
        const float* known = nullptr;
        if (profile)
            profile->GetPolygon(floats, known);
        // The number in floats is one of points: 4 of them give 12 floats here, and SetPolygon
        // below gets 12 / 3 = 4 again. Without a profile the vector starts empty, and Array fills
        // it.
        std::vector<float> points(known, known + 3 * floats);
        fields(direction);
        fields.Array(points);
        if (profile)
            return profile;
        profile = QRTVisClippingProfile::Create({}, direction, orientation);
        profile->SetPolygon(static_cast<int>(points.size() / 3), points.data());
        return profile;
    }
    QRTMathPointf origin;
    QRTMathDirectionf axes[3];
    if (corner) {
        origin = corner->GetOrigin();
        corner->GetAxis(axes[0], axes[1], axes[2]);
    }
    fields(origin, axes[0], axes[1], axes[2]);
    return corner ? corner : QRTVisClippingTrihedron::Create(origin, axes[0], axes[1], axes[2], orientation);
}

// --- The table ---------------------------------------------------------------------------------------------------------

template <class Primitive>
OwnRecord QRTDmuAccess::DescribeOwn(unsigned char tag)
{
    // The casts to Primitive aren't checked at run time. They rely on TakeAny, which passes either
    // a primitive whose meta object equals this kind, or one that the same entry has just made.
    return {tag, Primitive::MetaObject(),
            [](const QRTGraphicPrimitive& primitive) { return HasMore(static_cast<const Primitive&>(primitive)); },
            []() -> QRTGraphicPrimitive* {
                if constexpr (std::is_same_v<Primitive, QRT2DQuadStripGP>)
                    return new Primitive(nullptr, 0, nullptr);
                else if constexpr (std::is_same_v<Primitive, QRT2DBitmapGP>)
                    return new Primitive(0, 0, nullptr, 0, 0, 0, 0, 0, 0);
                else
                    return new Primitive;
            },
            [](Fields& fields, QRTGraphicPrimitive& primitive) {
                // The 0 leaves out the tag that TakeAny asks for with 1. TakeAny has already
                // written the own tag, and a second one would shift what is read after it.
                fields.IsReading() ? primitive.UnStream(fields.GetStreamer())
                                   : primitive.Stream(fields.GetStreamer(), 0);
                TakeMore(fields, static_cast<Primitive&>(primitive));
            }};
}

std::span<const OwnRecord> QRTInternal::GetOwnRecords()
{
    // The numbers stand in streams, so a kind keeps its own, and a new one goes behind
    // LineGeometry2D, which is 10. They must differ from NoRecord and from the tags in Kinds, as
    // TakeAny compares the same byte with them.
    enum Tag : unsigned char {
        QuadStrip2D = 1,
        Bitmap2D,
        Arrow3D,
        FixedArrow3D,
        ArcCircle3D,
        ArcEllipse3D,
        Text2D,
        Mirror3D,
        Light3D,
        LineGeometry2D
    };
    static const OwnRecord records[] = {
        QRTDmuAccess::DescribeOwn<QRT2DQuadStripGP>(QuadStrip2D),
        QRTDmuAccess::DescribeOwn<QRT2DBitmapGP>(Bitmap2D),
        QRTDmuAccess::DescribeOwn<QRT3DArrowGP>(Arrow3D),
        QRTDmuAccess::DescribeOwn<QRT3DFixedArrowGP>(FixedArrow3D),
        QRTDmuAccess::DescribeOwn<QRT3DArcCircleGP>(ArcCircle3D),
        QRTDmuAccess::DescribeOwn<QRT3DArcEllipseGP>(ArcEllipse3D),
        QRTDmuAccess::DescribeOwn<QRT2DGeometricTextGP>(Text2D),
        QRTDmuAccess::DescribeOwn<QRT3DMirrorGP>(Mirror3D),
        QRTDmuAccess::DescribeOwn<QRT3DLightSourceGP>(Light3D),
        QRTDmuAccess::DescribeOwn<QRT2DLineGeometryGP>(LineGeometry2D),
    };
    return records;
}
