#pragma once

#include "reps3d/QRTLeafBlock.h"
#include "system/QRTRef.h"

#include <atomic>
#include <cstdint>
#include <vector>

/// What a bag draws when all of it is seen, recorded as a display list would do it, so that a frame takes it in one step.
/// It stands for simple leaves and bags that do nothing but place them. Frames that play it hold it, and it never changes.
class QRTWholeBag
{
public:
    struct Stream
    {
        std::uint32_t number;
        std::vector<std::uint64_t> values;
        std::vector<std::uint32_t> types;

        void Add(std::uint64_t value, std::uint32_t type)
        {
            values.push_back(value);
            types.push_back(type);
        }
    };

    /// Null: something needs a visit of its own.
    static QRTRef<const QRTWholeBag> Make(const QRTLeafBlock& block);

    void AddRef() const { ++_references; }
    void Release() const
    {
        if (--_references == 0)
            delete this;
    }

    const std::vector<Stream>& GetStreams() const { return _streams; }
    const Stream& GetStream(std::uint32_t number) const; ///< one of them
    std::optional<QRTLeafBlock::Last> FindLast(std::uint32_t stream) const;
    const QRTLeafRun* GetLeaves() const { return _leaves.data(); }
    bool LendsLooks() const { return _lendsLooks; }
    std::uint64_t GetThicknesses() const { return _thicknesses; } ///< of lines, a bit each
    int GetDepth() const { return _depth; }                       ///< of matrices in each other

    const QRTLeafBounds& GetBounds() const { return _bounds; } ///< in the frame of the bag's children

private:
    QRTWholeBag() = default;
    ~QRTWholeBag() = default;

    class Recorder;

    std::vector<Stream> _streams;
    std::vector<QRTLeafRun> _leaves;
    std::vector<QRT4x4Matrix> _matrices;
    std::vector<QRTRef<const QRTLeafBlock>> _blocks;
    std::vector<QRTRef<const QRTWholeBag>> _parts;
    QRTLeafBounds _bounds;
    int _depth = 0;
    bool _lendsLooks = false;
    std::uint64_t _thicknesses = 0;
    mutable std::atomic<int> _references = 1;
};
