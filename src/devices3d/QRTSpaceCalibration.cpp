/*
 * Keeps the settings of a 3D mouse, turns its motion into a matrix and passes orders on to the
 * driver through the listener. Callers share one counted object, which the first GetInstance makes
 * and the last Release deletes. Filters and sensitivities are read and changed as one set under a
 * lock; the setters of the filters then send an event. The driver's functions come in one at a
 * time: SetFunctionCount asks for them, AddFunction collects them and tells when the expected
 * number is there. Without a listener nothing reaches the driver, so SetListenerBase has to come
 * before InitBase and SetFunctionCount.
 */
#include "devices3d/QRTSpaceCalibration.h"

#include "devices3d/QRTSpaceListenerBase.h"
#include "devices3d/QRTSpaceSyncNotification.h"
#include "system/QRTCallbackManager.h"
#include "system/QRTMsgCatalog.h"

#include <algorithm>
#include <cmath>
#include <mutex>

// Values, and what the driver is told. What the buttons do stands in QRTSpaceCalibrationButtons.cpp.

namespace {

// The first guards theCalibration and the counting of references, the second the _values of
// whichever object is used. Neither is held while callbacks or the listener run, so these may call
// back into the class.
std::mutex calibrationMutex, valueMutex;
QRTSpaceCalibration* theCalibration = nullptr;

} // namespace

// --- Life ------------------------------------------------------------------------------------------------------------

QRTSpaceCalibration::QRTSpaceCalibration()
    : _callbacks(QRTMake<QRTCallbackManager>()), _notification(QRTMake<QRTSpaceSyncNotification>())
{}

// The members get their defaults first, so a copy starts with a count of one reference of its own.
QRTSpaceCalibration::QRTSpaceCalibration(const QRTSpaceCalibration& other)
{
    *this = other;
}

QRTSpaceCalibration& QRTSpaceCalibration::operator=(const QRTSpaceCalibration& other)
{
    // _references is left out on purpose of the count: it belongs to the object, not to its
    // settings. The callback manager and the notification are shared, so who listens to one object
    // hears the events of its copies too.
    _listener = other._listener;
    _callbacks = other._callbacks;
    _notification = other._notification;
    _values = other.GetValues();
    _device = other._device;
    _secondDevice = other._secondDevice;
    _expectedFunctions = other._expectedFunctions;
    _functions = other._functions;
    _assignments = other._assignments;
    _isBaseInitialised = other._isBaseInitialised;
    return *this;
}

QRTSpaceCalibration::~QRTSpaceCalibration() = default;

// Each call has to be matched by one Release. The first caller's reference is the 1 that
// _references starts with, so only later calls count up.
QRTSpaceCalibration* QRTSpaceCalibration::GetInstance()
{
    const std::lock_guard lock(calibrationMutex);
    if (theCalibration)
        ++theCalibration->_references;
    else
        theCalibration = new QRTSpaceCalibration;
    return theCalibration;
}

void QRTSpaceCalibration::Release()
{
    {
        // The lock ends with this block, before the object is deleted, so the destructor runs
        // without it.
        const std::lock_guard lock(calibrationMutex);
        if (--_references > 0)
            return;
        // A copy has its own count and can get here as well; it must leave the pointer to the
        // shared object alone.
        if (theCalibration == this)
            theCalibration = nullptr;
    }
    delete this;
}

int QRTSpaceCalibration::IsInstantiated()
{
    const std::lock_guard lock(calibrationMutex);
    return theCalibration != nullptr;
}

void QRTSpaceCalibration::Tell(const char* event, int button)
{
    // Local references keep both objects alive until the dispatch is over, even if a callback
    // releases this calibration. Use no member after the dispatch for the same reason.
    const QRTRef<QRTSpaceSyncNotification> notification(_notification);
    const QRTRef<QRTCallbackManager> callbacks(_callbacks);
    // The same notification serves all events, so its button holds only until the next one is
    // sent. Events that concern no button pass 0.
    notification->button = button;
    callbacks->DispatchCallbacks(event, notification.Get());
}

// --- Values ----------------------------------------------------------------------------------------------------------

QRTSpaceCalibration::Values QRTSpaceCalibration::GetValues() const
{
    // The whole set is copied under the lock, so a caller that needs several fields gets them from
    // the same moment. Take one copy and read from it rather than calling several getters.
    const std::lock_guard lock(valueMutex);
    return _values;
}

// The change runs under the lock, which can't be taken twice by one thread: it must not call
// GetValues or a getter. That is why the setters call Tell only afterwards, when callbacks are
// free to read the new value.
template <class Change>
void QRTSpaceCalibration::ChangeValue(Change change)
{
    const std::lock_guard lock(valueMutex);
    change(_values);
}

unsigned char QRTSpaceCalibration::GetTranslationOff() const
{
    return GetValues().isTranslationOff;
}

void QRTSpaceCalibration::SetTranslationOff(unsigned char off)
{
    ChangeValue([=](Values& values) { values.isTranslationOff = off; });
    Tell(SYNC_VALUE_EVENT(), 0);
}

unsigned char QRTSpaceCalibration::GetRotationOff() const
{
    return GetValues().isRotationOff;
}

void QRTSpaceCalibration::SetRotationOff(unsigned char off)
{
    ChangeValue([=](Values& values) { values.isRotationOff = off; });
    Tell(SYNC_VALUE_EVENT(), 0);
}

unsigned char QRTSpaceCalibration::GetDominant() const
{
    return GetValues().isDominant;
}

void QRTSpaceCalibration::SetDominant(unsigned char on)
{
    ChangeValue([=](Values& values) { values.isDominant = on; });
    Tell(SYNC_VALUE_EVENT(), 0);
}

float QRTSpaceCalibration::GetSensitivity() const
{
    const Values values = GetValues();
    return values.driverSensitivity > 0 ? values.driverSensitivity : values.sensitivity;
}

void QRTSpaceCalibration::SetSensitivity(float sensitivity)
{
    // Picks the field by the same test as GetSensitivity, so what is set here is what is read
    // there. Unlike the filters, the sensitivities send no event.
    ChangeValue([=](Values& values) {
        (values.driverSensitivity > 0 ? values.driverSensitivity : values.sensitivity) = sensitivity;
    });
}

float QRTSpaceCalibration::GetSyncSensitivity() const
{
    return GetValues().driverSensitivity;
}

void QRTSpaceCalibration::SetSyncSensitivity(float sensitivity)
{
    ChangeValue([=](Values& values) { values.driverSensitivity = sensitivity; });
}

void QRTSpaceCalibration::ScaleSensitivity(bool up)
{
    // The limits are tested before a step is made, not applied to its result. Steps from 1 meet
    // them exactly: 128 becomes 256, and 256 stays.
    constexpr float Most = 256, Least = 1 / Most, MostOfDriver = 64, LeastOfDriver = 1 / MostOfDriver;
    const Values values = GetValues();
    // On the way up a tiny value counts as the least one, so that a few steps are enough to leave
    // it: 0.001 is taken as 1/64 and becomes 1/32.
    const float driver = up ? std::max(values.driverSensitivity, LeastOfDriver) : values.driverSensitivity;
    if (values.driverSensitivity <= 0) {
        if (up ? values.sensitivity < Most : values.sensitivity > Least)
            ChangeValue([=](Values& changed) { changed.sensitivity *= up ? 2 : 0.5f; });
    } else if (_listener && (up ? driver < MostOfDriver : driver > LeastOfDriver)) {
        // Only the driver is told; the noted driverSensitivity changes when SetSyncSensitivity or
        // SetSensitivity is called.
        _listener->SetDriverSensitivity(up ? 2 * driver : driver / 2);
    }
}

void QRTSpaceCalibration::ResetSensitivityToOne()
{
    if (_listener && GetSyncSensitivity() > 0)
        _listener->SetDriverSensitivity(1);
    // Written directly, since SetSensitivity would change the driver's value where there is one.
    // The application's own goes back to 1 in either case.
    ChangeValue([](Values& values) { values.sensitivity = 1; });
}

/// The driver scales its own values, so only the application's sensitivity counts here.
int QRTSpaceCalibration::Calibrate(const double* six, double* sixteen)
{
    if (!six || !sixteen)
        return 0;
    // One copy for the whole event: a setter on another thread can't change the filters halfway
    // through.
    const Values values = GetValues();
    std::array<double, 6> v;
    // The first three values are the translation, the last three the rotation. One that is
    // switched off, infinite or not a number counts as no motion, so it can't spoil the matrix.
    for (int i = 0; i < 6; ++i) {
        const bool isOff = i < 3 ? values.isTranslationOff : values.isRotationOff;
        v[i] = isOff || !std::isfinite(six[i]) ? 0 : six[i] * values.sensitivity;
    }
    if (values.isDominant) {
        // Sizes are compared without their fractions, and of equals the first wins: of 5.2 and
        // then 5.9 the 5.2 stays. If all are below 1, the first of the six is the one kept. Since
        // values switched off are 0 by now, they can't beat one of at least 1.
        const auto isWeaker = [](double a, double b) { return std::trunc(std::abs(a)) < std::trunc(std::abs(b)); };
        const auto strongest = std::max_element(v.begin(), v.end(), isWeaker);
        for (auto value = v.begin(); value != v.end(); ++value)
            if (value != strongest)
                *value = 0;
    }
    // Factors per unit of input: Angle is 0.000785 radians, so 1000 units turn by 0.785, about 45
    // degrees; Way makes a shift of 8 out of 300 units.
    constexpr double Angle = 3.0 / 600 * 3.14 / 20, Way = 8.0 / 300;
    const double ca = std::cos(v[3] * Angle), sa = std::sin(v[3] * Angle), cb = std::cos(v[4] * Angle),
                 sb = std::sin(v[4] * Angle), cc = std::cos(v[5] * Angle), sc = std::sin(v[5] * Angle);
    // Four columns of four. The first three are those of Rx * Ry * Rz, which turns a column vector
    // about z first, then y, then x; the last holds the translation. Without motion the sines are
    // 0 and the cosines 1, which gives the identity.
    const double matrix[] = {cc * cb,
                             sb * sa * cc + sc * ca,
                             sc * sa - sb * ca * cc,
                             0, //
                             -sc * cb,
                             cc * ca - sb * sa * sc,
                             sb * ca * sc + cc * sa,
                             0, //
                             sb,
                             -cb * sa,
                             cb * ca,
                             0, //
                             v[0] * Way,
                             v[1] * Way,
                             v[2] * Way,
                             1};
    std::copy(std::begin(matrix), std::end(matrix), sixteen);
    return 1;
}

// --- Device, buttons and functions -----------------------------------------------------------------------------------

int QRTSpaceCalibration::GetSpaceDeviceID(int* second) const
{
    if (second)
        *second = _secondDevice;
    return _device;
}

void QRTSpaceCalibration::SetSpaceDeviceID(int id, int second)
{
    _device = id;
    _secondDevice = second;
}

int QRTSpaceCalibration::GetButtonAssignment(int button) const
{
    // Buttons count from 1, places in the array from 0. Other numbers have no assignment and give
    // 0.
    return 1 <= button && button <= ButtonCount ? _assignments[button - 1] : 0;
}

void QRTSpaceCalibration::SetButtonAssignment(int button, int function)
{
    if (button < 1 || button > ButtonCount)
        return;
    _assignments[button - 1] = function;
    // Sent even if the function is the one noted before.
    Tell(SYNC_BUTTON_EVENT(), button);
}

void QRTSpaceCalibration::SendButtonTexts()
{
    // The texts name what RemapButton makes of a button, not what the driver assigned to it; a
    // button without a titled function gets an empty text. They depend on the device, and
    // SetSpaceDeviceID doesn't send them again, so it belongs before InitBase.
    for (int button = 1; button <= ButtonCount; ++button)
        SetDriverButtonText(button, GetTitle(RemapButton(button)));
    SetDriverInfoLineText("Default");
}

int QRTSpaceCalibration::InitBase()
{
    // From now on AddFunction sends the texts again whenever the list is complete.
    _isBaseInitialised = 1;
    SendButtonTexts();
    return 0;
}

void QRTSpaceCalibration::SetFunctionCount(int count)
{
    constexpr int Most = 0xFFFF; // the driver counts in 16 bits
    // Noted before the driver is asked, because AddFunction compares with it. A count of 0 or less
    // is noted too, but asks for nothing and leaves the old list as it is.
    _expectedFunctions = std::min(count, Most);
    if (count <= 0)
        return;
    _functions.clear();
    for (int i = 1; _listener && i <= _expectedFunctions; ++i)
        _listener->GetDriverFunction(i);
}

void QRTSpaceCalibration::AddFunction(int id, int title, const QRTUnicodeString& text)
{
    // A known id is replaced rather than added, so a repeated answer doesn't count twice towards
    // the expected number.
    const auto known = std::ranges::find(_functions, id, &Function::id);
    if (known == _functions.end())
        _functions.push_back({id, title, text});
    else
        *known = {id, title, text};
    // With three expected, the third different id gets past this, and so does a later update of
    // one of the three. A fourth would make the numbers differ again and send nothing.
    if (GetFunctionCount() != _expectedFunctions)
        return;
    Tell(SYNC_FUNCTION_LIST_EVENT(), 0);
    if (_isBaseInitialised)
        SendButtonTexts();
}

void QRTSpaceCalibration::GetFunctionData(int id, int& title, QRTUnicodeString& text) const
{
    // An unknown id gives title 0 and an empty text, so the caller's variables are set in either
    // case.
    const auto known = id < 1 ? _functions.end() : std::ranges::find(_functions, id, &Function::id);
    title = known == _functions.end() ? 0 : known->title;
    text = known == _functions.end() ? QRTUnicodeString() : known->text;
}

int QRTSpaceCalibration::GetFunctionTitle(int title, QRTUnicodeString& text) const
{
    const auto known = std::ranges::find(_functions, title, &Function::title);
    if (known == _functions.end())
        return 0;
    // Set only if the title is found. The place returned is that in the order of arrival, which
    // need not be the id.
    text = known->text;
    return static_cast<int>(known - _functions.begin()) + 1;
}

void QRTSpaceCalibration::GetDriverButtonAssignment(int button)
{
    if (_listener)
        _listener->GetDriverButtonAssignment(button);
}

void QRTSpaceCalibration::SetDriverButtonAssignment(int button, int function)
{
    // Negative functions are passed on as 0.
    if (_listener)
        _listener->SetDriverButtonAssignment(button, std::max(function, 0));
}

void QRTSpaceCalibration::SetDriverButtonRestoreDefault(int button)
{
    if (_listener)
        _listener->SetDriverButtonRestoreDefault(button);
}

void QRTSpaceCalibration::SetDriverButtonText(int button, const QRTUnicodeString& text)
{
    if (_listener)
        _listener->SetDriverButtonText(button, text);
}

void QRTSpaceCalibration::SetDriverInfoLineText(const QRTUnicodeString& text)
{
    if (_listener)
        _listener->SetDriverInfoLineText(text);
}
