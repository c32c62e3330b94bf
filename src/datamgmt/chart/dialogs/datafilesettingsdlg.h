#pragma once

#include "datamgmt/core/content/chartkind.h"
#include "widgets/windows/dialog.h"

#include <QPointer>

class QCheckBox;
class QComboBox;
class QLineEdit;
class QListWidget;
class QSpinBox;

namespace widgets {
class ColorButton;
class FieldChecks;
class RadioGroup;
} // namespace widgets

namespace datamgmt {

// "Data File Settings": which curves of each file are drawn, and how. It edits the files that it is given,
// which are the caller's copy.
class TDataFileSettingsDlg : public widgets::Dialog
{
public:
    enum class Outcome { Ok, Cancel, Remove };

    TDataFileSettingsDlg(const ChartKind &kind, const TChartSettings &settings,
                         std::vector<TDataFileRec> &files, AutoColors &colors, QWidget *parent);

    Outcome run(int file);                   // begins with that file
    int shownFile() const { return m_file; } // the one to be removed

private:
    QWidget *makeCurveFields();
    QWidget *makeTimeFields();
    QWidget *makeCycleFields();

    void showFile(int index);
    void listCurves();
    void showCurve(int index);
    void storeFile();
    void storeCurve();
    void chooseColor();
    void editExtras(QPoint place);
    bool isVoltageInput(int AuxNum) const;
    void RemoveButtonClick();

    const ChartKind &m_kind;
    const TChartSettings &m_settings;
    std::vector<TDataFileRec> &m_files;
    AutoColors &m_colors;
    int m_file = -1;
    int LastCurveIndex = -1; // whose settings the fields show
    bool m_isToRemove = false;

    QComboBox *DataFileComboBox;
    QListWidget *CurvesCheckListBox;
    QWidget *m_curveFields;
    widgets::RadioGroup *m_axis;
    QLineEdit *LegendEdit;
    QComboBox *StyleComboBox, *DataMarkComboBox;
    QCheckBox *DataMarkCheckBox, *PlotNegCheckBox;
    widgets::ColorButton *ColorPanel;
    QSpinBox *WidthSpinEdit;

    // Of the file. A kind of chart has some of them.
    widgets::RadioGroup *MLRadioGroup, *PulseRadioGroup;
    QLineEdit *MLPEdit, *XoffsetEdit;
    QCheckBox *LastDPonlyCheckBox;
    QSpinBox *FadeRateInitSpinEdit, *DCResStepSpinEdit;
    widgets::FieldChecks *m_checks;
};

} // namespace datamgmt
