#pragma once

#include "fonts/QRT2DGeomTextLists.h"
#include "threads/QRTMutex.h"

#include <deque>
#include <map>
#include <tuple>

class QRTFont;

namespace QRTInternal {

/// Outlines of letters by number, for all contexts. Whoever makes a page enters its letters; drawing threads read them
/// without a lock on the font.
class LetterTable
{
public:
    static LetterTable& Get();

    std::uint32_t Enter(QRTFont& font, char16_t code, bool asStrokes); ///< the same number each time
    void Forget(const QRTFont& font); ///< it ends: another one may come to lie where it was
    std::uint32_t GetCount() const;
    const QRT2DGeomTextPolylineList& GetOutline(std::uint32_t number) const; ///< stays where it is

private:
    mutable QRTMutex _mutex;
    std::map<std::tuple<const QRTFont*, char16_t, bool>, std::uint32_t> _numbers;
    std::deque<QRT2DGeomTextPolylineList> _outlines;
};

} // namespace QRTInternal
