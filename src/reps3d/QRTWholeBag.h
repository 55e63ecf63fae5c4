#pragma once

#include "reps3d/QRTLeafBlock.h"
#include "system/QRTRef.h"

#include <atomic>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

struct QRTLeafForm;

/// What a bag draws when all of it is seen, recorded as a display list would do it, so that a frame takes it in one step.
/// It stands for simple leaves and bags that do nothing but place them.
///
/// Where leaves below it only move or change their colour, it gets another version. Frames that play it hold it, and what
/// they hold never changes.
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

    /// Null: something below the bag needs a visit of its own.
    static QRTRef<QRTWholeBag> Make(const QRTLeafBlock& block, const QRTLeafForm& form);

    void AddRef() const { ++_references; }
    void Release() const
    {
        if (--_references == 0)
            delete this;
    }
    bool IsShared() const { return _references > 1; }

    // Only for the packer of the bag, when it has the only reference.
    QRTRef<QRTWholeBag> Clone() const { return QRTRef<QRTWholeBag>::Take(new QRTWholeBag(*this)); }
    void LetGo(); ///< gives up the bag's own block, until the next Update
    /// Makes a new version after something has changed in the block, or in the bags at these places. False: something else is
    /// drawn now, and a new object is needed.
    bool Update(const QRTLeafBlock& block, std::span<const std::uint32_t> changedPlaces, const QRTLeafForm& form);

    std::uint64_t GetNumber() const { return _number; } ///< no other bag ever has this number
    std::uint32_t GetVersion() const { return _version; }
    /// The leaves that have changed since the version before.
    std::span<const QRTLeafRun> GetChanged() const { return _changed; }

    const std::vector<Stream>& GetStreams() const { return _layout->streams; }
    const Stream& GetStream(std::uint32_t number) const; ///< `number` must be one of its streams
    const std::vector<QRTLeafRun>& GetLeaves() const { return _leaves; }
    const std::vector<QRTRef<const QRTWholeBag>>& GetParts() const { return _parts; }
    void AddAllLeaves(std::vector<QRTLeafRun>& leaves) const;     ///< adds the leaves of its parts, too
    std::size_t GetLeafCount() const { return _leafCount; }       ///< the leaves of its parts count, too
    std::uint64_t GetThicknesses() const { return _thicknesses; } ///< the thicknesses of lines, a bit for each
    bool HasMarkers() const { return _hasMarkers; }
    const QRTLayerSet& GetLayers() const { return _layers; }
    int GetDepth() const { return _depth; } ///< how many matrices stand in each other

    const QRTLeafBounds& GetBounds() const { return _bounds; } ///< in the frame of the bag's children

private:
    /// One of the bags that it places.
    struct Child
    {
        std::uint32_t place;
        const QRT4x4Matrix* matrix; // null: none
        bool isPart;                // true: the child is such an object itself, false: it is one block
        std::uint32_t number;       // its number among the parts, or among the leaves
        std::uint64_t streams;      // the streams into which a block draws, a bit for each
    };
    struct Layout // what stays the same from version to version
    {
        std::vector<Stream> streams;
        std::vector<QRT4x4Matrix> matrices;
        std::vector<Child> children;       // ascending
        std::vector<std::uint32_t> leaves; // the numbers of the leaves that belong to the bag itself
        std::uint64_t ownStreams = 0;
    };

    QRTWholeBag() = default;
    QRTWholeBag(const QRTWholeBag& other);
    ~QRTWholeBag() = default;

    class Recorder;
    bool UpdateChild(const Child& child, const QRTLeafBlock::Other& now, const QRTLeafForm& form);
    void Exchange(std::uint32_t leaves, const QRTLeafBlock& block, const QRT4x4Matrix* matrix);

    std::uint64_t _number = 0;
    std::uint32_t _version = 0;
    std::shared_ptr<const Layout> _layout;
    std::vector<QRTLeafRun> _leaves;
    std::vector<QRTRef<const QRTLeafBlock>> _blocks; // the blocks of these leaves
    std::vector<QRTRef<const QRTWholeBag>> _parts;
    std::vector<QRTLeafRun> _changed;
    QRTLeafBounds _bounds;
    QRTLayerSet _layers;
    std::size_t _leafCount = 0;
    int _depth = 0;
    std::uint64_t _thicknesses = 0;
    bool _hasMarkers = false;
    mutable std::atomic<int> _references = 1;
};
