// A small hosting application: it counts its starts in a setting and hears about each one through an event.
#include "system/QRTCallbackManager.h"
#include "system/QRTNotification.h"
#include "system/QRTSettingRepository.h"

#include <cstdio>

class Counter : public QRTEventSubscriber
{
public:
    QRTDeclareEvent(Counter, STARTED)

    explicit Counter(QRTSettingRepository& settings) : _settings(settings) {}

    HRESULT CountStart()
    {
        // Set beforehand, so that counting begins at 0 if ReadSetting leaves it alone.
        int starts = 0;
        _settings.ReadSetting("Starts", &starts, 1);
        ++starts;
        if (_settings.WriteSetting("Starts", &starts, 1) != 1)
            return E_FAIL;
        // Subscribers get the address of a local variable, so they must read it during the call
        // and not keep it. They hear of the start before the repository is saved.
        GetCallbackManager()->DispatchCallbacks(STARTED(), nullptr, &starts);
        return _settings.SaveRepository();
    }

private:
    QRTSettingRepository& _settings;
};

class Reporter : public QRTEventSubscriber
{
public:
    explicit Reporter(Counter& counter) { AddCallback(&counter, Counter::STARTED(), &Reporter::OnStarted); }

private:
    void OnStarted(const char*, void* starts, QRTNotification*, void*, int)
    {
        // The cast must match the int that CountStart passes.
        std::printf("start %d\n", *static_cast<int*>(starts));
    }
};

int main()
{
    Counter counter(*QRTSettingRepository::GetRepository("HostProgram"));
    // Must subscribe before CountStart, or it would miss the event.
    Reporter reporter(counter);
    return FAILED(counter.CountStart());
}
