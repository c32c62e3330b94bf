/*
 * Turns the stored status, setup and raw bytes of a smart-battery position into the texts, table
 * rows and coloured cells that windows show. Callers pass either a place, whose records are then
 * looked up in the link layer, or a status record directly. The row functions decode one field's
 * bytes and pair them with a status text, while the others word the age of data, the client's
 * state and versions, and the module's measurements. No state is kept between calls, so they can
 * come in any order.
 */
#include "engine/devices/smbdetails/texts.h"

#include "engine/base/state/arrays.h"
#include "engine/devices/smbdetails/clientstates.h"
#include "engine/link/smartbattery/boards.h"
#include "engine/link/smartbattery/modules.h"
#include "engine/link/wire/requests.h"
#include "formats/datafile/smbfields.h"
#include "platform/bytes.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "platform/time/clock.h"
#include "records/smartbattery/units.h"

namespace engine::devices {
namespace {

using namespace records;
using namespace smb;
using namespace link::SmbModule;
using formats::SmbFormat;
using platform::bytesOf;
using platform::formatFixed;
using widgets::Cell;

constexpr QColor fuchsia(255, 0, 255);
enum VersionByte { LoaderMajor, LoaderMinor, ApplicationMajor, ApplicationMinor };

QString hexByte(int value)
{
    return QString::asprintf("0x%02X", value);
}

// Relies on VersionByte listing each minor number right after its major one, so `major` has to be
// LoaderMajor or ApplicationMajor.
QString versionText(const TSMBPosStatus &status, VersionByte major)
{
    return QString("%1:%2").arg(status.Version[major]).arg(status.Version[major + 1]);
}

// A tick of 0 stands for an event that never happened and gives "Never" without a unit. The
// difference is cut to 32 bits, so it stays right when the tick counter wraps: from 0xFFFFFF00 to
// 0x100 is 512 ms, shown as 0.51 with two decimals.
QString secondsSince(quint32 tick, int decimals, const char *unit = "")
{
    return tick == 0 ? "Never" : formatFixed(quint32(platform::tick32() - tick) / 1000.0, decimals) + unit;
}

QString valueText(const TSMBField &field, QByteArrayView raw)
{
    constexpr int numberBytes = 8, dateBytes = 2;
    formats::SmbField shown{
        .length = field.ByteCount, .offset = field.RawOffset, .format = SmbFormat(field.ValueType)};
    // A date is decoded from at most two bytes, even if the field is set up longer.
    if (shown.format == SmbFormat::Date)
        shown.length = std::min(shown.length, dateBytes);
    if (shown.format == SmbFormat::Binary) {
        // Leading zeros are kept so that each bit has a fixed column: a two-byte field holding 5
        // shows 0b0000000000000101.
        const int digits = 8 * std::min(shown.length, numberBytes);
        return "0b" + QString::number(formats::smbNumber(shown, raw), 2).rightJustified(digits, u'0');
    }
    formats::SmbValue value;
    formats::decodeSmbValue(shown, raw, value);
    return value.SMBvalStr.replace(QChar(0), u' ');
}

FieldReading rowOf(const TSMBField &field, const TSMBhdr &raw, const QString &status)
{
    return {platform::trimmedText(field.FieldName), hexByte(field.Device), hexByte(field.Register),
            valueText(field, bytesOf(raw)), status};
}

// The checks go from the whole position down to the single field, and the first that applies wins.
// A header scan hides the field states, and so does a client that isn't reading on boards above
// generation 1.
QString dataStatusText(SmbPlace place, int index)
{
    const TSMBPosStatus &status = link::smbStatusOf(place.board, place.position);
    const bool hasClient = link::smbGeneration(place.board) > 1;
    if (status.HeaderState != link::NoHeaderScan)
        return "Reading Header";
    if (hasClient && !link::isReading(status.State))
        return "No Client";

    const TSMBField &field = link::smbSetupOf(place.board, place.position).Pos[index];
    const TSMBhdr &raw = link::smbRawDataOf(place.board, place.position);
    switch (status.FieldStat[index]) {
    case link::NotYetRead:
        return "Not read";
    case link::WrongRegister:
        return "Bad Addr";
    case link::DeviceError:
        return "No data";
    case link::WrongByteCount:
        return "Bad Len";
    }
    // A field can arrive without an error and still hold its invalid marker, so this comparison
    // has to come before "OK".
    if (platform::valueAt<i16>(bytesOf(raw), field.RawOffset) == field.InvalidMarker)
        return hasClient ? "No Srvr" : "Fail";
    return "OK";
}

// Gives nothing outside the two scan states it words, and the callers then fall back to the time
// since the last header. An error count of 0 is left out, while 3 errors give "In progress 3".
std::optional<QString> headerProgressText(const TSMBPosStatus &status)
{
    if (status.HeaderState == link::HeaderListSent)
        return "In progress " + (status.ErrorCount ? QString::number(status.ErrorCount) : QString());
    return status.HeaderState == link::HeaderCaptured ? std::optional<QString>("-> normal") : std::nullopt;
}

Cell firstGenerationStatus(SmbPlace place, const TSMBPosStatus &status)
{
    const std::size_t fields = link::fieldsOf(link::smbSetupOf(place.board, place.position)).size();
    const auto good = std::size_t(std::count(status.FieldStat, status.FieldStat + fields, link::GoodField));
    // Tested before the comparison with `fields`: with an empty scan list both counts are 0, and
    // the text must not claim that the reading is OK.
    if (good == 0)
        return {"Reading none", Qt::black, yellow};
    if (good == fields)
        return {"Reading OK", Qt::black, lime};
    return {"Reading some. First bad field " + hexByte(quint8(status.FirstBadRegister)), Qt::black, fuchsia};
}

} // namespace

FieldReading smbDataRow(SmbPlace place, int field)
{
    return rowOf(link::smbSetupOf(place.board, place.position).Pos[field],
                 link::smbRawDataOf(place.board, place.position), dataStatusText(place, field));
}

// Header values are decoded with the header setup from HeaderData in the status record, not from
// the position's raw data. A field state other than the two tested here counts as OK.
FieldReading smbHeaderRow(SmbPlace place, int field)
{
    constexpr quint8 noHeaderData = 2;
    const TSMBPosStatus &status = link::smbStatusOf(place.board, place.position);
    const quint8 read = status.HeaderFieldStat[field];
    return rowOf(base::arrays().smbHeaderSetup[place.board].Pos[place.position].Pos[field], status.HeaderData,
                 read == link::NotYetRead ? "Not read"
                 : read == noHeaderData   ? "No data"
                                          : "OK");
}

QString secondsSinceDataText(const TSMBPosStatus &status)
{
    const quint32 complete = status.TimeOfLastData, any = status.TimeOfDataReady;
    // The signed difference keeps the order right across a wrap of the tick counter: with
    // `complete` at 0xFFFFFFF0 and `any` at 0x10 it is 32, so `any` is later. A `complete` of 0
    // has no time to compare with, so there any other tick counts as later.
    const bool isAnyLater = any != 0 && (complete == 0 || qint32(any - complete) > 0);
    return secondsSince(complete, 2) + (isAnyLater ? " / " + secondsSince(any, 2) : QString());
}

QString secondsSinceHeaderText(const TSMBPosStatus &status)
{
    return headerProgressText(status).value_or(secondsSince(status.TimeOfHeader, 0));
}

QString clientStateText(const TSMBPosStatus &status)
{
    const ClientState *known = clientStateOf(status.State);
    // A state without a table entry is shown as its code, so that it can still be identified.
    if (!known)
        return hexByte(status.State);
    return known->text + (status.State == VerifyFailed ? QString::number(status.PAC) : QString());
}

QString clientVersionsText(const TSMBPosStatus &status)
{
    return versionsHint(versionText(status, LoaderMajor), versionText(status, ApplicationMajor));
}

QString busVoltageText(const TSMBPosStatus &status)
{
    return formatFixed(status.ModuleWord1 * records::smbVoltsPerCount, 2) + " V";
}

QString busTemperatureText(const TSMBPosStatus &status)
{
    return formatFixed(smbCelsius(status.ModuleWord2), 1) + " degC";
}

std::optional<int> programmingProgress(const TSMBPosStatus &status)
{
    // In this state the version byte carries the progress, so it must not be read as a minor
    // version number.
    return status.State == ProgrammingClient ? std::optional<int>(status.Version[ApplicationMinor])
                                             : std::nullopt;
}

// The controller's link comes first, because without it the stored status says nothing current.
// First-generation boards then branch off to a count of good fields. Later ones are worded by
// client state, with the versions that the state's table entry asks for; a state without an entry
// gets a red ground.
Cell positionStatusCell(SmbPlace place)
{
    const TSMBPosStatus &status = link::smbStatusOf(place.board, place.position);
    if (link::GetBoardLinkStates().at(std::size_t(link::boardNumberOfSmb(place.board))) == 0)
        return {"No controller", Qt::black, red};
    if (link::smbGeneration(place.board) == 1)
        return firstGenerationStatus(place, status);

    const ClientState *known = clientStateOf(status.State);
    QString text = link::isReading(status.State) ? "Active" : clientStateText(status).trimmed();
    if (known && known->shownVersions == ClientState::Loader) {
        text += "; Boot Loader Version: " + versionText(status, LoaderMajor);
    } else if (known && known->shownVersions == ClientState::Both) {
        text += "; Boot Loader/Application Version: " + versionText(status, LoaderMajor) + u'/'
                + versionText(status, ApplicationMajor);
    }
    return {text, Qt::black, known ? known->ground : red};
}

// Goes by TimeOfDataReady alone, where secondsSinceDataText also shows TimeOfLastData.
QString lastDataText(const TSMBPosStatus &status)
{
    return secondsSince(status.TimeOfDataReady, 2, " s");
}

QString lastHeaderText(const TSMBPosStatus &status)
{
    return headerProgressText(status).value_or(secondsSince(status.TimeOfHeader, 0, " s"));
}

// A board or position out of range gives nine zeros. The order of the appends is the layout of the
// result: Version, ModuleByte, ModuleWord1, ModuleWord2.
std::array<quint8, 9> smb3PositionStatus(int board, int position)
{
    if (!base::arrays().smbStatus.has(board - 1) || position < 0 || position >= smbPositionsPerBoard)
        return {};
    const TSMBPosStatus &status = link::smbStatusOf(board - 1, position);
    QByteArray bytes;
    bytes.append(bytesOf(status.Version)).append(bytesOf(status.ModuleByte));
    bytes.append(bytesOf(status.ModuleWord1)).append(bytesOf(status.ModuleWord2));
    return platform::valueAt<std::array<quint8, 9>>(bytes);
}

} // namespace engine::devices
