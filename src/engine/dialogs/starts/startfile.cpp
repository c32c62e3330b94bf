#include "engine/dialogs/starts/startfile.h"

#include "engine/base/neighbours/instruments.h"
#include "engine/base/recording/datapaths.h"
#include "engine/base/state/callbacks.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/dialogs/filestems.h"
#include "engine/dialogs/starts/channelstart.h"
#include "engine/dialogs/textfile.h"
#include "engine/link/polling/longwork.h"
#include "engine/link/polling/waiting.h"
#include "engine/start/compiler/kinds.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/procedures/calltree.h"
#include "formats/procedurename.h"
#include "formats/storedtexts.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"
#include "records/position.h"
#include "records/system.h"
#include "widgets/fields/form.h"

#include <QRegularExpression>

#include <map>

namespace engine::dialogs {
namespace {

using base::shared;
using records::ChannelState;
using namespace StartField;

constexpr qsizetype longestFileName = 200;
constexpr QLatin1String randomName("Random");

std::optional<int> channelOf(const StartRow &row)
{
    const std::optional<qint64> number = platform::parseInt64(row[Channel]);
    if (!number || !shared().positions.has(base::channelOfShown(*number)))
        return std::nullopt;
    return int(base::channelOfShown(*number));
}

bool isFree(int channel)
{
    return shared().positions[channel].Stat <= ChannelState::Selected;
}

std::optional<float> amountIn(const QString &cell)
{
    const double number = widgets::typedNumber(cell).value_or(-1);
    return number >= 0 && number <= std::numeric_limits<float>::max() ? std::optional(float(number))
                                                                      : std::nullopt;
}

std::optional<RowRefusal> checkPairs(const std::vector<StartRow> &rows)
{
    std::vector<std::optional<int>> channels;
    std::ranges::transform(rows, std::back_inserter(channels), channelOf);
    for (int upper = 0; upper < std::ssize(rows); ++upper) {
        const StartRow &first = rows[upper];
        for (int lower = upper + 1; lower < std::ssize(rows); ++lower) {
            const StartRow &second = rows[lower];
            if (channels[upper] ? channels[upper] == channels[lower]
                                : first[Channel] != skippedChannel && first[Channel] == second[Channel])
                return RowRefusal{lower, Channel,
                                  "Channel " + second[Channel] + " is requested more than once."};
            if (first[FileName] != randomName && second[FileName] != randomName
                && first[FileName].compare(second[FileName], Qt::CaseInsensitive) == 0)
                return RowRefusal{lower, FileName, '"' + second[FileName] + "\" is not a unique name"};
        }
        link::pollDueBoards();
    }
    return std::nullopt;
}

struct ArchivedNames {
    ArchivedNames()
    {
        link::whilePolling(
            [this, archive = start::archiveFolder(), testPro = start::archivedProceduresFolder()] {
                data.add(platform::findFiles(archive, "*"));
                procedures.add(platform::findFiles(testPro, "*"));
            });
    }

    FileStems data, procedures;
};

std::optional<RowRefusal> checkRow(int index, const StartRow &row, const ArchivedNames &archived)
{
    const auto refuse = [index](int field, const QString &text) { return RowRefusal{index, field, text}; };
    const std::optional<int> channel = channelOf(row);
    if (!channel && row[Channel] != skippedChannel)
        return refuse(Channel, row[Channel] + " is not a valid channel.");
    if (channel && !isFree(*channel))
        return refuse(Channel, "Channel " + row[Channel] + " is not ready to start.");
    const QString &name = row[FileName];
    if (name.size() > longestFileName
        || platform::isTooLongFileName(name + u'.' + base::FormatChannelNumber(channel.value_or(0))))
        return refuse(
            FileName,
            formats::withByteCount(
                '"' + name + "\" is not a valid name. Please limit file name to a maximum of 200 characters.",
                name));
    const QString procedure = row[Procedure] + start::procedureExtension;
    if (!platform::fileExists(start::inProcedureFolder(procedure)))
        return refuse(Procedure, "The test procedure \"" + procedure + "\" does not exist.");
    if (const Result<void> named = formats::checkOuterBlanks(procedure); !named)
        return refuse(Procedure, named.error());
    for (const int field : {CRate, Weight}) {
        if (!amountIn(row[field]))
            return refuse(field, row[field] + " is not a valid number.");
    }
    if (const Result<void> comment = formats::checkComment(row[Comment]); !comment)
        return refuse(Comment, comment.error());
    const QString advice =
        R"(Enter another max. 256 character data file identifier. Use "Random" if you do not care.)";
    if (archived.data.contains(name))
        return refuse(FileName, name + " is not a unique filename. " + advice);
    if (archived.procedures.contains(name))
        return refuse(FileName, name + " is not a unique filename. Look in TestPro. " + advice);
    return std::nullopt;
}

// For the steps of a procedure and of all that it calls.
struct Needs {
    bool chamber = false, analyzer = false;
};

Needs needsOf(const QString &procedure)
{
    Needs needs;
    const auto look = [&](const start::ProcedureFile &file, int row) {
        if (row > 0) { // behind the header
            needs.chamber |= start::stepKindOf(file.rows[row]) == start::StepKind::Chamber;
            needs.analyzer |= start::textOf(file.rows[row].SType) == start::analyzerAlias;
        }
        return true;
    };
    std::ignore = start::walkCallTree(procedure, look); // the start tells of a file that can't be read
    return needs;
}

// Without a chamber a test waits for it for ever, and without an analyzer it passes over its spectra. A list
// may name the same procedure for hundreds of channels.
std::optional<RowRefusal> checkDevices(int index, const StartRow &row, std::map<QString, Needs> &known)
{
    const std::optional<int> channel = channelOf(row);
    if (!channel)
        return std::nullopt;
    const QString &procedure = row[Procedure];
    if (!known.contains(procedure))
        known[procedure] = needsOf(procedure + start::procedureExtension);
    const Needs needs = known[procedure];
    if (needs.chamber)
        return RowRefusal{index, Procedure,
                          '"' + procedure
                              + "\" sets a chamber, which a start list can't choose. Use \"Start test\"."};
    if (needs.analyzer && base::settings().SystemType != 1
        && neighbours::instruments().FRATestChanStat(*channel) < 0)
        return RowRefusal{index, Procedure,
                          QString("No FRA assigned to channel %1").arg(base::shownNumber(*channel))};
    return std::nullopt;
}

} // namespace

Result<std::vector<StartRow>> LoadStartFile(const QString &path)
{
    static const QRegularExpression extension("\\.000\\s*$"); // a name may have a point of its own
    return readSmallTextFile(path).map([](const QStringList &lines) {
        std::vector<StartRow> rows;
        for (const QString &line : lines) {
            StartRow &row = rows.emplace_back();
            std::ranges::copy(line.split(u'\t').mid(0, Count), row.begin());
            row[Procedure].remove(extension);
        }
        if (rows.size() > 1 && rows.back()[Channel].isEmpty())
            rows.pop_back();
        return rows;
    });
}

QStringList startableChannels()
{
    QStringList entries{skippedChannel};
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (isFree(channel))
            entries << QString::number(base::shownNumber(channel));
    }
    return entries;
}

std::optional<RowRefusal> CheckStartRows(const std::vector<StartRow> &rows)
{
    std::optional<RowRefusal> refusal = checkPairs(rows);
    if (refusal)
        return refusal;
    const ArchivedNames archived;
    std::map<QString, Needs> needs;
    for (int row = 0; !refusal && row < std::ssize(rows); ++row) {
        refusal = checkRow(row, rows[row], archived);
        if (!refusal)
            refusal = checkDevices(row, rows[row], needs);
        link::pollDueBoards();
    }
    return refusal;
}

std::vector<qint32> channelsOf(const std::vector<StartRow> &rows)
{
    std::vector<qint32> channels;
    for (const StartRow &row : rows) {
        if (const std::optional<int> channel = channelOf(row))
            channels.push_back(*channel);
    }
    return channels;
}

void startRows(const std::vector<StartRow> &rows)
{
    base::deselectChannels();
    for (const StartRow &row : rows) {
        const std::optional<int> channel = channelOf(row);
        if (!channel || !isFree(*channel))
            continue;
        startOneChannel(*channel, {.TestComment = row[Comment],
                                   .CANpos = shared().positions[*channel].CANpos - 1,
                                   .Mass = amountIn(row[Weight]).value(),
                                   .Crate = amountIn(row[CRate]).value(),
                                   .PName = row[Procedure] + start::procedureExtension,
                                   .TName = row[FileName],
                                   .hasStartPage = false});
        base::frontEnd().DoEventsVB(); // hundreds of rows take many seconds
    }
}

} // namespace engine::dialogs
