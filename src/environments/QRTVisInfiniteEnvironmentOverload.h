#pragma once

#include "basics/QRTVizBaseIUnknown.h"
#include "basics/list.h"

class QRTVisInfiniteEnvironmentStack;
struct QRTVisInfiniteEnvironmentExtendedData;

/// Changes what a support shows of its ambiance, whichever that is, for as long as it is pushed there. The ambiance itself stays as
/// it is.
class QRTVisInfiniteEnvironmentOverload : public QRTVizBaseIUnknown
{
public:
    QRTVisInfiniteEnvironmentOverload(const QRTVisInfiniteEnvironmentOverload&) = delete;
    QRTVisInfiniteEnvironmentOverload& operator=(const QRTVisInfiniteEnvironmentOverload&) = delete;

    void ApplicateOverload(QRTVisInfiniteEnvironmentExtendedData& data) const { Overload(data); }
    void SetModify(); ///< call it when it changes the ambiance in another way than before

protected:
    QRTVisInfiniteEnvironmentOverload() = default;
    virtual void Overload(QRTVisInfiniteEnvironmentExtendedData&) const {}

private:
    friend class QRTVisInfiniteEnvironmentStack;
    void Attach(QRTVisInfiniteEnvironmentStack* stack) { _stacks.AppendIfAbsent(stack); }
    void Detach(QRTVisInfiniteEnvironmentStack* stack) { _stacks.RemoveItem(stack); }

    QRTList<QRTVisInfiniteEnvironmentStack> _stacks; // on which it is pushed
};
