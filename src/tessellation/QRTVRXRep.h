#pragma once

#include "reps3d/QRT3DBagRep.h"
#include "system/QRTRef.h"
#include "tessellation/BodyLoader.h"

#include <string>

/// Stands for a scene file, whose bodies are there in a light form only until somebody needs them: who draws all of it, or
/// walks its children at the full semantic level. Windows are content with the light forms, which become finer where the
/// view shows it.
///
/// Reading a file lightly makes one with the light forms below it, and CreateSmartRep one that reads the file by
/// itself. One that is made with a path alone is empty, and stays so: it only brings bodies in place of light forms.
class QRTVRXRep : public QRT3DBagRep
{
    QRTDeclareClass(QRTVRXRep, QRT3DBagRep)
    friend class QRTDmuAccess;

public:
    explicit QRTVRXRep(const char* url = nullptr);
    QRTVRXRep(const QRTVRXRep& other) = default;
    QRTVRXRep& operator=(const QRTVRXRep& other) = default;
    static QRTVRXRep* CreateRep(const char* url = nullptr) { return new QRTVRXRep(url); }

    const char* GetUrl() const { return _url.empty() ? nullptr : _url.c_str(); } ///< the path of the file; null: none
    void SetUrl(const char* url) { _url = url ? url : ""; }

    /// Puts every body in place of its light form. S_FALSE: some are damaged, and stay as coarse as they are. A failure: the
    /// file can't be read, and the next call tries again.
    virtual HRESULT SwitchToFull();
    QRTRep* SwitchToFull(QRTVizSurfacicRepProxy& lightForm); ///< that one alone; null: it can't be read, and stays
    static QRTRep* ReadInPlaceOf(QRTVizSurfacicRepProxy& lightForm, QRTInternal::BodyLoader& loader); ///< likewise
    static bool NeedsBodies(const QRTRender& render);   ///< light forms don't do for it
    virtual QRTRep* GetCullingRep() { return nullptr; } ///< what stands for the content while it is culled

    QRTList<QRTRep>* GetChildren() const override;
    QRTList<QRTRep>* SafeGetChildren() const { return QRT3DBagRep::GetChildren(); } ///< as they are: reads no file
    int GetIsValidTC() const override; ///< that of all that hangs below, when it is asked first
    void Draw(QRTRender& render, int inside) override;
    void DrawPath(QRTRender& render, int inside, QRTRepPath& path) override;
    QRT3DBoundingSphere GetShowBoundingElement() override;

    /// Counted; who has the file open. One that stands within another file has the other's, and no path.
    void SetLoader(QRTInternal::BodyLoader* loader) { _loader = QRTRef(loader); }
    QRTInternal::BodyLoader* GetLoader() const { return _loader.Get(); } ///< null: nobody, or all bodies are there

protected:
    /// Null: the file has none that could be read. A failure says that there is no such file.
    virtual QRTRef<QRTInternal::BodyLoader> OpenBodies(HRESULT& result) const;

private:
    void InternalSwitchToFull(QRTRep& rep, QRTInternal::BodyLoader& loader);

    std::string _url;
    QRTRef<QRTInternal::BodyLoader> _loader; // null: nobody has opened the file yet
    bool _isLoaded = false, _lacksBodies = false;
    mutable bool _areTexturesChecked = false;
};

/// A rep for the file that loads more cleverly, from the library that knows how. Null: there is none.
QRTVRXRep* CreateSmartRep(const char* path);
