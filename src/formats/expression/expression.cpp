/*
 * Splits a formula into item names and the text between them, compiles it with variables in place
 * of the names, and evaluates it with values from an ItemSource. Scanning comes first, because the
 * order of the found items fixes the variable indexes that all later steps use. The same pieces
 * serve to compile the formula and to show it with its values. Evaluation is strict while every
 * value is there; otherwise a second, open compilation, made on first need, finds out whether the
 * result is settled anyway.
 */
#include "formats/expression/expression.h"

#include "formats/expression/arithmetic.h"

#include <QRegularExpression>

namespace formats {
namespace {

// In small letters, which the first pass leaves to no user.
QString variableFor(std::size_t item)
{
    // The closing bracket keeps names apart when they are replaced in a message: "(item1)" is no
    // part of "(item10)".
    return "(item" + QString::number(item) + ')';
}

} // namespace

struct Expression::Compiled {
    // The text is a row of these, and then the tail.
    struct Piece {
        QString before;
        std::size_t item;
    };

    QString text;
    std::vector<Item> items; // each once
    std::vector<Piece> pieces;
    QString tail;
    std::optional<Arithmetic> arithmetic, openArithmetic; // the latter once a value has been missing

    // "VOLT+0X10*VOLT" gives one item, the pieces {"", 0} and {"+16*", 0}, and an empty tail.
    // Hexadecimal literals are converted only between items, so the ones within a register name
    // stay as they are.
    void scan()
    {
        const QStringView all = text;
        qsizetype done = 0;
        for (qsizetype at = 0; at < all.size();) {
            std::optional<Item> item = all[at].isUpper() ? itemAt(all.sliced(at)) : std::nullopt;
            if (!item) {
                ++at;
                continue;
            }
            const auto known = std::ranges::find(items, item->text, &Item::text);
            // For a new item this index equals the present size, which is where push_back puts it
            // below. It must be taken before that call, which may invalidate the iterator.
            pieces.push_back(
                {ReplaceHexLiterals(all.sliced(done, at - done)), std::size_t(known - items.begin())});
            done = at += item->text.size();
            if (known == items.end())
                items.push_back(std::move(*item));
        }
        tail = ReplaceHexLiterals(all.sliced(done));
    }

    QString textWith(const auto &replacementOf) const
    {
        QString joined;
        for (const Piece &piece : pieces)
            joined += piece.before + replacementOf(piece.item);
        return joined + tail;
    }

    void compile(std::optional<Arithmetic> &into, Arithmetic::NoValue noValue) const
    {
        QStringList variables;
        // The parser wants the bare name, "item0", while the formula text holds it in brackets.
        for (std::size_t i = 0; i < items.size(); ++i)
            variables << variableFor(i).chopped(1).sliced(1);
        // Arithmetic can be neither copied nor moved, so it has to be built in place.
        into.emplace(textWith(variableFor), variables, noValue);
    }

    // The arithmetic complains about the text with variables, which the user never saw.
    QString inTheUsersWords(QString complaint) const
    {
        static const QRegularExpression place(
            R"( (found )?at (expression )?position \d+| \(position: \d+\)| (?=" (found|at) ))");
        // The positions count characters of the substituted text and would mislead, so they go
        // before the names return.
        complaint.remove(place);
        for (std::size_t i = 0; i < items.size(); ++i)
            complaint.replace(variableFor(i), items[i].text);
        return complaint;
    }
};

Expression::Expression(const QString &text) : m_compiled(std::make_shared<Compiled>())
{
    m_compiled->text = text;
    m_compiled->scan();
    // A syntax error doesn't surface here; the first evaluate reports it.
    m_compiled->compile(m_compiled->arithmetic, Arithmetic::NoValue::Spoils);
}

const QString &Expression::text() const
{
    return m_compiled->text;
}

bool Expression::isReady(ItemSource &source) const
{
    // A formula without items is always ready.
    return std::ranges::all_of(m_compiled->items, [&](const Item &item) { return source.hasArrived(item); });
}

Result<double> Expression::evaluate(ItemSource &source) const
{
    for (std::size_t i = 0; i < m_compiled->items.size(); ++i) {
        const Item &item = m_compiled->items[i];
        const std::optional<double> value = source.valueOf(item);
        if (!value)
            return failure(QString("The channel has no %1.").arg(item.text));
        // Rounding to the digits that ParseSecond shows makes the result agree with the displayed
        // text. This changes the shared compiled form, although the method is const.
        m_compiled->arithmetic->setVariable(i, roundedAsWritten(item.kind, *value));
    }
    return m_compiled->arithmetic->evaluate().map_error(
        [&](const QString &complaint) { return m_compiled->inTheUsersWords(complaint); });
}

Result<std::optional<double>> Expression::evaluateIfKnown(ItemSource &source) const
{
    if (isReady(source))
        return evaluate(source).map([](double value) { return std::optional(value); });
    std::optional<Arithmetic> &arithmetic = m_compiled->openArithmetic;
    if (!arithmetic)
        m_compiled->compile(arithmetic, Arithmetic::NoValue::IsOpen);
    for (std::size_t i = 0; i < m_compiled->items.size(); ++i) {
        const Item &item = m_compiled->items[i];
        // An item that has arrived but doesn't exist counts as missing here, whereas evaluate
        // fails for it.
        const std::optional<double> value = source.hasArrived(item) ? source.valueOf(item) : std::nullopt;
        arithmetic->setVariable(i, value ? roundedAsWritten(item.kind, *value) : NAN);
    }
    // In this mode a failure of any kind, a division by zero included, comes back as nothing
    // rather than as an error.
    const Result<double> result = arithmetic->evaluate();
    return result ? std::optional(*result) : std::nullopt;
}

QString Expression::ParseSecond(ItemSource &source) const
{
    return m_compiled->textWith([&](std::size_t index) {
        const Item &item = m_compiled->items[index];
        // A name without a value stays in the text as it is.
        const std::optional<double> value = source.hasArrived(item) ? source.valueOf(item) : std::nullopt;
        return value ? valueText(item.kind, *value) : item.text;
    });
}

} // namespace formats
