#pragma once

#include <memory>

/// A host that draws with OpenGL itself on this thread, by EGL or GLX.
class HostPainter
{
public:
    enum class Way { Egl, Glx };
    static std::unique_ptr<HostPainter> Make(Way way); ///< null: not on this machine; GLX wants a screen
    virtual ~HostPainter() = default;
    virtual bool IsCurrent() const = 0; ///< with its surface

    bool HasItsState() const;

protected:
    void SetState();
};
