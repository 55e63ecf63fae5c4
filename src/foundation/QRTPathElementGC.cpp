/*
 * Numbers path elements from 1 as they are created, keeps a list of those alive and prints the
 * calls around one of them. Created and Destroyed work only while the book is kept, and Add stores
 * entries only under the test harness; CheckUp then reports what is left. Elements are known by
 * address alone and never dereferenced.
 */
#include "foundation/QRTPathElementGC.h"

#include "settings/LoadedEnvironment.h"
#include "system/QRTEnvironment.h"
#include "system/QRTProcess.h"

#include <algorithm>
#include <cstdio>

namespace {

constexpr char Separator[] = "==========================================\n";

void PrintCalls(const char* more = "")
{
    std::fputs(Separator, stdout);
    QRTBasicStackTrace(stdout);
    std::fputs(more, stdout);
    std::fputs(Separator, stdout);
}

} // namespace

QRTPathElementGC& QRTPathElementGC::Get()
{
    // Never deleted, so that path elements that end while static objects are destroyed can still
    // report here.
    static QRTPathElementGC& checkUp = *new QRTPathElementGC;
    return checkUp;
}

QRTPathElementGC::QRTPathElementGC()
    : _isActive(QRTGetEnv("QRT_TEST_HARNESS")),
      _keepsBook(QRTInternal::LoadedEnvironment::Get().watchesPathElements),
      _serialToTrack(QRTInternal::LoadedEnvironment::Get().trackedPathElement)
{}

void QRTPathElementGC::Begin()
{
    Get();
}

// --- The book --------------------------------------------------------------------------------------------------------

std::vector<QRTPathElementGC::Entry>::iterator QRTPathElementGC::Find(const QRTPathElement* element)
{
    return std::ranges::find(_entries, element, &Entry::element);
}

void QRTPathElementGC::Add(const QRTPathElement* element, int serial)
{
    if (_isActive && element)
        _entries.push_back({element, serial, {}});
}

void QRTPathElementGC::Remove(const QRTPathElement* element)
{
    if (const auto entry = Find(element); entry != _entries.end())
        _entries.erase(entry);
}

int QRTPathElementGC::AddComment(const QRTPathElement* element, const char* comment)
{
    QRTPathElementGC& checkUp = Get();
    const auto entry = checkUp.Find(element);
    if (entry == checkUp._entries.end())
        return 0;
    entry->comment = comment;
    return entry->serial;
}

void QRTPathElementGC::CheckUp()
{
    const std::vector<Entry>& left = Get()._entries;
    int exitCode = 0;
    // A process that fails anyway keeps its own exit code and prints no list.
    if (left.empty() || QRTGetExitCode(exitCode) != 0 || exitCode != 0)
        return;
    std::printf("\nQRTPathElement Garbage Collector Check-up\n\n");
    for (const Entry& entry : left)
        std::printf("pe #%d [%p] not released (%s)\n", entry.serial, static_cast<const void*>(entry.element),
                    entry.comment.ConvertToChar());
    std::printf("\nSome QRTPathElement objects have not been released,"
                " which involves Memory Leaks.\n"
                "Please release these objects when they become useless.\n\n");
    QRTExit(LeakFound);
}

// --- The one that is tracked -----------------------------------------------------------------------------------------

void QRTPathElementGC::Created(const QRTPathElement& element)
{
    if (!_keepsBook)
        return;
    Add(&element, ++_lastSerial);
    // Copies are numbered too, so a serial number means the same element in another run only if
    // the order of creation is the same.
    if (_lastSerial != _serialToTrack)
        return;
    _tracked = &element;
    PrintCalls();
}

void QRTPathElementGC::PrintCount(std::uint32_t count)
{
    char text[32];
    // The longest count, 4294967295, has ten digits: with 7 characters before it, the line break
    // and the final zero it takes 19 of the 32.
    std::snprintf(text, sizeof text, "cref = %u\n", count);
    PrintCalls(text);
}

void QRTPathElementGC::Counted(const QRTPathElement& element, std::uint32_t count) const
{
    if (IsTracked(element))
        PrintCount(count);
}

void QRTPathElementGC::Destroyed(const QRTPathElement& element)
{
    if (!_keepsBook)
        return;
    Remove(&element);
    if (!IsTracked(element))
        return;
    PrintCalls();
    // A later element may get the same address, and would be taken for the tracked one if this
    // stayed.
    _tracked = nullptr;
}
