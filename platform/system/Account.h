#pragma once

#include <string>

namespace QRTInternal {

/// The user's entry among the system's accounts. In containers there may be none: then the name is empty.
struct Account
{
    std::string name, home = "/";
};
Account QRTGetAccount();

} // namespace QRTInternal
