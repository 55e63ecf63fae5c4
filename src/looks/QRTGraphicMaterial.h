#pragma once

#include "images/QRTTextureTypes.h"
#include "system/QRTEventSubscriber.h"

#include <memory>

class QRTDmuAccess;
class QRTIShader;
class QRTMappingOperator;
class QRTStreamer;
class QRTString;
class QRTTexturePixelImage;

enum QRTMaterialNotificationType : std::int32_t;
enum QRTShaderType : std::int32_t { QRTNoShader = 0, QRTFxShader = 5, QRTOtherFxShader = 6 };

enum QRTColorType : std::int32_t { QRTAmbientColor, QRTDiffuseColor, QRTSpecularColor, QRTTextureColor };
enum QRTCoefficientType : std::int32_t {
    QRTAmbientCoefficient,
    QRTDiffuseCoefficient,
    QRTSpecularCoefficient,
    QRTTransparency, ///< of a material whose properties are active. Unless it is 0, the alpha of the part's colour counts, too
    QRTShininess,
    QRTReflectivity
};
enum QRTComposanteName : std::int32_t { QRTComponentS, QRTComponentT, QRTComponentR, QRTComponentQ };

/// How a surface looks in the light: its colours, how it shines, and a picture that lies on it, its texture. A
/// material ends with the last rep that has it. To keep it longer call `AddReference`, and in the end `SubReference`
/// and `Destroy`. It shows on reps with `SetMaterialInheritance(1)`, in views with `QRTViewMode::Materials`.
///
/// Colours and coefficients run from 0 to 1; what lies outside is taken to the nearest end. `QRTReflectivity` serves only
/// effects with a parameter "Reflectivity", and is kept otherwise. Each setter tells those who listen
/// ("QRTMaterialNotification"), and so does a texture or a mapping that changes.
class QRTGraphicMaterial : public QRTEventSubscriber
{
    QRTDeclareClass(QRTGraphicMaterial, QRTBaseUnknown)
    friend class QRTDmuAccess;

public:
    QRTGraphicMaterial(); ///< the part's colours show until SetMaterialPropertiesActivation(1)
    QRTGraphicMaterial(const float* ambient, const float* diffuse, const float* specular, float shininess,
                       float ambientCoefficient, float diffuseCoefficient, float specularCoefficient,
                       float transparency, float reflectivity);
    QRTGraphicMaterial(QRTTexturePixelImage* image, QRTTextureFunction function, QRTTextureFilter magnifying,
                       QRTTextureFilter minifying, QRTMappingFunction mapping, QRTTextureWrapping wrapS,
                       QRTTextureWrapping wrapT, const float* textureColor = nullptr,
                       QRTMappingOperator* mappingOperator = nullptr);
    QRTGraphicMaterial(const QRTGraphicMaterial& other); ///< both have the same texture
    QRTGraphicMaterial& operator=(const QRTGraphicMaterial& other);
    ~QRTGraphicMaterial() override;

    virtual int Destroy(); ///< 1: somebody holds it, or a frame still reads it: it lives on
    static int Destroy(QRTGraphicMaterial* material);
    virtual void Stream(QRTStreamer& streamer, int withTag);
    virtual void UnStream(QRTStreamer& streamer);
    virtual void SetColor(QRTColorType type, float red, float green, float blue);
    virtual void GetColor(QRTColorType type, float& red, float& green, float& blue) const;
    virtual float GetCoefficient(QRTCoefficientType type) const;
    virtual void SetCoefficient(QRTCoefficientType type, float value);
    virtual QRTTexturePixelImage* GetTextureImage() const;
    virtual void SetTextureImage(QRTTexturePixelImage* image); ///< an image of a file ".fx" or ".cgfx" is an effect
    virtual QRTMappingFunction GetMappingFunction() const;
    virtual void SetMappingFunction(QRTMappingFunction function);
    virtual QRTMappingOperator* GetMappingOperator() const;
    virtual void SetMappingOperator(QRTMappingOperator* mapping);
    virtual void GetPlanar(QRTComposanteName component, float& a, float& b, float& c, float& d) const;
    virtual void SetPlanar(QRTComposanteName component, float a, float b, float c, float d);
    virtual void SendMaterialNotification(QRTMaterialNotificationType type);

    int AddReference(); ///< the holders, beside the count of the base
    int SubReference();
    int GetReferenceNumber() const { return _users; }
    int GetMaterialPropertiesActivation() const { return _look.hasProperties; } ///< 1: its own colours show
    static std::uint32_t CountKindChanges(); ///< how often one in use became see-through, got a texture, or no longer
    void SetMaterialPropertiesActivation(int on);
    std::uint32_t GetLayout() const { return _mapping ? _layout : 0; } ///< another one: its texture is laid anew

    // The texture on the surface
    QRTTextureFunction GetTextureFunction() const { return _look.function; }
    void SetTextureFunction(QRTTextureFunction function);
    void GetTextureFilter(QRTTextureFilter& magnifying, QRTTextureFilter& minifying) const;
    void SetTextureFilter(QRTTextureFilter magnifying, QRTTextureFilter minifying);
    QRTTextureWrapping GetTextureWrapping(QRTComposanteName component) const;
    void SetTextureWrapping(QRTComposanteName component, QRTTextureWrapping wrapping); ///< S and T
    int GetTextureImageComponent() const { return _look.imageComponent; }
    void SetTextureImageComponent(int component); ///< 0 to 4
    int GetDimTextureImage() const;               ///< 0: no texture, else 1 or 2
    void AddComposantInTextEnv(int count);        ///< beside the texture's own; four in all
    int GetComposantNumber() const;
    bool HasTextureOrEffect() const; ///< its colour differs from place to place

    // Effects. While none can run each answers 0 or null
    QRTIShader* IsShader() const;          ///< the effect, when it was understood
    QRTIShader* GenerateShader();          ///< reads it; one that can't be understood ends
    void SetShaderTex(QRTIShader* shader); ///< takes it over and gives the former one up
    QRTIShader* GetShaderTex() const { return nullptr; }
    static void Reset() {} ///< nothing is shared
    const char* getShaderBuffer() const { return nullptr; }
    void setShaderFileName(const QRTString& path, const char* technique = nullptr);
    void setShaderBuffer(const char* text, const char* name = nullptr, const char* technique = nullptr);
    QRTIShader* setShaderMode(QRTShaderType mode); ///< QRTNoShader ends the effect
    QRTShaderType getShaderMode() const;
    const char* GetFileName() const;
    int getNumParameters() const;
    int getParameter(const char* name) const;
    int getParameterType(int parameter) const;
    const char* getParameterName(int parameter) const;
    int getParameterFloat(int parameter, float& value) const;
    int setParameterFloat(int parameter, float value);
    int getParameterFloatMinMaxStep(int parameter, float& min, float& max, float& step, char** name, char** unit) const;
    int getParameterColor(int parameter, float& red, float& green, float& blue, float& alpha) const;
    int setParameterColor(int parameter, float red, float green, float blue, float alpha);
    int getParameterMatrix(int parameter, float* sixteen) const;
    int setParameterMatrix(int parameter, const float* sixteen);
    int getParameterString(int parameter, char*& text) const;
    int setParameterString(int parameter, const char* text, int length);

private:
    static constexpr int ColorCount = 4, CoefficientCount = 6, PlaneCount = 4, WrappingCount = 2;

    struct Look // all that a copy takes as it is
    {
        float colors[ColorCount][3] = {{0.7f, 0.7f, 0.7f}, {0.5f, 0.5f, 0.5f}, {0.8f, 0.8f, 0.8f}, {1, 1, 1}};
        float coefficients[CoefficientCount] = {1, 1, 1, 0, 0.5859380f, 0};
        int hasProperties = 0;
        int imageComponent = 0, extraComponents = 0;
        QRTTextureFunction function = QRTTextureModulate;
        QRTTextureFilter magnifying = QRTTextureLinear, minifying = QRTTextureTrilinear;
        QRTMappingFunction mapping = QRTMappingOfPrimitive;
        QRTTextureWrapping wrapping[WrappingCount] = {QRTTextureClamp, QRTTextureClamp};
        float planes[PlaneCount][4] = {{1, 0, 0, 0}, {1, 0, 0, 0}, {1, 0, 0, 0}, {1, 0, 0, 0}};
    };
    struct EndShader
    {
        void operator()(QRTIShader* shader) const;
    };

    void StoreColor(QRTColorType type, const float* color); ///< null: white
    void StoreCoefficient(QRTCoefficientType type, float value);
    void NoteHoles() const;
    void ReplaceTexture(QRTTexturePixelImage* image);
    void ReplaceMapping(QRTMappingOperator* mapping);
    void NewShader();
    QRTIShader* GetUsableShader() const;
    void AnalysisCB(const char* event, void* from, QRTNotification* notification, void* data, int identifier);

    void NoteKind();

    std::atomic<int> _users = 0;
    std::uint8_t _kind = 0; // what decides how surfaces are drawn, a bit each
    std::uint32_t _layout = 0;
    Look _look;
    QRTTexturePixelImage* _texture = nullptr; // held by AddReference
    QRTMappingOperator* _mapping = nullptr;   // the same
    int _textureCallback = 0, _mappingCallback = 0;
    QRTShaderType _shaderMode = QRTNoShader;
    std::unique_ptr<QRTIShader, EndShader> _shader;
};
