#include "nettools/nettest/protocol/replytexts.h"

#include "platform/texts/hexdigits.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"
#include "records/remote/batteries.h"
#include "records/remote/payload.h"
#include "records/remote/status.h"
#include "records/remote/system.h"
#include "records/vocabulary.h"

namespace nettest {
namespace {

using namespace records;
using namespace records::remote;
using platform::formatMask;
using platform::trimmedText;

QString general(float value)
{
    constexpr int digitsOfSingle = 7;
    return platform::formatGeneral(value, digitsOfSingle);
}

QString dateOf(UnixTime seconds)
{
    return platform::dateTimeText(fromUnixTime(seconds));
}

QString aboutChannel(const TUDPData &reply, const QStringList &lines)
{
    return line("Channel", reply.Chan + 1) + "\n\n" + lines.join(u'\n');
}

QString versions(const TUDPData &reply)
{
    const auto first = reply.get<TVersionInfo>();
    const auto second = reply.get<TVersionInfo2>();
    QStringList lines{line("API version", first.APIVersion)};
    if (first.APIVersion == 1) {
        lines << "EXE version: " + versionText(first.TvkTest32EXEversion)
              << "DLL version: " + versionText(first.TvkTest32DLLVersion)
              << "EXE build date: " + dateOf(first.TvkTest32ExeDT)
              << "DLL build date: " + dateOf(first.TvkTest32DLLDT);
    } else if (first.APIVersion == 2) {
        lines << QString::asprintf("EXE version: %d.%d.%d.%d", second.Major, second.Minor, second.Relase,
                                   second.Build)
              << "EXE build date: " + dateOf(second.BuildDateTime);
    }
    return lines.join(u'\n');
}

QStringList system(const TSystemInfo &info)
{
    return {"System ID: " + platform::fieldText(info.SystemID).section(QChar(), 0, 0),
            line("SystemType", info.SystemType),
            line("Controller Boards", info.ControllerBoards),
            line("Test Channels", info.TestChannels),
            line("Aux Boards", info.AuxBoards),
            line("Aux Channels", info.AuxChannels),
            line("SMB1Pos", info.SMB1Pos),
            line("SMB3Pos", info.SMB3Pos)};
}

QString existence(const QString &what, u8 answer)
{
    return answer > 1 ? line("Illegal reply", answer) : what + (answer ? " exists" : " does not exist");
}

QStringList specifications(const TUDPData &reply)
{
    // In the order of TChannelSpec, behind the tick.
    const std::pair<QStringList, const char *> groups[] = {
        {{"Vmax", "Vmin", "VSafeMax", "VSafeMin"}, " V"},
        {{"IR4Chg", "IR3Chg", "IR2Chg", "IR1Chg", "IR4Dis", "IR3Dis", "IR2Dis", "IR1Dis", "ISafeChg",
          "ISafeDis"},
         " A"},
        {{"PBatSafeChg", "PBatSafeDis", "PChanSafeChg", "PChanSafeDis"}, " W"},
        {{"PSVChg", "PSVDis"}, " V"}};
    QStringList lines{"TickSpeed: " + formatMask(u"0.0", reply.get<float>() * 1000.0) + " ms"};
    for (const auto &[names, unit] : groups) {
        for (const QString &name : names)
            lines << name + ": " + formatMask(u"0.0", reply.get<float>(lines.size() * sizeof(float))) + unit;
    }
    return lines << "";
}

QStringList calibrationDates(const TUDPData &reply)
{
    QStringList lines;
    for (const char *name :
         {"VChg", "VDis", "IChgR4", "IDisR4", "IChgR3", "IDisR3", "IChgR2", "IDisR2", "IChgR1", "IDisR1"})
        lines << name + (": " + dateOf(reply.get<UnixTime>(lines.size() * sizeof(UnixTime))));
    return lines;
}

QString auxiliaries(const TUDPData &reply)
{
    if (reply.Len == 0)
        return "No aux assigned to this channel.";
    QStringList lines;
    for (std::size_t at = 0; lines.size() < reply.Len && at < payloadSize; at += sizeof(float)) {
        lines << QString("Aux %1 = ").arg(lines.size() + 1)
                     + (reply.request() == Request::AuxUnits ? trimmedText(reply.get<AuxUnit>(at))
                                                             : formatMask(u"0.000", reply.get<float>(at)));
    }
    return aboutChannel(reply, lines);
}

QStringList names(const TUDPData &reply)
{
    const auto fixed = reply.get<TTestNameAndComments>();
    QStringList texts{trimmedText(fixed.TestName), trimmedText(fixed.Comment), trimmedText(fixed.ProcName),
                      trimmedText(fixed.ProcDesc)};
    if (reply.request() == Request::Names) {
        std::ranges::transform(
            nameBlock(reply, 0, int(texts.size())), texts.begin(),
            [](const QByteArray &text) { return platform::trim(platform::fromAnsi(text)); });
    }
    return {"Test name: " + texts[0], "Comment: " + texts[1], "Proc name: " + texts[2],
            "Proc desc: " + texts[3]};
}

QStringList status(const TAsChannelStatus &now, nettools::SystemMode mode)
{
    return {line("RF1", now.RF1),
            line("RF2", now.RF2),
            line("Stat", now.Stat),
            line("RecNum", now.RecNum),
            line("Cycle", now.Cycle),
            line("Step", now.Step + (mode == nettools::SystemMode::VeruZuv ? 0 : 1)),
            "TestTime: " + formatMask(u"0.0", now.TestTime) + " s",
            "StepTime: " + formatMask(u"0.0", now.StepTime) + " s",
            "Capacity: " + general(now.Capacity),
            "Energy: " + general(now.Energy),
            "Current: " + general(now.Current),
            "Voltage: " + formatMask(u"0.000", now.Voltage),
            "TesterTime: " + dateOf(now.TesterTime)};
}

template<typename Variables>
QStringList variables(const Variables &all)
{
    QStringList lines{"Global Flags: " + hex(all.GlobFlags, 2 * sizeof all.GlobFlags)};
    for (std::size_t index = 0; index < std::extent_v<decltype(all.VARs)>; ++index)
        lines << QString("VAR%1 = ").arg(index + 1) + general(all.VARs[index]);
    return lines;
}

QStringList ends(const TAsEndStatus &end)
{
    return {line("Num of Ends", end.NumOfEnds), line("End Num", end.EndNum)};
}

QStringList loops(const TAsRemainingLoopCount &left)
{
    return {line("Loop1", left.Loop1), line("Loop2", left.Loop2), line("Loop3", left.Loop3),
            line("Loop4", left.Loop4)};
}

QStringList batteryModule(const TSMBInfoStatus &info)
{
    return {line("SBbrd", info.SBbrd),
            line("SBPos", info.SBPos),
            line("SBType", info.SBType),
            line("ServerVersionMajor", info.ServerVersionMajor),
            line("ServerVersionMinor", info.ServerVersionMinor),
            line("ClientVersionMajor", info.ClientVersionMajor),
            line("ClientVersionMinor", info.ClientVersionMinor),
            line("DLLVersionMajor", info.DLLVersionMajor),
            line("DLLVersionMinor", info.DLLVersionMinor),
            line("DLLCompileNum", info.DLLCompileNum),
            "DLLversionString: " + trimmedText(info.DLLversionString),
            "DLLName: " + trimmedText(info.DLLName),
            line("SecsLastRead", info.SecsLastRead),
            line("SecsLastHeader", info.SecsLastHeader),
            line("Status", info.Status),
            line("BusVolt", info.BusVolt),
            line("Temperature", info.Temperature)};
}

std::optional<QStringList> channelLines(const TUDPData &reply, nettools::SystemMode mode)
{
    switch (reply.request()) {
    case Request::ChannelSpecs:
        return specifications(reply);
    case Request::CalibrationDates:
        return calibrationDates(reply);
    case Request::FixedNames:
    case Request::Names:
        return names(reply);
    case Request::ChannelStatus:
        return status(reply.get<TAsChannelStatus>(), mode);
    case Request::Variables:
        return variables(reply.get<TAsChannelVARS>());
    case Request::VariablesNextGen:
        return variables(reply.get<TAsChannelVARSNextGen>());
    case Request::EndStatus:
        return ends(reply.get<TAsEndStatus>());
    case Request::RemainingLoops:
        return loops(reply.get<TAsRemainingLoopCount>());
    case Request::SmbInfo:
        return batteryModule(reply.get<TSMBInfoStatus>());
    default:
        return std::nullopt;
    }
}

} // namespace

QString hex(quint64 value, int digits)
{
    return "0x" + platform::hexDigits(value, digits);
}

std::optional<QString> messageAbout(const TUDPData &reply, nettools::SystemMode mode)
{
    if (groupOf(reply.request()) == Group::Link)
        return reply.request() == Request::NotLoggedIn ? "You are not logged in." : "Echo from tester.";
    if (const auto lines = channelLines(reply, mode))
        return aboutChannel(reply, *lines);
    switch (reply.request()) {
    case Request::VersionInfo:
        return versions(reply);
    case Request::SystemInfo:
        return system(reply.get<TSystemInfo>()).join(u'\n');
    case Request::ProcedureExists:
        return existence("Procedure", reply.get<u8>());
    case Request::TestNameExists:
        return existence("File", reply.get<u8>());
    case Request::AuxValues:
    case Request::AuxUnits:
        return auxiliaries(reply);
    default:
        return resultOfCommand(reply);
    }
}

} // namespace nettest
