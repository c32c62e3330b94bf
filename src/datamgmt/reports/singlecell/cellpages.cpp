#include "datamgmt/reports/singlecell/cellpages.h"

#include "datamgmt/reports/graph/graph.h"
#include "datamgmt/reports/paper/fitting.h"
#include "datamgmt/reports/paper/markup.h"
#include "platform/texts/numbers.h"
#include "platform/time/datetime.h"
#include "platform/time/localdates.h"

namespace datamgmt {

using namespace printing;

namespace {

using Settings = CellSettings;

const QString serif = "Times New Roman";

class Pages
{
public:
    Pages(const CellReport &report, TMWPrintObject &Prn)
        : m_report(report), m_settings(report.settings), m_scaling(report.settings.scaling), Prn(Prn)
    {}

    void print()
    {
        Prn.SetPaperSize(PAPER_LETTER);
        Prn.SetOrientation(poLandscape);
        Prn.SetMeasure(mtMM);
        Prn.SetMargins(0, Prn.GetPageHeight(), 0, Prn.GetPageWidth());
        for (size_t VCO = 0; VCO < m_report.VCOs.size(); ++VCO) {
            if (VCO > 0)
                Prn.NewPage();
            Prn.SetPenColor(clBlack);
            writeHead(VCO);
            writeTable(VCO);
            writeFoot(VCO);
            drawChart(VCO);
        }
    }

private:
    const TestedCell &cell() const { return m_report.tested.cells.front(); }

    void writeHead(size_t VCO)
    {
        constexpr double top = 10, middle = 124, mostWidth = 80, mostHeight = 15;
        Prn.SetFontInfo({"Arial", 14});
        writeBetween(Prn, 14, middle - mostWidth / 2, 14, cell().Name);
        if (!m_report.logo.isNull()) {
            const double width = Prn.PixelsToMMHorizontal(m_report.logo.width());
            const double height = Prn.PixelsToMMVertical(m_report.logo.height());
            const double shrink = std::min({1.0, mostWidth / width, mostHeight / height});
            Prn.PrintGraphic(middle - width * shrink / 2, top, width * shrink, height * shrink,
                             m_report.logo);
        }
        Prn.SetFontInfo({"Arial", 12, fsBold});
        WriteMarkup(Prn, 214, 12, "Mean Temperatures (^{o}C)");
        Prn.DrawLine(214, 18, 265, 18, 8);
        Prn.SetFontInfo({serif, 14});
        const auto &result = m_report.record.atVCO[VCO].point;
        const CutOffWalk::Temperatures means =
            result ? result->meanTemperatures() : CutOffWalk::Temperatures();
        for (double y = 21; const std::optional<double> &mean : means) {
            Prn.WriteLine(223, y, &mean == &means.front() ? "Ambient" : "Cell");
            if (mean)
                Prn.WriteLine(245, y, platform::shownNumber(*mean, 1));
            y += 6;
        }
    }

    void writeTable(size_t VCO)
    {
        constexpr double pitch = 23.3, left = 2, headings = 183, values = 192;
        constexpr double minutesPerHour = 60, milli = 1000;
        const CellRecord &record = m_report.record;
        const auto &result = record.atVCO[VCO].point;
        const std::optional<double> &resistor = cell().Resistor;
        const auto scaled = [&](const std::optional<double> &value, int column) {
            return value ? m_scaling.FormatScaled(*value, column) : QString();
        };
        const auto at = [&](auto valueOf) {
            return result ? std::optional<double>(valueOf(*result)) : std::nullopt;
        };
        using Point = CutOffWalk::Point;
        const std::optional<double> Vbar = at([](const Point &point) { return point.Vbar(); });
        const QString Ibar =
            Vbar && resistor ? m_scaling.FormatScaled(*Vbar / *resistor, Settings::Current) : QString();
        struct Column {
            QString heading, value;
        };
        const Column columns[] = {
            {"Serial", m_settings.Serial},
            {"Tco (h)",
             scaled(at([](const Point &point) { return point.T / minutesPerHour; }), Settings::Time)},
            {"Voc (V)", scaled(record.OCV, Settings::Potential)},
            {"Vc (V)", scaled(record.CCV, Settings::Potential)},
            {"Vmax (V)", scaled(at([](const Point &point) { return point.Vmax; }), Settings::Potential)},
            {"RL (mΩ)", resistor ? m_scaling.FormatScaled(*resistor * milli, Settings::Resistor) : QString()},
            {"Vbar (V)", scaled(Vbar, Settings::Potential)},
            {"Ibar (A)", Ibar},
            {"E (" + m_scaling.cell(ScaleTable::Units, Settings::Energy) + ')',
             scaled(at([](const Point &point) { return point.E; }), Settings::Energy)},
            {"Q (" + m_scaling.cell(ScaleTable::Units, Settings::Capacity) + ')',
             scaled(at([](const Point &point) { return point.Q; }), Settings::Capacity)}};
        for (int number = 1; const Column &column : columns) {
            Prn.CreateColumn(number, number * pitch + left, pitch);
            Prn.SetFontInfo({"Arial", 12, fsBold});
            writeInColumn(Prn, number, headings, column.heading, AlignCenter);
            Prn.SetFontInfo({serif, 14});
            writeInColumn(Prn, number, values, column.value, AlignCenter);
            ++number;
        }
        Prn.DrawLine(25.3, 190, 258.2, 190, 8);
    }

    void writeFoot(size_t VCO)
    {
        constexpr double y = 200;
        Prn.SetFontInfo({"Arial", 12, fsBold});
        writeBetween(Prn, 15, 118, y, m_report.tested.SystemID + '.' + m_report.tested.Channels);
        writeBetween(Prn, 120, 180, y, QString("Page %1 of %2").arg(VCO + 1).arg(m_report.VCOs.size()));
        writeBetween(Prn, 180, 269, y, platform::dateText(platform::dateOf(m_report.record.DateStarted)),
                     AlignRight);
    }

    void writeTitle(double y, const QString &title)
    {
        constexpr double left = 33, right = 215;
        Prn.SetFontInfo({serif, 20});
        writeBetween(Prn, left, right, y, title, AlignCenter);
    }

    void drawChart(size_t VCO)
    {
        const CellRecord &record = m_report.record;
        writeTitle(26, m_settings.Title1);
        writeTitle(34, m_settings.Title2);
        std::vector<GraphCurve> curves = {
            {.legend = "Potential", .color = clRed, .axis = 0, .points = record.voltage},
            {.legend = "Current", .color = clBlue, .axis = 1, .points = record.current}};
        const auto add = [&](const char *legend, TColor color, const CurvePoints &points) {
            if (!points.isEmpty())
                curves.push_back({.legend = legend, .color = color, .axis = 2, .points = points});
        };
        add("Ambient Temperature", clGreen, record.temperature[0]);
        add("Cell Temperature", clBlack, record.temperature[1]);

        const auto axis = [this](const GraphAxis &automatic, int column) {
            return m_scaling.axis(automatic, column);
        };
        constexpr double usualMax = 99.9999;
        const bool hasRange = record.TempMin && *record.TempMax > *record.TempMin;
        const ReportGraph graph(
            Prn,
            {.plot = {33, 45, 182, 120}, .font = serif, .titleSize = 18, .labelSize = 14, .legendSize = 12},
            axis(scaledX("Time (h)", 0, record.Tmax), Settings::Time),
            {axis(scaledY("Potential (V)", 0, record.OCV), Settings::Potential),
             axis(scaledY("Current (A)", 0, record.Imax), Settings::Current),
             axis(scaledY("Temperature (^{o}C)", hasRange ? *record.TempMin : 0,
                          hasRange ? *record.TempMax : usualMax),
                  Settings::Temperature)});
        graph.drawFrame();
        graph.drawLevel(m_report.VCOs[VCO], record.atVCO[VCO].isReached ? "0.00" : "0.00 not reached");
        graph.drawCurves(curves);
        graph.drawLegend(curves, ReportGraph::BottomLeft);
    }

    const CellReport &m_report;
    const CellSettings &m_settings;
    const ScaleTable &m_scaling;
    TMWPrintObject &Prn;
};

} // namespace

void printCellReport(const CellReport &report, TMWPrintObject &Prn)
{
    Pages(report, Prn).print();
}

} // namespace datamgmt
