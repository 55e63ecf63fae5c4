#pragma once

#include "reps3d/QRT3DBagRep.h"

#include <array>
#include <optional>
#include <utility>
#include <vector>

/// A group that remembers a box round its content, so that nobody has to measure it again. The next change of the content removes
/// the box.
class QRT3DBagRepWithBox : public QRT3DBagRep
{
    QRTDeclareClass(QRT3DBagRepWithBox, QRT3DBagRep)
    friend class QRTDmuAccess;

public:
    QRT3DBagRepWithBox() = default;
    static QRT3DBagRepWithBox* CreateRep() { return new QRT3DBagRepWithBox; }

    /// x, y and z of the lowest corner, then of the highest one. They are copied. Null removes the box.
    void SetBoundingBox(float* box);
    float* GetBoundingBox() { return _box ? _box->data() : nullptr; }
    struct Part ///< a part of the content, which lies within a box and a sphere
    {
        std::array<float, 6> box;
        QRTMathPointf center; // of a sphere
        float radius;
    };
    void SetParts(std::vector<Part> parts) { _parts = std::move(parts); } ///< they are removed with the box
    const std::vector<Part>& GetParts() const { return _parts; }
    unsigned CountChanges() const { return _changeCount; } ///< how often a change has removed the box

    void SetInvalid() override;
    void ChildChanged(QRTRep& child) override;

private:
    void DropBox();

    std::optional<std::array<float, 6>> _box;
    std::vector<Part> _parts;
    unsigned _changeCount = 0;
};
