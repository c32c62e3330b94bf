/*
 * Writes the contents of a summary page as lines of tab-separated text into a file named after its
 * first row. Header, headings, rows and statistics follow each other as on the page.
 */
#include "datamgmt/reports/discharges/textoutput.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"

namespace datamgmt {
namespace {

template<typename Item, typename TextOf>
QString joined(const Item &items, TextOf textOf)
{
    QStringList texts;
    for (const auto &item : items)
        texts << textOf(item);
    return texts.join('\t');
}

// Others count on a number in each place.
QString valuesText(const SummaryPage::Row &row, const SummaryPage &page)
{
    constexpr size_t columns = 5;
    std::vector<std::optional<double>> values = row.values;
    // A row that didn't reach the cut-off has two values; the three added here are empty and come
    // out as 0.
    values.resize(columns);
    return joined(values, [&](const std::optional<double> &value) {
        return platform::shownNumber(value.value_or(0), page.decimals);
    });
}

} // namespace

Result<void> writeTextOutput(const SummaryPage &page, const QString &folder)
{
    // Needs at least one row. The name becomes part of a path, hence the check.
    const QString name = page.rows.front().name;
    if (!platform::isPlainFileName(name))
        return failure(QString("The text file was not written: \"%1\" can't be its name.").arg(name));
    QStringList lines;
    for (const auto &row : page.header)
        lines << joined(row, std::mem_fn(&SummaryPage::Field::value))
              << joined(row, std::mem_fn(&SummaryPage::Field::label));
    lines << page.comment.value << page.comment.label << page.procedure.value << page.procedure.label
          << "End voltages\t\tOCV\tU after 5 min\t\tEnd Voltgage (2,0 V)"
          << "File name\tCh\t[mV]\t[mV]\tt[h]\tQ[mAh]\tW[mWh]";
    for (const SummaryPage::Row &row : page.rows)
        lines << row.name + '\t' + QString::number(row.channel.value_or(0)) + '\t' + valuesText(row, page);
    // The empty first field puts the label under "Ch" and the values under the same headings as
    // those of the cells.
    for (const SummaryPage::Row &row : page.statistics)
        lines << '\t' + row.name.trimmed() + '\t' + valuesText(row, page);
    return platform::makeFolders(folder).and_then(
        [&] { return platform::saveLines(folder + name + ".txt", lines); });
}

} // namespace datamgmt
