/*
 * Gives a material its effect and passes on questions about the effect's parameters. An effect
 * comes in as a file name, a text or a ready object, is built by GenerateShader, and belongs to
 * the material through _shader until it is replaced, dropped or handed back. The parameter
 * functions go through GetUsableShader, so where ShaderPossible says no they act as if there were
 * no effect, though _shader may still hold one. NoteKind runs after each change of _shader or
 * _shaderMode made here, once both have their new values.
 */
#include "card/ShaderPossible.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/QRTIShader.h"
#include "looks/QRTShaderManager.h"
#include "system/QRTString.h"

// The effect of a material, which it forwards all questions to.

QRTIShader* QRTGraphicMaterial::GetUsableShader() const
{
    return ShaderPossible() ? _shader.get() : nullptr;
}

// Deleter of _shader. The destructor of QRTIShader is protected, so an effect has to be ended
// through its own Destroy.
void QRTGraphicMaterial::EndShader::operator()(QRTIShader* shader) const
{
    shader->Destroy();
}

// Unlike GetUsableShader this doesn't ask ShaderPossible, but wants an effect whose Generated is
// not 0.
QRTIShader* QRTGraphicMaterial::IsShader() const
{
    return _shader && _shader->Generated() ? _shader.get() : nullptr;
}

// Builds the effect, creating an empty one first if none is there. If Generate returns 0 the
// effect is dropped and the result is null, so a file name or text given before must be set again.
// Where ShaderPossible says no, the present effect comes back untouched.
QRTIShader* QRTGraphicMaterial::GenerateShader()
{
    if (!ShaderPossible())
        return _shader.get();
    if (!_shader)
        _shader.reset(QRTShaderManager::CreateShader());
    if (_shader && !_shader->Generate())
        _shader.reset();
    NoteKind();
    return _shader.get();
}

void QRTGraphicMaterial::SetShaderTex(QRTIShader* shader)
{
    // A plain reset would call Destroy on the former effect, and setting the same effect again
    // would leave a dangling pointer.
    static_cast<void>(_shader.release()); // the former one is the caller's again
    _shader.reset(shader);
    NoteKind();
}

/// In place of the former one.
void QRTGraphicMaterial::NewShader()
{
    _shader.reset(QRTShaderManager::CreateShader());
    // The mode follows the version of the effect library, but only if an effect was created.
    // Otherwise _shaderMode keeps its value.
    if (_shader)
        _shaderMode = QRTShaderManager::GetShaderVersion() == QRTPlainFx ? QRTFxShader : QRTOtherFxShader;
    NoteKind();
}

void QRTGraphicMaterial::setShaderFileName(const QRTString& path, const char*)
{
    if (!ShaderPossible())
        return;
    // A new object each time, so values set on the former effect don't carry over. The text is
    // read later, by Generate.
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
    // Only a change to QRTNoShader drops the effect. If that is the mode already, an effect stays,
    // such as one from SetShaderTex, which leaves the mode alone.
    if (mode == QRTNoShader && mode != _shaderMode)
        _shader.reset();
    _shaderMode = mode;
    NoteKind();
    return _shader.get();
}

QRTShaderType QRTGraphicMaterial::getShaderMode() const
{
    return ShaderPossible() ? _shaderMode : QRTNoShader;
}

const char* QRTGraphicMaterial::GetFileName() const
{
    QRTIShader* const shader = GetUsableShader();
    // Without an effect the name is an empty text, whereas getParameterName gives null.
    return shader ? shader->GetFileName() : "";
}

int QRTGraphicMaterial::getNumParameters() const
{
    QRTIShader* const shader = GetUsableShader();
    return shader ? shader->getNumParameters() : 0;
}

int QRTGraphicMaterial::getParameter(const char* name) const
{
    QRTIShader* const shader = GetUsableShader();
    // 0 without an effect, -1 from an effect that doesn't know the name. Numbers start at 1, so
    // only a result above 0 is a parameter.
    return shader ? shader->getParameter(name) : 0;
}

int QRTGraphicMaterial::getParameterType(int parameter) const
{
    QRTIShader* const shader = GetUsableShader();
    return shader ? shader->getParameterType(parameter) : 0;
}

const char* QRTGraphicMaterial::getParameterName(int parameter) const
{
    QRTIShader* const shader = GetUsableShader();
    return shader ? shader->getParameterName(parameter) : nullptr;
}

// The library's operations answer nothing; those of a material tell whether there was an effect to ask.

int QRTGraphicMaterial::getParameterFloat(int parameter, float& value) const
{
    QRTIShader* const shader = GetUsableShader();
    if (shader)
        shader->getParameterFloat(parameter, value);
    // 1 says only that an effect was asked: a wrong number gives 1 too, and value then keeps what
    // it had.
    return shader != nullptr;
}

int QRTGraphicMaterial::setParameterFloat(int parameter, float value)
{
    QRTIShader* const shader = GetUsableShader();
    if (shader)
        shader->setParameterFloat(parameter, value);
    return shader != nullptr;
}

int QRTGraphicMaterial::getParameterFloatMinMaxStep(int parameter, float& min, float& max, float& step, char** name,
                                                    char** unit) const
{
    QRTIShader* const shader = GetUsableShader();
    if (shader)
        shader->getParameterFloatMinMaxStep(parameter, min, max, step, name, unit);
    return shader != nullptr;
}

int QRTGraphicMaterial::getParameterColor(int parameter, float& red, float& green, float& blue, float& alpha) const
{
    QRTIShader* const shader = GetUsableShader();
    if (shader)
        shader->getParameterColor(parameter, red, green, blue, alpha);
    return shader != nullptr;
}

int QRTGraphicMaterial::setParameterColor(int parameter, float red, float green, float blue, float alpha)
{
    QRTIShader* const shader = GetUsableShader();
    if (shader)
        shader->setParameterColor(parameter, red, green, blue, alpha);
    return shader != nullptr;
}

int QRTGraphicMaterial::getParameterMatrix(int parameter, float* sixteen) const
{
    QRTIShader* const shader = GetUsableShader();
    if (shader)
        shader->getParameterMatrix(parameter, sixteen);
    return shader != nullptr;
}

int QRTGraphicMaterial::setParameterMatrix(int parameter, const float* sixteen)
{
    QRTIShader* const shader = GetUsableShader();
    if (shader)
        shader->setParameterMatrix(parameter, sixteen);
    return shader != nullptr;
}

int QRTGraphicMaterial::getParameterString(int parameter, char*& text) const
{
    QRTIShader* const shader = GetUsableShader();
    if (shader)
        shader->getParameterString(parameter, text);
    return shader != nullptr;
}

int QRTGraphicMaterial::setParameterString(int parameter, const char* text, int length)
{
    QRTIShader* const shader = GetUsableShader();
    if (shader)
        shader->setParameterString(parameter, text, length);
    return shader != nullptr;
}
