#include "datamgmt/statistics/frame/statisticswindow.h"

namespace datamgmt {

void StatisticsWindow::writeSection(SectionWriter &writer, SaveMode mode) const
{
    writeSettings(writer);
    const size_t fileCount =
        std::min<size_t>(m_files.size(), mode == SaveMode::Template ? 1 : m_files.size());
    for (size_t i = 0; i < fileCount; ++i) {
        writer.group("Curve", int(i + 1));
        writer.key("DataFileName", mode == SaveMode::Template ? "TEMPLATE" : m_files[i].DataFileName);
        if (mode == SaveMode::Chart)
            writer.startTime(m_files[i].StartDateTime);
    }
    if (fileCount == 0)
        return;
    const KeyTable<TColumnSettings> keys = columnKeys(m_settings.kinds, mode);
    for (size_t i = 0; i < m_settings.ColumnSettings.size(); ++i)
        keys.write(writer, m_settings.ColumnSettings[i], {}, int(i + 1));
}

platform::DateTime StatisticsWindow::startOfLastFile() const
{
    return m_files.back().StartDateTime;
}

void StatisticsWindow::readSection(const Section &section, SaveMode, const QString &templateName,
                                   OpeningReport &report)
{
    SaveMode fileMode = SaveMode::Chart;
    for (const SectionLine &line : section.lines) {
        bool isGood = true;
        if (line.group == u"Chart settings" && !line.key.isEmpty()) {
            isGood = !line.fields.isEmpty() && readSetting(line.key, line.field(0));
        } else if (line.group == u"Curve" && line.key == u"DataFileName") {
            const bool isTemplate = line.field(0).compare(u"TEMPLATE", Qt::CaseInsensitive) == 0;
            fileMode = isTemplate ? SaveMode::Template : SaveMode::Chart;
            const QString path = isTemplate ? templateName : line.field(0);
            const auto start = section.startTimeBehind(line);
            // It stays in the list, and is read once it is there again.
            if (!addFileOfSection({path, start, isTemplate}, report))
                m_files.push_back({++ListNum, path, start.value_or(0), true});
        } else if (line.isStartTime()) {
            continue;
        } else if (line.group == u"Curve" && !line.key.isEmpty()) {
            std::vector<TColumnSettings> &columns = m_settings.ColumnSettings;
            const std::optional<size_t> column = line.element(columns.size());
            isGood = column
                     && columnKeys(m_settings.kinds, fileMode).read(line.key, line.field(1), columns[*column])
                            != KeyTable<TColumnSettings>::Bad;
        }
        if (!isGood)
            report.badLines << QString("line %1: %2").arg(line.number).arg(line.key);
    }
    refresh();
}

} // namespace datamgmt
