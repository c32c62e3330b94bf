#pragma once

#include "platform/bytes.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"
#include "platform/time/moment.h"
#include "records/sysevent.h"
#include "testing/support.h"

namespace test {

inline const QString eventLogPath = "C:\\Trevik\\System\\Lab1\\SysEvent.log";

inline platform::DateTime eventTime(int minutes)
{
    return platform::encodeDateTime({2026, 3, 2}, {8, 0}) + minutes / 1440.0;
}

inline records::TSysEventStruct eventOf(int type, int code, int minutes,
                                        int channel = records::noBoardOrChannel)
{
    records::TSysEventStruct record{
        .TimeStamp = eventTime(minutes), .SysEventType = type, .SysEventID = code};
    record.Info.Brd = records::noBoardOrChannel;
    record.Info.Chan = quint16(channel);
    platform::setField(record.Info.UserID, u"Ann");
    return record;
}

inline void putLog(const std::vector<records::TSysEventStruct> &records, int newest,
                   const QString &path = eventLogPath)
{
    QByteArray content = platform::bytesOf(newest).toByteArray();
    for (const records::TSysEventStruct &record : records)
        content += platform::bytesOf(record);
    putFile(path, content);
}

} // namespace test
