/*
 * Turns what the SMB4 link last received for a position into texts for display. smb4ReadingsOf
 * gives the full field tables of one position, and smb4SummaryOf a single line with a coloured
 * status. Both judge age alike: data older than two seconds is stale, and an age that reaches back
 * to the clock's start means that nothing came. Nothing is kept between calls.
 */
#include "engine/dialogs/smartbattery/smb4readings.h"

#include "engine/base/stores/debugsettings.h"
#include "engine/base/timing/clocks.h"
#include "engine/devices/smb4/smb4link.h"
#include "engine/devices/smbdetails/clientstates.h"
#include "engine/link/smartbattery/modules.h"
#include "formats/datafile/smbfields.h"
#include "platform/bytes.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/smartbattery/smb4fields.h"
#include "records/smartbattery/units.h"

namespace engine::dialogs {
namespace {

using namespace devices::smb4;
using formats::SmbFormat;
using platform::formatFixed;
using SmbPlace = devices::smb::Place;

constexpr qint64 second_us = 1'000'000, oldestFreshData_us = 2 * second_us;
constexpr int longestDataText = 125, longestHeaderText = 32;
// Status values from 254 up mean that there is no client whose versions or voltage could be shown.
constexpr quint8 noServer = 254, noClient = 255;
// A client's data age with this value is shown as a dash.
constexpr quint16 unknownAge = 0xFFFF;

QString valueText(const records::TSMB4Setup &list, int index, const records::TSMB4ScanData &scan,
                  int longestText)
{
    const records::TSMB4ScanEntry &entry = list.Settings.ScanList[index];
    formats::SmbField field{.length = entry.storage_space,
                            .offset = entry.data_offset + records::smb4FieldHead,
                            .format = SmbFormat(list.SWSettings.ScanList[index].FormatType),
                            .generation = formats::SmbGeneration::Newer};
    // Only text and raw bytes are cut to the display length, 125 for data and 32 for headers.
    // Cutting a number would change its value.
    if (field.format == SmbFormat::Text || field.format == SmbFormat::Bytes)
        field.length = std::min(field.length, longestText);
    formats::SmbValue value;
    formats::decodeSmbValue(field, platform::bytesOf(scan.RawData), value);
    // Null characters become spaces, so that they don't get into the table cell.
    return value.SMBvalStr.replace(QChar(0), u' ');
}

// `silence` stands in place of every status unless it is empty.
std::vector<FieldReading> readingsOf(const records::TSMB4Setup &list, const records::TSMB4ScanData &scan,
                                     const TClientDataStat &statuses, int longestText, const QString &silence)
{
    const QStringList statusTexts = {"Not read", "OK", "Bad Addr", "No data", "Bad Len"};
    std::vector<FieldReading> rows;
    // Settings, software settings and statuses are parallel, so one index must mean the same field
    // in all three.
    for (int index = 0; index < records::fieldCount(list.Settings); ++index) {
        const records::TSMB4ScanEntry &entry = list.Settings.ScanList[index];
        // A status beyond the five texts gives an empty cell, not an error.
        rows.push_back({platform::trimmedText(list.SWSettings.ScanList[index].Designator),
                        hexText(entry.dev_addrs, 2), hexText(entry.reg_addrs, 2),
                        valueText(list, index, scan, longestText),
                        silence.isEmpty() ? statusTexts.value(statuses[index]) : silence});
    }
    return rows;
}

// Gives nothing for an unknown code, so that each caller can choose its own wording:
// clientStatusText shows the bare code, statusCell adds "Unknown".
std::optional<QString> plainStatusText(quint8 status)
{
    if (status == noServer || status == noClient)
        return status == noServer ? "No Server" : "No Client";
    const ClientState *known = clientStateOf(status);
    return known ? std::optional<QString>(known->text) : std::nullopt;
}

QString clientStatusText(quint8 status)
{
    // With SpecialClientStat set, 254 and 255 get no names of their own here and are looked up
    // like other codes.
    if (!base::debugSettings().SpecialClientStat)
        return plainStatusText(status).value_or(hexText(status, 2));
    const ClientState *known = clientStateOf(status);
    return known ? known->textWithCode : hexText(status, 2);
}

// Puts the age measured here before the one the client reports, converting microseconds and
// milliseconds to seconds. With 1,500,000 and 250 and the unit " s" the text is "1.50 s / 0.25 s".
QString dataAgeText(qint64 age_us, const records::TSMB4ClientInfo &client, const QString &unit)
{
    return formatFixed(double(age_us) / second_us, 2) + unit + " / "
           + formatFixed(client.scan_data_age_ms / 1000.0, 2) + unit;
}

// What never came is as old as the clock.
bool neverCame(qint64 age_us)
{
    // The clock is read later than the age was, so the two are compared with a second to spare. At
    // a clock of 100 s an age of 99.5 s counts as never. Data that arrived within the clock's
    // first second counts so too.
    return base::PerfCounterUs() - age_us < second_us;
}

QString headerAgeText(SmbPlace place, const QString &unit)
{
    const qint64 age_us = GetTimeSinceLastHdrData_us(place.board, place.position);
    return neverCame(age_us) ? "Not acquired" : formatFixed(double(age_us) / second_us, 2) + unit;
}

widgets::Cell statusCell(SmbPlace place, const PosStatus &status, qint64 age_us)
{
    const quint8 state = status.client.Status_Client;
    // Only the fields in the list are looked at. With an empty list hasNoData is true, so an idle
    // client without fields shows "No Data".
    const auto fields =
        std::span(status.fields).first(records::fieldCount(setupOf(place).SMB4Setup.Settings));
    const bool hasNoData = std::ranges::all_of(fields, [](quint8 each) { return each == InvalidField; });
    // Replaces only states up to ClientIdle; a higher state keeps its own text even when the data
    // is old.
    if (state <= link::SmbModule::ClientIdle && (age_us > oldestFreshData_us || hasNoData))
        return {"No Data", Qt::black, red};
    const ClientState *known = clientStateOf(state);
    return {plainStatusText(state).value_or(hexText(state, 2) + " Unknown"), Qt::black,
            known ? known->ground : red};
}

} // namespace

Smb4Readings smb4ReadingsOf(SmbPlace place)
{
    const auto [board, position] = place;
    const PositionSetup &setup = setupOf(place);
    const PosStatus status = GetPosStatus(board, position);
    const records::TSMB4ClientInfo &client = status.client;
    const records::TSMB4ScanData header = GetPosHdrStatus(board, position);
    const qint64 age_us = GetTimeSinceLastData_us(board, position);
    // A client that is reading counts as fresh even when its last data is older than two seconds.
    // Otherwise each field's status gives way to "No Client Data", while the values stay visible.
    const bool isFresh = age_us <= oldestFreshData_us || link::isReading(client.Status_Client);

    Smb4Readings readings{
        .data = readingsOf(setup.SMB4Setup, status.scan, status.fields, longestDataText,
                           isFresh ? "" : "No Client Data"),
        .header = readingsOf(setup.SMB4HeaderSetup, header, GetHeaderClientDataStat(board, position),
                             longestHeaderText,
                             link::isReading(header.ClientInfo.Status_Client) ? "" : "No Client"),
        .clientStatus = clientStatusText(client.Status_Client) + " - " + GetStateString(board, position),
        .busVoltage = "-",
        .sinceData = neverCame(age_us) ? "Never" : dataAgeText(age_us, client, {}),
        .sinceHeader = headerAgeText(place, {})};
    // Without a client the voltage stays a dash and the versions stay empty.
    if (client.Status_Client < noServer) {
        readings.versions =
            versionsHint(QString("%1:%2").arg(client.BL_FW_Ver_Major).arg(client.BL_FW_Ver_Minor),
                         QString("%1:%2").arg(client.App_FW_Ver_Major).arg(client.App_FW_Ver_Minor));
        readings.busVoltage = formatFixed(client.BusVoltage * records::smbVoltsPerCount, 2) + " V";
    }
    return readings;
}

PositionSummary smb4SummaryOf(SmbPlace place)
{
    const PosStatus status = GetPosStatus(place.board, place.position);
    const qint64 age_us = GetTimeSinceLastData_us(place.board, place.position);
    PositionSummary summary{.status = statusCell(place, status, age_us),
                            .lastHeader = headerAgeText(place, " s")};
    // When several channels share the position, the last one is shown.
    if (const std::vector<int> channels = channelsOn(place); !channels.empty())
        summary.channel = channels.back();
    // While a client is being programmed, this version number carries the progress.
    if (status.client.Status_Client == link::SmbModule::ProgrammingClient)
        summary.progress = status.client.App_FW_Ver_Minor;
    // Tested first, so "Never" wins over an unknown client age. An age of 0xFFFF would otherwise
    // read as about 65.5 seconds, so it becomes a dash.
    if (neverCame(age_us))
        summary.lastData = "Never";
    else
        summary.lastData =
            status.client.scan_data_age_ms == unknownAge ? "-" : dataAgeText(age_us, status.client, " s");
    return summary;
}

} // namespace engine::dialogs
