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
    /// What decides how pages look, beside the scene.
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
        std::uint32_t first, count; ///< the places of its children in the bag
        QRTRef<const QRTSheetPage> page;
        bool isStale = false;
    };

    /// The answer holds until something below the bag changes.
    std::span<const Section> GetSections(const QRT2DBagRep& bag, const Conditions& conditions,
                                         const QRTSupport& support);

    /// Answers the sections for picks, which take pages as the last frame drew them. Empty: no frame drew any.
    std::span<const Section> GetDrawnSections(const QRT2DBagRep& bag, const QRTSupport& support)
    {
        return _sections.empty() ? std::span<const Section>() : GetSections(bag, _conditions, support);
    }

    /// Notes a child that has changed. Only its address counts: it may have left the bag since.
    void Note(const QRTRep& child);
    void NoteChildren() { _areChildrenKnown = false; } ///< call it when children came, went or moved

private:
    class Builder;

    void Forget();
    void Follow(std::span<QRTRep* const> now);
    void MarkStale(const QRTList<QRTRep>& children);
    bool MarkWhereChanged();
    void Renew(const QRT2DBagRep& bag, const QRTSupport& support);

    Conditions _conditions;
    std::vector<QRTRep*> _children; // the children for which the sections were made
    std::vector<Section> _sections;
    std::vector<const QRTRep*> _changed;
    bool _areChildrenKnown = false;
    std::size_t _changesSeen = 0; // how many changes of primitives were taken into account
};
