/*
 * Keeps the source text of one effect, from a file or a buffer, with this object's own values for
 * the parameters the text declares. Setting a source only stores it and drops the effect read
 * before; Generate then loads the text, gets an effect that equal texts share, and fills the
 * parameter list from it. Parameters are addressed by numbers that start at 1. Stream writes the
 * text and the values, and UnStream generates the effect before it puts the values back. Pictures
 * travel in a separate pair of calls.
 */
#include "basics/InUse.h"
#include "images/QRTTexturePixelImage.h"
#include "looks/QRTShaderManager.h"
#include "looks/QRTVisEffectResourceCache.h"
#include "looks/QRTVisMaterialServices.h"
#include "shared/QRTEffectText.h"
#include "streams/QRTStreamer.h"
#include "system/QRTString.h"

#include <algorithm>
#include <cstring>
#include <fstream>
#include <iterator>
#include <map>
#include <mutex>

using namespace QRTInternal;

namespace {

/// Texts that several effects have are read once.
std::shared_ptr<const EffectText> ReadOnce(const std::string& text)
{
    static std::mutex lock;
    // The key is the whole text. Weak pointers keep no effect alive: when the last shader lets go
    // of one, its entry expires and the next request for that text reads it again.
    static std::map<std::string, std::weak_ptr<const EffectText>> known;
    const std::scoped_lock guard(lock);
    std::weak_ptr<const EffectText>& entry = known[text];
    std::shared_ptr<const EffectText> effect = entry.lock();
    // A null result leaves the entry empty, so the same text is tried again at the next request.
    if (!effect)
        entry = effect = EffectText::Read(text);
    return effect;
}

std::string GetPath(const std::string& name)
{
    std::string path = name;
    std::ranges::replace(path, '\\', '/');
    return path;
}

/// What a record begins with. Later versions only add.
enum class SourceForm : unsigned char { Text, File, NamedText };

// _effect is null from any change of the source until Generate succeeds. _parameters is not
// cleared with it, so numbers and values stay readable in between and can be carried over.
class Shader : public QRTIShader
{
public:
    // The copy shares the effect, which is const, but has its own parameter values, so setting one
    // there changes nothing here. Whoever gets the copy ends it with Destroy.
    QRTIShader* Copy() override { return new Shader(*this); }
    void Init() override {}
    void ReleaseShader() override { _effect = nullptr; }
    const char* GetPathName() override { return _path.c_str(); }
    const char* GetFileName() override
    {
        const std::size_t slash = _path.find_last_of('/');
        return _path.c_str() + (slash == std::string::npos ? 0 : slash + 1);
    }

    // The first parameter is 1. An unknown or null name gives -1, which Find turns into null, so
    // the result can go straight into the calls that take a number.
    int getParameter(const char* name) override
    {
        const auto found = std::ranges::find_if(
            _parameters, [&](const EffectText::Parameter& parameter) { return name && parameter.name == name; });
        return found == _parameters.end() ? -1 : static_cast<int>(found - _parameters.begin()) + 1;
    }
    int getNumParameters() override { return static_cast<int>(_parameters.size()); }
    int getParameterType(int i) override
    {
        const EffectText::Parameter* const parameter = Find(i);
        return parameter ? parameter->kind : NoParameter;
    }
    const char* getParameterName(int i) override
    {
        const EffectText::Parameter* const parameter = Find(i);
        return parameter ? parameter->name.c_str() : nullptr;
    }

    void getParameterFloat(int i, float& value) override
    {
        if (const EffectText::Parameter* const parameter = Find(i, Float))
            value = parameter->value[0];
    }
    void setParameterFloat(int i, float value) override
    {
        if (EffectText::Parameter* const parameter = Find(i, Float))
            parameter->value[0] = value;
    }
    void getParameterFloatMinMaxStep(int i, float& min, float& max, float& step) override
    {
        if (const EffectText::Parameter* const parameter = Find(i)) {
            min = parameter->least;
            max = parameter->greatest;
            step = parameter->step;
        }
    }
    void getParameterFloatMinMaxStep(int i, float& min, float& max, float& step, char** name, char** unit) override
    {
        getParameterFloatMinMaxStep(i, min, max, step);
        // The caller gets a pointer into the parameter, not a copy: it must not free it, and it
        // holds only until the list is rebuilt or the shader is deleted.
        if (EffectText::Parameter* const parameter = Find(i); parameter && name)
            *name = parameter->name.data();
        static char noUnit[] = "";
        if (unit)
            *unit = noUnit;
    }
    void getParameterColor(int i, float& red, float& green, float& blue, float& alpha) override
    {
        if (const EffectText::Parameter* const parameter = Find(i, Color)) {
            red = parameter->value[0];
            green = parameter->value[1];
            blue = parameter->value[2];
            alpha = parameter->value[3];
        }
    }
    void setParameterColor(int i, float red, float green, float blue, float alpha) override
    {
        if (EffectText::Parameter* const parameter = Find(i, Color)) {
            const float values[] = {red, green, blue, alpha};
            std::ranges::copy(values, parameter->value.begin());
        }
    }
    void getParameterMatrix(int i, float* sixteen) override
    {
        if (const EffectText::Parameter* const parameter = Find(i, Matrix))
            std::ranges::copy(parameter->value, sixteen);
    }
    void setParameterMatrix(int i, const float* sixteen) override
    {
        if (EffectText::Parameter* const parameter = Find(i, Matrix))
            std::copy_n(sixteen, parameter->value.size(), parameter->value.begin());
    }
    void getParameterString(int i, char*& text) override
    {
        if (EffectText::Parameter* const parameter = Find(i, Text))
            text = parameter->text.data();
    }
    void setParameterString(int i, const char* text, int) override
    {
        if (EffectText::Parameter* const parameter = Find(i, Text)) {
            parameter->text = text ? text : "";
            // The picture that came with the scene belonged to the former text. Without this,
            // GetPicture would go on returning it for the new one.
            _pictures.erase(parameter->name);
        }
    }
    QRTTexturePixelImage* GetPicture(int i) override
    {
        const EffectText::Parameter* const parameter = _pictures.empty() ? nullptr : Find(i);
        const auto found = parameter ? _pictures.find(parameter->name) : _pictures.end();
        return found == _pictures.end() ? nullptr : found->second.Get();
    }

    // Opens nothing yet. The empty text makes ReadFile load the file when the text is first
    // needed, and the null effect makes Generate do its work again.
    void setFileName(const char* path) override
    {
        _path = GetPath(path ? path : "");
        _text.clear();
        _isFile = true;
        _effect = nullptr;
    }
    void setBuffer(const char* text, const char* name) override
    {
        _path = GetPath(name ? name : "");
        _text = text ? text : "";
        _isFile = false;
        _effect = nullptr;
    }
    // The name passed is _path's own characters. This works because GetPath makes a copy of them
    // before _path is assigned.
    void setBuffer(const char* text) override { setBuffer(text, _path.c_str()); }
    const char* getBuffer() override
    {
        ReadFile();
        return _text.c_str();
    }

    /// Values that were set before stay with the parameters of the same name and kind.
    int Generate() override
    {
        if (_effect)
            return 1;
        ReadFile();
        _effect = ReadOnce(_text);
        // The parameter list is still untouched here, so after a text that cannot be read the
        // former values wait for the next one that can.
        if (!_effect)
            return 0;
        const std::vector<EffectText::Parameter> former = std::exchange(_parameters, _effect->parameters);
        // Name and kind must both match. A `size` set to 2 keeps its 2 if the new text has a float
        // `size`; if `size` is a colour now, the default of the new text stays. Ranges, steps and
        // types come from the new text in both cases.
        for (const EffectText::Parameter& old : former)
            if (EffectText::Parameter* const parameter = Find(getParameter(old.name.c_str()), old.kind)) {
                parameter->value = old.value;
                parameter->text = old.text;
            }
        return 1;
    }
    int Generated() override { return _effect != nullptr; }
    void updateLightModel() override {}

    /// Files too go along as their text: who reads it has none of them, and opens nothing because a scene says so.
    HRESULT Stream(QRTStreamer& streamer) override
    {
        // A file may only have been named so far; its text has to be loaded before it can be
        // written.
        ReadFile();
        streamer.WriteUChar(static_cast<unsigned char>(SourceForm::NamedText));
        Write(streamer, _text);
        // Only the last part of the path goes along, not the folders of this machine.
        Write(streamer, GetFileName());
        streamer.WriteUChar(_effect != nullptr);
        streamer.WriteInt(getNumParameters());
        for (const EffectText::Parameter& parameter : _parameters) {
            Write(streamer, parameter.name);
            streamer.WriteInt(parameter.kind);
            // Other kinds write the whole value array, even for a single float, because ReadValues
            // takes that same length whatever the kind.
            if (parameter.kind == Text)
                Write(streamer, parameter.text);
            else
                streamer.WriteFloat(parameter.value.data(), static_cast<int>(parameter.value.size()));
        }
        return S_OK;
    }
    HRESULT UnStream(QRTStreamer& streamer) override
    {
        // Forms without this flag count as generated, hence the 1.
        unsigned char form = 0, isGenerated = 1;
        std::string source, name;
        streamer.ReadUChar(form);
        if (!Read(streamer, source))
            return E_FAIL;
        if (form == static_cast<unsigned char>(SourceForm::File)) {
            setFileName(source.c_str());
            _path = GetFileName(); // of this installation
        } else {
            if (form == static_cast<unsigned char>(SourceForm::NamedText)) {
                if (!Read(streamer, name))
                    return E_FAIL;
                streamer.ReadUChar(isGenerated);
            }
            setBuffer(source.c_str(), name.c_str());
        }
        // Has to come before the values, which are matched against the list that this fills. If it
        // fails, the values are still read, so that the stream stands at the right place
        // afterwards.
        if (isGenerated)
            Generate();
        int count = 0;
        streamer.ReadInt(count);
        for (int i = 0; i < count && !streamer.IsCorrupted(); ++i) {
            EffectText::Parameter read;
            int kind = NoParameter;
            if (!Read(streamer, read.name))
                return E_FAIL;
            streamer.ReadInt(kind);
            // The value is read before anyone asks whether the parameter exists here. Skipping an
            // unknown one unread would make the next one start in the middle of it.
            if (kind == Text ? !Read(streamer, read.text) : !ReadValues(streamer, read))
                return E_FAIL;
            if (EffectText::Parameter* const own = Find(getParameter(read.name.c_str()), kind)) {
                own->value = read.value;
                // `C:\pics\wood.png` becomes `C:/pics/wood.png` and then `wood.png`. Without a
                // slash, find_last_of gives npos, and npos + 1 is 0, so the whole text stays.
                const std::string path = GetPath(read.text);
                const bool isPicture = own->type != "string"; // of this installation, wherever it lay
                own->text = isPicture ? path.substr(path.find_last_of('/') + 1) : read.text;
            }
        }
        return streamer.IsCorrupted() ? E_FAIL : S_OK;
    }

    void StreamPictures(QRTStreamer& streamer) override
    {
        QRTVisEffectResourceCache* const cache = QRTVisEffectResourceCache::GetInstance();
        // Works on a copy, so that pictures taken from the cache just for writing do not stay with
        // this shader. Those that came with a scene go before those of the cache.
        Pictures pictures = _pictures;
        for (const EffectText::Parameter& parameter : _parameters)
            if (cache && parameter.kind == Text && parameter.type != "string" && !pictures.contains(parameter.name))
                if (const auto picture = Picture::Take(cache->GetTexture(parameter.text.c_str())))
                    pictures[parameter.name] = picture;
        streamer.WriteInt(static_cast<int>(pictures.size()));
        for (const auto& [name, picture] : pictures) {
            Write(streamer, name);
            picture->StreamOnce(streamer);
        }
    }
    void UnStreamPictures(QRTStreamer& streamer) override
    {
        int count = 0;
        streamer.ReadInt(count);
        std::string name;
        // A name that cannot be read ends the loop before a picture is tried. A null picture is
        // left out, and GetPicture then gives null for that parameter.
        for (int i = 0; i < count && Read(streamer, name); ++i)
            if (const auto picture = Picture::Take(QRTTexturePixelImage::UnStreamOnce(streamer)))
                _pictures[name] = picture;
    }

    void setShaderManualEnvironmentMap(int on) override { _isEnvironmentManual = on != 0; }
    int HasAutomaticEnvironmentMap() override { return 0; }
    void Destroy() override { delete this; }

private:
    using Picture = InUse<QRTTexturePixelImage>;
    using Pictures = std::map<std::string, Picture>; // by their parameters

    // Of three parameters, 1 gives the first and 3 the last; -1, 0 and 4 give null. Callers
    // therefore test the pointer and not the number.
    EffectText::Parameter* Find(int i)
    {
        return i < 1 || i > getNumParameters() ? nullptr : &_parameters[static_cast<std::size_t>(i) - 1];
    }
    EffectText::Parameter* Find(int i, int kind)
    {
        EffectText::Parameter* const parameter = Find(i);
        return parameter && parameter->kind == kind ? parameter : nullptr;
    }
    void ReadFile()
    {
        // A buffer needs no file, and a text that is here is not read twice. Empty counts as not
        // read, so a file that gave nothing is tried again at the next call.
        if (!_isFile || !_text.empty() || _path.empty())
            return;
        QRTString path(_path.c_str()); // it may come from another installation
        QRTVisMaterialServices::FindShaderFullPath(path);
        std::ifstream file(path.ConvertToChar());
        _text.assign(std::istreambuf_iterator<char>(file), {});
    }
    static void Write(QRTStreamer& streamer, const std::string& text)
    {
        streamer.WriteInt(static_cast<int>(text.size()));
        streamer.WriteChar(text.data(), static_cast<int>(text.size()));
    }
    static bool Read(QRTStreamer& streamer, std::string& text)
    {
        int size = 0;
        streamer.ReadInt(size);
        // Checked before the text is resized, so that a damaged length cannot ask for a huge
        // block: with 10 bytes left, 11 is refused. The test for negative sizes comes first
        // because the cast would make them large positive ones.
        if (streamer.IsCorrupted() || size < 0 ||
            static_cast<unsigned>(size) > streamer.GetLength() - streamer.GetCurrentPosition()) {
            streamer.SetCorrupted();
            return false;
        }
        text.resize(static_cast<std::size_t>(size));
        streamer.ReadChar(text.data(), size);
        return !streamer.IsCorrupted();
    }
    static bool ReadValues(QRTStreamer& streamer, EffectText::Parameter& parameter)
    {
        streamer.ReadFloat(parameter.value.data(), static_cast<int>(parameter.value.size()));
        return !streamer.IsCorrupted();
    }

    std::string _path, _text;
    bool _isFile = false, _isEnvironmentManual = false;
    // Shared among shaders with the same text, hence const; what differs from shader to shader is
    // in _parameters.
    std::shared_ptr<const EffectText> _effect;
    std::vector<EffectText::Parameter> _parameters; // with the values of this one
    Pictures _pictures;                             // that came with a scene
};

} // namespace

extern "C" {

QRTIShader* CreateShader()
{
    return new Shader;
}

QRTFxImplementation GetShaderVersion()
{
    return QRTPlainFx;
}

/// Effects hold no textures of their own: the drivers do.
void CleanShaderTextureToDestroyList() {}

} // extern "C"
