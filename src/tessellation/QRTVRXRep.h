#pragma once

#include "reps3d/QRT3DBagRep.h"
#include "system/QRTRef.h"
#include "tessellation/BodyLoader.h"

#include <string>

/// Stands for a scene file that is read lightly: large bodies have only a few triangles at first, and get finer while a window
/// shows them. Whoever needs the bodies themselves, to measure them for instance, reads them by SwitchToFull.
///
/// QRTReadVrx makes one where the setting asks for light scenes. CreateSmartRep makes one that reads its file by itself. A rep that
/// you make with a path is empty, and stays so.
class QRTVRXRep : public QRT3DBagRep
{
    QRTDeclareClass(QRTVRXRep, QRT3DBagRep)
    friend class QRTDmuAccess;

public:
    explicit QRTVRXRep(const char* url = nullptr);
    QRTVRXRep(const QRTVRXRep& other) = default;
    QRTVRXRep& operator=(const QRTVRXRep& other) = default;
    static QRTVRXRep* CreateRep(const char* url = nullptr) { return new QRTVRXRep(url); }

    /// The path of the file; null: it has none.
    const char* GetUrl() const { return _url.empty() ? nullptr : _url.c_str(); }
    void SetUrl(const char* url) { _url = url ? url : ""; }

    /// Reads all bodies of the file. S_FALSE: some are damaged, and stay as coarse as they are. A failure: the file can't be read,
    /// and the next call tries again.
    virtual HRESULT SwitchToFull();
    /// Reads this body alone; null: it can't be read, and stays as it is.
    QRTRep* SwitchToFull(QRTVizSurfacicRepProxy& lightForm);
    /// Reads this body with the loader; null: it can't be read.
    static QRTRep* ReadInPlaceOf(QRTVizSurfacicRepProxy& lightForm, QRTInternal::BodyLoader& loader);
    static bool NeedsBodies(const QRTRender& render); ///< true: this render needs the bodies themselves
    /// A simpler rep that tells whether the content is seen; null: there is none.
    virtual QRTRep* GetCullingRep() { return nullptr; }

    QRTList<QRTRep>* GetChildren() const override;
    /// The present children. It reads no file.
    QRTList<QRTRep>* SafeGetChildren() const { return QRT3DBagRep::GetChildren(); }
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

/// Makes a rep that reads its file by itself, as a further library may offer. Null: there is no such library.
QRTVRXRep* CreateSmartRep(const char* path);
