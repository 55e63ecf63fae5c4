/*
 * Carries a scene file's header and description to and from a stream. One routine serves both
 * directions: it loads locals from the object, passes them through Fields, which writes or
 * replaces them, and stores them back when reading. The order of the calls on fields is therefore
 * the file format, for both sides at once. The header codec goes through TakeHeader, which calls
 * the light and camera routines; the description codec has a short Take of its own. Static objects
 * after each codec register it at load time.
 */
#include "QRTDmuAccess.h"
#include "basics/QRTVizBaseCodeExtensionID.h"
#include "files/QRTVrxHeader.h"
#include "files/SceneProtocols.h"
#include "reps3d/QRT3DLightSourceRep.h"
#include "settings/QRTVisualizationSettings.h"
#include "streams/QRTDescribeVrx.h"
#include "system/QRTComponents.h"
#include "system/QRTEnvironment.h"
#include "system/QRTRef.h"
#include "system/QRTTie.h"
#include "viewpoints/QRT3DViewpoint.h"

// What a scene file says of itself, and of its scene before that is read.

using namespace QRTInternal;

namespace {

/// Later forms follow the first one, each with its own number. Older programs stop before them.
enum HeaderPart : unsigned char { HeaderForm = 1, CameraForm = 2 };
/// Grows when older libraries can't do without something new.
constexpr unsigned char Generation = 1;
constexpr int OfLaterGeneration = 9999999; ///< a version that every library refuses

// The viewpoint's present values are what gets written. When reading they only fill the locals,
// and the setters run after all seven values have arrived.
void TakeCamera(Fields& fields, QRT3DViewpoint& viewpoint)
{
    QRTMathPointf eye = viewpoint.GetOrigin();
    QRTMathDirectionf sight = viewpoint.GetSightDirection(), up = viewpoint.GetUpDirection();
    QRTProjectionType projection = viewpoint.GetProjectionType();
    float focus = viewpoint.GetFocusDistance(), angle = viewpoint.GetAngle(), zoom = viewpoint.GetZoom();
    fields(eye, sight, up, projection, focus, angle, zoom);
    if (!fields.IsReading())
        return;
    viewpoint.Set(eye, sight, up);
    viewpoint.SetProjectionType(projection);
    viewpoint.SetFocus(focus);
    viewpoint.SetAngle(angle);
    viewpoint.SetZoom(zoom);
}

/// What the first form lacks.
void TakeRestOfCamera(Fields& fields, QRT3DViewpoint& viewpoint)
{
    bool isLeftHanded = viewpoint.IsIndirectAxisMode(), isOblique = viewpoint.IsProjectionDirection();
    int clippingMode = viewpoint.GetClippingMode();
    float nearDistance, farDistance;
    viewpoint.GetClippingValue(&nearDistance, &farDistance);
    QRTViewpointGravityMode gravity = viewpoint.GetGravityMode();
    QRTMathDirectionf vertical = viewpoint.GetGravityDirection(), projection = viewpoint.GetProjectionDirection();
    QRTMathVectorf right, up, back; // of the picture, which may turn to the sight with the next change only
    QRTMathPointf eye;
    viewpoint.GetMatrix().GetComponents(right, up, back, eye);
    fields(isLeftHanded, isOblique, clippingMode, nearDistance, farDistance, gravity, vertical, projection, up, back);
    if (!fields.IsReading())
        return;
    if (isLeftHanded)
        viewpoint.SetIndirectAxisMode();
    if (isOblique) {
        // TakeCamera has already set the sight, so it must be fetched before Set replaces it by
        // the direction of the picture, which is the reverse of back. If both agree, say (0, 0,
        // -1) with back at (0, 0, 1), no separate sight is set.
        const QRTMathDirectionf sight = viewpoint.GetSightDirection(), ofPicture(-back);
        viewpoint.Set(viewpoint.GetOrigin(), ofPicture, QRTMathDirectionf(up));
        if (!(ofPicture == sight))
            viewpoint.SetProjectionDirection(sight);
        viewpoint.SetProjectionDirectionAs(projection);
    }
    viewpoint.SetClippingValue(nearDistance, farDistance);
    viewpoint.SetClippingMode(clippingMode);
    viewpoint.SetGravityMode(gravity);
    viewpoint.SetGravityDirection(vertical);
}

} // namespace

// Works straight on the parameters, so whoever reads must call BuildGP afterwards. The header's
// lights and the light reps share this layout; a change here alters both.
void QRTDmuAccess::TakeLight(Fields& fields, QRTLightParameters& light)
{
    fields(light.type, light.mode, light.position, light.direction, light.up, light.right, light.innerAngle,
           light.cutOffAngle, light.exponent, light.applicativeMode);
    for (float* const values : {light.falloff, light.area, light.areaPair})
        fields.Array(values, 2);
    fields.Array(light.attenuation, 3);
    for (float* const color : {light.ambient, light.diffuse, light.specular})
        fields.Array(color, 4);
}

void QRTDmuAccess::Take(RepFields& fields, QRT3DLightSourceRep& rep)
{
    TakeLight(fields, rep._light);
    if (fields.IsReading())
        rep.BuildGP();
}

/// Nobody else says how finely the scene was tessellated: it is the session's accuracy, unless the header knows better.
void QRTDmuAccess::TakeHeader(Fields& fields, QRTVrxHeader& header)
{
    int mode3D = header._sagMode3D, mode2D = header._sagMode2D;
    int gaps = header._wireGaps, smoothness = header._edgeSmoothness;
    float sag3D = header._sag3D, second3D = header._secondSag3D, sag2D = header._sag2D;
    // A mode of -1 marks a header without an accuracy of its own. The session's values go into the
    // locals alone, so writing leaves these members as they were. A mode of 0 takes the
    // proportional accuracy, another one the fixed.
    if (!fields.IsReading() && mode3D == -1) {
        mode3D = QRTGet3DAccuracyMode();
        sag3D = mode3D ? QRTGet3DFixedAccuracy() : QRTGet3DProportionnalAccuracy();
        second3D = QRTGet3DCurveAccuracy();
        mode2D = QRTGet2DAccuracyMode();
        sag2D = mode2D ? QRTGet2DFixedAccuracy() : QRTGet2DProportionnalAccuracy();
        // Only whether the variable exists counts: set to 0, it still gives 1.
        gaps = QRTGetEnv("QRTTessWYSIWYG") != nullptr;
        smoothness = QRTGetEnv("QRTVisEdgeSmoothness") != nullptr;
    }
    unsigned char form = HeaderForm;
    fields(form, header._setting, header._version, mode3D, sag3D, second3D, mode2D, sag2D, gaps, smoothness,
           header._timeStamp, header._k1TextMode, header._sensitiveMode, header._toleranceScale, header._comment);
    if (fields.IsReading()) {
        header._sagMode3D = mode3D;
        header._sag3D = sag3D;
        header._secondSag3D = second3D;
        header._sagMode2D = mode2D;
        header._sag2D = sag2D;
        header._wireGaps = gaps;
        header._edgeSmoothness = smoothness;
    }

    // A flag goes first, then two corners or none. The resize makes room for them when reading;
    // when writing, it holds the box to the two corners that the format has.
    bool hasBox = !header._box.empty();
    fields(hasBox);
    header._box.resize(hasBox ? 2 : 0);
    for (QRTMathPointf& corner : header._box)
        fields(corner);

    // The fewest bytes a light may take, here 32 * 4 = 128, of which the arrays in TakeLight fill
    // 21 * 4 = 84.
    constexpr int LeastLight = 32 * sizeof(float);
    header._lights.resize(fields.Count(header._lights.size(), LeastLight));
    for (QRT3DLightSourceRep*& light : header._lights) {
        // Reading into a longer list leaves null entries, which get a light here; those that exist
        // are filled anew.
        if (!light)
            light = new QRT3DLightSourceRep;
        TakeLight(fields, light->_light);
        light->BuildGP();
    }

    bool hasViewpoint = header._viewpoint != nullptr;
    fields(hasViewpoint);
    // Without a viewpoint the header ends with the flag, so no later form can follow it.
    if (!hasViewpoint)
        return;
    if (!header._viewpoint)
        header._viewpoint = new QRT3DViewpoint;
    TakeCamera(fields, *header._viewpoint);
    const QRTStreamer& streamer = fields.GetStreamer();
    if (!streamer.GetContainer()) // other things may follow in a plain stream
        return;
    // A header that ends here has the first form only. The viewpoint keeps what it has for the
    // rest, and nothing is read past the end.
    if (fields.IsReading() && streamer.GetCurrentPosition() == streamer.GetLength())
        return;
    // Writing sends this number as it is, so the rest of the camera goes out too. Reading replaces
    // it, and an unknown number leaves what follows unread.
    unsigned char next = CameraForm;
    fields(next);
    if (next == CameraForm)
        TakeRestOfCamera(fields, *header._viewpoint);
}

void QRTDmuAccess::SetReadVersion(QRTDescribeVrx& describe, int version)
{
    describe._readVersion = version;
}

namespace {

class HeaderCodec final : public QRTProtocolDmuStream
{
public:
    HRESULT Stream(QRTStreamer& streamer, const QRTVRXSetting*, std::int32_t) override
    {
        auto* const header = static_cast<QRTVrxHeader*>(static_cast<QRTVizBaseIUnknown*>(GetImpl()));
        if (!header)
            return E_FAIL;
        Fields fields(streamer, Fields::Write);
        QRTDmuAccess::TakeHeader(fields, *header);
        return S_OK;
    }
    HRESULT UnStream(QRTStreamer& streamer, void*& read) override
    {
        const auto header = QRTMake<QRTVrxHeader>();
        Fields fields(streamer, Fields::Read);
        QRTDmuAccess::TakeHeader(fields, *header);
        if (streamer.IsCorrupted())
            return E_FAIL;
        // This reference is for the caller, who gets a bare pointer. As read is a void pointer, it
        // must be cast back to exactly QRTVrxHeader.
        header->AddRef();
        read = header.Get();
        return S_OK;
    }
};

const QRTVizBaseCodeExtensionID headerRegistration("QRTVrxHeaderCodec", "QRTVrxHeader", "QRTProtocolDmuStream",
                                                   []() -> QRTVizBaseCodeExtension* { return new HeaderCodec; });

struct DescribeCodec : QRTTie<QRTIDmuStream, QRTDescribeVrx>
{
    using QRTTie::QRTTie;

    HRESULT Write(QRTStreamer& streamer, const QRTVRXSetting*, std::int32_t) override
    {
        Take(streamer, Fields::Write, QRTDescribeVrx::GetCurrentVersion(), QRTDescribeVrx::GetSetting());
        return S_OK;
    }
    HRESULT Read(QRTStreamer& streamer, QRTDescribeVrx*& read) override
    {
        const auto [version, setting] = Take(streamer, Fields::Read, 0, {});
        if (streamer.IsCorrupted())
            return E_FAIL;
        read = new QRTDescribeVrx(setting);
        QRTDmuAccess::SetReadVersion(*read, version);
        return S_OK;
    }

private:
    static std::pair<int, QRTSettingVrx> Take(QRTStreamer& streamer, Fields::Direction direction, int version,
                                              QRTSettingVrx setting)
    {
        unsigned char form = HeaderForm, generation = Generation;
        Fields fields(streamer, direction);
        fields(form, version, setting, generation);
        // When writing, the generation equals ours and the version passes unchanged. A file of
        // generation 2 yields 9999999 instead, whatever version it states.
        return {generation > Generation ? OfLaterGeneration : version, setting};
    }
};

const bool isDescribeOffered = [] {
    QRTFillDictionary(QRTDescribeVrx::MetaObject(), QRTIDmuStream::MetaObject(),
                      QRTLinkTie<DescribeCodec, QRTDescribeVrx>);
    return true;
}();

} // namespace
