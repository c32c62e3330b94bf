/*
 * Sets up a muParser instance with its own operators and functions, compiles one formula in it and
 * evaluates that for changing variables. A missing or impossible value travels through the formula
 * as NaN, and evaluate turns a final NaN into a failure. The strict and the open mode differ in
 * four places only: "|", "&", "*" and IF, whose open versions can ignore a NaN that doesn't affect
 * the result. The constructor keeps a syntax error instead of throwing it, and each later evaluate
 * reports it.
 */
#include "formats/expression/arithmetic.h"

#include "platform/texts/numbers.h"

#include <QRandomGenerator>

#include <muParser.h>

#include <numbers>

namespace formats {
namespace {

// "No value" is NaN, and every operation hands it on: so a division by zero fails inside a comparison too.
constexpr double noValue = std::numeric_limits<double>::quiet_NaN();

double finiteOrNone(double value)
{
    return std::isfinite(value) ? value : noValue;
}

// Muparser takes plain function pointers, so the lambda may capture nothing. The operation is
// therefore default-constructed from its type inside, which works only for operations without
// state.
template<typename Operation>
constexpr mu::fun_type1 unary(Operation)
{
    return [](double x) { return std::isnan(x) ? noValue : finiteOrNone(double(Operation{}(x))); };
}

template<typename Operation>
constexpr mu::fun_type2 binary(Operation)
{
    return [](double x, double y) {
        // The check has to come before the operation, because a comparison would turn NaN into an
        // ordinary number: "<>" would give 1 and "=" would give 0.
        return std::isunordered(x, y) ? noValue : finiteOrNone(double(Operation{}(x, y)));
    };
}

bool isTrue(double x)
{
    return !std::isnan(x) && x != 0;
}

double orOpen(double a, double b)
{
    // One true side settles it, so NaN | 1 is 1, while NaN | 0 still depends on the missing side
    // and stays NaN.
    return isTrue(a) || isTrue(b) ? 1 : std::isunordered(a, b) ? noValue : 0;
}

double andOpen(double a, double b)
{
    // A zero on either side settles it, so NaN & 0 is 0, while NaN & 1 is NaN.
    return a == 0 || b == 0 ? 0 : std::isunordered(a, b) ? noValue : 1;
}

double timesOpen(double a, double b)
{
    return a == 0 || b == 0 ? 0 : finiteOrNone(a * b);
}

double choose(double condition, double x, double y)
{
    // Both branches count here even though one is chosen: IF(1, 1, 1/0) has no value. In
    // chooseOpen the same formula gives 1.
    if (std::isnan(condition) || std::isunordered(x, y))
        return noValue;
    return condition != 0 ? x : y;
}

double chooseOpen(double condition, double x, double y)
{
    return std::isnan(condition) ? noValue : condition != 0 ? x : y;
}

qint64 bitsOf(double x)
{
    // The fraction is cut off before the conversion, so 5.9 gives the bits of 5. Negative numbers,
    // and those for which roundTo has no value, count as 0; NOTBW(-3) is therefore ~0, which is
    // -1.
    return x < 0 ? 0 : platform::roundTo(std::trunc(x)).value_or(0);
}

double randomBelow(double x)
{
    return x * QRandomGenerator::global()->generateDouble();
}

constexpr mu::fun_type2 power = binary([](double x, double y) { return std::pow(x, y); });
// Both sides lose their fractions first: 7.9 % 3.2 is 7 % 3, which is 1. The sign follows the left
// side, and a divisor below 1 in size becomes 0 and gives no value.
constexpr mu::fun_type2 modulo =
    binary([](double x, double y) { return std::fmod(std::trunc(x), std::trunc(y)); });

// The parser's own operators take "=" for an assignment.
void defineOperators(mu::Parser &parser, bool isOpen)
{
    struct Operator {
        const char *name;
        mu::fun_type2 apply;
        unsigned priority;
    };
    static constexpr Operator operators[] = {
        {"|", binary([](double a, double b) { return a != 0 || b != 0; }), mu::prLOR},
        {"&", binary([](double a, double b) { return a != 0 && b != 0; }), mu::prLAND},
        {"=", binary(std::equal_to()), mu::prCMP},
        {"<>", binary(std::not_equal_to()), mu::prCMP},
        {"<", binary(std::less()), mu::prCMP},
        {">", binary(std::greater()), mu::prCMP},
        {"<=", binary(std::less_equal()), mu::prCMP},
        {">=", binary(std::greater_equal()), mu::prCMP},
        {"+", binary(std::plus()), mu::prADD_SUB},
        {"-", binary(std::minus()), mu::prADD_SUB},
        {"*", binary(std::multiplies()), mu::prMUL_DIV},
        {"/", binary(std::divides()), mu::prMUL_DIV},
        {"%", modulo, mu::prMUL_DIV},
        {"^", power, mu::prPOW},
    };
    // The built-in operators must be off before ours are defined, since muParser refuses a
    // definition under the name of an active built-in one.
    parser.EnableBuiltInOprt(false);
    // All of them group from the left, the power too: 2^3^2 is 8^2, which is 64.
    for (const Operator &op : operators)
        parser.DefineOprt(op.name, op.apply, op.priority, mu::oaLEFT, true);
    // These replace the entries of the same names, so they have to follow the loop.
    if (isOpen) {
        parser.DefineOprt("|", orOpen, mu::prLOR, mu::oaLEFT, true);
        parser.DefineOprt("&", andOpen, mu::prLAND, mu::oaLEFT, true);
        parser.DefineOprt("*", timesOpen, mu::prMUL_DIV, mu::oaLEFT, true);
    }
    // It binds more weakly than a comparison: "!X=2" means !(X=2), which is 1 for an X of 3.
    parser.DefineInfixOprt("!", unary([](double x) { return x == 0; }), mu::prCMP - 1);
}

constexpr std::pair<const char *, mu::fun_type1> unaryFunctions[] = {
    {"SQR", unary([](double x) { return x * x; })},
    {"SQRT", unary([](double x) { return std::sqrt(x); })},
    {"SIN", unary([](double x) { return std::sin(x); })},
    {"COS", unary([](double x) { return std::cos(x); })},
    {"TAN", unary([](double x) { return std::tan(x); })},
    {"COTAN", unary([](double x) { return 1 / std::tan(x); })},
    {"ATAN", unary([](double x) { return std::atan(x); })},
    {"SINH", unary([](double x) { return std::sinh(x); })},
    {"COSH", unary([](double x) { return std::cosh(x); })},
    {"EXP", unary([](double x) { return std::exp(x); })},
    {"LN", unary([](double x) { return std::log(x); })},
    {"LOG", unary([](double x) { return std::log10(x); })},
    {"ABS", unary([](double x) { return std::abs(x); })},
    {"SIGN", unary([](double x) { return (x > 0) - (x < 0); })},
    {"TRUNC", unary([](double x) { return std::trunc(x); })},
    {"CEIL", unary([](double x) { return std::ceil(x); })},
    {"FLOOR", unary([](double x) { return std::floor(x); })},
    {"FRAC", unary([](double x) { return x - std::trunc(x); })},
    {"NOTBW", unary([](double x) { return ~bitsOf(x); })},
};

constexpr std::pair<const char *, mu::fun_type2> binaryFunctions[] = {
    {"POW", power},
    {"INTPOW", binary([](double x, double y) { return std::pow(x, std::trunc(y)); })},
    {"LOGN", binary([](double base, double x) { return std::log(x) / finiteOrNone(std::log(base)); })},
    {"MIN", binary([](double x, double y) { return std::min(x, y); })},
    {"MAX", binary([](double x, double y) { return std::max(x, y); })},
    {"MOD", modulo},
    {"ANDBW", binary([](double x, double y) { return bitsOf(x) & bitsOf(y); })},
    {"ORBW", binary([](double x, double y) { return bitsOf(x) | bitsOf(y); })},
};

void defineFunctions(mu::Parser &parser, bool isOpen)
{
    constexpr bool mayBeFolded = false;
    // Muparser brings functions and constants of its own, and clearing them leaves just the names
    // defined below.
    parser.ClearFun();
    parser.ClearConst();
    for (const auto &[name, function] : unaryFunctions)
        parser.DefineFun(name, function);
    for (const auto &[name, function] : binaryFunctions)
        parser.DefineFun(name, function);
    // With folding allowed, RANDOM(10) would be computed once during compilation and then repeat
    // that number in every evaluation.
    parser.DefineFun("RANDOM", randomBelow, mayBeFolded);
    parser.DefineFun("RND", unary([](double x) { return std::trunc(randomBelow(x)); }), mayBeFolded);
    parser.DefineFun("IF", isOpen ? chooseOpen : choose);
    parser.DefineConst("PI", std::numbers::pi);
}

} // namespace

struct Arithmetic::Parser {
    mu::Parser mu;
};

Arithmetic::Arithmetic(const QString &text, const QStringList &variables, NoValue missing)
    : m_parser(std::make_unique<Parser>()), m_variables(std::size_t(variables.size()))
{
    try {
        defineOperators(m_parser->mu, missing == NoValue::IsOpen);
        defineFunctions(m_parser->mu, missing == NoValue::IsOpen);
        // The parser keeps the address of each element, so m_variables gets its full size before
        // this loop and must never be resized.
        for (qsizetype i = 0; i < variables.size(); ++i)
            m_parser->mu.DefineVar(variables[i].toStdString(), &m_variables[std::size_t(i)]);
        m_parser->mu.SetExpr(text.toStdString());
        // All variables are still 0 here. That does no harm to "1/X", because our operators answer
        // a division by zero with NaN rather than an exception.
        m_parser->mu.Eval(); // compiles
        // The parser takes "0,5*X" for a list of two formulas, and knows a "?:" that our language lacks.
        if (m_parser->mu.GetNumResults() != 1)
            m_syntaxError = "A comma separates arguments only; the decimal separator is \".\".";
        else if (text.contains(u'?'))
            m_syntaxError = "\"?\" is no operator; use IF.";
    } catch (const mu::ParserError &error) {
        m_syntaxError = QString::fromStdString(error.GetMsg());
    }
}

// The destructor is defined here because unique_ptr needs the complete Parser to delete it.
Arithmetic::~Arithmetic() = default;

void Arithmetic::setVariable(std::size_t index, double value)
{
    // An infinite value becomes NaN like a missing one. The index is not checked and must be below
    // the number of variables given to the constructor.
    m_variables[index] = finiteOrNone(value);
}

Result<double> Arithmetic::evaluate()
{
    if (!m_syntaxError.isEmpty())
        return failure(m_syntaxError);
    if (const double value = m_parser->mu.Eval(); std::isfinite(value))
        return value;
    // A variable that was set to NaN and still matters to the result ends here as well.
    return failure("It divides by zero or takes a function outside its domain.");
}

} // namespace formats
