/*
 * Owns at most one effect per material, in `_shader`, and passes parameter calls on to it.
 * `setShaderFileName` and `setShaderBuffer` replace the effect by a new one and give it its
 * source; `GenerateShader` then prepares it, and from then on `IsShader` can answer it.
 * `ShaderPossible` guards the calls that create or change the effect, while the parameter calls
 * only test whether there is one. `_shaderMode` is kept beside the effect and can differ from what
 * `getShaderMode` reports.
 */
#include "foundation/QRTGraphicMaterial.h"
#include "foundation/QRTIShader.h"
#include "foundation/QRTShaderManager.h"
#include "system/QRTString.h"
#include "tessellation/ShaderPossible.h"

// The effect of a material, which it forwards all questions to.

void QRTGraphicMaterial::EndShader::operator()(QRTIShader* shader) const
{
    // An effect ends by its own `Destroy` instead of `delete`; this is what runs when `_shader`
    // lets go of one.
    shader->Destroy();
}

QRTIShader* QRTGraphicMaterial::IsShader() const
{
    // An effect that is held but not yet generated is answered as null, so a caller can tell it
    // from one that is ready.
    return _shader && _shader->Generated() ? _shader.get() : nullptr;
}

QRTIShader* QRTGraphicMaterial::GenerateShader()
{
    // Where effects cannot run, the held one is returned as it is, with no attempt to create or
    // generate.
    if (!ShaderPossible())
        return _shader.get();
    if (!_shader)
        _shader.reset(QRTShaderManager::CreateShader());
    // A failed effect is dropped and null returned. The next call would start from a fresh effect
    // without the earlier file name or text, so give the source again first.
    if (_shader && !_shader->Generate())
        _shader.reset();
    return _shader.get();
}

void QRTGraphicMaterial::SetShaderTex(QRTIShader* shader)
{
    // The material becomes the owner of the effect. Resetting to the pointer it already holds
    // would end that effect and keep a dangling pointer, hence the test.
    if (shader != _shader.get())
        _shader.reset(shader);
}

/// In place of the former one.
void QRTGraphicMaterial::NewShader()
{
    // The new effect is created before the old one ends. If none can be created the material is
    // left without an effect, and `_shaderMode` keeps its former value.
    _shader.reset(QRTShaderManager::CreateShader());
    if (_shader)
        _shaderMode = QRTShaderManager::GetShaderVersion() == QRTPlainFx ? QRTFxShader : QRTOtherFxShader;
}

void QRTGraphicMaterial::setShaderFileName(const QRTString& path, const char*)
{
    // The held effect stays untouched here and the path is not remembered, so it has to be given
    // again once effects can run.
    if (!ShaderPossible())
        return;
    NewShader();
    if (_shader)
        _shader->setFileName(path);
}

void QRTGraphicMaterial::setShaderBuffer(const char* text, const char* name, const char*)
{
    if (!ShaderPossible())
        return;
    NewShader();
    if (_shader)
        _shader->setBuffer(text, name);
}

QRTIShader* QRTGraphicMaterial::setShaderMode(QRTShaderType mode)
{
    if (!ShaderPossible())
        return nullptr;
    // Only this mode ends the effect. Any other is merely recorded, and the result may still be
    // null because no effect is created here.
    if (mode == QRTNoShader)
        _shader.reset();
    _shaderMode = mode;
    return _shader.get();
}

QRTShaderType QRTGraphicMaterial::getShaderMode() const
{
    // The stored mode survives while effects cannot run and shows again once they can.
    return ShaderPossible() ? _shaderMode : QRTNoShader;
}

const char* QRTGraphicMaterial::GetFileName() const
{
    // Without an effect this is an empty text, whereas `getParameterName` answers null in that
    // case.
    return _shader ? _shader->GetFileName() : "";
}

int QRTGraphicMaterial::getNumParameters() const
{
    return _shader ? _shader->getNumParameters() : 0;
}

int QRTGraphicMaterial::getParameter(const char* name) const
{
    return _shader ? _shader->getParameter(name) : 0;
}

int QRTGraphicMaterial::getParameterType(int parameter) const
{
    return _shader ? _shader->getParameterType(parameter) : 0;
}

const char* QRTGraphicMaterial::getParameterName(int parameter) const
{
    return _shader ? _shader->getParameterName(parameter) : nullptr;
}

// The library's operations answer nothing; those of a material tell whether there was an effect to ask.

int QRTGraphicMaterial::getParameterFloat(int parameter, float& value) const
{
    if (_shader)
        _shader->getParameterFloat(parameter, value);
    return _shader != nullptr;
}

int QRTGraphicMaterial::setParameterFloat(int parameter, float value)
{
    if (_shader)
        _shader->setParameterFloat(parameter, value);
    return _shader != nullptr;
}

int QRTGraphicMaterial::getParameterFloatMinMaxStep(int parameter, float& min, float& max, float& step, char** name,
                                                    char** unit) const
{
    // Without an effect none of the five outputs is written.
    if (_shader)
        _shader->getParameterFloatMinMaxStep(parameter, min, max, step, name, unit);
    return _shader != nullptr;
}

int QRTGraphicMaterial::getParameterColor(int parameter, float& red, float& green, float& blue, float& alpha) const
{
    if (_shader)
        _shader->getParameterColor(parameter, red, green, blue, alpha);
    return _shader != nullptr;
}

int QRTGraphicMaterial::setParameterColor(int parameter, float red, float green, float blue, float alpha)
{
    if (_shader)
        _shader->setParameterColor(parameter, red, green, blue, alpha);
    return _shader != nullptr;
}

int QRTGraphicMaterial::getParameterMatrix(int parameter, float* sixteen) const
{
    if (_shader)
        _shader->getParameterMatrix(parameter, sixteen);
    return _shader != nullptr;
}

int QRTGraphicMaterial::setParameterMatrix(int parameter, const float* sixteen)
{
    if (_shader)
        _shader->setParameterMatrix(parameter, sixteen);
    return _shader != nullptr;
}

int QRTGraphicMaterial::getParameterString(int parameter, char*& text) const
{
    if (_shader)
        _shader->getParameterString(parameter, text);
    return _shader != nullptr;
}

int QRTGraphicMaterial::setParameterString(int parameter, const char* text, int length)
{
    if (_shader)
        _shader->setParameterString(parameter, text, length);
    return _shader != nullptr;
}
