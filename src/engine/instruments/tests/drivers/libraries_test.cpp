#include "engine/instruments/drivers/modulab/resultpath.h"
#include "engine/instruments/tests/drivers/analyzerstand.h"
#include "platform/files/files.h"
#include "platform/files/inifile.h"
#include "platform/files/paths.h"

#include <QFile>

// The two analyzers that are reached through a library.
namespace {

using namespace test;
using simulator::Potentiostat;
using testing::HasSubstr;

struct PotentiostatStand : AnalyzerStand {
    using AnalyzerStand::AnalyzerStand;

    void change(const std::function<void(Potentiostat &)> &edit) { rig->potentiostat->with(edit); }
    std::string requests() const
    {
        return rig->potentiostat->with(
            [](Potentiostat &each) { return each.requests.join('|').toStdString(); });
    }
};

TEST(InstrumentLibraries, WithoutOneTheOpenFails)
{
    for (const auto &[type, library, problem, events] :
         {std::tuple(FraType::ParStat, "VersaSTATwrapper.so", 2, std::vector{801, 1004}),
          {FraType::ModuLab, "ModuLabAPI.so", 4, {801, 1004, 920, 1002}}}) {
        AnalyzerStand stand(type);
        must(platform::removeFile(FraTester::rootPath + '\\' + library));
        stand.start({int(type)});
        stand.expectFailure(int(type), problem, events);
    }
}

TEST(InstrumentLibraries, OneThatAbortsIsAFailureOfItsAnalyzer)
{
    AnalyzerStand stand(FraType::ParStat);
    putFile(FraTester::rootPath + "\\VersaSTATwrapper.so",
            contentOf(platform::programFolder() + "/libaborting_versastat.so"));
    stand.start({0});
    stand.expectFailure(0, 2, {801, 1004});
}

TEST(InstrumentLibraries, MayBeReplacedWhileTheyMeasure)
{
    AnalyzerStand stand(FraType::ParStat);
    stand.startAndDwell({0});
    QFile file(platform::nativePath(FraTester::rootPath + "\\VersaSTATwrapper.so"));
    ASSERT_TRUE(file.open(QFile::WriteOnly | QFile::Truncate)); // in its place, as "cp" does
    file.write("A newer one");
    file.close();
    stand.allowPoints(SIZE_MAX);
    stand.expectSpectrum(0);
}

TEST(ParStat, FindsItsInstrumentAndBuildsItsExperiments)
{
    PotentiostatStand stand(FraType::ParStat, {{"Serial_Number", "0"}});
    putFile(FraTester::rootPath + "\\FRA\\Sweep.FRA",
            "[General]\nFRAType=3\n[Setup]\nPotential=0,25\nPotentialVs=1\nRange=20 mA\nMeasDelay=2\n"
            "[Limits]\nCurrent=1,5\n[Sweep]\nInitFreq=1000\nStepPerDec=1");
    stand.start({0});
    stand.expectSpectrum(0);
    EXPECT_THAT(
        stand.requests(),
        HasSubstr("Common 0,CURRENT,>,1.5,EXTERNAL|Booster|Potentiostatic|Sweep 1000.00,1.00000,0.01000000,"
                  "LOGARITHMIC,1,1,2,-0.250000,VS REF,20MA,DIFFERENTIAL,NO,EXTERNAL,AUTO,AUTO|Start"));
    EXPECT_EQ(stand.tester.spectraOf(0).at(0).back().TestTime, 40);
    EXPECT_EQ(must(platform::IniFile::load(FraTester::sysPath + "\\System.ini"))
                  .readInt(u"FRA_000", u"Serial_Number", 0),
              4711);
    stand.expectShown("ParSTAT4000Form", {{"FileNameEdit", "Sweep"},
                                          {"BiasLbl", "Bias vs. Reference"},
                                          {"CurrLmtEdit", "1.5 A"},
                                          {"StepTimeEdit", "00:00:04"}});

    formats::FraSetupText text = stand.setupText();
    text.galvanostatic = true;
    stand.putSweep(text);
    stand.startAndDwell({1});
    EXPECT_THAT(stand.requests(),
                HasSubstr("Common 0,NONE,<,0|Booster|Galvanostatic|Sweep 1000,1.00000,0.01000000,"
                          "LOGARITHMIC,1,1,0,0.00000,DIFFERENTIAL,NO,EXTERNAL,AUTO,AUTO|Start"));
    EXPECT_EQ(stand.shown("ParSTAT4000Form", "ProgressLbl"), "4711: Processing datapoint [1 of 1]");
    lookAt(*openWindow("ParSTAT4000Form"));
}

TEST(ParStat, BeginsAgainAfterABadRangeAndStopsAtAnOverload)
{
    PotentiostatStand stand(FraType::ParStat);
    stand.startAndDwell({0});
    stand.change([](Potentiostat &each) {
        each.range = 5;
        each.isParStat4000 = true; // for which it is a good one
        each.acAmperes = 3.995004;
        each.pointsAllowed = SIZE_MAX;
    });
    stand.expectSpectrum(0, {1000, 100, 1000, 100, 10, 1});
    EXPECT_THAT(stand.requests(), HasSubstr("Start|Stop|Clear|Stop|Clear|Close"));

    stand.change([](Potentiostat &each) { each.acAmperes = 3.99501; });
    stand.start({1});
    stand.expectSpectrum(1, {1000});
    EXPECT_EQ(stand.tester.countEvents(1, 805), 1);
    EXPECT_TRUE(eventually([&] {
        return stand.tester.user.seen().join('|').contains("Current overload! Test stopped on FRA 0");
    }));
    EXPECT_EQ(stand.shown("ParSTAT4000Form", "ActiveLabel"), "Overload");
}

TEST(ParStat, ErrorsOfItsLibraryNeitherLoseNorRepeatAPoint)
{
    PotentiostatStand stand(FraType::ParStat);
    stand.change([](Potentiostat &each) {
        each.pointsAtOnce = 2;
        each.errors = {{"Connect", 1}, {"Point 1", 1}};
    });
    stand.start({0});
    stand.expectSpectrum(0);
    lookAt(*openWindow("InstrumentErrorForm"));

    const std::tuple<QByteArray, int, std::vector<int>> cases[] = {
        {"Start", 3, {803, 1005}}, {"State", 2, {1003}}, {"Point 3", 2, {1003}}};
    int channel = 1;
    for (const auto &[request, problem, events] : cases) {
        stand.change([&](Potentiostat &each) { each.errors = {{request, 1}}; });
        stand.start({channel});
        stand.expectFailure(channel++, problem, events);
    }

    stand.startAndDwell({channel});
    stand.change(&Potentiostat::powerCycle);
    stand.expectFailure(channel, 2, {1003});
}

// The editor gives each of its set-ups a current limit, which may end a sweep early.
TEST(ParStat, ASweepThatLacksFrequenciesIsNotWholeBecauseItHasACurrentLimit)
{
    PotentiostatStand stand(FraType::ParStat);
    formats::FraSetupText text = stand.setupText();
    text.currentLimit = 4;
    stand.putSweep(text);
    stand.startAndDwell({0});
    stand.change(&Potentiostat::powerCycle);
    stand.expectFailure(0, 2, {1003});

    stand.startAndDwell({1});
    stand.change([](Potentiostat &each) {
        each.acAmperes = 2;
        each.pointsAllowed = 3;
    });
    ASSERT_TRUE(eventually([&] { return stand.tester.spectraOf(1).front().size() == 3; }));
    stand.change(&Potentiostat::powerCycle); // as the limit does
    stand.expectSpectrum(1, {1000, 100, 10});
}

formats::ModuLabExperiment boostedExperiment()
{
    formats::ModuLabExperiment experiment = AnalyzerStand::experiment();
    experiment.WiringConfiguration = "Pstat_External";
    experiment.ExternalBooster = "si1490_b";
    return experiment;
}

TEST(ModuLab, ShowsTheImpedanceStepOfItsExperiment)
{
    PotentiostatStand stand(FraType::ModuLab);
    formats::ModuLabExperiment experiment = boostedExperiment();
    experiment.comment = "Cell & holder";
    experiment.version = 1;
    experiment.galvanostatic = experiment.wrapOpenCircuit = experiment.AdvSettings = true;
    experiment.AcLevel = "0.0005";
    experiment.CurrentRange = experiment.Bandwidth = 1;
    stand.putSweep(experiment);
    stand.startAndDwell({0});
    stand.expectShown("ModuLabForm", {{"CommentEdit", "Cell & holder"},
                                      {"AmplEdit", "500 mA"},
                                      {"InitFEdit", "1000 Hz"},
                                      {"RangeEdit", "30 A"},
                                      {"IRangeEdit", "30 A"},
                                      {"OCPEdit", "-36.0000 V"},
                                      {"BwdthEdit", "100 kHz"}});
    EXPECT_TRUE(stand.shown("ModuLabForm", "ProcVerLbl").contains("V1 (Please edit"));
    EXPECT_THAT(stand.requests(), testing::EndsWith("/TempFraFiles/Result.01.data"));
    lookAt(*openWindow("ModuLabForm"));
}

TEST(ModuLab, AnImportedExperimentIsScaledByItsBoosterAndKeepsEveryResult)
{
    PotentiostatStand stand(FraType::ModuLab);
    formats::ModuLabExperiment experiment = boostedExperiment();
    experiment.NumPoints = 100;
    // Also an attribute.
    const QByteArray wiring = "<WiringConfiguration>Pstat_External</WiringConfiguration>";
    putFile("C:\\Exp\\Own.xml",
            formats::moduLabDocument(experiment).replace("<HvActive>", wiring + "<HvActive>"));
    stand.putSweep(formats::ModuLabImport{"C:\\Exp\\Own.xml", "TBD"});
    stand.change([](Potentiostat &each) { each.pointsAtOnce = 1000; });
    stand.start({2});
    ASSERT_TRUE(stand.tester.reaches(2, records::ChannelState::Completed));
    const auto spectrum = stand.tester.spectraOf(2).at(0);
    ASSERT_EQ(spectrum.size(), 301u);
    EXPECT_NEAR(spectrum.back().fZreal, AnalyzerRig::cell(2).at(1).real() * 0.001, 1e-9);
    EXPECT_NEAR(spectrum.back().TestVoltage, 36, 1e-4);
    EXPECT_TRUE(platform::folderExists("C:\\Exp\\Cell_Chan_3.data"));
}

TEST(ModuLab, AFailureLeavesNoExperimentRunning)
{
    const std::tuple<QByteArray, int, std::vector<int>> cases[] = {
        {"Connect", 4, {920, 1002}}, {"Start", 3, {1015, 1001}}, {"State", 2, {1003}}};
    PotentiostatStand stand(FraType::ModuLab);
    for (int channel = 0; const auto &[request, problem, events] : cases) {
        stand.change([&](Potentiostat &each) { each.errors = {{request, 1}}; });
        stand.start({channel});
        stand.expectFailure(channel++, problem, events);
    }
}

TEST(ModuLab, ResultFoldersAreNumberedAndStayBesideTheExperiment)
{
    const auto pathFor = [](const char *ResultFile) {
        return engine::instruments::makeResultPath({{"C:\\Exp\\Own.xml", ResultFile, true}, 0, 2, 2}, {}, {});
    };
    EXPECT_EQ(must(pathFor("my test.data")), "C:\\Exp\\my_test_Chan_3.data");
    for (int number = 4; number < 20; ++number)
        EXPECT_EQ(must(pathFor("my test.data")), QString("C:\\Exp\\my_test_Chan_3(%1).data").arg(number));
    EXPECT_EQ(must(pathFor("")), "C:\\Exp\\Own_Chan_3.data");
    EXPECT_FALSE(pathFor("..\\System\\a.data"));
}

} // namespace
