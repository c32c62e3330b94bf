/*
 * Tabulates the end voltages of indexed data files, with FRA files listed among them, under a
 * header that joins the texts of all files. newCalculation() completes the settings and copies
 * what it needs; the returned function then reads the files, has endVoltageGrid() build the grid
 * and gathers the header. checkFile() and showProcedures() treat FRA files apart, since only the
 * others go through TReadDataFile.
 */
#include "datamgmt/statistics/endvoltages/database1form.h"

#include "datamgmt/frame/boxes.h"
#include "datamgmt/statistics/endvoltages/endvoltagegrid.h"
#include "datamgmt/statistics/frame/options/endvoltagepart.h"
#include "datastore/locate.h"
#include "datawindows/procform.h"
#include "formats/datafile/headerdata.h"
#include "fralib/files/datafile.h"
#include "platform/files/paths.h"
#include "platform/time/datetime.h"

#include <QMenu>

namespace datamgmt {
namespace {

using H = StatisticsHeader;
constexpr HeaderLine started{
    &H::started, "StartLabel", "Test start date:", "Started", "Test start date:", true};
constexpr HeaderLine ended{&H::ended, "EndLabel", "Test end date:", "Ended", "Test end date:", true};
constexpr HeaderLine headerLines[] = {headerlines::name,
                                      headerlines::channel,
                                      headerlines::tester,
                                      headerlines::procedure,
                                      headerlines::description,
                                      started,
                                      ended,
                                      headerlines::comment};
constexpr StatisticsKind databaseStatistics{.sectionName = "Database Type 1 Chart",
                                            .caption = "Statistics - Primary",
                                            .openedCaption = "KVEL Database",
                                            .printTitle = "KVEL Primary Statistics",
                                            .headerLines = headerLines,
                                            .titleWidth = 2};

// "Lot 7; Lot 8; "
void addOnce(QString &texts, const QString &text)
{
    // The leading "; " lets only whole entries match: with "Lot 17; " collected, the text "7"
    // looks for "; 7; ", does not find it and is added. An empty text is added each time, as a
    // bare "; ".
    const QString entry = text + "; ";
    if (text.isEmpty() || !("; " + texts).contains("; " + entry))
        texts += entry;
}

StatisticsHeader headerOf(const std::vector<const DatabaseFileReader *> &files)
{
    StatisticsHeader header;
    std::optional<FileDischarge::Times> times;
    for (const DatabaseFileReader *file : files) {
        const DatabaseFileReader::Header &ofFile = file->header();
        addOnce(header.name, platform::baseNameOf(file->name()));
        addOnce(header.procedure, ofFile.test);
        addOnce(header.description, ofFile.description);
        addOnce(header.tester, ofFile.tester);
        addOnce(header.comment, ofFile.comment);
        // Channels are not merged: two files on channel 3 give "3; 3; ".
        header.channel += QString("%1; ").arg(ofFile.channel);
        // FRA files have no discharge, and a discharge can lack times. Both still count in the
        // texts above.
        if (!file->discharge() || !file->discharge()->times)
            continue;
        const FileDischarge::Times &own = *file->discharge()->times;
        // Widens the span: 10:00 to 12:00 and 09:00 to 11:00 become 09:00 to 12:00.
        times = times
                    ? FileDischarge::Times{std::min(times->first, own.first), std::max(times->last, own.last)}
                    : own;
    }
    if (times) {
        header.started = platform::dateTimeText(times->first);
        header.ended = platform::dateTimeText(times->last);
    }
    return header;
}

QString procedureLine(const formats::THeaderData &header)
{
    return header.ProcName + ".000:  " + header.ProcDesc;
}

} // namespace

// Menus and actions are looked up by object name and used at once, so the base constructor must
// have made them under these names.
TDatabase1Form::TDatabase1Form(Shell &shell) : StatisticsWindow(shell, databaseStatistics, DataSettings)
{
    // What other statistics windows offer too.
    findChild<QMenu *>("File1")->removeAction(shell.command(ShellCommand::PrintCustomReport));
    for (const char *item : {"AutoRefresh1", "Sortfiles1"})
        findChild<QAction *>(item)->setVisible(false);
    // A menu's entry in the menu bar is its menuAction(), so that is what has to be hidden.
    findChild<QMenu *>("Help1")->menuAction()->setVisible(false);
}

StatisticsWindow::Calculation TDatabase1Form::newCalculation()
{
    // Comes before the copies below: it sets the scales that the grid multiplies by and the step
    // that dischargeOptions() divides by.
    DataSettings.complete();
    // UseTimeStamp is read here, so the function does not need shell() when it runs later.
    return [settings = DataSettings,
            options = DataSettings.dischargeOptions(shell().GeneralSettings.UseTimeStamp),
            readers = m_readers](const std::vector<DataFilePlace> &places,
                                 const WorkTicket &ticket) -> Statistics {
        const auto read = readers->read(places, [&](DatabaseFileReader &file) {
            return file.readOn(options, [&](int) { return ticket.isWanted(); });
        });
        if (!read.isWhole)
            return {};
        std::vector<DischargedFile> files;
        // An FRA file passes a null discharge and still gets its rows, without values.
        for (const DatabaseFileReader *file : read.files)
            files.push_back({file->name(), file->discharge()});
        return {.grid = std::make_shared<StatisticsGrid>(endVoltageGrid(files, settings)),
                .header = headerOf(read.files),
                .problems = read.problems};
    };
}

void TDatabase1Form::writeSettings(SectionWriter &writer) const
{
    endVoltageKeys(EndVoltageWindow::Database).write(writer, DataSettings);
}

bool TDatabase1Form::readSetting(const QString &key, const QString &value)
{
    return endVoltageKeys(EndVoltageWindow::Database).read(key, value, DataSettings)
           != KeyTable<EndVoltageSettings>::Bad;
}

OptionsPart *TDatabase1Form::newOptionsPart()
{
    return new EndVoltagePart(DataSettings, EndVoltagePart::WithoutCycle);
}

Result<platform::DateTime> TDatabase1Form::checkFile(const QString &path)
{
    const Result<DatabaseFileKind> kind = databaseFileKind(path);
    // Both places are filled by one arg() call, so a "%2" inside the path stays as it is.
    // trimmed() drops the line break if the error is empty.
    if (!kind)
        return failure(QString("%1 could not be opened\n%2").arg(path, kind.error()).trimmed());
    // An FRA file passes the check with 0 as its start.
    if (*kind == DatabaseFileKind::Fra)
        return 0;
    formats::TReadDataFile reader(path);
    return datastore::startOfTest(reader);
}

void TDatabase1Form::showProcedures(const QString &path)
{
    if (fralib::isDataFile(path))
        return tell(platform::fileNameOf(path) + " is an FRA data file. It has no test procedure.");
    formats::TReadDataFile reader(path);
    if (reader.Status() == formats::TReadDataFile::Open)
        datawindows::pickProcedure(reader, 0, shell().GeneralSettings.ProcFolder, this, procedureLine);
}

} // namespace datamgmt
