#pragma once

#include "platform/result.h"

#include <array>

namespace formats {

// One tray location: a place for a tray, served by a run of the tester's channels.
struct TTrayPos {
    quint16 TrayPosNo = 0;    // 1 and up; 0 for a place that is not in use
    quint16 StartChannel = 0; // of the tester, from 1
    quint16 Channels = 0;
    quint16 Combined = 0;   // channels of a cell less one, from the tray layout
    QString TrayLayoutName; // without folder and extension

    bool inUse() const { return TrayPosNo != 0; }
    int endChannel() const { return StartChannel + Channels; } // behind the last one
    bool has(int channel) const { return channel >= StartChannel && channel < endChannel(); }
};

enum class TraySwitchType : quint8 { None, Combined128, Combined128iButton, Delayed32To256, Combined64 };

// The whole formation system: a grid of tray locations, addressed by column and row from 1.
struct TSystemLayout {
    static constexpr int maxSide = 16;

    QString SystemLayoutName; // the file's name with its extension
    quint16 TrayColumns = 4, TrayRows = 4;
    TraySwitchType TraySwitch{};
    quint16 DigOutOption = 0;
    std::array<std::array<TTrayPos, maxSide>, maxSide> places; // by column, then row, both less one

    TTrayPos &at(int column, int row) { return places.at(size_t(column - 1)).at(size_t(row - 1)); }
    const TTrayPos &at(int column, int row) const
    {
        return places.at(size_t(column - 1)).at(size_t(row - 1));
    }
};

QString systemLayoutFolder(const QString &systemFolder);
QString systemLayoutPath(const QString &systemFolder, const QString &name); // the name has its extension

struct SystemLayoutRead {
    TSystemLayout layout;
    bool complete = true; // false: a line was missing, and `layout` has what came before it
};

// Takes `Combined` from the tray layouts of the same system. Fails for a file that is missing or has
// something else where a number belongs.
Result<SystemLayoutRead> readSystemLayout(const QString &systemFolder, const QString &path);
// For a program that needs nothing else of it: 0 when the file doesn't say.
Result<int> readTrayLocationCount(const QString &path);
QByteArray encodeSystemLayout(const TSystemLayout &layout);
// What the file held before its first change stays in its ".BAK".
Result<void> saveSystemLayout(const QString &path, const TSystemLayout &layout);

// What is wrong with a layout: each of these bits has its message.
enum SystemLayoutFault : quint8 {
    IllegalTrayLayout = 1, // fewer than 8 channels, or a file that can't be read
    TrayNumbersWithGaps = 2,
    UnassignedChannels = 4,
    ChannelsAssignedTwice = 8,
};
// A stored layout may be older than the rule that no two locations have one number: it still counts as
// numbered through when the sum is right.
enum class LayoutCheck { BeforeSaving, Stored };
quint8 CheckSystemLayout(const TSystemLayout &layout, const QString &systemFolder,
                         LayoutCheck check = LayoutCheck::BeforeSaving);

} // namespace formats
