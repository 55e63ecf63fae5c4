#pragma once

#include "system/QRTError.h"

#include <new>
#include <system_error>

namespace QRTInternal {

/// True when `work` needs more memory than there is. Whoever is asked from outside then answers an error.
template <class Work>
bool RunsOutOfMemory(Work&& work)
{
    try {
        work();
        return false;
    } catch (const QRTResourceError&) {
    } catch (const std::bad_alloc&) {
    } catch (const std::system_error&) { // no thread could be started
    }
    return true;
}

} // namespace QRTInternal
