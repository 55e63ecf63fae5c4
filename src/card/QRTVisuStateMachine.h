#pragma once

#include <cstdint>

enum GraphicAcceleration : std::int32_t;

/// The state of one rendering context's graphics interface. Each parameter has a wanted value and the one that was last
/// applied; the driver's class issues a call where they differ: at once while the context is current, else with the next
/// Flush. Values are those of the graphics interface.
///
/// It also hands out clipping planes and stencil bits, so that those who use them don't meet.
class QRTVisuStateMachine
{
public:
    static constexpr int MostClippingPlanes = 10;

    QRTVisuStateMachine() = default;
    virtual ~QRTVisuStateMachine() = default;

    virtual void PushAttrib(std::uint32_t mask);
    virtual void PopAttrib();

    // The value really in force, for one that nobody has set yet
    virtual void GetParameter(int index, std::uint32_t* value);
    virtual void GetParameter2(int index, std::uint32_t* values);
    virtual void GetParameter3(int index, std::uint32_t* values);
    virtual void GetParameter4(int index, std::uint32_t* values);

    // 1: all is applied already. 0: the driver's class, which calls these first, issues its call
    virtual std::uint8_t ApplyModification(int index);
    virtual std::uint8_t ApplyModification2(int index);
    virtual std::uint8_t ApplyModification3(int index);
    virtual std::uint8_t ApplyModification4(int index);
    virtual void ComputeMaxClippingPlane(); ///< sets the number of planes that the graphics interface has
    virtual std::uint8_t ApplyModificationClipping(int plane);

    void Flush(); ///< applies everything
    void SetAutoFlushFlag(std::uint8_t on) { _appliesAtOnce = on; }
    GraphicAcceleration GetGraphicDriverMode() const { return _driverMode; }
    void SetGraphicDriverMode(GraphicAcceleration mode) { _driverMode = mode; }

    // Those with an answer give the former value
    std::uint32_t SetCullFace(std::uint32_t on) { return Exchange(CullFaces, on); }
    std::uint32_t CullFaceMode(std::uint32_t face) { return Exchange(CulledFace, face); }
    void StencilMask(std::uint32_t mask) { SetParameter(StencilWrites, mask); }
    void SetStencilTest(std::uint32_t on) { SetParameter(StencilTest, on); }
    std::uint32_t SetLighting(std::uint32_t on) { return Exchange(Lighting, on); }
    void SetPolygonOffsetFill(std::uint32_t kind) { SetParameter(PolygonOffset, kind); }
    std::uint32_t DepthMask(std::uint32_t on) { return Exchange(DepthWrites, on); }
    void SetBlend(std::uint32_t on) { SetParameter(Blending, on); }
    void SetPolygonStipple(std::uint32_t on) { SetParameter(Stipple, on); }
    std::uint32_t SetDepthTest(std::uint32_t on) { return Exchange(DepthTest, on); }
    void ReadBuffer(std::uint32_t buffer) { SetParameter(ReadFrom, buffer); }
    std::uint32_t FrontFace(std::uint32_t winding); ///< 0 only asks
    void SetTexture1D(std::uint32_t on) { SetParameter(Texture1D, on); }
    void SetTexture2D(std::uint32_t on) { SetParameter(Texture2D, on); }
    void SetTexture3D(std::uint32_t on) { SetParameter(Texture3D, on); }
    void SetNormalize(std::uint32_t on) { SetParameter(Normalising, on); }
    std::uint32_t SetDepthFunc(std::uint32_t function) { return Exchange(DepthFunction, function); }
    void SetLineSmooth(std::uint32_t on) { SetParameter(LineSmoothing, on); }
    void SetLightModelTwoSide(std::uint32_t on) { SetParameter(TwoSidedLight, on); }
    void BlendFunc(std::uint32_t source, std::uint32_t destination)
    {
        SetParameter2(BlendFactors, source, destination);
    }
    void PolygonMode(std::uint32_t face, std::uint32_t mode) { SetParameter2(PolygonModes, face, mode); }
    void StencilFunc(std::uint32_t function, std::uint32_t reference, std::uint32_t mask)
    {
        SetParameter3(StencilFunction, function, reference, mask);
    }
    void StencilOp(std::uint32_t stencilFails, std::uint32_t depthFails, std::uint32_t passes)
    {
        SetParameter3(StencilOperations, stencilFails, depthFails, passes);
    }
    void ColorMask(std::uint32_t red, std::uint32_t green, std::uint32_t blue, std::uint32_t alpha)
    {
        SetParameter4(ColourWrites, red, green, blue, alpha);
    }

    std::uint32_t GetCullFace() { return Ask(CullFaces); }
    std::uint32_t GetCullFaceMode() { return Ask(CulledFace); }
    std::uint32_t GetLighting() { return Ask(Lighting); }
    std::uint32_t GetPolygonOffsetFill() { return Ask(PolygonOffset); }
    std::uint32_t GetDepthMask() { return Ask(DepthWrites); }
    std::uint32_t GetBlend() { return Ask(Blending); }
    std::uint32_t GetPolygonStipple() { return Ask(Stipple); }
    std::uint32_t GetDepthTest() { return Ask(DepthTest); }
    std::uint32_t GetDepthFunc() { return Ask(DepthFunction); }
    std::uint32_t GetLineSmooth() { return Ask(LineSmoothing); }
    std::uint32_t GetLightModelTwoSide() { return Ask(TwoSidedLight); }
    void GetBlendFunc(std::uint32_t* source, std::uint32_t* destination);
    void GetColorMask(std::uint32_t rgba[4]);

    // Clipping planes: 1 and a plane nobody else has, or 0 and -1
    std::uint8_t GetClippingID(int& plane);
    std::uint8_t ReleaseClippingID(int plane);
    void SetClippingPlane(int plane, const double equation[4]);
    void SetClippingTest(int plane, std::uint32_t on);

    // Stencil bits: 1 and a bit of the eight that nobody else has, or 0
    std::uint8_t GetStencilMaskBit(std::uint32_t& bit);
    std::uint8_t ReleaseStencilMaskBit(std::uint32_t bit);

protected:
    static constexpr std::uint32_t Unset = ~0u;

    enum Parameter : int {
        CullFaces,
        CulledFace,
        StencilWrites,
        StencilTest,
        Lighting,
        PolygonOffset,
        DepthWrites,
        Blending,
        Stipple,
        DepthTest,
        ReadFrom,
        Winding,
        Texture1D,
        Texture2D,
        Texture3D,
        Normalising,
        DepthFunction,
        LineSmoothing,
        TwoSidedLight,
        ParameterCount
    };
    enum Parameter2 : int { BlendFactors, PolygonModes, Parameter2Count };
    enum Parameter3 : int { StencilFunction, StencilOperations, Parameter3Count };
    enum Parameter4 : int { ColourWrites, Parameter4Count };

    void SetParameter(int index, std::uint32_t value);
    void SetParameter2(int index, std::uint32_t a, std::uint32_t b);
    void SetParameter3(int index, std::uint32_t a, std::uint32_t b, std::uint32_t c);
    void SetParameter4(int index, std::uint32_t a, std::uint32_t b, std::uint32_t c, std::uint32_t d);
    void ResetParameters(); ///< nothing is known of the graphics interface any more

    struct Value
    {
        std::uint32_t wanted = Unset, applied = Unset;
    };
    struct ClippingPlane
    {
        double equation[4] = {0, 0, 1, 0};
        bool isOn = false, isSwitched = false, isMoved = false, isTaken = false;
    };

    Value _one[ParameterCount], _two[Parameter2Count][2], _three[Parameter3Count][3], _four[Parameter4Count][4];
    ClippingPlane _planes[MostClippingPlanes];
    static std::int32_t _planeCount; ///< of the graphics interface; -1: not known yet

private:
    std::uint32_t Ask(Parameter parameter);
    std::uint32_t Exchange(Parameter parameter, std::uint32_t value);
    bool IsPlane(int plane) const;

    std::uint32_t _freeStencilBits = ~0u;
    std::uint8_t _appliesAtOnce = 0;
    GraphicAcceleration _driverMode{};
};
