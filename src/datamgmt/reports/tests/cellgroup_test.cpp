#include "datamgmt/reports/cellgroup/groupsettings.h"
#include "datamgmt/reports/cellgroup/groupstatistics.h"
#include "datamgmt/reports/tests/cellentry.h"
#include "datamgmt/reports/tests/reportsclient.h"
#include "platform/texts/text.h"

#include <QComboBox>
#include <QPlainTextEdit>

using namespace datamgmt;
using namespace test;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class GroupReportForm : public ReportsClient
{
protected:
    GroupReportForm()
    {
        QImage logo(160, 60, QImage::Format_RGB32);
        logo.fill(Qt::darkCyan);
        logo.save(platform::nativePath(logoPath));
        putFile("C:\\Trevik\\KVELReport009.info",
                "[Company Logo]\r\n" + QByteArray(logoPath) + "\r\n[Chemistry]\r\nLithium\r\nZinc\r\n");
    }

    // Rests, and is then discharged in the third step with a record a minute; rests again.
    static QString putTested(const QString &name, double ampHoursPerMinute = 0.01)
    {
        legacy::FileBuilder file(
            {.steps = {
                 {"  Rest  "}, {"  Rest  "}, {"Dischrge", " Resis  ", "3.9"}, {"  Rest  "}, {"  End   "}}});
        int number = 0;
        const auto add = [&](int step, int minute, double volts, double ampHours) {
            file.add({.number = ++number,
                      .mode = step == 3 ? 2 : 4,
                      .step = step,
                      .endCode = minute > 0,
                      .seconds = 60.0 * number,
                      .stepSeconds = 60.0 * minute,
                      .volts = volts,
                      .amps = step == 3 ? 0.6 : 0,
                      .ampHours = ampHours});
        };
        for (int step : {1, 2}) {
            for (int minute = 0; minute < 3; ++minute)
                add(step, minute, 3.3, 0);
        }
        for (int minute = 0; minute <= 100; ++minute)
            add(3, minute, 3.2 - 0.01 * minute, ampHoursPerMinute * minute);
        for (int minute = 0; minute < 20; ++minute)
            add(4, minute, 2.6, 0);
        return putFile(active + name, file.bytes);
    }

    // With the settings form in between, whose "Print" is pressed once `edit` has seen it.
    Pdf printedFrom(const QStringList &files, std::function<void(QWidget &form)> edit = {})
    {
        return printed("KVEL Report 009", files, [=](QWidget &) {
            onceOpen("KVELReport009", [=](QWidget &form) {
                if (edit)
                    edit(form);
                click(form, "PrnBtn");
                click(form, "CancelBtn");
            });
        });
    }

    static constexpr char logoPath[] = "C:\\Trevik\\Logo.bmp";
};

TEST_F(GroupReportForm, ComparesTheCellsAtEachCutOffVoltage)
{
    const QStringList files = {putTested("Lot7.001"), putTested("Lot7.002", 0.012),
                               putTested("Lot7.003", 0.011)};
    const Pdf pdf = printedFrom(files, [](QWidget &form) {
        for (int row = 0; const char *VCO : {"1.505", "2,755", "12.5"})
            enter(form, "VCOGrid", row++, 1, VCO);
        for (int cell = 0; cell < 3; ++cell)
            enter(form, "CellGrid", cell, 2, QString::number(17 + cell));
        enter(form, "CellGrid", 0, 3, "50,1");
        enter(form, "CellGrid", 0, 7, "50.4");
        enter(form, "CellGrid", 1, 13, "2");
        lookAt(form);
    });
    EXPECT_EQ(user.seen(), QStringList());
    const auto textOf = [&](int page) { return pdf.text(page).toStdString(); };
    ASSERT_EQ(pdf.pageCount(), 17);
    for (int page = 1; page <= pdf.pageCount(); ++page)
        keepPicture(pdf.picture(page, 110), QString("Group%1").arg(page, 2, 10, QChar(u'0')));
    EXPECT_THAT(textOf(1), HasSubstr("Number of Cells 3 VCO(s) (V) 12.5 / 2.755 / 1.505"));
    // Already below 12.5 V when the discharge began.
    EXPECT_THAT(textOf(6),
                HasSubstr("00017 0.000 3.300 3.200 0.000 3.900 0.000 0.000 0.000 0.000 1.000 0.000"));
    // 44 minutes from 3.2 to 2.76 V.
    EXPECT_THAT(textOf(4),
                HasSubstr("Ah Vbar Max 0.528 2.980 Min 0.440 2.980 Med 0.484 2.980 Mean 0.484 2.980 SD "
                          "0.044 0.000 COV(%) 9.091 0.000 N 3 3"));
    EXPECT_THAT(
        textOf(7),
        HasSubstr("00018 0.733 3.300 3.200 3.200 3.900 2.980 764.102 0.000 0.528 2.000 0.264 * 00019"));
    // Never down to 1.505 V: the discharge's end stands in, not that of the rest behind it.
    EXPECT_THAT(textOf(8),
                HasSubstr("00017 1.667 3.300 3.200 3.200 3.900 2.700 692.308 0.000 1.000 1.000 1.000"));
    EXPECT_THAT(textOf(17), HasSubstr("001 00017 50.1 50.4 0.3 002 00018 003"));
}

TEST_F(GroupReportForm, GoesOnOnFurtherPagesAndWithoutWhatCannotBeRead)
{
    QStringList files = {active + "Lot7.999"};
    for (int cell = 1; cell <= 60; ++cell)
        files << putTested(QString("A long name of a lot.%1").arg(cell, 3, 10, QChar(u'0')),
                           cell % 5 == 0   ? 0.004
                           : cell % 7 == 0 ? 0.0085
                                           : 0.01 + 0.00001 * (cell % 3));
    const Pdf pdf = printedFrom(files, [&](QWidget &form) {
        enter(form, "VCOGrid", 0, 1, "2.755");
        enter(form, "ScaleGrid", ScaleTable::GraphMajorDiv, 2, "0.00001");
        for (int row = GroupSettings::PartNumber; row < GroupSettings::commonRows; ++row) {
            if (child<QTableView>(form, "CommonGrid")
                    .model()
                    ->index(row, 1)
                    .flags()
                    .testFlag(Qt::ItemIsEditable))
                enter(form, "CommonGrid", row, 1, "A text that is much longer than its place on the paper");
        }
        child<QPlainTextEdit>(form, "TestNotesMemo")
            .setPlainText(QString("Many notes. ").repeated(20).append('\n').repeated(40));
    });
    for (int page = 1; page <= pdf.pageCount(); ++page)
        keepPicture(pdf.picture(page, 110), QString("LongGroup%1").arg(page, 2, 10, QChar(u'0')));
    ASSERT_EQ(pdf.pageCount(), 17);
    EXPECT_THAT(pdf.text(1).toStdString(), HasSubstr("Number of Cells 60"));
    EXPECT_THAT(pdf.text(4).toStdString(), HasSubstr("Many notes."));
    EXPECT_THAT(pdf.text(5).toStdString(), HasSubstr("N 60 60"));
    EXPECT_THAT(pdf.text(5).toStdString(), HasSubstr("00000 (0.176); Ah Vbar Max 0.441 2.980 Min 0.374"));
    EXPECT_THAT(pdf.text(7).toStdString(), HasSubstr("0.176 1.000 0.176 00000 1.000 * Median"));
    EXPECT_THAT(pdf.text(9).toStdString(), HasSubstr("…"));
    for (const QString &box : user.seen())
        EXPECT_TRUE(box.contains("Lot7.999") || box.startsWith("Invalid entry")) << box.toStdString();
}

TEST_F(GroupReportForm, LetsChooseImageDateAndWhatTheInfoFileOffers)
{
    const auto clickCommon = [](QWidget &form, int row) {
        auto &view = child<QTableView>(form, "CommonGrid");
        const QModelIndex cell = view.model()->index(row, 1);
        view.scrollTo(cell);
        QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, view.visualRect(cell).center());
    };
    const Pdf pdf = printedFrom({putTested("Lot7.001")}, [&](QWidget &form) {
        FileAnswers answers({"C:\\Trevik\\Second.bmp"});
        QFile::copy(platform::nativePath(logoPath), platform::nativePath("C:\\Trevik\\Second.bmp"));
        onceOpen("ImageForm", [](QWidget &image) {
            click(image, "BrowseBtn");
            lookAt(image);
            click(image, "OKBtn");
        });
        clickCommon(form, GroupSettings::CompanyLogo);
        EXPECT_EQ(cellText(form, "CommonGrid", GroupSettings::CompanyLogo, 1), "Second.bmp");

        clickCommon(form, GroupSettings::DateReceipt);
        press(child<QWidget>(form, "MonthCalendar"), Qt::Key_Return); // today
        EXPECT_EQ(cellText(form, "CommonGrid", GroupSettings::DateReceipt, 1),
                  cellText(form, "CommonGrid", GroupSettings::ReportDate, 1));
        enter(form, "CommonGrid", GroupSettings::Chemistry, 1, "z");
        enter(form, "VCOGrid", 0, 1, "2.755");
    });
    EXPECT_THAT(pdf.text(1).toStdString(), HasSubstr("Chemistry Zinc"));
    EXPECT_THAT(contentOf("C:\\Trevik\\KVELReport009.info").toStdString(), HasSubstr("Zinc\r\n"));
}

TEST_F(GroupReportForm, OpensWhatItSaved)
{
    const QString path = charts + "Lot7.Rep009", file = putTested("Lot7.001");
    const auto fillIn = [&](QWidget &form) {
        enter(form, "VCOGrid", 0, 1, "2.755");
        enter(form, "VCOGrid", 1, 1, "Auto");
        enter(form, "CommonGrid", GroupSettings::ProjectNumber, 1, "Serial 5, \"B\"");
        enter(form, "ScaleGrid", ScaleTable::GraphMaximum, 1, "4,5");
        child<QPlainTextEdit>(form, "TestNotesMemo").setPlainText("One\n\n[VIX]\n[Two]");
        type(form, "VIXEdit", "00017");
        FileAnswers answers({path});
        click(form, "SaveBtn");
    };
    printedFrom({file}, fillIn);
    EXPECT_THAT(user.seen(), ElementsAre("Invalid entry \"Auto\""));
    putFile(system + "\\Archive\\Lot7.001", contentOf(file));
    putFile(charts + "Lot7.001", "another test of this name");
    must(platform::removeFile(file));
    const auto check = [&](QWidget &form) {
        click(form, "OpenBtn"); // the same once more, without a question
        EXPECT_EQ(cellText(form, "CellGrid", 0, GroupSettings::Name), "Lot7");
        EXPECT_EQ(cellText(form, "CellGrid", 0, GroupSettings::Mass), "12.500"); // the data file's
        EXPECT_EQ(cellText(form, "VCOGrid", 0, 1), "2.755");
        EXPECT_EQ(cellText(form, "CommonGrid", GroupSettings::ProjectNumber, 1), "Serial 5, \"B\"");
        EXPECT_EQ(cellText(form, "ScaleGrid", ScaleTable::GraphMaximum, 1), "4.5");
        EXPECT_EQ(child<QPlainTextEdit>(form, "TestNotesMemo").toPlainText(), "One\n\n[VIX]\n[Two]");
        EXPECT_EQ(child<QLineEdit>(form, "VIXEdit").text(), "00017");
        click(form, "CancelBtn");
    };
    onceOpen("CustomReportDlg", [&](QWidget &dialog) {
        child<QComboBox>(dialog, "ReportComboBox").setCurrentText("KVEL Report 009");
        lookAt(dialog, "CustomReportOfGroup");
        FileAnswers answers({path, path});
        click(dialog, "FilePAMassBox");
        onceOpen("KVELReport009", check);
        click(dialog, "OpenBtn");
        click(dialog, "CancelBtn");
    });
    click(*window, "PrintCustomReport1");
    EXPECT_EQ(user.seen().size(), 1) << "the test was found in the Archive";

    const QStringList lines = must(platform::readLines(path));
    forEachMutation(contentOf(path), [&](const QByteArray &damaged) {
        GroupSettings settings;
        takeLines(settings, platform::decodeLines(damaged));
        EXPECT_FALSE(linesOf(settings).isEmpty());
    });
}

TEST_F(GroupReportForm, SettingsOfOtherCellsLeaveTheChosenOnesUnderTheReport)
{
    const QString path = charts + "Lot7.Rep009";
    GroupSettings saved;
    saved.common[GroupSettings::ProjectNumber] = "Ageing";
    saved.VCOs.store(0, "2.755");
    GroupSettings::Cell &cell = saved.cells.emplace_back();
    cell[GroupSettings::Name] = "Lot7";
    cell[GroupSettings::FName] = putTested("Lot7.001");
    cell[GroupSettings::Mass] = "1";
    putFile(path, linesOf(saved).join("\r\n").toLatin1());
    QString serial;
    const Pdf pdf = printedFrom({putTested("Lot8.002")}, [&](QWidget &form) {
        FileAnswers answers({path});
        enter(form, "CellGrid", 0, GroupSettings::Serial, "4711");
        user.willAnswer(platform::Button::No);
        click(form, "OpenBtn");
        serial = cellText(form, "CellGrid", 0, GroupSettings::Serial);
    });
    EXPECT_EQ(serial, "4711");
    EXPECT_TRUE(pdf.text(1).startsWith("Lot8") && pdf.text(1).contains("Ageing"))
        << pdf.text(1).toStdString();
    ASSERT_EQ(user.seen().size(), 1);
    EXPECT_TRUE(user.seen().first().contains("Lot7.001") && user.seen().first().contains("Lot8.002"));
}

// A lot that runs on two testers has the same names on both. The settings are older than the test's archive.
TEST_F(GroupReportForm, SettingsOfAnotherTestersCellsAskAboutThemToo)
{
    GroupSettings saved;
    saved.VCOs.store(0, "2.755");
    GroupSettings::Cell &cell = saved.cells.emplace_back();
    cell[GroupSettings::Name] = "Lot7";
    cell[GroupSettings::FName] = putTested("Lot7.001");
    cell[GroupSettings::Mass] = "1";
    const QString path = putFile(charts + "Lot7.Rep009", linesOf(saved).join("\r\n").toLatin1()),
                  chosen = putFile("C:\\Trevik\\System\\Lab2\\Active\\Lot7.001",
                                   contentOf(cell[GroupSettings::FName])
                                       .replace(legacy::packed(legacy::startDate),
                                                legacy::packed(legacy::startDate + 0.001)));
    putFile(system + "\\Archive\\Lot7.001", contentOf(cell[GroupSettings::FName]));
    must(platform::removeFile(cell[GroupSettings::FName]));
    QString reported;
    printedFrom({chosen}, [&](QWidget &form) {
        FileAnswers answers({path});
        user.willAnswer(platform::Button::No);
        click(form, "OpenBtn");
        reported = cellText(form, "CellGrid", 0, GroupSettings::FName);
    });
    EXPECT_EQ(reported, chosen);
    ASSERT_EQ(user.seen().size(), 1);
    EXPECT_TRUE(user.seen().first().contains(chosen)) << user.seen().first().toStdString();
}

TEST(GroupStatistics, ExcludesByItsRules)
{
    struct Case {
        std::vector<double> Ah;
        int rule;
        QStringList main, secondary;
    };
    const std::vector<double> fourteen = {1.00, 1.01, 1.02, 0.99, 1.00, 1.01, 1.00,
                                          0.99, 1.01, 1.00, 1.02, 1.00, 1.01, 0.70};
    for (const Case &c : {Case{{1.00, 1.02, 1.01, 0.50, 1.03}, 1, {"00004 (0.500)"}, {}},
                          Case{{1.00, 1.02, 1.01, 1.40, 0.80}, 1, {}, {}},
                          Case{fourteen, 2, {"00014 (0.700)"}, {}}, Case{fourteen, 3, {}, {"00014 (0.700)"}},
                          Case{{1.00, 1.02, 1.01, 0.80, 1.03}, 4, {}, {"00004 (0.800)"}},
                          Case{{1.00, 1.02, 1.01, 0.99, 1.03}, 4, {}, {}}}) {
        std::vector<GroupStatistics::Cell> cells;
        for (double Ah : c.Ah)
            cells.push_back({.Serial = int(cells.size()) + 1, .Ah = Ah});
        GroupStatistics statistics(cells);
        const GroupStatistics::Exclusions found = statistics.applyRule(c.rule);
        EXPECT_EQ(found.main, c.main) << c.rule;
        EXPECT_EQ(found.secondary, c.secondary) << c.rule;
    }
    const GroupStatistics close({{.Ah = 2500.24}, {.Ah = 2500.00}, {.Ah = 2499.76}});
    EXPECT_NEAR(close.Ah().SD, 0.24, 1e-9);
}

TEST_F(GroupReportForm, TakesACorrectedMassInsteadOfTheDataFiles)
{
    const Pdf pdf =
        printed("KVEL Report 009", {putTested("Lot7.001"), putTested("Lot7.002")}, [](QWidget &dialog) {
            click(dialog, "FilePAMassBox");
            onceOpen("KVELReport009", [](QWidget &form) {
                enter(form, "VCOGrid", 0, 1, "2.5");
                enter(form, "CellGrid", 0, GroupSettings::Mass, "2");
                click(form, "PrnBtn");
                click(form, "CancelBtn");
            });
        });
    QString text;
    for (int page = 1; page <= pdf.pageCount(); ++page)
        text += pdf.text(page);
    EXPECT_THAT(text.toStdString(), testing::AllOf(HasSubstr(" 2.000 "), HasSubstr(" 12.500 ")));
}

} // namespace
