#include "engine/customer/pelmar/criteria.h"

#include "engine/customer/notedlimit.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"

namespace engine::customer {
namespace {

using platform::trim;

// "4,100" may be a thousand times as much, and counts as no number.
std::optional<double> readLimit(const QString &text)
{
    constexpr qsizetype ofThousands = 4;
    QString number = withoutUnit(text.section(u' ', 0, 0));
    if (const qsizetype comma = number.indexOf(u','); comma >= 0 && comma != number.size() - ofThousands)
        number[comma] = u'.';
    return platform::parseFloat(number);
}

// Of "SMB VAL VOLTAGE > 4100 mV" it returns what stands between keyword and operator; nothing for a note that
// states no such criterion.
std::optional<QString> readCriterion(const QString &note, QLatin1String keyword, int step,
                                     PelmarCriterion &criterion)
{
    if (!note.startsWith(keyword))
        return std::nullopt;
    const QString text = note.sliced(keyword.size());
    for (const QChar oper : {u'<', u'>', u'='}) {
        const qsizetype at = text.indexOf(oper);
        if (at < 0)
            continue;
        const std::optional<double> limit = readLimit(trim(text.sliced(at + 1)));
        criterion = {.Step = limit ? step : noStep, .Oper = oper, .Value = float(limit.value_or(0))};
        return trim(text.first(at));
    }
    return std::nullopt;
}

} // namespace

TPelmarData criteriaOf(std::span<const formats::StepParamStr> rows)
{
    TPelmarData data;
    for (int step = 0; step + 1 < std::ssize(rows); ++step) {
        const formats::StepParamStr &row = rows[step + 1];
        if (trim(row.SType) == u"End")
            data.FinalEndStep.Step = step;
        const QString note = trim(row.Listing).toUpper();
        if (const std::optional<QString> field =
                readCriterion(note, QLatin1String("SMB VAL"), step, data.SMB))
            data.SMB.ID = *field;
        readCriterion(note, QLatin1String("DCIR"), step, data.DCIR);
        readCriterion(note, QLatin1String("CAPACITY"), step, data.Capacity);
        readCriterion(note, QLatin1String("VOLTAGE"), step, data.Voltage);
        if (note.startsWith(u"PASS STEP"))
            data.PassStep.Step = step;
    }
    return data;
}

void takeCriteria(TPelmarData &data, std::span<const formats::StepParamStr> rows)
{
    const TPelmarData read = criteriaOf(rows);
    const auto take = [](PelmarCriterion &known, const PelmarCriterion &now) {
        if (!known.Calculated)
            std::tie(known.Step, known.Oper, known.Value) = std::tie(now.Step, now.Oper, now.Value);
    };
    if (!data.SMB.Calculated)
        data.SMB.ID = read.SMB.ID;
    take(data.SMB, read.SMB);
    take(data.DCIR, read.DCIR);
    take(data.Capacity, read.Capacity);
    take(data.Voltage, read.Voltage);
    data.PassStep.Step = read.PassStep.Step;
    data.FinalEndStep.Step = read.FinalEndStep.Step;
}

} // namespace engine::customer
