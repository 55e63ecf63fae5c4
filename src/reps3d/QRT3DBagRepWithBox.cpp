#include "reps3d/QRT3DBagRepWithBox.h"

#include <algorithm>

void QRT3DBagRepWithBox::SetBoundingBox(float* box)
{
    if (!box) {
        DropBox();
        return;
    }
    GetBoundingElement(); // reps below that are marked already would not tell of their next change
    std::copy_n(box, 6, _box.emplace().begin());
}

void QRT3DBagRepWithBox::SetInvalid()
{
    QRT3DBagRep::SetInvalid();
    DropBox();
}

void QRT3DBagRepWithBox::ChildChanged(QRTRep& child)
{
    QRT3DBagRep::ChildChanged(child);
    DropBox();
}

void QRT3DBagRepWithBox::DropBox()
{
    _changeCount += _box.has_value();
    _box.reset();
    _parts.clear();
}
