/*
 * Holds the ambiances and mirrors of one support, makes each when it is first needed and keeps the
 * two in step. After a change Update() computes the effective ambiance, compares its effects with
 * those that the passes were built for, and then creates or destroys the mirrors. InitFrame()
 * hands the result to a frame. Both objects belong to this class and go through their own
 * Destroy().
 */
#include "environments/Surroundings.h"

#include "environments/QRT3DMirroring.h"
#include "environments/QRTVisInfiniteEnvironmentStack.h"
#include "frames/QRTFrameData.h"
#include "support/QRTSupport.h"

#include <string_view>
#include <utility>

using namespace QRTInternal;
using Ambiances = QRTVisInfiniteEnvironmentStack;

void Surroundings::End()
{
    // The members are null before their objects go, so End() may run again, as it does in the
    // destructor.
    Ambiances::Destroy(std::exchange(_ambiances, nullptr));
    if (QRT3DMirroring* const mirrors = std::exchange(_mirrors, nullptr))
        mirrors->Destroy();
}

void Surroundings::TakeAllOf(const Surroundings& other)
{
    // Must come before the copy, whose Update() decides from it whether mirrors are wanted.
    _areMirrorsAsked = other._areMirrorsAsked;
    CopyAmbiances(other, 1);
}

void Surroundings::TakeAmbiancesOf(const Surroundings& other)
{
    CopyAmbiances(other, 0);
}

void Surroundings::CopyAmbiances(const Surroundings& other, int withOverloads)
{
    // `other` must not be this object: its stack is read after this one is destroyed.
    Ambiances::Destroy(_ambiances);
    _ambiances = Ambiances::CreateCopy(&_support, other._ambiances, withOverloads);
    Update();
}

Ambiances& Surroundings::GetAmbiances()
{
    if (!_ambiances)
        _ambiances = Ambiances::Create(&_support);
    return *_ambiances;
}

void Surroundings::Update()
{
    if (_ambiances) {
        _ambiances->ComputeEffectiveEnvironment(1);
        const int effects = _ambiances->IsEnvironmentActivated(Ambiances::Effects);
        // Stores the new bits and compares the old: going from 1 to 3 has the passes built again,
        // a further Update() with 3 doesn't.
        if (std::exchange(_effects, effects) != effects)
            _support.SetUpdatePassAlgoFlag(1);
    }
    UpdateMirrors();
}

void Surroundings::ShowMirrors(int on)
{
    if (std::exchange(_areMirrorsAsked, on) != on)
        UpdateMirrors();
}

bool Surroundings::WantsMirrors() const
{
    return _areMirrorsAsked || Ask(Ambiances::Mirroring, 0);
}

/// Those that only belong to the ambiance needn't be looked for in the whole scene.
void Surroundings::UpdateMirrors()
{
    const bool areWanted = WantsMirrors();
    if (!areWanted && _mirrors) {
        _mirrors->Destroy();
        _mirrors = nullptr;
        _support.SetUpdatePassAlgoFlag(1);
    } else if (areWanted && !_mirrors) {
        // May give null, for instance without a view; the next Update() then tries again.
        _mirrors = QRT3DMirroring::Create(_support.GetMain3DViewpoint());
        if (_mirrors)
            _support.SetUpdatePassAlgoFlag(1);
    }
    if (_mirrors)
        _mirrors->SetFastUpdateMode(!_areMirrorsAsked);
}

void Surroundings::InitFrame(QRTFrameData& frame) const
{
    // The ambiances come first because they tell whether the mirror changed, and the mirrors must
    // be invalid before they generate for this frame.
    unsigned hasMirrorChanged = 0;
    if (_ambiances)
        _ambiances->InitAlgoData(&frame, &hasMirrorChanged);
    if (!_mirrors)
        return;
    if (hasMirrorChanged)
        _mirrors->ForceInvalid();
    frame.SetMirroring(_mirrors->GenerateLetter());
}

int Surroundings::Ask(unsigned question, int answerWithout) const
{
    return _ambiances ? _ambiances->IsEnvironmentActivated(question) : answerWithout;
}

int Surroundings::Ask(const char* name) const
{
    constexpr struct
    {
        std::string_view name;
        Ambiances::Question question;
        int answerWithout; // any ambiance
    } questions[] = {
        {"PushEnv", Ambiances::PushedAmbiances, 0},       {"DefaultBackground", Ambiances::DefaultBackground, 1},
        {"DefaultLights", Ambiances::DefaultLights, 1},   {"DefaultProjection", Ambiances::DefaultProjection, 1},
        {"DefaultGravity", Ambiances::DefaultGravity, 1},
    };
    const std::string_view asked = name ? name : "";
    // The answer is turned round: 1 means that the plane still has to be updated.
    if (asked == "Update")
        return _ambiances && !_ambiances->IsPlaneUpdated();
    for (const auto& known : questions)
        if (asked == known.name)
            return Ask(known.question, known.answerWithout);
    // Null and unknown names end up here as well.
    return Ask(Ambiances::AnyAmbiance, 0);
}
