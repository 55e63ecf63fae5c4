/*
 * Writes the four members of a setting in three matching forms, so that interface, controller and
 * forwarder keep the same signatures. A call enters through the pure virtual of QRTOfferSetting,
 * is passed on by QRTForwardSetting through _object, and ends in a body of QRTServeSetting, which
 * hands the enumerator to Read or Write and the key to GetInfo, Lock or Unlock. An Info call that
 * succeeds with a non-null info also ties it to the controller's Info and Lock members. The three
 * expansions for one setting need the same parameter name and the same Out and In lists.
 */
#pragma once

#include "system/QRTResult.h"
#include "system/QRTSettingInfo.h"

// Every setting has four operations: Get, Set, Get...Info and Set...Lock around its parameter name. These macros write
// them once for the interface, its controller and the forwarder between them. Out and In are the arguments in
// parentheses, the names of the arguments follow them.

#define QRTFlagOut (unsigned char& value)
// Out and In lists differ in the reference alone: a getter fills the caller's variable, a setter
// takes a copy. The argument is called value in both, so that one trailing `value` in
// QRTServeSetting or QRTForwardSetting fits the getter and the setter.
#define QRTFlagIn (unsigned char value)
#define QRTNumberOut (unsigned& value)
#define QRTNumberIn (unsigned value)
#define QRTRealOut (float& value)
#define QRTRealIn (float value)
// A colour travels as three arguments, so the names given after the lists have to be `red, green,
// blue` in this order. The body of a getter then becomes Read(Setting::BackgroundRGB, red, green,
// blue).
#define QRTColorOut (unsigned& red, unsigned& green, unsigned& blue)
#define QRTColorIn (unsigned red, unsigned green, unsigned blue)
// A choice has the signature of a number, as only the accepted values differ. With names of its
// own, a macro can form the list from the kind by pasting, without a special case for Choice.
#define QRTChoiceOut QRTNumberOut
#define QRTChoiceIn QRTNumberIn

// QRTOfferSetting(Gravity, QRTFlagOut, QRTFlagIn) declares GetGravity(unsigned char& value),
// SetGravity(unsigned char value), GetGravityInfo and SetGravityLock. The order of these lines is
// the order of the virtual functions, so changing it changes the binary layout of an interface.
// The last semicolon is part of the macro.
#define QRTOfferSetting(Parameter, Out, In)                                                                            \
    virtual HRESULT Get##Parameter Out = 0;                                                                            \
    virtual HRESULT Set##Parameter In = 0;                                                                             \
    virtual HRESULT Get##Parameter##Info(QRTSettingInfo* info) = 0;                                                    \
    virtual HRESULT Set##Parameter##Lock(unsigned char lock) = 0;

/// For a controller with an enumeration `Setting`, and Read, Write and GetKeyOf for its members.
#define QRTServeSetting(Class, Parameter, Out, In, ...)                                                                \
    HRESULT Get##Parameter Out                                                                                         \
    {                                                                                                                  \
        return Read(Setting::Parameter, __VA_ARGS__);                                                                  \
    }                                                                                                                  \
    HRESULT Set##Parameter In                                                                                          \
    {                                                                                                                  \
        return Write(Setting::Parameter, __VA_ARGS__);                                                                 \
    }                                                                                                                  \
    HRESULT Get##Parameter##Info(QRTSettingInfo* info)                                                                 \
    {                                                                                                                  \
        const HRESULT result = GetInfo(GetKeyOf(Setting::Parameter), info);                                            \
        if (SUCCEEDED(result) && info)                                                                                 \
            info->SetFunc(&Class::Get##Parameter##Info, &Class::Set##Parameter##Lock, this, #Parameter);               \
        return result;                                                                                                 \
    }                                                                                                                  \
    HRESULT Set##Parameter##Lock(unsigned char lock)                                                                   \
    {                                                                                                                  \
        return lock ? Lock(GetKeyOf(Setting::Parameter)) : Unlock(GetKeyOf(Setting::Parameter));                       \
    }

// Needs a member _object that points to the controller before the first call. Results come back
// unchanged, so a failure in the controller reaches the caller as it is. The `override` makes the
// compiler reject a setting whose lists differ from those given to QRTOfferSetting.
#define QRTForwardSetting(Parameter, Out, In, ...)                                                                     \
    HRESULT Get##Parameter Out override                                                                                \
    {                                                                                                                  \
        return _object->Get##Parameter(__VA_ARGS__);                                                                   \
    }                                                                                                                  \
    HRESULT Set##Parameter In override                                                                                 \
    {                                                                                                                  \
        return _object->Set##Parameter(__VA_ARGS__);                                                                   \
    }                                                                                                                  \
    HRESULT Get##Parameter##Info(QRTSettingInfo* info) override                                                        \
    {                                                                                                                  \
        return _object->Get##Parameter##Info(info);                                                                    \
    }                                                                                                                  \
    HRESULT Set##Parameter##Lock(unsigned char lock) override                                                          \
    {                                                                                                                  \
        return _object->Set##Parameter##Lock(lock);                                                                    \
    }
