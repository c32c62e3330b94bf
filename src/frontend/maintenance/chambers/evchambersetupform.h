/*
 * Declares the dialog that works on the output of one chamber at a time. Actions that need a
 * voltage span share the Command signature, so commandButton can be given any of them as a member
 * pointer; stop needs no span and has the shape that run takes.
 */
#pragma once

#include "frontend/maintenance/chambers/analogoutput.h"
#include "platform/result.h"
#include "widgets/fields/form.h"
#include "widgets/windows/dialog.h"

class QButtonGroup;
class QLineEdit;

namespace controls {
class SpinEditX;
}

namespace frontend {

// Calibrates and sets the analog output of a chamber of type 18 that no test uses.
class EVChamberSetupForm : public widgets::Dialog
{
    Q_OBJECT

public:
    explicit EVChamberSetupForm(QWidget *parent = nullptr);

private:
    struct Span {
        double lower, upper;

        // Gives the place of a value within the span: from -5 to 5, the value 2.5 gives 0.75, and
        // valueAt(0.75) leads back to 2.5. The two ends must differ, since their distance is the
        // divisor.
        double fractionOf(double value) const { return (value - lower) / (upper - lower); }
        double valueAt(double fraction) const { return lower + fraction * (upper - lower); }
    };
    using Command = Result<void> (EVChamberSetupForm::*)(int chamber, Span volts);

    QPushButton *commandButton(const QString &name, const QString &caption, Command command);
    void run(const std::function<Result<void>(int chamber)> &command);
    Result<Span> volts() const;
    void chooseChamber();
    void loadChamber();
    void noteSaved();
    QString unsaved() const;
    Result<Span> temperatures() const;

    Result<void> calibrate(int chamber, Span volts);
    Result<void> save(int chamber, Span volts);
    Result<void> setVoltage(int chamber, Span volts);
    Result<void> setTemperature(int chamber, Span volts);
    Result<void> stop(int chamber);

    controls::SpinEditX *m_chamber;
    QButtonGroup *m_upper, *m_lower; // a button's id is the size of its voltage
    widgets::NumberField *m_tMax, *m_tMin, *m_setVolts, *m_setTemperature;
    OutputCalibration m_calibration, m_savedCalibration;
    int m_shown = 1;
    QString m_savedTMax, m_savedTMin;
};

} // namespace frontend
