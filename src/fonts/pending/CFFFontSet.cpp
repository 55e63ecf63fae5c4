// Stands in until the class is there; then the build leaves this file out.
#include "fonts/CFFFontSet.h"

std::unique_ptr<CFFFontSet> CFFFontSet::Read(FontBytes)
{
    return nullptr;
}
int CFFFontSet::GetStandardStemWidth() const
{
    return -1;
}
