#pragma once

#include "platform/result.h"
#include "records/forward.h"

#include <QStringList>

// What a channel board of a system type can be.
namespace boards {

inline constexpr quint8 pulseModeFlag = 1; // of a board's SWFlags: 1 ms
inline constexpr int hyperSwitch = 4;      // of its SpecialRange

enum SpecialDevice : char16_t { NoDevice = u'0', Smb = u'1', DigitalIo = u'2', PassiveSmb = u'3' };

// System types 0, 6 and 7, whose boards are built in many ways.
bool hasVariableBoards(int systemType);
bool hasPulseMode(int systemType, int channels);

QStringList channelCountChoices(int systemType);
// Each begins with the digit of its board type.
QStringList boardTypeChoices(int systemType, int channels);
// The place in such a list which stands for a stored type; -1 without one.
int boardTypeIndex(int systemType, const QStringList &choices, int brdType);

// Empty where the positions have no special devices of their own.
QStringList specialDeviceChoices(int systemType);
QString specialDeviceName(QChar code);
SpecialDevice specialDeviceCode(const QString &name);

// In milliseconds; on system type 4 the mains frequency.
QString speedText(int systemType, const records::TVBBrdTypeStruct &board);
Result<double> readSpeed(const QString &text);
// Whether the speed is a usual one. Others can be saved all the same.
Result<void> checkSpeed(int systemType, const QString &text, int channels);

} // namespace boards
