#pragma once

#include "basics/list.h"
#include "system/QRTString.h"

#include <array>
#include <deque>
#include <vector>

/// The image-file formats that can be read ("R") and written ("W"): the rows of the user's file "ImageFilters.cfg", then
/// our own.
class QRTImageFormats
{
public:
    enum Column { Name, Flag, Extension, Handler, Options, Description, Columns };
    using Row = std::array<QRTString*, Columns>; // null: the user's line was shorter

    explicit QRTImageFormats(const char* folder); ///< null: the folder named by QRTUserSettingPath
    QRTImageFormats(const QRTImageFormats&) = delete;
    QRTImageFormats& operator=(const QRTImageFormats&) = delete;

    const Row* Find(const QRTString& name, const QRTString& flag) const; ///< the first one, or null
    int GetCount() const { return static_cast<int>(_rows.size()); }
    QRTList<QRTString>& GetColumn(Column column) { return _columns[column]; }

private:
    void ReadUserRows(const char* folder);
    void AddUserRow(QRTString line);
    void AddRow(const Row& row);
    QRTString* Keep(std::string_view text) { return &_texts.emplace_back(text); }

    std::deque<QRTString> _texts; // what the rows point to
    std::vector<Row> _rows;
    std::array<QRTList<QRTString>, Columns> _columns; // the same rows, for callers outside
};
