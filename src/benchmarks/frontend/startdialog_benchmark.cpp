/*
 * Checks that huge folders and files don't hold up the front end. The first test fills the folders
 * before it loads the laboratory, then opens the start dialog, lists the archive and starts a
 * test, and reports for each the longest time that the first board went without a poll. The second
 * puts records at the end of a 2 GB file and times how long it takes to find and read one of them.
 */
#include "benchmarks/figures.h"
#include "benchmarks/pollgap.h"
#include "frontend/start/archive/lastrecords.h"
#include "frontend/start/dialogs.h"
#include "frontend/startup/files/activefiles.h"
#include "frontend/status/commands/startcommand.h"
#include "frontend/status/window/mainstatus.h"
#include "platform/files/paths.h"
#include "records/dataheader.h"
#include "records/position.h"
#include "testing/frontend/laboratory.h"
#include "testing/windows/windows.h"

#include <QFile>
#include <QTableView>

using namespace frontend;
using namespace std::chrono_literals;
using test::must;

namespace {

const QString archive = sample::sysPath + "\\Archive";

// Makes `count` files whose names come from `pattern`, which must take one int: "Cell %06d.001"
// gives Cell 000000.001 to Cell 099999.001. A file that can't be written ends only this function,
// and the calling test goes on with a failure noted.
void fill(const QString &folder, const char *pattern, int count, const QByteArray &content = {})
{
    const QString native = platform::nativePath(folder);
    for (int number = 0; number < count; ++number) {
        QFile file(native + u'/' + QString::asprintf(pattern, number));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(content) == content.size());
    }
}

TEST(StartDialog, InALargeLaboratory)
{
    test::Laboratory lab;
    const QString procedures = sample::rootPath + "\\Procedur";
    fill(procedures, "Formation %04d.000", 5000, test::contentOf(procedures + "\\Capacity.000"));
    test::putFile(archive + "\\TestPro\\Cell.001", "");
    fill(archive, "Cell %06d.001", 100'000);
    fill(archive + "\\TestPro", "Cell %06d.001", 100'000);
    lab.load();
    settings().MaxPingRate = 1000; // so that a gap is all the front end's
    lab.switchOn();
    MainStatus mainWindow;
    mainWindow.show();
    const auto measure = [&](const char *name, const std::function<void()> &work) {
        // Polling goes on for 200 ms after the work, so that a gap still open when the work
        // returns is closed and counted.
        const auto polled = [&] {
            work();
            lab.runFor(200ms);
        };
        bench::report(name, bench::longestPollGapMs(*lab.boards[0], polled), 50, "ms");
    };

    state().positions[0].Stat = ChannelState::Selected;
    lab.runFor(1s);
    measure("longest poll gap, start dialog opens on 5,000 procedures and 100,000 archived files",
            [&] { ASSERT_TRUE(RunStartDialogs(mainWindow, aimAt(0))); });
    QWidget &dialog = test::child(mainWindow, "Initialize2");

    test::click(dialog, "AdvStartCheck");
    lab.runFor(200ms);
    measure("longest poll gap, list of 100,000 archived files", [&] {
        // Set before the click that opens the form. The half second before the cancel lets the
        // work of listing show in the gaps.
        test::onceOpen("SelectArchTestForm", [&](QWidget &form) {
            lab.runFor(500ms);
            test::click(form, "CancelBtn");
        });
        test::click(dialog, "GetInitDataBtn");
    });

    // The second click takes the first one back, so that the start below is an ordinary one.
    test::click(dialog, "AdvStartCheck");
    test::child<QTableView>(dialog, "ProcGrid").selectRow(4000);
    lab.runFor(200ms);
    measure("longest poll gap, start with 100,000 archived files", [&] {
        test::click(dialog, "StartBtn");
        ASSERT_TRUE(lab.reaches(0, ChannelState::Active));
    });
}

// The file has a hole in place of its middle, which takes as long to read and no room on the disk.
TEST(RestartRecord, NearTheEndOfALargeFile)
{
    constexpr qint64 recordSize = sizeof(records::dtType), count = 2'000'000'000 / recordSize;
    test::Laboratory lab;
    lab.switchOn(50);
    // A short real test leaves a file with proper headers, which is then extended. The channel is
    // reset before the file is opened for writing.
    lab.startTest({0}, "QuickCheck");
    ASSERT_TRUE(lab.reaches(0, ChannelState::Completed));
    dll::ResetChan(0);
    const QString path = archive + "\\Cell.001";
    auto file = must(platform::File::open(path, platform::File::Mode::Update));
    // The position in the header counts from 1 and offsets in the file from 0, hence the - 1.
    const qint64 first = must(readHeaders(file)).back().dataPtr - 1;
    auto record = must(file.recordAt<records::dtType>(first));
    // Writes only the last 1000 records, as copies of the first one that differ in number and
    // cycle. Both equal the index, so a record that is read back tells where it came from.
    for (qint64 index = count - 1000; index < count; ++index) {
        record.chInfo.Rec_Number = record.chInfo.cycle = qint32(index);
        must(file.writeAt(first + index * recordSize, platform::bytesOf(record)));
    }

    const double seconds = bench::secondsOf([&] {
        // The first of the last 20 records has the index count - 20, which the cycle has to
        // confirm.
        const int number = must(start::readLastRecords(path, 20)).at(0).number;
        EXPECT_EQ(must(ReadRestartPoint(path, number)).cycle, count - 20);
    });
    bench::report("restart record near the end of a 2 GB file", seconds * 1000, 20, "ms");
}

} // namespace
