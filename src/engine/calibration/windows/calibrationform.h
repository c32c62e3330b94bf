#pragma once

#include "engine/calibration/runs/calibrationruns.h"
#include "engine/calibration/windows/calgrid.h"
#include "engine/calibration/windows/runwindow.h"
#include "engine/calibration/windows/uncertaintyform.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

namespace engine::calibration {

// "Simple Calibration" of one channel.
class TZiraziVuzForm final : public RunWindow
{
public:
    // What the operator enters for a verification stays in `entries`.
    TZiraziVuzForm(int CalChan, UncertaintyEntries &entries);
    ~TZiraziVuzForm() override { dropRun(); }

    void reject() override;

private:
    QWidget *settingsColumn();
    QWidget *meterGroup();
    QWidget *readingsColumn();
    void setUpReadings();

    CalMode mode() const { return CalMode(m_mode->currentData().toInt()); }
    bool watchesProcessor() const;
    bool usesMeter() const { return !m_manual->isChecked(); }
    QString readingCell(int row) const;
    void refresh() override;
    bool hasOpenChild() const override { return m_uncertainties.isVerifying(); }
    void showModeControls();
    void setDefaultPoints();
    void LoadCalGrid();
    bool mayClose() override { return settleNewValues(); }
    // Offers to save them. False: they stay.
    bool settleNewValues();
    void changeDirection();
    bool savesToProcessor() const;
    // A save empties all of them, but with auxiliary processors some modes store their own only.
    bool savesAllNewValues() const;

    CalRequest request(double shuntOhms) const;
    void start();
    void calibrateDac();
    bool save();
    bool mayStore() const;
    bool tellOfProcessor(const Result<void> &saved);
    void enterServiceCode();

    CalSheet m_sheet;
    AuxProcessor m_processor;
    QStringList m_adjustTexts; // as heard or typed
    TUncertaintyForm m_uncertainties;

    QWidget *m_settings;
    widgets::Form *m_form;
    QComboBox *m_mode, *m_range;
    widgets::RadioGroup *m_direction;
    QWidget *m_shuntRow, *m_meterGroup;
    Field *m_shunt, *m_address, *m_verify;
    QRadioButton *m_manual, *m_agilent;
    QSpinBox *m_high, *m_low, *m_averageTime;
    QPushButton *m_constantCurrent, *m_calDac;
    CalGrid *m_grid;
    widgets::TableModel *m_readings;
    QWidgetList m_idleOnly;
};

} // namespace engine::calibration
