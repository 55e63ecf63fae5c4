#pragma once

namespace QRTInternal {

/// Whether a rep's material takes the place of the one that holds above it. Both come with the material inheritance of their
/// rep, see QRTRep::SetMaterialInheritance; 0 above: there is none.
constexpr bool ReplacesMaterial(int own, int above)
{
    constexpr int UnlessInherited = 1, Always = 2;
    return own == Always || (own == UnlessInherited && !above);
}

} // namespace QRTInternal
