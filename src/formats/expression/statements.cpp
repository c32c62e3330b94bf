/*
 * Turns the texts of set points and of assignments into parts that can be evaluated again and
 * again. The constructors split a text once into targets and expressions and keep what they cut
 * off. Evaluation then asks an ItemSource for the current values, and ParseSecond puts the text
 * together again with the expressions resolved. A small lookup of bracketed pairs stands apart
 * from this.
 */
#include "formats/expression/statements.h"

#include "formats/expression/firstpass.h"
#include "platform/texts/numbers.h"

namespace formats {
namespace {

// In "ATMAX:VAR1=VOLT" the name is "VAR1". Without "=" the head is empty, and without ":" the name
// starts at 0, because indexOf gives -1. The item has to cover the whole name, so a known name
// with anything behind it is no target.
std::optional<Item> targetOf(const QString &assignment)
{
    const QStringView head = QStringView(assignment).first(std::max<qsizetype>(assignment.indexOf(u'='), 0));
    const QStringView name = head.sliced(head.indexOf(u':') + 1);
    std::optional<Item> item = itemAt(name);
    const bool isVariable =
        item
        && (item->kind == ItemKind::Rate || item->kind == ItemKind::Variable || item->kind == ItemKind::Flag);
    return isVariable && item->text == name && !name.contains(u'[') ? item : std::nullopt;
}

} // namespace

SetPointFormula::SetPointFormula(const QString &text) : m_text(text)
{
    QStringView rest = m_text;
    // The tag is cut off before the text is split at ";", or it would become a statement of its
    // own. "I=2;SETSTEP=3" leaves "I=2", with the step 3 and the tail ";SETSTEP=3".
    if (const qsizetype tag = rest.indexOf(setStepTag); tag >= 0) {
        m_tail = rest.sliced(tag).toString();
        m_setStep = platform::parseInt(rest.sliced(tag + setStepTag.size())).value_or(-1);
        rest.truncate(tag);
    }
    m_isExternal = rest.startsWith(externalWord);
    m_lacksMain = rest.startsWith(u';');
    rest = rest.sliced(m_lacksMain);
    while (!m_isExternal && !rest.isEmpty()) {
        // Without a further ";" the index is -1, for which left() gives the whole rest; the mid()
        // below then leaves nothing and ends the loop.
        const QStringView statement = rest.left(rest.indexOf(u';'));
        m_statements.push_back({statement.left(2).toString(), Expression(statement.mid(2).toString())});
        rest = rest.mid(statement.size() + 1);
    }
}

bool SetPointFormula::isReady(ItemSource &source) const
{
    return std::ranges::all_of(m_statements,
                               [&](const Statement &statement) { return statement.value.isReady(source); });
}

Result<SetPointValues> SetPointFormula::evaluate(ItemSource &source, bool inPulse) const
{
    constexpr float notGiven = SetPointValues{}.I;
    const bool mainIsOpen = !(inPulse && m_lacksMain);
    SetPointValues values;
    for (const Statement &statement : m_statements) {
        const Result<std::optional<double>> result = statement.value.evaluateIfKnown(source);
        if (!result)
            return failure(result.error());
        if (std::abs(result->value_or(0)) > std::numeric_limits<float>::max())
            return failure("The set point is too large.");

        const auto value = float(result->value_or(NAN));
        // Below 0 it would pass for one that is not given, and the last one would flow on.
        const float currentOrPower = value < 0 ? 0 : value;
        if (statement.target.startsWith(u'I'))
            (mainIsOpen && values.I == notGiven ? values.I : values.Extra) = currentOrPower;
        else if (statement.target.startsWith(u'P'))
            (mainIsOpen && values.P == notGiven ? values.P : values.Extra) = currentOrPower;
        else if (statement.target.startsWith(u'V'))
            values.V = value;
        else if (statement.target.startsWith(u'R'))
            values.R = value;
    }
    return values;
}

QString SetPointFormula::ParseSecond(ItemSource &source) const
{
    if (!hasStatements())
        return m_text;
    // The one empty entry makes join() write the leading ";" again.
    QStringList statements(m_lacksMain ? 1 : 0);
    for (const Statement &statement : m_statements)
        statements << statement.target + statement.value.ParseSecond(source);
    return statements.join(u';') + m_tail;
}

Section sectionOf(QStringView text)
{
    constexpr std::pair<QStringView, Section> prefixes[] = {{u"ATSTART:", Section::Start},
                                                            {u"ATEND:", Section::End},
                                                            {u"ATMAX:", Section::Maximum},
                                                            {u"ATMIN:", Section::Minimum},
                                                            {u"ATCONT:", Section::Continuous}};
    for (const auto &[prefix, section] : prefixes) {
        if (text.startsWith(prefix))
            return section;
    }
    return Section::None;
}

// The members are initialized in the order of their declaration, so `value` is ready when
// isLiteralZero reads it.
Assignment::Assignment(const QString &written)
    : text(written),
      section(sectionOf(written)),
      target(targetOf(written)),
      value(written.mid(written.indexOf(u'=') + 1)),
      isLiteralZero(ReplaceHexLiterals(value.text()) == u"0")
{}

QString Assignment::ParseSecond(ItemSource &source) const
{
    // Keeps all up to and including the "=", which relies on the value's text being as long as
    // what stood behind it.
    return text.chopped(value.text().size()) + value.ParseSecond(source);
}

QString GetKeyString(QString pairs, QStringView key)
{
    pairs.remove(u' ');
    const qsizetype start = pairs.indexOf(key, 0, Qt::CaseInsensitive);
    if (start < 1 || start + 3 >= pairs.size() || pairs[start - 1] != u'[')
        return {};
    const QString rest = pairs.mid(start + key.size());
    // The "=" must follow at once, so that a key does not match the beginning of a longer one.
    return rest.startsWith(u'=') ? rest.mid(1).section(u']', 0, 0) : QString();
}

} // namespace formats
