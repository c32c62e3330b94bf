#include "formats/expression/firstpass.h"
#include "formats/expression/statements.h"
#include "platform/texts/numbers.h"
#include "testing/support.h"

#include <QRandomGenerator>

namespace formats {
namespace {

// Knows the items that it was given, by their text.
struct Values final : ItemSource {
    Values(std::map<QString, double> values = {}) : known(std::move(values)) {}

    std::optional<double> valueOf(const Item &item) override
    {
        const auto found = known.find(item.text);
        return found == known.end() ? std::nullopt : std::optional(found->second);
    }

    std::map<QString, double> known;
};

Result<double> valueOf(const QString &written, Values values = {})
{
    return Expression(test::must(ParseFirst(written, TextKind::EndCondition))).evaluate(values);
}

TEST(FirstPass, WritesOutWhatIsAbbreviated)
{
    using enum TextKind;
    const std::tuple<const char *, TextKind, const char *> cases[] = {
        {"i = v * 2 // half", StepFormula, "I=VOLT*2"},
        {"I=IF(I>1E5,C,E);V=V", StepFormula, "I=IF(CURRENT>1E5,CAPACITY,ENERGY);V=VOLT"},
        {"END_IF(VOLT>4.2);", EndCondition, "VOLT>4.2"},
        {"end_if(v>4.2)", EndCondition, "VOLT>4.2"},
        {"END_IF(", EndCondition, ""},
        {"END_IF(STIME>600", EndCondition, "STIME>600"},
        {"END_IF(VOLT>4.2);", StepFormula, "END_IF(VOLT>4.2);"},
        {"V>4.2", EndCondition, "VOLT>4.2"},
        {"V*2", Assignment, "VOLT*2"},
        {"atMAX: VAR1=v", Assignment, "ATMAX:VAR1=VOLT"},
        {"AUXV1+AUXTT12-AUXTR0003", EndCondition, "AUXV001+AUXTT012-AUXTR003"},
        {"MAXAUXT2:7", EndCondition, "MAXAUXT002:007"},
        {"SMB0X0D+SMB0X0B0X0D", EndCondition, "SMB0X160X0D+SMB0X0B0X0D"},
        {"SMBF0x0d*SMB_OK_0X0D", EndCondition, "SMBF0X160X0D*SMB_OK_0X160X0D"},
        {"CAN_AUXVOLT+CAN_AUXT1", EndCondition, "CAN_AUXVOLT+CAN_AUXT1"},
        {"external [v] ;setstep=12", StepFormula, "EXTERNAL[V];SETSTEP=12"},
    };
    for (const auto &[written, kind, expected] : cases)
        EXPECT_EQ(test::must(ParseFirst(written, kind)), expected) << written;
    for (const char *written : {"AUXV>1", "MINAUXP2:>1", "AUXT99999999999"})
        EXPECT_FALSE(ParseFirst(written, EndCondition)) << written;
}

TEST(Expression, KnowsItsOperatorsAndFunctions)
{
    const std::pair<const char *, double> cases[] = {
        {"2+3*4^2/8-1", 7},
        {"-2^2+2--3", 1},
        {"(1=1)+(1<>1)+(1<=1)+(2>=3)+(1<2)+(1>2)", 3},
        {"1|0&0", 1},
        {"!0&0", 0},
        {"!1>2", 1},
        {"1&!0", 1},
        {"IF(0,1,IF(1>0,IF(0,2,3),4))", 3},
        {"FRAC(-3.25)", -0.25},
        {"ANDBW(0xFF,6.9)+ORBW(-1,0x10)", 22},
        {"NOTBW(5)+NOTBW(-3)+ORBW(1E30,0)", -7},
        {"SQR(3)+SQRT(16)+ABS(-1)+SIGN(-9)", 13},
        {"TRUNC(-1.5)+CEIL(1.2)+FLOOR(-1.2)", -1},
        {"INTPOW(2,3.9)+POW(4,0.5)+MOD(7,4)+MIN(1,2)+MAX(1,2)", 16},
        {"LOGN(2,8)+LOG(100)+LN(EXP(1))", 6},
        {"SIN(PI/2)+COS(0)+TAN(0)+ATAN(0)+SINH(0)+COSH(0)+COTAN(PI/4)", 4},
        {"RND(1)+(RANDOM(1)<1)", 1},
    };
    for (const auto &[text, value] : cases)
        EXPECT_NEAR(test::must(valueOf(text)), value, 1e-12) << text;
}

TEST(Expression, FailsWhereverAPartHasNoValue)
{
    for (const char *text :
         {"",           "VOLT*",       "VOLTS",  "2VOLT",       "VAR16",           "VAR1[A]",
          "VAR1[2",     "MAXAUXV1",    "AUXT3",  "1,5",         "1?2:3",           "1/(VOLT-VOLT)",
          "1/0>1",      "SQRT(-1)<>0", "!LN(0)", "IF(1,1,1/0)", "MIN(1,MOD(1,0))", "1|1/0",
          "POW(1/0,0)", "AUXT1>1"}) {
        EXPECT_FALSE(valueOf(text, {{{"VOLT", 4}, {"VAR1", 1}, {"AUXV001", 1}, {"AUXT001", NAN}}})) << text;
    }
    EXPECT_EQ(valueOf("C+*VOLT", {{{"VOLT", 4}, {"CAPACITY", 1}}}).error(), "Unexpected token \"*VOLT\".");
}

TEST(Expression, ReplacesWholeNamesByTheirValues)
{
    Values values({{"FLAG1", 1},
                   {"FLAG10", 0},
                   {"CAN_V", 2},
                   {"CAN_V2", 3},
                   {"VAR1[2]", -0.5},
                   {"VOLT", 4.2f},
                   {"STEP", 7},
                   {"EV_DIG_IN_XXXXXXXXXXXXXXX1", 1},
                   {"SMB_READ_AGE", 65535}});
    const std::pair<const char *, const char *> cases[] = {
        {"FLAG1+FLAG10", "(1.000000E+000)+(0.000000E+000)"},
        {"CAN_V*CAN_V2", "(2.000000E+000)*(3.000000E+000)"},
        {"VAR1[2]<VOLT", "(-5.00000000000E-001)<(4.20000E+000)"},
        {"STEP&EV_DIG_IN_XXXXXXXXXXXXXXX1", "(7)&1"},
        {"SMB_READ_AGE+AUXT003", "(6.554E+004)+AUXT003"},
        {"0X1+0X1F*0X-0X100000000", "1+31*0-4294967296"},
    };
    for (const auto &[text, parsed] : cases)
        EXPECT_EQ(Expression(text).ParseSecond(values), parsed);
}

TEST(Expression, SeesValuesAsTheirTextsRoundThem)
{
    EXPECT_EQ(valueOf("VOLT>=4.2", {{{"VOLT", 4.199996}}}), 1);
    EXPECT_EQ(valueOf("VOLT>=4.2", {{{"VOLT", 4.199994}}}), 0);
    EXPECT_EQ(valueOf("VAR1=0.1", {{{"VAR1", 0.1 + 1e-13}}}), 1);

    QRandomGenerator random(1);
    std::vector<double> values = {4.203125, -4.203125, 9.9999996, 1e-300, 123456.5};
    for (int i = 0; i < 500; ++i)
        values.push_back((random.generateDouble() - 0.5) * std::pow(10, random.bounded(-12, 12)));
    for (const ItemKind kind :
         {ItemKind::Voltage, ItemKind::Variable, ItemKind::SmbReadAge, ItemKind::SmbValue}) {
        for (const double value : values)
            ASSERT_EQ(roundedAsWritten(kind, value),
                      platform::parseFloat(valueText(kind, value).mid(1).chopped(1)));
    }
}

TEST(SetPointFormula, SortsItsStatementsIntoSetPoints)
{
    struct Case {
        const char *text;
        bool inPulse;
        std::array<float, 5> IVPRExtra;
        int setStep = -1;
    };
    const Case cases[] = {
        {"I=2;V=4.5;", false, {2, 4.5, -1, -1, -1}},
        {"I=2;I=3", true, {2, -1, -1, -1, 3}},
        {"I=2-3;I=3", true, {0, -1, -1, -1, 3}},
        {"P=5;R=1;P=6;SETSTEP=7", false, {-1, -1, 5, 1, 6}, 7},
        {"Z=1;SETSTEP=X", false, {-1, -1, -1, -1, -1}},
        {";I=3", true, {-1, -1, -1, -1, 3}},
        {";I=0X10", false, {16, -1, -1, -1, -1}},
        {"EXTERNAL;SETSTEP=12", false, {-1, -1, -1, -1, -1}, 12},
    };
    Values none;
    for (const Case &c : cases) {
        const SetPointFormula formula(c.text);
        const SetPointValues got = test::must(formula.evaluate(none, c.inPulse));
        EXPECT_EQ((std::array{got.I, got.V.value_or(-1), got.P, got.R, got.Extra}), c.IVPRExtra) << c.text;
        EXPECT_EQ(formula.setStep(), c.setStep) << c.text;
    }
    for (const char *text : {"I=2;;V=3", "I=1/0;V=3", "I=1E300", "I"})
        EXPECT_FALSE(SetPointFormula(text).evaluate(none, false)) << text;
}

TEST(KeyString, TakesOnlyTheFirstMentionOfAKeyAndOnlyInBrackets)
{
    EXPECT_EQ(GetKeyString("[DLL = My.dll][DumpData=1]", u"dumpdata"), "1");
    EXPECT_EQ(GetKeyString("[DLL = My.dll][DumpData=1]", u"DLL"), "My.dll");
    EXPECT_EQ(GetKeyString("[DLL=Open", u"DLL"), "Open");
    EXPECT_EQ(GetKeyString("a dll test [DLL=My.dll]", u"DLL"), "");
    EXPECT_EQ(GetKeyString("[DLLX=My.dll]", u"DLL"), "");
}

} // namespace
} // namespace formats
