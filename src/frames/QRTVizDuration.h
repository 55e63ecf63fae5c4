#pragma once

#include "basics/list.h"

/// How long something took, and how long its parts took. In milliseconds.
class QRTVizDuration
{
public:
    explicit QRTVizDuration(const char* name = nullptr) { SetName(name); }
    QRTVizDuration(const QRTVizDuration& other);            ///< a copy has no parts
    QRTVizDuration& operator=(const QRTVizDuration& other); ///< keeps its own parts
    virtual ~QRTVizDuration();
    QRTVizDuration& operator+=(const QRTVizDuration& other);

    unsigned GetCPUTime() const { return _cpu; } ///< of all threads together
    unsigned GetElapsedTime() const { return _elapsed; }
    void SetTimes(unsigned cpu, unsigned elapsed);

    const char* GetName() const { return _name; }
    void SetName(const char* name); ///< null changes nothing; 127 characters are kept

    const QRTList<QRTVizDuration>& GetChildList() const { return _children; }
    void AddChild(QRTVizDuration* child); ///< takes it over
    void RemoveChildren();

private:
    unsigned _cpu = 0, _elapsed = 0;
    char _name[128] = "";
    QRTList<QRTVizDuration> _children;
};
