/*
 * Fills the event log to its last slot and times what a user does with it: show, search, count and
 * export. Showing goes through the window, while the other three call the functions beneath it
 * directly.
 */
#include "benchmarks/figures.h"
#include "utilities/sysevents/core/statistics.h"
#include "utilities/sysevents/tests/logfile.h"
#include "utilities/sysevents/windows/readsyseventsform.h"

#include <QApplication>

using namespace sysevents;
using namespace test;

TEST(EventViewer, AFullLogIsShownSearchedCountedAndExportedAtOnce)
{
    std::vector<records::TSysEventStruct> records;
    for (int i = 0; i < records::sysEventSlots; ++i)
        records.push_back(eventOf(i % 8, i % 500, i, i % 512));
    putLog(records, 5000);
    TReadSysEventsForm window;
    window.start({});
    // Processing the events inside the timed work makes the painting of the window count too.
    const auto show = [&] {
        window.LoadEventLog(eventLogPath);
        QApplication::processEvents();
    };
    bench::report("event viewer, full log shown", bench::secondsOf(show) * 1000, 500, "ms");

    const EventLog log = must(EventLog::read(eventLogPath));
    // A search that found a match early would stop there, so this one is set up to match nothing.
    const FindData missing{.Brds = "0-700", .Chans = "1-300,400", .ETypes = "0-7", .EIDs = "900-1000"};
    const auto report = [](const char *name, auto work) {
        bench::report(name, bench::secondsOf([&] { bench::keep(work()); }) * 1000, 300, "ms");
    };
    report("event viewer, full log searched", [&] { return FindNext(log, missing, 0, Direction::Forward); });
    // Unlike the search and the export, which use the log already in memory, this reads the file
    // again within the timed work.
    report("event viewer, full log counted", [&] {
        return countByTime(must(EventLog::read(eventLogPath)), {0, 99'999},
                           {.sorting = Sorting::Minute, .wanted = {.channels = "1-300"}, .type = 1});
    });
    report("event viewer, full log exported", [&] { return platform::toAnsi(tableText(log, u',')); });
}
