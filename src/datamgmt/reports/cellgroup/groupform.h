/*
 * Declares the dialog in which a group of tested cells is described before its report is printed.
 * The caller constructs it and then fills it through InitReport or openSettings. The private
 * methods share m_settings, which holds the entries, and m_tested, which holds what the data files
 * told, and the widgets show or edit these.
 */
#pragma once

#include "datamgmt/frame/shell.h"
#include "datamgmt/reports/cellgroup/groupsettings.h"
#include "datamgmt/reports/celltest/settingsviews.h"
#include "datamgmt/reports/celltest/testedcells.h"
#include "widgets/windows/dialog.h"

class QCheckBox;
class QPlainTextEdit;
class QLineEdit;
class QSpinBox;

namespace datamgmt {

struct GroupReport;

// The settings of "KVEL Report 009". It stays open after printing.
class TKVELReport009 : public widgets::Dialog
{
public:
    TKVELReport009(Shell &shell, bool UseDataFilePositiveMass, QWidget *parent);

    bool InitReport(const QStringList &files); // false when none can be read
    bool openSettings();                       // asks for the file; false when nothing was opened

private:
    QTableView *makeCommonGrid();
    QTableView *makeCellGrid();
    QWidget *makeOptions();
    void CommonGridClick(int row);
    void chooseDate(int row);
    void chooseImage();
    bool storeCommon(int row, const QString &text);
    bool storeCell(int row, int column, const QString &text);

    std::optional<TestedCells> readHeads(const QStringList &files);
    QString massText(const TestedCell &cell) const;
    void readCells();
    void showSettings();
    void takeEntries();
    void showPrecision();

    void SaveBtnClick();
    void PrnBtnClick();
    bool CheckLogo() const;
    std::optional<GroupReport> makeReport();

    // Made anew for each use, so a changed ChartsPath counts from the next saving or opening on.
    SettingsFile settingsFile() const { return {"Rep009", m_shell.GeneralSettings.ChartsPath}; }

    // Only referred to, so the shell has to outlive the dialog.
    Shell &m_shell;
    const bool UseDataFilePositiveMass;
    GroupSettings m_settings;
    // Must have as many entries as m_settings.cells.
    std::vector<TestedCell> m_tested; // by cell

    QTableView *m_commonGrid, *m_cellGrid, *m_VCOGrid, *m_scaleGrid;
    QPlainTextEdit *m_notes;
    QLineEdit *m_exclusions;
    QCheckBox *m_usesPrecision;
    QSpinBox *m_precision;
    QLabel *m_sample;
};

} // namespace datamgmt
