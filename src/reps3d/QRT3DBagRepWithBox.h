#pragma once

#include "reps3d/QRT3DBagRep.h"

#include <array>
#include <optional>
#include <utility>
#include <vector>

/// A bag that remembers a box round its content, for passes that would have to measure all of it: the lowest corner, then
/// the highest one. The next change of the content drops the box.
class QRT3DBagRepWithBox : public QRT3DBagRep
{
    QRTDeclareClass(QRT3DBagRepWithBox, QRT3DBagRep)
    friend class QRTDmuAccess;

public:
    QRT3DBagRepWithBox() = default;
    static QRT3DBagRepWithBox* CreateRep() { return new QRT3DBagRepWithBox; }

    void SetBoundingBox(float* box); ///< six floats, which are copied; null: none
    float* GetBoundingBox() { return _box ? _box->data() : nullptr; }
    struct Part ///< some of the content. It lies within both
    {
        std::array<float, 6> box;
        QRTMathPointf center; // of a sphere
        float radius;
    };
    void SetParts(std::vector<Part> parts) { _parts = std::move(parts); } ///< they go with the box
    const std::vector<Part>& GetParts() const { return _parts; }
    unsigned CountChanges() const { return _changeCount; } ///< how often it had a box that was dropped

    void SetInvalid() override;
    void ChildChanged(QRTRep& child) override;

private:
    void DropBox();

    std::optional<std::array<float, 6>> _box;
    std::vector<Part> _parts;
    unsigned _changeCount = 0;
};
