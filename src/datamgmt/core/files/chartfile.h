#pragma once

#include "platform/result.h"
#include "platform/time/moment.h"

#include <QStringList>

#include <optional>
#include <vector>

// The text of chart files (QCF) and templates (QCT): a short head, and a section for each window.
namespace datamgmt {

enum class SaveMode { Chart = 1, Template = 2 };

// "\t\tKey\tvalue", also with a number before the value ("Width\t3\t1") and one behind it.
struct SectionLine {
    QString text;       // the whole line
    QString group;      // "Chart settings", "Curve", "Annotation", "ChartLine"
    QString key;        // empty in the line that begins the group
    QStringList fields; // behind the key
    int number = 0;     // of the line in the file, for messages

    // From 0. Beyond the last field it is the last one.
    QString field(int index) const;
    // Of a line of an array ("AUXDataWidth\t3\t1"): its element from 0, if there are `count`.
    std::optional<size_t> element(size_t count) const;
    // What tells a data file from another one of the same name. It stands behind the name; older charts have
    // none.
    bool isStartTime() const;
};

struct Section {
    QString kind; // "Time Chart"
    int number = 0;
    std::vector<SectionLine> lines;

    std::optional<platform::DateTime> startTimeBehind(const SectionLine &fileName) const;
};

class SectionWriter
{
public:
    SectionWriter(const QString &kind, int number);

    void group(const QString &name, int number = 0); // 0: none
    // Tabs and line breaks become blanks.
    void key(const QString &key, const QString &value);
    void key(const QString &key, int number, const QString &value);
    void key(const QString &key, int number, const QString &value, int part);
    void startTime(platform::DateTime start); // unless it isn't known
    void lineAsRead(const QString &line) { m_lines << line; }

    QStringList lines() const { return m_lines + QStringList{QString()}; }

private:
    QStringList m_lines;
};

struct ChartFile {
    std::vector<Section> sections;
    QStringList badLines; // "line 12", for messages
};
Result<ChartFile> readChartFile(const QString &path, SaveMode mode);
// Replaces the whole file at once, or leaves it as it was.
Result<void> writeChartFile(const QString &path, SaveMode mode, const std::vector<QStringList> &sections);

} // namespace datamgmt
