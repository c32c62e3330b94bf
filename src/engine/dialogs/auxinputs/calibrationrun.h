#pragma once

#include "metrology/auxiliary/twopointfit.h"

#include <QProgressBar>
#include <QTimer>

namespace engine::prompts {
class TCalInputForm;
}

namespace engine::dialogs {

// Calibrates one input at a time: asks for a high and a low reference value, averages the raw readings at
// each, and stores the fit. It is the progress bar that shows meanwhile.
class CalibrationRun : public QProgressBar
{
public:
    explicit CalibrationRun(QWidget &window);

    // Ignored while one runs.
    void StartAuxCalibration(int input);
    // Without a word.
    void stop();

private:
    enum class Step { Idle, AskHigh, ReadHigh, AskLow, ReadLow };

    struct TAuxCalData {
        Step CalStep = Step::Idle;
        int AuxChan = 0;
        metrology::ReferencePoint high, low;
        std::vector<double> readings; // of the present point
    };

    void CalTimerTimer();
    void ask(const char *level, const metrology::ReferencePoint &point, Step next);
    bool read(metrology::ReferencePoint &point);
    void abort(const QString &reason = {});

    prompts::TCalInputForm *m_input;
    QTimer *CalTimer;
    TAuxCalData CalData;
};

} // namespace engine::dialogs
