/*
 * Tests the helpers behind the special steps: stored texts are parsed and written again, and the
 * option, cell balance, end slot and file helpers get values at the edge of what they accept.
 * Tests whose result depends on the system type call installSystem first, since it replaces the
 * global settings. The tests about files create them with putFile before the call under test.
 */
#include "procedure_editor/core/vocabulary/endkinds.h"
#include "procedure_editor/editing/special/auxinput.h"
#include "procedure_editor/editing/special/cellbalance.h"
#include "procedure_editor/editing/special/options.h"
#include "procedure_editor/editing/special/stepfiles.h"
#include "procedure_editor/editing/tests/typist.h"
#include "procedure_editor/editing/texts/cantexts.h"
#include "procedure_editor/editing/texts/smbtexts.h"

using namespace editor;
using namespace test;

namespace {

TEST(StepTexts, AreWrittenAsTheyAreRead)
{
    // 22 fits in one byte, so it is read as a register alone and gets the default device. Written
    // back, device 0x16 and register 0x16 form the word 0x1616, which is 5654.
    EXPECT_EQ(SetSmb::fromText("atEnd: 22|B|B|3|SMBWR").text(), "atEnd: 5654|B|B|3|SMBWR");
    // Each repeat holds two pairs of value and half, so eight repeats give the 16 bytes that the
    // count announces.
    const QString sixteen =
        "atStart: 0x0B|0x20|CA|16|" + QString("VAR12|High|0xA0|Low|").repeated(8) + "SMBWR|";
    EXPECT_EQ(SetSmbExt::fromText(sixteen).text(), sixteen);
    const QString message = "atEnd: ExtM|536870911|2|1|2|3|4|5|6|7|255";
    EXPECT_EQ(SendCan::fromText(message).text(), message);
    // Limits that are missing from the text come back with their defaults, an empty name or a
    // threshold of 0. The thresholds follow all the names, and the decimal comma becomes a point.
    EXPECT_EQ(CanLimits::fromText("|IChg:MaxI|PDis:MaxP|VThr:0,5").text(),
              "|IChg:MaxI|IDis:|VChg:|VDis:|PChg:|PDis:MaxP|IThr:0|VThr:0.5|PThr:0|");
    EXPECT_EQ(smbVoltPrefix(smbVoltAddress("0x160Xa9|VOLT")), "0X160XA9|");
}

TEST(StepTexts, ByteListsComeInTheOrderOfSending)
{
    using Case = std::pair<QString, std::optional<QString>>;
    // "0x123" is a number: it is padded to 0123 and its bytes are turned round. "abc" is padded
    // too but keeps the typed order. The 49 digits are padded to 50, which makes 25 bytes, one
    // more than a list may hold.
    for (const auto &[typed, list] :
         {Case{"0x123", "23-01"}, Case{"abc", "0A-BC"}, Case{"12 34-56", "12-34-56"}, Case{"", ""},
          Case{"1G", {}}, Case{QString(49, u'1'), {}}})
        EXPECT_EQ(normalisedByteList(typed), list) << typed.toStdString();
}

TEST(StepTexts, CanSignalsComeOnceFromAllProfiles)
{
    // "Pack Voltage" is dropped for its space, the key counts in any case, and PackV is listed
    // once although both profiles name it.
    putFile("C:\\Trevik\\CAN\\a.CAN", "Name=Pack Voltage\r\nNAME=PackV\r\nname=Soc\r\n");
    putFile("C:\\Trevik\\CAN\\b.can", "name=PackV\r\nname=Amps\r\n");
    EXPECT_EQ(LoadCANnames("C:\\Trevik"), (QStringList{"Amps", "PackV", "Soc"}));
}

TEST(SpecialSteps, OptionsOfferTheRangesOfSystemAndStep)
{
    struct Case {
        int system;
        StepKind type;
        QString ranges;
        char range;
    };
    // Each case starts with range '3'. It stays where it is offered or where nothing is offered;
    // otherwise the last offered range takes its place, as '1' does for "21".
    for (const Case &c : {Case{0, StepKind::ExternalPulseCharge, "21", '1'},
                          Case{4, StepKind::Charge, "A", 'A'}, Case{5, StepKind::Scan, "4", '4'},
                          Case{0, StepKind::ZodeZaro, "", '3'}, Case{0, StepKind::ChgFunc, "4321", '3'}}) {
        installSystem(c.system);
        const OptionsOffer offer = optionsOfferFor({.StepType = c.type, .Options = {'3'}});
        EXPECT_EQ(offer.ranges, c.ranges);
        EXPECT_EQ(offer.options.StepRange, c.range);
    }
}

TEST(SpecialSteps, ACellBalanceNamesItsFirstFault)
{
    using enum CellBalance::Field;
    installSystem();
    // Changes one text of a default balance, so that the fault found belongs to that field.
    // Without a fault the text of an empty Fault is returned.
    const auto faultWith = [](CellBalance::Field field, const QString &text) {
        CellBalance balance = CellBalance::of({});
        balance.texts[field] = text;
        return balance.firstFault().value_or(CellBalance::Fault()).text;
    };
    EXPECT_EQ(faultWith(Tolerance, "0.0005"), "");
    EXPECT_EQ(faultWith(Tolerance, "0.0004"), "Illegal tolerance");
    EXPECT_EQ(faultWith(Voltage, "4V"), "Illegal voltage");
    EXPECT_EQ(faultWith(SampleTime, "00:10:01"), "Sample time must be between 1 second and 10 minutes");
    // 16 seconds is within the range for a sample time, so this reaches the later check against
    // the finish time, which would have to be at least 32 seconds.
    EXPECT_EQ(faultWith(SampleTime, "::16"),
              "The finish time must at least be twice as long as the sample time");
}

TEST(SpecialSteps, ARateOfChangeGetsTheSignOfItsOperator)
{
    for (const auto &[oper, stored] : {std::pair(Oper::BelowD1, -0.05f), {Oper::AboveD1, 0.05f}}) {
        // The slot starts with the opposite sign of what is expected, so the test fails if the
        // value is merely passed through.
        EndSlot end{.EndType = EndKind::Voltage, .EndOp = oper, .EndValue = {.Value = -stored}};
        AuxInput::of(end).storeIn(end);
        EXPECT_EQ(end.EndValue.Value, stored);
        EXPECT_EQ(end.EndParam, plainValue);
    }
    // An auxiliary end for which no input was chosen must be stored as noValue, not as a plain
    // value.
    EndSlot withoutInput{.EndType = EndKind::AuxVolt, .EndOp = Oper::AtLeast};
    AuxInput::of(withoutInput).storeIn(withoutInput);
    EXPECT_EQ(withoutInput.EndParam, noValue);
}

TEST(SpecialSteps, AChosenFileIsTheOneThatRunsOrIsRefused)
{
    struct Case {
        StepKind type;
        const char *path;
        std::optional<const char *> value;
    };
    const auto expectValues = [](int system, std::initializer_list<Case> cases) {
        installSystem(system);
        // All files exist before the first one is checked, so a refusal comes from the path or the
        // step kind and not from a missing file.
        for (const Case &c : cases)
            putFile(c.path, "");
        for (const Case &c : cases) {
            const Result<QString> value = stepFileValue(c.type, c.path);
            EXPECT_EQ(value.has_value(), c.value.has_value()) << c.path;
            EXPECT_EQ(value.value_or(""), c.value.value_or("")) << c.path;
        }
    };
    using enum StepKind;
    // "Procedures" begins like the procedure folder but is another one, so comparing only the
    // start of the path would wrongly accept it. On this system a subroutine in a subfolder is
    // refused as well.
    expectValues(systems::standard,
                 {{SubRoutine, "c:\\trevik\\procedur\\Rate_0.5C.000", "Rate_0.5C"},
                  {SubRoutine, "C:\\Trevik\\Procedur\\LFP\\Rate_0.5C.000", {}},
                  {SubRoutine, "C:\\Trevik\\Procedures\\A.000", {}},
                  {SubRoutine, "C:\\Trevik\\Procedur\\Faulty.999", {}},
                  {EmlpChg, "C:\\Trevik\\EMLP\\v1.2.EMLP", "v1.2"},
                  {EmlpChg, "C:\\Trevik\\EMLP\\old\\v1.2.EMLP", {}},
                  {ZodeZaro, "C:\\Trevik\\Waveforms\\LFP\\US06.QWF", {}},
                  {ZodeZaro, "C:\\Trevik\\Waveforms\\US06.QWF", "C:\\Trevik\\Waveforms\\US06.QWF"}});
    // Here a subfolder is allowed and becomes part of the stored name.
    expectValues(systems::nextGeneration,
                 {{SubRoutine, "C:\\Trevik\\Procedur\\LFP\\Rate_0.5C.000", "LFP\\Rate_0.5C"},
                  {SubRoutine, "C:\\Trevik\\Procedures\\A.000", {}}});

    // The path has 20 + 25 + 4 = 49 characters, the most that is accepted; one more "w" makes it
    // fail.
    const QString longest = "C:\\Trevik\\Waveforms\\" + QString(25, u'w') + ".qwf";
    EXPECT_TRUE(stepFileValue(ZodeZaro, longest));
    EXPECT_FALSE(stepFileValue(ZodeZaro, QString(longest).replace(".qwf", "w.qwf")));
    // Each of the twelve pairs of "w" becomes one character, which leaves 37 characters. In UTF-8
    // they take 61 bytes, so counting characters would let this path through.
    EXPECT_FALSE(stepFileValue(ZodeZaro, QString(longest).replace("ww", "电")))
        << "a step keeps so many bytes";
}

} // namespace
