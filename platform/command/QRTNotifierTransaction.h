#pragma once

class QRTBaseUnknown;

/// Marks where the handling of one input begins (-1) and ends (0). Such pairs may stand in each other; what is sent within lives
/// until the outermost one ends. An end without a beginning does nothing. The application's loop puts such a pair around each
/// thing that it does.
void QRTNotifierTransactionMode(int mode, int = 0);

/// Marks the beginning when it is made, and the end when it is destroyed.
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
    /// Releases one reference of the object when the outermost pair ends, in the order of the calls. Destructors may hand in more
    /// objects, which are released then, too. Outside of any pair an object waits until the next one ends, or the loop ends its
    /// turn: so a sender hands in its notification right before it sends it. Null is ignored.
    static void DeleteOnTransactionEnd(QRTBaseUnknown* object);
};
