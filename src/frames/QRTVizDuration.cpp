/*
 * Holds two times, a name and the child entries that it owns. Copies and sums take over times but
 * no children, because each entry deletes its own and shared ones would be deleted twice.
 */
#include "frames/QRTVizDuration.h"

#include <cstdio>

QRTVizDuration::QRTVizDuration(const QRTVizDuration& other)
{
    *this = other;
}

QRTVizDuration& QRTVizDuration::operator=(const QRTVizDuration& other)
{
    SetTimes(other._cpu, other._elapsed);
    // In a self-assignment snprintf would read and write the same buffer, which is undefined.
    if (this != &other)
        SetName(other._name);
    return *this;
}

QRTVizDuration::~QRTVizDuration()
{
    RemoveChildren();
}

QRTVizDuration& QRTVizDuration::operator+=(const QRTVizDuration& other)
{
    SetTimes(_cpu + other._cpu, _elapsed + other._elapsed);
    return *this;
}

void QRTVizDuration::SetTimes(unsigned cpu, unsigned elapsed)
{
    _cpu = cpu;
    _elapsed = elapsed;
}

void QRTVizDuration::SetName(const char* name)
{
    if (name)
        std::snprintf(_name, sizeof _name, "%s", name);
}

void QRTVizDuration::AddChild(QRTVizDuration* child)
{
    // A child that stood in the list twice would be deleted twice.
    _children.AppendIfAbsent(child);
}

void QRTVizDuration::RemoveChildren()
{
    for (const QRTVizDuration* child : _children)
        delete child;
    _children.RemoveAll();
}
