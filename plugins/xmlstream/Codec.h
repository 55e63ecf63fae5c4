#pragma once

#include "files/QRTXMLServices.h"
#include "files/SceneProtocols.h"
#include "foundation/OwnRep.h"
#include "looks/Inheritance.h"
#include "system/QRTRef.h"
#include "system/QRTStorage.h"
#include "system/QRTUnicodeString.h"
#include "xml/QRTLightXml.h"
#include "xmlstream/SceneXMLStreamer.h"

#include <utility>

class QRTSurfacicRep;

namespace QRTInternal {

using Element = QRTRef<QRTLightXmlElementItf>;
using Options = QRTVizXMLStreamOptions;

bool IsForK(const Options& options);
void SetType(QRTLightXmlElementItf& element, const char* className, const Options& options);
Element Make(const char* name);

/// Calls `visit` with each child and its name, until it answers false.
template <class Visit>
void ForChildren(const QRTLightXmlElementItf& element, Visit visit)
{
    for (auto child = Element::Take(element.GetFirstChild()); child; child = Element::Take(child->GetNextSibling())) {
        QRTUnicodeString name;
        child->GetName(name);
        if (!visit(*child, name))
            return;
    }
}

/// What an element says of its rep beside the look of its parts, where that isn't the usual.
void WriteMarks(const QRTRep& rep, QRTLightXmlElementItf& element, const Options& options, bool withColor = true);
void ReadMarks(const QRTLightXmlElementItf& element, QRTRep& rep);

/// Writes reps of a class as elements, and reads them.
template <class Rep>
class Codec : public QRTProtocolXMLStream
{
public:
    HRESULT Stream(QRTLightXmlElementItf& element, QRTVizXMLStreamer& streamer, const Options& options) override
    {
        auto* const rep = static_cast<Rep*>(static_cast<QRTBaseUnknown*>(GetImpl()));
        if (!rep)
            return E_FAIL;
        const HRESULT result = Write(*rep, element, static_cast<SceneXMLStreamer&>(streamer), options);
        WriteMarks(*rep, element, options);
        return result;
    }
    HRESULT UnStream(const QRTLightXmlElementItf& element, QRTVizXMLStreamer& streamer, const Options& options,
                     QRTRep*& read) override
    {
        auto& scene = static_cast<SceneXMLStreamer&>(streamer);
        read = scene.IsRefused() ? nullptr : Read(element, scene, options);
        if (read && scene.IsRefused())
            std::exchange(read, nullptr)->Destroy();
        if (!read)
            return E_FAIL;
        ReadMarks(element, *read);
        return scene.IsWhole() ? S_OK : QRTStgDamaged;
    }

private:
    virtual HRESULT Write(Rep& rep, QRTLightXmlElementItf& element, SceneXMLStreamer& streamer,
                          const Options& options) = 0;
    virtual QRTRep* Read(const QRTLightXmlElementItf& element, SceneXMLStreamer& streamer, const Options& options) = 0;
};

/// What a rep shows below it, for as long as that is written.
class MaterialInForce
{
public:
    MaterialInForce(SceneXMLStreamer& streamer, const QRTRep& rep)
        : _streamer(streamer), _isPushed(rep.GetGraphicMaterial() && rep.GetMaterialInheritance())
    {
        if (_isPushed)
            streamer.PushMaterial(rep.GetGraphicMaterial(),
                                  static_cast<_XMLMaterialInheritance>(rep.GetMaterialInheritance()));
    }
    MaterialInForce(const MaterialInForce&) = delete;
    MaterialInForce& operator=(const MaterialInForce&) = delete;
    ~MaterialInForce()
    {
        if (_isPushed)
            _streamer.PopMaterial();
    }

private:
    SceneXMLStreamer& _streamer;
    const bool _isPushed;
};

/// The same for the looks that it lends.
class LooksInForce
{
public:
    LooksInForce(SceneXMLStreamer& streamer, const QRTRep& rep)
        : _streamer(streamer),
          _lent(QRTInheritance::End(static_cast<int>(rep.GetInheritanceMode()))),
          _look(rep.GetGraphicAttributeSet())
    {
        _streamer.SetInheritanceMode(_lent, _look, true);
    }
    LooksInForce(const LooksInForce&) = delete;
    LooksInForce& operator=(const LooksInForce&) = delete;
    ~LooksInForce() { _streamer.SetInheritanceMode(_lent, _look, false); }

private:
    SceneXMLStreamer& _streamer;
    const unsigned _lent;
    const QRTGraphicAttributeSet _look;
};

/// The attribute of a body whose parts are those of a custom rep, which has no outlines by itself.
constexpr const char* CustomRep = "custom";

/// The element of a body, also for reps that are written as one.
HRESULT WriteBody(QRTSurfacicRep& body, QRTLightXmlElementItf& element, SceneXMLStreamer& streamer,
                  const Options& options);
QRTVizBaseCodeExtension* MakeBodyCodec();

} // namespace QRTInternal
