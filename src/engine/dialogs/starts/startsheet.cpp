#include "engine/dialogs/starts/startsheet.h"

#include "engine/base/recording/datapaths.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/shared.h"
#include "engine/link/polling/waiting.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/loading/startmessage.h"
#include "engine/start/request/names.h"
#include "engine/start/request/options.h"
#include "engine/start/request/pendingstart.h"
#include "engine/start/request/startflags.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/positionext.h"
#include "widgets/fields/form.h"

#include <QSet>

namespace engine::dialogs {
namespace {

using namespace records;
using base::shared;
using platform::trimmedText;

// A restart or a regime's next line has its data file already.
bool waitsWithNewTest(const VBPositionData &position)
{
    return position.Stat == ChannelState::Start && start::startFlagOf(position) == start::StartFlag::NewTest
           && position.RegimePos == 0;
}

// The channel may have been reset, and started anew, since it was listed.
bool stillWaits(const StartRow &row)
{
    const VBPositionData &position = shared().positions[row.channel];
    return waitsWithNewTest(position) && trimmedText(position.DataFileName) == row.preparedName;
}

StartRow rowOf(int channel)
{
    const VBPositionData &position = shared().positions[channel];
    return {.channel = channel,
            .preparedName = trimmedText(position.DataFileName),
            .initCycle = QString::number(position.initCycle),
            .numCycles = QString::number(std::max(position.EndCycle - position.initCycle - 1, 0)),
            .testName = trimmedText(position.DataFileName),
            .cRate = platform::formatMask(u"0.0########", platform::asTyped(position.CrateVal)),
            .gain = gainTexts().value(position.VGain),
            .comment = trimmedText(position.TestComment),
            .parallelR = platform::shownNumber(u"0.000###",
                                               platform::asTyped(shared().positionExts[channel].ParallelR))};
}

qint64 countIn(const QString &text)
{
    return std::max<qint64>(platform::parseInt64(text).value_or(0), 0);
}

float amountIn(const QString &text)
{
    const double amount = widgets::typedNumber(text).value_or(0);
    return amount > 0 && amount <= std::numeric_limits<float>::max() ? float(amount) : 0;
}

Result<void> checkExtension(const QString &extension, int channel)
{
    if (platform::parseInt64(extension) != base::shownNumber(channel))
        return failure("Invalid file extension. It must match the channel number");
    // The channel's data file is looked for under exactly this extension.
    if (extension == base::FormatChannelNumber(channel))
        return {};
    return failure(base::settings().ChannelNumberOffset > 0 ? "Invalid file extension. Must be 6 digits"
                                                            : "Invalid file extension.");
}

// An empty cell stands for none.
bool isReadable(const SheetColumn &column, const StartRow &row)
{
    if (!column.text || platform::trim(row.*column.text).isEmpty())
        return true;
    if (column.text == &StartRow::initCycle || column.text == &StartRow::numCycles)
        return platform::parseInt64(row.*column.text).has_value();
    if (column.text == &StartRow::cRate || column.text == &StartRow::parallelR)
        return widgets::typedNumber(row.*column.text).value_or(INFINITY) <= std::numeric_limits<float>::max();
    return true;
}

Result<void> checkRow(const StartSheet &sheet, const StartRow &row)
{
    constexpr qint64 lastCycle = std::numeric_limits<u16>::max() - 1;
    const QString name = platform::trim(row.testName);
    const QString baseName = start::withoutExtension(name);
    const start::Checked named = start::checkTestName(baseName);
    if (!named && named.error().code == StartResult::NameTooLong)
        return failure("Filename too long");
    if (const Result<void> extension = checkExtension(name.mid(baseName.size() + 1), row.channel); !extension)
        return extension;
    if (!named)
        return failure(named.error().text);
    const auto unreadable = std::ranges::find_if(
        sheet.columns, [&](const SheetColumn &column) { return !isReadable(column, row); });
    if (unreadable != sheet.columns.end())
        return failure(QString("\"%1\" under \"%2\" of channel %3 is not a valid number.")
                           .arg(row.*unreadable->text, unreadable->title,
                                QString::number(base::shownNumber(row.channel))));
    if (const Result<void> isClear = platform::checkIsClear(row.parallelR, "ohms");
        !isClear && sheet.has(&StartRow::parallelR))
        return isClear;
    if (countIn(row.initCycle) > lastCycle - countIn(row.numCycles))
        return failure(QString("The cycles of channel %1 must end at cycle %2 or before.")
                           .arg(base::shownNumber(row.channel))
                           .arg(lastCycle));
    return {};
}

Result<void> checkRows(const StartSheet &sheet, const std::vector<StartRow> &rows)
{
    QSet<QString> names;
    for (const StartRow &row : rows)
        names << platform::trim(row.testName).toCaseFolded();
    for (const QString &archived : start::findFilesPolling(start::archiveFolder(), "*")) {
        if (names.contains(archived.toCaseFolded()))
            return failure(archived + " already exists.");
    }
    for (const StartRow &row : rows) {
        if (const Result<void> checked = checkRow(sheet, row); !checked)
            return checked;
    }
    return {};
}

void store(const StartSheet &sheet, const StartRow &row)
{
    VBPositionData &position = shared().positions[row.channel];
    start::enterCycles(row.channel, int(countIn(row.initCycle)), int(countIn(row.numCycles)));
    position.CrateVal = amountIn(row.cRate);
    if (sheet.has(&StartRow::gain))
        position.VGain = u8(std::max<qsizetype>(gainTexts().indexOf(row.gain), 0));
    shared().positionExts[row.channel].ParallelR =
        sheet.has(&StartRow::parallelR) ? amountIn(row.parallelR) : 0;
    start::SetChannelComment(row.channel, row.comment);
    start::renamePreparedTest(row.channel, platform::trim(row.testName));
    start::pendingStart(row.channel).isLeftToOperator = false;
}

} // namespace

bool StartSheet::has(QString StartRow::*text) const
{
    return std::ranges::count(columns, text, &SheetColumn::text) > 0;
}

QString StartSheet::cell(int row, int column) const
{
    const auto text = columns[column].text;
    return text ? rows[row].*text : QString::number(base::shownNumber(rows[row].channel));
}

bool StartSheet::holdsBack(int channel) const
{
    const auto row = std::ranges::find(rows, channel, &StartRow::channel);
    return row != rows.end() && stillWaits(*row);
}

QStringList gainTexts()
{
    return {"Gain x1", "Gain x2", "Gain x4", "Gain x8", "Gain /1", "Gain /2", "Gain /4", "Gain /8"};
}

StartSheet sheetOfWaitingStarts(bool withParallelR)
{
    StartSheet sheet{.columns = {{"Channel", nullptr},
                                 {"Init Cycle", &StartRow::initCycle},
                                 {"Num Cycles", &StartRow::numCycles},
                                 {"Test Name", &StartRow::testName},
                                 {"Amps C", &StartRow::cRate}}};
    if (base::settings().UseVGain)
        sheet.columns.push_back({"V gain", &StartRow::gain});
    sheet.columns.push_back({"Comment", &StartRow::comment});
    if (withParallelR)
        sheet.columns.push_back({"Parallel R", &StartRow::parallelR});
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (waitsWithNewTest(shared().positions[channel]) && start::pendingStart(channel).isLeftToOperator)
            sheet.rows.push_back(rowOf(channel));
    }
    sheet.prepared = sheet.rows;
    return sheet;
}

void keepEntries(StartSheet &sheet, const StartSheet &earlier)
{
    for (std::size_t row = 0; row < sheet.rows.size(); ++row) {
        const auto known = std::ranges::find(earlier.prepared, sheet.prepared[row]);
        if (known != earlier.prepared.end())
            sheet.rows[row] = earlier.rows[known - earlier.prepared.begin()];
    }
}

void nameRow(StartRow &row, const QString &baseName)
{
    row.testName = baseName + "." + base::FormatChannelNumber(row.channel);
}

void nameRows(std::span<StartRow> rows, const NameSeries &series)
{
    const int rowsPerNumber = series.leads == Leads::Four ? 2 : 1;
    for (int index = 0; index < std::ssize(rows); ++index) {
        QString name =
            series.stem
            + QString::number(series.first + index / rowsPerNumber).rightJustified(series.digits, u'0');
        if (series.leads != Leads::Ignore)
            name += index % rowsPerNumber == 0 ? "A" : "B";
        if (series.conditioningDay > 0)
            name += QString::number(series.conditioningDay);
        nameRow(rows[index], name);
    }
}

Result<void> confirmStarts(const StartSheet &sheet)
{
    std::vector<StartRow> rows;
    std::ranges::copy_if(sheet.rows, std::back_inserter(rows), stillWaits);
    return checkRows(sheet, rows).map([&] {
        for (const StartRow &row : rows) {
            if (stillWaits(row))
                store(sheet, row);
            link::pollDueBoards();
        }
        *shared().startPending = wordTrue;
    });
}

void cancelStarts(const StartSheet &sheet)
{
    for (const StartRow &row : sheet.rows) {
        if (stillWaits(row))
            start::cancelPreparedStart(row.channel);
    }
    *shared().startPending = wordTrue; // others may wait
}

} // namespace engine::dialogs
