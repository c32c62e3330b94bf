/*
 * Checks the documents made from verifications: consolidated log, certificate, pass and fail
 * reports, and the lists of suspicious slopes. Records get into the session's verify data either
 * directly or through the run, which also writes the verify logs. The report functions then write
 * text files below the system folder, and the tests read these back by line and column. Several
 * tests replace calibration constants in between, because a reading taken with old constants no
 * longer says how a channel was left.
 */
#include "calibration/core/auxiliary/auxverifylog.h"
#include "calibration/core/reports/certificate.h"
#include "calibration/core/reports/consolidatedlog.h"
#include "calibration/core/reports/slopechecks.h"
#include "calibration/core/reports/verifygrades.h"
#include "calibration/core/reports/versets.h"
#include "calibration/core/results/verifylogs.h"
#include "calibration/tests/core/verifications.h"
#include "platform/files/paths.h"
#include "records/channel.h"
#include "records/devices/auxiliary.h"

#include <QFile>

using namespace calibration;
using namespace test;

namespace {

// Sets up a unit whose serial number, type and date also make up the name of the consolidated log,
// SN7_5V10A_20260909.txt. The voltage points are percentages: 90 and 50 of 5 V give the set values
// 4.5 and 2.5.
struct Reports : testing::Test {
    Reports()
    {
        Settings &settings = session.settings;
        settings.report.equipmentType = "5V10A";
        settings.report.unitSerialNumber = "SN7";
        settings.report.calibrationDate = "9 Sep 2026";
        settings.verification.voltage = {"90", "50", "10"};
    }

    QStringList linesOf(const QString &name)
    {
        return must(platform::readLines(session.tester.paths().SystemPath + u'\\' + name));
    }
    QStringList report(const QString &begin)
    {
        // The rest of a report's name isn't known to the test, so it is found by its beginning.
        // Unless exactly one file matches, the names found are returned, and a failing comparison
        // shows them.
        const QStringList names =
            platform::findFiles(session.tester.paths().inSystem("Calibration Reports"), begin + "*");
        return names.size() == 1 ? linesOf("Calibration Reports\\" + names[0]) : names;
    }
    void saveTable(const char *minute, const QString &lines, int age)
    {
        const QString path = putFile(
            session.tester.paths().inSystem("Calibration Reports\\Slope and Offsets - ") + minute + ".txt",
            lines.toLatin1());
        QFile file(platform::nativePath(path));
        // ASSERT_TRUE returns from the function, which is why saveTable() has to be void.
        ASSERT_TRUE(file.open(QFile::ReadWrite));
        // Sets the file's time back by age seconds, so that the tables have a clear order although
        // the test writes them within moments.
        file.setFileTime(QDateTime::currentDateTime().addSecs(-age), QFile::FileModificationTime);
    }

    CalibrationBench bench;
    // Both references are taken once, so tests of this fixture must not call bench.load(). Those
    // that need a new session have a bench of their own.
    Session &session = *bench.session;
    VerifyData &data = session.verifyData;
};

TEST_F(Reports, ConsolidatesWhatWasMeasuredAndNothingElse)
{
    // A point holds the set value, the meter's reading, the tester's reading and the uncertainty.
    // The log puts them in another order, the tester before the meter.
    VerifyParam current = verified({5, 5.0005, 5.0004, 0.0012});
    // Looks like a word, a date and a number from a log. None of it may turn up in the rows.
    current.OperatorComment = current.MeterComment2 = "Post 7 May 2031 2.5E-3";
    // A point that was switched off gets no row, so the log goes from point 1 to point 3. An
    // uncertainty of 0 leaves the last field of its row empty.
    current.points[1] = {0, 0, 0, 0}; // switched off
    current.points[2].UncComb = 0;
    data.replace(VerifyType::PostCal, {1, true, 4}, current);
    VerifyParam voltage = verified({0, 4.5001, 4.5});
    voltage.MaxVal = 5;
    data.replace(VerifyType::PreCal, {0, false, voltageRange}, voltage);
    // Unit 1 is Fahrenheit, and the log is in Celsius: (77 - 32) * 5 / 9 = 25.0.
    session.settings.report.labTemperature = "77";
    session.settings.report.labTemperatureUnit = 1;
    // The letters at the beginning of the number decide which accreditation body is named.
    session.settings.report.accreditationNumber = "CNAS123";
    must(UpdateConsolidatedLog(session.tester, session.settings, data));

    const QStringList lines = linesOf("SN7_5V10A_20260909.txt");
    EXPECT_EQ(lines[8], "%TEMPERATURE,25.0");
    EXPECT_EQ(lines[13], "%ACCREDITATION_BODY,China National Accreditation Service for Conformity");
    EXPECT_EQ(lines[27], "%BODY");
    // The channel with index 1 is written as 2, the voltage range as 0, and a line with "%" parts
    // current from voltage.
    EXPECT_EQ(lines.mid(29),
              QStringList({"Post-Calibration,A,2,Charge,4,1,5.0000,5.0004,10.000,5.0005,1.200E-03",
                           "Post-Calibration,A,2,Charge,4,3,5.0000,5.0004,10.000,5.0005,", "%",
                           "Pre-Calibration,V,1,Discharge,0,1,4.5,4.5,5,4.5001,",
                           "Pre-Calibration,V,1,Discharge,0,2,2.5,4.5,5,4.5001,",
                           "Pre-Calibration,V,1,Discharge,0,3,4.5,4.5,5,4.5001,"}));

    session.settings.report.unitLocation = "Bay 2";
    // Replaces the header alone. The rows that have been written stay as they are, even if the
    // verify data has changed since.
    must(rewriteConsolidatedHeader(session.tester, session.settings));
    EXPECT_EQ(linesOf("SN7_5V10A_20260909.txt")[7], "%SITE_CODE,Bay 2");
    EXPECT_EQ(linesOf("SN7_5V10A_20260909.txt").mid(28), lines.mid(28));
}

TEST_F(Reports, FromALaboratoryWithADecimalCommaAreReadAnywhere)
{
    data.replace(VerifyType::PostCal, {1, true, 4}, verified({5, 5.0005, 5.0004, 0.0012}));
    session.settings.report.labTemperature = "21,5";
    session.settings.verification.current.limit = "0,02";
    QByteArray log;
    {
        QLocale::setDefault(QLocale::German);
        // The default locale belongs to the whole process, so the guard puts it back at the end of
        // the block, however that is left.
        const auto restored = qScopeGuard([] { QLocale::setDefault(QLocale::c()); });
        // The verify log follows the locale and gets decimal commas, while the consolidated log
        // always has points, also for the values typed with a comma.
        log = verifyLogOf(data, VerifyLog::Current);
        must(UpdateConsolidatedLog(session.tester, session.settings, data));
    }
    const QStringList lines = linesOf("SN7_5V10A_20260909.txt");
    EXPECT_THAT(lines.mid(8, 2), testing::ElementsAre("%TEMPERATURE,21.5", "%RATED_ACCURACY_C,0.02"));
    EXPECT_TRUE(lines[29].endsWith(",5.0000,5.0004,10.000,5.0005,1.200E-03")) << lines[29].toStdString();

    EXPECT_TRUE(log.contains("\t5,0000\t5,0005\t5,0004\t")) << log.toStdString();
    VerifyData read;
    // Read after the locale was restored, so the commas must be understood without its help. Both
    // sets of data are then written in the same locale and compared as text.
    EXPECT_EQ(readVerifyLog(QString::fromLatin1(log).split("\r\n"), VerifyLog::Current, 16, read), 0);
    EXPECT_EQ(verifyLogOf(read, VerifyLog::Current), verifyLogOf(data, VerifyLog::Current));
}

TEST_F(Reports, KnowVoltagesBelowZero)
{
    must(session.tester.ChParms.change(0, [](records::ChParm &each) { each.minV = -5, each.maxV = 5; }));
    const VerifyParam record = verified({0, -4.0001, -4});
    data.replace(VerifyType::PreCal, {0, true, voltageRange}, record);
    must(UpdateConsolidatedLog(session.tester, session.settings, data));
    const QStringList lines = linesOf("SN7_5V10A_20260909.txt");
    EXPECT_EQ(lines[lines.size() - 3].section(u',', 6, 6), "-4.0");
    // The readings differ by 0.0001 V, and 0.02 % of 4 V allows 0.0008 V. The limit has to come
    // from the size of the reading, as a negative one would let nothing pass.
    EXPECT_TRUE(VerifyPointPasses({.kind = Criterion::OfReading, .percent = 0.02}, {0, true, voltageRange},
                                  10, record.points[0]));
}

TEST_F(Reports, RefuseACertificateThatWouldSayTooMuch)
{
    const auto refusal = [&] {
        return certificateOf(session.tester, session.settings, {}, data)
            .map([](const Certificate &) { return 0; })
            .error();
    };
    EXPECT_EQ(refusal(), "Nothing has been verified yet, so there is nothing to certify.");
    // Index 3 is channel 4 in the message. Its record is dated 7 September 2026, so a certificate
    // of the day before can't cover it.
    data.replace(VerifyType::PostCal, {3, true, 4}, verified({5, 5, 5}));
    session.settings.report.calibrationDate = "6 Sep 2026";
    EXPECT_TRUE(refusal().contains("channel 4 was verified on 7 September 2026"));
    EXPECT_FALSE(UpdateConsolidatedLog(session.tester, session.settings, data));
    // With the date in order again, the serial number is the one reason left to refuse. It becomes
    // part of a file name and must not lead to another folder.
    session.settings.report.calibrationDate = "9 Sep 2026";
    session.settings.report.unitSerialNumber = "..\\SN7";
    EXPECT_FALSE(UpdateConsolidatedLog(session.tester, session.settings, data));
}

// Whoever replaces the constants: this program, also one that was killed before the verification, or the
// tester.
TEST(ACertificate, DoesNotNameConstantsThatWereReplaced)
{
    CalibrationBench bench;
    const Target charge{0, true, fullRange}, discharge{0, false, fullRange};
    // Loads the verifications from disk each time and takes the session from the bench anew, so it
    // also works after bench.load(). Without such a section it counts 0 rows.
    const auto rowsAsLeft = [&] {
        Session &session = *bench.session;
        session.settings.report.calibrationDate = "9 Sep 2026";
        EXPECT_THAT(session.loadVerifications(), testing::IsEmpty());
        const Certificate certificate =
            must(certificateOf(session.tester, session.settings, {}, session.verifyData));
        for (const Certificate::Section &section : certificate.sections) {
            if (section.title == u"Current - As Left")
                return section.rows.size();
        }
        return std::size_t(0);
    };
    for (const Target &target : {charge, discharge})
        bench.session->run.store(VerifyType::PostCal, target, verified({5, 5, 5}));
    // The logs are written in the background, so the file is complete only after this wait.
    bench.session->verifyLogs.waitUntilIdle();
    const QByteArray log = contentOf(sample::sysPath + "\\Current Verify Log.txt");
    bench.load();
    // Two directions with three points each.
    EXPECT_EQ(rowsAsLeft(), 6u);
    const float slope = bench.session->tester.ChParms[0].chg.Islope3;
    const auto change = [&](float value) {
        must(bench.session->tester.ChParms.change(
            0, [&](records::ChParm &channel) { channel.chg.Islope3 = value; }));
    };
    // Islope3 of chg belongs to charging in range 4, so the three charge rows go and the three
    // discharge rows stay.
    change(slope + 0.01f);
    EXPECT_EQ(rowsAsLeft(), 3u);
    // The next start has to come to the same result, so this can't rest on something remembered in
    // the session.
    bench.load();
    EXPECT_EQ(rowsAsLeft(), 3u);
    // With the old constant back, the rows count again: they were left out and not deleted.
    change(slope);
    EXPECT_EQ(rowsAsLeft(), 6u);
    EXPECT_EQ(contentOf(sample::sysPath + "\\Current Verify Log.txt"), log); // others read its dates
}

// Also when somebody looks again, or when a rejected calibration leaves nothing to be read.
TEST(ACertificate, SaysHowAChannelWasFoundBeforeItWasCalibrated)
{
    CalibrationBench bench;
    Session &session = *bench.session;
    const Target target{0, true, fullRange};
    // Serves twice: it tells look() to store a record without a reading, and it is the ChVal that
    // such a record shows in known(), where 0 stands for no record at all.
    constexpr double noReading = 1;
    const auto look = [&](double amperes, int daysAgo = 0) {
        VerifyParam record = amperes == noReading ? verified({}) : verified({5, 5, amperes});
        record.Date = QLocale::c().toString(QDate::currentDate().addDays(-daysAgo), "d MMMM yyyy");
        session.run.store(VerifyType::PreCal, target, record);
    };
    const auto calibrate = [&](double slope) {
        EXPECT_TRUE(must(storeSlopeOffset(session.tester, target, {.slope = slope})));
    };
    const auto known = [&] {
        std::vector<double> amperes;
        for (const VerifyType type : {VerifyType::PreCal, VerifyType::PostCal}) {
            const VerifyParam *record = session.verifyData.find(type, target);
            amperes.push_back(record ? record->points[0].ChVal : 0);
        }
        return amperes;
    };
    using testing::ElementsAre;
    look(5.3, 30);
    calibrate(1.01);
    look(5.2, 29);
    // The constants are still those of the 5.2 reading, so a look that reads nothing doesn't
    // replace it.
    look(noReading);
    EXPECT_THAT(known(), ElementsAre(5.2, 0));
    calibrate(1.02);
    // Stored as PreCal but kept as PostCal, because the channel was calibrated in between. How it
    // was found remains 5.2.
    look(5.1);
    look(noReading);
    EXPECT_THAT(known(), ElementsAre(5.2, 5.1));
    calibrate(1.03);
    // The 5.1 was read with constants that have been replaced since, so this time the empty look
    // does take its place.
    look(noReading); // it has failed since
    EXPECT_THAT(known(), ElementsAre(5.2, noReading));
}

// A channel that has drifted since, and wasn't calibrated.
TEST_F(Reports, CertifyNoOlderLookThanTheLast)
{
    const Target target{0, true, fullRange};
    const auto note = [&](VerifyType type, const char *day, double amperes) {
        VerifyParam record = verified({5, 5, amperes});
        record.Date = day;
        session.run.store(type, target, record);
    };
    const auto leftAs = [&] {
        must(UpdateConsolidatedLog(session.tester, session.settings, data));
        // Field 7, counted from 0, is the tester's reading. Without a Post-Calibration row,
        // value(0) gives an empty text and so does the whole expression.
        return linesOf("SN7_5V10A_20260909.txt").filter("Post-Calibration").value(0).section(u',', 7, 7);
    };
    note(VerifyType::PostCal, "7 September 2025", 5);
    note(VerifyType::PreCal, "7 September 2025", 5.1);
    // Both looks have the same date, and the PreCal one counts because nothing was calibrated
    // after the other.
    EXPECT_EQ(leftAs(), "5.1000");
    note(VerifyType::PreCal, "8 September 2025", 5.2);
    EXPECT_EQ(leftAs(), "5.2000");
    EXPECT_EQ(data.find(VerifyType::PostCal, target)->Date, "7 September 2025"); // the log tells it
    // New constants make both looks worthless as a statement of how the channel was left, so the
    // log has no such row any more.
    must(storeSlopeOffset(session.tester, target, {.slope = 1.01}));
    EXPECT_EQ(leftAs(), "");
}

TEST(ACertificate, DoesNotNameInputsWhoseCalibrationWasReplaced)
{
    CalibrationBench bench{{.channels = 16}}; // the first panel has thermocouples
    Session &session = *bench.session;
    session.settings.report.calibrationDate = QLocale::c().toString(QDate::currentDate(), "d MMM yyyy");
    must(CreateAuxiliaryLog(session.tester, false));
    must(logAuxVerification(session.tester, {.inputs = {{.number = 0}, {.number = 1}}}));
    const auto inputs = [&] {
        const Certificate certificate = must(certificateOf(session.tester, session.settings, {}, {}));
        EXPECT_EQ(certificate.sections.back().title, "Auxiliary Inputs");
        return certificate.sections.back().rows.size();
    };
    EXPECT_EQ(inputs(), 2u);
    // Changes the constants of input 1 alone, so input 0 keeps its row. Verifying input 1 again
    // brings the other one back.
    must(session.tester.AiBoardParams.change(
        0, [](records::AiBoardParam &board) { board.Panel[0].Input[1].Cal.slope = 1.01f; }));
    EXPECT_EQ(inputs(), 1u);
    must(logAuxVerification(session.tester, {.inputs = {{.number = 1}}}));
    EXPECT_EQ(inputs(), 2u);
}

TEST_F(Reports, GradeStoredReadingsByTodaysCriteria)
{
    session.tester.settings.ChannelNumberOffset = 100;
    // The meter is off by 0.0015 A on charge and by 0.0025 A on discharge, on either side of the
    // limit in force.
    data.replace(VerifyType::PreCal, {0, true, 4}, verified({5, 5.0015, 5}));
    data.replace(VerifyType::PreCal, {0, false, 4}, verified({5, 5.0025, 5}));
    const VerifyDisplay display;
    const auto grade = [&] {
        return gradeVerifications(session.tester, session.settings.verification, session.advancedVerify, data,
                                  display);
    };
    const auto graded = grade();
    const auto summary = summaryOf(display, session.tester, graded);
    // One heading and two directions for each of 16 channels. The offset of 100 turns channel
    // index 0 into 101 on paper, while the records keep their own numbers.
    EXPECT_EQ(summary.size(), 33u);
    EXPECT_EQ(summary[1], QStringList({"101", "Discharge", "", "", "", "Fail"}));
    EXPECT_EQ(summary[2].last(), "Pass");
    must(saveVerifyReports(session.tester, display, graded));
    EXPECT_EQ(report("As Found - Current - All")[2].section('\t', 0, 5),
              "101\tCharge\t4\t5.0000\t5.0015\t5.0000");
    EXPECT_EQ(report("As Found - Current - Failed").size(), 2);

    session.advancedVerify = {.isUsed = true, .VerSets = must(loadVerSets(session.tester))};
    // The stored readings are graded again without being measured again. For skipping, just the
    // charge reading is close enough, so it alone is copied to PostCal and the discharge reading
    // still has none.
    session.advancedVerify.VerSets[0] = {.CPre = 0.03, .CSkip = 0.02};
    must(saveVerSets(session.tester, session.advancedVerify.VerSets));
    EXPECT_EQ(must(loadVerSets(session.tester))[0].CPre, 0.03);
    EXPECT_TRUE(grade()[0].passes);
    EXPECT_EQ(copySkippedRecords(session.tester, session.advancedVerify, data), 1);
    EXPECT_TRUE(data.find(VerifyType::PostCal, {0, true, 4}));
    EXPECT_FALSE(data.find(VerifyType::PostCal, {0, false, 4}));
}

TEST_F(Reports, NameTheTestersVoltageBeforeTheMeters)
{
    // The record has the meter's 4.5 before the tester's 4.6, but the report has the tester's
    // column first.
    data.replace(VerifyType::PostCal, {0, true, voltageRange}, verified({0, 4.5, 4.6}));
    const VerifyDisplay display{true, VerifyType::PostCal};
    must(saveVerifyReports(
        session.tester, display,
        gradeVerifications(session.tester, session.settings.verification, {}, data, display)));
    EXPECT_EQ(report("As Left - Voltage - Failed"),
              QStringList({"Channel\tMode\tV(tester)\tV(meter)\tV(tester)\tV(meter)\tV(tester)\tV(meter)",
                           "1\tCharge\t4.6000\t4.5000\t4.6000\t4.5000\t4.6000\t4.5000"}));
    // Seven tabs fill the line up to the eight columns of the heading: channel, mode and three
    // pairs.
    EXPECT_EQ(report("As Left - Voltage - Passing")[1], "No Passing Channels to Report" + QString(7, '\t'));
}

TEST_F(Reports, SuspectOutliersThatAreNew)
{
    session.tester.settings.ChannelNumberOffset = 100;
    // Without any saved table there is nothing to compare, which is an error and not an empty
    // result.
    EXPECT_FALSE(IdentifyOutliers(session.tester, {}));
    // Slopes between 1.0020 and 1.0023 for 16 channels, except for channel 3, which gets the given
    // value.
    const auto table = [](double ofChannel3) {
        QString lines;
        for (int channel = 1; channel <= 16; ++channel)
            lines += QString("%1\tCurrent\tCharge\t4\t%2\t   -5\r\n")
                         .arg(channel)
                         .arg(channel == 3 ? ofChannel3 : 1.002 + 0.0001 * (channel % 4), 8, 'f', 6);
        return lines;
    };
    saveTable("old", table(1.0021), 600);
    saveTable("new", table(1.09).replace(u'.', u','), 60); // as other programs wrote it
    // Only the newer table has the 1.09, so channel 3 is reported as new, as 103 with the offset.
    // The decimal commas of that table must not prevent this.
    const QString told = must(IdentifyOutliers(session.tester, {}));
    EXPECT_TRUE(told.contains("Chn  103  Current  Charge  Slope  Range  4  Value  1.09\n"));
    EXPECT_THAT(linesOf("Outliers-Suspected.txt"),
                testing::ElementsAre(
                    testing::Truly([](const QString &line) { return line.startsWith("Chn\t103\t"); })));

    saveTable("newest", table(1), 0);
    QStringList asked;
    // An empty text means that no outlier was found. The question is asked once, and the test
    // agrees to it.
    EXPECT_EQ(must(IdentifyOutliers(session.tester,
                                    [&](const QString &question) {
                                        asked << question;
                                        return true;
                                    })),
              "");
    EXPECT_EQ(asked.size(), 1);
    must(CompareSlopesOffsets(session.tester));
    EXPECT_TRUE(linesOf("Slope and Offset Comparison.txt").isEmpty()); // 8 % off the average
}

TEST_F(Reports, ListPresentConstantsBeyondTheLimits)
{
    must(session.tester.ChParms.change({0, 16}, [](int channel, records::ChParm &each) {
        // 1.02 is within the limits, so the 16 channels would give an empty list without the two
        // values set below.
        for (records::CdParm *side : {&each.chg, &each.dis})
            side->Islope = side->Islope1 = side->Islope2 = side->Islope3 = side->Vslope = 1.02f;
        if (channel == 6) {
            // Islope3 is reported as range 4 and Islope as range 1. Index 6 becomes channel 107:
            // one for counting from 1 and 100 for the offset.
            each.chg.Islope3 = 1;
            each.chg.Islope = 1.005f;
        }
    }));
    session.tester.settings.ChannelNumberOffset = 100;
    must(checkPresentSlopes(session.tester, {}));
    EXPECT_EQ(linesOf("PresentSlopeOffset.txt"), QStringList({"Channel 107 Range 1 Charge slope is 1.0050",
                                                              "Channel 107 Range 4 Charge slope is 1"}));
}

} // namespace
