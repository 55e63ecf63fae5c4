/*
 * Registers simple codecs under the class names of real records, so that tests can write and read
 * scenes without the library that normally does this. A test keeps one PlainCodec alive, sets its
 * static fields after constructing it, and then saves or loads. A bag becomes its number of
 * children followed by the children themselves, depth first, so a tree of bags comes back with its
 * shape but without its other content.
 */
#pragma once

#include "files/QRTVrxHeader.h"
#include "files/SceneProtocols.h"
#include "foundation/QRTRep.h"
#include "reps2d/QRT2DBagRep.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DBagRepWithToleranceScale.h"
#include "settings/QRTInterfaceIdentifiers.h"
#include "streams/QRTDescribeVrx.h"
#include "streams/QRTStreamer.h"
#include "system/QRTComponents.h"
#include "system/QRTLibraries.h"
#include "system/QRTTie.h"

class QRTDmuAccess
{
public:
    static void SetReadVersion(QRTDescribeVrx& describe, int version) { describe._readVersion = version; }
};

/// Plays the library that knows the records: of bags it keeps their number of children, of the header only the scale.
class PlainCodec
{
public:
    // These are static because the codecs are made by factories that know no PlainCodec. The
    // constructor resets them, so a test has to set them after it.
    static inline int version = 0;     // written instead of the current one
    // The value -1 never matches the count, so nothing fails. With 2, the records numbered 0 and 1
    // are written and the third one fails.
    static inline int failsAfter = -1; // records
    static inline int recordsWritten = 0;

    PlainCodec()
    {
        version = 0;
        failsAfter = -1;
        recordsWritten = 0;
        QRTSetEntryPoint("QRTVisDmuStream", nullptr, &version); // so that the real one isn't loaded
        QRTFillDictionary(QRTDescribeVrx::MetaObject(), QRTIDmuStream::MetaObject(),
                          QRTLinkTie<DescribeCodec, QRTDescribeVrx>);
    }

private:
    struct DescribeCodec : QRTTie<QRTIDmuStream, QRTDescribeVrx>
    {
        using QRTTie::QRTTie;
        HRESULT Write(QRTStreamer& streamer, const QRTVRXSetting*, std::int32_t) override
        {
            streamer.WriteLong(version ? version : QRTDescribeVrx::GetCurrentVersion());
            return S_OK;
        }
        HRESULT Read(QRTStreamer& streamer, QRTDescribeVrx*& read) override
        {
            int found = 0;
            streamer.ReadLong(found);
            // Checked before anything is made, so a failure leaves nothing to free.
            if (streamer.IsCorrupted())
                return E_FAIL;
            read = new QRTDescribeVrx;
            QRTDmuAccess::SetReadVersion(*read, found);
            return S_OK;
        }
    };

    struct HeaderCodec : QRTProtocolDmuStream
    {
        HRESULT Stream(QRTStreamer& streamer, const QRTVRXSetting*, std::int32_t) override
        {
            float scale = 0;
            const int areSeveral = static_cast<QRTVrxHeader*>(GetImpl())->GetToleranceScale(scale);
            // A negative number marks several scales, of which none is kept. Reading passes it on
            // to SetToleranceScale as it is.
            streamer.WriteFloat(areSeveral ? -1 : scale);
            return S_OK;
        }
        HRESULT UnStream(QRTStreamer& streamer, void*& read) override
        {
            float scale = 0;
            streamer.ReadFloat(scale);
            auto* const header = new QRTVrxHeader;
            header->SetToleranceScale(scale);
            read = header;
            return S_OK;
        }
    };

    template <class Bag>
    struct BagCodec : QRTProtocolDmuStream
    {
        HRESULT Stream(QRTStreamer& streamer, const QRTVRXSetting*, std::int32_t withCode) override
        {
            return Write(*static_cast<QRTRep*>(static_cast<QRTBaseUnknown*>(GetImpl())), streamer, withCode);
        }
        static HRESULT Write(QRTRep& rep, QRTStreamer& streamer, std::int32_t withCode)
        {
            // Counts before it decides, so the record that fails is included in recordsWritten.
            if (recordsWritten++ == failsAfter)
                return E_FAIL;
            // Only the outermost record may carry its class name. Children are written without
            // one, and UnStream makes each of them a Bag of the same kind as its father.
            if (withCode)
                streamer.WriteClassName(Bag::ClassName());
            const list<QRTRep>* const children = rep.GetChildren();
            streamer.WriteLong(children ? children->Size() : 0);
            for (int i = 0; children && i < children->Size(); ++i)
                if (FAILED(Write(*(*children)[i], streamer, 0)))
                    return E_FAIL;
            return S_OK;
        }
        HRESULT UnStream(QRTStreamer& streamer, void*& read) override
        {
            auto* const bag = new Bag;
            // The pointer leaves as void, so it must be stored as the very type it is cast back
            // to, which is QRTRep and not Bag. It is set before anything can fail, so the
            // recursion below gets a child in any case.
            read = static_cast<QRTRep*>(bag);
            int count = 0;
            streamer.ReadLong(count);
            // Each child takes at least the four bytes of its own count, so a count that the rest
            // of the stream can't hold is refused before the loop. The product is 64 bits wide
            // because a count of 2^30 would already overflow an int.
            if (!streamer.HasBytes(std::int64_t{count} * 4))
                return E_FAIL;
            for (int i = 0; i < count && !streamer.IsCorrupted(); ++i) {
                void* child = nullptr;
                // The result isn't needed: a child that failed is still added, and a corrupted
                // streamer ends the loop.
                UnStream(streamer, child);
                bag->AddChild(*static_cast<QRTRep*>(child));
            }
            return S_OK;
        }
    };

    template <class Codec>
    static QRTVizBaseCodeExtension* Create()
    {
        return new Codec;
    }
    // Ties a class name to the function that makes its codec. The name has to be that of the
    // class, since records are looked up by it.
    template <class Codec>
    struct Registration : QRTVizBaseCodeExtensionID
    {
        explicit Registration(const char* name)
            : QRTVizBaseCodeExtensionID("PlainCodec", name, QRTProtocolDmuStream::ClassID()->GetProtocolId(),
                                        Create<Codec>)
        {}
    };

    Registration<HeaderCodec> _header{"QRTVrxHeader"};
    Registration<BagCodec<QRT3DBagRep>> _bag{"QRT3DBagRep"};
    Registration<BagCodec<QRT2DBagRep>> _drawing{"QRT2DBagRep"};
};
