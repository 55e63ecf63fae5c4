#include "QRTDmuAccess.h"
#include "RecordCodes.h"
#include "RepFields.h"
#include "SceneRecords.h"
#include "basics/QRTVizBaseCodeExtensionID.h"
#include "files/QRTVizUVRStreamOptions.h"
#include "files/SceneProtocols.h"
#include "foundation/QRTModelIdentificator.h"
#include "foundation/QRTRep.h"
#include "reps3d/QRT3DBagRep.h"
#include "system/As.h"
#include "tessellation/QRTVRXRep.h"
#include "tessellation/QRTVizSurfacicRepProxy.h"

#include <memory>

// Loading the library offers a codec for each class that stands in scene files.

using namespace QRTInternal;

namespace {

struct EndBag
{
    void operator()(QRT3DBagRep* bag) const ///< its content stays
    {
        bag->RemoveChild(*(*bag->GetChildren())[0]);
        bag->Destroy();
    }
};

/// Who reads the name of the root would call the codec of refinable ones, which hasn't written it.
bool IsTakenForRefinable(const QRTStreamer& streamer, const char* className)
{
    const QRTVizUVRStreamOptions* const options = streamer.GetUVR();
    return options && options->GetStreamingFormat() == QRTUVBodies && FindRefinableCodec(className);
}

class SceneCodec final : public QRTProtocolDmuStream
{
public:
    HRESULT Stream(QRTStreamer& streamer, const QRTVRXSetting* setting, std::int32_t withCode) override
    {
        auto* rep = static_cast<QRTRep*>(static_cast<QRTBaseUnknown*>(GetImpl()));
        if (!rep)
            return E_FAIL;
        // The file's own rep would add a level with each save. What it was given since stands in a bag.
        std::unique_ptr<QRT3DBagRep, EndBag> given;
        while (auto* const file = dynamic_cast<QRTVRXRep*>(rep)) {
            const ::list<QRTRep>* const content = file->GetChildren();
            if (!content || content->Size() != 1)
                break;
            if (!QRTDmuAccess::IsAsMade(*file)) {
                given.reset(new QRT3DBagRep(*file));
                QRTModelIdentificator nobody; // whose manager would hear that the bag ends
                given->SetNewId(nobody);
                rep = given.get();
                break;
            }
            rep = (*content)[0];
        }
        const RepClass* const repClass = FindRepClass(rep->GetMetaObject(), streamer.GetCurrentVersion());
        if (!repClass && QRTDmuAccess::GetPieces(*rep).empty())
            return E_FAIL;
        const bool isNoRoot = repClass && (repClass->ownCode || IsTakenForRefinable(streamer, repClass->name));
        const std::unique_ptr<QRT3DBagRep, EndBag> bag(isNoRoot ? new QRT3DBagRep : nullptr);
        if (bag) { // files can't begin with it
            bag->AddChild(*rep);
            rep = bag.get();
        }
        WriteScene(streamer, setting, *rep, withCode != 0);
        return S_OK;
    }
    /// Given a light form, it comes back as the whole body.
    HRESULT UnStream(QRTStreamer& streamer, void*& read) override
    {
        const auto* const lightForm = read ? As<QRTVizSurfacicRepProxy>(static_cast<QRTRep*>(read)) : nullptr;
        bool isWhole = true;
        QRTRep* const rep =
            lightForm ? ReadBody(streamer, *lightForm, isWhole) : ReadScene(streamer, GetID()->GetImplId(), isWhole);
        read = rep;
        return !rep ? E_FAIL : isWhole ? S_OK : S_FALSE;
    }
};

QRTVizBaseCodeExtension* Make()
{
    return new SceneCodec;
}

const auto registrations = [] {
    std::vector<std::unique_ptr<QRTVizBaseCodeExtensionID>> ids;
    const auto add = [&](const char* repClass) {
        ids.push_back(
            std::make_unique<QRTVizBaseCodeExtensionID>("QRTSceneCodec", repClass, "QRTProtocolDmuStream", Make));
    };
    for (const RepClass& repClass : GetRepClasses())
        add(repClass.name);
    for (const char* const base : {"QRT3DRep", "QRT2DRep"}) // of those that are kept in pieces
        add(base);
    return ids;
}();

} // namespace
