/*
 * Declares a panel that its owner only writes to: three calls push in a control word, a set of
 * live values or the external parameters, and nothing is read back.
 */
#pragma once

#include "engine/calibration/check/livevalues.h"
#include "engine/calibration/windows/fields.h"

class QCheckBox;

namespace engine::calibration {

// What the check window only shows: "Actual Values", "Calibrated Values" and "ECC-ELC".
class ValuesPanel : public QWidget
{
public:
    ValuesPanel();

    void showControlWord(qint64 word);
    void showValues(const LiveValues &values);
    void showExternalControls(const records::TVBExtParam &ext);

private:
    struct External {
        QCheckBox *present;
        // Emptied by show when the control is absent.
        Field *maxCurrent, *maxVoltage, *minVoltage;

        explicit External(const QString &name);
        void show(bool isPresent, float amperes, float highVolts, float lowVolts) const;
    };

    QWidget *externalGrid();

    Field *m_control, *m_Iout, *m_Iin, *m_Vin;
    Field *m_current, *m_voltage, *m_power, *m_resistance, *m_bridgePower;
    // Built by these initialisers, not by the constructor's list. The text becomes the caption and
    // the prefix of the object names.
    External m_ECC{"ECC"}, m_ELC{"ELC"};
    QCheckBox *m_EPC;
};

} // namespace engine::calibration
