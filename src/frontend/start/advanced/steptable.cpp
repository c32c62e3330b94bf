/*
 * Lays out a procedure's records as rows and columns of text, and takes edits back into the
 * records. The constructor gives each row its step and its line within the step's block, and
 * text() and edit() find their record through that. An edit passes checkSetPoint before it is
 * stored, and its step is noted for the jump file. Record 0 is the procedure's header, so a step's
 * number is also its index.
 */
#include "frontend/start/advanced/steptable.h"

#include "formats/procedure/fixedrows.h"
#include "frontend/start/advanced/setpoints.h"
#include "platform/texts/text.h"
#include "records/procedures/stepkind.h"
#include "records/vocabulary.h"

#include <cstring>
#include <ranges>

namespace frontend::start {
namespace {

using namespace records;
using platform::trimmedText;

// The lists of a step end at their first empty entry.
template<typename List, typename Field>
int usedOf(const List &list, Field field)
{
    // Entries behind a gap don't count, even if they are filled.
    const auto isEmpty = [&](const auto &entry) { return trimmedText(entry.*field).isEmpty(); };
    return int(std::ranges::find_if(list, isEmpty) - list.begin());
}

int limitsOf(const StepParam &step)
{
    return usedOf(step.Limit, &LimitParam::Mode);
}

int endsOf(const StepParam &step)
{
    return usedOf(step.Ends, &EndParam::SType);
}

int reportsOf(const StepParam &step)
{
    return usedOf(step.Report, &ReportParam::SType);
}

} // namespace

StepTable::StepTable(std::vector<StepParam> records) : AdvProcSteps(std::move(records))
{
    for (int step = 1; step <= stepCount(); ++step) {
        const StepParam &fields = record(step);
        const int height = std::max({1, limitsOf(fields), endsOf(fields), reportsOf(fields)});
        for (int line = 0; line < height; ++line)
            m_rows.push_back({step, line});
    }
}

int StepTable::firstRowOf(int step) const
{
    return hasStep(step) ? int(std::ranges::find(m_rows, step, &Row::step) - m_rows.begin()) : -1;
}

QString StepTable::text(int row, Column column) const
{
    const auto [number, line] = m_rows.at(row);
    const StepParam &step = record(number);
    if (column == LimitMode || column == LimitVal) {
        // Also keeps the line inside the list, since another list may have made the block higher.
        if (line >= limitsOf(step))
            return {};
        return trimmedText(column == LimitMode ? step.Limit[line].Mode : step.Limit[line].Value);
    }
    if (column >= EndType && column <= Goto) {
        if (line >= endsOf(step))
            return {};
        const EndParam &end = step.Ends[line];
        // In the order of the enum: Goto minus EndType is 3, the fourth text.
        return std::array{trimmedText(end.SType), trimmedText(end.Oper), trimmedText(end.Value),
                          trimmedText(end.Step)}[column - EndType];
    }
    if (column == RptType || column == RptVal) {
        if (line >= reportsOf(step))
            return {};
        return trimmedText(column == RptType ? step.Report[line].SType : step.Report[line].Value);
    }
    // What belongs to the whole step stands in the first row of its block.
    if (line > 0)
        return {};
    // A zero character becomes a space, so that the options after it keep their places.
    if (column == Opt)
        return platform::fieldText(std::array{step.Range, step.Option1, step.Option2, step.Option3})
            .replace(QChar(0), u' ');
    return std::array{QString::number(number), trimmedText(step.SType), trimmedText(step.Mode),
                      formats::shownValue(step)}[column];
}

int StepTable::kindOf(int step) const
{
    if (!hasStep(step))
        return StepKind::Unknown;
    const QString type = trimmedText(record(step).SType);
    if (type == u"FRA")
        return StepKind::Analyzer;
    // The place in the list of names is the kind. The names are trimmed for the comparison, as the
    // step's type is.
    const auto found = std::ranges::find(stepTypeNames, type, platform::trim);
    return found == stepTypeNames.end() ? StepKind::Unknown : int(found - stepTypeNames.begin());
}

std::array<int, 4> StepTable::loopsAround(int step) const
{
    using namespace StepKind;
    std::array<int, 4> begins{};
    // With Do1 in step 2 and Loop1 in step 5, steps 2 to 5 give 2 for the first level and step 6
    // gives 0; `passed < step` keeps step 5 inside.
    for (int passed = 1; passed <= step; ++passed) {
        const int kind = kindOf(passed);
        if (kind >= Do1 && kind <= Do4)
            begins[kind - Do1] = passed;
        else if (kind >= Loop1 && kind <= Loop4 && passed < step)
            begins[kind - Loop1] = 0;
    }
    return begins;
}

// Byte for byte, edits included, but without the headers; a different number of steps is a
// difference, too.
bool StepTable::hasStepsOf(const StepTable &other) const
{
    const auto isSame = [](const StepParam &one, const StepParam &another) {
        return std::memcmp(&one, &another, sizeof one) == 0;
    };
    return std::ranges::equal(AdvProcSteps | std::views::drop(1), other.AdvProcSteps | std::views::drop(1),
                              isSame);
}

bool StepTable::isEditable(int row, Column column) const
{
    // An empty cell can't be filled, so an edit never adds a limit.
    return (column == Val || column == LimitVal) && !text(row, column).isEmpty();
}

Result<void> StepTable::edit(int row, Column column, const QString &typed, const TVBChParm &channel)
{
    // Unchanged text isn't checked, and doesn't mark the step as edited.
    if (typed == text(row, column))
        return {};
    const SetPointEntry entry{.stepType = text(row, Type),
                              .options = text(row, Opt),
                              .mode = text(row, column == Val ? Mode : LimitMode),
                              .typed = typed};
    // Runs only for an accepted value, so a refused one changes neither the record nor the set.
    return checkSetPoint(entry, channel).map([&](const QString &value) {
        const auto [step, line] = m_rows.at(row);
        platform::setField(column == Val ? AdvProcSteps[step].Value : AdvProcSteps[step].Limit[line].Value,
                           value);
        m_edited.insert(step);
    });
}

} // namespace frontend::start
