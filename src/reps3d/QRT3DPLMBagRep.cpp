/*
 * Copies, sets and reads the style number that a group holds for each list.
 */
#include "reps3d/QRT3DPLMBagRep.h"

#include <algorithm>

QRT3DPLMBagRep::QRT3DPLMBagRep(const QRT3DPLMBagRep& other) : QRT3DBagRep(other)
{
    std::ranges::copy(other._styles, _styles);
    // Matches the Destroy call in the destructor, which runs for copies too.
    QRTVisPLMRenderingStyleManager::GetManager();
}

void QRT3DPLMBagRep::SetPLMRenderingStyle(unsigned list, unsigned style)
{
    if (list >= std::size(_styles))
        return;
    _styles[list] = style;
    LookChanged();
}

unsigned QRT3DPLMBagRep::GetPLMRenderingStyle(unsigned list) const
{
    return list < std::size(_styles) ? _styles[list] : 0;
}
