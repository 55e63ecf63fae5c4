#pragma once

#include <cstddef>
#include <vector>

namespace QRTInternal {

/// Whether a primitive may lie on the page of a sheet, which keeps what it draws. Primitives can be changed without their
/// rep: the page hears of it once, and from then on such a primitive is drawn anew in every frame.
class PageMark
{
public:
    PageMark() = default;
    PageMark(const PageMark&) {} // the copy lies on no page yet
    PageMark& operator=(const PageMark&) { return *this; }

    bool LieOnPage() const ///< false: it is drawn by itself
    {
        _liesOnPage = !_isLively;
        return _liesOnPage;
    }
    void NoteChange(const void* primitive)
    {
        if (_liesOnPage && !_isLively)
            Tell(primitive);
        _isLively |= _liesOnPage;
    }

    void NoteOtherPicks(const void* primitive) const ///< it looks as before
    {
        if (_liesOnPage)
            Tell(primitive);
    }

    /// Gives the primitives that were changed since the last call. `count` remembers how many there were.
    static void GetChanged(std::size_t& count, std::vector<const void*>& primitives);

private:
    static void Tell(const void* primitive);

    mutable bool _liesOnPage = false;
    bool _isLively = false;
};

} // namespace QRTInternal
