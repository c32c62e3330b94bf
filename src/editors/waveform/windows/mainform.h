#pragma once

#include "editors/waveform/core/testersystem.h"
#include "editors/waveform/windows/editpanel.h"
#include "editors/waveform/windows/leveltable.h"
#include "widgets/windows/openedfile.h"

#include <QMainWindow>

class QTabWidget;

namespace waveform {

class PlotPanel;
class SpecPanel;

// A waveform as table and chart, its file commands, and the panels that change it.
class TMainForm : public QMainWindow, private LevelEditor
{
    Q_OBJECT

public:
    // `path` may name a waveform file to begin with.
    explicit TMainForm(const QString &path = {});

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    // Layout
    QWidget *controls();
    QWidget *summaryBox();
    QWidget *tableArea();
    void showPreferences();

    // The levels on the screen
    void refresh();
    void UpdateSummary();
    void checkSpec();
    void setWhole(LevelTable::Setting setting);
    void tellProblems();

    // LevelEditor
    bool change(const Change &change) override;
    bool changeNumber(const QString &number) override;
    const ProcessedLevels &shownLevels() const override { return m_processed; }
    const SpecTexts &specTexts() const override { return m_specTexts; }
    const TChanSpec &spec() const override { return m_spec; }
    bool askChannel() override;
    bool isVeruZuv() const override { return m_system.isVeruZuv(); }

    // The file commands
    void newFile();
    void open();
    void importSamples();
    void save();
    bool mayDropLevels(const QString &deed, const QString &consequence);
    bool load(const QString &path);
    void fail(int number);
    void startAnew();
    void takeLevels(Levels levels, const QString &path, Merging merging);
    void ConvertNGReports();
    bool prepareSaving();
    bool confirmSpec();
    std::optional<QString> chooseTarget();
    void write(const QString &path);
    void showName(const QString &name); // empty: of no file

    TesterSystem m_system;
    SpecTexts m_specTexts;
    TChanSpec m_spec;            // in force
    Levels m_loaded;             // what the commands work on
    ProcessedLevels m_processed; // what is shown and saved
    QString m_path;              // where to save them, whatever its ending
    widgets::OpenedFile m_opened;
    bool m_modified = false;

    SpecPanel *m_specPanel = nullptr;
    EditPanel *m_editPanel = nullptr;
    PlotPanel *m_plot = nullptr;
    LevelTable *m_table = nullptr;
    std::vector<QLineEdit *> m_summary;
};

} // namespace waveform
