#include "calibration/tests/core/verifications.h"
#include "calibration/windows/main/maincalform.h"
#include "platform/files/paths.h"
#include "records/channel.h"
#include "testing/windows/windows.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QProcess>
#include <QTabWidget>

using namespace calibration;
using namespace test;
using platform::Button;

namespace {

struct VerificationPage : testing::Test {
    VerificationPage()
    {
        bench.load();
        for (int channel = 0; channel < 16; ++channel) {
            for (const bool charges : {false, true}) {
                for (const int range : {voltageRange, 4}) {
                    const Target target{channel, charges, range};
                    const double error = channel == 5 && charges ? 0.004 : 0.0003;
                    for (const VerifyType type : {VerifyType::PreCal, VerifyType::PostCal})
                        stored.replace(type, target,
                                       verified({4.5, 4.5 + error, 4.5002, range == 4 ? 0.00034 : 0}));
                }
            }
        }
        putFile(sample::sysPath + "\\Current Verify Log.txt", verifyLogOf(stored, VerifyLog::Current));
        putFile(sample::sysPath + "\\Voltage Verify Log.txt", verifyLogOf(stored, VerifyLog::Voltage));
        window = std::make_unique<TMainCalForm>(*bench.session);
        window->start({});
        child<QTabWidget>(*window, "PageControl1").setCurrentIndex(4);
    }
    ~VerificationPage() override { bench.session->link.clear(); }

    int rowsOf(const char *grid) { return child<QAbstractItemView>(*window, grid).model()->rowCount(); }

    CalibrationBench bench;
    Operator user;
    VerifyData stored;
    std::unique_ptr<TMainCalForm> window;
};

TEST_F(VerificationPage, GradesAgainWheneverACriterionChanges)
{
    EXPECT_EQ(rowsOf("PassingChsGrid"), 31);
    lookAt(*window, "TMainCalForm_verification");
    type(*window, "CurrentPassingEdit", "0.1");
    EXPECT_EQ(rowsOf("PassingChsGrid"), 32);
    type(*window, "CurrentPassingEdit", "x");
    EXPECT_TRUE(user.seen().contains("Invalid value; try again"));
    EXPECT_EQ(rowsOf("PassingChsGrid"), 31);

    type(*window, "R2HEdit", "150");
    child(*window, "R2MEdit").setFocus();
    EXPECT_EQ(user.seen().last(), "Verify Point must be positive percentage from 0 to 100.");
    EXPECT_TRUE(child(*window, "R2HEdit").hasFocus());
    processEventsFor(std::chrono::milliseconds(1)); // the refused click is over
    type(*window, "R2HEdit", "95");

    click(*window, "DisplayVoltage");
    click(*window, "PostCalVerifyRadio");
    EXPECT_EQ(child<QLineEdit>(*window, "ReportNameEdit").text(), "As Left - Voltage");
    child<QTabWidget>(*window, "PageControl2").setCurrentIndex(3);
    lookAt(*window, "TMainCalForm_summary");
    click(*window, "SaveSummaryButton");
    EXPECT_EQ(platform::findFiles(sample::sysPath + "\\Calibration Reports", "*").size(), 5);
}

TEST_F(VerificationPage, TakesCriteriaForEachBoard)
{
    onceOpen("TAdvancedPreCalForm", [](QWidget &form) {
        type(form, "CurrPreBrdEdit", "0.1");
        click(form, "AllowSkipCalCB");
        lookAt(form);
        click(form, "OKBtn");
    });
    click(*window, "UseAdvVerCB");
    EXPECT_TRUE(bench.session->advancedVerify.AllowSkipCal);
    EXPECT_EQ(rowsOf("PassingChsGrid"), 32);
}

TEST_F(VerificationPage, CertifiesWhatWasMeasured)
{
    const QString path = sample::sysPath + "\\certificate.pdf";
    const FileAnswers answers({path});
    bench.session->tester.settings.AddInputBrd = 1;
    putFile(sample::sysPath + "\\Auxiliary Verify Log.txt",
            "Cal_Type\tPanel\tPos\tAux1\tSet1\tAux2\tSet2\tAux3\tSet3\tUnit\tCal Date\r\n"
            "Post-Cal\t1\t1\t0\t0\t0\t0\t0\t0\t-\t30 Dec 1899\r\n"
            "Post-Cal\t1\t2\t10.01\t10.0\t50.02\t50.0\t90.0\t90.0\tC\t8 Sep 2026\r\n");
    onceOpen("TCalReportForm", [](QWidget &form) {
        for (const auto &[name, text] : {std::pair("edEquip", "5V10A"),
                                         {"edSerialNr", "SN7"},
                                         {"edCustomer", "Cell Works Ltd"},
                                         {"CustAddrEdit", "12 Long Lane, Newtown"},
                                         {"edName", "J. Smith"},
                                         {"edAccredNum", "CNAS123"},
                                         {"TempEdit", "23.4"}})
            type(form, name, text);
        lookAt(form);
        click(form, "SavePDFBtn");
        click(form, "CloseBtn");
    });
    click(*window, "PrintCertificate");
    EXPECT_TRUE(user.seen().isEmpty()) << user.seen().join('|').toStdString();
    EXPECT_EQ(loadSettings(sample::sysPath).settings.report.accreditationNumber, "CNAS123");
    EXPECT_EQ(platform::findFiles(sample::sysPath, "SN7_5V10A_*.txt").size(), 1);

    QProcess reader;
    reader.start("pdftotext", {"-layout", platform::nativePath(path), "-"});
    reader.waitForFinished();
    const QString text = reader.readAll().simplified();
    EXPECT_TRUE(text.contains("Points Verified 7 September 2026"));
    EXPECT_TRUE(text.contains("As Left 1 2 10.01 10.0 50.02 50.0 90.0 90.0 C 8 Sep 2026"));
    EXPECT_FALSE(text.contains("1899"));
    EXPECT_TRUE(text.contains(
        "6 Charge 4 1 4.5000 4.5040 4.5002 3.400E-04 0.02% of full scale Fail 7 September 2026"));
}

TEST_F(VerificationPage, ShowsHowConstantsAreSpread)
{
    must(bench.session->tester.ChParms.change({0, 16}, [](int channel, records::ChParm &each) {
        each.chg.Islope3 = 1.02f + 0.001f * float(channel % 5) * float(channel % 3);
    }));
    onceOpen("THistForm", [](QWidget &form) {
        lookAt(form);
        click(form, "CloseBtn");
    });
    click(*window, "CalHistogram");
}

} // namespace
