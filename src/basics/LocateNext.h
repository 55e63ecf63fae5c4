#pragma once

#include "basics/list.h"

namespace QRTInternal {

/// Where an element stands that occurs once; -1: nowhere. Who asks for many, as a rule in their order, gives the last answer.
template <class T>
int LocateNext(const QRTList<T>& elements, const T* element, int last)
{
    const int next = last + 1;
    return next < elements.Size() && elements[next] == element ? next : elements.Locate(element);
}

} // namespace QRTInternal
