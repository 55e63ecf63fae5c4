#pragma once

/// What a filter does while it is pushed on a render.
class l_QRTVisFilter
{
public:
    virtual ~l_QRTVisFilter() = default;
};
