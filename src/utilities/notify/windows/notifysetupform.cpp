/*
 * Builds the setup dialog and turns its fields back into Settings. The constructor makes the
 * widgets from m_initial, fills the event list and ticks the rows that were chosen before. From
 * then on the widgets hold the state, and settings() reads them afresh for the caller as well as
 * for both test buttons, so a test uses what is typed and not yet accepted. Rows of the list and
 * entries of m_events correspond by index, which ticking and reading rely on.
 */
#include "utilities/notify/windows/notifysetupform.h"

#include "events/eventtext.h"
#include "platform/messages.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"
#include "utilities/notify/core/report.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/windows/longwork.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QListWidget>
#include <QPlainTextEdit>

namespace notify {
namespace {

// Gets a readable name by having the event text made for a sample record, with the present time
// and an empty user filled in. What follows " Code [" belongs to a single occurrence and is cut:
// "Door open Code [5]" becomes "Door open". A text without that mark stays whole.
QString eventName(const EventKind &event)
{
    const platform::DateTime now = platform::now();
    records::TSysEventStruct record{
        .TimeStamp = now, .SysEventType = event.SysEventType, .SysEventID = event.SysEventID};
    record.Info.Dates[0] = record.Info.Dates[1] = now;
    platform::setField(record.Info.UserID, u"");
    return events::SysEventText(record, events::forPrograms).section(" Code [", 0, 0).trimmed();
}

// Sets the text and returns the field, so that a secret field can be filled inside the call that
// adds it to the form.
QLineEdit *filled(QLineEdit *field, const QString &text)
{
    field->setText(text);
    return field;
}

} // namespace

TNotifySetupForm::TNotifySetupForm(const Settings &settings, RabbitMQ &broker, const QStringList &log,
                                   QWidget *parent)
    : Dialog("TNotifySetupForm", "Setup", parent), m_initial(settings), m_broker(broker), m_log(log)
{
    // Creates m_list, which the calls below fill and tick.
    QWidget *events = makeEvents();
    add(widgets::row({events, widgets::column({makeMail(), makeBroker()})}), 1);
    addOkCancel();
    LoadEventList();
    // Needs the rows of LoadEventList. The old tick is ignored, as the saved events alone decide
    // here.
    check([&](const EventKind &event, bool) { return std::ranges::count(m_initial.Events, event) > 0; });
    showFirstChecked();
}

QWidget *TNotifySetupForm::makeEvents()
{
    m_list = new QListWidget;
    m_list->setObjectName("CheckList");
    m_list->setMinimumWidth(420);
    auto *copy =
        widgets::action(m_list, {.name = "Copy", .caption = "Copy", .keys = QKeySequence::Copy}, [this] {
            // Copies every row, ticked or not, with Windows line ends.
            QString text;
            for (int row = 0; row < m_list->count(); ++row)
                text += m_list->item(row)->text() + "\r\n";
            QGuiApplication::clipboard()->setText(text);
        });
    // Limits the shortcut to the list itself, so that the copy key keeps its usual meaning in the
    // text fields.
    copy->setShortcutContext(Qt::WidgetShortcut);
    m_list->addAction(copy);
    // Ticked rows stay ticked, so this button adds the defaults to a selection. To get the
    // defaults alone, select none first.
    const auto isDefault = [](const EventKind &event, bool isChecked) {
        return isChecked || std::ranges::count(defaultEvents(), event) > 0;
    };
    return widgets::column(
        {m_list, widgets::row(
                     {widgets::button("AllBtn", "Select &all",
                                      [this] { check([](const EventKind &, bool) { return true; }); }),
                      widgets::button("SelectDefaultBtn", "Select &default", [=, this] { check(isDefault); }),
                      widgets::button("NoneBtn", "Select &none",
                                      [this] { check([](const EventKind &, bool) { return false; }); })})});
}

QWidget *TNotifySetupForm::makeMail()
{
    using namespace widgets;
    m_addresses = new QPlainTextEdit(m_initial.EmailAdresses.join('\n'));
    m_addresses->setObjectName("AddressMemo");
    m_addresses->setToolTip("Enter email addresses here. One per line.");
    m_addresses->setTabChangesFocus(true);
    m_addresses->setMinimumWidth(260);
    // Leaves room for about five addresses; more of them scroll.
    m_addresses->setFixedHeight(m_addresses->fontMetrics().height() * 5);
    auto *form = new Form;
    form->add("Email addresses", m_addresses);
    m_from = form->add("From address", textField("FromAddressEdit", m_initial.FromAddress));
    m_host = form->add("SMTP Host", textField("SMTPHostEdit", m_initial.SMTPHost));
    m_host->setToolTip("The address of your SMPT host.");
    m_port = form->add("SMTP port", spinBox("SMTPSE", 1, 65535, m_initial.SMTPPort));
    m_useSsl = form->add({}, checkBox("UseSSLCD", "Use SSL", m_initial.UseSSL));
    m_user = form->add("User name", textField("UserNameEdit", m_initial.SMTPUserName));
    m_password = form->add("Password", filled(secretField("PWEdit"), m_initial.SMTPPassword));
    form->add({}, button("TestBtn", "Send test message", [this] { testMail(); }));
    return group("Email setup", form);
}

QWidget *TNotifySetupForm::makeBroker()
{
    using namespace widgets;
    const Broker &broker = m_initial.RabbitMQ;
    auto *form = new Form;
    m_useBroker = form->add({}, checkBox("MQCB", "Enable RabbitMQ", broker.Enabled));
    m_brokerHost = form->add("Host Address", textField("MQAddressEdit", broker.HostAddress));
    m_brokerLogin = form->add("Login", textField("MQLoginEdit", broker.Login));
    m_brokerPasscode = form->add("Password", filled(secretField("MQPasscodeEdit"), broker.Passcode));
    m_virtualHost = form->add("Virtual Host", textField("MQVirtualHostEdit", broker.VirtualHost));
    m_virtualHost->setPlaceholderText("usually /");
    m_exchange = form->add("Exchange", textField("MQExchangeEdit", broker.Exchange));
    m_exchange->setPlaceholderText("any name; made if it is missing");
    form->add({}, button("MQTestBtn", "Send test message", [this] { testBroker(); }));
    return group("RabbitMQ setup", form);
}

// Finds the events by trying: 4 types with 2001 numbers each make 8004 candidates, and those whose
// text gives a usable name become rows.
void TNotifySetupForm::LoadEventList()
{
    constexpr int lastId = 2000;
    constexpr qsizetype shortestName = 3;
    for (const int type : {0, 1, 6, 7}) {
        for (int id = 0; id <= lastId; ++id) {
            const EventKind event{type, id};
            const QString name = eventName(event);
            // Events that are reported in any case are left out too, since a tick could not change
            // anything for them.
            if (name.size() < shortestName || isAlwaysReported(event))
                continue;
            // Both lists grow in the same step, so row 5 shows m_events[5]. Sorting the widget or
            // adding a row elsewhere would break check() and settings().
            m_events.push_back(event);
            m_list->addItem(QString("[%1, %2] ").arg(type).arg(id) + name);
        }
    }
}

// Sets every row to what the rule says. The rule also gets the present tick, so it can keep a
// choice as well as replace it.
void TNotifySetupForm::check(const std::function<bool(const EventKind &, bool isChecked)> &rule)
{
    for (int row = 0; row < m_list->count(); ++row) {
        QListWidgetItem *item = m_list->item(row);
        item->setCheckState(rule(m_events[row], item->checkState() == Qt::Checked) ? Qt::Checked
                                                                                   : Qt::Unchecked);
    }
}

// There are hundreds of events.
void TNotifySetupForm::showFirstChecked()
{
    // Stops at the first ticked row; with none ticked the list is not scrolled.
    for (int row = 0; row < m_list->count(); ++row) {
        if (m_list->item(row)->checkState() == Qt::Checked)
            return m_list->scrollToItem(m_list->item(row), QAbstractItemView::PositionAtTop);
    }
}

Settings TNotifySetupForm::settings() const
{
    // The system's name and path have no fields here and are carried over from m_initial.
    Settings settings{.SystemID = m_initial.SystemID,
                      .SystemPath = m_initial.SystemPath,
                      .SMTPHost = m_host->text(),
                      .SMTPPort = m_port->value(),
                      .FromAddress = m_from->text(),
                      .UseSSL = m_useSsl->isChecked(),
                      .RabbitMQ = {m_useBroker->isChecked(), m_brokerHost->text(), m_brokerLogin->text(),
                                   m_brokerPasscode->text(), m_virtualHost->text(), m_exchange->text()}};
    // User name and password count only with SSL. Without it they stay empty in the result, though
    // the fields still show them, so ticking the box again brings them back.
    if (settings.UseSSL) {
        settings.SMTPUserName = m_user->text();
        settings.SMTPPassword = m_password->text();
    }
    for (const QString &line : m_addresses->toPlainText().split('\n')) {
        if (const QString address = line.trimmed(); !address.isEmpty())
            settings.EmailAdresses.append(address);
    }
    // The events come out in the order of the rows, by type and then by number, whatever order
    // they had in m_initial.
    for (int row = 0; row < m_list->count(); ++row) {
        if (m_list->item(row)->checkState() == Qt::Checked)
            settings.Events.push_back(m_events[row]);
    }
    return settings;
}

// Sends to one address after another with the settings as typed. The first failure ends the round,
// and its error is what the user is told.
void TNotifySetupForm::testMail()
{
    const Settings settings = this->settings();
    TSSLEmail mail = mailFrom(settings);
    mail.edSubject = "Test of \"Alarm from TREVIK tester " + settings.SystemID + '"';
    // The log goes out only over TLS; a plain mail holds just a line with the time.
    mail.edBody = settings.UseSSL
                      ? m_log
                      : QStringList("Test message sent at " + platform::dateTimeText(platform::now()));
    QStringList reached;
    const auto sent = widgets::runLongWork(this, "Send test message", [&](widgets::Progress &progress) {
        Result<void> result;
        for (const QString &address : settings.EmailAdresses) {
            mail.edToEmail = address;
            // Cancelling leaves the result of the last mail, a success, so no error is shown for
            // it. The check stands before each mail, hence one that is already being sent is
            // finished.
            if (progress.cancelled || !(result = mail.SendEmail()))
                break;
            reached.append("Sent to " + address);
            // With 1 of 4 addresses reached this is 0.25. The division is sound because the loop
            // runs only when there is an address.
            progress.done = double(reached.size()) / double(settings.EmailAdresses.size());
        }
        return result;
    });
    // Names the addresses that were reached even when a later one failed; the error then follows
    // in a message of its own.
    if (settings.UseSSL && !reached.isEmpty())
        platform::tell(reached.join('\n'));
    if (sent && !*sent)
        platform::tell(settings.UseSSL ? sent->error() : "Failed\n" + sent->error());
}

// Sends through the notifier's own client, so texts still waiting there go out ahead of the test
// message, to the broker typed in the fields.
void TNotifySetupForm::testBroker()
{
    // The fields are read before the long work begins, which then needs only these two values.
    const Broker broker = settings().RabbitMQ;
    const QString text = "Test message from TvkNotify set at " + platform::dateTimeText(platform::now());
    const auto result = widgets::runLongWork(this, "Send test message", [&](widgets::Progress &) {
        return m_broker.SendTestMessage(broker, text);
    });
    if (result)
        platform::tell(resultText(*result));
}

} // namespace notify
