/*
 * Keeps images for textures and the registers that find them again. GetImage looks for a path in
 * the list, and otherwise reads the file, copies its pixels into a texture and lists it. Scenes go
 * through StreamOnce and UnStreamOnce, which write a shared image once and let like pictures of
 * one file borrow their pixels from a lender. A change of pixels resets the storage on the cards
 * and what is known about opacity. One recursive lock guards the registers, and reference counts
 * decide when an image may end.
 */
#include "images/QRTTexturePixelImage.h"

#include "basics/InUse.h"
#include "basics/list.h"
#include "card/QRTVisTexturesStorageManager.h"
#include "images/PixelRows.h"
#include "images/QRTImageCoders.h"
#include "images/QRTImagePaths.h"
#include "looks/QRTMaterialNotification.h"
#include "looks/ShadowChanges.h"
#include "settings/QRTVisualizationSettings.h"
#include "streams/ReadSharedIndex.h"
#include "system/Lasting.h"
#include "system/QRTCallbackManager.h"

#include <algorithm>
#include <cctype>
#include <mutex>
#include <string>
#include <string_view>
#include <unordered_map>

namespace {

constexpr char TextureLibrary[] = "QRTVisTextureObjects";

// The lock is recursive because its holders call each other: EmptyList calls RemoveList, which may
// call Destroy, and each of them takes it. A listed image has one reference for its place in the
// list. The other two registers hold none, so the destructor has to take the image out of them.
struct Textures
{
    std::recursive_mutex lock;
    list<QRTTexturePixelImage> all, listed;
    std::unordered_map<std::size_t, QRTTexturePixelImage*> lenders; // to those of scenes, by a hash of what they are
};

Textures& GetTextures() // images that live on at the end of the process find it
{
    static QRTInternal::Lasting<Textures> textures;
    return *textures;
}

bool HasAlpha(QRTPixelImageFormat format)
{
    return format == QRTPixelsGreyAlpha || format == QRTPixelsRGBA;
}

std::size_t Hash(const QRTPixelImage& image)
{
    int width, height;
    image.GetSize(width, height);
    // The size isn't part of the hash: 2 x 8 and 4 x 4 grey pixels with the same bytes get the
    // same one. FindLender therefore compares the images as well. The pixels must not be null,
    // which ShareRead checks.
    return std::hash<std::string_view>()({reinterpret_cast<const char*>(image.GetPixelsToRead()),
                                          QRTInternal::PixelBufferSize(width, height, image.GetFormat())});
}

QRTPixelImage* ReadBlockFile(const QRTString& path) ///< null: no such file, or nothing here that reads it
{
    using Read = QRTBaseUnknown*(const char*, int);
    using GetImage = QRTPixelImage*(QRTBaseUnknown*);
    QRTBaseUnknown* const noTexture = nullptr;
    QRTPixelImage* const noImage = nullptr;
    // The texture read first is an intermediate step; its reference is released on return, when
    // the image has been made from it.
    const auto texture = QRTRef<QRTBaseUnknown>::Take(
        CallImageLibrary<Read>(TextureLibrary, "CreateTextureFromDDSFile", noTexture, noTexture, path, 1));
    return texture ? CallImageLibrary<GetImage>(TextureLibrary, "CreateSimpleTextureFromComplexOne", noImage, noImage,
                                                texture.Get())
                   : nullptr;
}

} // namespace

QRTPixelImage* ReadTexturePixelImage(const QRTString& path, QRTReadOnlyState state)
{
    // The extension is compared in small letters, so "A.DDS" counts too. The state has no effect
    // on such files; GetImage locks its own texture afterwards.
    return GetFileExtension(QRTUnicodeString(path)).ToLower() == QRTUnicodeString("dds")
               ? ReadBlockFile(path)
               : QRTPixelImage::CreateFromFile(path, state, 0);
}

// --- Life ------------------------------------------------------------------------------------------------------------

QRTTexturePixelImage::QRTTexturePixelImage(int width, int height, QRTPixelImageFormat format)
    : QRTPixelImage(width, height, format)
{
    // The other constructors delegate to this one, directly or in turn, so an image is entered
    // exactly once.
    const std::lock_guard guard(GetTextures().lock);
    GetTextures().all.Append(this);
}

QRTTexturePixelImage::QRTTexturePixelImage(int width, int height, QRTPixelImageFormat format,
                                           const unsigned char* pixels)
    : QRTTexturePixelImage(width, height, format)
{
    // The const_cast does no harm, as Modify here just reads the pixels and copies them. The mode
    // given has to be one that Modify accepts; it doesn't make the image delete the caller's
    // memory.
    if (pixels && format != QRTPixelsBilevel)
        Modify(width, height, format, const_cast<unsigned char*>(pixels), QRTDeletePixels);
}

QRTTexturePixelImage::QRTTexturePixelImage(const QRTPixelImage& image) : QRTTexturePixelImage(1, 1, QRTPixelsGrey)
{
    // The single grey pixel is a start that CopyPixels replaces. It remains if the source has no
    // pixels to read.
    CopyPixels(image);
}

QRTTexturePixelImage::QRTTexturePixelImage(const QRTTexturePixelImage& other)
    : QRTTexturePixelImage(static_cast<const QRTPixelImage&>(other))
{
    // Beyond the pixels just the path is taken over. Storage numbers aren't, since the destructor
    // frees them and two images would free the same one.
    _path = other._path;
}

QRTTexturePixelImage::~QRTTexturePixelImage()
{
    // Both 0 and this number stand for no storage, and neither may be freed.
    constexpr unsigned NoStorage = 0xFFFFFFFF;
    for (const unsigned storage : {_storage.load(), _shownStorage.load()})
        if (storage != 0 && storage != NoStorage)
            QRTVisTexturesStorageManager::sFreeStorageInAllManagers(storage);
    const std::lock_guard guard(GetTextures().lock);
    GetTextures().all.RemoveItem(this);
    // Done under the lock, so FindLender can't come upon an entry whose image is gone.
    StopLending();
}

int QRTTexturePixelImage::Destroy()
{
    const std::lock_guard guard(GetTextures().lock);
    // 1 means that the image is still used and nothing has happened. The lock is held from this
    // test to the end, so FindLender can't hand the image out in between.
    if (_users != 0)
        return 1;
    GetTextures().listed.RemoveItem(this);
    Release();
    return 0;
}

// --- Pixels ----------------------------------------------------------------------------------------------------------

/// Black and white becomes grey: no card draws rows of bits.
void QRTTexturePixelImage::CopyPixels(const QRTPixelImage& image)
{
    const QRTPixelImageFormat format = image.GetFormat() == QRTPixelsBilevel ? QRTPixelsGrey : image.GetFormat();
    QRTPixelImage* const copy = format == image.GetFormat() ? nullptr : image.Duplicate(format);
    const QRTPixelImage& source = copy ? *copy : image;
    int width, height;
    source.GetSize(width, height);
    // Modify makes its own copy, so the source keeps its pixels and the grey duplicate can be
    // released below.
    if (const unsigned char* const pixels = source.GetPixelsToRead())
        Modify(width, height, format, const_cast<unsigned char*>(pixels), QRTDeletePixels);
    SetXPixelSize(image.GetXPixelSize());
    SetYPixelSize(image.GetYPixelSize());
    SetDXTnLineProgression(image.GetDXTnLineProgression());
    if (copy)
        copy->Release();
}

int QRTTexturePixelImage::Modify(int width, int height, QRTPixelImageFormat format, unsigned char* pixels,
                                 QRTDeallocatePixels mode)
{
    constexpr int Refused = 1;
    // Keeping the caller's pixels is refused because the image gets a block of its own, which it
    // deletes itself. Apart from this test the mode isn't used: the pixels passed in are read and
    // stay with the caller.
    if (mode == QRTKeepPixels || format == QRTPixelsBilevel || format == QRTPixelsNone || format > QRTPixelsDXT5 ||
        width < 1 || height < 1)
        return Refused;
    const auto w = static_cast<std::size_t>(width), h = static_cast<std::size_t>(height);
    const bool isInBlocks = format >= QRTPixelsDXT1;
    // The first four formats are numbered one less than their bytes per pixel: 5 x 3 pixels in RGB
    // take 5 x 3 x 3 = 45 bytes. Blocks are rounded up on both sides: the same size in DXT1 takes
    // 2 x 1 blocks of 8 bytes, 16 in all.
    const std::size_t size =
        isInBlocks ? (w + 3) / 4 * ((h + 3) / 4) * QRTInternal::BlockSize(format) : w * h * (format + 1);
    // The parentheses clear the block, so null pixels give an image of zeros.
    auto* const copy = new (std::nothrow) unsigned char[size]();
    if (!copy)
        return Refused;
    if (pixels)
        std::copy_n(pixels, size, copy);
    const int answer = QRTPixelImage::Modify(width, height, format, copy, QRTDeletePixels);
    // The base class owns the block once it has accepted it; after a refusal it has to be deleted
    // here.
    if (answer != 0)
        delete[] copy;
    return answer;
}

int QRTTexturePixelImage::ChangeFormat(QRTPixelImageFormat format)
{
    const int answer = QRTPixelImage::ChangeFormat(format);
    // Skips the search for clear pixels: until the next modification IsTransparent goes by the
    // format alone.
    if (answer == 0)
        _opacity = Opacity::SeenThrough;
    return answer;
}

/// Opaque: no pixel is clear. An animation has its pixels elsewhere.
QRTTexturePixelImage::Opacity QRTTexturePixelImage::FindOpacity() const
{
    const QRTPixelImageFormat format = QRTPixelImage::GetFormat();
    const unsigned char* const pixels = GetPixelsToRead();
    // Formats without alpha also end here. IsTransparent tests the format besides, so they don't
    // count as transparent.
    if (!HasAlpha(format) || !pixels)
        return Opacity::SeenThrough;
    int width, height;
    QRTPixelImage::GetSize(width, height);
    const std::size_t pixelSize = format + 1, end = pixelSize * static_cast<std::size_t>(width) * height;
    // Alpha is the last byte of a pixel: bytes 3, 7, 11 for RGBA and 1, 3, 5 for grey with alpha.
    // The first value below 255 settles the answer.
    for (std::size_t alpha = pixelSize - 1; alpha < end; alpha += pixelSize)
        if (pixels[alpha] < 255)
            return Opacity::SeenThrough;
    return Opacity::Opaque;
}

/// Pixels may be written after SetImagePixelsModification, until they are drawn: so they aren't looked at before.
int QRTTexturePixelImage::IsTransparent() const
{
    // Searched when first asked, and kept until the pixels change.
    if (_opacity == Opacity::Unknown)
        _opacity = FindOpacity();
    return _opacity == Opacity::SeenThrough && HasAlpha(GetFormat());
}

QRTTexturePixelImage* QRTTexturePixelImage::GetPictureAt(std::uint64_t, std::uint64_t& until)
{
    // The image has one picture, so the time isn't looked at.
    until = 0;
    return this;
}

void QRTTexturePixelImage::SetImagePixelsModification()
{
    QRTPixelImage::SetImagePixelsModification();
    for (const unsigned storage : {GetStorageID(), GetShownStorageID()})
        if (storage != 0)
            QRTVisTexturesStorageManager::sResetStorageInAllManagers(storage);
    // The exchange tells whether anybody has asked since the last change. Several changes in a
    // row, with no question in between, thus give one note at most.
    if (_opacity.exchange(Opacity::Unknown) != Opacity::Unknown) // somebody goes by its clear pixels
        QRTInternal::NoteHoles();
}

void QRTTexturePixelImage::SetAllImagePixelsModification()
{
    // Held through the whole loop, so an image that ends in another thread waits in its destructor
    // and stays valid here.
    const std::lock_guard guard(GetTextures().lock);
    for (QRTTexturePixelImage* image : GetTextures().all)
        image->SetImagePixelsModification();
}

void QRTTexturePixelImage::SendMaterialNotification(QRTMaterialNotificationType type)
{
    QRTMaterialNotification::Send(_publisher, type);
}

// --- Files and streams -----------------------------------------------------------------------------------------------

int QRTTexturePixelImage::WriteToFile(const QRTString& format, const QRTString& path) const
{
    if (format != "DDS" && format != "dds")
        return QRTPixelImage::WriteToFile(format, path);
    using Write = int(const char*, const QRTPixelImage*);
    return CallImageLibrary<Write>(TextureLibrary, "SaveTextureIntoDDSFile", 1, 1, path, this);
}

void QRTTexturePixelImage::Stream(QRTStreamer& streamer, int withTag, QRTStreamFormat format)
{
    QRTPixelImage::Stream(streamer, withTag, format);
    // The path follows the pixels; UnStream reads them in this order, so both must change
    // together.
    streamer.WriteString(_path);
}

void QRTTexturePixelImage::Stream(QRTStreamer& streamer, int withTag)
{
    QRTPixelImage::Stream(streamer, withTag);
    streamer.WriteString(_path);
}

void QRTTexturePixelImage::UnStream(QRTStreamer& streamer)
{
    QRTPixelImage::UnStream(streamer);
    // The pixels are new, so an earlier answer no longer holds.
    _opacity = Opacity::Unknown;
    char* path = nullptr;
    streamer.ReadString(path);
    _path = path;
    // ReadString hands over memory made by new[], which is deleted once the path has its text.
    delete[] path;
}

using Held = QRTInternal::InUse<QRTTexturePixelImage>;

void QRTTexturePixelImage::StreamOnce(QRTStreamer& streamer)
{
    QRTTexturePixelImage* const lender = GetLender();
    // A borrower that still equals its lender is written as the lender, so all such borrowers get
    // one index. One that has changed is written as itself.
    QRTTexturePixelImage* const written = lender && lender->_path == _path && lender->IsLike(*this) ? lender : this;
    const bool isShared = GetReferenceNumber() > 1 || written->GetReferenceNumber() > 1;
    streamer.WriteChar(isShared);
    // Two borrowers of one lender: the first finds -1, registers the lender and writes 1, the
    // index and the pixels. The second finds that index and writes 1 and the index. An image that
    // isn't shared writes 0 and its pixels.
    const int known = isShared ? streamer.FindIndex(written) : -1;
    if (isShared) {
        const int index = known >= 0 ? known : streamer.RegisterObject(written);
        // only held: no other image gets its address as long as the stream lives
        streamer.AddMultiRefObject(nullptr, index, QRTStreamer::SharedTexture, std::make_shared<Held>(written));
        streamer.WriteInt(index);
    }
    if (known < 0)
        Stream(streamer, 0, QRTStreamRaw);
}

QRTTexturePixelImage* QRTTexturePixelImage::UnStreamOnce(QRTStreamer& streamer)
{
    // Takes the flag and index that StreamOnce wrote. Corruption is tested before the index is
    // used.
    const std::optional<int> index = QRTInternal::ReadSharedIndex(streamer);
    if (streamer.IsCorrupted())
        return nullptr;
    // A valid index means that the image has been read before, so no pixels follow in the stream.
    if (index && streamer.IsValidIndex(*index))
        return Held(static_cast<QRTTexturePixelImage*>(streamer.GetMultiRefObject(*index, QRTStreamer::SharedTexture)))
            .Share();
    auto* const image = new QRTTexturePixelImage(1, 1, QRTPixelsGrey);
    image->UnStream(streamer);
    // This reference keeps the image alive until the caller has its own. ShareRead may end the
    // image just read, so it isn't used after this line.
    const auto held = std::make_shared<Held>(ShareRead(image));
    if (index) // a damaged index isn't taken
        streamer.AddMultiRefObject(held->Get(), *index, QRTStreamer::SharedTexture, held);
    return held->Share();
}

/// Pictures of the same file that are alike share their pixels, also when they come from several streams. They differ where
/// the file has changed, or somebody drew on them. Answers the one to use.
QRTTexturePixelImage* QRTTexturePixelImage::ShareRead(QRTTexturePixelImage* image)
{
    if (image->_path.IsEmpty() || !image->GetPixelsToRead())
        return image;
    // FindLender either keeps the image as a new lender or destroys it in favour of a known one.
    // That is why the path below comes from the lender. Even the first reader gets a borrower, so
    // later ones are no special case.
    const auto lender = std::make_shared<Held>(Held::Take(FindLender(image)));
    auto* const borrower = new QRTTexturePixelImage(1, 1, QRTPixelsGrey);
    borrower->Borrow({lender, lender->Get()});
    borrower->_path = (*lender)->_path;
    return borrower;
}

/// One that is like the image, or itself, held for the caller.
QRTTexturePixelImage* QRTTexturePixelImage::FindLender(QRTTexturePixelImage* image)
{
    // The key is kept, because StopLending needs it to find the entry, and changed pixels would
    // give another hash.
    image->_lentAs = Hash(*image) ^ std::hash<std::string_view>()(image->_path.ConvertToChar());
    const std::lock_guard guard(GetTextures().lock); // scenes may be read side by side
    QRTTexturePixelImage*& known = GetTextures().lenders[image->_lentAs];
    // Taking the reference comes last: if another test failed after it, the count would stay too
    // high. A lender that has no users left is passed over, and the image takes its place below.
    if (known && known->_path == image->_path && known->IsLike(*image) && known->AddReferenceIfUsed()) {
        image->Destroy();
        return known;
    }
    known = image;
    return Held(image).Share();
}

/// Whose last user has let go is about to end.
bool QRTTexturePixelImage::AddReferenceIfUsed()
{
    int users = _users;
    // A failed exchange loads the present count into users, and the loop tests it again. So a
    // count that has dropped to 0 isn't raised.
    while (users > 0 && !_users.compare_exchange_weak(users, users + 1)) {
    }
    return users > 0;
}

bool QRTTexturePixelImage::EndLending()
{
    const std::lock_guard guard(GetTextures().lock);
    // More than one user means that others still borrow. Otherwise the entry goes under the same
    // lock, so no new borrower can turn up between the test and the removal.
    if (_users > 1)
        return false;
    StopLending();
    return true;
}

void QRTTexturePixelImage::StopLending()
{
    auto& lenders = GetTextures().lenders;
    // Callers hold the lock. The entry may belong to a successor by now, as FindLender replaces a
    // lender that is ending; that one has to stay.
    if (const auto entry = lenders.find(_lentAs); entry != lenders.end() && entry->second == this)
        lenders.erase(entry);
}

QRTTexturePixelImage* QRTTexturePixelImage::GetImage(const QRTString& path, QRTReadOnlyState state)
{
    if (path.IsEmpty())
        return nullptr;
    // A known picture is answered as it is; the state asked for counts just for one that is read
    // now.
    if (QRTTexturePixelImage* const known = GetImageFromList(path))
        return known;
    QRTPixelImage* const image = ReadTexturePixelImage(path, state);
    QRTTexturePixelImage* texture = nullptr;
    if (image) {
        texture = new QRTTexturePixelImage(*image);
        image->Release();
        if (state == QRTReadOnlyImage)
            texture->LockAsReadOnly();
    } else if (QRTGetShaderMode() && path.SearchSubString(".isl") >= 0) {
        constexpr int Size = 256; // stands in for a picture that an effect draws
        texture = new QRTTexturePixelImage(Size, Size, QRTPixelsRGBA);
    } else {
        return nullptr;
    }
    // The path has to be set before listing, as GetImageFromList finds images by it. The list
    // holds the reference; the caller gets none of its own. A failed read isn't listed, so the
    // next call tries again.
    texture->SetPathName(path);
    AddList(texture);
    return texture;
}

// --- The list --------------------------------------------------------------------------------------------------------

int QRTTexturePixelImage::AddList(QRTTexturePixelImage* image)
{
    if (!image)
        return 0;
    const std::lock_guard guard(GetTextures().lock);
    if (GetTextures().listed.Contains(image))
        return 1;
    // The list's own reference, which RemoveList gives back. An image that is listed already
    // answers 1 and gets no second one.
    image->AddReference();
    GetTextures().listed.Append(image);
    return 0;
}

int QRTTexturePixelImage::RemoveList(QRTTexturePixelImage* image)
{
    if (!image)
        return 0;
    const std::lock_guard guard(GetTextures().lock);
    if (!GetTextures().listed.Contains(image))
        return 1;
    GetTextures().listed.RemoveItem(image);
    // With a count of 1 the list was the last user and the image ends; with 2 it lives on for the
    // other one.
    if (image->SubReference() == 0)
        image->Destroy();
    return 0;
}

void QRTTexturePixelImage::EmptyList()
{
    const std::lock_guard guard(GetTextures().lock);
    // Starts at the front again each time, since RemoveList shortens the list.
    while (!GetTextures().listed.IsEmpty())
        RemoveList(GetTextures().listed[0]);
}

QRTTexturePixelImage* QRTTexturePixelImage::GetImageFromList(const QRTString& path)
{
    // The image comes without a new reference: callers that keep it beyond its time in the list
    // must add one.
    const std::lock_guard guard(GetTextures().lock);
    for (QRTTexturePixelImage* image : GetTextures().listed)
        if (image->_path == path)
            return image;
    return nullptr;
}

QRTTexturePixelImage* QRTTexturePixelImage::GetImageFromList(int index)
{
    const std::lock_guard guard(GetTextures().lock);
    return 0 <= index && index < GetTextures().listed.Size() ? GetTextures().listed[index] : nullptr;
}

const list<QRTTexturePixelImage>& QRTTexturePixelImage::GetListImage()
{
    // The list itself, not a copy, so it changes with AddList and RemoveList while a caller goes
    // through it.
    return GetTextures().listed;
}

int QRTTexturePixelImage::GetListLength()
{
    return GetTextures().listed.Size();
}
