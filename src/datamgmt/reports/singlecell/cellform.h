#pragma once

#include "datamgmt/frame/shell.h"
#include "datamgmt/reports/celltest/settingsviews.h"
#include "datamgmt/reports/celltest/testedcells.h"
#include "datamgmt/reports/singlecell/cellsettings.h"
#include "widgets/windows/dialog.h"

class QLineEdit;

namespace datamgmt {

// The settings of "KVEL Report 010". It stays open after printing.
class TKVELReport010 : public widgets::Dialog
{
public:
    TKVELReport010(Shell &shell, QWidget *parent);

    bool InitReport(const QString &file); // false when it can't be read

private:
    QWidget *makeFileGroup();
    QWidget *makeInputGroup();
    bool readHead();
    void showFile();
    void showSettings();
    void takeEntries();
    void LogoEditClick();
    void SaveBtnClick();
    void OpenBtnClick();
    void PrnBtnClick();
    bool checkLogo();

    SettingsFile settingsFile() const { return {"Rep010", m_shell.GeneralSettings.ChartsPath}; }

    Shell &m_shell;
    CellSettings m_settings;
    std::optional<TestedCells> m_tested;

    QLabel *m_channel, *m_systemID, *m_fileName, *m_resistor;
    QLineEdit *m_title1, *m_title2, *m_serial, *m_logo;
    QTableView *m_VCOGrid, *m_scaleGrid;
};

} // namespace datamgmt
