#pragma once

class QRTRep;

namespace QRTInternal {

/// A bag, while it adds children that it doesn't hold yet: they need not look for it among their parents, which may be
/// thousands.
class AddingBag
{
public:
    explicit AddingBag(const QRTRep& bag);
    AddingBag(const AddingBag&) = delete;
    AddingBag& operator=(const AddingBag&) = delete;
    ~AddingBag();

    static bool Is(const QRTRep& parent);

private:
    const QRTRep* const _outer;
};

} // namespace QRTInternal
