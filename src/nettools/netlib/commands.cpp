#include "records/remote/commands.h"

#include "nettools/netlib/connection.h"
#include "nettools/netlib/tvknetlib.h"
#include "platform/texts/text.h"

using namespace records;
using namespace records::remote;
using netlib::exchange;

namespace {

template<typename Payload>
int32_t command(Request request, u16 channel, const Payload &payload, u16 length = sizeof(Payload))
{
    TUDPData sent = message(request, channel, length);
    sent.put(payload);
    return exchange(sent);
}

void setText(std::span<char> field, const QByteArray &text, char padding = '\0')
{
    platform::setField(field, platform::fromAnsi(text), padding);
}

} // namespace

int32_t PingTvkNet_5_1(const u32 *GlobFlags)
{
    return command(Request::SetGlobalFlags, 0, *GlobFlags);
}

int32_t PingTvkNet_6_1(const u16 *Chan)
{
    return exchange(message(Request::Select, *Chan));
}

int32_t PingTvkNet_6_2(const u8 *, const u8 *, const char *PTestName, const char *PProcName,
                       const char *PComment, const float *Crate, const u8 *ChamberNum)
{
    TStartData01 start{.StartDataType = StartForm::Selection,
                       .StartDataVersion = 1,
                       .Crate = *Crate,
                       .ChamberNum = *ChamberNum};
    setText(start.TestName, PTestName);
    setText(start.ProcName, netlib::procedureName(PProcName));
    setText(start.Comment, PComment);
    return command(Request::StartTest, allChannels, start, offsetof(TStartData01, StartCycle));
}

int32_t PingTvkNet_6_3(const u16 *Chan)
{
    return exchange(message(Request::Suspend, *Chan));
}

int32_t PingTvkNet_6_4(const u16 *Chan)
{
    return exchange(message(Request::Resume, *Chan));
}

int32_t PingTvkNet_6_5(const u16 *Chan)
{
    return exchange(message(Request::Reset, *Chan));
}

int32_t PingTvkNet_6_6(const u16 *Chan)
{
    return exchange(message(Request::Archive, *Chan));
}

int32_t PingTvkNet_6_7(const u16 *Chan, const char *PTestName, const float *Current, const float *Voltage,
                       const float *Power, const float *Resistance, const u8 *CurrentRange, const u8 *ChMode,
                       const float *DataTime, const float *DataV, const float *DataI)
{
    TAsStartDirectMode start{{},        *Current, *Voltage, *Power, *Resistance, *CurrentRange, char(*ChMode),
                             *DataTime, *DataV,   *DataI};
    setText(start.TestName, PTestName, ' ');
    return command(Request::StartDirectMode, *Chan, start);
}

int32_t PingTvkNet_6_8(const u16 *Chan, const float *Current, const float *Voltage, const float *Power,
                       const float *Resistance, const u8 *CurrentRange, const u8 *ChMode)
{
    return command(
        Request::SetDirectOutput, *Chan,
        TAsSetOutputDirectMode{*Current, *Voltage, *Power, *Resistance, *CurrentRange, char(*ChMode)});
}

int32_t PingTvkNet_6_9(const u16 *Chan, const u8 *VarNum, const float *VARiable)
{
    return command(Request::SetVariable, *Chan, TAsSetVAR{*VarNum, *VARiable});
}
