#pragma once

#include "reps3d/QRTWholeBag.h"
#include "system/QRTRef.h"

#include <cstdint>
#include <utility>
#include <vector>

class QRT3DBagRep;
class QRTRep;
struct QRTLeafBlock;

/// Makes the block of a bag's simple leaves and keeps it up to date. What changed is noted, and looked at when somebody
/// asks for the block: leaves that move, or are hidden or highlighted for a while, leave all others as they are.
class QRTLeafPacker
{
public:
    QRTLeafPacker() = default;
    QRTLeafPacker(const QRTLeafPacker&) = delete;
    QRTLeafPacker& operator=(const QRTLeafPacker&) = delete;
    ~QRTLeafPacker() { Forget(); }

    /// Both hold until something below the bag changes; who keeps them longer holds a reference.
    const QRTLeafBlock& GetBlock(const QRT3DBagRep& bag);
    const QRTWholeBag* GetWhole(const QRT3DBagRep& bag); ///< null: some of it needs a visit of its own

    bool IsResting() { return std::exchange(_isResting, true); } ///< nothing changed since somebody asked last
    void Prefetch() const                                        ///< it is asked for soon
    {
        constexpr int CacheLine = 64; // what a frame reads first lies in two of them
        __builtin_prefetch(_block);
        __builtin_prefetch(reinterpret_cast<const char*>(_block) + CacheLine);
    }
    void Note(QRTRep& child, bool isLook); ///< else only its bounds or its place
    void Forget();                         ///< children came or went

private:
    struct Change
    {
        QRTRep* child;
        bool isLook;
    };
    class Builder;

    bool Update(const QRT3DBagRep& bag);

    void ForgetWhole();

    QRTLeafBlock* _block = nullptr;
    QRTRef<const QRTWholeBag> _whole;
    bool _isWholeKnown = false, _isResting = false;
    std::vector<Change> _changes; // since the block was made
};
