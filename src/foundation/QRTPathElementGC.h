#pragma once

#include "system/QRTString.h"

#include <cstdint>
#include <vector>

class QRTPathElement;

/// Finds path elements that were never released. With the variable QRTPathElementMlkAction it keeps book of them, and
/// prints the calls to the one whose serial number stands in QRTPathElementToTrack. Under the test harness a process that
/// would end well lists those left over and ends with LeakFound.
class QRTPathElementGC
{
public:
    static constexpr int LeakFound = 72;

    static QRTPathElementGC& Get();
    static void Begin(); ///< when the library is loaded
    static void CheckUp();

    // From path elements
    void Created(const QRTPathElement& element);
    void Counted(const QRTPathElement& element, std::uint32_t count) const;
    void Destroyed(const QRTPathElement& element);
    bool IsTracked(const QRTPathElement& element) const { return _tracked == &element; }
    static void PrintCount(std::uint32_t count);

    void Add(const QRTPathElement* element, int serial);
    void Remove(const QRTPathElement* element);
    static int AddComment(const QRTPathElement* element,
                          const char* comment); ///< its serial number; 0: not in the book

private:
    struct Entry
    {
        const QRTPathElement* element;
        int serial;
        QRTString comment;
    };

    QRTPathElementGC();
    std::vector<Entry>::iterator Find(const QRTPathElement* element);

    const bool _isActive;
    const bool _keepsBook;
    const int _serialToTrack;
    int _lastSerial = 0;
    const QRTPathElement* _tracked = nullptr;
    std::vector<Entry> _entries;
};
