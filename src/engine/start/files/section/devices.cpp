/*
 * Writes what one section of a data file says about a channel's smart battery and CAN link. Each
 * add function appends its bytes to the Section and stores the pointer it gets back in the header,
 * so the header it starts with matters: LastHdr and CANPtr decide what is written again. Board and
 * position come from the shared position record, and the number of boards from the settings. The
 * CAN profile takes a detour: keepCANProfile puts a copy beside the channel's other called files,
 * and addCANProfile later prefers that copy to the present profile.
 */
#include "engine/start/files/section/devices.h"

#include "engine/base/neighbours/devices.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/link/wire/frame.h"
#include "engine/start/events.h"
#include "engine/start/files/calledfiles.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/request/chamber.h"
#include "engine/start/request/pendingstart.h"
#include "records/position.h"
#include "records/smartbattery/refresh.h"

namespace engine::start {
namespace {

using namespace records;
using base::arrays;
using platform::bytesOf;

struct SmartBattery {
    int board = 0; // from 0
    int position = 0;
};

int olderBoardCount()
{
    const TSystemRecord &settings = base::settings();
    return settings.Smart_Battery_Boards + settings.SMB2_Boards + settings.SMB3_Boards;
}

std::optional<SmartBattery> smartBatteryOf(int channel)
{
    // SMBbrd counts from 1, with 0 for no battery, while SMBpos counts from 0. SMBbrd 2 with
    // SMBpos 3 thus becomes board 1, position 3, which index the arrays directly.
    const VBPositionData &position = base::shared().positions[channel];
    if (position.SMBbrd == 0 || position.SMBpos >= smbPositionsPerBoard)
        return std::nullopt;
    return SmartBattery{position.SMBbrd - 1, position.SMBpos};
}

RefreshSettingsPlace addRefreshSettings(Section &section, int channel)
{
    // Settings chosen for this start are asked for by channel, others with -1. File pointers count
    // from 1, so the 1 taken off `add` makes an offset from 0. Without settings the place keeps
    // its defaults and nothing is appended.
    const bool chosen = pendingStart(channel).advanced.UseSMBRefresh;
    const QByteArray settings = neighbours::devices().refreshSettingsForFile(chosen ? channel : -1);
    return settings.isEmpty() ? RefreshSettingsPlace{}
                              : RefreshSettingsPlace{section.add(settings) - 1, i32(settings.size())};
}

// Empty when the channel reads no signals.
QByteArray presentProfile(int channel)
{
    // CANpos counts from 1, so 0 gives -1 here and ends as an empty profile, as does a row without
    // a name.
    const int position = base::shared().positions[channel].CANpos - 1;
    const auto &rows = arrays().canPositions;
    if (position < 0 || position >= base::settings().CAN_Channels || !rows.has(position)
        || rows[position].ProfileName.isEmpty())
        return {};
    return presentContent(inCANFolder(rows[position].ProfileName));
}

void addProfile(Section &section, const QByteArray &content)
{
    // An empty profile leaves CANPtr as it was, so that it never points to a copy of no length.
    if (!content.isEmpty())
        section.header.CANPtr = section.add(content);
}

} // namespace

void addSmartBatteryHeader(Section &section, int channel)
{
    // For the older boards only this much of the header record goes into the file.
    constexpr qsizetype storedHeaderBytes = 256;
    const std::optional<SmartBattery> battery = smartBatteryOf(channel);
    if (!battery) {
        section.header.SMBhdrPtr = 0;
    } else if (base::settings().SMB4_Boards > 0) {
        section.header.SMBhdrPtr = section.add(
            bytesOf(neighbours::devices().GetPosHdrStatus(battery->board, battery->position).data));
    } else if (battery->board < olderBoardCount()) {
        // The older boards are read from the status kept in the arrays, whereas above the device
        // is asked. A board number beyond them leaves the pointer that the section began with.
        const TSMBhdr &raw = arrays().smbStatus[battery->board].Pos[battery->position].HeaderData;
        section.header.SMBhdrPtr = section.add(bytesOf(raw).first(storedHeaderBytes));
    }
}

void addSmartBatterySettings(Section &section, int channel)
{
    HeaderType &header = section.header;
    // Cleared first, because the header may start with pointers of an earlier section, and the
    // branch below isn't taken for each channel.
    header.SMBPosSettingsPtr = header.SMBHeaderSettingsPtr = 0;
    RefreshSettingsPlace refresh;

    const std::optional<SmartBattery> battery = smartBatteryOf(channel);
    const int modules = base::settings().SMB4_Boards;
    if (battery && battery->board < olderBoardCount() + modules && !link::hasWideBoards()) {
        const auto [board, position] = *battery;
        header.SMBVersion = modules > 0 ? 4 : 3;
        if (modules > 0) {
            header.SMBPosSettingsPtr = section.add(bytesOf(neighbours::devices().SMB4Setup(board, position)));
            header.SMBHeaderSettingsPtr =
                section.add(bytesOf(neighbours::devices().SMB4HeaderSetup(board, position)));
            // LastHdr is the place of the section before. Up to 1 it means that there is none, or
            // only the one at the start of the file; later sections don't repeat the settings.
            if (header.LastHdr <= 1)
                refresh = addRefreshSettings(section, channel);
        } else {
            header.SMBPosSettingsPtr = section.add(bytesOf(arrays().smbSetup[board].Pos[position]));
            header.SMBHeaderSettingsPtr = section.add(bytesOf(arrays().smbHeaderSetup[board].Pos[position]));
        }
    }
    // Copied on every path, so that Spare holds a default place rather than old bytes when no
    // refresh settings were added.
    std::memcpy(header.Spare, &refresh, sizeof refresh);
}

void keepCANProfile(int channel)
{
    const QByteArray profile = presentProfile(channel);
    // Without a profile nothing is written. A failure to write is only logged, and addCANProfile
    // then falls back on the present profile.
    if (profile.isEmpty())
        return;
    if (const Result<void> kept = keepCalledFiles(channel, {{canProfileFile, profile}}); !kept)
        qCWarning(lcStart).noquote() << kept.error();
}

QByteArray keptCANProfile(int channel)
{
    // A failed read and a missing file both come out as an empty array, which callers take as "no
    // copy".
    return calledFile(channel, canProfileFile).value_or(std::nullopt).value_or(QByteArray());
}

void addCANProfile(Section &section, int channel)
{
    const int position = base::shared().positions[channel].CANpos - 1;
    if (position < 0 || section.header.CANPtr > 0) // those behind it name the same copy
        return;
    // Positions below CAN_Channels are the channel's own link, those from there on a chamber's.
    // With 8 CAN channels, CANpos 8 gives position 7 and the kept profile, while CANpos 9 gives 8
    // and the chamber's profile, which only the first section stores.
    if (position < base::settings().CAN_Channels) {
        const QByteArray kept = keptCANProfile(channel);
        addProfile(section, kept.isEmpty() ? presentProfile(channel) : kept);
    } else if (hasCANChambers() && section.isFirst()) {
        addProfile(section, presentContent(nameCANChamberProfile(channel)));
    }
}

} // namespace engine::start
