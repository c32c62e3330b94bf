/*
 * Checks the typed conditions of a filter and applies them to records. checkFilter looks for a
 * complaint to show, while RecordFilter reads the conditions once and prepares a fixed answer, a
 * comparison or a table of answers for each. evaluate then joins the three results by the chosen
 * operators and grouping. The tables for sub-levels grow as records are tested, so a RecordFilter
 * changes in use and must stay with the texts of one store.
 */
#include "viewer/core/search/filter.h"

#include "platform/texts/numbers.h"

namespace viewer {
namespace {

constexpr char needsInteger[] = "Please input a valid integer other than 0.";
constexpr char needsLevel[] = "Please input a valid SubRoutine level.";

struct SubLevel {
    QString prefix; // with its last point
    std::optional<qint32> level;
};

SubLevel SplitAtLastDot(const QString &text)
{
    // "1.2.13" gives the prefix "1.2." and level 13. Without a point the index is -1, so the start
    // is 0 and the prefix is empty.
    const qsizetype start = text.lastIndexOf(u'.') + 1;
    return {text.first(start), platform::parseInt(text.sliced(start))};
}

bool IsValidSubLevel(QString text)
{
    // The points are taken out and the rest is read as one integer: "1.2.3" is tested as 123.
    return !text.contains(u"..") && platform::parseInt64(text.remove(u'.'));
}

bool subLevelPasses(const QString &text, const TFilterSettings &condition)
{
    const QString asked = condition.FilterValue.trimmed();
    if (condition.FilterOp == op::Equal)
        return text == asked;
    const SubLevel own = SplitAtLastDot(text), limit = SplitAtLastDot(asked);
    // Order exists only among levels with the same prefix. For ">= 1.2.3", "1.2.10" passes because
    // 10 is at least 3, but "1.3.5" doesn't because its prefix differs.
    return own.level && limit.level && own.prefix == limit.prefix
           && compare(*own.level, condition.FilterOp, *limit.level, field::SubR);
}

// Of a field that is a number.
std::optional<double> valueOf(const TFilterSettings &condition)
{
    const auto &[which, how, text] = condition;
    if (fieldAt(which).kind == FieldKind::Time)
        return HmsToMinutes(text);
    if (how != op::EveryNth && which != field::ESCode)
        return typedDecimal(which, text);
    const std::optional<qint64> integer = typedInteger(which, text);
    // Zero is refused only for "= nth", where it would be the divisor.
    return integer && (*integer != 0 || how != op::EveryNth) ? std::optional(double(*integer)) : std::nullopt;
}

const char *whyNotEvaluable(const TFilterSettings &condition)
{
    const auto &[which, how, text] = condition;
    // A condition that isn't set gives no complaint, though it is false when records are tested.
    if (which == field::None || how == op::None)
        return nullptr;
    if (which == field::Mode)
        return text.isEmpty() ? "Please select a mode." : nullptr;
    if (which == field::SubR)
        return how == op::Equal || SplitAtLastDot(text.trimmed()).level ? nullptr : needsLevel;
    if (valueOf(condition))
        return nullptr;
    if (how == op::EveryNth)
        return needsInteger;
    return which == field::ESCode ? "Please input a valid integer." : "Please input a valid number.";
}

const char *whyNoStep(const TFilterSettings &condition)
{
    const bool bad = condition.FilterField == field::Step
                     && typedInteger(field::Step, condition.FilterValue).value_or(0) == 0;
    return bad ? needsInteger : nullptr;
}

const char *whyNoSubLevel(const TFilterSettings &condition)
{
    return condition.FilterField == field::SubR && !IsValidSubLevel(condition.FilterValue.trimmed())
               ? needsLevel
               : nullptr;
}

} // namespace

QString TFilters::statusText() const
{
    return "Filter: " + (!FilterOn ? "Off" : FName.isEmpty() ? "On" : FName);
}

std::optional<FilterComplaint> checkFilter(const TFilters &filters)
{
    // One check goes over all conditions before the next check starts. A step number of 0 in the
    // third condition is thus reported ahead of an unreadable voltage in the first.
    for (const auto check : {whyNoStep, whyNoSubLevel, whyNotEvaluable}) {
        for (int index = 0; index < std::ssize(filters.FilterSettings); ++index) {
            if (const char *why = check(filters.FilterSettings[index]))
                return FilterComplaint{index, why};
        }
    }
    return std::nullopt;
}

RecordFilter::Condition::Condition(const TFilterSettings &settings, const GridColumns &columns)
    : TFilterSettings(settings)
{
    if (FilterField < 0 || FilterOp < 0) {
        always = false;
    } else if (FilterField == field::Mode) {
        // One answer per step code, in the order of the codes, so that holds can look it up by
        // record.code. An empty text is contained in any other and would match them all, hence the
        // test for it.
        for (const QStringView code : stepCodeTexts)
            answers.push_back(!FilterValue.isEmpty() && code.contains(FilterValue, Qt::CaseInsensitive));
    } else if (FilterField >= field::Count || FilterOp >= operatorsOf(FilterField).size()) {
        always = true;
    } else if (FilterField != field::SubR) {
        // The typed value serves both as the divisor of "= nth" and as the value to compare with.
        // SubR is left out here, since its answers depend on texts that only holds gets.
        nth = valueOf(settings).value_or(0);
        comparison = {FilterField, FilterOp, nth, columns};
        if (!valueOf(settings))
            always = false;
    }
}

bool RecordFilter::Condition::holds(const Record &record, const SharedList<QString> &texts)
{
    if (always)
        return *always;
    if (FilterField == field::Mode)
        return answers[size_t(record.code)];
    if (FilterField == field::SubR) {
        // Fills the table up to this record's sub-level, so a text is examined once however many
        // records share it. Position in answers equals position in texts.
        while (answers.size() <= record.subLevel)
            answers.push_back(subLevelPasses(texts[std::ssize(answers)], *this));
        return answers[record.subLevel];
    }
    const double quantity = fieldAt(FilterField).quantityOf(record);
    if (FilterOp != op::EveryNth)
        return comparison.holds(quantity);
    // With nth = 5, 15 gives 3 * 5 = 15 and passes, while 17 also gives 15 and fails. Zero is a
    // multiple of any number, but is not accepted for the P cycle.
    return std::trunc(quantity / nth) * nth == quantity && (FilterField != field::CycleP || quantity != 0);
}

RecordFilter::RecordFilter(const TFilters &filters, const GridColumns &columns) : m_filters(filters)
{
    for (const TFilterSettings &settings : filters.FilterSettings)
        m_conditions.emplace_back(settings, columns);
}

bool RecordFilter::passesLike(const RecordFilter &other) const
{
    // With equal settings only the comparisons can still differ, because they depend on the format
    // and scaling of the columns. With the filter off even that makes no difference.
    return m_filters == other.m_filters
           && (!m_filters.FilterOn
               || std::ranges::equal(m_conditions, other.m_conditions, {}, &Condition::comparison,
                                     &Condition::comparison));
}

bool RecordFilter::evaluate(const Record &record, const SharedList<QString> &texts)
{
    const TFilters &f = m_filters;
    // Incomplete logic lets the record pass: a pair without an operator, or two different
    // operators with no grouping. With equal operators the grouping doesn't affect the result.
    if ((!f.Or12 && !f.And12) || (!f.Or23 && !f.And23) || (f.Or12 != f.Or23 && !f.Logic12 && !f.Logic23))
        return true;
    const auto holds = [&](int index) { return m_conditions[index].holds(record, texts); };
    const auto join = [](bool byOr, bool left, bool right) { return byOr ? left || right : left && right; };
    // Take "1 or 2 and 3" with only the first condition true: grouped as (1 2) 3 it is false, as 1
    // (2 3) it is true. Or wins where both operators of a pair are set, and Logic12 where both
    // groupings are.
    return f.Logic12 ? join(f.Or23, join(f.Or12, holds(0), holds(1)), holds(2))
                     : join(f.Or12, holds(0), join(f.Or23, holds(1), holds(2)));
}

} // namespace viewer
