#pragma once

#include "system/QRTResult.h"

/// Says whether a session is being captured or replayed, and which behaviour of the past a replay wants. Ordinary
/// programs have the idle one. Everything may be asked from any thread; many callers ask once and keep the answer.
class QRTRecord
{
public:
    static QRTRecord* GetMain(); ///< never null
    static int IsCapture();      ///< 0 or 1
    static int IsReplay();
    static bool IsRecorded() { return IsCapture() || IsReplay(); } ///< one of both: sessions look alike everywhere
    static int RecordMod(); ///< 0 ordinary; 1, 2 journal modes; in 2 the recorder itself asks for drawing

    static HRESULT SetSoftwareRecordLevel(const char* name, int level);
    static HRESULT GetSoftwareRecordLevel(const char* name, int* level); ///< S_FALSE: none recorded, *level stays
    static int GetSoftwareRecordLevel(const char* name); ///< none recorded: the largest int, today's behaviour

    static const char* GetInputFolder();  ///< what a replay brought along; "" without one
    static const char* GetRecordFolder(); ///< where the session is kept; "" without one

    static void SetState(int capture, int replay, int mode = 0); ///< for a harness and for tests
    static void SetFolders(const char* input, const char* record);

private:
    QRTRecord() = default;
};
