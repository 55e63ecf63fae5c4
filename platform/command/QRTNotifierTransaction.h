#pragma once

class QRTBaseUnknown;

/// A bracket around the handling of one input: what is sent inside it lives until the outermost one closes. -1 opens,
/// 0 closes; a close without an open does nothing. The application's loop opens one around each thing that it does.
void QRTNotifierTransactionMode(int mode, int = 0);

/// The same for a scope.
class QRTNotifierTransaction
{
public:
    QRTNotifierTransaction() { QRTNotifierTransactionMode(-1); }
    QRTNotifierTransaction(const QRTNotifierTransaction&) = delete;
    QRTNotifierTransaction& operator=(const QRTNotifierTransaction&) = delete;
    ~QRTNotifierTransaction() { QRTNotifierTransactionMode(0); }
};

struct QRTCleaner
{
    /// Gives up one reference; null is ignored. Objects go in the order handed in, and what their destructors hand in
    /// goes with them. Handed in outside any bracket, an object waits for the next outermost close or the end of the
    /// loop's turn: so a sender hands in its notification right before it sends it.
    static void DeleteOnTransactionEnd(QRTBaseUnknown* object);
};
