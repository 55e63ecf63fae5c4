// A host whose own names are those of the standard library, of the window system, and of classes inside ours.
#if __has_include(<X11/Xlib.h>)
#include <X11/Xlib.h>
#include <X11/Xutil.h>
#endif

#include <list>
#include <vector>
using namespace std;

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
    QRTNotifierTransaction transaction; // ends one of the library's own
}
