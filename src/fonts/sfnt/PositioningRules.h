#pragma once

#include "fonts/sfnt/FontBytes.h"

#include <vector>

struct GPOSInfo;

namespace QRTInternal {

/// What the table "GPOS" says about the characters of a script, as far as texts here follow it: moves of single glyphs and
/// of pairs. Rules for classes of glyphs are left out; fonts that have them are kerned by their table of pairs.
class PositioningRules
{
public:
    /// The rules stay in the table, which must outlive them.
    PositioningRules(const FontBytes& table, const char* script);

    bool HasScript() const { return _hasScript; } ///< else its characters stand as they are

    /// Adds the moves for two neighbours. True: they are kerned.
    bool Apply(int first, int second, GPOSInfo& firstInfo, GPOSInfo& secondInfo) const;

private:
    struct Lookup
    {
        int type;
        bool isKerning;
        std::vector<FontBytes> rules;
    };

    void AddLookups(const FontBytes& feature, const FontBytes& lookups, bool isKerning);

    bool _hasScript = true;
    std::vector<Lookup> _lookups;
    int _stepsLeft = 10000; // more than any font needs; a damaged one would never end
};

} // namespace QRTInternal
