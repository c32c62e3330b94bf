/*
 * Declares the setup dialog, which edits a copy of the settings and saves nothing itself. The
 * caller runs it and, if it is accepted, fetches the outcome with settings().
 */
#pragma once

#include "utilities/notify/core/settings.h"
#include "widgets/windows/dialog.h"

class QCheckBox;
class QLineEdit;
class QListWidget;
class QPlainTextEdit;
class QSpinBox;

namespace notify {

class TNotifySetupForm : public widgets::Dialog
{
    Q_OBJECT

public:
    // `log` is what a test mail over TLS holds.
    TNotifySetupForm(const Settings &settings, RabbitMQ &broker, const QStringList &log,
                     QWidget *parent = nullptr);

    Settings settings() const; // as they stand in the fields

private:
    QWidget *makeEvents();
    QWidget *makeMail();
    QWidget *makeBroker();
    void LoadEventList();
    // Asks the rule about each row and ticks it accordingly.
    void check(const std::function<bool(const EventKind &, bool isChecked)> &rule);
    void showFirstChecked();
    void testMail();
    void testBroker();

    const Settings m_initial;
    // Only a reference, so the client has to outlive the dialog.
    RabbitMQ &m_broker;
    const QStringList m_log;
    // Entry and row share an index; the two may only change together.
    std::vector<EventKind> m_events; // of the list's rows
    QListWidget *m_list;
    QPlainTextEdit *m_addresses;
    QLineEdit *m_from, *m_host, *m_user, *m_password;
    QSpinBox *m_port;
    QCheckBox *m_useSsl, *m_useBroker;
    QLineEdit *m_brokerHost, *m_brokerLogin, *m_brokerPasscode, *m_virtualHost, *m_exchange;
};

} // namespace notify
