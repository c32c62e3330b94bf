#pragma once

#include "platform/result.h"
#include "platform/time/moment.h"

#include <QString>

// Numbers, times and fields as the engine reads and writes them in texts. The export IsInRange belongs here
// too.
namespace engine::base {

// With or without "0x"; an empty text is 0, and digits beyond the width push the first ones out.
qint32 HexStrToIntDef(QStringView text, qint32 fallback);
qint64 HexStrToInt64Def(QStringView text, qint64 fallback);

// Never drops a digit before the point. Fewer than one digit asks for the general format.
QString FormatSignificant(qint32 digits, double value);
QString IntToBinStr(quint32 value, int bits);

QString DateTimeToIsoText(platform::DateTime value);
QString UnixTimeToText(qint64 seconds); // in UTC; empty outside the years 1 to 9999

// Fields count from 0; one that the text lacks is empty.
QString ExtractField(const QString &text, int number, QChar separator);

// Keeps the whole lines among the last `bytes` bytes of a file that is longer.
Result<void> TrimTextFileTail(const QString &path, qint64 bytes);

} // namespace engine::base
