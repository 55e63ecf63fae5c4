/*
 * Keeps the look of a surface together with what it holds: a texture, a mapping operator and an
 * effect. Most setters store into `_look` or swap what is held, and then call
 * `SendMaterialNotification`, which lets `NoteKind` refresh the kind bits, the layout number and
 * the shared counts before it tells the listeners. A texture or mapping that changes comes in
 * through `AnalysisCB` and takes the same path. Users are counted by `AddReference` and
 * `SubReference`, and `Destroy` releases the material only when that count is zero. `Stream` and
 * `UnStream` handle one record and must keep to the same order.
 */
#include "looks/QRTGraphicMaterial.h"

#include "basics/EndAfterFrames.h"
#include "basics/InUse.h"
#include "images/QRTTexturePixelImage.h"
#include "looks/QRTIShader.h"
#include "looks/QRTMappingOperator.h"
#include "looks/QRTMaterialNotification.h"
#include "looks/QRTShaderManager.h"
#include "looks/QRTVisColorf.h"
#include "looks/ShadowChanges.h"
#include "settings/LoadedEnvironment.h"
#include "streams/QRTStreamer.h"

#include <algorithm>
#include <memory>

// Colours, textures and the record. What effects add stands in QRTGraphicMaterialEffects.cpp.

namespace {

// Texture coordinates have the components S, T, R and Q, so the texture's own dimensions and the
// extra components together must fit into four. The same number limits `SetTextureImageComponent`.
constexpr int MostComponents = 4;

// Gives up one reference taken with `AddReference`. The count that `SubReference` returns decides,
// and after any other result than 0 the object must not be touched here, since another holder may
// end it at any moment.
template <class Held>
void LetGo(Held* held)
{
    if (held->SubReference() == 0) // else others hold it, maybe on other threads
        held->Destroy();
}

} // namespace

// --- Life ------------------------------------------------------------------------------------------------------------

QRTGraphicMaterial::QRTGraphicMaterial() = default;

// Sets the properties active, so the given colours show at once. It uses the Store methods, which
// send nothing, because nobody can listen to an object under construction.
QRTGraphicMaterial::QRTGraphicMaterial(const float* ambient, const float* diffuse, const float* specular,
                                       float shininess, float ambientCoefficient, float diffuseCoefficient,
                                       float specularCoefficient, float transparency, float reflectivity)
{
    _look.hasProperties = 1;
    StoreColor(QRTAmbientColor, ambient);
    StoreColor(QRTDiffuseColor, diffuse);
    StoreColor(QRTSpecularColor, specular);
    StoreCoefficient(QRTShininess, shininess);
    StoreCoefficient(QRTAmbientCoefficient, ambientCoefficient);
    StoreCoefficient(QRTDiffuseCoefficient, diffuseCoefficient);
    StoreCoefficient(QRTSpecularCoefficient, specularCoefficient);
    StoreCoefficient(QRTTransparency, transparency);
    StoreCoefficient(QRTReflectivity, reflectivity);
}

// Leaves `hasProperties` at 0, so the part's own colours stay in use under the texture. The image
// and the mapping come last, because their setters send notifications and by then `_look` is
// filled. Virtual calls in a constructor run this class's versions, not those of a derived one.
QRTGraphicMaterial::QRTGraphicMaterial(QRTTexturePixelImage* image, QRTTextureFunction function,
                                       QRTTextureFilter magnifying, QRTTextureFilter minifying,
                                       QRTMappingFunction mapping, QRTTextureWrapping wrapS, QRTTextureWrapping wrapT,
                                       const float* textureColor, QRTMappingOperator* mappingOperator)
{
    _look.function = function;
    _look.magnifying = magnifying == QRTTextureNearest ? QRTTextureNearest : QRTTextureLinear;
    _look.minifying = minifying;
    _look.mapping = mapping;
    _look.wrapping[0] = wrapS;
    _look.wrapping[1] = wrapT;
    StoreColor(QRTTextureColor, textureColor);
    SetTextureImage(image);
    SetMappingOperator(mappingOperator);
}

// The copy shares texture and mapping but takes its own reference and callback for each, and it
// gets its own copy of the effect, so that each can be ended separately. `_users` starts at 0:
// holders of the other material don't hold this one.
QRTGraphicMaterial::QRTGraphicMaterial(const QRTGraphicMaterial& other)
    : QRTEventSubscriber(other), _layout(other._layout), _look(other._look), _shaderMode(other._shaderMode)
{
    if (other._shader)
        _shader.reset(other._shader->Copy());
    ReplaceTexture(other._texture);
    ReplaceMapping(other._mapping);
}

QRTGraphicMaterial& QRTGraphicMaterial::operator=(const QRTGraphicMaterial& other)
{
    if (this == &other)
        return *this;
    // Must be asked before `ReplaceMapping`, after which both pointers are equal. The holders of
    // this material stay as they are, since `_users` isn't assigned; that is why they have to be
    // told of the new look.
    const bool isNewMapping = other._mapping != _mapping;
    _look = other._look;
    ReplaceTexture(other._texture);
    ReplaceMapping(other._mapping);
    _shader.reset(other._shader ? other._shader->Copy() : nullptr);
    _shaderMode = other._shaderMode;
    SendMaterialNotification(QRTPropertiesChanged);
    if (isNewMapping)
        SendMaterialNotification(QRTMappingChanged);
    return *this;
}

QRTGraphicMaterial::~QRTGraphicMaterial()
{
    // Replacing by null removes the callbacks as well as the references. A texture or mapping that
    // others still hold would otherwise go on calling a material that is gone.
    ReplaceTexture(nullptr);
    ReplaceMapping(nullptr);
    _shader.reset();
    QRTShaderManager::CleanShaderTextureToDestroyList();
}

int QRTGraphicMaterial::AddReference()
{
    // Some constructors and `UnStream` change the look without a notification, so `_kind` may be
    // out of date here. Bringing it up to date while `_users` is still 0 leaves the kind and
    // shadow counts alone; later changes are then compared with the kind the first user found.
    if (_users == 0)
        NoteKind();
    return ++_users;
}

// Ends nothing, even at 0. Whoever gets 0 back has to call `Destroy`, as `LetGo` does for textures
// and mappings.
int QRTGraphicMaterial::SubReference()
{
    return --_users;
}

int QRTGraphicMaterial::Destroy()
{
    return Destroy(this);
}

int QRTGraphicMaterial::Destroy(QRTGraphicMaterial* material)
{
    // The order matters: `EndAfterFrames` is asked only about a material that nobody holds. The
    // answer 1 also covers null, and 0 means that `Release` was called, after which the caller
    // must not use the pointer.
    if (!material || material->_users != 0 || QRTInternal::EndAfterFrames(material))
        return 1;
    material->Release();
    return 0;
}

// --- Notifications ---------------------------------------------------------------------------------------------------

static std::atomic<std::uint32_t> kindChanges = 0, layouts = 0;

std::uint32_t QRTGraphicMaterial::CountKindChanges()
{
    return kindChanges;
}

/// Light falls through the clear pixels of its texture: they and where they lie decide about shadows.
void QRTGraphicMaterial::NoteHoles() const
{
    if (_users > 0 && _texture && _texture->IsTransparent())
        QRTInternal::NoteHoles();
}

/// Its reps aren't told: who keeps what follows from the kind compares the count.
void QRTGraphicMaterial::NoteKind()
{
    const bool isSeenThrough = _look.coefficients[QRTTransparency] > 0;
    const auto kind = static_cast<std::uint8_t>((_look.hasProperties == 1) | isSeenThrough << 1 |
                                                (_texture != nullptr) << 2 | (IsShader() != nullptr) << 3);
    // Bits are 1 for active properties, 2 for transparency, 4 for a texture, 8 for an effect.
    // Going from 1 to 5 changes bit 4, which is in `Textured`, so a new layout number is drawn;
    // going from 1 to 3 changes only bit 2 and keeps the layout.
    constexpr std::uint8_t Glass = 3, Textured = 12;
    if ((kind ^ _kind) & Textured)
        _layout = ++layouts; // where there was none, nothing was laid
    if (kind != _kind && _users > 0)
        ++kindChanges;
    // Transparency matters for shadows only while the properties are active, so both bits of
    // `Glass` must be set. With active properties, raising transparency from 0 to 0.5 takes the
    // kind from 1 to 3 and counts; with inactive ones it goes from 0 to 2, which raises
    // `kindChanges` but not this count.
    if (((kind & Glass) == Glass) != ((_kind & Glass) == Glass) && _users > 0)
        ++QRTInternal::shadowChanges;
    // Runs even when the kind is the same, because a new wrapping, plane or mapping can move the
    // clear pixels without changing a bit.
    NoteHoles();
    _kind = kind;
}

void QRTGraphicMaterial::SendMaterialNotification(QRTMaterialNotificationType type)
{
    // Comes before `Send`, so that listeners who compare the counts or the layout already find the
    // new values.
    NoteKind();
    if (type == QRTMappingChanged)
        _layout = ++layouts;
    QRTMaterialNotification::Send(*this, type);
}

void QRTGraphicMaterial::AnalysisCB(const char*, void*, QRTNotification* notification, void*, int)
{
    // Passes the sender's type on, so a mapping that reports `QRTMappingChanged` also gives this
    // material a new layout number. The cast relies on both callbacks being registered for
    // "QRTMaterialNotification" alone.
    if (notification)
        SendMaterialNotification(static_cast<QRTMaterialNotification*>(notification)->GetMaterialNotificationType());
}

// --- Colours and coefficients ----------------------------------------------------------------------------------------

void QRTGraphicMaterial::StoreColor(QRTColorType type, const float* color)
{
    // An unknown type leaves the colours as they are, but `SetColor` sends its notification all
    // the same.
    if (type < 0 || type >= ColorCount)
        return;
    for (int i = 0; i < 3; ++i)
        _look.colors[type][i] = color ? QRTVisColorf::Clamp(color[i]) : 1;
}

void QRTGraphicMaterial::SetColor(QRTColorType type, float red, float green, float blue)
{
    const float color[] = {red, green, blue};
    StoreColor(type, color);
    SendMaterialNotification(QRTPropertiesChanged);
}

// An unknown type leaves the three arguments untouched, so callers should give them a value first.
void QRTGraphicMaterial::GetColor(QRTColorType type, float& red, float& green, float& blue) const
{
    if (type < 0 || type >= ColorCount)
        return;
    red = _look.colors[type][0];
    green = _look.colors[type][1];
    blue = _look.colors[type][2];
}

void QRTGraphicMaterial::StoreCoefficient(QRTCoefficientType type, float value)
{
    if (type < 0 || type >= CoefficientCount)
        return;
    _look.coefficients[type] = QRTVisColorf::Clamp(value);
    // Only these two coefficients are handed on to an effect, by the names of its parameters and
    // after clamping. A negative number from `getParameter` means that the effect has no such
    // parameter; the value is then just kept in `_look`.
    const char* const parameter = type == QRTShininess      ? "Shininess"
                                  : type == QRTReflectivity ? "Reflectivity"
                                                            : nullptr;
    if (!parameter || !IsShader())
        return;
    if (const int number = getParameter(parameter); number >= 0)
        setParameterFloat(number, _look.coefficients[type]);
}

void QRTGraphicMaterial::SetCoefficient(QRTCoefficientType type, float value)
{
    StoreCoefficient(type, value);
    SendMaterialNotification(QRTPropertiesChanged);
}

float QRTGraphicMaterial::GetCoefficient(QRTCoefficientType type) const
{
    return 0 <= type && type < CoefficientCount ? _look.coefficients[type] : 0;
}

void QRTGraphicMaterial::SetMaterialPropertiesActivation(int on)
{
    // `NoteKind` takes the properties as active only for exactly 1, though any number is kept and
    // streamed.
    _look.hasProperties = on;
    SendMaterialNotification(QRTPropertiesChanged);
}

// --- Texture ---------------------------------------------------------------------------------------------------------

QRTTexturePixelImage* QRTGraphicMaterial::GetTextureImage() const
{
    return _texture;
}

bool QRTGraphicMaterial::HasTextureOrEffect() const
{
    return GetTextureImage() || IsShader();
}

void QRTGraphicMaterial::ReplaceTexture(QRTTexturePixelImage* image)
{
    // More than a shortcut: if this material were the only holder, `LetGo` would end the image
    // before `AddReference` could take it again.
    if (image == _texture)
        return;
    // Reports the holes of the old texture while it is still there. Those of the new one are
    // reported by `NoteKind` with the next notification.
    NoteHoles();
    if (_texture) {
        // Must precede `LetGo`, which may end the image and with it the publisher the callback
        // belongs to.
        RemoveCallback(_textureCallback);
        LetGo(_texture);
    }
    _texture = image;
    if (!image)
        return;
    image->AddReference();
    _textureCallback = AddCallback(&image->GetPublisher(), "QRTMaterialNotification", &QRTGraphicMaterial::AnalysisCB);
}

void QRTGraphicMaterial::SetTextureImage(QRTTexturePixelImage* image)
{
    if (image == _texture)
        return;
    ReplaceTexture(image);
    if (image) {
        const QRTString path = image->GetPathName();
        // An effect file arrives as an image. It stays the texture, too, and the effect is
        // generated before the notification below, so that `NoteKind` sees both bits there.
        if (path.SearchSubString(".fx") >= 0 || path.SearchSubString(".cgfx") >= 0) {
            setShaderFileName(path);
            GenerateShader();
        }
    }
    SendMaterialNotification(QRTPropertiesChanged);
    // Extra components that fitted the former texture may be too many now. With an image of height
    // 1, 3 extra ones make 4; a picture of two dimensions would make 5, so they go back to 0.
    if (GetComposantNumber() > MostComponents)
        _look.extraComponents = 0;
}

void QRTGraphicMaterial::SetTextureFunction(QRTTextureFunction function)
{
    _look.function = function;
    SendMaterialNotification(QRTPropertiesChanged);
}

void QRTGraphicMaterial::GetTextureFilter(QRTTextureFilter& magnifying, QRTTextureFilter& minifying) const
{
    magnifying = _look.magnifying;
    minifying = _look.minifying;
}

void QRTGraphicMaterial::SetTextureFilter(QRTTextureFilter magnifying, QRTTextureFilter minifying)
{
    // Magnifying knows only nearest and linear, since smaller mipmap levels don't help an enlarged
    // picture. A trilinear filter given for it becomes linear.
    _look.magnifying = magnifying == QRTTextureNearest ? QRTTextureNearest : QRTTextureLinear;
    _look.minifying = minifying;
    SendMaterialNotification(QRTPropertiesChanged);
}

QRTTextureWrapping QRTGraphicMaterial::GetTextureWrapping(QRTComposanteName component) const
{
    return 0 <= component && component < WrappingCount ? _look.wrapping[component] : QRTTextureClamp;
}

void QRTGraphicMaterial::SetTextureWrapping(QRTComposanteName component, QRTTextureWrapping wrapping)
{
    if (0 <= component && component < WrappingCount)
        _look.wrapping[component] = wrapping;
    SendMaterialNotification(QRTPropertiesChanged);
}

void QRTGraphicMaterial::SetTextureImageComponent(int component)
{
    _look.imageComponent = 0 <= component && component <= MostComponents ? component : 0;
    SendMaterialNotification(QRTPropertiesChanged);
}

int QRTGraphicMaterial::GetDimTextureImage() const
{
    if (!_texture)
        return 0;
    int width, height;
    _texture->GetSize(width, height);
    // Only the height decides: 256 by 1 has one dimension, while 1 by 256 has two.
    return height == 1 ? 1 : 2;
}

void QRTGraphicMaterial::AddComposantInTextEnv(int count)
{
    // Too high a count gives 0, not the highest possible one. A texture of two dimensions takes up
    // to 2, so 3 would make 5 and is dropped. No notification is sent.
    _look.extraComponents = count > 0 && GetDimTextureImage() + count <= MostComponents ? count : 0;
}

int QRTGraphicMaterial::GetComposantNumber() const
{
    return _look.extraComponents + GetDimTextureImage();
}

// --- Mapping ---------------------------------------------------------------------------------------------------------

QRTMappingFunction QRTGraphicMaterial::GetMappingFunction() const
{
    return _look.mapping;
}

void QRTGraphicMaterial::SetMappingFunction(QRTMappingFunction function)
{
    // Textures can be shared between materials, so the image is marked only when the function
    // really changes; the notification goes out in either case.
    if (function != _look.mapping && _texture)
        _texture->SetImagePixelsModification();
    _look.mapping = function;
    SendMaterialNotification(QRTPropertiesChanged);
}

QRTMappingOperator* QRTGraphicMaterial::GetMappingOperator() const
{
    return _mapping;
}

void QRTGraphicMaterial::ReplaceMapping(QRTMappingOperator* mapping)
{
    // As with the texture, setting the same mapping again must not pass through `LetGo`, which
    // could end it.
    if (mapping == _mapping)
        return;
    if (_mapping) {
        RemoveCallback(_mappingCallback);
        LetGo(_mapping);
    }
    _mapping = mapping;
    if (!mapping)
        return;
    mapping->AddReference();
    _mappingCallback = AddCallback(mapping, "QRTMaterialNotification", &QRTGraphicMaterial::AnalysisCB);
}

void QRTGraphicMaterial::SetMappingOperator(QRTMappingOperator* mapping)
{
    if (mapping == _mapping)
        return;
    ReplaceMapping(mapping);
    SendMaterialNotification(QRTMappingChanged);
}

void QRTGraphicMaterial::GetPlanar(QRTComposanteName component, float& a, float& b, float& c, float& d) const
{
    if (component < 0 || component >= PlaneCount)
        return;
    const float* const plane = _look.planes[component];
    a = plane[0];
    b = plane[1];
    c = plane[2];
    d = plane[3];
}

void QRTGraphicMaterial::SetPlanar(QRTComposanteName component, float a, float b, float c, float d)
{
    if (0 <= component && component < PlaneCount) {
        float* const plane = _look.planes[component];
        plane[0] = a;
        plane[1] = b;
        plane[2] = c;
        plane[3] = d;
    }
    SendMaterialNotification(QRTPropertiesChanged);
}

// --- Stream ----------------------------------------------------------------------------------------------------------

namespace {

/// The order of the coefficients in a record.
constexpr QRTCoefficientType Streamed[] = {QRTShininess,           QRTAmbientCoefficient, QRTDiffuseCoefficient,
                                           QRTSpecularCoefficient, QRTTransparency,       QRTReflectivity};

// Enumerations are written as int, and `ReadInt` needs a real int to fill, so the number takes a
// detour through a local variable.
template <class Enumeration>
void Read(QRTStreamer& streamer, Enumeration& value)
{
    int number = 0;
    streamer.ReadInt(number);
    value = static_cast<Enumeration>(number);
}

} // namespace

// Each change of order here needs the same change in `UnStream`. Coefficients follow `Streamed`,
// which starts with the shininess, not the order of the enumeration. The mapping operator isn't
// part of the record.
void QRTGraphicMaterial::Stream(QRTStreamer& streamer, int)
{
    streamer.WriteInt(_look.hasProperties);
    for (const QRTColorType type : {QRTAmbientColor, QRTDiffuseColor, QRTSpecularColor})
        streamer.WriteFloat(_look.colors[type], 3);
    for (const QRTCoefficientType type : Streamed)
        streamer.WriteFloat(_look.coefficients[type]);

    streamer.WriteChar(_texture != nullptr);
    if (_texture)
        _texture->StreamOnce(streamer);

    for (const int value : {_look.imageComponent, int{_look.function}, int{_look.magnifying}, int{_look.minifying},
                            int{_look.mapping}, int{_look.wrapping[0]}, int{_look.wrapping[1]}, _look.extraComponents})
        streamer.WriteInt(value);
    streamer.WriteFloat(_look.colors[QRTTextureColor], 3);
    for (const float* plane : _look.planes)
        streamer.WriteFloat(plane, 4);

    // Nothing in the record tells whether an effect block follows; only the environment does. A
    // reader whose `readsShaderBlocks` doesn't match would go on at the wrong place in the stream.
    if (!QRTInternal::LoadedEnvironment::Get().writesShaderBlocks)
        return;
    streamer.WriteInt(_shader != nullptr);
    if (_shader) {
        streamer.WriteInt(_shaderMode);
        _shader->Stream(streamer);
    }
}

// Fills `_look` directly and without notifications, apart from the one `SetTextureImage` sends.
// The kind is brought up to date by the first `AddReference` or the next notification.
void QRTGraphicMaterial::UnStream(QRTStreamer& streamer)
{
    streamer.ReadInt(_look.hasProperties);
    for (const QRTColorType type : {QRTAmbientColor, QRTDiffuseColor, QRTSpecularColor})
        streamer.ReadFloat(_look.colors[type], 3);
    for (const QRTCoefficientType type : Streamed)
        streamer.ReadFloat(_look.coefficients[type]);

    // The texture is set before the numbers that follow, so the extra components read below
    // replace whatever `SetTextureImage` left there. It takes its own reference, which keeps the
    // image when `image` goes out of scope.
    char hasTexture = 0;
    streamer.ReadChar(hasTexture);
    if (hasTexture)
        if (const auto image =
                QRTInternal::InUse<QRTTexturePixelImage>::Take(QRTTexturePixelImage::UnStreamOnce(streamer)))
            SetTextureImage(image.Get());

    streamer.ReadInt(_look.imageComponent);
    Read(streamer, _look.function);
    Read(streamer, _look.magnifying);
    Read(streamer, _look.minifying);
    Read(streamer, _look.mapping);
    Read(streamer, _look.wrapping[0]);
    Read(streamer, _look.wrapping[1]);
    streamer.ReadInt(_look.extraComponents);
    streamer.ReadFloat(_look.colors[QRTTextureColor], 3);
    for (float* plane : _look.planes)
        streamer.ReadFloat(plane, 4);

    if (!QRTInternal::LoadedEnvironment::Get().readsShaderBlocks)
        return;
    int hasShader = 0;
    streamer.ReadInt(hasShader);
    if (!hasShader)
        return;
    Read(streamer, _shaderMode);
    // Replaces an effect that `SetTextureImage` may have generated from the image's path, so the
    // streamed one wins.
    _shader.reset(QRTShaderManager::CreateShader());
    if (_shader)
        _shader->UnStream(streamer);
}
