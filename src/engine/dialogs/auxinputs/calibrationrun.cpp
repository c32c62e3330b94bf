/*
 * Calibrates one auxiliary input from two reference points, driven by a timer so that the program
 * keeps running meanwhile. Each tick looks at CalData.CalStep and either opens the prompt for a
 * point or takes one raw reading. The step goes from AskHigh to ReadHigh, AskLow and ReadLow, then
 * back to Idle. After the last low reading the run stops itself, and finish() checks the two
 * points, fits them and stores the result. Until then the input's parameters stay as they were.
 */
#include "engine/dialogs/auxinputs/calibrationrun.h"

#include "engine/base/events/notices.h"
#include "engine/base/stores/configstores.h"
#include "engine/dialogs/auxinputs/assignments.h"
#include "engine/link/readings/auxinput.h"
#include "engine/link/wire/requests.h"
#include "engine/prompts/calinputform.h"
#include "metrology/auxiliary/inputs.h"
#include "platform/texts/numbers.h"

namespace engine::dialogs {
namespace {

using link::auxinput::Place;
using metrology::ReferencePoint;
using platform::Button;

// Readings per reference point. At one reading each 200 ms, a point takes about 4 seconds when the
// board stays healthy.
constexpr int AvgNum = 20;
constexpr std::chrono::milliseconds readingPeriod{200};

Result<void> checkIdle(int input)
{
    if (isInputIdle(input))
        return {};
    return failure(QString("Aux pos %1 belongs to a channel that is not available. It is NOT calibrated.")
                       .arg(input + 1));
}

// The failures that are left until the input's board is down.
int linkStateOf(int input)
{
    // Links are numbered with the channel controller boards first and the auxiliary boards after
    // them: with 8 controller boards, auxiliary board 0 is link 8.
    return link::BoardLinkState(base::settings().Channel_Controller_Boards + Place(input).board);
}

Result<void> store(int input, const records::VBAiParam &calibrated)
{
    // Checked again here, because the channel may have been put to use while readings were taken
    // or questions were open.
    return checkIdle(input).and_then([&] {
        const Place place(input);
        // The record is changed before its board's file is written; if writing fails the old
        // values go back, so that memory and file stay alike.
        const records::VBAiParam before = std::exchange(place.parameters(), calibrated);
        const Result<void> stored = base::StoreAIDataCfg(place.board);
        if (!stored)
            place.parameters() = before;
        return stored;
    });
}

bool askToSave()
{
    return platform::ask({.text = "Do you want to save new calibration values?",
                          .severity = platform::Severity::Question,
                          .buttons = {Button::Yes, Button::Cancel}})
           == Button::Yes;
}

// Takes its points by value: the run is already Idle here, and another one may overwrite CalData
// while a question is open.
void finish(int input, ReferencePoint high, ReferencePoint low)
{
    const Place place(input);
    if (!metrology::isCalibrated(place.panelParameters()))
        return;
    if (const QString doubt = metrology::doubtAbout(place.parameters(), high.value, low.value);
        !doubt.isEmpty() && !platform::confirmCarefully(doubt + " Calibrate with it all the same?"))
        return base::inform("Calibration cancelled.");
    const auto calibrated = fitted(place.panelParameters(), place.parameters(), high, low);
    if (!base::orWarn(calibrated))
        return;
    // A thermistor's fit is stored without a question; the other kinds need a Yes first.
    const bool isThermistor = place.panelParameters().Kind == records::PanelKind::Thermistor;
    if (!isThermistor && !askToSave())
        return base::inform("Calibration cancelled.");
    if (base::orWarn(store(input, *calibrated)))
        base::inform(isThermistor ? "Calibration complete. Remember to verify."
                                  : "Calibration saved. Remember to verify.");
}

} // namespace

CalibrationRun::CalibrationRun(QWidget &window)
    : m_input(new prompts::TCalInputForm(&window)), CalTimer(new QTimer(this))
{
    setObjectName("CalProgressBar");
    // One step of the bar is one reading, 40 in all, so it stands at 50% when the high point is
    // done.
    setRange(0, 2 * AvgNum);
    hide();
    CalTimer->setObjectName("CalTimer");
    CalTimer->setInterval(readingPeriod);
    CalTimer->callOnTimeout(this, &CalibrationRun::CalTimerTimer);
}

void CalibrationRun::StartAuxCalibration(int input)
{
    if (CalData.CalStep != Step::Idle || !base::orWarn(checkIdle(input)))
        return;
    const records::VBRangeParam &range = Place(input).parameters().RGE;
    // Proposes points at three quarters and one quarter of the range: 0 to 100 gives 75 and 25.
    // The values the operator enters replace them.
    const auto at = [&](float share) { return ReferencePoint{range.low + (range.high - range.low) * share}; };
    CalData = {.CalStep = Step::AskHigh, .AuxChan = input, .high = at(0.75f), .low = at(0.25f)};
    setValue(0);
    show();
    CalTimer->start();
}

// Leaves the input and both points in CalData, which CalTimerTimer() still passes on to finish()
// afterwards.
void CalibrationRun::stop()
{
    CalData.CalStep = Step::Idle;
    CalTimer->stop();
    m_input->hide();
    hide();
}

void CalibrationRun::CalTimerTimer()
{
    switch (CalData.CalStep) {
    case Step::Idle:
        return;
    case Step::AskHigh:
        return ask("HIGH", CalData.high, Step::ReadHigh);
    case Step::ReadHigh:
        if (read(CalData.high))
            CalData.CalStep = Step::AskLow;
        return;
    case Step::AskLow:
        return ask("LOW", CalData.low, Step::ReadLow);
    case Step::ReadLow:
        if (read(CalData.low)) {
            // Has to come before finish(), whose questions would otherwise be open while the timer
            // goes on ticking.
            stop();
            finish(CalData.AuxChan, CalData.high, CalData.low);
        }
    }
}

void CalibrationRun::ask(const char *level, const ReferencePoint &point, Step next)
{
    CalData.readings.clear();
    // Moved on before the prompt opens; the ticks that follow reach read(), which waits until the
    // prompt is gone.
    CalData.CalStep = next;
    setFormat("%p%");
    m_input->ask(QString("Set the %1 value and enter the actual value.").arg(level),
                 platform::formatMask(u"0.00", point.value));
}

// Takes one more reading, once the operator has answered. True when the point is complete.
bool CalibrationRun::read(ReferencePoint &point)
{
    if (m_input->isVisible())
        return false;
    // A cancelled prompt aborts without a reason. Link state 0 aborts too, while other unhealthy
    // states only skip the tick, so the count goes on later.
    if (!m_input->OK || linkStateOf(CalData.AuxChan) == 0) {
        abort(m_input->OK ? " The auxiliary board does not answer." : "");
        return false;
    }
    if (linkStateOf(CalData.AuxChan) != link::LinkRecord::healthy)
        return false; // the reading is an old one
    setFormat("Leave the reference as it is");
    std::vector<double> &readings = CalData.readings;
    readings.push_back(Place(CalData.AuxChan).lastReported());
    setValue(value() + 1);
    if (std::ssize(readings) < AvgNum)
        return false;
    const double sum = std::accumulate(readings.begin(), readings.end(), 0.0);
    // The mean is rounded to a whole raw count, with halves going to the even one: ten readings of
    // 1000 and ten of 1001 give 1000.5, which becomes 1000.
    point = {m_input->Value, std::nearbyint(sum / AvgNum), metrology::driftOf(readings)};
    return true;
}

void CalibrationRun::abort(const QString &reason)
{
    stop();
    base::warn("Calibration aborted." + reason);
}

} // namespace engine::dialogs
