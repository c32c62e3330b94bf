#include "formula_builder/dialog/formulabuilder.h"
#include "formula_builder/language/check.h"
#include "testing/windows/windows.h"

using namespace test;
using platform::Button;

namespace formulas {
namespace {

using enum FunctionType;

bool passes(const QString &formula, const FormulaRequest &request = {})
{
    Operator user;
    user.willAnswer(Button::No);
    user.willAnswer(Button::No);
    return CheckFunction(formula, request);
}

std::optional<EditedFormula> outcome(const FormulaRequest &request, const std::function<void(QWidget &)> &act)
{
    onceOpen("FunctionForm", [&](QWidget &form) {
        act(form);
        click(form, "OKBtn");
        form.close();
    });
    return editFormula(nullptr, request);
}

QString edited(const FormulaRequest &request, const std::function<void(QWidget &)> &act)
{
    const std::optional<EditedFormula> result = outcome(request, act);
    return !result                 ? "refused"
           : result->differentStep ? result->formula + QString("|%1").arg(*result->differentStep)
                                   : result->formula;
}

void add(QWidget &form, const QString &list, const QString &word)
{
    child<QComboBox>(form, list + "Combo").setCurrentText(word);
    click(form, "Add" + list + "Btn");
}

TEST(FormulaCheck, EvaluatesWithDummyValues)
{
    for (const char *good :
         {"volt*2", "1/VOLT", "MAXAUXV2:7 > 4", "VAR3[12]+1", "EV_DIG_IN_1001X11X1001X11X = 1",
          "ANDBW(SMB0X16,0x0F)+SMBF0X170X0F+CAN_Pack_V", "External anything"})
        EXPECT_TRUE(passes(good)) << good;
    for (const char *bad : {"", "VOLT*", "1/(VOLT-VOLT)", "1/CYCLE", "MAXAUXV2: > 4", "AUXV49", "VAR3[A]+1",
                            "VAR16", "AUXTN1", "EV_DIG_IN_1001X11X1001X11 = 1", "4,2"})
        EXPECT_FALSE(passes(bad)) << bad;

    const FormulaRequest nextGeneration{.type = SetPoint, .tester = {.nextGeneration = true}};
    EXPECT_TRUE(passes("1/(VAR50[3]-VAR49)+FLAG64|MINAUXTN1:2", nextGeneration));
    EXPECT_FALSE(passes("AUXTT1", nextGeneration));
}

TEST(FormulaCheck, CanBeOverruledButNotForAnOrInASetPoint)
{
    Operator user;
    EXPECT_TRUE(CheckFunction("AUXV > 4", {}));
    EXPECT_EQ(user.seen().first(), "Fatal error in the function.");
    EXPECT_FALSE(CheckFunction("IF(FLAG1|FLAG2,1,2)", {.type = SetPoint}));
    EXPECT_TRUE(passes("IF(FLAG1|FLAG2,1,2)", {.type = Limit}));
}

// A charge that never ends, a variable that is always 0, a moment that nobody sees.
TEST(FormulaCheck, AsksAboutWhatHardlyMeansWhatItSays)
{
    for (const auto &[formula, type] : {std::pair("CAPACITY > 1.1*C", End),
                                        {"0.5*c", SetPoint},
                                        {"VAR1 = MAX(VAR1,CAPACITY)", SetVariable},
                                        {"VAR1[2]=VOLT", SetVariable},
                                        {"STIME=600", End},
                                        {"(4.2=V)&(CYCLE>1)", End},
                                        {"MAXAUXT1:8=45", End}})
        EXPECT_FALSE(passes(formula, {.type = type})) << formula;
    for (const auto &[formula, type] : {std::pair("IF(VOLT=4,1,0)", SetVariable),
                                        {"IF(V>4,I,CAN_C)", Limit},
                                        {"CYCLE=50", End},
                                        {"(FLAG1=1)&(VOLT<=3)", End},
                                        {"TRUNC(STIME)=600", End},
                                        {"CAN_VOLT=1", End}})
        EXPECT_TRUE(passes(formula, {.type = type})) << formula;
}

TEST(FormulaCheck, AsksAboutAnAmountThatIsToRiseWhereDischargesCountDown)
{
    for (const auto &[formula, waits] : {std::pair("CAPACITY>=2", true),
                                         {"(VOLT<3) | (E>7.4)", true},
                                         {"2<=CAPACITY", true},
                                         {"CAPACITY<=-2", false},
                                         {"-2.5>=CAPACITY", false},
                                         {"-2.5<=CAPACITY", false},
                                         {"CAPACITY>=-2", false},
                                         {"ABS(CAPACITY)>=2", false},
                                         {"CAN_ENERGY>2", false}}) {
        EXPECT_EQ(passes(formula, {.countsDischargesDown = true}), !waits) << formula;
        EXPECT_TRUE(passes(formula)) << formula;
    }
}

TEST(FormulaBuilder, AddsWordsAtTheCaret)
{
    putFile("C:\\Trevik\\CAN\\Pack.can",
            "[0]\r\nName=Pack_V\r\nname=Two words\r\nNAME=Pack_V\r\nName=T-1\r\n");
    Operator user;
    const FormulaRequest request{.type = SetPoint,
                                 .tester = {.AllowFuncSetDifStep = true, .rootFolder = "C:\\Trevik"},
                                 .formula = "VOLT",
                                 .modeName = "Current",
                                 .initialValue = "0.5",
                                 .ThisStepNum = 2,
                                 .differentStep = 7};
    const QString formula = edited(request, [&](QWidget &form) {
        EXPECT_EQ(child<QComboBox>(form, "DataCombo").count(), 36 + 1);
        child<QLineEdit>(form, "FunctionEdit").selectAll();
        add(form, "Function", "MAX");
        add(form, "Oper", "*");
        user.willAnswer(Button::Ok, "49");
        add(form, "Data", "AUXV");
        user.willAnswer(Button::Ok, "0f");
        user.willAnswer(Button::Ok, "0x17");
        add(form, "Data", "SMB0X");
        child<QLineEdit>(form, "FunctionEdit").cursorForward(false);
        add(form, "Data", "CAN_Pack_V");
        lookAt(form, "SetPoint");
    });
    EXPECT_EQ(formula, "MAX(VOLT*SMB0X170X0F,CAN_Pack_V)|7");
    EXPECT_EQ(user.seen().filter("Invalid entry.").size(), 1);

    EXPECT_EQ(edited({.type = Limit}, [](QWidget &form) { click(form, "ExternalCB"); }), "EXTERNAL");
    EXPECT_EQ(edited(request, [](QWidget &form) { type(form, "InitValEdit", "half"); }), "refused");
}

// A cell would be charged to the one that was left as it was.
TEST(FormulaBuilder, TakesANumberForTheBeginOfTheStepAndForAllThatFollows)
{
    FormulaRequest request{.type = SetPoint,
                           .tester = {.AllowFuncSetDifStep = true},
                           .formula = "4.2",
                           .initialValue = "4.2",
                           .ThisStepNum = 2};
    const auto typed = [&](const char *field, const char *text) {
        const auto result = outcome(request, [&](QWidget &form) { type(form, field, text); });
        return result ? result->initialValue + u' ' + result->formula : "refused";
    };
    EXPECT_EQ(typed("FunctionEdit", "4.1"), "4.1 4.1");
    EXPECT_EQ(typed("InitValEdit", "4.1"), "4.1 4.1");
    EXPECT_EQ(typed("FunctionEdit", "IF(STIME<60,4,4.1)"), "4.2 IF(STIME<60,4,4.1)");
    request.differentStep = 7;
    EXPECT_EQ(typed("FunctionEdit", "4.1"), "4.2 4.1");
}

// A board without a current meets an end on a low one at once.
TEST(FormulaBuilder, AsksBeforeAFunctionBeginsWithZero)
{
    const FormulaRequest request{.type = SetPoint,
                                 .tester = {.AllowFuncSetDifStep = true},
                                 .formula = "0.5*CRATE",
                                 .initialValue = "0",
                                 .ThisStepNum = 2};
    const auto isAsked = [](const FormulaRequest &about, const char *formula) {
        Operator user;
        user.willAnswer(Button::No);
        const QString result = edited(about, [&](QWidget &form) { type(form, "FunctionEdit", formula); });
        EXPECT_EQ(result == "refused", !user.seen().isEmpty());
        return result == "refused";
    };
    FormulaRequest ofPulse = request, withInitialValue = request, forAnother = request;
    ofPulse.ThisStepNum = -1;
    withInitialValue.initialValue = "1";
    forAnother.differentStep = 7;
    EXPECT_TRUE(isAsked(request, "0.2*CRATE"));
    EXPECT_FALSE(isAsked(request, "0.5*CRATE")) << "as it was stored";
    EXPECT_FALSE(isAsked(request, "0.5"));
    for (const FormulaRequest &other : {ofPulse, withInitialValue, forAnother})
        EXPECT_FALSE(isAsked(other, "0.2*CRATE"));
}

TEST(FormulaBuilder, SetsVariablesAndFlags)
{
    Operator user;
    const auto setting = [](const QString &formula) {
        return FormulaRequest{.type = SetVariable, .formula = formula};
    };
    EXPECT_EQ(
        edited(setting("atMAX: VAR2=IF(VOLT=4,1,0)"), [](QWidget &form) { lookAt(form, "SetVariable"); }),
        "atMAX: VAR2=IF(VOLT=4,1,0)");
    EXPECT_EQ(edited(setting("atStart: FLAG3=1"), [](QWidget &) {}), "atStart: FLAG3=1");
    EXPECT_EQ(edited(setting("atCONT: VAR1=VOLT*"),
                     [](QWidget &form) {
                         child<QComboBox>(form, "SetVarCombo").setCurrentText("FLAG5");
                         click(form, "FlagValue1");
                         lookAt(form, "SetFlag");
                     }),
              "atEnd: FLAG5=1");
    EXPECT_EQ(edited(setting("VOLT"), [](QWidget &) {}), "refused");
    EXPECT_EQ(user.seen(), QStringList{"Variable not defined."});
}

TEST(FormulaBuilder, ShowsTheCommaForm)
{
    const auto restore = qScopeGuard([before = QLocale()] { QLocale::setDefault(before); });
    QLocale::setDefault(QLocale::German);
    EXPECT_EQ(edited({.formula = "MAX(VOLT, 4.2)>4"},
                     [](QWidget &form) {
                         EXPECT_EQ(child<QLineEdit>(form, "FunctionEdit").text(), "MAX(VOLT; 4,2)>4");
                     }),
              "MAX(VOLT, 4.2)>4");
    for (const auto &[typed, stored] : {std::pair("MAX(VAR1,CAPACITY)>0,5", "MAX(VAR1,CAPACITY)>0.5"),
                                        {"MAX(VAR1,2)>0,5", "MAX(VAR1,2)>0.5"}})
        EXPECT_EQ(edited({}, [&](QWidget &form) { type(form, "FunctionEdit", typed); }), stored);
}

} // namespace
} // namespace formulas
