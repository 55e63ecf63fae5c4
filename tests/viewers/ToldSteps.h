/*
 * Collects the names of the notifications sent to a command, without their first three letters and
 * parted by spaces, until Take hands them out and empties the store.
 */
#pragma once

#include "command/QRTCommand.h"

#include <functional>
#include <string>
#include <utility>

/// A father command that writes down what its manipulators tell it.
class ToldSteps : public QRTCommand
{
public:
    std::string Take() { return std::exchange(_told, {}); }

    std::function<void(const std::string& step)> on;
    std::function<void(QRTNotification& event)> onEvent;

private:
    int AnalyseNotification(QRTCommand*, QRTNotification* notification) override
    {
        const std::string step = std::string(notification->IsA()).substr(3); // without QRT
        _told += (_told.empty() ? "" : " ") + step;
        // A hook that calls Take gets this step too.
        if (onEvent)
            onEvent(*notification);
        if (on)
            on(step);
        return 1;
    }

    std::string _told;
};
