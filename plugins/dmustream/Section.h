#pragma once

#include "files/QRTVRXContainer.h"
#include "streams/QRTStreamer.h"

#include <string>

namespace QRTInternal {

/// Records of one kind, numbered from 1 on, each behind its size. They stand in streams of their own, else where they are
/// met in the tree's. A damaged one harms no other.
class Section
{
public:
    Section(QRTStreamer& tree, const char* name) : _tree(tree), _name(name) {}

    /// Where a record stands: in which of the streams, and where in it.
    struct Place
    {
        std::uint32_t stream = 0, position = 0;
    };

    template <class Action>
    Place Write(Action write)
    {
        QRTStreamer& stream = Open();
        const int place = static_cast<int>(stream.GetCurrentPosition());
        stream.WriteInt(0, 1);
        const unsigned begin = stream.GetCurrentPosition();
        write(stream);
        stream.WriteIntAt(static_cast<int>(stream.GetCurrentPosition() - begin), place);
        ++_count;
        return {static_cast<std::uint32_t>(_streamCount - 1), static_cast<std::uint32_t>(place)};
    }

    /// The next record to be read is the one there.
    void GoTo(const Place& place)
    {
        _streamCount = static_cast<int>(place.stream);
        _stream = nullptr;
        _count = 0;
        Open().SetCurrentPosition(place.position);
    }

    /// False: there is no such record, or it is damaged.
    template <class Action>
    bool Read(std::uint32_t number, Action read)
    {
        if (_tree.IsCorrupted())
            return false;
        for (;;) {
            QRTStreamer& stream = Open();
            int size = -1;
            stream.ReadInt(size);
            if (stream.IsCorrupted() || size < 0 || !stream.HasBytes(size)) { // there are no more
                stream.SetCorrupted();
                return false;
            }
            const unsigned end = _end = stream.GetCurrentPosition() + static_cast<unsigned>(size);
            const bool isWanted = ++_count >= number || &stream == &_tree;
            if (isWanted)
                read(stream);
            const bool isWhole =
                !stream.IsCorrupted() && stream.GetCurrentPosition() <= end && (_count == number || &stream == &_tree);
            stream.SetCorrupted(false);
            stream.SetCurrentPosition(end);
            if (isWanted)
                return isWhole;
        }
    }

    /// For who reads a record: what later versions added may be missing.
    bool HasMore(const QRTStreamer& stream) const { return stream.GetCurrentPosition() < _end; }

private:
    static constexpr unsigned MostBytes = 1u << 30; ///< positions have a sign

    QRTStreamer& Open()
    {
        if (_stream && (_stream == &_tree || _stream->GetCurrentPosition() < MostBytes))
            return *_stream;
        const std::string name = _streamCount ? _name + '.' + std::to_string(_streamCount) : _name;
        ++_streamCount;
        QRTStreamer* next = _tree.GetStreamer(name.c_str());
        if (!next)
            next = _tree.CreateStreamer(name.c_str());
        if (!next && _tree.GetContainer())
            _tree.SetCorrupted(); // the container should have one
        return *(_stream = next ? next : &_tree);
    }

    QRTStreamer& _tree;
    const std::string _name;
    QRTStreamer* _stream = nullptr;
    std::uint32_t _count = 0;
    unsigned _end = 0; // of the record that is read
    int _streamCount = 0;
};

} // namespace QRTInternal
