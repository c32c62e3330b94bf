#include "calibration/core/auxiliary/auxinputs.h"
#include "calibration/tests/core/bench.h"
#include "calibration/windows/main/maincalform.h"
#include "passwords/passwords.h"
#include "platform/files/inichange.h"
#include "records/channel.h"
#include "simulator/auxboard/auxboard.h"
#include "simulator/calibrators/rig.h"
#include "testing/windows/windows.h"

#include <QComboBox>
#include <QPushButton>
#include <QSpinBox>
#include <QTabWidget>
#include <QTableView>
#include <QTimer>

using namespace calibration;
using namespace test;
using namespace std::chrono_literals;
using platform::Button;
using testing::Contains;

namespace {

struct AuxiliaryPage : testing::Test {
    AuxiliaryPage()
    {
        must(platform::changeIni(sample::sysPath + "\\System.ini", [](platform::IniFile &ini) {
            ini.writeInt(u"Hardware_Configuration", u"Auxiliary_Input_Boards", 2);
        }));
        bench.load();
        window.emplace(*bench.session);
        window->start({});
        child<QTabWidget>(*window, "PageControl1").setCurrentIndex(5);
    }
    ~AuxiliaryPage() override
    {
        bench.session->link.clear();
        // A real board may take a layout that nobody knows for its panels' types and calibrations.
        for (const quint8 settings : {7, 8, 13})
            EXPECT_EQ(board.with([=](auto &each) { return each.heard(settings); }), 0) << +settings;
    }

    QString cell(const char *grid, int row, int column)
    {
        return child<QTableView>(*window, grid).model()->index(row, column).data().toString();
    }
    // The page for controller boards has one too.
    void clickPassword()
    {
        click(*child<QTabWidget>(*window, "PageControl1").currentWidget(), "EnterPassword");
    }
    template<typename Use>
    auto withBoard(const Use &use)
    {
        return board.with(use);
    }
    const records::AiPanelParam &inForce(int panel)
    {
        return bench.session->tester.AiBoardParams[0].Panel[panel];
    }

    CalibrationBench bench{{.channels = 16}};
    simulator::SimulatedAuxBoard board{simulator::thermocoupleBoard(2),
                                       must(simulator::openBoardWire(2, {}))};
    Operator user;
    std::optional<TMainCalForm> window;
};

TEST_F(AuxiliaryPage, ShowsWhatThePanelReadsAndLeavesItSwitchedOff)
{
    withBoard([](auto &each) { each.inputs[0] = 1000; });
    EXPECT_TRUE(eventually([&] { return cell("sgAuxInputs", 0, 3) == "1000"; }));
    EXPECT_THAT(cell("sgAuxInputs", 0, 4).toDouble(), testing::DoubleNear(25, 0.1));
    EXPECT_TRUE(withBoard([](auto &each) { return each.panelsOn[0]; }));
    lookAt(*window, "TMainCalForm_auxiliary");

    child<QSpinBox>(*window, "seAiPanelNr").setValue(9);
    EXPECT_EQ(child<QSpinBox>(*window, "seAiPanelNr").value(), 1);
    child<QSpinBox>(*window, "seAiPanelNr").setValue(0);
    EXPECT_TRUE(eventually([&] { return withBoard([](auto &each) { return each.panelsOn[7]; }); }));
    for (const auto &[auxBoard, number] : {std::pair(2, "244"), {1, "116"}}) {
        child<QSpinBox>(*window, "seAIBoardNr").setValue(auxBoard);
        EXPECT_EQ(cell("sgAuxInputs", 3, 8), number); // as the question for a channel's sensor takes it
    }
    EXPECT_FALSE(withBoard([](auto &each) { return each.panelsOn[0]; }));

    withBoard([](auto &each) { each.faults.silent = true; });
    EXPECT_TRUE(eventually([&] { return cell("sgAuxInputs", 0, 3).isEmpty(); }));
    withBoard([](auto &each) { each.faults.silent = false; });
    EXPECT_TRUE(eventually([&] { return !cell("sgAuxInputs", 0, 3).isEmpty(); }));

    EXPECT_TRUE(eventually([&] { return !bench.session->link.isIdle(); }));
    bench.session->link.clear(); // as a stopped calibration does
    withBoard([](auto &each) { std::ranges::fill(each.inputs, 2000); });
    EXPECT_TRUE(eventually([&] { return cell("sgAuxInputs", 0, 3) == "2000"; }));

    withBoard([](auto &each) {
        each.reset(); // so it needs its firmware
        std::ranges::fill(each.inputs, 3000);
    });
    EXPECT_TRUE(eventually([&] { return cell("sgAuxInputs", 0, 3) == "3000"; }));
    EXPECT_TRUE(window->close());
    EXPECT_FALSE(withBoard([](auto &each) { return each.panelsOn[7]; }));
}

TEST_F(AuxiliaryPage, OffersToSaveNewValuesBeforeItCloses)
{
    type(*window, "edHigh", "77");
    type(*window, "edRange", "2");
    click(*window, "btnCopyAux");
    user.willAnswer(Button::YesToAll);
    EXPECT_TRUE(window->close());
    EXPECT_EQ(user.seen().first(),
              "You have unsaved changes on the Auxiliary tab.  Would you like to save them?");
    EXPECT_EQ(inForce(0).Input[1].RGE.high, 77);
}

TEST_F(AuxiliaryPage, AsksAgainBeforeItClosesWhereYesHasSavedAnotherInput)
{
    type(*window, "edHigh", "77");
    type(*window, "edRange", "2");
    click(*window, "btnCopyAux");
    user.willAnswer(Button::Yes); // for input 1, which is selected
    user.willAnswer(Button::Ok);
    user.willAnswer(Button::Cancel);
    EXPECT_FALSE(window->close());
    user.willAnswer(Button::YesToAll);
    EXPECT_TRUE(window->close());
    EXPECT_EQ(inForce(0).Input[1].RGE.high, 77);
}

TEST_F(AuxiliaryPage, AsksOnceTheNumberOfTheNextPanelIsWhole)
{
    type(*window, "edHigh", "77");
    click(*window, "btnCopyAux");
    for (const char *name : {"seAIBoardNr", "seAiPanelNr"}) {
        type(*window, name, "2");
        EXPECT_THAT(user.seen(), testing::IsEmpty()) << "it may be on its way to 24";
        child<QSpinBox>(*window, name).setValue(1);
    }
}

TEST_F(AuxiliaryPage, SavesLimitsAndUnitsOfThoseThatWereChosen)
{
    child<QSpinBox>(*window, "seAiPanelNr").setValue(2);
    click(*window, "btnSaveAiCal");
    EXPECT_EQ(user.seen().last(), "Please set panel first.");

    auto &kind = child<QComboBox>(*window, "PanelTypeCombo");
    kind.setCurrentIndex(1);
    Q_EMIT kind.activated(1);
    click(*window, "btnSetPanelType");
    EXPECT_EQ(inForce(1).Kind, 1);
    click(*window, "btnSaveAiCal");
    EXPECT_EQ(user.seen().last(), "No units assigned to position(s) 1. Not saved.");

    type(*window, "edLow", "0");
    type(*window, "edHigh", "2,5");
    type(*window, "edRange", "3-5");
    child<QComboBox>(*window, "cbUnits").setEditText("V");
    click(*window, "btnCopyAux");
    EXPECT_EQ(cell("sgAuxInputsNew", 4, 6), "2.5");
    EXPECT_EQ(cell("sgAuxInputsNew", 5, 6) + cell("sgAuxInputs", 4, 6), "0.00.0");
    click(*window, "rgAuxsToCal1");
    for (const char *starter : {"btnSaveAiCal", "btnCalAi"}) {
        user.willAnswer(Button::Ok, "17-20");
        click(*window, starter);
        EXPECT_THAT(user.seen().last().toStdString(), testing::HasSubstr("names no position")) << starter;
    }
    user.willAnswer(Button::Ok, "3,4");
    click(*window, "btnSaveAiCal");
    EXPECT_TRUE(eventually([&] { return user.seen().contains("Position(s) 3,4 saved."); }));
    EXPECT_EQ(inForce(1).Input[3].RGE.high, 2.5f);
    EXPECT_EQ(inForce(1).Input[4].RGE.high, 0.f);

    user.willAnswer(Button::YesToAll);
    child<QSpinBox>(*window, "seAIBoardNr").setValue(2);
    EXPECT_THAT(user.seen(),
                Contains("You have unsaved changes on the Auxiliary tab.  Would you like to save them?"));
    EXPECT_EQ(inForce(1).Input[4].RGE.high, 2.5f);
}

TEST_F(AuxiliaryPage, ItsDialogsChangeThermistorsAndCalibrations)
{
    auto &kind = child<QComboBox>(*window, "PanelTypeCombo");
    kind.setCurrentIndex(3);
    Q_EMIT kind.activated(3);
    onceOpen("TSetThermistorForm", [&](QWidget &dialog) {
        child<QComboBox>(dialog, "ModeCombo").setCurrentIndex(1);
        type(dialog, "ParallelREdit", "20000");
        type(dialog, "BetaEdit", "3950");
        type(dialog, "T0Edit", "298.15");
        click(dialog, "OKBtn");
        EXPECT_EQ(user.seen().last(), "The B-equation needs Beta, T0 and R0.");
        type(dialog, "R0Edit", "10,000");
        click(dialog, "OKBtn");
        EXPECT_EQ(user.seen().last(), "\"10,000\" may be 10 or 10000 Ω. Type one of these.");
        type(dialog, "R0Edit", "10000");
        lookAt(dialog);
        click(dialog, "OKBtn");
    });
    click(*window, "btnSetPanelType");
    EXPECT_EQ(inForce(0).Kind, 3);
    EXPECT_EQ(inForce(0).Constants[3], 3950.f);

    user.willAnswer(Button::Ok, "wrong");
    clickPassword();
    EXPECT_EQ(user.seen().last(), "Password NOT accepted");
    user.willAnswer(Button::Ok, passwords::master.shipped);
    clickPassword();
    QWidget *development = openWindow("TAiDevelopForm");
    ASSERT_TRUE(development);
    lookAt(*development);
    type(*development, "SlopeEdit", "0.5");
    type(*development, "CalLowEdit", "-7");
    click(*development, "SetBtn");
    EXPECT_EQ(cell("sgAuxInputsNew", 0, 1), "5.00000E-1");
    EXPECT_NE(cell("sgAuxInputs", 0, 1), "5.00000E-1");
    click(*development, "CloseBtn");
}

// Sets each reference that the program asks for. The inputs of panel 2 read it 2 % too high, and the last one
// is stuck.
class ReferenceSource
{
public:
    ReferenceSource(simulator::SimulatedAuxBoard &board, Button saves)
    {
        m_previous = platform::setMessageHook(
            [=, &board, this](const platform::Message &message, const auto &answered) {
                seen << message.text;
                if (message.text == u"Enter Channel Range")
                    return answered({Button::Ok, "3,4,16"});
                if (message.text.startsWith(u"Would you like to save"))
                    return answered({saves, {}});
                const QString metered = message.text.section("Reference Point: ", 1).section(u'\r', 0, 0);
                if (message.input || !metered.isEmpty()) {
                    const double volts = message.input.value_or(metered).toDouble();
                    applied(volts);
                    board.with([=](simulator::AuxBoard &each) {
                        for (int input = 16; input < 31; ++input)
                            each.inputs[std::size_t(input)] = quint16(volts / 5 * 60000 * 1.02 + 100);
                    });
                }
                const Button enter = enterButton(message);
                const QString proposal = message.input.value_or(QString());
                answered({message.text.contains(cancelsAt) ? Button::Cancel : enter,
                          mistyped.value(proposal, proposal)});
            });
        platform::setPace(50);
    }
    ~ReferenceSource()
    {
        platform::setPace(1);
        platform::setMessageHook(m_previous);
    }

    QStringList seen;
    QString cancelsAt = "nothing";
    QHash<QString, QString> mistyped; // for what is proposed
    std::function<void(double)> applied = [](double) {};

private:
    platform::MessageHook m_previous;
};

struct AuxiliaryCalibration : AuxiliaryPage {
    void prepare(int kind)
    {
        child<QSpinBox>(*window, "seAiPanelNr").setValue(2);
        auto &kinds = child<QComboBox>(*window, "PanelTypeCombo");
        kinds.setCurrentIndex(kind);
        Q_EMIT kinds.activated(kind);
        click(*window, "btnSetPanelType");
        type(*window, "edLow", "0");
        type(*window, "edHigh", "5");
        child<QComboBox>(*window, "cbUnits").setEditText("V");
        click(*window, "btnCopyAux");
        click(*window, "rgAuxsToCal1");
        click(*window, "rgAuxTask2"); // Cal-Verify
    }
    void run()
    {
        auto &button = child<QPushButton>(*window, "btnCalAi");
        button.click();
        EXPECT_EQ(button.text(), "&Stop");
        ASSERT_TRUE(eventually([&] { return button.text() == u"&Calibrate"; }, 60s));
    }
    QString logLine(const QString &beginning)
    {
        const QStringList lines =
            QString(contentOf(sample::sysPath + "\\Auxiliary Verify Log.txt")).split("\r\n");
        return lines.filter(beginning).value(0);
    }
};

TEST_F(AuxiliaryCalibration, StoresWhatItMeasuresAndLogsTheVerification)
{
    prepare(1);
    click(*window, "TestAuxLogButton");
    EXPECT_TRUE(logLine("Cal_Type").endsWith("Unc3"));
    ReferenceSource source(board, Button::Yes);
    run();
    EXPECT_THAT(source.seen, Contains("Position(s) 3,4 saved."));
    EXPECT_THAT(source.seen, Contains("Verify complete"));
    EXPECT_THAT(source.seen.join(u' ').toStdString(), testing::HasSubstr("Position(s) 16 read the same"));
    EXPECT_NEAR(inForce(1).Input[2].Cal.slope, 5 / 60000.0 / 1.02, 1e-8);
    EXPECT_EQ(inForce(1).Input[4].Cal.slope, inForce(1).Input[15].Cal.slope);
    const QString today = QLocale::c().toString(QDate::currentDate(), "d MMM yyyy");
    EXPECT_EQ(logLine("Post-Cal\t2\t4\t"), "Post-Cal\t2\t4\t0.50\t0.5\t2.50\t2.5\t4.50\t4.5\tV\t" + today);
    EXPECT_TRUE(logLine("_Pre-Cal\t2\t4\t").endsWith("30 Dec 1899"));
    lookAt(*window, "TMainCalForm_auxiliary_calibrated");
}

TEST_F(AuxiliaryCalibration, StoresNothingAfterANo)
{
    prepare(PanelKind::ThermT);
    const QByteArray before = platform::bytesOf(inForce(1)).toByteArray();
    ReferenceSource source(board, Button::No);
    source.cancelsAt = "Set Middle";
    run();
    EXPECT_EQ(platform::bytesOf(inForce(1)).toByteArray(), before);
    EXPECT_THAT(source.seen, testing::Not(Contains("Verify complete")));
    EXPECT_NE(cell("sgAuxInputsNew", 2, 1), cell("sgAuxInputs", 2, 1));
}

// Each point is read for ten seconds, and its question has gone.
TEST_F(AuxiliaryCalibration, StoresNothingIfTheSourceIsSetAnewTooEarly)
{
    prepare(1);
    click(*window, "rgAuxTask1"); // Calibrate
    const QByteArray before = platform::bytesOf(inForce(1)).toByteArray();
    ReferenceSource source(board, Button::Yes);
    const auto polls = [&] {
        return withBoard([](auto &each) { return each.heard(simulator::pollMark & 0xFF); });
    };
    int atQuestion = 0;
    QTimer operatorsHand;
    operatorsHand.callOnTimeout([&] {
        if (polls() > atQuestion + 5)
            withBoard([](auto &each) { std::ranges::fill(each.inputs, 46'000); }); // 3.75 V
    });
    source.applied = [&](double) {
        atQuestion = polls();
        operatorsHand.start(1ms);
    };
    run();
    EXPECT_TRUE(platform::bytesOf(inForce(1)) == before) << source.seen.join(u'|').toStdString();
}

TEST_F(AuxiliaryCalibration, AsksBeforeItTakesAReferenceThatCanNotBeMeant)
{
    prepare(1);
    click(*window, "rgAuxTask1"); // Calibrate
    const QByteArray before = platform::bytesOf(inForce(1)).toByteArray();
    ReferenceSource source(board, Button::Yes);
    for (const auto &[typed, doubt] :
         {std::pair("37.5", "37.5 lies outside"), {"0.38", "0.38 is not above"}}) {
        source.mistyped = {{"3.75", typed}};
        run();
        EXPECT_EQ(source.seen.filter(doubt).size(), 1);
    }
    EXPECT_TRUE(platform::bytesOf(inForce(1)) == before);
    EXPECT_EQ(cell("sgAuxInputsNew", 2, 1), cell("sgAuxInputs", 2, 1));
}

TEST_F(AuxiliaryCalibration, TakesTheReferencesFromTheMeterWithISO)
{
    prepare(1);
    click(*window, "rgAuxsToCal0");
    const auto rig = must(simulator::CalibrationRig::start({bench.board.get()}, {}));
    bench.session->isISO = true;
    bench.session->settings.meter.model = MeterModel::KS34465A;
    bench.session->settings.meter.uncertainties.fill("10");
    ReferenceSource source(board, Button::Yes);
    source.applied = [&](double volts) {
        EXPECT_TRUE(bench.session->run.checkEquipment()); // the operator may set its source by hand
        rig->wiring.connectSource(volts + 0.01);
    };
    onceOpen("TAuxSaveForm", [](QWidget &question) {
        lookAt(question);
        click(question, "SaveNowBtn");
    });
    run();
    EXPECT_THAT(source.seen, Contains("Verify complete")) << source.seen.join(u'|').toStdString();
    const QStringList fields = logLine("Post-Cal\t2\t1\t").split(u'\t');
    ASSERT_EQ(fields.size(), 14);
    EXPECT_EQ(fields[3] + u' ' + fields[4], "0.510 0.510");
    for (int uncertainty = 11; uncertainty < 14; ++uncertainty) {
        EXPECT_GT(fields[uncertainty].toDouble(), 1e-4);
        EXPECT_LT(fields[uncertainty].toDouble(), 5e-3);
    }
}

TEST_F(AuxiliaryCalibration, IsNotSavedAtTheExitForEnterAloneOnceItWasDeclined)
{
    prepare(1);
    click(*window, "rgAuxTask1");   // Calibrate
    click(*window, "rgAuxsToCal2"); // the panel
    const float before = inForce(1).Input[2].Cal.slope;
    {
        ReferenceSource source(board, Button::No);
        run();
    }
    QStringList seen;
    const auto previous =
        platform::setMessageHook([&](const platform::Message &message, const auto &answered) {
            seen << message.text;
            answered({enterButton(message), {}});
        });
    EXPECT_TRUE(window->close());
    platform::setMessageHook(previous);
    EXPECT_EQ(inForce(1).Input[2].Cal.slope, before);
    EXPECT_EQ(cell("sgAuxInputsNew", 2, 1), cell("sgAuxInputs", 2, 1));
    EXPECT_TRUE(seen.value(0).contains("board 1, panel 2, position(s) 1,2,3,"))
        << seen.join(u'|').toStdString();
}

TEST_F(AuxiliaryCalibration, FitsAThermistor)
{
    onceOpen("TSetThermistorForm", [](QWidget &dialog) { click(dialog, "OKBtn"); });
    prepare(3);
    click(*window, "rgAuxTask1"); // Calibrate
    ReferenceSource source(board, Button::Yes);
    run();
    EXPECT_THAT(source.seen, Contains(testing::Truly([](const QString &text) {
                    return text.startsWith("Set High Temperature Reference");
                })));
    EXPECT_THAT(source.seen, Contains("Position(s) 1 saved."));
    const records::AiBoardParam &inForce = bench.session->tester.AiBoardParams[0];
    for (const auto &[celsius, word] : {std::pair(0.0, 100), {5.0, 61300 & 0x7FFF}}) {
        RawInputs raw{};
        raw[16] = quint16(word);
        EXPECT_NEAR(auxValues(inForce, 1, raw).value()[0], celsius, 0.05);
    }
}

TEST_F(AuxiliaryCalibration, NamesABoardThatFallsSilent)
{
    prepare(1);
    withBoard([](auto &each) { each.faults.silent = true; });
    ReferenceSource source(board, Button::Yes);
    run();
    EXPECT_THAT(source.seen.join(u' ').toStdString(), testing::HasSubstr("auxiliary board 1 did not answer"));
}

} // namespace
