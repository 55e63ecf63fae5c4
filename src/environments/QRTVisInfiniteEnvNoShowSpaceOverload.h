#pragma once

#include "environments/QRTVisInfiniteEnvironmentOverload.h"

/// Greys an ambiance, and lays the colour for hidden parts over it: while a view shows those.
class QRTVisInfiniteEnvNoShowSpaceOverload : public QRTVisInfiniteEnvironmentOverload
{
public:
    static QRTVisInfiniteEnvNoShowSpaceOverload* Create() { return new QRTVisInfiniteEnvNoShowSpaceOverload; }

protected:
    void Overload(QRTVisInfiniteEnvironmentExtendedData& data) const override;

private:
    QRTVisInfiniteEnvNoShowSpaceOverload() = default;
};
