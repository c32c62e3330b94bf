#include "datamgmt/chart/chartwindow.h"
#include "datamgmt/core/files/datafilesearch.h"
#include "datamgmt/tests/clientfixture.h"
#include "datamgmt/timechart/catalogue/timecurves.h"
#include "formats/tests/ng/ngfile.h"
#include "platform/files/paths.h"
#include "testing/fulldisk.h"
#include "testing/mutation.h"

#include <QDir>

using namespace datamgmt;
using namespace test;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

class ChartFiles : public Client
{
protected:
    void save(const QString &item, const QString &path)
    {
        FileAnswers answers({path});
        choose(item);
    }
    void open(const QString &path)
    {
        FileAnswers answers({path});
        choose("OpenChart1");
    }
    static std::string textOf(const QString &path) { return contentOf(path).toStdString(); }
    static QByteArray chartFile(const QByteArray &section)
    {
        return "**********Trevik Chart File**********\r\nVersion\t1.0\r\nCreated:\t\r\n\r\nTime Chart\t1\r\n"
               + section;
    }

    const QString chart = charts + "Cells.QCF";
};

TEST_F(ChartFiles, KeepWhatBelongsToAFileThatIsAway)
{
    const QString first = putCell("Cell1.001"), second = putCell("Cell2.002");
    start({first, second});
    save("Savethischart1", chart);
    const std::string saved = textOf(chart);
    EXPECT_THAT(saved, HasSubstr("\t\tTimeOffset\t 0.00000000000000E+0000\r\n\t\tSpec_Cap\t"));
    window.reset();

    must(platform::moveFile(first, "C:\\Away.001"));
    start();
    open(chart);
    EXPECT_EQ(user.seen().last(), "Cannot find Cell1.001");
    EXPECT_THAT(activeChild()->fileNames(), ElementsAre(first, second));
    save("Savethischart1", chart);
    const auto withoutTime = [](std::string text) { return text.erase(0, text.find("Time Chart")); };
    EXPECT_EQ(withoutTime(textOf(chart)), withoutTime(saved));
    save("Savethischartastemplate1", charts + "Cells.QCT");
    EXPECT_EQ(user.seen().last(), "Only the settings of the first curve: Cell1.001 is used as template");
    const std::string saveAsTemplate = textOf(charts + "Cells.QCT");
    EXPECT_THAT(saveAsTemplate, HasSubstr("\t\tDataFileName\tTEMPLATE\r\n\t\tVDataType\tV\r\n"));
    EXPECT_THAT(saveAsTemplate, Not(HasSubstr("VDataLegend")));
    EXPECT_THAT(saveAsTemplate, Not(HasSubstr("Spec_Cap")));
    window.reset();

    must(platform::makeFolders(system + "\\Archive"));
    must(platform::moveFile("C:\\Away.001", system + "\\Archive\\Cell1.001"));
    start();
    open(chart);
    EXPECT_THAT(activeChild()->fileNames(), ElementsAre(system + "\\Archive\\Cell1.001", second));
}

// Its own is on another tester whose share is away.
TEST_F(ChartFiles, TellOfAnotherTestThatHasTheSameName)
{
    const QString theirs = "C:\\Lab2\\Active\\Cell1.001";
    const QByteArray cell = contentOf(putCell("Cell1.001"));
    start({putFile(theirs, cell)});
    save("Savethischart1", chart);
    const double laterStart = legacy::startDate + 1;
    putFile(active + "Cell1.001",
            QByteArray(cell).replace(legacy::packed(legacy::startDate), legacy::packed(laterStart)));
    open(chart);
    EXPECT_THAT(user.seen(), ElementsAre()) << "It is still there.";
    must(platform::removeFile(theirs));
    open(chart);
    EXPECT_EQ(user.seen().value(0),
              "In place of the saved test another one of the same name is shown: Cell1.001");

    QByteArray older = contentOf(chart);
    const qsizetype key = older.indexOf("\t\tStartDateTime");
    putFile(chart, older.remove(key, older.indexOf('\n', key) + 1 - key));
    open(chart);
    EXPECT_THAT(user.seen().value(1).toStdString(),
                HasSubstr("may be another test of the same name: Cell1.001"));
}

TEST_F(ChartFiles, KeepFiveTestsOfWhichSomeHaveMoved)
{
    QStringList cells;
    for (int number = 1; number <= 5; ++number)
        cells << putCell(QString("Cell%1.00%1").arg(number), 100 * number, 3 + 0.1 * number);
    start(cells);
    ASSERT_EQ(children().size(), 1);
    const auto content = [this]() -> ChartContent & {
        return dynamic_cast<ChartWindow &>(*activeChild()).content();
    };
    const auto lookOf = [](const TDataFileRec &file) {
        const TCurveSettings &voltage = file.curves.front();
        return std::tuple(voltage.CurveColor, voltage.Width, voltage.Legend, file.TimeOffset);
    };
    const auto pointsOfEach = [this] { // of the voltages
        std::vector<size_t> points;
        for (const Series &series : dynamic_cast<ChartWindow &>(*activeChild()).view().plot()->series) {
            if (series.curve == 0)
                points.push_back(series.x->size());
        }
        return points;
    };
    for (TDataFileRec &file : content().files) {
        file.TimeOffset = float(60 * file.id);
        file.curves.front().Width = 1 + file.id;
    }
    const std::vector<TDataFileRec> before = content().files;
    save("Savethischart1", chart);
    save("Savethischartastemplate1", charts + "Cells.QCT");
    window.reset();

    const QString archived = system + "\\Archive\\Cell2.002", aside = active + "May\\Cell4.004";
    must(platform::makeFolders(system + "\\Archive"));
    must(platform::makeFolders(active + "May"));
    must(platform::moveFile(cells[1], archived));
    must(platform::moveFile(cells[3], aside));
    must(platform::removeFile(cells[2]));
    start();
    open(chart);
    EXPECT_EQ(user.seen().last(),
              "Cannot find Cell3.003\nCell4.004 has been moved. Please remember to save your chart.");
    EXPECT_THAT(activeChild()->fileNames(), ElementsAre(cells[0], archived, cells[2], aside, cells[4]));
    for (const size_t i : {0, 1, 3, 4})
        EXPECT_EQ(lookOf(content().files[i]), lookOf(before[i]));
    EXPECT_THAT(pointsOfEach(), ElementsAre(100, 200, 400, 500));
    lookAt(*window, "FiveTestsOneGone");

    const widgets::FileChooser usual = widgets::setFileChooser([&](const widgets::FileRequest &request) {
        const bool isTemplate = request.title == "Select template file";
        return isTemplate ? QStringList{charts + "Cells.QCT"} : QStringList{aside, cells[4], cells[0]};
    });
    choose("OpenTemplate1");
    widgets::setFileChooser(usual);
    EXPECT_THAT(activeChild()->fileNames(), ElementsAre(aside, cells[4], cells[0]));
    EXPECT_THAT(pointsOfEach(), ElementsAre(400, 500, 100));
    for (const TDataFileRec &file : content().files) {
        EXPECT_EQ(file.curves.front().Width, 2);
        EXPECT_EQ(file.TimeOffset, 60);
        EXPECT_EQ(file.curves.front().Legend, "V of " + platform::fileNameOf(file.DataFileName));
    }
    lookAt(*window, "TemplateWithThreeTests");
}

TEST_F(ChartFiles, OfferTheInputsThatARestartAddsAndLeaveFormerChartsAsTheyWere)
{
    QByteArray input(77, 0);
    input.replace(14, 3, "  C");
    legacy::put(input, 29, 1.0f); // its factor
    legacy::FileBuilder cell({.auxInputs = input});
    cell.add({.number = 1, .aux = {20}});
    const QString path = putFile(active + "Cell1.001", cell.bytes);
    start({path});
    const auto opened = [this]() -> ChartWindow & { return dynamic_cast<ChartWindow &>(*activeChild()); };
    const auto show = [&](size_t curve) {
        TCurveSettings &shown = opened().content().files[0].curves.at(curve);
        shown.Plotted = true;
        shown.Yaxis = AddRightAxis;
        opened().refresh(true);
        settle();
    };
    const auto valuesOf = [&](size_t curve) {
        QStringList values;
        for (const Series &series : opened().view().plot()->series) {
            for (size_t i = 0; series.file == opened().content().files[0].id && series.curve == curve
                               && i < series.y->size();
                 ++i)
                values << QString::number(series.y->at(i));
        }
        return values.join(' ');
    };
    constexpr size_t first = fixedCurves, added = first + 1, variable = first + 1;
    opened().content().settings.Y[AddRightAxis].Data =
        quint8(opened().chartKind().YDataNames.indexOf("Temperature/degC"));
    show(first);
    opened().content().files[0].curves[variable].Legend = "Mine";

    cell.section({.auxInputs = input + input}).add({.number = 2, .aux = {21, 31}});
    putFile(path, cell.bytes);
    opened().refresh(true);
    settle();
    EXPECT_EQ(opened().chartKind().listText(opened().content().files[0], added), "T AUX2");
    EXPECT_EQ(opened().content().files[0].curves[variable + 1].Legend, "Mine");
    EXPECT_EQ(valuesOf(first), "20 21");
    show(added);
    EXPECT_EQ(valuesOf(added), "nan 31");
    save("Savethischart1", chart);
    window.reset();

    const QString battery =
        putFile(active + "Pack.002",
                NgFile({.smbScan = olderSmbSettings({{"Volt", 9, 2, 2, 2}, {"Temp", 8, 2, 2, 2}})}));
    putFile(chart, contentOf(chart) + "\tCurve\t2\r\n\t\tDataFileName\t" + path.toLatin1()
                       + "\r\n\t\tNumOfAux\t1\r\n\tCurve\t3\r\n\t\tDataFileName\t" + battery.toLatin1()
                       + "\r\n\t\tNumOfSMB\t1\r\n\t\tSMBDataLegend\t1\tCell\r\n\t\tSMBDataLegend\t2\t\r\n");
    start();
    open(chart);
    EXPECT_EQ(valuesOf(added), "nan 31");
    const std::vector<TDataFileRec> &files = opened().content().files;
    ASSERT_EQ(files.size(), 3);
    EXPECT_TRUE(files[1].curves[first].Plotted);
    EXPECT_FALSE(files[1].curves[added].Plotted);
    EXPECT_EQ(files[2].curves[first].Legend, "Cell");
    EXPECT_EQ(files[2].curves[first + 1].Legend, "Temp(0x08) of Pack.002");
}

TEST_F(ChartFiles, KeepLettersThatTheCodePageLacks)
{
    const QString folder = active + "\u0141\u00F3d\u017A\\", title = "R in m\u03A9";
    must(platform::makeFolders(folder));
    const QString cell = folder + "Cell1.001";
    must(platform::moveFile(putCell("Cell1.001"), cell));
    start({cell});
    dynamic_cast<ChartWindow &>(*activeChild()).content().settings.Title = title;
    save("Savethischart1", chart);
    window->GeneralSettings.DataPath = folder;
    window->storeSettings();
    window.reset();
    start();
    open(chart);
    EXPECT_THAT(user.seen(), ElementsAre());
    EXPECT_THAT(activeChild()->fileNames(), ElementsAre(cell));
    EXPECT_EQ(dynamic_cast<ChartWindow &>(*activeChild()).content().settings.Title, title);
    EXPECT_EQ(window->GeneralSettings.DataPath, folder);
}

TEST_F(ChartFiles, OpenWithAllThatCanBeRead)
{
    putFile(active + "Notes.txt", "no test");
    putFile(chart,
            chartFile("\tChart settings\r\n\t\tLeft\t1E300\r\n\t\tWidth\t1E9\r\n\t\tTitle\tWeek "
                      "7\r\n\t\tY1Min\tlow\r\n\t\tY1Max\t5\r\n"
                      "\tCurve\t1\r\n\t\tDataFileName\t"
                      + active.toLatin1()
                      + "Notes.txt\r\n\t\tVDataWidth\t3\r\n\tCurve\t2\r\n\t\tDataFileName\t"
                      + putCell("Cell1.001").toLatin1()
                      + "\r\n\t\tVDataWidth\tx\r\n\t\tAUXDataWidth\t0\t7\r\n\t\tAUXDataWidth\t300\t7\r\n"
                      + QByteArray(100 << 20, 'x')
                      + "\r\n\t\tIDataWidth\t4\r\n"
                        "\tAnnotation\t1\r\n\t\tText\tPeak\r\nTime Chart"));
    start();
    open(chart);
    ASSERT_EQ(children().size(), 2);
    EXPECT_THAT(user.seen(), ElementsAre("Failed to open " + active
                                         + "Notes.txt\nNot valid Trevik binary or indexed file.\n"
                                           "These values can't be read and were left at their defaults: "
                                           "line 20, line 10: Y1Min, line 17: VDataWidth"));
    for (const ChildWindow *child : children())
        EXPECT_TRUE(child->place().intersects({{}, window->clientSize()}));
    save("Saveallcharts1", chart);
    EXPECT_THAT(textOf(chart), HasSubstr("Notes.txt\r\n\t\tVDataWidth\t3\r\n"));
    EXPECT_THAT(textOf(chart), HasSubstr("\t\tIDataWidth\t4\r\n"));
    EXPECT_THAT(textOf(chart), HasSubstr("\t\tText\tPeak\r\n"));
}

TEST_F(ChartFiles, OpenAndSaveThoughDamaged)
{
    start({putCell("Cell1.001")});
    save("Savethischart1", chart);
    const QByteArray saved = contentOf(chart).append("\tAnnotation\t1\r\n\t\tText\tPeak\r\n\t\tXPos\t1\r\n"
                                                     "\tChartLine\t1\r\n\t\tAxis\t1\r\n\t\tYPosEnd\t2\r\n");
    const qsizetype head = saved.indexOf("Time Chart");
    qsizetype largest = 0; // of a file without its heading nothing is left
    forEachMutation(saved.sliced(head), [&](const QByteArray &damaged) {
        putFile(chart, saved.first(head) + damaged);
        open(chart);
        processEventsFor(std::chrono::milliseconds(1)); // draws
        save("Saveallcharts1", charts + "Again.QCF");
        largest = std::max(largest, contentOf(charts + "Again.QCF").size());
        window->findChild<QMdiArea *>()->closeAllSubWindows();
    });
    EXPECT_GT(largest, head);
}

// Another value for the line, where it can have any.
QString withOtherValue(const QString &line)
{
    static const QMap<QString, QString> others{{"TRUE", "FALSE"},     {"FALSE", "TRUE"},
                                               {"Solid", "DashDot"},  {"Dot", "DashDot"},
                                               {"Rectangle", "Star"}, {"", "Bold "}};
    // What follows from the data file, from other lines or from the place of the window.
    static const QStringList fixed{"DataFileName",   "NumOfAux", "NumOfSMB",    "NumOfCAN", "NumOfVAR",
                                   "NumOfGlobFlags", "VarNum",   "AuxNum",      "Left",     "Top",
                                   "Width",          "Height",   "WindowState", "XScale",   "AxisUseCusPos"};
    static const QStringList fixedEnds{"DataType", "Plotted", "YAxis", "YScale", "YOffset", "AxisCusPos",
                                       "1Data",    "2Data",   "3Data", "4Data",  "XData"};
    QStringList fields = line.split(u'\t');
    const QString key = fields.value(2), value = fields.last();
    bool isNumber = false, isFraction = false;
    const int number = value.toInt(&isNumber);
    value.toDouble(&isFraction);
    if (fields.size() < 4 || fixed.contains(key) || (isFraction && !isNumber)
        || std::ranges::any_of(fixedEnds, [&](const QString &end) { return key.endsWith(end); }))
        return line;
    fields.last() = key.endsWith(u"FontStyle") ? "Bold Italic "
                    : isNumber                 ? QString::number(number + 1)
                                               : others.value(value, value + "x");
    return fields.join(u'\t');
}

TEST_F(ChartFiles, KeepEveryValueOfEachKindOfChart)
{
    const QString cell = putCell("Cell1.001");
    for (const char *kind : {"Time Chart", "Cycle Chart", "Impedance Chart"}) {
        putFile(charts + "Kind.QCT", QByteArray(timeTemplate).replace("Time Chart", kind));
        start({cell, charts + "Kind.QCT"});
        dynamic_cast<ChartWindow &>(*activeChild()).content().settings.AxisUseCusPos = true;
        save("Savethischart1", chart);
        QStringList lines = QString::fromLatin1(contentOf(chart)).split("\r\n");
        for (qsizetype i = 5; i < lines.size(); ++i)
            lines[i] = withOtherValue(lines[i]);
        putFile(chart, lines.join("\r\n").toLatin1());
        window.reset();
        start();
        open(chart);
        save("Savethischart1", chart);
        const QStringList kept = QString::fromLatin1(contentOf(chart)).split("\r\n");
        ASSERT_EQ(kept.size(), lines.size()) << kind;
        for (qsizetype i = 5; i < lines.size(); ++i)
            EXPECT_EQ(kept[i].toStdString(), lines[i].toStdString()) << kind;
        EXPECT_THAT(user.seen(), ElementsAre());
    }
}

TEST_F(ChartFiles, RefuseWhatIsNoChartFile)
{
    putFile(chart, QByteArray(1000, '\0'));
    start();
    open(chart);
    putFile(chart, chartFile({}).replace("1.0", "2.0"));
    open(chart);
    EXPECT_THAT(user.seen(), ElementsAre("Not a KVEL chart file",
                                         "Cannot read version 2.0 chart files. Upgrade KVEL client"));
    EXPECT_FALSE(window->UnSavedData);
}

TEST_F(ChartFiles, StayWholeWhenTheDiskIsFull)
{
    start({putCell("Cell1.001")});
    save("Savethischart1", chart);
    const QByteArray saved = contentOf(chart);
    activeChild()->setUnsaved();
    const QString caption = activeChild()->windowTitle();
    for (const char *item : {"Savethischart1", "Saveallcharts1"}) {
        const FullDisk full(1000);
        save(item, chart);
    }
    EXPECT_EQ(contentOf(chart), saved);
    EXPECT_TRUE(window->UnSavedData);
    EXPECT_TRUE(activeChild()->LocalUnsaved);
    EXPECT_EQ(activeChild()->windowTitle(), caption);
    EXPECT_EQ(user.seen().size(), 2);
}

TEST_F(ChartFiles, GiveTheDefaultTemplateBackThoughItIsReadOnly)
{
    const QString cell = putCell("Cell1.001"), standard = charts + "Default.QCT";
    start({cell, "NoSuch.QCT"});
    EXPECT_THAT(activeChild()->fileNames(), ElementsAre(cell));
    putFile(standard, "damaged");
    QFile::setPermissions(platform::nativePath(standard), QFile::ReadOwner);
    choose("RestoreDefaultTemplate1");
    EXPECT_THAT(user.seen(), ElementsAre("Default.QCT already exists. Overwrite?"));
    EXPECT_THAT(textOf(standard), HasSubstr("\t\tDataFileName\tTEMPLATE\r\n"));
}

// A new tester has no folder for charts yet.
TEST_F(ChartFiles, GetTheirFolderWithTheDefaultTemplate)
{
    start({putCell("Cell1.001")});
    for (const char *item : {"SavethischartasDefaulttemplate1", "SaveallchartasDefaulttemplate1"}) {
        QDir(platform::nativePath(charts)).removeRecursively();
        choose(item);
        EXPECT_TRUE(platform::fileExists(charts + "Default.QCT")) << item;
    }
}

TEST_F(ChartFiles, AreNotNeededByThoseWhoMayOnlyRead)
{
    QDir(platform::nativePath(charts)).removeRecursively();
    putFile(system + "\\KVEL", "no folder");
    const QString cell = putCell("Cell1.001");
    start({cell});
    EXPECT_EQ(user.seen().size(), 1); // why there is no template
    ASSERT_TRUE(activeChild());
    EXPECT_THAT(activeChild()->fileNames(), ElementsAre(cell));
}

TEST(ChartFileLines, NameOnlyCurvesThatThereAre)
{
    const auto element = [](const QStringList &fields) {
        return SectionLine{.key = "AUXDataWidth", .fields = fields}.element(256);
    };
    EXPECT_EQ(element({"256", "7"}), 255);
    for (const char *number : {"0", "-1", "300", "9999999999", "x"})
        EXPECT_EQ(element({number, "7"}), std::nullopt) << number;
    EXPECT_EQ(element({"7"}), std::nullopt);
}

TEST(MovedDataFiles, AreSearchedForInTheUsualPlaces)
{
    const TGeneralSettings settings{
        .DataPath = "C:\\Lab\\Active\\", .ChartsPath = "C:\\Charts\\", .InitPath = "C:\\Init\\"};
    struct Case {
        QString stored, place;
        bool isTold;
    };
    for (const auto &[stored, place, isTold] :
         {Case{"D:\\Old\\Cell.001", "C:\\Lab\\Active\\Cell.001", false},
          {"D:\\Old\\Cell.001", "C:\\Charts\\Cell.001", false},
          {"D:\\Old\\Cell.001", "C:\\Lab\\Archive\\Cell.001", false},
          {"D:\\S\\active\\B001\\Cell.001", "D:\\S\\Archive\\Cell.001", false},
          {"D:\\Old\\Cell.001", "D:\\Cell.001", true},
          {"D:\\Old\\Cell.001", "D:\\Old\\May\\Cell.001", true}}) {
        putFile(place, "");
        const std::optional<FoundDataFile> found = findDataFile(stored, settings);
        ASSERT_TRUE(found) << place.toStdString();
        EXPECT_EQ(found->path, place);
        EXPECT_EQ(found->hasMoved, isTold);
        must(platform::removeFile(place));
        EXPECT_FALSE(findDataFile(stored, settings));
    }
}

} // namespace
