/*
 * Turns the operator's entries into the lines of a sectioned text file and back. Writing and
 * reading share the section headers and the row labels, so a changed header or label no longer
 * matches files saved before. The sections above the notes are collected by header first and then
 * applied, so their order in the file doesn't matter. The notes are free text and therefore come
 * after them, with the exclusions behind.
 */
#include "datamgmt/reports/cellgroup/groupsettings.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"

#include <map>

namespace datamgmt {
namespace {

constexpr char commonHeader[] = "[Common Data]", cellHeader[] = "[Cell Data]", VCOHeader[] = "[VCO Data]",
               scaleHeader[] = "[Scale Data]", notesHeader[] = "[Test Notes]", exclusionsHeader[] = "[VIX]";

template<typename Cells>
QStringList listOf(const Cells &cells)
{
    return {cells.begin(), cells.end()};
}

void takeCommonLine(GroupSettings &settings, const QString &line)
{
    const QStringList fields = fieldsOf(line);
    for (int row = GroupSettings::ReportDate; row < GroupSettings::commonRows; ++row) {
        if (fields.value(0).compare(GroupSettings::labelOf(row), Qt::CaseInsensitive) == 0) {
            settings.common[size_t(row)] = fields.value(1).trimmed();
            return;
        }
    }
    // The image is stored as a bare path without a label, which is why the whole line is tested
    // here and the loop above starts after CompanyLogo. A path whose file is gone changes nothing.
    if (platform::extensionOf(line).compare(".BMP", Qt::CaseInsensitive) == 0 && platform::fileExists(line)) {
        settings.ImagePath = line;
        settings.common[GroupSettings::CompanyLogo] = platform::fileNameOf(line);
    }
}

GroupSettings::Cell cellOf(const QString &line)
{
    const QStringList fields = fieldsOf(line);
    GroupSettings::Cell cell;
    // A line with too few fields leaves the remaining columns empty, and surplus fields are
    // dropped.
    for (size_t column = 0; column < cell.size(); ++column)
        cell[column] = fields.value(qsizetype(column)).trimmed();
    return cell;
}

// The notes may hold any line. They end at the last header of the exclusions.
void takeNotes(GroupSettings &settings, const QStringList &lines)
{
    // Without the header every line belongs to the notes. If the header is the very last line, the
    // exclusions become empty, not "None".
    const qsizetype end = lines.lastIndexOf(exclusionsHeader);
    settings.notes = lines.first(end < 0 ? lines.size() : end).join('\n');
    settings.exclusions = end < 0 ? "None" : lines.value(end + 1);
}

} // namespace

QString GroupSettings::labelOf(int commonRow)
{
    // The position in the list is the CommonRow value, so both must be changed together:
    // ReportDate is 1 and gives "Report date". A row out of range gives an empty string.
    static const QStringList labels = {
        "Company Logo",        "Report date",         "Cell/Battery Pack",     "Chemistry",
        "Sponsor part",        "Manufacturer",        "Part Number",           "Transmittal Number",
        "Lot Number",          "Project Engineer",    "Project Number",        "Test purpose",
        "Size Height",         "Size Width",          "Size Thickness",        "Nominal Weight",
        "Nominal Capacity",    "Date of Manufacture", "Date of Receipt",       "Nominal Drain time",
        "Nominal Current",     "Target Resistor",     "Discharge Temperature", "Storage Time",
        "Storage Temperature", "Environmental Test",  "Test System",           "Connection",
        "Duty Cycle",          "Number of Cells",     "Discharge Depth (V)",   "Channels",
        "Date-on-Drain",       "Date-off-Drain",      "Scan interval"};
    return labels.value(commonRow);
}

ScaleTable GroupSettings::usualScaling()
{
    const auto drawn = [](const QString &title, const QString &minimum = "0", const QString &unit = {}) {
        return ScaleTable::Quantity{title, {minimum, "Auto", "Auto", "Auto", "3", unit, "Auto"}};
    };
    const auto listed = [](const QString &title, const QString &precision) {
        return ScaleTable::Quantity{title, {"", "", "", "", precision, "", ""}};
    };
    // The order follows ScaleColumn, which counts from 1: Potential is the first entry,
    // SpecificCapacity the eleventh. Listed quantities carry only a precision, the fifth field,
    // and leave the range fields empty.
    return ScaleTable({drawn("Potential (V)"), drawn("Time (h)"), drawn("Temperature (°C)", "Auto"),
                       drawn("Capacity", "0", "Ah"), drawn("Energy", "0", "Wh"), listed("Height", "1"),
                       listed("Width", "1"), listed("Thickness", "3"), listed("Resistor", "3"),
                       listed("Weight", "3"), drawn("S. Capacity", "0", "Ah/g")});
}

QStringList GroupSettings::files() const
{
    QStringList files;
    for (const Cell &cell : cells)
        files << cell[FName];
    return files;
}

QStringList linesOf(const GroupSettings &settings)
{
    QStringList lines = {commonHeader};
    // If the image can't be found while saving, its path is left out, and the saved file no longer
    // knows of it.
    if (platform::fileExists(settings.ImagePath))
        lines << settings.ImagePath;
    for (int row = GroupSettings::ReportDate; row < GroupSettings::commonRows; ++row)
        lines << commaText({GroupSettings::labelOf(row), settings.common[size_t(row)]});
    lines << cellHeader;
    for (const GroupSettings::Cell &cell : settings.cells)
        lines << commaText(listOf(cell));
    lines << VCOHeader << settings.VCOs.lines() << scaleHeader << settings.scaling.lines() << notesHeader;
    return lines << settings.notes.split('\n') << exclusionsHeader << settings.exclusions;
}

void takeLines(GroupSettings &settings, const QStringList &lines)
{
    // The first notes header ends the structured part. Cutting there keeps a note that starts with
    // '[' from being taken for a section.
    const qsizetype notes = lines.indexOf(notesHeader);
    std::map<QString, QStringList> sections;
    // Points into the map, whose elements stay in place when further sections are added. A
    // repeated header continues its earlier section, and lines before the first header are
    // dropped.
    QStringList *section = nullptr;
    for (const QString &line : lines.first(notes < 0 ? lines.size() : notes)) {
        if (line.startsWith('['))
            section = &sections[line];
        else if (section && !line.isEmpty())
            *section << line;
    }
    for (const QString &line : sections[commonHeader])
        takeCommonLine(settings, line);
    // The test comes before the indexing, which would itself create the section. A header without
    // lines empties the cell list, while a missing header keeps it.
    if (sections.contains(cellHeader)) {
        settings.cells.clear();
        for (const QString &line : sections[cellHeader])
            settings.cells.push_back(cellOf(line));
    }
    if (sections.contains(VCOHeader))
        settings.VCOs.takeLines(sections[VCOHeader]);
    // Surplus lines are cut off so that no row beyond the table is set. With fewer lines, the rows
    // after them keep their scaling.
    const QStringList scales =
        sections[scaleHeader].first(std::min(qsizetype(ScaleTable::rowCount), sections[scaleHeader].size()));
    for (int row = 0; row < int(scales.size()); ++row)
        settings.scaling.takeLine(row, scales[row]);
    // Without a notes header the empty list clears the old notes and sets the exclusions back to
    // "None".
    takeNotes(settings, notes < 0 ? QStringList() : lines.sliced(notes + 1));
}

} // namespace datamgmt
