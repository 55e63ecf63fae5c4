/*
 * Turns a priority into its drawing number by table; values beyond the table answer 0.
 */
#include "viewpoints/QRTVPPriority.h"

#include <iterator>

int ConvertPriority(QRTVPPriority priority)
{
    // Stands in the order of the enumerators, so change both together.
    constexpr int Priorities[] = {1000, 100, 50, 4, 3, 2, 1, 0, -1, -2, -3, -4, -50, -1000};
    return 0 <= priority && priority < static_cast<int>(std::size(Priorities)) ? Priorities[priority] : 0;
}
