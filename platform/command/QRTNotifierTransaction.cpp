/*
 * Counts the brackets that are open and keeps the objects handed in until the outermost one
 * closes, when each loses one reference. All functions work on one shared state. A separate
 * transaction moves that state aside, starts an empty one with a single open bracket, and puts the
 * old one back at its end.
 */
#include "command/QRTNotifierTransaction.h"

#include "command/Transactions.h"
#include "system/QRTBaseUnknown.h"

#include <utility>

using namespace QRTInternal;

Transactions& Transactions::GetCurrent()
{
    static Transactions& transactions = *new Transactions;
    return transactions;
}

void Transactions::Close()
{
    if (depth == 0)
        return;
    if (depth == 1) { // still open meanwhile: destructors may send and hand in
        // Counts by index and reads the size anew, because a release may hand in more and move the
        // array.
        for (std::size_t i = 0; i < handedIn.size(); ++i)
            handedIn[i]->Release();
        handedIn.clear();
    }
    --depth;
}

SeparateTransaction::SeparateTransaction() : _outer(std::exchange(Transactions::GetCurrent(), {}))
{
    Transactions::GetCurrent().Open();
}

SeparateTransaction::~SeparateTransaction()
{
    Transactions& own = Transactions::GetCurrent();
    own.depth = 1; // brackets that an exception or a careless handler left open end here
    own.Close();
    own = std::move(_outer);
}

void QRTNotifierTransactionMode(int mode, int)
{
    constexpr int Open = -1, Close = 0;
    if (mode == Open)
        Transactions::GetCurrent().Open();
    else if (mode == Close)
        Transactions::GetCurrent().Close();
}

void QRTCleaner::DeleteOnTransactionEnd(QRTBaseUnknown* object)
{
    if (object)
        Transactions::GetCurrent().handedIn.push_back(object);
}
