/*
 * Ties one texture to what each context's storage manager keeps for it under a shared number. Bind
 * finds or makes that storage and has a name generated when there is none or it is no longer
 * valid. Changes of size or parameters go through InvalidateTexture, which resets the storages and
 * drops the pixels, so the work on the card waits for the next Bind. Pixels in memory are a
 * separate matter: they are allocated on demand, and only if the texture was told to keep them.
 */
#include "card/QRTVisuTexture.h"

#include "card/QRTVisTexturesStorageManager.h"
#include "card/QRTVisuContext.h"

#include <cstddef>
#include <new>

std::int16_t QRTVisuTexture::_s_textureClampAbilityFlag = -1;
std::int16_t QRTVisuTexture::_s_depthTextureAbilityFlag = -1;
std::int16_t QRTVisuTexture::_s_shadowAbilityFlag = -1;
std::int16_t QRTVisuTexture::_s_rectangleTextureAbilityFlag = -1;

QRTVisuTexture::QRTVisuTexture(int width, int height, QRTTextureFormat format)
    : _width(width), _height(height), _format(format), _readFormat(format)
{}

QRTVisuTexture::~QRTVisuTexture()
{
    // Number 0 stands until a Bind has made a storage, so there is nothing to free.
    if (_number != 0 && _number != ~0u)
        QRTVisTexturesStorageManager::sFreeStorageInAllManagers(_number);
}

void QRTVisuTexture::DeclareToFx(const char*, QRTVisuContext*) {}

void QRTVisuTexture::RemoveFromFx() {}

void QRTVisuTexture::SetRectangleMode(int) {}

int QRTVisuTexture::IsRectangleMode()
{
    return 0;
}

void QRTVisuTexture::GrabZ(int, int, int, int) {}

void QRTVisuTexture::GrabRGBA(int, int, int, int) {}

void QRTVisuTexture::EnableTargetGPU() {}

void QRTVisuTexture::DisableTargetGPU() {}

void QRTVisuTexture::DeleteGPU(std::uint32_t) {}

void QRTVisuTexture::GenerateGPU(std::uint32_t&) {}

void QRTVisuTexture::BindGPU(std::uint32_t) {}

std::uint32_t QRTVisuTexture::Bind(QRTVisuContext* context)
{
    EnableTargetGPU();
    QRTVisTexturesStorageManager* const manager = context ? context->GetTexturesStorageManager() : nullptr;
    if (!manager)
        return 0;
    QRTVisTexturesStorage* storage = manager->GetStorage(_number);
    if (!storage) {
        const std::uint32_t number = manager->CreateStorage(_number);
        storage = manager->GetStorage(number);
        if (!storage)
            return 0;
        // ID 0 sends the new storage through the generation below.
        storage->SetID(0);
        storage->SetValid(0);
        // Kept only once the storage is found, so a failed attempt leaves the old number in place.
        _number = number;
    }
    std::uint32_t name = storage->GetID();
    if (name == 0 || !storage->IsValid()) {
        // An invalid storage still holds its old name, say 7. That one is deleted first, because
        // SetID then overwrites the storage's record of it.
        if (name != 0)
            DeleteGPU(name);
        GenerateGPU(name);
        storage->SetID(name);
        storage->SetValid(1);
    }
    BindGPU(name);
    return name;
}

std::uint32_t QRTVisuTexture::UnBind(QRTVisuContext*)
{
    BindGPU(0);
    DisableTargetGPU();
    return 0;
}

std::uint32_t QRTVisuTexture::GetTextureIndice(QRTVisuContext* context) const
{
    // Looks without making anything and does not ask IsValid, so the answer may be a name that the
    // next Bind replaces.
    QRTVisTexturesStorageManager* const manager = context ? context->GetTexturesStorageManager() : nullptr;
    const QRTVisTexturesStorage* const storage = manager ? manager->GetStorage(_number) : nullptr;
    return storage ? storage->GetID() : 0;
}

void QRTVisuTexture::GetDimension(int& width, int& height) const
{
    width = _width;
    height = _height;
}

void QRTVisuTexture::SetDimension(int width, int height)
{
    if (width == _width && height == _height)
        return;
    _width = width;
    _height = height;
    // The pixel array was made for the old size and must not outlive it.
    InvalidateTexture();
}

void QRTVisuTexture::ResizeDimensionToPowerOf2()
{
    SetDimension(RoundUpToPowerOf2(_width), RoundUpToPowerOf2(_height));
}

int QRTVisuTexture::RoundUpToPowerOf2(int size)
{
    // Doubling beyond 2^30 would overflow a 32-bit int, so larger sizes get this value too.
    // Otherwise 600 gives 1024, 512 stays, and 0 or less gives 1.
    constexpr int Largest = 1 << 30;
    int power = 1;
    while (power < size && power < Largest)
        power *= 2;
    return power;
}

unsigned char* QRTVisuTexture::GetPixelsArray()
{
    CheckDataAllocation();
    return _pixels.get();
}

void QRTVisuTexture::CheckDataAllocation()
{
    std::size_t size = 0; // of a pixel
    switch (_format) {
    case QRTTextureRGBA:
        size = 4;
        break;
    case QRTTextureGrey:
    case QRTTextureDepthAsColour:
    case QRTTextureDepth:
        size = 1;
        break;
    }
    // A format that leaves size at 0 gets no array. 256 x 128 in RGBA gives 131072 zeroed bytes;
    // the sides are widened first, so the product is not computed in int. If memory is short, the
    // pointer stays null.
    if (_keepsPixels == 1 && !_pixels && size > 0 && _width > 0 && _height > 0)
        _pixels.reset(new (std::nothrow) unsigned char[std::size_t(_width) * std::size_t(_height) * size]());
}

void QRTVisuTexture::SetTextureParameters(const QRTVisuTextureParameters& parameters)
{
    _parameters = parameters;
    InvalidateTexture();
}

void QRTVisuTexture::InvalidateTexture()
{
    QRTVisTexturesStorageManager::sResetStorageInAllManagers(_number);
    _pixels.reset();
}
