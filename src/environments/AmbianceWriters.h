/*
 * Provides the three kinds of Io that a walk over an ambiance can be given: one puts values into a
 * preference store, one builds source text, one reads a store back. The store writer and the
 * reader share a key that grows with each level and shrinks after it; the source writer treats the
 * name of the variable being filled in the same way. The types that the reader asks for have to
 * match those that the store writer puts there.
 */
#pragma once

#include "looks/QRTVisColor.h"
#include "looks/QRTVisColorf.h"
#include "mathematics/QRTMathDirection.h"
#include "mathematics/QRTMathPoint.h"
#include "system/QRTSysPreferenceRepository.h"

#include <algorithm>
#include <cmath>
#include <string>

namespace QRTInternal {

// Both write the same walk over an ambiance: one as values under dotted keys, one as source text that makes it again.
// A value without a member is for the store alone; a record is a variable of the source, whose name comes back.

/// A place among the keys of a store.
class AmbianceStorePlace
{
public:
    AmbianceStorePlace(QRTSysPreferenceRepository& store, std::string root) : _store(store), _key(std::move(root)) {}

    template <class Body>
    void Level(const std::string& tag, Body body)
    {
        // One string serves the whole walk: under root A, the level Blur makes it A.Blur while
        // body runs, and cutting it to its old size gives A again for the next level.
        const std::size_t outer = _key.size();
        _key += '.' + tag;
        body();
        _key.resize(outer);
    }
    // For a store a member is one more level; its C++ name is for the source writer.
    template <class Body>
    void Member(const std::string& tag, const std::string&, Body body)
    {
        Level(tag, body);
    }

protected:
    QRTSysPreferenceRepository& _store;
    std::string _key;
};

class AmbianceStoreWriter : public AmbianceStorePlace
{
public:
    using AmbianceStorePlace::AmbianceStorePlace;

    // A store has no variables, so body gets an empty name where the source writer would pass
    // data0.
    template <class Body>
    void Record(const std::string& tag, const char*, Body body)
    {
        Level(tag, [&] { body(std::string()); });
    }
    // Titles, calls and loose lines belong to source text. These empty versions let one walk
    // compile for both writers.
    void Section(const char*) {}
    void Call(const char*, std::initializer_list<std::string>) {}
    void Line(const std::string&) {}

    // The two pointers stand for the member and enumerator that the source writer takes; the store
    // keeps the value itself.
    template <class Value>
    void Write(const std::string& tag, const Value& value, const char* = nullptr, const char* = nullptr)
    {
        Level(tag, [&] { Store(value); });
    }
    template <class Given, class Set>
    void Value(const char* tag, const Given& value, const char*, Set, unsigned = 0)
    {
        Write(tag, value);
    }
    // Writers produce the current layout, which has levels, so a walk never leaves anything out
    // for them.
    static bool IsFlat() { return false; }

private:
    // Count is deduced from the braced list, so a single number and the four channels of a colour
    // take the same way.
    template <class Value, std::size_t Count>
    void StoreAll(const Value (&values)[Count])
    {
        _store.WritePreference(QRTString(_key.c_str()), values, static_cast<int>(Count));
    }
    void Store(unsigned value) { StoreAll({value}); }
    void Store(int value) { StoreAll({value}); }
    void Store(float value) { StoreAll({value}); }
    void Store(const QRTString& value) { _store.WritePreference(QRTString(_key.c_str()), &value); }
    void Store(const QRTMathDirectionf& value) { StoreAll({value.x, value.y, value.z}); }
    void Store(const QRTMathPointf& value) { StoreAll({value.x, value.y, value.z}); }
    void Store(const QRTVisColorf& value) { StoreAll({value.Red(), value.Green(), value.Blue(), value.Alpha()}); }
    void Store(const QRTVisColor& value)
    {
        // The channels become unsigned because StoreAll needs one element type and the reader asks
        // for them as unsigned int.
        StoreAll({unsigned{value.Red()}, unsigned{value.Green()}, unsigned{value.Blue()}, unsigned{value.Alpha()}});
    }
};

class AmbianceSourceWriter
{
public:
    template <class Body>
    void Level(const std::string&, Body body)
    {
        // Levels leave no trace in the source text; only members and records do.
        body();
    }
    template <class Body>
    void Record(const std::string&, const char* className, Body body)
    {
        // The counter only goes up, so nested and later records get names of their own: data0,
        // data1 and so on. The declaration is appended before body runs, as body adds assignments
        // to that variable, and the outer name returns afterwards.
        const std::string outer = _variable, name = "data" + std::to_string(_count++);
        _text += '\n' + std::string(className) + ' ' + name + ";\n";
        _variable = name;
        body(name);
        _variable = outer;
    }
    template <class Body>
    void Member(const std::string&, const std::string& member, Body body)
    {
        const std::string outer = _variable;
        // While body runs, data2 becomes data2._map, so members can lie within members.
        _variable += '.' + member;
        body();
        _variable = outer;
    }
    void Section(const char* title)
    {
        const std::string rule = "//---------------------------\n";
        _text += '\n' + rule + "//  " + title + '\n' + rule;
    }
    void Call(const char* function, std::initializer_list<std::string> arguments);
    void Line(const std::string& line) { _text += line; }

    template <class Value>
    void Write(const std::string&, const Value& value, const char* member = nullptr, const char* enumerator = nullptr)
    {
        // An enumerator replaces the text of the value where one is given, because C++ does not
        // turn a plain number into an enumeration by itself.
        if (member)
            _text += _variable + '.' + member + '=' + (enumerator ? enumerator : GetText(value)) + ";\n";
    }
    // The setter and the limit matter to the reader alone; the value is written as it stands.
    template <class Given, class Set>
    void Value(const char* tag, const Given& value, const char* member, Set, unsigned = 0)
    {
        Write(tag, value, member);
    }
    static bool IsFlat() { return false; }

    static std::string GetText(unsigned value) { return std::to_string(value); }
    static std::string GetText(int value) { return std::to_string(value); }
    static std::string GetText(float value);
    static std::string GetText(const QRTString& value);
    static std::string GetText(const QRTMathDirectionf& value) { return GetThree("QRTMathDirectionf", value.Data()); }
    static std::string GetText(const QRTMathPointf& value) { return GetThree("QRTMathPointf", value.Data()); }
    static std::string GetText(const QRTVisColor& value);
    static std::string GetText(const QRTVisColorf& value);

    const std::string& GetText() const { return _text; }

private:
    static std::string GetThree(const char* className, const float* values);

    // The text opens with the declaration of env, on which the statements of Call depend.
    std::string _text = "QRTVisInfiniteEnvironment* env=QRTVisInfiniteEnvironment::Create();\n";
    std::string _variable;
    unsigned _count = 0;
};

/// Values that are absent, or of another type, keep their defaults.
class AmbianceStoreReader : public AmbianceStorePlace
{
public:
    using AmbianceStorePlace::AmbianceStorePlace;

    /// The first layout had no such level.
    template <class Body>
    void LaterLevel(const std::string& tag, Body body)
    {
        // In version 0 body runs at the current key: under A, a Color is then looked for as
        // A.Color and not one level deeper.
        version == 0 ? body() : Level(tag, body);
    }

    // The present content of the member serves as default. The setter runs even if nothing was
    // found and then puts the same value back.
    template <class Given, class Set>
    void Value(const char* tag, const Given& usual, const char*, Set set)
    {
        set(Get(tag, usual));
    }
    // Taken when a limit is given, so a member with a limit must convert to unsigned.
    template <class Set>
    void Value(const char* tag, unsigned usual, const char*, Set set, unsigned most)
    {
        set(Get(tag, usual, most));
    }
    bool IsFlat() const { return version == 0; }

    // The type is part of the question: a float stored where an int is wanted counts as absent.
    bool Has(const std::string& tag, const char* type) const { return _store.IsPresent(GetKey(tag), type); }
    unsigned Get(const std::string& tag, unsigned usual, unsigned most = ~0u) const
    {
        // The limit holds for the default too: with most at 15, a stored 20 and a default of 20
        // both give 15.
        return std::min(Read(tag, "unsigned int", usual), most);
    }
    int Get(const std::string& tag, int usual) const { return Read(tag, "int", usual); }
    float Get(const std::string& tag, float usual) const { return Read(tag, "float", usual); }
    QRTString Get(const std::string& tag, const QRTString& usual) const { return Read(tag, "QRTString", usual); }
    QRTMathDirectionf Get(const std::string& tag, const QRTMathDirectionf& usual) const
    {
        // A squared length this close to 1 marks a unit vector, whose numbers are taken over
        // unchanged: (0.6, 0.8, 0) passes, while (0, 0, 2), with 4, goes through the ordinary
        // constructor.
        constexpr float Rounding = 1e-5f;
        float xyz[3];
        if (!ReadAll(tag, "float", xyz))
            return usual;
        const QRTMathVectorf read(xyz[0], xyz[1], xyz[2]); // was a direction: it comes back bit for bit
        return std::abs(read.SquaredLength() - 1) < Rounding ? QRTMathDirectionf::Stored(read.x, read.y, read.z)
                                                             : QRTMathDirectionf(read);
    }
    QRTMathPointf Get(const std::string& tag, const QRTMathPointf& usual) const
    {
        float xyz[3];
        return ReadAll(tag, "float", xyz) ? QRTMathPointf(xyz) : usual;
    }
    QRTVisColorf Get(const std::string& tag, const QRTVisColorf& usual) const
    {
        float rgba[4];
        // The copy is filled with SetRGBA because the constructors keep to 0 … 1, and a stored
        // channel may lie beyond that.
        QRTVisColorf color = usual;
        if (ReadAll(tag, "float", rgba))
            color.SetRGBA(rgba[0], rgba[1], rgba[2], rgba[3]);
        return color;
    }
    QRTVisColor Get(const std::string& tag, const QRTVisColor& usual) const
    {
        unsigned rgba[4];
        if (!ReadAll(tag, "unsigned int", rgba))
            return usual;
        // The limit comes before the cast: 300 gives 255, and a number too large for int cannot
        // turn negative.
        const auto clamp = [](unsigned channel) { return static_cast<int>(std::min(channel, 255u)); };
        return {clamp(rgba[0]), clamp(rgba[1]), clamp(rgba[2]), clamp(rgba[3])};
    }

    // Has to be set before a walk, since LaterLevel and IsFlat go by it; while it is 0, the flat
    // layout is expected.
    unsigned version = 0;

private:
    QRTString GetKey(const std::string& tag) const { return QRTString((_key + '.' + tag).c_str()); }
    // The default comes in as value and goes out unchanged if the key is absent or holds another
    // type.
    template <class Value>
    Value Read(const std::string& tag, const char* type, Value value) const
    {
        if (Has(tag, type))
            _store.ReadPreference(GetKey(tag), &value);
        return value;
    }
    template <class Value, std::size_t Count>
    bool ReadAll(const std::string& tag, const char* type, Value (&values)[Count]) const
    {
        // After false the array may be unset, so callers touch it only after true and otherwise
        // return their default.
        return Has(tag, type) && _store.ReadPreference(GetKey(tag), values, static_cast<int>(Count)) == S_OK;
    }
};

} // namespace QRTInternal
