/*
 * Makes passes from the names of their classes: EnterPass fills or clears a table of makers, and
 * MakeEnteredPass calls the one it finds or returns null.
 */
#include "frames/EnteredPasses.h"

#include <map>
#include <string>

namespace QRTInternal {

namespace {

std::map<std::string, PassMaker, std::less<>>& GetMakers()
{
    // The map is never deleted, so it can still be used while other static objects are being
    // destroyed.
    static auto& makers = *new std::map<std::string, PassMaker, std::less<>>; // static initialisers may enter some
    return makers;
}

} // namespace

void EnterPass(const char* className, PassMaker make)
{
    if (make)
        GetMakers()[className] = make;
    else
        GetMakers().erase(className);
}

bool IsPassEntered(const char* className)
{
    return GetMakers().contains(className);
}

QRTPass* MakeEnteredPass(const char* className, QRTSupport* support, const char* name, int number)
{
    const auto maker = GetMakers().find(className);
    return maker == GetMakers().end() ? nullptr : maker->second(support, name, number);
}

} // namespace QRTInternal
