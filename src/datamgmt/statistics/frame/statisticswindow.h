#pragma once

#include "datamgmt/frame/backgroundwork.h"
#include "datamgmt/frame/childwindow.h"
#include "datamgmt/statistics/core/grid.h"
#include "datamgmt/statistics/core/header.h"
#include "datamgmt/statistics/core/keptfiles.h"
#include "platform/time/moment.h"

#include <set>

class QLabel;
class QTableView;

namespace datamgmt {

class OptionsPart;

// What a kind of statistics window brings beside its functions.
struct StatisticsKind {
    const char *sectionName; // heads its sections in chart files
    const char *caption, *openedCaption;
    const char *printTitle;
    std::span<const HeaderLine> headerLines; // in the order of text files
    int titleWidth = 3; // of the first column on a page with other windows, in columns of numbers
};

// What a refresh brings.
struct Statistics {
    GridPtr grid = std::make_shared<StatisticsGrid>();
    StatisticsHeader header;
    std::vector<FileProblem> problems;
};

// A window with a grid of numbers from several data files, and their summary. A derived class says how they
// are read, and has settings of its own.
class StatisticsWindow : public ChildWindow
{
    Q_OBJECT

public:
    Result<void> AddFile(const QString &path) override;
    void addStandardFile() override;
    QStringList fileNames() const override;
    Result<QString> locateFile(int index) override;
    void refresh(bool isAutomatic = false) override;
    bool isLoading() const override { return m_loadIsAsked || m_loads.isBusy(); }
    void paint(QPainter &painter, const QRect &target, QSize page) override;

    const Statistics &statistics() const { return m_statistics; }

protected:
    // Keeps a reference to the settings of the derived class, which are made later.
    StatisticsWindow(Shell &shell, const StatisticsKind &kind, StatisticsSettings &settings);

    // Runs on a thread of its own, with its copy of the settings. Files that aren't there are left out.
    using Calculation = std::function<Statistics(const std::vector<DataFilePlace> &, const WorkTicket &)>;
    virtual Calculation newCalculation() = 0;
    // "Chart settings" in a chart file, behind the place of the window. False for a value that can't be read.
    virtual void writeSettings(SectionWriter &writer) const = 0;
    virtual bool readSetting(const QString &key, const QString &value) = 0;
    virtual OptionsPart *newOptionsPart() = 0; // for the options dialog, which takes it over
    // The start of its first test. Fails with a sentence for what is no data file of this window.
    virtual Result<platform::DateTime> checkFile(const QString &path);

    QString openedCaption() const override { return m_kind.openedCaption; }

    void sortFiles(const FileOrder &order) override;
    void writeSection(SectionWriter &writer, SaveMode mode) const override;
    platform::DateTime startOfLastFile() const override;
    void readSection(const Section &section, SaveMode mode, const QString &templateName,
                     OpeningReport &report) override;

private:
    struct DataFile {
        int id;
        QString DataFileName;
        platform::DateTime StartDateTime = 0;
        bool isMissing = false; // since the chart was opened, of which the user knows
    };

    QWidget *makeHeader();
    void makeMenus();
    void Options2Click();
    std::vector<HeaderText> headerTexts(const char *HeaderLine::*caption) const;

    // loading.cpp
    void startLoad(bool isAutomatic);
    void fileHasMoved(int id, const QString &place);
    void takeOutcome(Statistics statistics, bool isAutomatic);

    // output.cpp
    void Copytoclipboard1Click();
    void Saveastext1Click();
    void Print2Click();

    const StatisticsKind m_kind;
    StatisticsSettings &m_settings;
    std::vector<DataFile> m_files;
    int ListNum = 0; // of files that were ever added
    Statistics m_statistics;
    QTableView *m_grid;
    std::vector<QLabel *> m_labels; // of the header lines

    std::set<int> m_toldProblems; // files whose failure an automatic refresh has told
    BackgroundWork<Statistics> m_loads;
    bool m_loadIsAsked = false;
};

} // namespace datamgmt
