#pragma once

#include <vector>

/// A growing array of 32-bit numbers. Filters keep polygons in it, three coordinates for each point.
class QRTVizIntList
{
public:
    int Size() const { return static_cast<int>(_values.size()); }
    float& operator[](int i) { return _values[i]; }
    float operator[](int i) const { return _values[i]; }
    void Append(float value) { _values.push_back(value); }
    void RemoveAll() { _values.clear(); }

private:
    std::vector<float> _values;
};
