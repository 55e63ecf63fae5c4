/*
 * Keeps one bag per thread as the adding one; nested objects restore the outer bag when they end.
 */
#include "foundation/AddingBag.h"

#include <utility>

namespace QRTInternal {

static thread_local const QRTRep* adding = nullptr;

AddingBag::AddingBag(const QRTRep& bag) : _outer(std::exchange(adding, &bag)) {}

AddingBag::~AddingBag()
{
    adding = _outer;
}

bool AddingBag::Is(const QRTRep& parent)
{
    return adding == &parent;
}

} // namespace QRTInternal
