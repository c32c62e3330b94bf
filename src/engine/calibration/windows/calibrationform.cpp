/*
 * Carries out the window's commands: starting runs, saving what they found, and leaving or
 * switching direction without losing it unasked. Runs are given the sheet, whose new values wait
 * there until save() writes them to the channel's record or to the processor, depending on the
 * mode. Closing and changing direction both pass through settleNewValues(). The window may be
 * destroyed while a question is open, so a QPointer is checked before any member is used again.
 */
#include "engine/calibration/windows/calibrationform.h"

#include "engine/base/events/notices.h"
#include "engine/base/state/shared.h"
#include "engine/calibration/channel/recordchange.h"
#include "engine/calibration/runs/dspicrun.h"
#include "engine/calibration/runs/servicecode.h"
#include "platform/texts/numbers.h"

#include <QPointer>

// The commands of the calibration window.
namespace engine::calibration {

void TZiraziVuzForm::reject()
{
    m_uncertainties.closeWithVerification();
    RunWindow::reject();
}

void TZiraziVuzForm::LoadCalGrid()
{
    // Empties the new values without asking, so callers have either saved them or settled them
    // with the operator first.
    m_sheet.direction = directionOf(*m_direction);
    m_sheet.newValues = {};
    m_grid->refresh();
}

bool TZiraziVuzForm::savesToProcessor() const
{
    return mode() == CalMode::dsPIC && canAdjustAuxProcessors();
}

bool TZiraziVuzForm::savesAllNewValues() const
{
    // With auxiliary processors, Voltage mode stores only its own two rows. A new value for a
    // current constant then makes this function return false, as it does in dsPIC mode, where only
    // the rows from vsense on are saved.
    const bool ofVoltageOnly = mode() == CalMode::Voltage && hasAuxProcessors();
    const int first = savesToProcessor() ? CalRow::vsense : CalRow::voltage;
    const int last = savesToProcessor() ? CalRow::last
                     : ofVoltageOnly    ? CalRow::voltage + 1
                                        : CalRow::lastConstant;
    for (int row = CalRow::voltage; row <= CalRow::last; ++row) {
        if (!m_sheet.newValues[row].isEmpty() && (row < first || row > last))
            return false;
    }
    return true;
}

bool TZiraziVuzForm::settleNewValues()
{
    using platform::Button;
    if (std::ranges::all_of(m_sheet.newValues, &QString::isEmpty))
        return true;
    const QString direction = m_sheet.direction == Direction::Charge ? "Charge" : "Discharge";
    const QPointer stillThere(this);
    const Button answer = platform::ask(
        {.text = "Save the new values" + (m_direction->isHidden() ? QString() : " for " + direction) + '?',
         .severity = platform::Severity::Question,
         .buttons = {Button::Yes, Button::No, Button::Cancel}});
    // No gives true, since the values may be dropped. Cancel and a destroyed window give false.
    if (!stillThere || answer != Button::Yes)
        return stillThere && answer == Button::No;
    if (savesAllNewValues())
        return save();
    base::warn("Nothing was saved, since the mode \"" + m_mode->currentText()
               + "\" leaves out some of the new values. Choose the mode in which they were measured, and "
                 "save them there.");
    return false;
}

void TZiraziVuzForm::changeDirection()
{
    // Also ends the call that restoring the old choice below may set off, because both directions
    // are then equal again.
    if (directionOf(*m_direction) == m_sheet.direction)
        return;
    const QPointer stillThere(this);
    if (settleNewValues())
        LoadCalGrid();
    else if (stillThere)
        m_direction->setCurrent(int(m_sheet.direction));
}

CalRequest TZiraziVuzForm::request(double shuntOhms) const
{
    return {.mode = mode(),
            .range = rangeOf(*m_range),
            .percents = {double(m_low->value()), double(m_high->value())},
            .control = m_constantCurrent->isChecked() ? Control::ConstantCurrent : Control::ConstantOutput,
            .shuntOhms = shuntOhms,
            .meterAddress = usesMeter() ? std::optional(m_address->text()) : std::nullopt,
            .meterHasSecondDisplay = m_agilent->isChecked()};
}

void TZiraziVuzForm::start()
{
    // Text that is no number becomes 0 and is refused like a negative value.
    const double shuntOhms = platform::parseFloat(m_shunt->text()).value_or(0);
    if (shuntOhms <= 0) {
        m_shunt->setFocus();
        return platform::notify({"Illegal shunt value."});
    }
    if (!base::orWarn(checkCanTake(m_sheet.channel)))
        return;
    // Relies on the order of CalMode: both processor modes come last, so a new mode for the
    // channel belongs before dsPIC.
    if (mode() < CalMode::dsPIC)
        return begin(std::make_unique<TwoPointRun>(m_station, m_sheet, m_processor, request(shuntOhms)));
    if (!canAdjustAuxProcessors())
        return platform::notify(
            {"On this system type the dsPIC can be read with Get, but not calibrated or verified."});
    begin(std::make_unique<DsPicRun>(
        m_station, m_sheet, m_processor, request(shuntOhms), [this](const QString &found) {
            // The entry field doubles as the display of the result. Read-only, it is ignored by
            // enterServiceCode() until showModeControls() resets it. The callback uses this
            // window, whose destructor drops the run first.
            m_verify->setEchoMode(QLineEdit::Normal);
            m_verify->setReadOnly(true);
            m_verify->setText(found);
            m_verify->setMinimumWidth(fontMetrics().horizontalAdvance(found + "00"));
            m_verify->show();
        }));
}

void TZiraziVuzForm::calibrateDac()
{
    // Unchecked before the request is made, so that the run gets constant output. The shunt of 1
    // means that none is considered.
    m_constantCurrent->setChecked(false);
    if (base::orWarn(checkCanTake(m_sheet.channel)))
        begin(std::make_unique<DacRun>(m_station, m_sheet, request(1)));
}

bool TZiraziVuzForm::mayStore() const
{
    // A missing or unreadable file counts as an empty one, so saving does not fail for that
    // reason.
    const auto ini = platform::IniFile::load(base::systemFile(u"System.ini")).value_or(platform::IniFile());
    const QStringList beyond = m_sheet.beyondLimits(metrology::constantLimitsIn(ini));
    return beyond.isEmpty()
           || platform::confirmCarefully(metrology::beyondLimitsText(beyond) + "\n\nSave them all the same?");
}

bool TZiraziVuzForm::save()
{
    if (savesToProcessor()) {
        // The two belong together, so one alone is not saved. The grid is reloaded only on
        // success; after a failure the new values stay for another try.
        const QString scalar = m_sheet.newValues[CalRow::vsense],
                      offset = m_sheet.newValues[CalRow::vsense + 1];
        return !scalar.isEmpty() && !offset.isEmpty()
               && tellOfProcessor(m_processor.saveVsense(scalar, offset).map([this] { LoadCalGrid(); }));
    }
    const QPointer stillThere(this);
    // The order matters: mayStore() may ask, and only a window that is still there may touch its
    // sheet.
    if (!mayStore() || !stillThere || !base::orWarn(m_sheet.store(mode() == CalMode::Voltage)))
        return false;
    LoadCalGrid();
    // The values are already stored, so trouble in sending them is reported but does not turn the
    // save into a failure.
    base::orWarn(sendToBoards({m_sheet.channel}));
    return true;
}

bool TZiraziVuzForm::tellOfProcessor(const Result<void> &saved)
{
    refresh();
    if (!base::orWarn(saved))
        return false;
    platform::notify({"Etherconfig saved"});
    return true;
}

void TZiraziVuzForm::enterServiceCode()
{
    const QPointer stillThere(this);
    // The window is checked again after the code has been tested, and before isBusy() uses it.
    if (m_verify->isReadOnly() || !isMonthlyServiceCode(m_verify->text()) || !stillThere || isBusy())
        return;
    m_verify->clear();
    m_station.readings.stop();
    m_station.meter.close();
    m_uncertainties.ask();
}

} // namespace engine::calibration
