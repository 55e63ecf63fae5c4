/*
 * Writes and reads bodies and wires for QRTProtocolUVRStream. The streaming format in the options
 * decides the path: refinable bodies are coded by the options object, ordinary ones by whatever
 * codec FindCodec returns. BodyCodec does both directions and tries Fit before writing, while
 * SmoothCodec only writes, since its reps need no fitting. On the refinable path the order is an
 * optional class name, the body, then the QRT3DRep fields from version 9 on, and reading follows
 * the same order after the name. The table at the end ties each codec to the class it serves.
 */
#include "basics/QRTVizBaseCodeExtensionID.h"
#include "files/QRTVizUVRStreamOptions.h"
#include "files/SceneCodec.h"
#include "files/SceneProtocols.h"
#include "foundation/OwnRep.h"
#include "looks/QRTMappingOperator.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "reps3d/QRTMonoWireRep.h"
#include "streams/QRTStreamer.h"
#include "system/As.h"
#include "system/QRTEnvironment.h"
#include "tessellation/QRTMeshRefiner.h"
#include "tessellation/QRTSurfacicRep.h"
#include "tessellation/QRTVizMonoWireRep.h"
#include "tessellation/QRTVizSurfacicRepProxy.h"
#include "tessellation/QRTVizUV3DRep.h"

#include <cstdio>
#include <memory>

// How bodies and wires stand in streams of refinable surfaces: as the plug-in for these codes them, followed by what all 3D
// reps have, or as in other scene files. An application's fitter may first make smooth surfaces of their triangles.

using namespace QRTInternal;

namespace {

// The first bound is tested on both writing and reading, so the two must change together. The
// second matters only to the writer: a wire at version 10 gets rep fields but is not fitted.
constexpr unsigned FirstWithRepFields = 9, FirstWithFittedWires = 11; // versions of bodies

// Looks are carried over by index, which relies on the fitter keeping faces and lines in the order
// of the source. Elements without a look of their own are left as they are.
void TakeLooks(QRTSurfacicRep& fitted, const QRTSurfacicRep& source, QRTStreamer& streamer)
{
    for (int i = 0; i < source.GeomNumberOfFaces(); ++i)
        if (const auto* const look = source.GeomFaceAttribut(i))
            fitted.SetGeomFaceAttribut(i, *look);
    for (int i = 0; i < source.GeomNumberOfElt(QRTGeomLines); ++i)
        if (const auto* const look = source.GeomEltAttribut(QRTGeomLines, i))
            fitted.SetGeomEltAttribut(QRTGeomLines, i, *look);
    // These looks are held per kind, not per element. The loop relies on the enum order, and stops
    // before points.
    for (int type = QRTGeomBorderEdges; type < QRTGeomPoints; ++type)
        if (const auto* const look = source.GeomEltAttribut(static_cast<QRTGeomType>(type)))
            fitted.SetGeomEltAttribut(static_cast<QRTGeomType>(type), *look);
    // Without a current mapping operator the faces keep the texture coordinates the fitter gave
    // them.
    const QRTMappingOperator* const mapping = streamer.GetCurrentMappingOperator();
    if (!mapping)
        return;
    fitted.SetEditMode(1);
    for (int i = 0; i < fitted.GeomNumberOfFaces(); ++i)
        if (QRT3DFaceGP* const face = fitted.GeomFace(i))
            face->ComputeTextureCoordinates(mapping, nullptr);
}

// The streamer is unused, but lets Fit call either overload with the same arguments.
void TakeLooks(QRTMonoWireRep& fitted, const QRTMonoWireRep& source, QRTStreamer&)
{
    for (int i = 0; i < source.GeomNumberOfElt(QRTWireEdges); ++i)
        if (const auto* const look = source.GeomEltAttribut(QRTWireEdges, i))
            fitted.SetGeomEltAttribut(QRTWireEdges, i, *look);
    if (const auto* const look = source.GeomEltAttribut(QRTWireFaces))
        fitted.SetGeomEltAttribut(QRTWireFaces, *look);
}

/// The smooth form of a body. Null: nobody can make one.
template <class Rep>
OwnRep<QRTRep> Fit(const Rep& source, const QRTVizUVRStreamOptions& options, QRTStreamer& streamer)
{
    constexpr int ForStreams = 2;
    // Read once for each Rep that Fit is instantiated with, so changing the variable later in the
    // process has no effect.
    static const bool isTraced = QRTGetEnv("QRTUVTraces") != nullptr;
    // Stays null when no fitter is installed, which ends in the null return below.
    QRTRep* made = nullptr;
    if (QRTMeshFitter* const fitter = QRTMeshFitter::GetFitter()) {
        fitter->SetUVBaseMeshFittingMode(ForStreams);
        fitter->CreateUVBaseMesh(&source, options.GetUVAccuracy(), static_cast<int>(options.GetFittingLevel()), made);
    }
    OwnRep<QRTRep> fitted(made);
    if (isTraced)
        std::puts(fitted ? "body fitted with bezier method" : "body fitting KO");
    // A result of another class than the source counts as no result, because the looks could not
    // be copied and the class name in the stream would not match.
    auto* const body = As<Rep>(fitted.get());
    if (!body)
        return nullptr;
    TakeLooks(*body, source, streamer);
    return fitted;
}

/// Not behind a body that can't be coded: it stands there in another form, and the streamer would take a shared material for
/// written.
HRESULT WriteRepFields(QRT3DRep& rep, QRTStreamer& streamer, const QRTVizUVRStreamOptions& options, HRESULT body)
{
    // The qualified call bypasses overrides in derived classes, so only the part common to 3D reps
    // is written after the body.
    if (SUCCEEDED(body) && options.GetUVVersion() >= FirstWithRepFields)
        rep.QRT3DRep::Stream(streamer, 0);
    return body;
}

template <class Rep>
class BodyCodec : public QRTProtocolUVRStream
{
public:
    HRESULT Stream(QRTStreamer& streamer, QRTVizUVRStreamOptions& options, std::int32_t withCode) override
    {
        // The cast is unchecked: it holds only because the registration table pairs this codec
        // with the class Rep.
        auto* const rep = static_cast<Rep*>(static_cast<QRTBaseUnknown*>(GetImpl()));
        if (!rep)
            return E_FAIL;
        switch (options.GetStreamingFormat()) {
        case QRTUVBodies:
            return WriteRefinable(*rep, streamer, options, withCode);
        case QRTDmuBodies:
            return WriteOrdinary(*rep, streamer, options, withCode);
        default:
            return E_FAIL;
        }
    }

    HRESULT UnStream(QRTStreamer& streamer, QRTVizUVRStreamOptions& options, QRTRep*& read) override
    {
        // Cleared first, so that the early failures leave the caller with null.
        read = nullptr;
        if (options.GetStreamingFormat() == QRTDmuBodies)
            return ReadOrdinary(streamer, read);
        if (options.GetStreamingFormat() != QRTUVBodies)
            return E_FAIL;
        const HRESULT result = options.ReadUVBody(streamer, read);
        auto* const body = As<QRT3DRep>(read);
        if constexpr (IsWire)
            if (auto* const wire = As<QRT3DGeomRep>(read))
                wire->SetGeomSag(options.GetUVAccuracy());
        // The version test mirrors WriteRepFields; if they differed, the stream position would be
        // wrong for whatever follows.
        if (body && options.GetUVVersion() >= FirstWithRepFields)
            body->QRT3DRep::UnStream(streamer);
        return result;
    }

private:
    static constexpr bool IsWire = std::is_same_v<Rep, QRTMonoWireRep>;
    static constexpr bool IsLightForm = std::is_same_v<Rep, QRTVizSurfacicRepProxy>;

    static HRESULT WriteRefinable(Rep& rep, QRTStreamer& streamer, QRTVizUVRStreamOptions& options, int withCode)
    {
        if constexpr (IsLightForm) {
            return E_FAIL; // its file has the body
        } else {
            if (withCode)
                streamer.WriteClassName(Rep::ClassName());
            // Surfaces are fitted at any version, wires from 11. A wire at version 10 is thus
            // written with flag 0 and level 0, and at version 11, if fitted, with flag 1 and the
            // level of the options.
            const OwnRep<QRTRep> fitted =
                !IsWire || options.GetUVVersion() >= FirstWithFittedWires ? Fit(rep, options, streamer) : nullptr;
            const HRESULT result = fitted
                                       ? options.WriteUVBody(streamer, fitted.get(), 1, options.GetFittingLevel())
                                       : options.WriteUVBody(streamer, &rep, 0, IsWire ? 0 : options.GetFittingLevel());
            // The fields come from the source rep, not from the fitted one, which received only
            // looks.
            return WriteRepFields(rep, streamer, options, result);
        }
    }

    static HRESULT WriteOrdinary(Rep& rep, QRTStreamer& streamer, const QRTVizUVRStreamOptions& options, int withCode)
    {
        if constexpr (IsLightForm) {
            return E_FAIL;
        } else {
            OwnRep<QRTRep> fitted;
            if constexpr (!IsWire) {
                // Fitting is opt-in here, by the mere presence of the variable. Bodies with points
                // are written as they are; TakeLooks would carry over no looks for points.
                static const bool isFitted = QRTGetEnv("WriteUVRCGMode") != nullptr;
                if (isFitted && rep.GeomNumberOfElt(QRTGeomPoints) == 0)
                    fitted = Fit(rep, options, streamer);
            }
            // The codec is looked up for the object actually written, and fitted must outlive the
            // Stream call.
            const auto codec = FindCodec(fitted ? fitted.get() : &rep);
            return codec ? codec->Stream(streamer, options.GetVRXSettings(), withCode) : E_FAIL;
        }
    }

    static HRESULT ReadOrdinary(QRTStreamer& streamer, QRTRep*& read)
    {
        // No object exists yet, so the codec is found by class name.
        const auto codec = FindCodec(Rep::ClassName());
        if (!codec)
            return E_FAIL;
        void* found = nullptr;
        const HRESULT result = codec->UnStream(streamer, found);
        read = static_cast<QRTRep*>(found);
        return result;
    }
};

/// What is smooth already stands there as an ordinary one that was made so, and is read as such.
template <class Rep, class Ordinary>
class SmoothCodec : public QRTProtocolUVRStream
{
public:
    HRESULT Stream(QRTStreamer& streamer, QRTVizUVRStreamOptions& options, std::int32_t withCode) override
    {
        auto* const rep = static_cast<Rep*>(static_cast<QRTBaseUnknown*>(GetImpl()));
        if (!rep || options.GetStreamingFormat() != QRTUVBodies)
            return E_FAIL;
        // The ordinary name leads the reader to BodyCodec, which is why UnStream below only fails.
        if (withCode)
            streamer.WriteClassName(Ordinary::ClassName());
        const HRESULT result = options.WriteUVBody(streamer, rep, 1, options.GetFittingLevel());
        return WriteRepFields(*rep, streamer, options, result);
    }
    HRESULT UnStream(QRTStreamer&, QRTVizUVRStreamOptions&, QRTRep*& read) override
    {
        read = nullptr;
        return E_FAIL;
    }
};

template <class Codec>
QRTVizBaseCodeExtension* Make()
{
    return new Codec;
}

// Each row gives the extension's name, the class it extends, the protocol and the maker. The class
// must agree with the first template argument of the codec, as Stream casts to it without a check.
const QRTVizBaseCodeExtensionID registrations[] = {
    {"QRTUVRStreamSurfacicRep", "QRTSurfacicRep", "QRTProtocolUVRStream", Make<BodyCodec<QRTSurfacicRep>>},
    {"QRTUVRStreamMonoWireRep", "QRTMonoWireRep", "QRTProtocolUVRStream", Make<BodyCodec<QRTMonoWireRep>>},
    {"QRTUVRStreamVizSurfacicRepProxy", "QRTVizSurfacicRepProxy", "QRTProtocolUVRStream",
     Make<BodyCodec<QRTVizSurfacicRepProxy>>},
    {"QRTUVRStreamUV3DRep", "QRTVizUV3DRep", "QRTProtocolUVRStream", Make<SmoothCodec<QRTVizUV3DRep, QRTSurfacicRep>>},
    {"QRTUVRStreamVizMonoWireRep", "QRTVizMonoWireRep", "QRTProtocolUVRStream",
     Make<SmoothCodec<QRTVizMonoWireRep, QRTMonoWireRep>>},
};

} // namespace
