#pragma once

#include "system/QRTMetaClass.h"
#include "system/QRTRef.h"
#include "system/QRTUnicodeString.h"

#include <array>
#include <vector>

class QRTCallbackManager;
class QRTSpaceListenerBase;
class QRTSpaceSyncNotification;
class QRTVizViewer;

/// The 3D mouse as the application sees it: what of its motion counts and how much, and what its buttons do. One for the
/// process, which ends with its last Release.
class QRTSpaceCalibration
{
public:
    // All three with a QRTSpaceSyncNotification
    QRTDeclareEvent(QRTSpaceCalibration, SYNC_BUTTON_EVENT)
    QRTDeclareEvent(QRTSpaceCalibration, SYNC_FUNCTION_LIST_EVENT)
    QRTDeclareEvent(QRTSpaceCalibration, SYNC_VALUE_EVENT)

    QRTSpaceCalibration(const QRTSpaceCalibration&); ///< with the same managers
    QRTSpaceCalibration& operator=(const QRTSpaceCalibration&);
    static QRTSpaceCalibration* GetInstance();
    void Release();
    static int IsInstantiated();
    void SetListenerBase(QRTSpaceListenerBase* listener) { _listener = listener; }
    QRTCallbackManager* GetCallbackManager() const { return _callbacks.Get(); }

    virtual int Calibrate(const double* six, double* sixteen); ///< the matrix of a motion event; 0: nothing given
    virtual ~QRTSpaceCalibration();                            ///< of copies
    void OnButtonBase(int deviceButton, QRTVizViewer* viewer);
    void OnButton(int function, QRTVizViewer* viewer);

    // Filters and scale, from any thread
    unsigned char GetTranslationOff() const;
    void SetTranslationOff(unsigned char off);
    unsigned char GetRotationOff() const;
    void SetRotationOff(unsigned char off);
    unsigned char GetDominant() const; ///< 1: only the strongest of the six values counts
    void SetDominant(unsigned char on);
    float GetSensitivity() const; ///< the driver's sensitivity, where it has one
    /// Notes the driver's sensitivity, where it has one. SetDriverSensitivity of the QRTSpaceListenerBase makes the mouse faster.
    void SetSensitivity(float sensitivity);
    float GetSyncSensitivity() const; ///< the driver's sensitivity; 0: it has none
    void SetSyncSensitivity(float sensitivity);

    int GetSpaceDeviceID(int* second) const;
    void SetSpaceDeviceID(int id, int second);
    /// What the driver says of its buttons 1 to 32. It is only noted: which function a button runs here follows from its
    /// number and the device.
    int GetButtonAssignment(int button) const;
    void SetButtonAssignment(int button, int function);
    int InitBase(); ///< tells the driver what the buttons do
    int GetInitBase() const { return _isBaseInitialised; }

    // Functions that the driver offers
    void SetFunctionCount(int count); ///< and asks for them
    int GetFunctionCount() const { return static_cast<int>(_functions.size()); }
    void AddFunction(int id, int title, const QRTUnicodeString& text);
    void GetFunctionData(int id, int& title, QRTUnicodeString& text) const;
    int GetFunctionTitle(int title, QRTUnicodeString& text) const; ///< its place from 1; 0: none
    QRTUnicodeString GetTitle(int function) const;                 ///< of one that buttons run

    void GetDriverButtonAssignment(int button);
    void SetDriverButtonAssignment(int button, int function);
    void SetDriverButtonRestoreDefault(int button);
    void SetDriverButtonText(int button, const QRTUnicodeString& text);
    void SetDriverInfoLineText(const QRTUnicodeString& text);

protected:
    QRTSpaceCalibration();

private:
    static constexpr int ButtonCount = 32;
    struct Function
    {
        int id, title;
        QRTUnicodeString text;
    };
    struct Values
    {
        unsigned char isTranslationOff = 0, isRotationOff = 0, isDominant = 0;
        float sensitivity = 1, driverSensitivity = 0;
    };

    template <class Change>
    void ChangeValue(Change change);
    Values GetValues() const;
    int RemapButton(int button) const;
    void ScaleSensitivity(bool up);
    void ResetSensitivityToOne();
    void SendButtonTexts();
    void Tell(const char* event, int button);

    int _references = 1;
    QRTSpaceListenerBase* _listener = nullptr;
    QRTRef<QRTCallbackManager> _callbacks;
    QRTRef<QRTSpaceSyncNotification> _notification;
    Values _values;
    int _device = 0, _secondDevice = 0;
    int _expectedFunctions = 0;
    std::vector<Function> _functions;
    std::array<int, ButtonCount> _assignments = {};
    int _isBaseInitialised = 0;
};
