/*
 * Describes a surface by colours and coefficients picked by an enumerator, a texture image with
 * its mapping, and an optional effect with numbered parameters. Colours and coefficients go in and
 * out through one pair of methods each, with the enumerator saying which value is meant. For an
 * effect the order of calls matters: give it a file or a text, let `GenerateShader` prepare it,
 * look up a parameter's number by name, then read or set the parameter by that number. Holders
 * count themselves apart from the reference count of the base.
 */
#pragma once

#include "system/QRTEventSubscriber.h"

class QRTAmbientCoefficient;
class QRTAmbientColor;
class QRTComponentQ;
class QRTComponentR;
class QRTComponentS;
class QRTComponentT;
class QRTDiffuseCoefficient;
class QRTDiffuseColor;
class QRTDmuAccess;
class QRTIShader;
class QRTMappingOperator;
class QRTReflectivity;
class QRTShininess;
class QRTSpecularCoefficient;
class QRTSpecularColor;
class QRTStreamer;
class QRTString;
class QRTTextureColor;
class QRTTexturePixelImage;
class QRTTransparency;

// The fixed underlying type lets these enumerations be declared without their values, so the
// methods below can take and return them without the headers that define them.
enum QRTMappingFunction : std::int32_t;
enum QRTMaterialNotificationType : std::int32_t;
enum QRTTextureFilter : std::int32_t;
enum QRTTextureFunction : std::int32_t;
enum QRTTextureWrapping : std::int32_t;

// These enumerators hide the classes of the same names declared above. From here on plain
// `QRTAmbientColor` is the value 0, and the class can only be named as `class QRTAmbientColor`.
// The same holds for the two enumerations that follow.
enum QRTColorType : std::int32_t { QRTAmbientColor, QRTDiffuseColor, QRTSpecularColor, QRTTextureColor };
// Transparency, shininess and reflectivity share this enumeration with the three light
// coefficients, so all six pass through `GetCoefficient` and `SetCoefficient`.
enum QRTCoefficientType : std::int32_t {
    QRTAmbientCoefficient,
    QRTDiffuseCoefficient,
    QRTSpecularCoefficient,
    QRTTransparency,
    QRTShininess,
    QRTReflectivity
};
enum QRTComposanteName : std::int32_t { QRTComponentS, QRTComponentT, QRTComponentR, QRTComponentQ };

/// How a surface answers light: colours, coefficients, a texture and how it lies on the surface, or an effect. Those who
/// show it hold it by `AddReference`; they let go with `SubReference`, then `Destroy`.
class QRTGraphicMaterial : public QRTEventSubscriber
{
    QRTDeclareClass(QRTGraphicMaterial, QRTBaseUnknown)
    friend class QRTDmuAccess;

public:
    QRTGraphicMaterial();
    QRTGraphicMaterial(const float* ambient, const float* diffuse, const float* specular, float shininess,
                       float ambientCoefficient, float diffuseCoefficient, float specularCoefficient,
                       float transparency, float reflectivity);
    QRTGraphicMaterial(QRTTexturePixelImage* image, QRTTextureFunction function, QRTTextureFilter minFilter,
                       QRTTextureFilter magFilter, QRTMappingFunction mapping, QRTTextureWrapping wrapS,
                       QRTTextureWrapping wrapT, const float* textureColor = nullptr,
                       QRTMappingOperator* mappingOperator = nullptr);
    QRTGraphicMaterial(const QRTGraphicMaterial& other);
    QRTGraphicMaterial& operator=(const QRTGraphicMaterial& other);
    ~QRTGraphicMaterial() override;

    virtual int Destroy(); ///< 1: somebody holds it, it lives on
    static int Destroy(QRTGraphicMaterial* material);
    virtual void Stream(QRTStreamer& streamer, int withTag);
    virtual void UnStream(QRTStreamer& streamer);
    virtual void SetColor(QRTColorType type, float red, float green, float blue);
    virtual void GetColor(QRTColorType type, float& red, float& green, float& blue) const;
    virtual float GetCoefficient(QRTCoefficientType type) const;
    virtual void SetCoefficient(QRTCoefficientType type, float value);
    virtual QRTTexturePixelImage* GetTextureImage() const;
    virtual void SetTextureImage(QRTTexturePixelImage* image);
    virtual QRTMappingFunction GetMappingFunction() const;
    virtual void SetMappingFunction(QRTMappingFunction function);
    virtual QRTMappingOperator* GetMappingOperator() const;
    virtual void SetMappingOperator(QRTMappingOperator* mapping);
    virtual void GetPlanar(QRTComposanteName component, float& a, float& b, float& c, float& d) const;
    virtual void SetPlanar(QRTComposanteName component, float a, float b, float c, float d);
    virtual void SendMaterialNotification(QRTMaterialNotificationType type);

    int AddReference(); ///< the holders, beside the count of the base
    // Takes back one `AddReference`; it does not stand in for `Destroy`, which has to follow. With
    // two holders, the first to let go gets 1 from `Destroy`, and the material stays for the
    // second.
    int SubReference();
    int GetReferenceNumber() const;
    int GetMaterialPropertiesActivation() const;
    void SetMaterialPropertiesActivation(int on);
    QRTTextureFunction GetTextureFunction() const;
    void SetTextureFunction(QRTTextureFunction function);
    int GetDimTextureImage() const; ///< 0: no texture, else 1 or 2

    // Effects. While none can run each answers 0 or null
    QRTIShader* IsShader() const;
    // Creates an effect if there is none yet and prepares it. Null after a failure means that the
    // effect has been dropped, so pointers to it from earlier calls must not be used any more.
    QRTIShader* GenerateShader();
    // Starts a new effect in place of the held one, which ends. Parameter values set before do not
    // carry over, so set them again afterwards.
    void setShaderFileName(const QRTString& path, const char* technique = nullptr);
    void setShaderBuffer(const char* text, const char* name = nullptr, const char* technique = nullptr);
    int getNumParameters() const;
    int getParameter(const char* name) const;
    int getParameterType(int parameter) const;
    const char* getParameterName(int parameter) const;
    // The result 1 says that there was an effect to ask, not that the parameter exists. With 0,
    // `value` is left as the caller had it, so initialise it first.
    int getParameterFloat(int parameter, float& value) const;
    int setParameterFloat(int parameter, float value);
    int getParameterFloatMinMaxStep(int parameter, float& min, float& max, float& step, char** name, char** unit) const;
    int getParameterColor(int parameter, float& red, float& green, float& blue, float& alpha) const;
    int setParameterColor(int parameter, float red, float green, float blue, float alpha);
    int getParameterMatrix(int parameter, float* sixteen) const;
    int setParameterMatrix(int parameter, const float* sixteen);
    int getParameterString(int parameter, char*& text) const;
    int setParameterString(int parameter, const char* text, int length);
};
