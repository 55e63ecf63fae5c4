#pragma once

#include "environments/QRTVisInfiniteEnvironmentOverload.h"

/// Makes an ambiance grey, and lays the colour for hidden parts over it. Views have it while they show hidden parts.
class QRTVisInfiniteEnvNoShowSpaceOverload : public QRTVisInfiniteEnvironmentOverload
{
public:
    static QRTVisInfiniteEnvNoShowSpaceOverload* Create() { return new QRTVisInfiniteEnvNoShowSpaceOverload; }

protected:
    void Overload(QRTVisInfiniteEnvironmentExtendedData& data) const override;

private:
    QRTVisInfiniteEnvNoShowSpaceOverload() = default;
};
