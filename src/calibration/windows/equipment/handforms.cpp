/*
 * Implements the windows by which the user switches relays and the voltage source directly. The
 * base class gives them a list of what the device was sent, the check whether switching is allowed
 * now, and the report of failures. A button first calls maySwitch(), then queues the device's work
 * in the window's own sequence, with report() as its end. The base destructor unhooks the list
 * from the device.
 */
#include "calibration/windows/equipment/handforms.h"

#include "calibration/windows/messages.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

#include <QPlainTextEdit>

namespace calibration {
namespace {

constexpr int positionCount = 8;

// The values are the indexes of the connection box in TTestCal: the shunts are 0 to 3, so Source
// is 4 and Rest is 5. The entries there must keep this order.
enum Connection { ShuntS1, ShuntS4 = 3, Source, Rest };

} // namespace

HandForm::HandForm(const QString &name, const QString &title, Session &session, QWidget *parent)
    : Dialog(name, title, parent), m_session(session)
{}

HandForm::~HandForm()
{
    // Stays null in a window that never called addList(). Otherwise the device's function still
    // captures this window and must be emptied, as the device lives longer.
    if (m_sent)
        *m_sent = {};
}

void HandForm::addList(std::function<void(const QString &)> &sent)
{
    m_list = add(new QPlainTextEdit, 1);
    m_list->setObjectName("SentMemo");
    m_list->setReadOnly(true);
    // The oldest lines are dropped beyond this, so a window left open doesn't grow without end.
    m_list->setMaximumBlockCount(1000);
    // Keeps the address for the destructor, so the function passed in must outlive the window.
    m_sent = &sent;
    sent = [this](const QString &text) { m_list->appendPlainText(text); };
    setEscapeButton(addButton("CloseBtn", "&Close", [this] { close(); }));
}

bool HandForm::maySwitch() const
{
    const auto checked = m_session.run.checkEquipment();
    if (!checked)
        warn(checked.error());
    return checked.has_value();
}

Done HandForm::report(std::function<void()> next)
{
    // Captures `next` but not the window, so without a `next` that needs the window the callback
    // may still run after it is gone. The destructor of TTestCal relies on this. An empty `next`
    // means that success is silent.
    return [next = std::move(next)](const Result<void> &outcome) {
        if (!outcome)
            warn(outcome.error());
        else if (next)
            next();
    };
}

TTestCal::TTestCal(Session &session, QWidget *parent)
    : HandForm("TTestCal", "Auto Calibrator", session, parent)
{
    auto *form = add(new widgets::Form);
    form->add("Channel:", widgets::readOnlyField(
                              "ChannelEdit", QString::number(session.tester.shownNumber(session.channel))));
    m_connection =
        form->add("C&onnection:", widgets::choice("ConnectionCombo", {"Shunt S1", "Shunt S2", "Shunt S3",
                                                                      "Shunt S4", "Voltage source", "None"}));
    m_position = form->add("&Position:", widgets::spinBox("PositionSE", 1, positionCount, 1));
    m_volts = form->add("&Voltage:", new widgets::NumberField("VoltsEdit", {.min = -5, .max = 15}, 0), "V");
    m_sources = form->add({}, widgets::checkBox("SourceCurrentCB", "AutoCalibrator to Source Current"));
    // Uses the order of Connection: a voltage only for the source, a position for all but "None",
    // sourcing only for the four shunts.
    const auto follow = [this] {
        m_volts->setEnabled(m_connection->currentIndex() == Source);
        m_position->setEnabled(m_connection->currentIndex() != Rest);
        m_sources->setEnabled(m_connection->currentIndex() <= ShuntS4);
    };
    connect(m_connection, &QComboBox::currentIndexChanged, this, follow);
    // The signal comes only with a change, so the first state has to be set here.
    follow();
    addButton("ExecuteBtn", "&Execute", [this] { execute(); });
    addList(session.equipment.relays.sent);
}

// It sources a current no longer than the window is there to tell so.
TTestCal::~TTestCal()
{
    // Clears the flag and tests its old value in one step. If nothing was being sourced, nothing
    // is sent.
    if (!std::exchange(m_session.AutoCalSourcing, false) || !m_session.run.checkEquipment())
        return;
    // Queued in the session's sequence, since m_steps is destroyed together with this window.
    m_session.equipment.relays.rest(m_session.equipmentSteps, report());
}

void TTestCal::execute()
{
    RelayCalibrator &relays = m_session.equipment.relays;
    const int connection = m_connection->currentIndex(), position = m_position->value();
    const auto volts = m_volts->value();
    // The voltage matters only for the source, so a bad entry there doesn't hinder a shunt.
    if (connection == Source && !volts)
        return warn("The voltage must be a number from -5 to 15.");
    if (!maySwitch())
        return;
    // Drops what is left of an earlier Execute, so its steps don't mix with the new ones.
    m_steps.clear();
    // The connection is tested as well, because the box can stay checked while it is disabled.
    m_session.AutoCalSourcing = connection <= ShuntS4 && m_sources->isChecked();
    // Shunts are numbered from 1 in the call, so index 0, "Shunt S1", is passed as 1.
    if (connection == Rest)
        relays.rest(m_steps, report());
    else if (connection == Source)
        relays.connectSource(m_steps, position, *volts, report());
    else
        relays.connectShunt(m_steps, connection + 1, position, !m_session.AutoCalSourcing, report());
}

TAutoCalNewForm::TAutoCalNewForm(Session &session, QWidget *parent)
    : HandForm("TAutoCalNewForm", "Modular AutoCalibrator", session, parent)
{
    constexpr int mostRelays = 99;
    auto *form = add(new widgets::Form);
    QSpinBox *command = form->add("Co&mmand:", widgets::spinBox("CommandSE", 1, 7, 1));
    QSpinBox *relay = form->add("&Relay:", widgets::spinBox("RelaySE", 0, mostRelays, 0));
    // Copies the pointers to the two boxes, as these locals are gone when the button is pressed.
    addButton("SendBtn", "&Send", [=, this] {
        if (!maySwitch())
            return;
        ModularCalibrator &modules = m_session.equipment.modules;
        // The address is read at each press, so one changed in the settings meanwhile is used.
        if (const auto opened = modules.open(m_session.settings.equipment.TVK_IPAddr); !opened)
            return warn(opened.error());
        modules.SetModAutoCal(m_steps, {{command->value(), relay->value()}}, report());
    });
    addList(session.equipment.modules.sent);
}

TAutoVSourceForm::TAutoVSourceForm(Session &session, QWidget *parent)
    : HandForm("TAutoVSourceForm", "Auto V Source", session, parent)
{
    auto *form = add(new widgets::Form);
    auto *volts = form->add("&Voltage:", new widgets::NumberField("VoltsEdit", {}, 0), "V");
    addButton("SetBtn", "&Set", [=, this] {
        if (const auto value = volts->required("The voltage"))
            set(*value);
    });
    // Off is simply 0 V and passes through the same checks as any other voltage.
    addButton("OffBtn", "&Off", [this] { set(0); });
    addList(session.equipment.source.sent);
}

void TAutoVSourceForm::set(double volts)
{
    if (!maySwitch())
        return;
    VoltageSource &source = m_session.equipment.source;
    if (const auto opened = source.open(m_session.settings.equipment.VSource_IPAddr); !opened)
        return warn(opened.error());
    source.SetVolt(m_steps, volts, report());
}

} // namespace calibration
