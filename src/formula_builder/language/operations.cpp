/*
 * Supplies the functions and operators that the keyword panel offers, with the hints shown for
 * them. Both tables are constant plain text, and FunctionList and OperList turn them into keywords
 * on each call. Function hints pass through withShownSeparators on the way, so their examples use
 * the separator that the user has to type. Operator hints go out unchanged.
 */
#include "formula_builder/language/commaform.h"
#include "formula_builder/language/vocabulary.h"

#include <QRegularExpression>

namespace formulas {
namespace {

// Plain pointers let the table be constexpr; FunctionList converts them to the strings of a
// Keyword.
struct Function {
    const char *name;
    // Decides how many separators the panel writes behind the first argument: ABS with 1 gets
    // none, MAX with 2 gets one, IF with 3 gets two. It has to agree with the examples in the
    // hint.
    int arguments;
    const char *hint;
};

// Sorted by the number of arguments and by name within each number. The panel shows this order as
// it is, so a new function has to be put in its place by hand.
constexpr Function functions[] = {
    {"ABS", 1, "absolute value, which can be used as ABS(X)"},
    {"ATAN", 1, "ArcTangent function which can be used as ATAN(X)"},
    {"CEIL", 1, "CEIL(-3.2) = 3, CEIL(3.2) = 4"},
    {"COS", 1,
     "Cosinus function which can be used as COS(X), X is a real-type expression. COS returns the cosine of "
     "the angle X in radians."},
    {"COSH", 1, "Cosinus Hyperbolic function which can be used as COSH(X)"},
    {"COTAN", 1, "which can be used as COTAN(X)"},
    {"EXP", 1, "which can be used as EXP(X)"},
    {"FLOOR", 1, "FLOOR(-3.2) = -4, FLOOR(3.2) = 3"},
    {"FRAC", 1, "Returns the fractional part of a real number. e.g. FRAC(-3.2) is -0.2, FRAC(3.2) is 0.2"},
    {"LN", 1, "natural log, which can be used as LN(X)"},
    {"LOG", 1, "10 based log, which can be used as LOG(X)"},
    {"NOTBW", 1, "Returns the bitwise NOT value. Used as NOTBW(X)"},
    {"RANDOM", 1,
     "Random number generator.\nRANDOM(X) generates a random floating point number such that 0 <= Result < "
     "X."},
    {"RND", 1,
     "Random number generator.\nRND(X) generates a random INTEGER number such that 0 <= Result < int(X)."},
    {"SIGN", 1, "SIGN(X) returns -1 if X<0; +1 if X>0, 0 if X=0; it can be used as SQR(X)"},
    {"SIN", 1,
     "Sinus function which can be used as SIN(X), X is a real-type expression. Sin returns the sine of the "
     "angle X in radians."},
    {"SINH", 1, "Sinus Hyperbolic function which can be used as SINH(X)"},
    {"SQR", 1, "Square function which can be used as SQR(X)"},
    {"SQRT", 1, "which can be used as SQRT(X)"},
    {"TAN", 1, "which can be used as TAN(X)"},
    {"TRUNC", 1, "Discards the fractional part of a number. e.g. TRUNC(-3.2) is -3, TRUNC(3.2) is 3."},
    {"ANDBW", 2, "Returns the bitwise AND value. Used as ANDBW(X, Y)"},
    {"INTPOW", 2,
     "The INTPOW function raises Base to an integral power. INTPOW(2, 3) = 8.\nNote that result of INTPOW(2, "
     "3.4) = 8 as well."},
    {"LOGN", 2, "The LogN function returns the log base N of X. Example: LOGN(10, 100) = 2"},
    {"MAX", 2, "MAX(2, 3) is 3."},
    {"MIN", 2, "MIN(2, 3) is 2."},
    {"MOD", 2, "Divides the value of one expression by the value of another, and returns the remainder."},
    {"ORBW", 2, "Returns the bitwise OR value. Used as ORBW(X, Y)"},
    {"POW", 2,
     "The Power function raises Base to any power. For fractional exponents\nor exponents greater than "
     "MaxInt, Base must be greater than 0."},
    {"IF", 3,
     "IF(BOOL, X, Y) returns X if BOOL is <> 0, returns Y if BOOL =0.\nValues of X and Y are calculated "
     "regardless of BOOL (Full Boolean Evaluation)."},
};

// Each begins with its operator.
constexpr const char *operatorHints[] = {
    "+ The plus operator adds two numbers",
    "- The minus operator subtracts the number to the right from the left",
    "/ The division operator divides the number to the left with the number to the right",
    "* The multiplication operator multiplies two numbers",
    "^ The power operator raise the number to the left to the power of the number to the right",
    "< The logical smaller than operator returns true if the value to the left is smaller than the value to "
    "the right. Otherwise it returns false.",
    "> The logical larger than operator returns true if the value to the left is larger than the value to "
    "the right. Otherwise it returns false.",
    "= The logical equal operator returns true if the value to the left is equal to the value to the right. "
    "Otherwise it returns false.",
    "& The logical AND operator returns true if the logical expression to the left and right both are true. "
    "Otherwise it returns false",
    "| The logical OR operator returns true if the logical expression to the left or right are true. "
    "Otherwise it returns false",
    "! The logical NOT reverses the logical value of the expression to the right. Otherwise it returns "
    "false.",
    "<> The logical un-equal operator returns true if the value to the left is different from the value to "
    "the right. Otherwise it returns false.",
    "<= The logical smaller than or equal to operator returns true if the value to the left is smaller than "
    "or equal to the value to the right. Otherwise it returns false.",
    ">= The logical larger than or equal to operator returns true if the value to the left is larger than or "
    "equal to the value to the right. Otherwise it returns false.",
};

// The examples of a hint, with the user's argument separator.
QString withShownSeparators(QString hint)
{
    // Takes a comma for a separator if a ")" follows it with no other parenthesis between. "MAX(2,
    // 3) is 3." becomes "MAX(2; 3) is 3.", while the comma in "FLOOR(-3.2) = -4, FLOOR(3.2) = 3"
    // stays, because the next parenthesis after it opens.
    static const QRegularExpression betweenArguments(R"(,(?=[^()]*\)))");
    // The locale is asked at each call, so a list built after a change of the default locale has
    // the new separators.
    return usesDecimalComma() ? hint.replace(betweenArguments, ";") : hint;
}

} // namespace

// The completion isn't named here and keeps its default: the panel adds functions through
// addFunction, which looks at the name and the number of arguments but not at the completion.
TDataList FunctionList()
{
    TDataList list;
    for (const Function &function : functions)
        list.push_back({.name = function.name,
                        .hint = withShownSeparators(function.hint),
                        .arguments = function.arguments});
    return list;
}

TDataList OperList()
{
    TDataList list;
    // The text before the first blank is the word put into the formula: "<= The logical smaller
    // than..." gives "<=". A hint therefore needs a blank right behind its operator, or part of
    // the sentence would be inserted too. The full text, operator included, remains the hint.
    for (const QString hint : operatorHints)
        list.push_back({hint.section(u' ', 0, 0), hint});
    return list;
}

} // namespace formulas
