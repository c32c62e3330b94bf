#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"
#include "testing/fulldisk.h"
#include "testing/programs.h"
#include "testing/windows/tables.h"
#include "testing/windows/windows.h"
#include "utilities/problemreport/core/archive.h"
#include "utilities/problemreport/core/secrets.h"
#include "utilities/problemreport/windows/reportproblemform.h"
#include "widgets/program.h"

#include <QFile>

using namespace problemreport;

namespace {

constexpr char systemFolder[] = "C:\\Trevik\\System\\Lab1",
               reports[] = "C:\\Trevik\\System\\Lab1\\Problem Logs";

// As Python's own reader sees it: a line for each entry.
QStringList entriesOf(const QString &archive)
{
    const QString script = "import sys, zipfile\n"
                           "z = zipfile.ZipFile(sys.argv[1])\n"
                           "assert z.testzip() is None\n"
                           "for i in z.infolist(): print(i.filename, i.file_size, i.compress_type)";
    return platform::decodeLines(test::outputOf("python3", {"-c", script, platform::nativePath(archive)}));
}

QStringList linesIn(const QString &archive, const QString &entry)
{
    const QString script = "import sys, zipfile\n"
                           "sys.stdout.buffer.write(zipfile.ZipFile(sys.argv[1]).read(sys.argv[2]))";
    return platform::decodeLines(
        test::outputOf("python3", {"-c", script, platform::nativePath(archive), entry}));
}

class ProblemReport : public testing::Test
{
protected:
    ProblemReport()
    {
        widgets::applyLook();
        test::must(formats::writeRootConfig({"C:\\Trevik", "Lab1"}));
        put("System.ini",
            "[TvkProblemReport]\r\nSupportEmail=help@trevik.example\r\nSupportPhone=555 0100\r\n"
            "[Passwords]\r\nMaster=olm\r\n");
        put("Tester_ID.txt",
            "Trevik tester identity\r\n\r\nCustomer: <Volta Lab>\r\n"
            "System Type: Series 4\tJob#: J77\tS/N: <S-9>\r\n"
            "Trevik Software version: 4.1\r\n\r\nSystem Description:\r\n\r\nCh  Imax\r\n1   5 A\r\n");
        for (const char *name : {"active\\Running.001", "Perm.dat", "PERM.TMP"})
            put(name, "not taken");
        qputenv("TZ", "Europe/Berlin");
    }

    static void put(const QString &name, const QByteArray &content)
    {
        test::putFile(QString(systemFolder) + u'\\' + name, content);
    }
    void begin()
    {
        window =
            std::make_unique<TReportProblemForm>(test::must(findSystem("EXE Ver. 1.2.3,EXE Date today")));
        window->show();
    }
    void attach(const QString &path, const QString &record, const QString &note)
    {
        const test::FileAnswers chooser({path});
        test::click(*window, "AddFileBtn");
        const int row = test::child<QTableView>(*window, "Grid").currentIndex().row();
        EXPECT_TRUE(test::enterCell(*window, "Grid", row, 1, record));
        EXPECT_TRUE(test::enterCell(*window, "Grid", row, 2, note));
    }
    void describe()
    {
        test::type(*window, "DescMemo", "Channel 7 stops.");
        test::type(*window, "TvkContactEdit", "Kim");
        test::type(*window, "RptNameEdit", "Ann");
        test::type(*window, "RptPhoneEdit", "555 123-45678");
        test::type(*window, "RptEmailEdit", "ann@volta.example");
    }
    bool tells(const QString &words)
    {
        return test::eventually(
            [&] { return !person.seen().isEmpty() && person.seen().last().contains(words); });
    }
    bool isIdle() const
    {
        return test::child<QPushButton>(*window, "CloseBtn").text() == "Close"
               && test::child(*window, "RptBtn").isEnabled();
    }

    test::Operator person;
    std::unique_ptr<TReportProblemForm> window;
};

} // namespace

TEST_F(ProblemReport, PacksProblemDataAndConfiguration)
{
    begin();
    describe();
    attach(test::putFile("C:\\Data\\Old\\Gone.001", "x"), "1", "Removed again");
    attach(test::putFile("C:\\Data\\A\\Cell.001", "first"), "12a", "Voltage drops");
    QTableView &grid = test::child<QTableView>(*window, "Grid");
    grid.setCurrentIndex(grid.model()->index(0, 0));
    test::click(*window, "RemoveBtn");
    attach(test::putFile("C:\\Data\\B\\Cell.001", "second one"), "13", "Here too");
    EXPECT_EQ(test::child<QLabel>(*window, "SizeLbl").text(), "File(s): 2/5, Size: 0.02  KB");
    test::lookAt(*window);
    test::click(*window, "RptBtn");
    ASSERT_TRUE(tells("Report Created."));
    EXPECT_TRUE(person.seen().last().contains("\"Attn: Kim\" to your local Trevik representative."));
    EXPECT_TRUE(isIdle());
    EXPECT_TRUE(test::child(*window, "LocFileBtn").isEnabled());

    const QStringList made = platform::findFiles(reports, "*");
    ASSERT_EQ(made.size(), 1);
    EXPECT_TRUE(made[0].startsWith("Volta Lab_Lab1_20") && made[0].endsWith(".QPRPT"));
    const QString archive = QString(reports) + u'\\' + made[0];
    const QStringList entries = entriesOf(archive);
    ASSERT_EQ(entries.size(), 7);
    EXPECT_TRUE(entries[0].startsWith("System Files\\System.ini "));
    EXPECT_TRUE(entries[1].startsWith("System Files\\Tester_ID.txt "));
    EXPECT_EQ(entries[2], "Data Files\\Cell (2).001 10 8"); // in the place of the removed file
    EXPECT_TRUE(entries[3].startsWith("Data Files\\Cell (2).txt "));
    EXPECT_EQ(entries[4], "Data Files\\Cell.001 5 8");
    EXPECT_EQ(linesIn(archive, "System Files\\System.ini").last(), "Master=");
    EXPECT_EQ(linesIn(archive, "Data Files\\Cell.txt"),
              QStringList({"File name: Cell.001", "Record:    12", "Note:      Voltage drops"}));
    EXPECT_EQ(linesIn(archive, "Problem.txt"), QStringList({"[Customer]",
                                                            "Volta Lab",
                                                            "",
                                                            "[Reporter]",
                                                            "Name : \tAnn",
                                                            "eMail: \tann@volta.example",
                                                            "Phone: \t555123-45678",
                                                            "",
                                                            "[Trevik personnel]",
                                                            "Kim",
                                                            "",
                                                            "[System Info. As Delivered]",
                                                            "Serial #: S-9",
                                                            "Job #: J77",
                                                            "Trevik Software version: 4.1",
                                                            "System Description: ",
                                                            "Ch  Imax",
                                                            "1   5 A",
                                                            "",
                                                            "[System Info. Current]",
                                                            "EXE Ver. 1.2.3",
                                                            "EXE Date today",
                                                            "",
                                                            "[Data Files]",
                                                            "File: Cell.001",
                                                            "RecNum: 12",
                                                            "Note:",
                                                            "Voltage drops",
                                                            "",
                                                            "File: Cell (2).001",
                                                            "RecNum: 13",
                                                            "Note:",
                                                            "Here too",
                                                            "",
                                                            "",
                                                            "[Problem]",
                                                            "Channel 7 stops."}));
}

TEST_F(ProblemReport, LeavesNothingOfAnUnfinishedArchive)
{
    const QString data = test::putFile("C:\\Data\\Cell.001", "");
    ASSERT_TRUE(QFile::resize(platform::nativePath(data), qint64(40) << 30)); // takes minutes to pack
    begin();
    describe();
    attach(data, "1", "Long");
    test::click(*window, "RptBtn");
    ASSERT_TRUE(test::eventually(
        [&] { return test::child<QLabel>(*window, "StatLbl").text() == "Making report file... Cell.001"; }));
    window->reject();
    EXPECT_TRUE(window->isVisible());
    test::click(*window, "CloseBtn");
    ASSERT_TRUE(tells("Report Creation Cancelled!"));
    EXPECT_EQ(platform::findFiles(reports, "*"), QStringList());
    {
        const test::FullDisk full(64 * 1024);
        test::click(*window, "RptBtn");
        ASSERT_TRUE(tells("Creating report failed!"));
    }
    EXPECT_EQ(platform::findFiles(reports, "*"), QStringList());
    EXPECT_TRUE(isIdle());
    EXPECT_FALSE(test::child(*window, "LocFileBtn").isEnabled());
}

// Of old testers they are larger than any data file.
TEST_F(ProblemReport, ShowsItsProgressAlsoInTheSystemsFiles)
{
    put("SysEvent.log", "x");
    QStringList told;
    const ReportWatch watch{.showStatus = [&](const QString &status) { told << status; },
                            .showProgress = [](double) {},
                            .isCancelled = [] { return false; }};
    test::must(createReport(test::must(findSystem({})), {}, watch));
    EXPECT_TRUE(told.contains("Making report file... SysEvent.log"));
}

TEST_F(ProblemReport, AttachesFiveDifferentFiles)
{
    begin();
    for (const char *name : {"1", "2", "3", "4", "5"})
        attach(test::putFile(QString("C:\\Data\\%1.001").arg(name), QByteArray(600'000, 'x')), "1", "n");
    EXPECT_EQ(test::child<QLabel>(*window, "SizeLbl").text(), "File(s): 5/5, Size: 3.0  MB");
    test::click(*window, "AddFileBtn");
    EXPECT_EQ(person.seen().last(), "Attachment limit reached!");
    test::click(*window, "RemoveBtn");
    const test::FileAnswers chooser({"C:\\DATA\\1.001"});
    test::click(*window, "AddFileBtn");
    EXPECT_EQ(person.seen().last(), "File already added");
}

TEST(ConfigurationFiles, LoseTheirSecretsAndNothingElse)
{
    const QByteArray content = "; damaged: \xFF\x01\rMaster=kept\r\n [passwords]\r\nMaster =%\r\n;Old=%\n\n"
                               "[TvkNotify]\r\nSMTPHost=mail\r\nSMTPPassword=%\r\nPASSCODE=%\r\n"
                               "[User12]\r\nUserID=ann\r\nPasswordKey=%\r\n[Other]\r\nPasscode=kept";
    const auto with = [&](const char *secret) { return QByteArray(content).replace('%', secret); };
    EXPECT_EQ(withoutSecrets(with("[o=l]m")), with(""));
    for (const auto encoding : {platform::TextEncoding::Utf8, platform::TextEncoding::Utf16BigEndian}) {
        const auto encoded = [&](const char *secret) {
            return platform::encodeLines({"[Passwords]", QString("Master=") + secret}, encoding);
        };
        EXPECT_EQ(withoutSecrets(encoded("olm")), encoded(""));
    }
}

TEST(ReportArchive, TakesAGrowingFileAsItWas)
{
    const QString data = test::putFile("C:\\Cell.001", QByteArray(100'000, 'x')),
                  archive = "C:\\Report.QPRPT";
    std::vector<ArchiveEntry> entries;
    entries.push_back({.name = "Cell.001",
                       .written = platform::now(),
                       .content = test::must(platform::File::open(data, platform::File::Mode::Read))});
    EXPECT_TRUE(test::must(writeArchive(archive, entries, [&](const ArchiveEntry &, double) {
        test::must(platform::appendToFile(data, QByteArray(50'000, 'y')));
        return true;
    })));
    EXPECT_EQ(entriesOf(archive), QStringList("Cell.001 100000 8"));
}

TEST(ProblemInputs, NameTheFirstFault)
{
    const Problem whole{.description = "It stops",
                        .contact = "Kim",
                        .files = {{.path = "C:\\a.001", .record = "1", .note = "n"}},
                        .customer = "Volta Inc.",
                        .job = "1",
                        .serial = "2",
                        .reporter = "Ann",
                        .phone = "5550123456",
                        .email = "a@b"};
    EXPECT_FALSE(findFaultInProblem(whole));
    EXPECT_FALSE(findFaultInPeople(whole));
    struct Case {
        std::function<void(Problem &)> spoil;
        const char *sentence;
    };
    for (const Case &c :
         {Case{[](Problem &p) { p.files[0].note = " "; }, "a.001\r\nPlease provide a Note for this file."},
          {[](Problem &p) { p.customer = "Volta?"; }, "Invalid character (?) found in Customer name."},
          {[](Problem &p) { p.phone = "555012345"; }, "Please provide a valid phone number"}}) {
        Problem spoilt = whole;
        c.spoil(spoilt);
        const auto fault =
            findFaultInProblem(spoilt) ? findFaultInProblem(spoilt) : findFaultInPeople(spoilt);
        ASSERT_TRUE(fault) << c.sentence;
        EXPECT_EQ(fault->sentence, c.sentence);
    }
}

TEST(ProblemInputs, GiveEachFileAndNoteItsOwnName)
{
    const auto names =
        entryNames({{.path = "C:\\a\\Cell.001"}, {.path = "C:\\a\\Cell.002"}, {.path = "C:\\b\\CELL.001"}});
    EXPECT_EQ(names[0].note, "Cell.txt");
    EXPECT_EQ(names[1].note, "Cell.002.txt");
    EXPECT_EQ(names[2].file, "CELL (2).001");
    EXPECT_EQ(names[2].note, "CELL (2).txt");
}

TEST_F(ProblemReport, GoesToTheMakerFromNearby)
{
    const TesterSystem system = test::must(findSystem(""));
    for (const char *zone : {"US/Eastern", "America/Los_Angeles"}) {
        qputenv("TZ", zone);
        EXPECT_TRUE(
            sendingAdvice(system, "Kim", "C:\\r.QPRPT")
                .contains("Subject: \"Attn: Kim\" to help@trevik.example\r\n"
                          "or call Trevik Customer Support at 555 0100 for further assistance.\r\n\r\nTHANK "
                          "YOU!"))
            << zone;
    }
    put("System.ini", "");
    EXPECT_TRUE(sendingAdvice(system, "Kim", "C:\\r.QPRPT").contains("to your local Trevik representative."));
}
