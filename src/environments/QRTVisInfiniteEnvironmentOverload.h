#pragma once

#include "basics/QRTVizBaseIUnknown.h"
#include "basics/list.h"

class QRTVisInfiniteEnvironmentStack;
struct QRTVisInfiniteEnvironmentExtendedData;

/// Changes the ambiance that a support shows, whichever that is, for as long as it is pushed there. The ambiance itself
/// stays as it is: overloads work on a copy.
class QRTVisInfiniteEnvironmentOverload : public QRTVizBaseIUnknown
{
public:
    QRTVisInfiniteEnvironmentOverload(const QRTVisInfiniteEnvironmentOverload&) = delete;
    QRTVisInfiniteEnvironmentOverload& operator=(const QRTVisInfiniteEnvironmentOverload&) = delete;

    void ApplicateOverload(QRTVisInfiniteEnvironmentExtendedData& data) const { Overload(data); }
    void SetModify(); ///< it changes the ambiance in another way now

protected:
    QRTVisInfiniteEnvironmentOverload() = default;
    virtual void Overload(QRTVisInfiniteEnvironmentExtendedData&) const {}

private:
    friend class QRTVisInfiniteEnvironmentStack;
    void Attach(QRTVisInfiniteEnvironmentStack* stack) { _stacks.AppendIfAbsent(stack); }
    void Detach(QRTVisInfiniteEnvironmentStack* stack) { _stacks.RemoveItem(stack); }

    QRTList<QRTVisInfiniteEnvironmentStack> _stacks; // on which it is pushed
};
