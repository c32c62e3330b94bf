#include "engine/exec/expressions/smbreadings.h"

#include "engine/base/neighbours/batteries.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/exec/supervision/procdata.h"
#include "engine/link/smartbattery/boards.h"
#include "engine/link/smartbattery/fieldvalues.h"
#include "platform/time/clock.h"
#include "records/position.h"
#include "records/system.h"

namespace engine::exec {
namespace {

enum BatteryRegister {
    Temperature = 8,
    Voltage = 9,
    Current = 10,
    ChargingCurrent = 20,
    ChargingVoltage = 21
};

constexpr int notInScanList = 5;
constexpr double ageWithoutBattery = 65535;

struct Place {
    int board, position; // from 0
};

std::optional<Place> placeOf(int channel)
{
    const records::VBPositionData &position = base::shared().positions[channel];
    const int boards = hasSmb4Boards() ? base::settings().SMB4_Boards : base::arrays().smbStatus.count();
    if (position.SMBbrd == 0 || position.SMBbrd > boards || position.SMBpos >= records::smbPositionsPerBoard)
        return {};
    return Place{position.SMBbrd - 1, position.SMBpos};
}

std::optional<quint16> batteryWord(int channel, BatteryRegister reg)
{
    return GetChannelSmbWord(channel, formats::smartBatteryDevice, reg);
}

int smb4ReadStatus(Place place, int device, int reg)
{
    const records::TSMB4PosSettings list =
        neighbours::devices().GetPosStatus(place.board, place.position).settings;
    for (int i = 0; i < std::min<int>(list.num_fields, records::smbMaxFields); ++i) {
        if (list.ScanList[i].reg_addrs == reg && list.ScanList[i].dev_addrs == device)
            return neighbours::batteries().GetClientDataStat(place.board, place.position)[std::size_t(i)];
    }
    return notInScanList;
}

} // namespace

bool hasSmb4Boards()
{
    return base::settings().SMB4_Boards != 0;
}

std::optional<quint16> GetChannelSmbWord(int channel, int device, int reg)
{
    const std::optional<Place> place = placeOf(channel);
    if (!place)
        return {};
    return hasSmb4Boards()
               ? neighbours::batteries().GetSMB4WordVal(place->board, place->position, device, reg)
               : link::channelSmbWord(channel, device, reg);
}

double smbValue(int channel, int device, int reg)
{
    const std::optional<Place> place = placeOf(channel);
    if (!place)
        return 0;
    return hasSmb4Boards()
               ? neighbours::batteries().GetSMB4ValChanAddr(place->board, place->position, device, reg)
               : link::ChannelSmbValue(channel, device, reg);
}

std::optional<float> smbTemperature(int channel)
{
    constexpr double freezingPoint = 273.2;
    if (const std::optional<quint16> tenthsOfKelvin = batteryWord(channel, Temperature))
        return float(*tenthsOfKelvin / 10.0 - freezingPoint);
    return {};
}

bool isSmbRegisterScanned(int channel, int device, int reg)
{
    const std::optional<Place> place = placeOf(channel);
    if (!place)
        return false;
    if (hasSmb4Boards())
        return smb4ReadStatus(*place, device, reg) != notInScanList;
    return std::ranges::any_of(
        link::fieldsOf(link::smbSetupOf(place->board, place->position)),
        [&](const records::TSMBField &field) { return field.Device == device && field.Register == reg; });
}

int smbReadStatus(int channel, int device, int reg)
{
    const std::optional<Place> place = placeOf(channel);
    if (!place)
        return notInScanList;
    if (hasSmb4Boards())
        return smb4ReadStatus(*place, device, reg);
    const auto fields = link::fieldsOf(link::smbSetupOf(place->board, place->position));
    const auto field = std::ranges::find(fields, reg, &records::TSMBField::Register);
    return field == fields.end()
               ? notInScanList
               : link::smbStatusOf(place->board, place->position).FieldStat[field - fields.begin()];
}

double smbReadAge(int channel)
{
    const std::optional<Place> place = placeOf(channel);
    if (!place)
        return ageWithoutBattery;
    if (!hasSmb4Boards())
        return (platform::tick32() - link::smbStatusOf(place->board, place->position).TimeOfLastData) / 1e3;
    const auto age = neighbours::batteries().GetTimeSinceLastReadAllData_us(place->board, place->position);
    return age ? double(*age) / 1e6 : ageWithoutBattery;
}

quint8 smbClientStatus(int channel)
{
    const std::optional<Place> place = placeOf(channel);
    if (!place)
        return 0;
    if (hasSmb4Boards())
        return neighbours::devices()
            .GetPosStatus(place->board, place->position)
            .data.ClientInfo.Status_Client;
    const bool scans = link::smbSetupOf(place->board, place->position).num_of_fields > 0;
    return scans ? link::smbStatusOf(place->board, place->position).State : 0;
}

std::optional<ChargingSetPoints> ReadSmbChargingSetPoints(int channel, std::optional<float> fixedVoltage,
                                                          float measuredVoltage)
{
    constexpr double compensatedShare = 0.998, largestLostShare = 0.5;
    constexpr quint16 undrivenBus = 0xFFFF; // on its own a wish without a limit
    const std::optional<quint16> millivolts = batteryWord(channel, Voltage);
    const std::optional<quint16> wantedMilliamps = batteryWord(channel, ChargingCurrent);
    const std::optional<quint16> wantedMillivolts = batteryWord(channel, ChargingVoltage);
    if (!millivolts || !batteryWord(channel, Current) || !wantedMilliamps || !wantedMillivolts)
        return {};
    const double drop = std::max(measuredVoltage - *millivolts / 1e3, 0.0);
    if (drop > largestLostShare * std::max(measuredVoltage, 0.0f))
        return {};
    const double voltage = fixedVoltage ? *fixedVoltage : *wantedMillivolts / 1e3;
    ChargingSetPoints wanted{.voltage = float(voltage + compensatedShare * drop)};
    if (*wantedMilliamps != undrivenBus || *wantedMillivolts != undrivenBus)
        wanted.current = float(*wantedMilliamps / 1e3);
    return wanted;
}

void MarkSmbDataReady(int smbBoard, int position)
{
    if (const std::optional<int> channel = link::channelOnSmbPosition(smbBoard, position)) {
        procData(*channel).LastCount100ms = 0;
        procData(*channel).SMB_DLLFlag = true;
    }
}

} // namespace engine::exec
