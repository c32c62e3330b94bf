#pragma once

#include "engine/calibration/check/limits.h"
#include "engine/calibration/windows/fields.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

class QGridLayout;

namespace engine::calibration {

// "Channel Specifications" and "Global AUX monitoring". Nothing that is typed here reaches the channel's
// record before enterInto.
class SpecsPanel : public QWidget
{
public:
    explicit SpecsPanel(QWidget *buttons);

    void ShowChannelSpecs(int channel);
    void ShowSpecEdits(); // but for limits that were typed
    void showMonitoredValue();
    void ApplyEditPermission(bool granted);
    bool ignoresSafeties() const { return m_ignoreSafeties->isChecked(); }

    // Whether something was typed since the channel was shown.
    bool isChanged() const;
    // False after the refusal of a limit that is not the record's.
    bool checkTypedLimits();
    // Only what is shown.
    void enterInto(records::TVBChParm &channel) const;

private:
    struct LimitField {
        Limit limit;
        Field *field;
    };
    using Pair = std::array<Field *, 2>; // charge, discharge

    QWidget *specGrid();
    QWidgetList addRow(const QString &caption, QWidget *charge, QWidget *discharge);
    Pair addDisplays(const QString &caption, const QString &name, QWidgetList *wholeRow = nullptr);
    void addLimits(const QString &caption, const QString &name, float records::CdParm::*field);
    QWidget *options();
    QWidget *monitoring();

    bool check(const LimitField &entry);
    std::array<int, 3> spunValues() const;
    void showRanges();
    void showAuxInputs();
    void askTemperatureSafety();
    void askMonitoredInput();

    int m_channel = 0;
    QGridLayout *m_grid;
    std::array<Pair, 4> m_fullScales;       // ranges 1 to 4
    std::array<QWidgetList, 3> m_rangeRows; // ranges 1 to 3
    Pair m_voltages, m_supplies, m_bridgePowers;
    std::vector<LimitField> m_limits;
    std::array<QSpinBox *, 2> m_usefulPercents;
    QWidgetList m_usefulRow;
    widgets::Form *m_options;
    QSpinBox *m_controlDelay;
    QCheckBox *m_switchTime, *m_slowChannel, *m_ignoreSafeties;
    std::array<int, 3> m_shownValues{}; // of the spin boxes
    Field *m_temperatureInput, *m_maxTemperature, *m_monitoredInput, *m_monitoredValue;
};

} // namespace engine::calibration
