#include "engine/instruments/drivers/solartron/frames1470.h"
#include "engine/instruments/tests/drivers/analyzerstand.h"
#include "platform/files/inifile.h"

namespace {

using namespace std::chrono_literals;
using namespace test;
using simulator::GpibConverter, simulator::Unit1470;
using testing::HasSubstr;

struct SolartronStand : AnalyzerStand {
    using AnalyzerStand::AnalyzerStand;

    std::string commands() const
    {
        return rig->converter->with(
            [](GpibConverter &gpib) { return gpib.commands.join(' ').toStdString(); });
    }
    void willAnswer(const QByteArray &query, const QByteArrayList &answers)
    {
        rig->converter->with([&](GpibConverter &gpib) { gpib.nextAnswers = {{query, answers}}; });
    }
    void goOnWithLateReadings()
    {
        rig->converter->with([](GpibConverter &gpib) {
            gpib.lateReadings = 3;
            gpib.faults.delay = 1100ms;
            gpib.pointsAllowed = SIZE_MAX;
        });
    }
};

constexpr char atRest[] =
    "++addr 4 CE PW0 BY0 RU0 PI1 VX0 IX0 BR0 FI0 VR0 IR0 ++addr 2 OP2,0 VA0 IA0 BK OT1 ++addr 4 BY0";

TEST(Solartron1260, SpeaksInThisOrderFindsItsConverterAndShowsThePoint)
{
    SolartronStand stand(FraType::Solartron1260, {{"Mac_Address", "02-00-00-00-00-01"}});
    stand.rig->converter->with([](GpibConverter &gpib) { gpib.answersInPieces = true; });
    putFile(FraTester::rootPath + "\\FRA\\Sweep.FRA",
            "[General]\nFRAType=4\nComment=At half charge\n[Setup]\nPotential=0,12344\nIntegrationTime=x\n"
            "[Sweep]\nInitFreq=10\nEndFreq=10\nAmplitude=0,1");
    stand.start({3});
    stand.expectSpectrum(3, {10});
    EXPECT_EQ(
        stand.commands(),
        "++auto 0 ++eoi 1 ++eos 2 ++eot_enable 0 ++mode 1 ++read_tmo_ms 200 "
        "++addr 4 BK4 ++addr 2 TT1 ++addr 4 OT3 OT3 ?TS ?VN EB1 ++addr 2 OT1 OT1 *IDN? TS? ER? "
        "++addr 4 PI1 VX0 IX0 BR0 VR0 IR0 CC0 IC0 RP0 CC0 CC0 VT1 IT0 FL0 PX3 PY5 CE FD0 EB1 BY1 DG0 TR0 "
        "GP2 RU1 RU1 RU1 GP0 CE PO0 PV0 PC0 RR1 IL6 OL2 PB2 RG0 DG0 ON0 BY1 FI0 "
        "PV3.6000E+00 VR3.6000E+00 PV3.7234E+00 VR3.7234E+00 "
        "++addr 2 OT1 OP3,0 OP2,0 VI0 SW0 CV0 UW0 GT0 IA0 IB0 ME0 RA3,5 DC3,0 FV0 CI0 CZ0 CY0 VA0 "
        "VB0.0000E+00 AU0 IS2.0000E+00 MS1.0000E+00 RA1,0 RA2,0 DC1,0 DC2,0 IP1,0 IP2,0 OU1,1 OU2,1 SO2,1 "
        "BP0 CE OP2,1 VA0 VB0.0000E+00 ++addr 4 PI1 PW1 TR1 RU1 BR1 VX1 IX1 "
        "++addr 2 FR1.0000000E+01 MS1.0000E+00 VA1.0000E-02 VB0.0000E+00 SI "
        "++addr 2 ER? CE ++addr 4 ?ER CE ++addr 2 ++addr 4 CE VX0 IX0 BR0 FI0 RR2 BR1 VX1 IX1 ++addr 2 MS0 "
        "SI "
        "++addr 2 ER? CE ++addr 4 ?ER CE ++addr 2 "
            + std::string(atRest));
    EXPECT_EQ(must(platform::IniFile::load(FraTester::sysPath + "\\System.ini"))
                  .readString(u"FRA_000", u"Mac_Address"),
              AnalyzerRig::settingsOf(stand.type)["Mac_Address"]);

    stand.expectShown("SolartronForm", {{"TestChanEdit", "4"},
                                        {"InitFEdit", "10  Hz"},
                                        {"DCBiasEDit", "0.1234"},
                                        {"RangeEdit", "0"},
                                        {"IRangeEdit", "0.2000 A"},
                                        {"OCPEdit", "3.6000 V"},
                                        {"CurrentEdit", "0.0000 mA"},
                                        {"FreqEdit", "10.0000 Hz"}});
    lookAt(*openWindow("SolartronForm"));
}

TEST(Solartron1260, AGalvanostaticSweepKeepsItsRangeDownToItsLastFrequency)
{
    SolartronStand stand(FraType::Solartron1260);
    stand.willAnswer("*IDN?", {"1255 hf frequency response analyzer"});
    stand.putSweep(formats::FraSetupText{.FRAType = stand.type,
                                         .galvanostatic = true,
                                         .dcLevel = -0.5,
                                         .Amplitude = "5",
                                         .InitFreq = "1",
                                         .EndFreq = "0.01",
                                         .StepPerDec = 1});
    stand.start({0});
    stand.expectSpectrum(0, {1, 0.1, 0.01});
    EXPECT_THAT(
        stand.commands(),
        HasSubstr(
            "PO1 PV0 PC0 PC-5.0000E-01 RR1 RG0 DG0 CC0 ON0 BY1 PI1 FI0 IL6 OL2 GB2 IR0 IR-5.0000E-01 VX0 "
            "IX0 BR0 FI0 RR2 ++addr 2 OT1 OP3,0 OP2,0 VI0 SW0 CV0 UW0 VA0"));
    EXPECT_THAT(stand.commands(), HasSubstr("FR1.0000000E-01 MS1.0000E+00 VA5.0000E-01"));
}

TEST(Solartron1260, EachRefusalOfTheStartHasItsEvent)
{
    const std::tuple<QByteArray, QByteArrayList, int> cases[] = {
        {"?TS", {""}, 901},       {"?TS", {"4", "4"}, 902},    {"*IDN?", {"Voltmeter"}, 903},
        {"TS?", {""}, 905},       {"TS?", {"2"}, 906},         {"ER?", {""}, 907},
        {"ER?", {"1", "x"}, 908}, {"RU1", {"3.6", "OVL"}, 909}};
    SolartronStand stand(FraType::Solartron1260);
    for (int channel = 0; const auto &[query, answers, event] : cases) {
        stand.willAnswer(query, answers);
        stand.start({channel});
        stand.expectFailure(channel++, 3, {event, 1001});
    }
}

TEST(Solartron1260, AFailedSweepLeavesTheCellUnpolarised)
{
    const std::tuple<QByteArray, QByteArrayList, std::vector<int>> cases[] = {
        {"ER?", {"0", "5", "5", "5"}, {910, 910, 910, 1003}},
        {"?ER", {"31", "31", "31", "31"}, {919, 911, 1003}},
        {"SI", {"no numbers"}, {912, 1003}}};
    SolartronStand stand(FraType::Solartron1260);
    for (int channel = 0; const auto &[query, answers, events] : cases) {
        stand.willAnswer(query, answers);
        stand.start({channel});
        stand.expectFailure(channel++, 2, events);
    }

    stand.startAndDwell({4});
    stand.rig->converter->with([](GpibConverter &gpib) { gpib.powerCycle(); });
    stand.expectFailure(4, 2, {912, 1003});
    stand.rig->converter.reset();
    stand.start({5});
    ASSERT_TRUE(stand.tester.entryReaches(5, FraWaiting));
    EXPECT_EQ(stand.tester.engine->FRATestChanProblem(5), 4);
    EXPECT_EQ(stand.tester.countEvents(1, 914), 1);
}

TEST(Solartron1260, OneThatMissedItsStopIsStoppedBeforeItGetsTheNextCell)
{
    SolartronStand stand(FraType::Solartron1260);
    stand.startAndDwell({0});
    stand.willAnswer("ER?", {"5", "5", "5"});
    stand.allowPoints(SIZE_MAX);
    stand.expectFailure(0, 2, {910, 910, 910, 1003});
    stand.rig->converter->with([](GpibConverter &gpib) { gpib.isPolarising = true; });

    stand.start({1});
    ASSERT_TRUE(eventually([&] { return stand.rig->relays() != 0; }));
    EXPECT_FALSE(stand.rig->isMeasuring());
    stand.expectSpectrum(1);
}

TEST(Solartron1260, GoesOnAfterARestartOfThe1287AndWithLateAnswersWithoutLineEnds)
{
    SolartronStand stand(FraType::Solartron1260);
    stand.putSweep(formats::FraSetupText{.FRAType = stand.type, .Range = "2 A", .InitFreq = "1"});
    stand.willAnswer("?ER", {"33", "33", "33"});
    stand.rig->converter->with([](GpibConverter &gpib) {
        gpib.lineEnd.clear();
        gpib.faults = {.lateReplies = 1, .delay = 60ms};
    });
    stand.start({0});
    stand.expectSpectrum(0, {1});
    EXPECT_THAT(stand.commands(), HasSubstr("IL6 OL2 SY0 PB2"));
    EXPECT_EQ(stand.tester.countEvents(1, 919), 1);
}

TEST(Solartron1260, AStopDuringTheSetUpWins)
{
    SolartronStand stand(FraType::Solartron1260);
    stand.willAnswer("RU1", {""});
    stand.start({0});
    ASSERT_TRUE(eventually([&] { return stand.commands().ends_with("RU1"); }));
    stand.tester.engine->SuspendFRAStep(0);
    ASSERT_TRUE(eventually([&] { return stand.hasLetGo(); }));
    EXPECT_THAT(stand.commands(), testing::EndsWith("GP2 RU1 " + std::string(atRest)));
    EXPECT_EQ(stand.tester.countEvents(1, 909), 0);
}

TEST(Solartron1470, RunsItsProgrammeThoughAnswersComeLateOrInPieces)
{
    SolartronStand stand(FraType::Solartron1470);
    stand.putSweep(formats::FraSetupText{.FRAType = stand.type,
                                         .galvanostatic = true,
                                         .Range = "500 mA",
                                         .InitFreq = "1000",
                                         .StepPerDec = 1});
    stand.rig->unit1470->with([](Unit1470 &unit) { unit.answersInPieces = true; });
    stand.startAndDwell({0});
    stand.expectShown("Solartron1470Form", {{"IRangeEdit", "0.5000 A"}, {"FreqEdit", "100.0000 Hz"}});
    EXPECT_TRUE(
        eventually([] { return child(*openWindow("Solartron1470Form"), "ActiveLabel").isVisible(); }));
    lookAt(*openWindow("Solartron1470Form"));
    stand.rig->unit1470->setFaults({.lateReplies = 1, .delay = 1100ms});
    stand.allowPoints(SIZE_MAX);
    stand.expectSpectrum(0);

    EXPECT_EQ(
        stand.rig->unit1470->with([](Unit1470 &unit) { return unit.commands.join(' ').toStdString(); }),
        "CH0;ID; CH0;VN; CH0;HS; CH1;YR; CH1; CS; CB; AV1; UB;US1;LV10;SN1;PO6;AE0;MM0;MI2;QA0;SD5;"
        "SN2;PO1;PM0;AE0;BW1;RV1;RI2;MM0;MI2;QA0;QB0;QC0;QD0;QE0;QF0;QG0;SD3.1536E+07;"
        "SN3;PO6;AE0;MM0;MI2;QA0;SD5;UF; CH1;CC; CH1; RI2; RV1; CH1; FV0; FI0; FB1; FG1; FX0; FY0; FP0; FM; "
        "CH1; FP1; CH0;FM; CH1; ST; CH0;FM; CH1; CS; CB;");
    EXPECT_THAT(stand.commands(),
                HasSubstr("VA1.0200E-01 FR1.0000000E+03 SO1,2 FR1.0000000E+03 SO1,2 SI SO1,0 DO SO2,0 DO"));
    EXPECT_NEAR(stand.tester.spectraOf(0).at(0).at(0).TestVoltage, 3.6, 1e-3);
}

TEST(Solartron1470, MeasuresAPointAgainWhenAnAnswerIsNonsenseOrBelongsToAnotherQuestion)
{
    const QByteArray ofChannel1At10Hz = "1.0E+01,9.8E-03,0.0E+00,0,00",
                     ofAnotherPoint = "1.0E+03,2.0E-02,0.0E+00,0,00";
    const std::pair<QByteArray, QByteArrayList> cases[] = {{"SI", {"no numbers"}},
                                                           {"SI", {ofAnotherPoint}},
                                                           {"DO", {"no numbers"}},
                                                           {"DO", {ofAnotherPoint}},
                                                           {"DO", {ofChannel1At10Hz, ofChannel1At10Hz}}};
    SolartronStand stand(FraType::Solartron1470);
    for (int channel = 0; const auto &[query, answers] : cases) {
        SCOPED_TRACE((query + ": " + answers.join(' ')).toStdString());
        stand.startAndDwell({channel});
        stand.willAnswer(query, answers);
        stand.allowPoints(SIZE_MAX);
        stand.expectSpectrum(channel++);
    }
}

TEST(Solartron1470, ALateReadingOfOneChannelIsNotTakenForTheOther)
{
    SolartronStand stand(FraType::Solartron1470);
    stand.startAndDwell({0});
    stand.goOnWithLateReadings();
    stand.expectSpectrum(0);
}

TEST(Solartron1470, LateAnswersOfASuspendedSweepDontReachTheNextOne)
{
    SolartronStand stand(FraType::Solartron1470);
    stand.startAndDwell({0});
    stand.goOnWithLateReadings();
    ASSERT_TRUE(eventually([&] { return stand.commands().ends_with("SO1,0 DO"); }));
    stand.tester.engine->SuspendFRAStep(0);
    stand.start({1});
    stand.expectSpectrum(1);
    EXPECT_EQ(stand.tester.spectraOf(0).at(0).size(), 2u);
}

TEST(Solartron, IsStoppedAgainWhenItHasHeardOnlyTheEndOfAStop)
{
    for (const FraType type : {FraType::Solartron1260, FraType::Solartron1470}) {
        SolartronStand stand(type);
        stand.startAndDwell({int(type)});
        stand.rig->devices().front()->setFaults({.lostRequests = 4});
        stand.tester.engine->SuspendFRAStep(int(type));
        EXPECT_TRUE(eventually([&] { return stand.hasLetGo(); }, 60s)) << int(type);
    }
}

TEST(Solartron1470, ServesEachCellAlsoWhenItAnswersOnlyRequests)
{
    SolartronStand stand(FraType::Solartron1470);
    stand.rig->unit1470->with([](Unit1470 &unit) { unit.isTerse = unit.answersInPieces = true; });
    stand.start({0, 1});
    ASSERT_TRUE(eventually([&] {
        return stand.rig->unit1470->with([](Unit1470 &unit) { return unit.commands.contains("AV1;"); });
    })) << "it has taken the calibration";
    stand.tester.engine->SuspendFRAStep(0);
    EXPECT_TRUE(stand.tester.entryReaches(1, FraRunning));
}

TEST(Solartron1470, FailsWithoutItsCalibrationAndWhenItsProgrammeEndsEarly)
{
    SolartronStand stand(FraType::Solartron1470);
    stand.startAndDwell({0});
    stand.rig->unit1470->with([](Unit1470 &unit) {
        unit.endProgramme();
        unit.withholdsCalibration = true;
    });
    stand.expectFailure(0, 2, {1003});
    stand.start({1});
    stand.expectFailure(1, 3, {1001});
}

TEST(Solartron1470, ABrokenConnectionFailsTheRun)
{
    SolartronStand stand(FraType::Solartron1470);
    stand.startAndDwell({0});
    stand.rig->unit1470->with([](Unit1470 &unit) { unit.powerCycle(); });
    stand.expectFailure(0, 2, {1003});
    stand.startAndDwell({1});
    stand.rig->converter->with([](GpibConverter &gpib) { gpib.powerCycle(); });
    stand.expectFailure(1, 2, {1003});
}

TEST(Solartron1470, ReadsWholeFramesAndOnlyTheStepFromOneToTwo)
{
    using engine::instruments::StateOf1470, engine::instruments::takeFramesOf1470;
    const auto report = [](const char *items) {
        const QByteArray body = QByteArray::fromHex(items);
        return QByteArray::fromHex("5555000000").append(char(body.size() + 11)) + QByteArray(3, 0) + body
               + "\xAA\xAA";
    };
    const QByteArray first = report("80002302 80001002 FF004000 7FFF0000"),
                     second = report("80002301 80002302");
    QByteArray received = "noise" + QByteArray::fromHex("555500000000") + first + second.left(7);
    EXPECT_EQ(takeFramesOf1470(received), QByteArrayList{first});
    EXPECT_EQ(takeFramesOf1470(received += second.mid(7)), QByteArrayList{second});

    StateOf1470 state;
    EXPECT_EQ(state.take(first), StateOf1470::News::None);
    EXPECT_EQ(std::pair(state.CellV, state.CellI), std::pair(-0.03125f, 0.5f));
    EXPECT_EQ(state.take(second), StateOf1470::News::MeasuringStepBegun);
    EXPECT_EQ(state.take(report("80002004")), StateOf1470::News::Ended);
}

} // namespace
