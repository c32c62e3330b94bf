#pragma once

#include "datamgmt/program/windowkinds.h"
#include "printing/tests/support/pdf.h"
#include "printing/tests/support/privatespooler.h"
#include "records/channelstate.h"
#include "records/status.h"
#include "testing/bench/tester.h"
#include "testing/windows/windows.h"

namespace test {

// A tester with a simulated board, a client beside it, and a spooler that gets the client's reports.
class LiveReports : public testing::Test
{
protected:
    LiveReports()
    {
        putFile("C:\\DuvEzav.cfg", "\"C:\\Trevik\"\r\n\"Lab1\"\r\n");
        tester.addBoard(Bench::Transport::Udp, 100);
    }

    // A cell rests for a minute, is discharged with 2 A down to 3.4 V, suspended once meanwhile, and rests
    // again. `kind` is that of the initial data, which the test has put into the tester's record.
    void discharge(int kind)
    {
        tester.settings.Initialization_Screen = records::i16(kind);
        tester.switchOn();
        const auto minuteOfRest = [](const char *next) {
            return rest().end("StepTime", " = ", "0:1:0", next).report("StepTime", "0:0:10");
        };
        start({minuteOfRest("002"),
               test::discharge("2").end("Voltage ", "<= ", "3.4", "003").report("StepTime", "0:0:10"),
               minuteOfRest("004"), endStep()});
        using enum records::ChannelState;
        ASSERT_TRUE(eventually([&] { return tester.stateOf(0) == Active && tester.status[0].Step == 1; }));
        tester.engine->ChStopDLL(0, records::wordTrue, 0);
        ASSERT_TRUE(tester.reaches(0, Suspended));
        tester.engine->ResumePosDLL(0, 0);
        ASSERT_TRUE(tester.reaches(0, Completed));
    }

    // What the spooler got of the data file's report, through the preview. `edit` sees the dialog before.
    Pdf printed(const QString &report, const std::function<void(QWidget &dialog)> &edit = {})
    {
        datamgmt::TMainForm client(datamgmt::windowKinds());
        client.start({});
        onceOpen("CustomReportDlg", [&](QWidget &dialog) {
            child<QComboBox>(dialog, "ReportComboBox").setCurrentText(report);
            FileAnswers answers({Tester::dataFile(0)});
            click(dialog, "Button1");
            if (edit)
                edit(dialog);
            click(dialog, "PrintBtn");
        });
        if (hasPreview) {
            onceOpen("PreviewForm", [](QWidget &preview) {
                onceOpen("PrintDialog", [](QWidget &options) { static_cast<QDialog &>(options).accept(); });
                click(preview, "btnPrint");
                press(preview, Qt::Key_Escape);
            });
        }
        click(client, "PrintCustomReport1");
        return Pdf(spooler.documentOf(++printedReports));
    }

    // Those that follow the words.
    static std::vector<double> numbersBehind(const QString &words, const Pdf &pdf, int count)
    {
        std::vector<double> numbers;
        for (const QString &text : pdf.text(1).section(words, 1).trimmed().split(' ').mid(0, count))
            numbers.push_back(text.toDouble());
        return numbers;
    }

    virtual void start(const std::vector<Step> &steps) { tester.start(steps, {0}); }

    bool hasPreview = true; // one report is printed at once
    int printedReports = 0;
    PrivateSpooler spooler;
    Tester tester;
};

} // namespace test
