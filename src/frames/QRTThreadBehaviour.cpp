/*
 * Runs a task so that whatever it throws ends in the system log, since an exception leaving this
 * noexcept function would terminate the process.
 */
#include "frames/QRTThreadBehaviour.h"

#include "system/QRTProcess.h"

#include <exception>
#include <string>

void QRTThreadBehaviour::RunGuarded() noexcept
{
    try {
        Run();
    } catch (const std::exception& exception) {
        QRTSysLogAbend((std::string("A task ended by an exception: ") + exception.what()).c_str());
    } catch (...) {
        QRTSysLogAbend("A task ended by an exception of unknown kind");
    }
}
