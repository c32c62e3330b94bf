/*
 * Paints the state of a Firing: a round lamp, a column of rows for the states, and the readings of
 * the last pulse. The constructor builds the widgets once, and display() then refreshes them from
 * the Firing it is given. Between two calls the panel remembers nothing of the Firing, just the
 * phase of the flashing.
 */
#include "engine/dialogs/firing/statuspanel.h"

#include "platform/texts/numbers.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

#include <QBoxLayout>

namespace engine::dialogs::firing {
namespace {

using namespace widgets;

// A row's place here is compared with the number of the firing's state, so the order must follow
// that of the states. The last text gives way to the controller's error text while there is one.
constexpr const char *rowTexts[] = {
    "Idle", "Setting PS", "Waiting to start", "Armed", "Firing in progress", "Firing complete", "Problem"};
constexpr int problemRow = 6;
constexpr int lampSize = 28;

// A progress bar made of a gradient: two stops 0.001 apart give a sharp edge, so a share of 0.5 is
// red up to 0.5 and white from 0.501. The clamp to 0.001 and 0.998 keeps both stops strictly
// between 0 and 1, and in rising order, for a share of 0 or 1 as well.
QString barGround(double share)
{
    constexpr double edge = 0.001;
    const double end = std::clamp(share, edge, 1 - 2 * edge);
    return QString("qlineargradient(x1:0, y1:0, x2:1, y2:0, stop:0 red, stop:%1 red, stop:%2 white, stop:1 "
                   "white)")
        .arg(end)
        .arg(end + edge);
}

QLineEdit *reading(const QString &name)
{
    QLineEdit *field = readOnlyField(name);
    field->setFixedWidth(field->fontMetrics().horizontalAdvance("  000000000 ms  "));
    return field;
}

} // namespace

StatusPanel::StatusPanel()
{
    m_lamp = label("FireButtonLamp");
    m_lamp->setFixedSize(lampSize, lampSize);
    m_lamp->setToolTip("Red while the fire button is pressed");

    auto *states = new QVBoxLayout;
    states->setSpacing(1);
    for (const char *text : rowTexts) {
        // The name is made before the row is appended, so the names run from StatusRow0 to
        // StatusRow6.
        QLabel *row = m_rows.emplace_back(label(QString("StatusRow%1").arg(m_rows.size()), text));
        row->setAlignment(Qt::AlignCenter);
        row->setMinimumWidth(fontMetrics().horizontalAdvance("    Pulse complete error    "));
        states->addWidget(row);
    }

    auto *form = new Form;
    m_voltage = form->add("Voltage", reading("ActualVoltage"));
    m_current = form->add("Current", reading("ActualCurrent"));
    m_time = form->add("Time", reading("ActualTime"));
    m_actualPulse = group("Actual pulse", form);
    QSizePolicy policy = m_actualPulse->sizePolicy();
    // The hidden group keeps its space, so the panel doesn't jump when a pulse arrives or goes.
    policy.setRetainSizeWhenHidden(true);
    m_actualPulse->setSizePolicy(policy);

    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_lamp, 0, Qt::AlignTop);
    layout->addLayout(states, 1);
    layout->addWidget(m_actualPulse, 0, Qt::AlignTop);
}

void StatusPanel::display(const Firing &firing)
{
    const ControllerReply &reply = firing.rig.controller.reply();
    // Flips once for each call, so the armed row flashes at the pace at which display() is called.
    FlashON = !FlashON;
    m_lamp->setStyleSheet(QString("QLabel { border: 1px solid black; border-radius: %1px; background: %2 }")
                              .arg(lampSize / 2)
                              .arg(reply.fire_push_button ? "red" : "lime"));
    for (int row = 0; row < std::ssize(m_rows); ++row)
        m_rows[row]->setStyleSheet("color: black; padding: 2px; background: " + groundOf(row, firing));
    m_rows[problemRow]->setText(reply.errorText().isEmpty() ? rowTexts[problemRow] : reply.errorText());

    m_actualPulse->setVisible(firing.result().has_value());
    if (const auto &pulse = firing.result()) {
        m_voltage->setText(platform::formatFixed(pulse->PS_volts, 2) + " V");
        m_current->setText(platform::formatFixed(pulse->PS_amps, 2) + " A");
        // fire_PW counts tenths of a millisecond: 5000 is shown as 500 ms.
        m_time->setText(QString("%1 ms").arg(pulse->fire_PW / 10));
    }
}

// The tests go by priority. An error text makes the problem row red and the others white, whatever
// the state is. A controller that hasn't answered turns all rows red. Otherwise the row of the
// current state alone is coloured: as a bar during the pulse, alternating between red and lime
// while armed, and lime in the remaining states.
QString StatusPanel::groundOf(int row, const Firing &firing) const
{
    const FiringController &controller = firing.rig.controller;
    if (!controller.reply().errorText().isEmpty())
        return row == problemRow ? "red" : "white";
    if (!controller.wasAnswered())
        return "red";
    if (row != firing.state())
        return "white";
    if (row == FiringInProgress)
        return barGround(firing.pulseProgress());
    return row == Armed && FlashON ? "red" : "lime";
}

} // namespace engine::dialogs::firing
