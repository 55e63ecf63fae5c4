#pragma once

#include "card/QRTVisuTexture.h"
#include "opengl/gl/GL.h"

#include <compare>
#include <map>
#include <string>

namespace QRTInternal {

/// Textures keep the size they are asked for, and their coordinates always run from 0 to 1.
class QRTGLTexture : public QRTVisuTexture
{
    QRTDeclareClass(QRTGLTexture, QRTVisuTexture)
public:
    QRTGLTexture(int width, int height, QRTTextureFormat format) : QRTVisuTexture(width, height, format) {}

    void SetRectangleMode(int on) override { _rectangleMode = on; }
    int IsRectangleMode() override { return _rectangleMode; }
    void DeclareToFx(const char* name, QRTVisuContext* context) override;
    void RemoveFromFx() override;
    void GenerateGPU(std::uint32_t& name) override;
    void BindGPU(std::uint32_t name) override;
    void DeleteGPU(std::uint32_t name) override;

    // From what the current context draws into
    void GrabRGBA(int x, int y, int width, int height) override;
    void GrabZ(int x, int y, int width, int height) override;

private:
    int _rectangleMode = 0;
    std::string _effectName; ///< by which effects know it, in that context
    QRTVisuContext* _effectContext = nullptr;
};

/// How a texture is read between and beyond its texels.
struct TextureSampling
{
    QRTTextureWrapping wrapS, wrapT;
    QRTTextureFilter magnifying, minifying;

    auto operator<=>(const TextureSampling&) const = default;
    void SetOnTexture() const; ///< the one that is bound
    GLuint MakeSampler() const;
};

/// How textures are read: one for each way, as long as the context.
class Samplers
{
public:
    Samplers() = default;
    ~Samplers();
    Samplers(const Samplers&) = delete;
    Samplers& operator=(const Samplers&) = delete;

    GLuint Get(const TextureSampling& sampling);
    GLuint GetOfMean(); ///< shows the mean of all pixels everywhere

private:
    std::map<TextureSampling, GLuint> _samplers;
    GLuint _ofMean = 0;
};

} // namespace QRTInternal
