// A host whose own names are those of the standard library, of the window system, of other libraries, and of classes inside ours.
#if __has_include(<X11/Xlib.h>)
#include <X11/Xlib.h>
#include <X11/Xutil.h>
#endif

#include <list>
#include <stack>
#include <vector>
using namespace std;

struct GUID // as modellers have it
{
    unsigned long number;
};

#include "for-hosts.h"

#include <cstdlib>

struct Transactions
{
    void Close();
};

void Transactions::Close()
{
    std::abort(); // not ours to call
}

int main()
{
    const list<int> numbers;
    const stack<GUID> identifiers;
    QRTNotifierTransaction transaction; // ends one of the library's own
    return static_cast<int>(numbers.size() + identifiers.size());
}
