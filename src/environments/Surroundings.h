#pragma once

class QRT3DMirroring;
class QRTFrameData;
class QRTSupport;
class QRTVisInfiniteEnvironmentStack;

namespace QRTInternal {

/// What surrounds the scene of one support: ambiances, which nobody asks for in most windows, and the mirrors that these or
/// the host switch on. Update() follows each change.
class Surroundings
{
public:
    explicit Surroundings(QRTSupport& support) : _support(support) {}
    Surroundings(const Surroundings&) = delete;
    Surroundings& operator=(const Surroundings&) = delete;
    ~Surroundings() { End(); }

    void TakeAllOf(const Surroundings& other);
    /// Takes the ambiances of the other support, but not their overloads.
    void TakeAmbiancesOf(const Surroundings& other);
    void End(); ///< removes all ambiances; the support has its own values again
    QRTVisInfiniteEnvironmentStack* FindAmbiances() const { return _ambiances; } ///< null: nobody has asked for any
    QRTVisInfiniteEnvironmentStack& GetAmbiances();                              ///< made on first use
    void Update();                             ///< passes are built again if there are other effects now
    void InitFrame(QRTFrameData& frame) const; ///< gives the frame what it draws of the surroundings

    int Ask(unsigned question, int answerWithout) const; ///< a Question of the ambiances
    int Ask(const char* name) const;                     ///< takes the names of QRTSupport::IsEnvironmentActivated

    void ShowMirrors(int on);  ///< shows the mirrors of ambiances, and those of the scene
    bool WantsMirrors() const; ///< true also when there is no view yet that could have mirrors
    bool HasMirrors() const { return _mirrors != nullptr; }

private:
    void CopyAmbiances(const Surroundings& other, int withOverloads);
    void UpdateMirrors();

    QRTSupport& _support;
    QRTVisInfiniteEnvironmentStack* _ambiances = nullptr;
    int _effects = 0; // a bit each, as the passes were built for
    int _areMirrorsAsked = 0;
    QRT3DMirroring* _mirrors = nullptr;
};

} // namespace QRTInternal
