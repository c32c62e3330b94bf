#include "formats/formula.h"

#include <QRandomGenerator>

#include <muParser.h>

#include <numbers>

namespace formats {

namespace {

// The parser's own operators take "=" for an assignment.
void defineOperators(mu::Parser &parser)
{
    struct Operator {
        const char *name;
        mu::fun_type2 apply;
        unsigned priority;
    };
    static constexpr Operator operators[] = {
        {"|", [](double a, double b) -> double { return a != 0 || b != 0; }, mu::prLOR},
        {"&", [](double a, double b) -> double { return a != 0 && b != 0; }, mu::prLAND},
        {"=", [](double a, double b) -> double { return a == b; }, mu::prCMP},
        {"<>", [](double a, double b) -> double { return a != b; }, mu::prCMP},
        {"<", [](double a, double b) -> double { return a < b; }, mu::prCMP},
        {">", [](double a, double b) -> double { return a > b; }, mu::prCMP},
        {"<=", [](double a, double b) -> double { return a <= b; }, mu::prCMP},
        {">=", [](double a, double b) -> double { return a >= b; }, mu::prCMP},
        {"+", [](double a, double b) { return a + b; }, mu::prADD_SUB},
        {"-", [](double a, double b) { return a - b; }, mu::prADD_SUB},
        {"*", [](double a, double b) { return a * b; }, mu::prMUL_DIV},
        {"/", [](double a, double b) { return a / b; }, mu::prMUL_DIV},
        {"%", [](double a, double b) { return std::fmod(std::trunc(a), std::trunc(b)); }, mu::prMUL_DIV},
        {"^", [](double a, double b) { return std::pow(a, b); }, mu::prPOW},
    };
    parser.EnableBuiltInOprt(false);
    for (const Operator &op : operators)
        parser.DefineOprt(op.name, op.apply, op.priority, mu::oaLEFT, true);
}

void defineFunctions(mu::Parser &parser)
{
    static constexpr std::pair<const char *, mu::fun_type1> unary[] = {
        {"SQR", [](double x) { return x * x; }},
        {"SQRT", [](double x) { return std::sqrt(x); }},
        {"SIN", [](double x) { return std::sin(x); }},
        {"COS", [](double x) { return std::cos(x); }},
        {"TAN", [](double x) { return std::tan(x); }},
        {"COTAN", [](double x) { return 1 / std::tan(x); }},
        {"ATAN", [](double x) { return std::atan(x); }},
        {"SINH", [](double x) { return std::sinh(x); }},
        {"COSH", [](double x) { return std::cosh(x); }},
        {"EXP", [](double x) { return std::exp(x); }},
        {"LN", [](double x) { return std::log(x); }},
        {"LOG", [](double x) { return std::log10(x); }},
        {"ABS", [](double x) { return std::abs(x); }},
        {"SIGN", [](double x) -> double { return (x > 0) - (x < 0); }},
        {"TRUNC", [](double x) { return std::trunc(x); }},
        {"CEIL", [](double x) { return std::ceil(x); }},
        {"FLOOR", [](double x) { return std::floor(x); }},
    };
    static constexpr std::pair<const char *, mu::fun_type2> binary[] = {
        {"POW", [](double x, double y) { return std::pow(x, y); }},
        {"INTPOW", [](double x, double y) { return std::pow(x, std::trunc(y)); }},
        {"LOGN", [](double base, double x) { return std::log(x) / std::log(base); }},
        {"MIN", [](double x, double y) { return std::min(x, y); }},
        {"MAX", [](double x, double y) { return std::max(x, y); }},
        {"MOD", [](double x, double y) { return std::fmod(std::trunc(x), std::trunc(y)); }},
    };
    for (const auto &[name, function] : unary)
        parser.DefineFun(name, function);
    for (const auto &[name, function] : binary)
        parser.DefineFun(name, function);
    const auto random = +[](double x) { return x * QRandomGenerator::global()->generateDouble(); };
    parser.DefineFun("RANDOM", random, false);
    parser.DefineFun(
        "RND", +[](double x) { return std::trunc(x * QRandomGenerator::global()->generateDouble()); }, false);
    parser.DefineFun(
        "IF", +[](double condition, double x, double y) { return condition != 0 ? x : y; });
    parser.DefineConst("PI", std::numbers::pi);
}

} // namespace

struct Formula::Compiled {
    mu::Parser parser;
    double X = 0;
};

Formula::Formula() = default;
Formula::Formula(QString text) : m_text(std::move(text)) {}
Formula::Formula(Formula &&) noexcept = default;
Formula &Formula::operator=(Formula &&) noexcept = default;
Formula::~Formula() = default;

Result<double> Formula::valueAt(double X)
{
    if (!m_syntaxError.isEmpty())
        return failure(m_syntaxError);
    try {
        if (!m_compiled) {
            m_compiled = std::make_unique<Compiled>();
            defineOperators(m_compiled->parser);
            defineFunctions(m_compiled->parser);
            m_compiled->parser.DefineVar("X", &m_compiled->X);
            m_compiled->parser.SetExpr(m_text.toUpper().toStdString());
        }
        m_compiled->X = X;
        const double value = m_compiled->parser.Eval();
        // The parser takes "0,5*X" for a list of two formulas.
        if (std::isfinite(value) && m_compiled->parser.GetNumResults() == 1)
            return value;
        return failure(QString("The formula \"%1\" has no value at X = %2.").arg(m_text, QString::number(X)));
    } catch (const mu::ParserError &error) {
        m_syntaxError =
            QString("\"%1\" is not a formula: %2").arg(m_text, QString::fromStdString(error.GetMsg()));
        return failure(m_syntaxError);
    }
}

} // namespace formats
