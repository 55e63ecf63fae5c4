#pragma once

#include "support/QRTVisuTexture.h"

/// Textures keep the size they are asked for, and their coordinates always run from 0 to 1.
class QRTGLTexture : public QRTVisuTexture
{
    QRTDeclareClass(QRTGLTexture, QRTVisuTexture)
public:
    QRTGLTexture(int width, int height, QRTTextureFormat format) : QRTVisuTexture(width, height, format) {}

    void SetRectangleMode(int on) override { _rectangleMode = on; }
    int IsRectangleMode() override { return _rectangleMode; }
    void GenerateGPU(std::uint32_t& name) override;
    void BindGPU(std::uint32_t name) override;
    void DeleteGPU(std::uint32_t name) override;

    // From what the current context draws into
    void GrabRGBA(int x, int y, int width, int height) override;
    void GrabZ(int x, int y, int width, int height) override;

private:
    int _rectangleMode = 0;
};

/// The parameters of the texture that is bound.
void SetTextureSampling(QRTTextureWrapping wrapS, QRTTextureWrapping wrapT, QRTTextureFilter magnifying,
                        QRTTextureFilter minifying);
