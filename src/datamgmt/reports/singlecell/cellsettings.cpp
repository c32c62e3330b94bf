#include "datamgmt/reports/singlecell/cellsettings.h"

namespace datamgmt {
namespace {

constexpr char fileHeader[] = "[File Name]", title1Header[] = "[Title 1]", title2Header[] = "[Title 2]",
               serialHeader[] = "[Serial]", VCOHeader[] = "[VCO Data]", logoHeader[] = "[Logo]",
               scaleHeader[] = "[Scale Data]";

} // namespace

ScaleTable CellSettings::usualScaling()
{
    const auto drawn = [](const QString &title, const QString &maximum, const QString &div,
                          const QString &precision) {
        return ScaleTable::Quantity{title, {"0", maximum, div, div, precision, "", "Auto"}};
    };
    return ScaleTable({drawn("Time (h)", "Auto", "Auto", "3"),
                       drawn("Potential (V)", "4.0", "Auto", "3"),
                       drawn("Current (A)", "32", "4", "1"),
                       drawn("Temperature (°C)", "40", "Auto", "1"),
                       {"Capacity", {"", "", "", "", "1", "Ah", "Auto"}},
                       {"Energy", {"", "", "", "", "1", "Wh", "Auto"}},
                       {"Resistor", {"", "", "", "", "3", "", ""}}});
}

QStringList linesOf(const CellSettings &settings)
{
    return QStringList{fileHeader,      settings.FName, title1Header,    settings.Title1, title2Header,
                       settings.Title2, serialHeader,   settings.Serial, VCOHeader}
           + settings.VCOs.lines() + QStringList{logoHeader, settings.Logo, scaleHeader}
           + settings.scaling.lines();
}

void takeLines(CellSettings &settings, const QStringList &lines)
{
    // The texts may hold anything, even a header. Where one is missing, the next ones still count.
    qsizetype at = 0;
    const auto findHeader = [&](const char *header) {
        const qsizetype found = lines.indexOf(header, at);
        at = found < 0 ? at : found;
        return found >= 0;
    };
    const auto take = [&](const char *header, QString &text) {
        if (!findHeader(header) || at + 1 >= lines.size())
            return;
        text = lines[at + 1];
        at += 2;
    };
    const auto takeRows = [&](const char *header, int most) {
        QStringList rows;
        if (!findHeader(header))
            return rows;
        for (++at; at < lines.size() && !lines[at].startsWith('['); ++at) {
            if (!lines[at].isEmpty() && rows.size() < most)
                rows << lines[at];
        }
        return rows;
    };
    take(fileHeader, settings.FName);
    take(title1Header, settings.Title1);
    take(title2Header, settings.Title2);
    take(serialHeader, settings.Serial);
    if (findHeader(VCOHeader))
        settings.VCOs.takeLines(takeRows(VCOHeader, VCOList::size));
    take(logoHeader, settings.Logo);
    for (int row = 0; const QString &line : takeRows(scaleHeader, ScaleTable::rowCount))
        settings.scaling.takeLine(row++, line);
}

} // namespace datamgmt
