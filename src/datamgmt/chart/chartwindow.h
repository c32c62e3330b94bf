#pragma once

#include "datamgmt/chart/view/chartview.h"
#include "datamgmt/frame/backgroundwork.h"
#include "datamgmt/frame/childwindow.h"

#include <set>

namespace datamgmt {

class LoadingNote;

// A window with a chart of several data files. What the kinds do differently is in their ChartKind; one with
// commands of its own derives from this.
class ChartWindow : public ChildWindow
{
    Q_OBJECT

public:
    ChartWindow(Shell &shell, std::unique_ptr<const ChartKind> kind);

    Result<void> AddFile(const QString &path) override;
    void addStandardFile() override;
    QStringList fileNames() const override;
    Result<QString> locateFile(int index) override;
    void refresh(bool isAutomatic = false) override;
    bool isLoading() const override { return m_loadIsAsked || m_loads.isBusy(); }
    bool isPlacing() const override { return m_view->isBusy(); }
    void paint(QPainter &painter, const QRect &target, QSize page) override;

    // For the groups of commands. Whoever changes the content tells the view, and reloads when other points
    // may follow from it.
    const ChartKind &chartKind() const { return *m_kind; }
    ChartContent &content() { return m_content; }
    ChartView &view() { return *m_view; }
    AutoColors &colors() { return m_colors; }
    void reload() { refresh(); }

protected:
    void sortFiles(const FileOrder &order) override;
    void writeSection(SectionWriter &writer, SaveMode mode) const override;
    platform::DateTime startOfLastFile() const override;
    void readSection(const Section &section, SaveMode mode, const QString &templateName,
                     OpeningReport &report) override;

private:
    void addRecordOf(const QString &path, formats::TReadDataFile &reader);

    // loading.cpp
    void dropUnfittingCurves();
    void startLoad(bool isAutomatic);
    void fileHasMoved(int id, const QString &place);
    PlotPtr withLost(const Plot &plot, const std::set<int> &files) const;
    void takeOutcome(LoadOutcome outcome, bool isAutomatic);
    void offerNewInputs(TDataFileRec &file);

    const std::unique_ptr<const ChartKind> m_kind;
    ChartContent m_content;
    AutoColors m_colors;
    int ListNum = 0; // of files that were ever added
    ChartView *m_view;
    LoadingNote *m_loadingNote;
    std::set<int> m_toldProblems; // files whose failure an automatic refresh has told
    std::set<QString> m_toldDamages;
    PlotPtr m_lastPlot = std::make_shared<Plot>(); // of the last load that was finished

    std::shared_ptr<ChartReader> m_reader; // belongs to the thread while a load runs
    BackgroundWork<LoadOutcome> m_loads;
    bool m_loadIsAsked = false;
};

} // namespace datamgmt
