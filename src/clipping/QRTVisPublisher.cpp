/*
 * Compares two texts so that null or empty ones match nothing, not even each other.
 */
#include "clipping/QRTVisPublisher.h"

#include <cstring>

int QRTVisPublisher::IsEqual(const char* a, const char* b)
{
    return a && b && *a && std::strcmp(a, b) == 0;
}
