/*
 * Keeps a wanted and an applied value for each parameter. Setters write the wanted one and, while
 * auto flush is on, call the virtual ApplyModification functions; otherwise Flush does so later.
 * The versions here just bring the applied values up to date and tell whether there was a
 * difference; graphics calls are left to the class that overrides them. Clipping planes and
 * stencil bits are lent out by the same object.
 */
#include "card/QRTVisuStateMachine.h"

#include <algorithm>
#include <span>

std::int32_t QRTVisuStateMachine::_planeCount = -1;

void QRTVisuStateMachine::PushAttrib(std::uint32_t) {}

void QRTVisuStateMachine::PopAttrib() {}

// Leaves the value as it is, so without an override an unset parameter reads as Unset.
void QRTVisuStateMachine::GetParameter(int, std::uint32_t*) {}

void QRTVisuStateMachine::GetParameter2(int, std::uint32_t*) {}

void QRTVisuStateMachine::GetParameter3(int, std::uint32_t*) {}

void QRTVisuStateMachine::GetParameter4(int, std::uint32_t*) {}

void QRTVisuStateMachine::ComputeMaxClippingPlane() {}

std::uint8_t QRTVisuStateMachine::ApplyModificationClipping(int)
{
    return 0;
}

namespace {

/// 1: they were applied already.
template <class Value>
std::uint8_t Apply(Value* first, std::size_t count)
{
    const std::span values(first, count);
    // Compared before the copy wipes out the difference: whoever gets 0 must issue the call, as
    // the next caller gets 1. A group counts as a whole, so one changed value of four gives 0.
    const bool isDone = std::ranges::all_of(values, [](const Value& value) { return value.wanted == value.applied; });
    for (Value& value : values)
        value.applied = value.wanted;
    return isDone;
}

} // namespace

std::uint8_t QRTVisuStateMachine::ApplyModification(int index)
{
    return Apply(&_one[index], 1);
}

std::uint8_t QRTVisuStateMachine::ApplyModification2(int index)
{
    return Apply(_two[index], std::size(_two[index]));
}

std::uint8_t QRTVisuStateMachine::ApplyModification3(int index)
{
    return Apply(_three[index], std::size(_three[index]));
}

std::uint8_t QRTVisuStateMachine::ApplyModification4(int index)
{
    return Apply(_four[index], std::size(_four[index]));
}

void QRTVisuStateMachine::Flush()
{
    // A parameter that was never set or asked for has Unset in both places and so counts as
    // applied.
    for (int i = 0; i < ParameterCount; ++i)
        ApplyModification(i);
    for (int i = 0; i < Parameter2Count; ++i)
        ApplyModification2(i);
    for (int i = 0; i < Parameter3Count; ++i)
        ApplyModification3(i);
    for (int i = 0; i < Parameter4Count; ++i)
        ApplyModification4(i);
    for (int i = 0; i < MostClippingPlanes; ++i)
        ApplyModificationClipping(i);
}

void QRTVisuStateMachine::ResetParameters()
{
    // Both values go back to Unset. Flush then finds no difference, while the next value set is
    // issued again even if it is the same as before. Planes and stencil bits stay as they are.
    const auto reset = [](auto& values) { std::ranges::fill(values, Value()); };
    reset(_one);
    std::ranges::for_each(_two, reset);
    std::ranges::for_each(_three, reset);
    std::ranges::for_each(_four, reset);
}

void QRTVisuStateMachine::SetParameter(int index, std::uint32_t value)
{
    _one[index].wanted = value;
    if (_appliesAtOnce)
        ApplyModification(index);
}

void QRTVisuStateMachine::SetParameter2(int index, std::uint32_t a, std::uint32_t b)
{
    _two[index][0].wanted = a;
    _two[index][1].wanted = b;
    if (_appliesAtOnce)
        ApplyModification2(index);
}

void QRTVisuStateMachine::SetParameter3(int index, std::uint32_t a, std::uint32_t b, std::uint32_t c)
{
    _three[index][0].wanted = a;
    _three[index][1].wanted = b;
    _three[index][2].wanted = c;
    if (_appliesAtOnce)
        ApplyModification3(index);
}

void QRTVisuStateMachine::SetParameter4(int index, std::uint32_t a, std::uint32_t b, std::uint32_t c, std::uint32_t d)
{
    _four[index][0].wanted = a;
    _four[index][1].wanted = b;
    _four[index][2].wanted = c;
    _four[index][3].wanted = d;
    if (_appliesAtOnce)
        ApplyModification4(index);
}

std::uint32_t QRTVisuStateMachine::Ask(Parameter parameter)
{
    // A reference, so the answer is stored and later calls needn't ask. The applied value stays as
    // it was, so the next apply treats the parameter as changed.
    std::uint32_t& wanted = _one[parameter].wanted;
    if (wanted == Unset)
        GetParameter(parameter, &wanted);
    return wanted;
}

std::uint32_t QRTVisuStateMachine::Exchange(Parameter parameter, std::uint32_t value)
{
    // Read before SetParameter, which may change the state in force. A depth test noted as on is
    // asked for afresh each time; one noted as 0 is taken as it is.
    std::uint32_t former = _one[parameter].wanted;
    if (former == Unset || (parameter == DepthTest && former != 0))
        GetParameter(parameter, &former);
    SetParameter(parameter, value);
    return former;
}

std::uint32_t QRTVisuStateMachine::FrontFace(std::uint32_t winding)
{
    if (winding != 0)
        return Exchange(Winding, winding);
    std::uint32_t current = _one[Winding].wanted;
    if (current == Unset)
        GetParameter(Winding, &current);
    return current;
}

void QRTVisuStateMachine::GetBlendFunc(std::uint32_t* source, std::uint32_t* destination)
{
    std::uint32_t factors[] = {_two[BlendFactors][0].wanted, _two[BlendFactors][1].wanted};
    // BlendFunc sets both factors together, so the first tells whether they are known.
    if (factors[0] == Unset)
        GetParameter2(BlendFactors, factors);
    *source = factors[0];
    *destination = factors[1];
}

void QRTVisuStateMachine::GetColorMask(std::uint32_t rgba[4])
{
    for (int i = 0; i < 4; ++i)
        rgba[i] = _four[ColourWrites][i].wanted;
    if (rgba[0] == Unset)
        GetParameter4(ColourWrites, rgba);
}

// ---- clipping planes

bool QRTVisuStateMachine::IsPlane(int plane) const
{
    // A count of 6 allows planes 0 to 5, 16 allows 0 to 9, and -1 allows none.
    return 0 <= plane && plane < std::min<int>(_planeCount, MostClippingPlanes);
}

std::uint8_t QRTVisuStateMachine::GetClippingID(int& plane)
{
    if (_planeCount < 0)
        ComputeMaxClippingPlane();
    // Counts in the caller's variable, so the number of a free plane is already there on return.
    for (plane = 0; IsPlane(plane); ++plane)
        if (!_planes[plane].isTaken) {
            _planes[plane].isTaken = true;
            return 1;
        }
    plane = -1;
    return 0;
}

std::uint8_t QRTVisuStateMachine::ReleaseClippingID(int plane)
{
    if (!IsPlane(plane))
        return 0;
    // Switched off before it is given back, so that the next owner doesn't start with clipping on.
    SetClippingTest(plane, 0);
    _planes[plane].isTaken = false;
    return 1;
}

void QRTVisuStateMachine::SetClippingPlane(int plane, const double equation[4])
{
    if (!IsPlane(plane))
        return;
    std::copy_n(equation, 4, _planes[plane].equation);
    _planes[plane].isMoved = true;
    if (_appliesAtOnce)
        ApplyModificationClipping(plane);
}

void QRTVisuStateMachine::SetClippingTest(int plane, std::uint32_t on)
{
    if (!IsPlane(plane))
        return;
    // Only the lowest bit counts: 1 is on, 2 is off.
    const bool isOn = on & 1;
    if (_planes[plane].isOn != isOn) {
        _planes[plane].isOn = isOn;
        _planes[plane].isSwitched = true;
    }
    if (_appliesAtOnce)
        ApplyModificationClipping(plane);
}

// ---- stencil bits

std::uint8_t QRTVisuStateMachine::GetStencilMaskBit(std::uint32_t& bit)
{
    // Lowest first: with 1 and 2 taken, the answer is 4. The mask has 32 bits, but those above 128
    // are never handed out. If none is left, the caller's variable stays untouched.
    for (std::uint32_t candidate = 1; candidate <= 128; candidate *= 2)
        if (_freeStencilBits & candidate) {
            _freeStencilBits &= ~candidate;
            bit = candidate;
            return 1;
        }
    return 0;
}

std::uint8_t QRTVisuStateMachine::ReleaseStencilMaskBit(std::uint32_t bit)
{
    // Refuses as soon as one of the given bits is free already, and then releases none.
    if (_freeStencilBits & bit)
        return 0;
    _freeStencilBits |= bit;
    return 1;
}
