/*
 * Answers the whole interface of a material without storing anything. Setters drop what they get,
 * and getters return zero, null or a value-initialised enum. So the order of calls makes no
 * difference, and a value that was set can't be read back.
 */
#include "foundation/QRTGraphicMaterial.h"

QRTGraphicMaterial::QRTGraphicMaterial() {}

// The arguments are ignored, pointers among them: none is read, kept or released here.
QRTGraphicMaterial::QRTGraphicMaterial(const float*, const float*, const float*, float, float, float, float, float,
                                       float)
{}

QRTGraphicMaterial::QRTGraphicMaterial(QRTTexturePixelImage*, QRTTextureFunction, QRTTextureFilter, QRTTextureFilter,
                                       QRTMappingFunction, QRTTextureWrapping, QRTTextureWrapping, const float*,
                                       QRTMappingOperator*)
{}

// The base class is all that takes something from the other material.
QRTGraphicMaterial::QRTGraphicMaterial(const QRTGraphicMaterial& other) : QRTEventSubscriber(other) {}

// Unlike the copy constructor, assignment doesn't pass the other material to the base either.
QRTGraphicMaterial& QRTGraphicMaterial::operator=(const QRTGraphicMaterial&)
{
    return *this;
}

QRTGraphicMaterial::~QRTGraphicMaterial() {}

// It doesn't end the object, so the caller still has the material afterwards.
int QRTGraphicMaterial::Destroy()
{
    return 0;
}

int QRTGraphicMaterial::Destroy(QRTGraphicMaterial*)
{
    return 0;
}

void QRTGraphicMaterial::Stream(QRTStreamer&, int) {}

// Reads nothing, in step with Stream, which writes nothing: the streamer stays where it was.
void QRTGraphicMaterial::UnStream(QRTStreamer&) {}

void QRTGraphicMaterial::SetColor(QRTColorType, float, float, float) {}

// The three references stay untouched, so callers have to give them values first: a variable that
// holds 0.5 before the call holds 0.5 after it, whatever SetColor got.
void QRTGraphicMaterial::GetColor(QRTColorType, float&, float&, float&) const {}

float QRTGraphicMaterial::GetCoefficient(QRTCoefficientType) const
{
    return 0;
}

void QRTGraphicMaterial::SetCoefficient(QRTCoefficientType, float) {}

QRTTexturePixelImage* QRTGraphicMaterial::GetTextureImage() const
{
    return nullptr;
}

void QRTGraphicMaterial::SetTextureImage(QRTTexturePixelImage*) {}

QRTMappingFunction QRTGraphicMaterial::GetMappingFunction() const
{
    return {};
}

void QRTGraphicMaterial::SetMappingFunction(QRTMappingFunction) {}

QRTMappingOperator* QRTGraphicMaterial::GetMappingOperator() const
{
    return nullptr;
}

void QRTGraphicMaterial::SetMappingOperator(QRTMappingOperator*) {}

// As with GetColor, the four outputs keep what the caller had in them.
void QRTGraphicMaterial::GetPlanar(QRTComposanteName, float&, float&, float&, float&) const {}

void QRTGraphicMaterial::SetPlanar(QRTComposanteName, float, float, float, float) {}

void QRTGraphicMaterial::SendMaterialNotification(QRTMaterialNotificationType) {}

// No count is kept: after two calls of AddReference and one of SubReference, GetReferenceNumber
// still gives 0, and SubReference doesn't end the object.
int QRTGraphicMaterial::AddReference()
{
    return 0;
}

int QRTGraphicMaterial::SubReference()
{
    return 0;
}

int QRTGraphicMaterial::GetReferenceNumber() const
{
    return 0;
}

int QRTGraphicMaterial::GetMaterialPropertiesActivation() const
{
    return 0;
}

void QRTGraphicMaterial::SetMaterialPropertiesActivation(int) {}

QRTTextureFunction QRTGraphicMaterial::GetTextureFunction() const
{
    return {};
}

void QRTGraphicMaterial::SetTextureFunction(QRTTextureFunction) {}

int QRTGraphicMaterial::GetDimTextureImage() const
{
    return 0;
}

QRTIShader* QRTGraphicMaterial::IsShader() const
{
    return nullptr;
}

QRTIShader* QRTGraphicMaterial::GenerateShader()
{
    return nullptr;
}

void QRTGraphicMaterial::setShaderFileName(const QRTString&, const char*) {}

void QRTGraphicMaterial::setShaderBuffer(const char*, const char*, const char*) {}

// With 0 parameters, a loop over the indices makes no pass, so it reaches none of the functions
// below that take an index.
int QRTGraphicMaterial::getNumParameters() const
{
    return 0;
}

int QRTGraphicMaterial::getParameter(const char*) const
{
    return 0;
}

int QRTGraphicMaterial::getParameterType(int) const
{
    return 0;
}

const char* QRTGraphicMaterial::getParameterName(int) const
{
    return nullptr;
}

// The 0 comes without a value: the reference isn't written, and the same holds for the outputs of
// the other parameter getters below.
int QRTGraphicMaterial::getParameterFloat(int, float&) const
{
    return 0;
}

int QRTGraphicMaterial::setParameterFloat(int, float)
{
    return 0;
}

int QRTGraphicMaterial::getParameterFloatMinMaxStep(int, float&, float&, float&, char**, char**) const
{
    return 0;
}

int QRTGraphicMaterial::getParameterColor(int, float&, float&, float&, float&) const
{
    return 0;
}

int QRTGraphicMaterial::setParameterColor(int, float, float, float, float)
{
    return 0;
}

int QRTGraphicMaterial::getParameterMatrix(int, float*) const
{
    return 0;
}

int QRTGraphicMaterial::setParameterMatrix(int, const float*)
{
    return 0;
}

// The pointer isn't set to null here, so a caller can test it afterwards only if it was null
// before the call.
int QRTGraphicMaterial::getParameterString(int, char*&) const
{
    return 0;
}

int QRTGraphicMaterial::setParameterString(int, const char*, int)
{
    return 0;
}
