/*
 * Writes a chart window's content to a section of a chart file or template and reads it back. Both
 * directions share the key tables for annotations and lines, so a key added there is written and
 * read alike. Each data file has a group that opens with its name, and the curve lines after it
 * belong to that file. When a data file can't be opened, its lines are kept as text and written
 * out again on saving, so its curves aren't lost.
 */
#include "datamgmt/chart/chartwindow.h"

namespace datamgmt {
namespace {

// The accessors are generic because writing passes them a const record and reading one that can
// change.
KeyTable<TAnnotation> annotationKeys()
{
    KeyTable<TAnnotation> keys;
    keys.add(
        "Text", [](auto &a) -> auto & { return a.Text; });
    keys.add(
        "Axis", [](auto &a) -> auto & { return a.Axis; });
    keys.add(
        "XPos", [](auto &a) -> auto & { return a.XPos; });
    keys.add(
        "YPos", [](auto &a) -> auto & { return a.YPos; });
    keys.addFont(
        "Font", [](auto &a) -> auto & { return a.Font; });
    return keys;
}

KeyTable<TLine> lineKeys()
{
    KeyTable<TLine> keys;
    keys.add(
        "Axis", [](auto &l) -> auto & { return l.Axis; });
    keys.add(
        "XPosStart", [](auto &l) -> auto & { return l.XPosStart; });
    keys.add(
        "YPosStart", [](auto &l) -> auto & { return l.YPosStart; });
    keys.add(
        "XPosEnd", [](auto &l) -> auto & { return l.XPosEnd; });
    keys.add(
        "YPosEnd", [](auto &l) -> auto & { return l.YPosEnd; });
    keys.add(
        "Arrow", [](auto &l) -> auto & { return l.Arrow; });
    return keys;
}

// Writes back the lines of a file that couldn't be opened. A template takes only those whose third
// field, between tabs, isInTemplate accepts.
void writeAsRead(SectionWriter &writer, const TDataFileRec &file, SaveMode mode)
{
    for (const QString &line : file.linesAsRead) {
        if (mode == SaveMode::Chart || isInTemplate(line.section(u'\t', 2, 2)))
            writer.lineAsRead(line);
    }
}

// The groups are numbered from 1, in the order of the items.
template<typename Record>
void writeItems(SectionWriter &writer, const QString &group, const std::vector<Record> &items,
                const KeyTable<Record> &keys)
{
    for (size_t i = 0; i < items.size(); ++i) {
        writer.group(group, int(i + 1));
        keys.write(writer, items[i]);
    }
}

} // namespace

void ChartWindow::writeSection(SectionWriter &writer, SaveMode mode) const
{
    m_kind->settingsKeys().write(writer, m_content.settings);
    // A template describes the curves of one file, so only the first is written; a chart without
    // files writes none.
    const size_t fileCount =
        std::min<size_t>(m_content.files.size(), mode == SaveMode::Template ? 1 : m_content.files.size());
    for (size_t i = 0; i < fileCount; ++i) {
        const TDataFileRec &file = m_content.files[i];
        writer.group("Curve", int(i + 1));
        // The name has to be the first key of its group: readSection ignores curve lines that come
        // before it. TEMPLATE stands for whichever file the template is later applied to.
        writer.key("DataFileName", mode == SaveMode::Template ? "TEMPLATE" : file.DataFileName);
        if (mode == SaveMode::Chart)
            writer.startTime(file.StartDateTime);
        if (file.isMissing)
            writeAsRead(writer, file, mode);
        else
            m_kind->writeCurves(writer, m_content.settings, file, mode);
    }
    writeItems(writer, "Annotation", m_content.annotations, annotationKeys());
    writeItems(writer, "ChartLine", m_content.lines, lineKeys());
}

// Needs at least one file in the content.
platform::DateTime ChartWindow::startOfLastFile() const
{
    return m_content.files.back().StartDateTime;
}

// Goes through the lines once and adds to the content. A line without a key begins a group, and
// the lines after it fill the record made last. A bad value doesn't stop the reading; its line
// goes into the report.
void ChartWindow::readSection(const Section &section, SaveMode, const QString &templateName,
                              OpeningReport &report)
{
    const SettingsKeys settings = m_kind->settingsKeys();
    const KeyTable<TAnnotation> annotations = annotationKeys();
    const KeyTable<TLine> lines = lineKeys();
    SaveMode fileMode = SaveMode::Chart;
    bool hasFile = false; // in the group of this line
    for (const SectionLine &line : section.lines) {
        const QString value = line.field(0);
        bool isGood = true;
        if (line.key.isEmpty()) {
            hasFile = false;
            // The heading makes the record, with its defaults for keys that are absent; the
            // branches below fill it through back().
            if (line.group == u"Annotation")
                m_content.annotations.emplace_back();
            else if (line.group == u"ChartLine")
                m_content.lines.emplace_back();
        } else if (line.group == u"Chart settings") {
            // Only Bad is reported; other results of read() pass as good.
            isGood = settings.read(line.key, value, m_content.settings) != SettingsKeys::Bad;
        } else if (line.group == u"Annotation") {
            isGood =
                annotations.read(line.key, value, m_content.annotations.back()) != KeyTable<TAnnotation>::Bad;
        } else if (line.group == u"ChartLine") {
            isGood = lines.read(line.key, value, m_content.lines.back()) != KeyTable<TLine>::Bad;
        } else if (line.group == u"Curve" && line.key == u"DataFileName") {
            const bool isTemplate = value.compare(u"TEMPLATE", Qt::CaseInsensitive) == 0;
            // The lines that follow are read by the rules of a template or a chart, depending on
            // this name.
            fileMode = isTemplate ? SaveMode::Template : SaveMode::Chart;
            const QString path = isTemplate ? templateName : value;
            // The start time stands behind the name but is needed now, to open the file. The loop
            // skips its line later.
            const auto start = section.startTimeBehind(line);
            if (!addFileOfSection({path, start, isTemplate}, report)) // it stays in the list, without curves
                m_content.files.push_back({.id = ++ListNum,
                                           .DataFileName = path,
                                           .StartDateTime = start.value_or(0),
                                           .isMissing = true});
            hasFile = true;
        } else if (line.isStartTime()) {
            continue;
        } else if (line.group == u"Curve" && hasFile) {
            // The file named last; this relies on addFileOfSection putting a new file at the end.
            TDataFileRec &file = m_content.files.back();
            if (file.isMissing)
                file.linesAsRead << line.text;
            else
                isGood = m_kind->readCurveLine(line, file, fileMode);
        }
        if (!isGood)
            report.badLines << QString("line %1: %2").arg(line.number).arg(line.key);
    }
    // Last, when the settings, files, annotations and lines are all in place.
    m_view->contentChanged();
    reload();
}

} // namespace datamgmt
