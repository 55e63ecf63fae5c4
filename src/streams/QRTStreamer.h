#pragma once

#include "basics/QRTVisHashTable.h"
#include "looks/QRTGraphicAttributeSet.h"
#include "streams/StreamVersions.h"
#include "system/QRTResult.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>
#include <memory>
#include <new>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

class QRTMappingOperator;
class QRTRep;
class QRTStream;
class QRTStreamerClassNames;
class QRTVRXContainer;
class QRTVizUVRStreamOptions;

namespace QRTInternal {
class BodyLoader;
}

/// The binary stream in which every scene is kept. Reps, primitives, materials, matrices and bounding elements write
/// themselves into one and read themselves back.
///
/// A stream is a buffer in memory, or stands on a stream of a storage and then either writes straight through to it or
/// holds all of it in memory. It can be read from its start as soon as it is written. It belongs to one thread at a time.
///
/// Values are written in the byte order of this machine; a reader of foreign bytes reverses them (SetConversion). The
/// version (StreamVersions.h) chooses between old and new forms, for the writer as for the reader.
///
/// Reading never fails half-way: what passes the end, or cannot be true, marks the stream corrupted and reads as zeros.
/// Whoever reads asks IsCorrupted at the end. Counts below 0 are refused.
class QRTStreamer
{
public:
    QRTStreamer();                       ///< an empty stream in memory
    explicit QRTStreamer(int size);      ///< the same, with room for `size` bytes
    QRTStreamer(void* buffer, int size); ///< on the caller's bytes, which stay the caller's. Who writes more than
                                         ///< they hold gives a block of malloc, or null, and takes GetBuffer back
    QRTStreamer(QRTStream* file, const char* name, int write); ///< takes `file` over; write: 1 writes straight through,
                                                               ///< 0 reads it as it is asked for, or gathers a new one
                                                               ///< in memory until Commit
    QRTStreamer(const QRTStreamer&) = delete;
    QRTStreamer& operator=(const QRTStreamer&) = delete;
    virtual ~QRTStreamer();

    /// Every byte written passes here. Throws QRTResourceError when memory ends, or at 4 GB.
    virtual void WriteData(const void* data, std::int64_t size);
    virtual void PushStat(const char* /*name*/) {} ///< around named items, for streams that keep statistics
    virtual void PopStat() {}
    void ReadData(void* data, std::int64_t size);

    /// Asked before memory is taken for a count that was read: without so much left, the stream is corrupted.
    bool HasBytes(std::int64_t size);
    bool HasIndices(int count) { return HasIndices(count, _vertexCount); }

    // Buffer and file
    HRESULT SetBuffer(char* buffer, int size); ///< the caller's bytes become the contents
    void ResetBuffer();                        ///< empty, without memory
    void Reset();                              ///< back to the start, to read or write once more
    HRESULT SetMinSize(int size);              ///< room for `size` bytes at once
    HRESULT Commit(); ///< ends writing: everything is in the file, which is closed. Who wrote through is empty then
    HRESULT MakeStandalone();                   ///< lets go of the file; the contents stay, in memory
    char* GetBuffer() const { return _buffer; } ///< null as long as a file is read
    unsigned GetLength() const { return _length; }
    const char* GetName() const { return _name ? _name->c_str() : nullptr; }
    QRTStream* GetStream() const { return _file; }
    int IsBufferAllocated() const { return _ownsBuffer; } ///< 1: the stream frees it, with free
    int Compress() { return 0; }
    int Decompress() { return 0; }

    // Position
    HRESULT SetCurrentPosition(unsigned position); ///< past the end nothing moves, and the answer is S_OK
    HRESULT Advance(int bytes);                    ///< likewise
    unsigned GetCurrentPosition() const { return _position; }

    // Version and state
    int GetCurrentVersion() const { return _version; }
    void SetCurrentVersion(int version) { _version = version; }
    void SetConversion(unsigned char on) { _swapsBytes = on & 1; } ///< the bytes come from the other byte order
    unsigned char GetConversion() const { return _swapsBytes; }
    void SetBEStatus(short on) { _boundingElementsInvalid = on & 1; } ///< every bounding element is written as invalid
    short GetBEStatus() const { return _boundingElementsInvalid; }
    int IsCorrupted() const { return _corrupted; }
    void SetCorrupted(bool on = true) { _corrupted = on; }           ///< false: for who steps over one damaged record
    void SetLightDataStreaming(unsigned on) { _lightData = on & 1; } ///< primitives write and read their geometry
    unsigned LightDataStreaming() const { return _lightData; }
    void SetLightSceneGraph(unsigned on) { _lightSceneGraph = on & 1; }
    unsigned LightSceneGraph() const { return _lightSceneGraph; }
    void SetBodyLoader(QRTInternal::BodyLoader* loader)
    {
        _bodyLoader = loader;
    }                                                                      ///< for light forms; stays the caller's
    QRTInternal::BodyLoader* GetBodyLoader() const { return _bodyLoader; } ///< null: nobody brings their bodies

    // Compact forms, chosen before the first value. Packed integers, indices as bits, WriteBits and single unit vectors need
    // booleans as bits too: without them a bit is written as a byte, which no reader takes for one.
    static constexpr int PackedIntegers = 1;
    static constexpr int AttributeTable = 2;
    static constexpr int IndicesAsBits = 4;
    static constexpr int BooleansAsBits = 8;
    void SetCompressionFlags(int flags) { _compression = flags; }
    int GetCompressionFlags() const { return _compression; }

    // Neighbours: other streams of the same file, and what travels with this one. Nothing of it is owned.
    void SetContainer(QRTVRXContainer* container) { _container = container; }
    QRTVRXContainer* GetContainer() const { return _container; }
    QRTStreamer* CreateStreamer(const char* name); ///< with our compact forms; null without a container
    QRTStreamer* GetStreamer(const char* name);
    void SetUVR(QRTVizUVRStreamOptions* options) { _uvOptions = options; }
    QRTVizUVRStreamOptions* GetUVR() const { return _uvOptions; }
    void PushMappingOperator(QRTMappingOperator* mapping) { _mappings.push_back(mapping); }
    void PopMappingOperator();
    QRTMappingOperator* GetCurrentMappingOperator() const { return _mappings.empty() ? nullptr : _mappings.back(); }

    /// Scratch memory, kept for the next caller and freed with the stream.
    void* CreateTemporaryBuffer(unsigned size);
    void ReleaseTemporaryBuffer(void* buffer);

    // Numbers. "Long" is a 32-bit value as it stands; "Int" and "UInt" are compact: one byte below 255.
    void WriteChar(char value) { WriteValues(&value, 1); }
    void WriteUChar(unsigned char value) { WriteValues(&value, 1); }
    void WriteShort(short value) { WriteValues(&value, 1); }
    void WriteUShort(unsigned short value) { WriteValues(&value, 1); }
    void WriteLong(int value) { WriteValues(&value, 1); }
    void WriteULong(unsigned value) { WriteValues(&value, 1); }
    void OldWriteInt(int value) { WriteValues(&value, 1); }
    void OldWriteUInt(unsigned value) { WriteValues(&value, 1); }
    void WriteFloat(float value) { WriteValues(&value, 1); }
    void WriteDouble(double value) { WriteValues(&value, 1); }
    void WriteInt(int value, int forceLong = 0); ///< forceLong: five bytes, a place for WriteIntAt
    void WriteUInt(unsigned value);
    void WriteIntAt(int value, int position); ///< where a WriteInt(0, 1) began
    void WriteString(const char* text);

    void ReadChar(char& value) { ReadValues(&value, 1); }
    void ReadUChar(unsigned char& value) { ReadValues(&value, 1); }
    void ReadShort(short& value) { ReadValues(&value, 1); }
    void ReadUShort(unsigned short& value) { ReadValues(&value, 1); }
    void ReadLong(int& value) { ReadValues(&value, 1); }
    void ReadULong(unsigned& value) { ReadValues(&value, 1); }
    void OldReadInt(int& value) { ReadValues(&value, 1); }
    void OldReadUInt(unsigned& value) { ReadValues(&value, 1); }
    void ReadFloat(float& value) { ReadValues(&value, 1); }
    void ReadDouble(double& value) { ReadValues(&value, 1); }
    void ReadInt(int& value);
    void ReadUInt(unsigned& value);
    void ReadString(char*& text); ///< never null; the caller calls delete[]

    // Arrays of plain values
    void WriteChar(const char* values, int count) { WriteValues(values, count); }
    void WriteUChar(const unsigned char* values, int count) { WriteValues(values, count); }
    void WriteShort(const short* values, int count) { WriteValues(values, count); }
    void WriteUShort(const unsigned short* values, int count) { WriteValues(values, count); }
    void WriteInt(const int* values, int count) { WriteValues(values, count); }
    void WriteFloat(const float* values, int count) { WriteValues(values, count); }
    void WriteDouble(const double* values, int count) { WriteValues(values, count); }

    void ReadChar(char* values, int count) { ReadValues(values, count); }
    void ReadUChar(unsigned char* values, int count) { ReadValues(values, count); }
    void ReadShort(short* values, int count) { ReadValues(values, count); }
    void ReadUShort(unsigned short* values, int count) { ReadValues(values, count); }
    void ReadInt(int* values, int count) { ReadValues(values, count); }
    void ReadFloat(float* values, int count) { ReadValues(values, count); }
    void ReadDouble(double* values, int count) { ReadValues(values, count); }

    // Bits, of a stream with BooleansAsBits
    void WriteBit(unsigned char bit);
    void WriteBits(unsigned value, unsigned char count); ///< the `count` lowest bits
    void WriteBoolean(unsigned char value);              ///< 0 or 1, as a bit or as a byte
    unsigned char ReadBit();
    void ReadBits(unsigned& value, unsigned char count);
    unsigned char ReadBoolean();
    int ReadPackedInt(unsigned max); ///< as many bits as `max` takes

    // Indices, as narrow as the number of vertices allows. Both sides set the same number first.
    void SetNumberOfVertices(int count);
    int GetNumberOfVertices() const { return _vertexCount; }
    bool HoldsIndex(unsigned index) const; ///< packc writes all of it
    void packc(int index) { WriteIndex(index, _vertexCount); }
    void packc(const unsigned* indices, int count) { WriteIndices(indices, count, _vertexCount); }
    void unpackc(int& index) { index = ReadIndex(_vertexCount); }
    void unpackc(unsigned char* indices, int count, int factor); ///< each multiplied by `factor`
    void unpackc(unsigned short* indices, int count, int factor);
    void unpackc(unsigned* indices, int count, int factor);

    void WriteAttribute(const QRTGraphicAttributeSet& attribute);
    void ReadAttribute(QRTGraphicAttributeSet& attribute);

    // Arrays of points, normals and texture coordinates: three floats each, `count` is the number of floats.
    void WriteVerticesArray(const float* vertices, int count);
    void ReadVerticesArray(float* vertices, int count);
    void WriteNormalsArray(const float* normals, int count);
    void ReadNormalsArray(float* normals, int count);
    void WriteTexturesArray(const float* coordinates, int count);
    void ReadTexturesArray(float* coordinates, int count, int dimension); ///< the dimension is a ReadChar before it

    // Unit vectors, of a stream with BooleansAsBits
    void EncodeNormal(const float* normal);
    void DecodeNormal(float* normal);
    void DecodeNormal(short* normal); ///< in units of 1/32767
    void EncodePolarVector(const float* vector);
    void DecodePolarVector(float* vector);
    void EncodePolarVectors(unsigned count, const float* vectors);
    void DecodePolarVectors(unsigned count, void* packed); ///< two 16-bit angles each, then a byte each, still
                                                           ///< coded as DecodePolarVectors35 takes them
    void ReadBoundingPrimitive(float* a, float* b, float* c, float& d); ///< three floats each and one

    // Class names of reps. From version 1100600 on they are one byte.
    HRESULT WriteClassName(const char* name); ///< E_FAIL: the class has no byte, nothing is written
    char* ReadClassName(int& allocated);      ///< allocated 1: the caller calls delete[]; null: no such class
    void ReadClassName(char*& name);          ///< always a copy for delete[]; untouched when there is no such class

    // Objects that several others refer to are written once, and by their index from then on.
    int RegisterObject(void* object); ///< its new index
    int FindIndex(void* object);      ///< -1: not registered
    int IsValidIndex(int index);      ///< 1: read already. 0: its record follows, for AddMultiRefObject
    /// What a shared object is. The file chooses the index: one that leads to something else is damage.
    enum SharedKind { AnyObject, SharedMaterial, SharedTexture };
    /// `held` lives as long as the stream: with it the object does so too, also when whoever read it first is gone.
    void AddMultiRefObject(void* object, int index, SharedKind kind = AnyObject, std::shared_ptr<void> held = nullptr);
    void* GetMultiRefObject(int index, SharedKind kind = AnyObject); ///< null: none there, or of another kind

    // Save classes of a rep's tree: 0 only lines and points, 1 other content, 2 both.
    int PreProcessVRX(QRTRep* rep);      ///< works them out, for the writer that comes next; 0
    std::int64_t RepToSave(QRTRep* rep); ///< 1 for a rep that was not there

    /// The value of `source` (null: `value` itself) with its bytes reversed.
    template <class T>
    static void Convert(T& value, const void* source = nullptr);
    static void ConvertShort(short& value) { Convert(value); }
    static void ConvertUShort(unsigned short& value) { Convert(value); }
    static void ConvertInt(int& value) { Convert(value); }
    static void ConvertUInt(unsigned& value) { Convert(value); }
    static void ConvertLong(int& value) { Convert(value); }
    static void ConvertULong(unsigned& value) { Convert(value); }
    static void ConvertFloat(float& value) { Convert(value); }
    static void ConvertDouble(double& value) { Convert(value); }

    static QRTStreamerClassNames* _classNames;

private:
    struct TemporaryBuffer
    {
        std::unique_ptr<char[]> memory;
        unsigned size;
        bool used;
    };

    QRTStreamer* ShareFormsWith(QRTStreamer* child) const;

    // Buffer and file
    void Grow(std::uint64_t end);
    bool ReadFile(char* data, std::uint64_t size);
    bool Load();
    HRESULT CloseFile();
    void BeginReading();
    std::uint64_t GetBytesLeft() const { return _length - std::min(_position, _length); }
    void Overwrite(std::uint64_t position, unsigned value);
    void ForgetTables();
    void ForgetContents();

    template <class T>
    void WriteValues(const T* values, std::int64_t count)
    {
        WriteData(values, count * std::int64_t{sizeof(T)});
    }
    template <class T>
    void ReadValues(T* values, std::int64_t count)
    {
        ReadData(values, count * std::int64_t{sizeof(T)});
        if constexpr (sizeof(T) > 1)
            if (_swapsBytes && values)
                for (std::int64_t i = 0; i < count; ++i)
                    Convert(values[i]);
    }

    void AddAttribute(const QRTGraphicAttributeSet& attribute);
    bool Uses(int compactForm) const { return _compression & compactForm; }
    void AppendBits(unsigned value, unsigned count);
    void PutWaitingBits();
    void WriteSizedInt(unsigned value, int forceLong);
    unsigned ReadSizedInt();
    int IndexBytes(int vertexCount) const;
    bool HasIndices(int count, int vertexCount);
    void WriteIndices(const unsigned* indices, int count, int vertexCount);
    template <class Index>
    void ReadIndices(Index* indices, int count, int factor, int vertexCount);
    void WriteIndex(int index, int vertexCount);
    int ReadIndex(int vertexCount);

    void WriteNormalsByHemisphere(const float* normals, int normalCount);
    void WriteNormalsByAxis(const float* normals, int normalCount);
    bool ReadNormalsByHemisphere(float* normals, int normalCount);
    bool ReadNormalsByAxis(float* normals, int normalCount);
    unsigned char ReadNormalCode(short& a, short& b);
    bool ReadCodedVertices(float* vertices, int vertexCount);

    /// Room in one of the arrays below, which only grow.
    template <class T>
    static T* Scratch(std::vector<T>& values, std::int64_t count)
    {
        try {
            if (values.size() < static_cast<std::uint64_t>(count))
                values.resize(count);
        } catch (const std::bad_alloc&) {
            ThrowOutOfMemory();
        }
        return values.data();
    }
    [[noreturn]] static void ThrowOutOfMemory();

    char* _buffer = nullptr;
    std::uint32_t _length = 0, _capacity = 0, _position = 0;
    QRTStream* _file = nullptr;
    std::optional<std::string> _name;

    std::int32_t _version;
    std::int32_t _compression = 0;
    bool _ownsBuffer = false;
    bool _writesThrough = false;
    bool _readsThrough = false; // a window moves along the file
    std::vector<char> _window;
    std::uint32_t _windowBegin = 0;
    bool _writeFailed = false;  // something could not be put in its place; Commit tells
    bool _rewindPending = true; // the first read starts at the first byte
    bool _swapsBytes = false;
    bool _corrupted = false;
    bool _boundingElementsInvalid = false;
    bool _lightData = true;
    bool _lightSceneGraph = false;

    std::uint32_t _bitWord = 0, _bitWordPosition = 0;
    unsigned _bitsLeft = 0;                              // of the current word of bits
    bool _bitsWait = false;                              // the word in its place lacks some of them
    std::unordered_map<unsigned, unsigned> _packedLongs; // reserved ones: where each began, and where its value stands
    std::int32_t _vertexCount = 0;
    std::vector<QRTGraphicAttributeSet> _attributes;
    std::unordered_map<std::uint64_t, int> _attributeIndices; // by both words

    std::vector<float> _floats; // reused by the arrays
    std::vector<short> _shorts;
    std::vector<unsigned char> _bytes;
    std::vector<TemporaryBuffer> _temporaryBuffers;

    struct SharedObject
    {
        void* object = nullptr;
        SharedKind kind = AnyObject;
        std::shared_ptr<void> hold = nullptr; // of those that are counted
    };
    std::vector<SharedObject> _sharedObjects;
    std::unordered_map<void*, int> _sharedIndices; // of the objects that were registered
    QRTVisHashTable _saveClasses;
    QRTVRXContainer* _container = nullptr;
    QRTVizUVRStreamOptions* _uvOptions = nullptr;
    QRTInternal::BodyLoader* _bodyLoader = nullptr;
    std::vector<QRTMappingOperator*> _mappings;
};

template <class T>
void QRTStreamer::Convert(T& value, const void* source)
{
    if (source)
        std::memcpy(&value, source, sizeof(T));
    if constexpr (sizeof(T) == 2)
        value = std::bit_cast<T>(__builtin_bswap16(std::bit_cast<std::uint16_t>(value)));
    else if constexpr (sizeof(T) == 4)
        value = std::bit_cast<T>(__builtin_bswap32(std::bit_cast<std::uint32_t>(value)));
    else
        value = std::bit_cast<T>(__builtin_bswap64(std::bit_cast<std::uint64_t>(value)));
}
