#include "events/eventtext.h"

#include "platform/texts/text.h"
#include "records/sharedtable.h"
#include "records/sysevent.h"
#include "records/system.h"
#include "testing/support.h"

namespace {

struct Event {
    int type, code;
    int p1 = 0, p2 = 0, p3 = 0;
};

QString textOf(const Event &event)
{
    records::TSysEventStruct record{
        .Info = {.Dates = {0, 46015.75}, .Params = {event.p1, event.p2, event.p3}, .Brd = 2, .Chan = 0xFFFF},
        .SysEventType = event.type,
        .SysEventID = event.code};
    platform::setField(record.Info.UserID, u" a{P1}");
    return events::SysEventText(record, events::forPrograms);
}

TEST(EventText, FillsInTheRecordsValues)
{
    const std::pair<Event, const char *> cases[] = {
        {{0, 65}, "Power fail board(1) 3"},
        {{0, 39}, "Leave space for new binaries"},
        {{0, 82}, "Board 3 (address 2) doesn't answer. Until it is back, smoke and open doors stop no test."},
        {{0, 208, 1234, 7}, "Poll time: 1.234 ms. Source: 7."},
        {{1, 27, 3, 3, 9}, "Program successfully started. Exe date 12/24/2025 6:00:00 PM. Version: 3.3.9"},
        {{1, 104, 3},
         "Compile error in step 3. A charge has no end condition \"Voltage >=\", or HC end conditions are "
         "used with channel ticks less than 1.25 ms."},
        {{1, 105, 3}, "Compile error in step 3. A charge pulse has no end condition \"Voltage >=\"."},
        {{1, 138, 3}, "Safety stop (SW). Code 3: More than one trigger."},
        {{1, 141, 261}, "Relay error. PortA=00000101 PortB=00000001 PortC=00000000 PortD=00000000"},
        {{1, 307, 4}, "Compile error in step 4. 1 ms is disabled. Contact Trevik Customer Service."},
        {{1, 400}, "FW reported error no. RF2=205 "},
        {{1, 451, 200, 0x04030201}, "SMB 0xC8. Ver.=1.2.3.4."},
        {{1, 547, -2}, "Error uploading waveform for verification: 0xFFFFFFFE"},
        {{1, 1300, 4, -1, 5}, "Cell balance problem: \"Reported Error\" unknown error -1 on board no 5"},
        {{1, 1302, 4, 24, 5},
         "Cell balance problem on slave no 5: \"Reported Error\" Voltage too high on cell balancer channel "
         "2"},
        {{7, 1}, "Channel 65536 started."},
        {{7, 1042, 1, 2, 3}, "Debug: ID: 42, UserID: a{P1}, Params: 1 / 2 / 3"},
        {{0, 52}, ""},
        {{2, 7}, ""},
        {{-1, 1}, ""},
        {{8, 1}, ""},
    };
    for (const auto &[event, sentence] : cases)
        EXPECT_EQ(textOf(event), sentence + QString(" Code [%1:%2]").arg(event.type).arg(event.code));
}

TEST(EventText, AddsTheTestersOffsetToChannelsOnly)
{
    records::TSysEventStruct record{.SysEventType = 1, .SysEventID = 525};
    EXPECT_TRUE(events::SysEventText(record, 100).contains("Resume of channel 101"));
    record.SysEventID = 1419;
    EXPECT_TRUE(events::SysEventText(record, 100).contains("Client ready position 1:"));
}

TEST(EventText, LeavesOutTheChannelOfSomeEvents)
{
    const struct {
        int type, code, channel;
        const char *text;
    } cases[] = {
        {1, 448, 6, ", channel 107"}, // a safety stop
        {1, 448, records::noBoardOrChannel, ""},
        {1, 492, records::noChannel, ""},
        {1, 525, 6, ""},  // names it
        {1, 1400, 0, ""}, // of a smart-battery board
        {0, 66, 0, ""},
    };
    for (const auto &[type, code, channel, text] : cases) {
        const records::TSysEventStruct record{
            .Info = {.Chan = quint16(channel)}, .SysEventType = type, .SysEventID = code};
        EXPECT_EQ(events::channelLeftOut(record, 100), text) << type << '/' << code;
    }
}

TEST(EventText, KnowsEveryValueThatASentenceNames)
{
    for (int type = 0; type < 8; ++type) {
        for (int code = 0; code < 2000; ++code)
            EXPECT_FALSE(textOf({type, code}).remove("a{P1}").contains(u'{')) << type << '/' << code;
    }
}

} // namespace
