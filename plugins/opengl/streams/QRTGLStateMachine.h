#pragma once

#include "card/QRTVisuStateMachine.h"

#include <optional>
#include <vector>

namespace QRTInternal {

class Painter;

/// Issues the calls behind the state of one context, each after what was gathered under the former state is drawn. What
/// the core profile no longer has is left to the painter and to the renders.
class QRTGLStateMachine : public QRTVisuStateMachine
{
public:
    explicit QRTGLStateMachine(Painter& painter) : _painter(painter) {}

    void PushAttrib(std::uint32_t mask) override; ///< everything, whatever the mask
    void PopAttrib() override;
    void GetParameter(int index, std::uint32_t* value) override;
    void GetParameter2(int index, std::uint32_t* values) override;
    void GetParameter3(int index, std::uint32_t* values) override;
    void GetParameter4(int index, std::uint32_t* values) override;
    std::uint8_t ApplyModification(int index) override;
    std::uint8_t ApplyModification2(int index) override;
    std::uint8_t ApplyModification3(int index) override;
    std::uint8_t ApplyModification4(int index) override;
    void ComputeMaxClippingPlane() override;
    std::uint8_t ApplyModificationClipping(int plane) override;

    // Planes are cut by the shaders
    std::vector<const double*> GetPlanes() const; ///< those that are on, in the scene
    unsigned GetPlaneChanges() const { return _planeChanges; }

    /// In place of the usual offset of surfaces, until null comes.
    struct Offset
    {
        float factor, units;
    };
    void ReplaceOffset(std::optional<Offset> offset);

private:
    struct Kept
    {
        Value one[ParameterCount], two[Parameter2Count][2], three[Parameter3Count][3], four[Parameter4Count][4];
    };

    void ApplyOffset();

    Painter& _painter;
    std::vector<Kept> _kept;
    unsigned _planeChanges = 0;
    std::optional<Offset> _replacedOffset;
};

} // namespace QRTInternal
