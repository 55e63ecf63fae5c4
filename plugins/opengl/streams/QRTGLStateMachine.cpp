/*
 * Turns parameters of a state machine into changes of CardState or of the painter, and reads
 * present values back from CardState. An Apply method first asks QRTVisuStateMachine and ends
 * there if the answer isn't 0; otherwise it flushes the painter before it passes on the `applied`
 * values, as what was gathered belongs to the former state. PushAttrib and PopAttrib keep and
 * return the `wanted` values, with the Get methods filling in those still Unset. Clipping planes
 * go another way: a change raises a counter, and GetPlanes hands out the equations in force.
 */
#include "opengl/streams/QRTGLStateMachine.h"

#include "opengl/batches/Painter.h"
#include "opengl/gl/DrawState.h"

#include <algorithm>
#include <cstring>

namespace QRTInternal {

void QRTGLStateMachine::PushAttrib(std::uint32_t)
{
    // The gaps are filled in this copy alone. The live values stay Unset, which PopAttrib needs to
    // tell what was set.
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
            // A value is one Value or an array of 2 to 4, so the cast reaches the first part
            // either way. That part decides for the whole group, and sizeof gives the number of
            // parts: 3 for an element of `three`.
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
    // A copy, since pop_back destroys the entry that a reference would lead to.
    const Kept kept = _kept.back();
    _kept.pop_back();
    // Asks the live value, not the kept one, whose gaps are filled. What is Unset now has no
    // setting to undo.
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

// Answers from CardState, not from `_one`, so it also works for parameters that are Unset. Those
// without a counterpart there get a fixed answer.
void QRTGLStateMachine::GetParameter(int index, std::uint32_t* value)
{
    *value = [index]() -> std::uint32_t {
        const DrawState& now = CardState::Get();
        switch (index) {
        case StencilWrites:
            return now.stencil.written;
        case StencilTest:
            return now.stencil.isTested;
        case DepthWrites:
            return now.depth.isWritten;
        case Blending:
            return now.blending.targets != 0;
        case DepthTest:
            return now.depth.isTested;
        case DepthFunction:
            return now.depth.test;
        case CulledFace:
            return GL_BACK;
        case Winding:
            return now.winding;
        case Lighting:
        case PolygonOffset:
        case TwoSidedLight:
            return 1; // how every frame begins
        default:
            return 0;
        }
    }();
}

// An index other than BlendFactors gets a constant pair, in the order that ApplyModification2
// expects: the face first, then the mode.
void QRTGLStateMachine::GetParameter2(int index, std::uint32_t* values)
{
    const DrawState::Blending& blending = CardState::Get().blending;
    const bool isBlending = index == BlendFactors;
    values[0] = isBlending ? blending.source : GL_FRONT_AND_BACK;
    values[1] = isBlending ? blending.destination : GL_FILL;
}

void QRTGLStateMachine::GetParameter3(int index, std::uint32_t* values)
{
    const DrawState::Stencil& stencil = CardState::Get().stencil;
    // The parts come in the order of ApplyModification3, so that PopAttrib can set again what was
    // read here.
    const std::uint32_t function[] = {stencil.test, static_cast<std::uint32_t>(stencil.mark), stencil.asked},
                        operations[] = {stencil.whereItFails, stencil.whereDepthFails, stencil.whereDrawn};
    std::ranges::copy(index == StencilFunction ? function : operations, values);
}

void QRTGLStateMachine::GetParameter4(int, std::uint32_t* values)
{
    // Undoes the packing of ApplyModification4.
    for (int channel = 0; channel < 4; ++channel)
        values[channel] = CardState::Get().channels[0] >> channel & 1;
}

std::uint8_t QRTGLStateMachine::ApplyModification(int index)
{
    if (QRTVisuStateMachine::ApplyModification(index))
        return 1;
    // Mirrored parts are drawn together with others, so that their winding tells nothing, and faces aren't culled by it.
    constexpr int OfTheCard[] = {StencilWrites, StencilTest, PolygonOffset, DepthWrites,
                                 Blending,      DepthTest,   Winding,       DepthFunction};
    // Checked before the flush, so that parameters without effect here don't break up what the
    // painter gathers.
    if (std::ranges::count(OfTheCard, index) == 0)
        return 0;
    _painter.Flush();
    const std::uint32_t value = _one[index].applied;
    if (value == Unset)
        return 0;
    // The offset may be replaced, so ApplyOffset works it out anew instead of passing on the
    // value.
    if (index == PolygonOffset) {
        ApplyOffset();
        return 0;
    }
    CardState::Modify([index, value](DrawState& state) {
        switch (index) {
        case StencilWrites:
            state.stencil.written = value;
            break;
        case StencilTest:
            state.stencil.isTested = value != 0;
            break;
        case DepthWrites:
            state.depth.isWritten = value != 0;
            break;
        case Blending:
            state.blending.targets = value != 0; // the first one: others are no colours
            break;
        case DepthTest:
            state.depth.isTested = value != 0;
            break;
        case Winding:
            state.winding = value;
            break;
        case DepthFunction:
            state.depth.test = value;
            break;
        default:
            break;
        }
    });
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
    // The face in values[0] isn't looked at: the painter gets one mode. Blend factors hand the
    // present targets back, so that new factors switch no blending on or off.
    if (index == PolygonModes)
        _painter.SetFilling(values[1].applied);
    else
        CardState::Modify(
            [values](DrawState& state) { state.Blend(values[0].applied, values[1].applied, state.blending.targets); });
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
    // Either index changes its own three fields and leaves the others: a new function keeps the
    // operations.
    CardState::Modify([=](DrawState& state) {
        if (index == StencilFunction) {
            state.stencil.test = values[0].applied;
            state.stencil.mark = static_cast<GLint>(values[1].applied);
            state.stencil.asked = values[2].applied;
        } else {
            state.stencil.whereItFails = values[0].applied;
            state.stencil.whereDepthFails = values[1].applied;
            state.stencil.whereDrawn = values[2].applied;
        }
    });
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
    // The first channel is the lowest bit: 1, 1, 1, 0 becomes 0b0111, or 7. Whatever isn't 0
    // counts as 1.
    unsigned written = 0;
    for (int channel = 0; channel < 4; ++channel)
        written |= unsigned{values[channel].applied != 0} << channel;
    CardState::Modify([written](DrawState& state) { // faces that only hide tell their planes all the same
        state.channels[0] = static_cast<std::uint8_t>(written);
    });
    return 0;
}

void QRTGLStateMachine::ComputeMaxClippingPlane()
{
    _planeCount = MostClippingPlanes; // they are cut by the shaders
}

std::uint8_t QRTGLStateMachine::ApplyModificationClipping(int index)
{
    ClippingPlane& plane = _planes[index];
    // A plane that moves while it is off changes nothing in the picture; isMoved stays set until
    // the plane is switched. A return of 1 means that nothing was done.
    if (!plane.isSwitched && !(plane.isOn && plane.isMoved))
        return 1;
    _painter.Flush();
    plane.isSwitched = plane.isMoved = false;
    // Whoever keeps the last count can tell by comparing it whether to ask GetPlanes again.
    ++_planeChanges;
    return 0;
}

void QRTGLStateMachine::ReplaceOffset(std::optional<Offset> offset)
{
    // Kept beside the parameter, which may change meanwhile: when null comes, ApplyOffset goes
    // back to the value that `_one` has by then.
    _replacedOffset = offset;
    ApplyOffset();
}

/// What is painted on the ground lies behind all that stands on it. Shadows ask for an offset of their own.
void QRTGLStateMachine::ApplyOffset()
{
    constexpr std::uint32_t BehindSurfaces = 2;
    // The value 2 gives a factor and units of 1, another value 0 for both. A replaced offset wins
    // over either.
    const float usual = _one[PolygonOffset].applied == BehindSurfaces ? 1.f : 0.f;
    const Offset offset = _replacedOffset.value_or(Offset{usual, usual});
    _painter.SetPolygonOffset(offset.factor, offset.units);
}

std::vector<const double*> QRTGLStateMachine::GetPlanes() const
{
    // The pointers lead to the equations themselves, not to copies, so later changes show through
    // them. Places in the result aren't plane indices: if planes 0 and 2 are on, they come at 0
    // and 1.
    std::vector<const double*> planes;
    for (const ClippingPlane& plane : _planes)
        if (plane.isOn)
            planes.push_back(plane.equation);
    return planes;
}

} // namespace QRTInternal
