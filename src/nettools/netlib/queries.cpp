#include "nettools/netlib/connection.h"
#include "nettools/netlib/tvknetlib.h"
#include "records/remote/batteries.h"
#include "records/remote/payload.h"
#include "records/remote/status.h"
#include "records/remote/system.h"

using namespace records;
using namespace records::remote;
using netlib::exchange;

namespace {

constexpr int mostAuxValues = 48;

double UnixToLabViewTime(UnixTime seconds)
{
    constexpr double from1904LessAnHour = 2'082'841'200;
    return double(seconds) + from1904LessAnHour;
}

void unpackVersion(u32 version, u8 *major, u8 *minor, u16 *build)
{
    *major = u8(version >> 24);
    *minor = u8(version >> 16);
    *build = u16(version);
}

// Returns the place behind the text.
char *copyText(std::span<const char> text, char *buffer)
{
    return std::ranges::copy(text, buffer).out;
}

// `take` gets each entry with its index.
template<typename Entry, typename Take>
int32_t readRange(Request request, u16 first, u16 count, Take &&take)
{
    count = std::min<u16>(count, maxChannelsInRange);
    return exchange(message(request, first, count), [&](const TUDPData &reply) {
        for (std::size_t index = 0; index < count; ++index)
            take(index, reply.get<Entry>(index * sizeof(Entry)));
    });
}

} // namespace

int32_t PingTvkNet_0_0()
{
    return exchange(message(Request::Echo));
}

int32_t PingTvkNet_1_1(u16 *APIVersion, u8 *ExeMajor, u8 *ExeMinor, u16 *ExeBuild, u8 *DllMajor, u8 *DllMinor,
                       u16 *DllBuild, double *ExeDT, double *DllDT)
{
    return exchange(message(Request::VersionInfo), [&](const TUDPData &reply) {
        const auto info = reply.get<TVersionInfo>();
        *APIVersion = info.APIVersion;
        unpackVersion(info.TvkTest32EXEversion, ExeMajor, ExeMinor, ExeBuild);
        unpackVersion(info.TvkTest32DLLVersion, DllMajor, DllMinor, DllBuild);
        *ExeDT = UnixToLabViewTime(info.TvkTest32ExeDT);
        *DllDT = UnixToLabViewTime(info.TvkTest32DLLDT);
    });
}

int32_t PingTvkNet_1_2(char *SystemID, u8 *SystemType, u16 *ControllerBoards, u16 *TestChannels,
                       u16 *AuxBoards, u16 *AuxChannels, u16 *SMB1Boards, u16 *SMB3Boards)
{
    return exchange(message(Request::SystemInfo), [&](const TUDPData &reply) {
        const auto info = reply.get<TSystemInfo>();
        copyText(info.SystemID, SystemID);
        *SystemType = info.SystemType;
        *ControllerBoards = info.ControllerBoards;
        *TestChannels = info.TestChannels;
        *AuxBoards = info.AuxBoards;
        *AuxChannels = info.AuxChannels;
        *SMB1Boards = info.SMB1Pos;
        *SMB3Boards = info.SMB3Pos;
    });
}

int32_t PingTvkNet_1_3(const char *PProcName, u8 *ProcedurExists)
{
    TUDPData request = message(Request::ProcedureExists, allChannels);
    request.Len = u16(putBytes(request, 0, netlib::procedureName(PProcName)));
    *ProcedurExists = 0;
    return exchange(request, [&](const TUDPData &reply) { *ProcedurExists = reply.get<u8>(); });
}

int32_t PingTvkNet_3_1(const u16 *Chan, float *TickSpeed, float *Vmax, float *Vmin, float *VSafeMax,
                       float *VSafeMin, float *IR4Chg, float *IR3Chg, float *IR2Chg, float *IR1Chg,
                       float *IR4Dis, float *IR3Dis, float *IR2Dis, float *IR1Dis, float *ISafeChg,
                       float *ISafeDis, float *PBatSafeChg, float *PBatSafeDis, float *PChanSafeChg,
                       float *PChanSafeDis, float *PSVChg, float *PSVDis)
{
    const std::array fields{TickSpeed, Vmax,        Vmin,        VSafeMax,     VSafeMin,     IR4Chg, IR3Chg,
                            IR2Chg,    IR1Chg,      IR4Dis,      IR3Dis,       IR2Dis,       IR1Dis, ISafeChg,
                            ISafeDis,  PBatSafeChg, PBatSafeDis, PChanSafeChg, PChanSafeDis, PSVChg, PSVDis};
    static_assert(fields.size() * sizeof(float) == sizeof(TChannelSpec));
    return exchange(message(Request::ChannelSpecs, *Chan, 1), [&](const TUDPData &reply) {
        for (std::size_t index = 0; index < fields.size(); ++index)
            *fields[index] = reply.get<float>(index * sizeof(float));
    });
}

int32_t PingTvkNet_3_2(const u16 *Chan, double *VChg, double *VDis, double *IChgR4, double *IDisR4,
                       double *IChgR3, double *IDisR3, double *IChgR2, double *IDisR2, double *IChgR1,
                       double *IDisR1)
{
    const std::array fields{VChg, VDis, IChgR4, IDisR4, IChgR3, IDisR3, IChgR2, IDisR2, IChgR1, IDisR1};
    static_assert(fields.size() * sizeof(UnixTime) == sizeof(TCalDates));
    return exchange(message(Request::CalibrationDates, *Chan, 1), [&](const TUDPData &reply) {
        for (std::size_t index = 0; index < fields.size(); ++index)
            *fields[index] = UnixToLabViewTime(reply.get<UnixTime>(index * sizeof(UnixTime)));
    });
}

int32_t PingTvkNet_4_1(const u16 *Chan, const u16 *Len, u8 *PRF1, u8 *PRF2, u16 *PStat)
{
    return readRange<TChannelStatus01>(Request::StatusFlags, *Chan, *Len,
                                       [&](std::size_t index, TChannelStatus01 entry) {
                                           PRF1[index] = entry.RF1;
                                           PRF2[index] = entry.RF2;
                                           PStat[index] = entry.Stat;
                                       });
}

int32_t PingTvkNet_4_2(const u16 *Chan, const u16 *Len, float *PVolts)
{
    return readRange<float>(Request::Voltages, *Chan, *Len,
                            [&](std::size_t index, float volts) { PVolts[index] = volts; });
}

int32_t PingTvkNet_4_3(const u16 *Chan, const u16 *Len, float *PCurrents)
{
    return readRange<float>(Request::Currents, *Chan, *Len,
                            [&](std::size_t index, float amperes) { PCurrents[index] = amperes; });
}

int32_t PingTvkNet_4_4(const u16 *Chan, u16 *Len, float *PValues)
{
    return exchange(message(Request::AuxValues, *Chan), [&](const TUDPData &reply) {
        *Len = std::min<u16>(reply.Len, mostAuxValues);
        std::memcpy(PValues, reply.Data.data(), *Len * sizeof(float));
    });
}

int32_t PingTvkNet_4_5(const u16 *Chan, u16 *Len, char *PUnits)
{
    return exchange(message(Request::AuxUnits, *Chan), [&](const TUDPData &reply) {
        *Len = std::min<u16>(reply.Len, mostAuxValues);
        *copyText({reply.Data.data(), *Len * sizeof(AuxUnit)}, PUnits) = '\0';
    });
}

int32_t PingTvkNet_4_6(const u16 *Chan, char *PTestName, char *PComment, char *PProcName, char *PProcDesc)
{
    return exchange(message(Request::FixedNames, *Chan), [&](const TUDPData &reply) {
        const auto names = reply.get<TTestNameAndComments>();
        *copyText(names.TestName, PTestName) = '\0';
        *copyText(names.Comment, PComment) = '\0';
        *copyText(names.ProcName, PProcName) = '\0';
        *copyText(names.ProcDesc, PProcDesc) = '\0';
    });
}

int32_t PingTvkNet_4_7(const u16 *Chan, u8 *RF1, u8 *RF2, u16 *Stat, u32 *LastRecNum, u32 *Cycle, u16 *Step,
                       float *TestTime, float *StepTime, float *Capacity, float *Energy, float *Current,
                       float *Voltage, double *TesterTime)
{
    return exchange(message(Request::ChannelStatus, *Chan), [&](const TUDPData &reply) {
        const auto status = reply.get<TAsChannelStatus>();
        *RF1 = status.RF1;
        *RF2 = status.RF2;
        *Stat = status.Stat;
        *LastRecNum = status.RecNum;
        *Cycle = status.Cycle;
        *Step = status.Step;
        *TestTime = status.TestTime;
        *StepTime = status.StepTime;
        *Capacity = status.Capacity;
        *Energy = status.Energy;
        *Current = status.Current;
        *Voltage = status.Voltage;
        *TesterTime = UnixToLabViewTime(status.TesterTime);
    });
}

int32_t PingTvkNet_4_8(const u16 *Chan, u32 *GlobFlags, float *PValues)
{
    return exchange(message(Request::Variables, *Chan), [&](const TUDPData &reply) {
        const auto variables = reply.get<TAsChannelVARS>();
        *GlobFlags = variables.GlobFlags;
        for (int index = 0; index < variableCount; ++index)
            PValues[index] = variables.VARs[index];
    });
}

int32_t PingTvkNet_7_1(const u16 *Chan, u8 *SBbrd, u8 *SBPos, u8 *SBType, u8 *ServerVersionMajor,
                       u8 *ServerVersionMinor, u8 *ClientVersionMajor, u8 *ClientVersionMinor,
                       u8 *DLLVersionMajor, u8 *DLLVersionMinor, u16 *DLLCompileNum, char *DLLversionString,
                       char *DLLName, u32 *SecsLastRead, u32 *SecsLastHeader, u8 *Status, u16 *BusVolt,
                       i16 *Temperature)
{
    return exchange(message(Request::SmbInfo, *Chan), [&](const TUDPData &reply) {
        const auto info = reply.get<TSMBInfoStatus>();
        *SBbrd = info.SBbrd;
        *SBPos = info.SBPos;
        *SBType = info.SBType;
        *ServerVersionMajor = info.ServerVersionMajor;
        *ServerVersionMinor = info.ServerVersionMinor;
        *ClientVersionMajor = info.ClientVersionMajor;
        *ClientVersionMinor = info.ClientVersionMinor;
        *DLLVersionMajor = info.DLLVersionMajor;
        *DLLVersionMinor = info.DLLVersionMinor;
        *DLLCompileNum = info.DLLCompileNum;
        copyText(info.DLLversionString, DLLversionString);
        copyText(info.DLLName, DLLName);
        *SecsLastRead = info.SecsLastRead;
        *SecsLastHeader = info.SecsLastHeader;
        *Status = info.Status;
        *BusVolt = info.BusVolt;
        *Temperature = info.Temperature;
    });
}

int32_t PingTvkNet_7_4(const u16 *Chan, u8 *RegAddr, u16 *Data)
{
    TUDPData request = message(Request::SmbReadWord, *Chan, sizeof *RegAddr);
    request.put(std::exchange(*RegAddr, 0));
    return exchange(request, [&](const TUDPData &reply) {
        *RegAddr = reply.get<u8>();
        *Data = reply.get<u16>(sizeof *RegAddr);
    });
}
