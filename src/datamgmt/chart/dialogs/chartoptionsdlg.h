#pragma once

#include "datamgmt/core/content/chartkind.h"
#include "widgets/windows/dialog.h"

class QCheckBox;
class QLineEdit;
class QSlider;

namespace widgets {
class FieldChecks;
}

namespace datamgmt {

class AxisGroup;
class XAxisPart;

// "Chart Options": axes, titles and legend of a chart. OK stores into what it was given.
class TChartOptionsDlg : public widgets::Dialog
{
public:
    TChartOptionsDlg(const ChartKind &kind, TChartSettings &settings, bool &FRAmode, QWidget *parent);

private:
    QWidget *makeAxisPage();
    QWidget *makeAxisGeneral();
    QWidget *makeAxisPositions();
    QWidget *makeTitlePage();
    QWidget *makeTitle(const QString &name, QLineEdit *edit, printing::TFont &font);
    void followX();
    bool checkLimits();
    void store();

    const ChartKind &m_kind;
    TChartSettings m_edited;
    widgets::FieldChecks *const m_checks;
    std::array<AxisGroup *, YAxisCount + 1> m_axes{}; // X is the last
    XAxisPart *m_XPart = nullptr;
    std::array<QSlider *, YAxisCount> m_positions{};
    QCheckBox *NegDisCheckBox, *PlotSpecCheckBox, *InclProcNameCB, *InclProcDescCB, *AxisUseCusPosCB;
    std::array<QRadioButton *, 3> m_bases{}; // mass, area, volume
    QLineEdit *TitleEdit, *FootEdit;
};

} // namespace datamgmt
