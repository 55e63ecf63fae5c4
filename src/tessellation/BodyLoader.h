#pragma once

#include <atomic>
#include <cstdint>

class QRTRender;
class QRTRep;
class QRTVizSurfacicRepProxy;

namespace QRTInternal {

/// Brings the bodies of one scene file, in place of their light forms or into them. The file's rep and the light forms hold
/// it by counting. On the scene's thread.
class BodyLoader
{
public:
    void AddRef() const { ++_references; }
    void Release() const
    {
        if (--_references == 0)
            delete this;
    }

    virtual QRTRep* Read(const QRTVizSurfacicRepProxy& lightForm) = 0; ///< the whole body, the caller's; null: damaged
    virtual bool HasDamage() const { return false; }                   ///< of what was read until now something is lost

    // Light forms become finer while they are shown. Each has a number here until it ends.
    virtual std::uint32_t Enter(QRTVizSurfacicRepProxy&) { return 0; }
    virtual void Leave(std::uint32_t) {}
    virtual void NoteView(QRTRender&) {} ///< by frames before they draw the file's content as it is
    virtual void NoteMove() {}           ///< some of the content may be shown elsewhere from now on

protected:
    BodyLoader() = default;
    virtual ~BodyLoader() = default;

private:
    mutable std::atomic<std::uint32_t> _references = 1;
};

} // namespace QRTInternal
