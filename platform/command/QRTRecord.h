#pragma once

#include "system/QRTResult.h"

/// Tells whether a session is recorded or replayed, and which behaviour of the past a replay wants. In ordinary programs neither
/// happens. Any thread may ask; many callers ask once and keep the answer.
class QRTRecord
{
public:
    static QRTRecord* GetMain(); ///< never null
    static int IsCapture();      ///< 0 or 1
    static int IsReplay();
    /// True while either happens: programs behave alike in both.
    static bool IsRecorded() { return IsCapture() || IsReplay(); }
    /// 0: no journal is kept; 1 and 2: its modes. In mode 2 the recorder asks for drawing itself.
    static int RecordMod();

    static HRESULT SetSoftwareRecordLevel(const char* name, int level);
    /// S_FALSE: no level was recorded, and `level` stays as it is.
    static HRESULT GetSoftwareRecordLevel(const char* name, int* level);
    /// The largest int: no level was recorded, and programs behave as they do today.
    static int GetSoftwareRecordLevel(const char* name);

    static const char* GetInputFolder();  ///< the folder that came with a replay; "" without a replay
    static const char* GetRecordFolder(); ///< the folder in which the session is kept; "" if it isn't recorded

    static void SetState(int capture, int replay, int mode = 0); ///< for a harness and for tests
    static void SetFolders(const char* input, const char* record);

private:
    QRTRecord() = default;
};
