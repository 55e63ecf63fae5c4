#pragma once

#include "window/QRTMessage.h"

#include <array>
#include <bitset>
#include <map>

class QRTSpaceCalibration;
class QRTSpaceListenerBase;
struct QRTRawDevice;
struct QRTRawReport;

class QRTSpaceRawInputParams
{
public:
    virtual ~QRTSpaceRawInputParams() = default;
    virtual unsigned char GetDominant() const = 0;
    virtual unsigned char GetTranslation() const = 0;
    virtual unsigned char GetRotation() const = 0;
    virtual int GetSpeed() const = 0; ///< 0 to 4
    virtual void SetTranslation(unsigned char on) = 0;
    virtual void SetRotation(unsigned char on) = 0;
    virtual void SetSpeed(int speed) = 0;
    virtual void SetDominant(unsigned char on) = 0;
    virtual void Save() = 0;
    virtual void Load() = 0; ///< without a whole file all stays as it is
};

struct QRTSpaceRawInputOptions ///< only stored
{
    int option1 = 0, option2 = 1, option3 = 1;
    unsigned char option4 = 1;
};

/// Reads devices for the hidden window, where no driver runs.
class QRTSpaceRawInput : public QRTSpaceRawInputParams
{
public:
    QRTSpaceRawInput(QRTSpaceListenerBase& listener, QRTSpaceCalibration& calibration);
    QRTSpaceRawInput(const QRTSpaceRawInput&) = delete;
    QRTSpaceRawInput& operator=(const QRTSpaceRawInput&) = delete;
    ~QRTSpaceRawInput() override;

    bool Start(HWND window); ///< which gets the messages; false: there is no source
    void OnInput(const QRTMessage& message);
    void Rest(); ///< zero motion and key-ups: the application has gone to the background
    void Rest(std::uint64_t device);
    void ForgetDevices() { _products.clear(); } ///< another one may come under a known number

    static float GetSpeedFactor(int speed);
    static int GetSpeed(float sensitivity);

    unsigned char GetDominant() const override { return _isDominant; }
    unsigned char GetTranslation() const override { return _translates; }
    unsigned char GetRotation() const override { return _rotates; }
    int GetSpeed() const override { return _speed; }
    void SetTranslation(unsigned char on) override { _translates = on != 0; }
    void SetRotation(unsigned char on) override { _rotates = on != 0; }
    void SetSpeed(int speed) override { _speed = speed; }
    void SetDominant(unsigned char on) override { _isDominant = on != 0; }
    void Save() override;
    void Load() override;

    QRTSpaceRawInputOptions options;

private:
    using Values = std::array<float, 6>; // x y z, turns about them
    using Buttons = std::bitset<128>;
    struct Motion
    {
        int countdown = 0; // sends until it counts as forgotten
        bool isNew = false;
        Values values = {};
    };
    struct HeldButtons
    {
        std::uint32_t product = 0;
        Buttons buttons;
    };

    bool Read(const QRTRawReport& report); // true: something moved
    bool FindProduct(std::uint64_t device, std::uint32_t& product);
    void ReadButtons(const QRTRawReport& report, std::uint32_t product);
    void SendKeys(std::uint64_t device, std::uint32_t product, Buttons before, Buttons now) const;
    void SendMotion();
    void Send(const Values& values);
    Values Filter(Values values) const;

    QRTSpaceListenerBase& _listener;
    QRTSpaceCalibration& _calibration;
    HWND _window = 0;
    unsigned char _isDominant = 0, _translates = 1, _rotates = 1;
    int _speed = 2;
    std::map<std::uint64_t, std::uint32_t> _products; // of supported devices
    std::map<std::uint64_t, Motion> _motions;
    std::map<std::uint64_t, HeldButtons> _held;
};
