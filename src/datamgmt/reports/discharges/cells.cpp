/*
 * Builds the parts of a summary page from the cells' files: the rows, the curves with their
 * colors, the common header and the axes. cellBeginningOf() reads a file just as far as the start
 * of the test demands, while addCells() takes over results that were read before. Axes without
 * limits of their own are scaled by the curves on the page, so addCells() has to run before them.
 */
#include "datamgmt/reports/discharges/cells.h"

#include "datamgmt/core/content/chartkind.h"
#include "formats/datafile/modecodes.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"

namespace datamgmt {
namespace {

// The file's name without the tester's, and without a channel at its end.
QString TestNameFromFile(const QString &path, const QString &SystemID)
{
    // With the SystemID "T1", "T1_Lot7.012" becomes "Lot7". An extension that is no number is kept
    // as part of the name.
    const QString name = channelOf(path) ? platform::baseNameOf(path) : platform::fileNameOf(path);
    const QString prefix = platform::trim(SystemID) + '_';
    // Without a SystemID the prefix is a mere "_", which must not be cut off a name.
    return prefix.size() > 1 && name.startsWith(prefix, Qt::CaseInsensitive) ? name.mid(prefix.size()) : name;
}

AxisLimits rangeOf(const SummaryPage &page, double (QPointF::*coordinate)() const, std::optional<size_t> axis)
{
    // Starts without a range, not with 0 to 0, which would draw 0 into the range of curves between
    // 1.2 and 1.6.
    std::optional<AxisLimits> range;
    for (const GraphCurve &curve : page.curves) {
        if (axis && curve.axis != *axis)
            continue;
        for (const QPointF &point : curve.points.points()) {
            const double value = (point.*coordinate)();
            if (!range)
                range = {value, value};
            range->include({value, value});
        }
    }
    // Level at 1.5, the range becomes 0 to 1.5. At 0 it stays without a span.
    if (range && range->min == range->max) // a level line stands in the plot too
        range->include({});
    return range.value_or(AxisLimits());
}

} // namespace

Result<CellBeginning> cellBeginningOf(const QString &path, const GoOn &goOn)
{
    const Result<std::unique_ptr<ReportFile>> file = openOfChannel(path, goOn);
    if (!file)
        return failure(file.error());
    CellBeginning beginning{.header = (*file)->header()};
    bool isFirst = true;
    const Result<void> read = (*file)->forEachPoint([&](const formats::TTimeData &point) {
        // The first point sets both voltages, so OCV has a value even when no rest is met. Later
        // points at rest replace OCV alone.
        if (std::exchange(isFirst, false))
            beginning.voltage = beginning.OCV = point.Voltage;
        if (point.Mode == formats::mode::rest)
            beginning.OCV = point.Voltage;
        const formats::TModeType type = formats::modeClassOf(point.Mode);
        // The first point of class R or D ends the reading, after it has been looked at.
        return type != formats::TModeType::R && type != formats::TModeType::D;
    });
    if (!read)
        return failure(read.error());
    if (isFirst)
        return failure("It holds no data points.");
    return beginning;
}

CellHeader addCells(SummaryPage &page, const QStringList &files, std::vector<std::optional<CellResult>> cells,
                    const std::function<CellHeader(const formats::THeaderData &)> &headerOf)
{
    std::optional<CellHeader> header;
    for (size_t i = 0; i < cells.size(); ++i) {
        const QString &path = files[qsizetype(i)];
        const Result<int> channel = channelOf(path);
        // A file that couldn't be read gets a row too, with its name and channel but no values, so
        // the rows match the files.
        SummaryPage::Row &row = page.rows.emplace_back();
        row.channel = channel ? std::optional(*channel) : std::nullopt;
        row.name = TestNameFromFile(path, cells[i] ? cells[i]->header.SystemID : QString());
        if (!cells[i])
            continue;
        row.values = std::move(cells[i]->values);
        std::ranges::move(cells[i]->curves, std::back_inserter(page.curves));
        CellHeader own = headerOf(cells[i]->header);
        own.EndDate = cells[i]->lastTime;
        // The first readable cell starts the header. Merging it into an empty one would turn its
        // texts into "Not identical".
        if (header)
            header->merge(own);
        else
            header = own;
    }
    return header.value_or(CellHeader());
}

void giveColors(std::vector<GraphCurve> &curves)
{
    AutoColors colors;
    for (GraphCurve &curve : curves)
        curve.color = printing::TColor(colors.next());
}

GraphAxis horizontalAxis(const QString &title, const AxisLimits &limits, const QString &mask,
                         const SummaryPage &page)
{
    const double span = limits.max - limits.min;
    // Limits that are alike or reversed count as automatic.
    const AxisLimits range = span > 0 ? limits : rangeOf(page, &QPointF::x, {});
    GraphAxis axis = scaledX(title, range.min, range.max);
    if (span > 1) {
        // A span of 250 is divided by 10, one of 24 by 1 and one of 8 by 0.1.
        axis = fixedAxis(title, limits.min, limits.max, span > 100 ? 10 : span > 10 ? 1 : 0.1, mask);
        axis.decimals = 1;
    } else if (span > 0) {
        // A span of at most 1 keeps the scaled divisions, but the axis ends exactly at the given
        // limit.
        axis.max = limits.max;
    }
    // The mask serves whole divisions; with a division of 0.1 it is dropped.
    axis.mask = axis.div >= 1 ? mask : QString();
    return axis;
}

GraphAxis verticalAxis(const QString &title, const AxisLimits &limits, double div, const QString &mask,
                       const SummaryPage &page, size_t axis)
{
    if (limits.max > limits.min)
        return fixedAxis(title, limits.min, limits.max, div, mask);
    const AxisLimits range = rangeOf(page, &QPointF::y, axis);
    GraphAxis scaled = scaledY(title, range.min, range.max);
    // Moves the lower end down to a whole division: 1.13 with divisions of 0.2 becomes 1.0.
    scaled.min = std::floor(scaled.min / scaled.div) * scaled.div;
    scaled.mask = "#,##0.00";
    return scaled;
}

} // namespace datamgmt
