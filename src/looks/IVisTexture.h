#pragma once

/// What texture libraries of the application implement; the library itself only names it.
class IVisTexture
{
public:
    IVisTexture(const IVisTexture&) = default;
    IVisTexture& operator=(const IVisTexture&) = default;
    virtual ~IVisTexture() = default;

    virtual void Apply() = 0;

protected:
    IVisTexture() = default;
};
