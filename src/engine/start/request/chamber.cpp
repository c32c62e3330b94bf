#include "engine/start/request/chamber.h"

#include "engine/base/neighbours/devices.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/shared.h"
#include "engine/link/supervision/chambers.h"
#include "platform/files/inifile.h"
#include "records/devices/chambermode.h"
#include "records/position.h"

namespace engine::start {
namespace {

using base::shared;

constexpr int chamberDataRequests = 5;

base::TCANSetStat &canChamberRow(int channel)
{
    auto &rows = base::arrays().canPositions;
    rows.resize(std::max(rows.count(), base::channelCount()));
    return rows[channel];
}

} // namespace

bool hasCANChambers()
{
    return base::settings().Environmental_Chamber == records::CanChamberPerChannel;
}

CANChamberSettings ReadCANChamberBaseIDs()
{
    const platform::IniFile ini =
        platform::IniFile::load(base::systemFile(u"EVType62.ini")).value_or(platform::IniFile());
    return {.testerBaseId = ini.readInt(u"Read-only_from_CAN_Profile", u"Trevik_Base_ID", 0),
            .chillerBaseId = ini.readInt(u"Read-only_from_CAN_Profile", u"Chill_Base_ID", 0),
            .profile = ini.readString(u"General_Settings", u"CAN_Profile")};
}

QString inCANFolder(const QString &name)
{
    return shared().paths.TrevikPath + "\\CAN\\" + name;
}

QString nameCANChamberProfile(int channel)
{
    const CANChamberSettings chamber = ReadCANChamberBaseIDs();
    base::TCANSetStat &row = canChamberRow(channel);
    row.IDlist = {quint32(chamber.chillerBaseId + channel)};
    return row.ProfileName = chamber.profile;
}

Checked checkChamberIsFree(int number, StartResult code)
{
    if (number <= 0 || hasCANChambers())
        return {};
    if (!shared().chambers.has(number))
        return objection(code, QString("There is no chamber no. %1.").arg(number));
    QString users;
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (shared().positions[channel].EVchamber == number)
            users += QString::number(base::shownNumber(channel)) + ", ";
    }
    if (!users.isEmpty())
        return objection(code, QString("Chamber no. %1 is use by channel(s) %2").arg(number).arg(users));
    return {};
}

void assignChamber(int channel, int number)
{
    if (number <= 0)
        return;
    if (hasCANChambers())
        number = channel + 1;
    records::VBPositionData &position = shared().positions[channel];
    position.EVchamber = quint16(number);
    resetChamberState(number);
    link::forgetSetPoint(number);
    if (!hasCANChambers())
        return;

    neighbours::devices().claimCANChamber(number);
    position.CANpos = quint16(number);
    // Only the channel's own row is cleared: the others belong to running tests.
    canChamberRow(channel) = {.DataReq = std::vector<formats::TCANDataReq>(chamberDataRequests)};
    neighbours::devices().LoadCANProfile(position.CANpos, channel, {});
}

void restartCANChamber(int channel)
{
    const int number = channel + 1;
    if (shared().positions[channel].EVchamber == 0)
        link::forgetSetPoint(number);
    if (base::TCANSetStat &row = canChamberRow(channel); row.DataReq.empty()) {
        row.IDlist.resize(1);
        row.DataReq.resize(chamberDataRequests);
        shared().positions[channel].EVchamber = quint16(number);
    }
    resetChamberState(number);
    neighbours::devices().reviveCANChamber(number);
}

void resetChamberState(int number)
{
    if (shared().chambers.has(number))
        shared().chambers[number].ChamberState = 0;
}

} // namespace engine::start
