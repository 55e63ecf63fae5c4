#include "opengl/streams/QRTGLStateMachine.h"

#include "opengl/batches/Painter.h"

#include <algorithm>
#include <cstring>

namespace QRTInternal {

namespace {

void Switch(GLenum what, std::uint32_t on)
{
    (on ? glEnable : glDisable)(what);
}

} // namespace

void QRTGLStateMachine::PushAttrib(std::uint32_t)
{
    Kept& kept = _kept.emplace_back();
    std::ranges::copy(_one, kept.one);
    std::memcpy(kept.two, _two, sizeof _two);
    std::memcpy(kept.three, _three, sizeof _three);
    std::memcpy(kept.four, _four, sizeof _four);

    // What nobody has set yet is as the frame began
    const auto read = [this](auto& values, auto get) {
        int index = 0;
        for (auto& value : values) {
            std::uint32_t current[4];
            Value* const parts = &reinterpret_cast<Value&>(value);
            if (parts->wanted == Unset) {
                (this->*get)(index, current);
                for (std::size_t i = 0; i < sizeof value / sizeof(Value); ++i)
                    parts[i].wanted = current[i];
            }
            ++index;
        }
    };
    read(kept.one, &QRTGLStateMachine::GetParameter);
    read(kept.two, &QRTGLStateMachine::GetParameter2);
    read(kept.three, &QRTGLStateMachine::GetParameter3);
    read(kept.four, &QRTGLStateMachine::GetParameter4);
}

void QRTGLStateMachine::PopAttrib()
{
    if (_kept.empty())
        return;
    const Kept kept = _kept.back();
    _kept.pop_back();
    const auto isSet = [](const Value& value) { return value.wanted != Unset; };
    for (int i = 0; i < ParameterCount; ++i)
        if (isSet(_one[i]))
            SetParameter(i, kept.one[i].wanted);
    for (int i = 0; i < Parameter2Count; ++i)
        if (isSet(_two[i][0]))
            SetParameter2(i, kept.two[i][0].wanted, kept.two[i][1].wanted);
    for (int i = 0; i < Parameter3Count; ++i)
        if (isSet(_three[i][0]))
            SetParameter3(i, kept.three[i][0].wanted, kept.three[i][1].wanted, kept.three[i][2].wanted);
    for (int i = 0; i < Parameter4Count; ++i)
        if (isSet(_four[i][0]))
            SetParameter4(i, kept.four[i][0].wanted, kept.four[i][1].wanted, kept.four[i][2].wanted,
                          kept.four[i][3].wanted);
}

void QRTGLStateMachine::GetParameter(int index, std::uint32_t* value)
{
    const auto isOn = [value](GLenum what) { *value = glIsEnabled(what); };
    const auto get = [value](GLenum what) {
        GLint current = 0;
        glGetIntegerv(what, &current);
        *value = static_cast<std::uint32_t>(current);
    };
    switch (index) {
    case CullFaces:
        return isOn(GL_CULL_FACE);
    case CulledFace:
        return get(GL_CULL_FACE_MODE);
    case StencilWrites:
        return get(GL_STENCIL_WRITEMASK);
    case StencilTest:
        return isOn(GL_STENCIL_TEST);
    case DepthWrites:
        return get(GL_DEPTH_WRITEMASK);
    case Blending:
        return isOn(GL_BLEND);
    case DepthTest:
        return isOn(GL_DEPTH_TEST);
    case Winding:
        return get(GL_FRONT_FACE);
    case DepthFunction:
        return get(GL_DEPTH_FUNC);
    case Lighting:
    case PolygonOffset:
    case TwoSidedLight:
        *value = 1; // how every frame begins
        return;
    default:
        *value = 0;
    }
}

void QRTGLStateMachine::GetParameter2(int index, std::uint32_t* values)
{
    GLint current[2] = {GL_FRONT_AND_BACK, GL_FILL};
    if (index == BlendFactors) {
        glGetIntegerv(GL_BLEND_SRC_RGB, &current[0]);
        glGetIntegerv(GL_BLEND_DST_RGB, &current[1]);
    }
    std::copy(current, current + 2, values);
}

void QRTGLStateMachine::GetParameter3(int index, std::uint32_t* values)
{
    constexpr GLenum Functions[] = {GL_STENCIL_FUNC, GL_STENCIL_REF, GL_STENCIL_VALUE_MASK};
    constexpr GLenum Operations[] = {GL_STENCIL_FAIL, GL_STENCIL_PASS_DEPTH_FAIL, GL_STENCIL_PASS_DEPTH_PASS};
    for (const GLenum what : index == StencilFunction ? Functions : Operations) {
        GLint current = 0;
        glGetIntegerv(what, &current);
        *values++ = static_cast<std::uint32_t>(current);
    }
}

void QRTGLStateMachine::GetParameter4(int, std::uint32_t* values)
{
    GLboolean current[4];
    glGetBooleanv(GL_COLOR_WRITEMASK, current);
    std::copy(current, current + 4, values);
}

std::uint8_t QRTGLStateMachine::ApplyModification(int index)
{
    if (QRTVisuStateMachine::ApplyModification(index))
        return 1;
    // Mirrored parts are drawn together with others, so that their winding tells nothing, and faces aren't culled by it.
    constexpr int OfTheCard[] = {StencilWrites, StencilTest, PolygonOffset, DepthWrites,
                                 Blending,      DepthTest,   Winding,       DepthFunction};
    if (std::ranges::count(OfTheCard, index) == 0)
        return 0;
    _painter.Flush();
    const std::uint32_t value = _one[index].applied;
    if (value == Unset)
        return 0;
    switch (index) {
    case StencilWrites:
        glStencilMask(value);
        break;
    case StencilTest:
        Switch(GL_STENCIL_TEST, value);
        break;
    case PolygonOffset:
        ApplyOffset();
        break;
    case DepthWrites:
        glDepthMask(value != 0);
        break;
    case Blending:
        Switch(GL_BLEND, value);
        for (const GLuint told : {1u, 2u})
            glDisablei(GL_BLEND, told); // what faces tell there is no colour, see Picture::RecordPlanes
        break;
    case DepthTest:
        Switch(GL_DEPTH_TEST, value);
        break;
    case Winding:
        glFrontFace(value);
        break;
    case DepthFunction:
        glDepthFunc(value);
        break;
    default:
        break;
    }
    return 0;
}

std::uint8_t QRTGLStateMachine::ApplyModification2(int index)
{
    if (QRTVisuStateMachine::ApplyModification2(index))
        return 1;
    _painter.Flush();
    const Value* const values = _two[index];
    if (values[0].applied == Unset)
        return 0;
    if (index == PolygonModes)
        _painter.SetFilling(values[1].applied);
    else if (values[0].applied == GL_SRC_ALPHA) // what is drawn makes a pixel opaque, it never clears it
        glBlendFuncSeparate(values[0].applied, values[1].applied, GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    else
        glBlendFunc(values[0].applied, values[1].applied);
    return 0;
}

std::uint8_t QRTGLStateMachine::ApplyModification3(int index)
{
    if (QRTVisuStateMachine::ApplyModification3(index))
        return 1;
    _painter.Flush();
    const Value* const values = _three[index];
    if (values[0].applied == Unset)
        return 0;
    if (index == StencilFunction)
        glStencilFunc(values[0].applied, static_cast<GLint>(values[1].applied), values[2].applied);
    else
        glStencilOp(values[0].applied, values[1].applied, values[2].applied);
    return 0;
}

std::uint8_t QRTGLStateMachine::ApplyModification4(int index)
{
    if (QRTVisuStateMachine::ApplyModification4(index))
        return 1;
    _painter.Flush();
    const Value* const values = _four[index];
    if (values[0].applied == Unset)
        return 0;
    glColorMask(values[0].applied != 0, values[1].applied != 0, values[2].applied != 0, values[3].applied != 0);
    for (const GLuint told : {1u, 2u}) // faces that only hide tell their planes too, see Picture::RecordPlanes
        glColorMaski(told, GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    return 0;
}

void QRTGLStateMachine::ComputeMaxClippingPlane()
{
    _planeCount = MostClippingPlanes; // they are cut by the shaders
}

std::uint8_t QRTGLStateMachine::ApplyModificationClipping(int index)
{
    ClippingPlane& plane = _planes[index];
    if (!plane.isSwitched && !(plane.isOn && plane.isMoved))
        return 1;
    _painter.Flush();
    plane.isSwitched = plane.isMoved = false;
    ++_planeChanges;
    return 0;
}

void QRTGLStateMachine::ReplaceOffset(std::optional<Offset> offset)
{
    _replacedOffset = offset;
    ApplyOffset();
}

/// What is painted on the ground lies behind all that stands on it. Shadows ask for an offset of their own.
void QRTGLStateMachine::ApplyOffset()
{
    constexpr std::uint32_t BehindSurfaces = 2;
    const float usual = _one[PolygonOffset].applied == BehindSurfaces ? 1.f : 0.f;
    const Offset offset = _replacedOffset.value_or(Offset{usual, usual});
    _painter.SetPolygonOffset(offset.factor, offset.units);
}

std::vector<const double*> QRTGLStateMachine::GetPlanes() const
{
    std::vector<const double*> planes;
    for (const ClippingPlane& plane : _planes)
        if (plane.isOn)
            planes.push_back(plane.equation);
    return planes;
}

} // namespace QRTInternal
