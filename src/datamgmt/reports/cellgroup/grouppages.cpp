/*
 * Lays out the whole group report and answers which cell is the median at a cut-off voltage. print
 * goes from the title page and notes through the statistics and the cell table of each voltage to
 * the graphs and the dimensions, all on one GroupSheet that keeps the current page and row.
 * Throughout, a voltage is passed as its index into report.VCOs, which is also the index into each
 * cell's atVCO. sortedAt puts the cells in order of capacity, and the tables, statistics and
 * medianAt rely on that order.
 */
#include "datamgmt/reports/cellgroup/grouppages.h"

#include "datamgmt/reports/cellgroup/groupgraphs.h"
#include "datamgmt/reports/cellgroup/groupsheet.h"
#include "datamgmt/reports/cellgroup/groupstatistics.h"
#include "platform/texts/numbers.h"

namespace datamgmt {
namespace {

using Settings = GroupSettings;

// A cell whose file couldn't be read and one not discharged to this voltage look alike to the
// callers. The static empty value is there because a reference is returned and has to outlive the
// call.
const std::optional<MeasuredCell::AtVCO> &resultOf(const GroupReport::Cell &cell, size_t VCO)
{
    static const std::optional<MeasuredCell::AtVCO> none;
    return cell.measured ? cell.measured->atVCO[VCO] : none;
}

QString serialText(int Serial)
{
    return platform::formatMask(u"00000", Serial);
}

class Pages
{
public:
    // The sheet takes the name of the first cell, and at(0) throws if there is none, so a report
    // needs at least one cell. PrnBtnClick turns an empty list away beforehand.
    Pages(const GroupReport &report, printing::TMWPrintObject &Prn)
        : m_report(report),
          m_settings(report.settings),
          m_scaling(report.settings.scaling),
          m_sheet(Prn, report.settings.cells.at(0)[Settings::Name], report.logo)
    {}

    void print()
    {
        writeTitlePage();
        writeNotes();
        // Two loops, so that the statistics of all voltages come together before the tables of the
        // cells.
        for (size_t VCO = 0; VCO < m_report.VCOs.size(); ++VCO)
            writeStatistics(VCO);
        for (size_t VCO = 0; VCO < m_report.VCOs.size(); ++VCO)
            writeCells(VCO);
        drawGroupGraphs(m_report, m_sheet);
        writeDimensions();
    }

private:
    const QString &common(Settings::CommonRow row) const { return m_settings.common[size_t(row)]; }

    void writeTitlePage()
    {
        m_sheet.beginPage(11);
        for (int row = Settings::ReportDate; row <= Settings::Chemistry; ++row) {
            // The right half shows the field three rows further on in CommonRow, so reordering
            // those rows changes this page.
            const int beside = row + 3;
            m_sheet.write(25, Settings::labelOf(row), 34);
            m_sheet.write(60, m_settings.common[size_t(row)], 52);
            m_sheet.write(114, Settings::labelOf(beside), 33);
            m_sheet.write(148, m_settings.common[size_t(beside)]);
            m_sheet.skip(2);
        }
        // At a set height on the page, so it has to be moved if the rows above change in number.
        m_sheet.Prn.DrawLine(25, 76.5, 183, 76.5, 6);
        m_sheet.skip(2); // 19
        writeCommon(Settings::TransmittalNumber, Settings::TestPurpose);
        m_sheet.skip(1);
        writeField("Size/Description", common(Settings::SizeHeight) + " x " + common(Settings::SizeWidth)
                                           + " x " + common(Settings::SizeThickness) + " mm, "
                                           + common(Settings::NominalWeight) + " g, "
                                           + common(Settings::NominalCapacity) + " mAh");
        writeCommon(Settings::DateManufacture, Settings::DateReceipt);
        m_sheet.skip(1);
        writeCommon(Settings::NominalDrainTime, Settings::SystemID);
        m_sheet.skip(1);
        writeCommon(Settings::Connection, Settings::NumberCells);
        QStringList VCOs;
        // Lists the voltages as they were entered, not rounded as in report.VCOs, and stops at the
        // first empty field.
        for (int i = 0; i < VCOList::size && !m_settings.VCOs[i].isEmpty(); ++i)
            VCOs << m_settings.VCOs[i];
        writeField("VCO(s) (V)", VCOs.join(" / "));
        writeCommon(Settings::DischargeDepth, Settings::DischargeDepth);
        m_sheet.skip(1);
        writeCommon(Settings::Channels, Settings::ScanInterval);
        writeField("Test Notes", "See Following Page");
    }

    // Goes by the order of CommonRow, both ends included; the same row given twice writes a single
    // field.
    void writeCommon(int first, int last)
    {
        for (int row = first; row <= last; ++row)
            writeField(Settings::labelOf(row), m_settings.common[size_t(row)]);
    }
    void writeField(const QString &label, const QString &value)
    {
        constexpr double labelAt = 36, valueAt = 78;
        // Asked for before the label, so that label and value begin on the same page.
        m_sheet.breakPage();
        m_sheet.write(labelAt, label, valueAt - labelAt - 1);
        m_sheet.writeWrapped(valueAt, value);
    }

    void writeNotes()
    {
        m_sheet.beginPage();
        m_sheet.write(36, "Test Notes");
        m_sheet.skip(2);
        // Empty parts are kept by split, so blank lines in the notes stay blank lines on paper.
        for (const QString &line : m_settings.notes.split('\n'))
            m_sheet.writeWrapped(36, line);
    }

    // Writes the figures of all measured cells first and then, for each rule that excludes
    // something, the excluded cells and the figures without them.
    void writeStatistics(size_t VCO)
    {
        static constexpr double left = 64;
        std::vector<GroupStatistics::Cell> measured;
        // Falling capacity, since sortedAt orders by it; cells without a result at this voltage
        // are left out.
        for (const GroupReport::Cell *cell : m_report.sortedAt(VCO)) {
            if (const auto &result = resultOf(*cell, VCO))
                measured.push_back({.Serial = cell->Serial, .Ah = result->Q, .Vbar = result->Vbar});
        }
        GroupStatistics statistics(std::move(measured));
        m_sheet.beginPage();
        m_sheet.write(left, "Ah and Vbar Statistics for VCO(V) = "
                                + m_scaling.FormatScaled(m_report.VCOs[VCO], Settings::Potential));
        m_sheet.skip(2);
        m_sheet.write(left, "Statistics with Valid Initial Exclusions Eliminated");
        m_sheet.skip(2);
        m_sheet.writeWrapped(left, "Exclusions: " + m_settings.exclusions);
        m_sheet.skip(1);
        writeBlock(statistics, true);

        // Rules without a second list have a null pointer there, and then found.secondary isn't
        // printed.
        struct Rule {
            const char *heading, *list, *secondList;
        };
        constexpr Rule rules[] = {
            {"Statistics with Premature Failure Eliminated", "PF", nullptr},
            {"Statistics with Poor Performers Type I Eliminated", "I", nullptr},
            {"Statistics with Poor Performers Type II Eliminated", "II", "IIA"},
            {"Statistics with Poor Performers Type III Eliminated", "III", "IIIA"},
        };
        // Rules are numbered from 1 in the order of the table, and the number moves on even if a
        // rule finds nothing. They all work on the same statistics, so their order matters.
        for (int number = 1; const Rule &rule : rules) {
            const GroupStatistics::Exclusions found = statistics.applyRule(number++);
            // Nothing was excluded, so the block would only repeat the figures before it.
            if (found.isEmpty())
                continue;
            // Has to come after the rule and before writeBlock, which prints what is computed
            // here.
            statistics.compute();
            constexpr int rowsOfRule = 17;
            // Asked for in one go, so that heading, lists and figures aren't torn apart. The block
            // alone takes eight rows: units, Max, Min, Mean, SD, COV, N and a blank one.
            m_sheet.breakPage(rowsOfRule);
            m_sheet.write(left, rule.heading);
            m_sheet.skip(2);
            writeList(left, rule.list, found.main);
            if (rule.secondList)
                writeList(left, rule.secondList, found.secondary);
            writeBlock(statistics, false);
        }
    }

    void writeList(double left, const char *name, const QStringList &cells)
    {
        QString text = QString("Exclusions(%1):     ").arg(name);
        for (const QString &cell : cells)
            text += cell + "; ";
        m_sheet.writeWrapped(left, text);
        m_sheet.skip(1);
    }

    // The median is printed in the first block only, where no rule has excluded a cell yet.
    void writeBlock(const GroupStatistics &statistics, bool withMedian)
    {
        constexpr double label = 64, Ah = 89, Vbar = 105, width = 15;
        const auto row = [&](const QString &name, const QString &first, const QString &second) {
            m_sheet.breakPage();
            m_sheet.write(label, name);
            m_sheet.write(Ah, first, width);
            m_sheet.write(Vbar, second, width);
            m_sheet.skip(1);
        };
        // The member pointer picks the same figure for both columns, each scaled with its own
        // column of the scale table.
        const auto scaled = [&](const QString &name, double TCellStats::*value) {
            row(name, m_scaling.FormatScaled(statistics.Ah().*value, Settings::Capacity),
                m_scaling.FormatScaled(statistics.Vbar().*value, Settings::Potential));
        };
        row("", m_scaling.cell(ScaleTable::Units, Settings::Capacity), "Vbar");
        scaled("Max", &TCellStats::Max);
        scaled("Min", &TCellStats::Min);
        if (withMedian)
            scaled("Med", &TCellStats::Med);
        scaled("Mean", &TCellStats::Mean);
        scaled("SD", &TCellStats::SD);
        // A percentage has no unit to convert, so it goes past the scale table.
        row("COV(%)", platform::shownNumber(statistics.Ah().COV, 3),
            platform::shownNumber(statistics.Vbar().COV, 3));
        row("N", QString::number(statistics.Ah().N), QString::number(statistics.Vbar().N));
        m_sheet.skip(1);
    }

    // Gives the left edge only; writeRow takes the width from the next column. The result is null
    // for a cell without a discharge to the voltage, and each text function has to cope with that.
    struct Column {
        double x;
        QString heading;
        std::function<QString(const GroupReport::Cell &cell, const MeasuredCell::AtVCO *result)> text;
    };

    std::vector<Column> columnsOfCells() const
    {
        using Cell = GroupReport::Cell;
        using Result = MeasuredCell::AtVCO;
        const auto unit = [this](int column) { return m_scaling.cell(ScaleTable::Units, column); };
        // For values that belong to the whole file, so they are shown even if the cell has no
        // result at this voltage.
        const auto ofFile = [this](double MeasuredCell::*value) {
            return [this, value](const Cell &cell, const Result *) {
                return cell.measured ? m_scaling.FormatScaled((*cell.measured).*value, Settings::Potential)
                                     : QString();
            };
        };
        // For values at the cut-off voltage, blank without a result. The factor is applied before
        // the scaling.
        const auto ofResult = [this](double Result::*value, int column, double factor = 1) {
            return [=, this](const Cell &, const Result *result) {
                return result ? m_scaling.FormatScaled(result->*value * factor, column) : QString();
            };
        };
        // Tco is kept in minutes: 90 are printed as 1.5 hours.
        constexpr double hoursPerMinute = 1.0 / 60, milli = 1000;
        return {
            {15, "Serial", [](const Cell &cell, const Result *) { return serialText(cell.Serial); }},
            {30, "Tco (h)", ofResult(&Result::Tco, Settings::Time, hoursPerMinute)},
            {45, "Voc (V)", ofFile(&MeasuredCell::OCV)},
            {60, "Vc (V)", ofFile(&MeasuredCell::CCV)},
            {75, "Vmax (V)", ofResult(&Result::Vmax, Settings::Potential)},
            {90, "RL (\\W)",
             [this](const Cell &cell, const Result *) {
                 return cell.Resistor ? m_scaling.FormatScaled(*cell.Resistor, Settings::Resistance)
                                      : QString();
             }},
            {105, "Vbar (V)", ofResult(&Result::Vbar, Settings::Potential)},
            {120, "Ibar (mA)",
             [](const Cell &cell, const Result *result) {
                 // Mean current by Ohm's law: 1.2 V over 100 ohms give 0.012 A, printed as 12 mA.
                 // Blank if either part is missing.
                 return result && cell.Resistor
                            ? platform::shownNumber(result->Vbar / *cell.Resistor * milli, 3)
                            : QString();
             }},
            {138, "E (" + unit(Settings::Energy) + ')', ofResult(&Result::E, Settings::Energy)},
            {153, "Q (" + unit(Settings::Capacity) + ')', ofResult(&Result::Q, Settings::Capacity)},
            {168, "Mass (g)",
             [this](const Cell &cell, const Result *) {
                 return m_scaling.FormatScaled(cell.PAMass, Settings::Time)
                        + (cell.PAMass > 0 ? "" : " *(1)");
             }},
            {183, "S.Cap. (" + unit(Settings::SpecificCapacity) + ')',
             [this](const Cell &cell, const Result *result) {
                 // Capacity by mass and unit factor, the same calculation as for the specific
                 // capacity graph, so table and graph agree.
                 return result ? m_scaling.FormatScaled(
                            result->Q / cell.PAMass * m_scaling.unitFactor(Settings::SpecificCapacity),
                            Settings::Time)
                               : QString();
             }},
        };
    }

    void writeCells(size_t VCO)
    {
        const std::vector<Column> columns = columnsOfCells();
        // Serves headings and cells alike, so both always get the same positions and widths.
        const auto writeRow = [&](auto textOf) {
            for (size_t i = 0; i < columns.size(); ++i) {
                // The last column ends at 206. One unit is left free between neighbours: Serial at
                // 15 with the next column at 30 is 14 wide.
                const double next = i + 1 < columns.size() ? columns[i + 1].x : 206;
                m_sheet.write(columns[i].x, textOf(columns[i]), next - columns[i].x - 1);
            }
            m_sheet.skip(1);
        };
        const auto writeHeadings = [&] { writeRow([](const Column &column) { return column.heading; }); };

        m_sheet.beginPage();
        m_sheet.write(15, "VCO(V)   " + m_scaling.FormatScaled(m_report.VCOs[VCO], Settings::Potential));
        m_sheet.skip(2);
        writeHeadings();
        const GroupReport::Cell *median = m_report.medianAt(VCO);
        // medianAt takes the entry at half the count. Of 5 cells that is the third, and the star
        // stands beside it. Of 4 it is the third again, and the star is moved up by 0.3 of a row,
        // between the second and the third.
        const bool isOdd = measuredCount(VCO) % 2 == 1;
        for (const GroupReport::Cell *cell : m_report.sortedAt(VCO)) {
            // A new page needs its headings again before the row is written.
            if (m_sheet.breakPage())
                writeHeadings();
            if (cell == median) // between the two in the middle of an even number
                m_sheet.writeAt(12, m_sheet.row() + (isOdd ? 0.125 : -0.3), "*");
            // Cells without a result come last in this order and still get a row, with the columns
            // of the result left blank.
            const auto &result = resultOf(*cell, VCO);
            writeRow([&](const Column &column) { return column.text(*cell, result ? &*result : nullptr); });
        }
        m_sheet.skip(1);
        m_sheet.writeLine(15, "* Median");
        m_sheet.writeLine(15, "Cell/BP");
    }

    // Has to count just as medianAt does, or the star would stand in the wrong place.
    int measuredCount(size_t VCO) const
    {
        return int(std::ranges::count_if(
            m_report.cells, [=](const GroupReport::Cell &cell) { return resultOf(cell, VCO).has_value(); }));
    }

    // Pre, post and change stand 16 apart, so a group at 45 also uses 61 and 77. A missing value
    // stays blank, and the change needs both: 10.2 and 10.5 give 0.3.
    void writeMeasure(double x, const GroupReport::Cell::Measure &measure, int column)
    {
        constexpr double pitch = 16;
        const auto write = [&](int place, const std::optional<double> &value) {
            if (value)
                m_sheet.write(x + place * pitch, m_scaling.FormatScaled(*value, column), pitch - 1);
        };
        write(0, measure.Pre);
        write(1, measure.Post);
        if (measure.Pre && measure.Post)
            write(2, *measure.Post - *measure.Pre);
    }

    void writeIdentity(const GroupReport::Cell &cell)
    {
        m_sheet.write(13, platform::formatMask(u"000", cell.Chan), 15);
        m_sheet.write(29, serialText(cell.Serial), 15);
    }
    // The offsets 16 and 32 repeat the pitch of writeMeasure and have to change with it.
    void writeHeadingsOf(const std::vector<double> &measures)
    {
        m_sheet.write(13, "Channel", 15);
        m_sheet.write(29, "Serial", 15);
        for (double x : measures) {
            m_sheet.write(x, "Pre");
            m_sheet.write(x + 16, "Post");
            m_sheet.write(x + 32, "Change");
        }
        m_sheet.skip(1);
    }

    void writeDimensions()
    {
        // All cells are listed, also those whose file couldn't be read, since these measures were
        // entered by hand.
        std::vector<const GroupReport::Cell *> cells;
        for (const GroupReport::Cell &cell : m_report.cells)
            cells.push_back(&cell);
        // By channel here, not by capacity; cells with the same channel keep the order of the
        // report.
        std::ranges::stable_sort(cells, {}, &GroupReport::Cell::Chan);

        const auto writeSizeHeadings = [&] {
            m_sheet.write(55, "Height [or Diameter] (mm)", 47);
            m_sheet.write(104, "Width [or Length] (mm)", 43);
            m_sheet.write(148, "Thickness (mm)");
            m_sheet.skip(1);
            // Each group takes three places of 16, thus the steps of 48. The rows below use the
            // same three positions.
            writeHeadingsOf({45, 93, 141});
        };
        m_sheet.beginPage();
        m_sheet.write(100, "Cell Dimensions");
        m_sheet.skip(2);
        writeSizeHeadings();
        for (const GroupReport::Cell *cell : cells) {
            if (m_sheet.breakPage())
                writeSizeHeadings();
            writeIdentity(*cell);
            writeMeasure(45, cell->Height, Settings::Height);
            writeMeasure(93, cell->Width, Settings::Width);
            writeMeasure(141, cell->Thick, Settings::Thickness);
            m_sheet.skip(1);
        }

        const auto writeMassHeadings = [&] {
            m_sheet.write(55, "Mass (g)");
            m_sheet.skip(1);
            writeHeadingsOf({45});
        };
        // Up to 18 cells leave room for the masses under the dimensions, three rows further down.
        // From 19 on they begin a new page.
        constexpr size_t mostBesideMasses = 18;
        if (cells.size() > mostBesideMasses)
            m_sheet.beginPage();
        else
            m_sheet.skip(3);
        writeMassHeadings();
        for (const GroupReport::Cell *cell : cells) {
            if (m_sheet.breakPage())
                writeMassHeadings();
            writeIdentity(*cell);
            writeMeasure(45, cell->Weight, Settings::Weight);
            m_sheet.skip(1);
        }
    }

    const GroupReport &m_report;
    const GroupSettings &m_settings;
    const ScaleTable &m_scaling;
    GroupSheet m_sheet;
};

} // namespace

// The pointers lead into cells, so they hold only as long as the report lives and its cells aren't
// moved.
std::vector<const GroupReport::Cell *> GroupReport::sortedAt(size_t VCO) const
{
    std::vector<const Cell *> sorted;
    for (const Cell &cell : cells)
        sorted.push_back(&cell);
    // Smaller than any real capacity, so in falling order cells without a result come after all
    // the others.
    constexpr double last = -std::numeric_limits<double>::infinity();
    // Stable, so cells of equal capacity keep the order of the report and each call gives the same
    // median.
    std::ranges::stable_sort(sorted, std::greater(), [=](const Cell *cell) {
        const auto &result = resultOf(*cell, VCO);
        return result ? result->Q : last;
    });
    return sorted;
}

// Of an even number it takes the one with the lower capacity of the middle two. Since cells
// without a result are sorted to the end, half the count always falls on a measured one. Returns
// null if there is none.
const GroupReport::Cell *GroupReport::medianAt(size_t VCO) const
{
    const auto measured =
        std::ranges::count_if(cells, [=](const Cell &cell) { return resultOf(cell, VCO).has_value(); });
    return measured == 0 ? nullptr : sortedAt(VCO)[size_t(measured) / 2];
}

void printGroupReport(const GroupReport &report, printing::TMWPrintObject &Prn)
{
    Pages(report, Prn).print();
}

} // namespace datamgmt
