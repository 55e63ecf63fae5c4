#pragma once

#include "basics/list.h"
#include "reps2d/QRTSheetPage.h"
#include "system/QRTRef.h"

#include <cstdint>
#include <span>
#include <vector>

class QRT2DBagRep;
class QRTRep;
class QRTSupport;

/// Makes the pages of a bag and keeps them up to date. What changed is noted, and looked at when somebody asks for the
/// pages: a child that changes costs its page alone.
class QRTSheetPacker
{
public:
    /// What pages follow from, beside the scene.
    struct Conditions
    {
        float toleranceScale = 1;
        std::uint64_t letteredLineTypes = 0; ///< a bit for each line type that is made of letters
        int accuracyMode = 0;
        float accuracy = 0;
        bool hasScreenLetters = false; ///< before the first window nobody knows them

        bool operator==(const Conditions&) const = default;
    };
    /// A page, or children that need a visit of their own.
    struct Section
    {
        std::uint32_t first, count; ///< among the children
        QRTRef<const QRTSheetPage> page;
        bool isStale = false;
    };

    /// They hold until something below the bag changes.
    std::span<const Section> GetSections(const QRT2DBagRep& bag, const Conditions& conditions,
                                         const QRTSupport& support);

    /// The same for picks, which take pages as the last frame did. Empty: there was none.
    std::span<const Section> GetDrawnSections(const QRT2DBagRep& bag, const QRTSupport& support)
    {
        return _sections.empty() ? std::span<const Section>() : GetSections(bag, _conditions, support);
    }

    void Note(const QRTRep& child);                    ///< known by its address: it may have left since
    void NoteChildren() { _areChildrenKnown = false; } ///< some came, went or moved

private:
    class Builder;

    void Forget();
    void Follow(std::span<QRTRep* const> now);
    void MarkStale(const QRTList<QRTRep>& children);
    bool MarkWhereChanged();
    void Renew(const QRT2DBagRep& bag, const QRTSupport& support);

    Conditions _conditions;
    std::vector<QRTRep*> _children; // as the sections were cut
    std::vector<Section> _sections;
    std::vector<const QRTRep*> _changed;
    bool _areChildrenKnown = false;
    std::size_t _changesSeen = 0; // of primitives
};
