#pragma once

#include "engine/calibration/runs/verificationrun.h"
#include "engine/calibration/windows/runwindow.h"
#include "engine/calibration/windows/uncertaintyform.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

class QProgressBar;

namespace engine::calibration {

// "ISO Verify" of one channel.
class TSimpleVerForm final : public RunWindow
{
public:
    TSimpleVerForm(int VerChan, TUncertaintyForm &uncertainties, QWidget *parent);
    ~TSimpleVerForm() override { dropRun(); }

    void setShunt(const QString &ohms) { m_shunt->setText(ohms); }

private:
    QWidget *settingsColumn();
    QWidget *meterColumn();
    QWidget *resultsColumn();

    bool isVoltage() const { return m_mode->currentIndex() == 1; }
    void refresh() override;
    void ShowModeControls();
    void SetDefaultPoints();
    void recordAsFound();
    void ClearResultGrid();

    // Tells the operator what is missing.
    bool LoadUncertainties(VerRequest &request);
    void start();

    TUncertaintyForm &m_uncertainties;
    Acal m_acal;
    VerResults m_results;

    widgets::Form *m_form;
    QComboBox *m_mode, *m_range;
    widgets::RadioGroup *m_direction;
    Field *m_shunt, *m_address, *m_NPLC, *m_temperature;
    std::array<widgets::NumberField *, 3> m_percents;
    QSpinBox *m_readCount;
    QRadioButton *m_keysight70;
    QLabel *m_acalLabel;
    QProgressBar *m_acalProgress;
    widgets::TableModel *m_resultModel, *m_readings;
    QWidgetList m_idleOnly;
};

} // namespace engine::calibration
