/*
 * Declares a group box with a password field, log-in buttons and two sets of commands, all working
 * on the station it refers to.
 */
#pragma once

#include "engine/customer/vesk/station.h"
#include "widgets/windows/windowslot.h"

#include <QGroupBox>

#include <functional>

class QLabel;
class QLineEdit;
class QPushButton;

namespace engine::customer::vesk {

// The log-in of the screen, and the commands that it opens.
class AdminGroupBox : public QGroupBox
{
public:
    AdminGroupBox(Station &station, std::function<int()> selectedChannel);

    void refresh();

private:
    void logInOrOut(Mode role);
    void openDataFileIn(const QString &program, const QStringList &afterFile = {}) const;
    void openEditor() const;
    void changePassword(Mode role);
    void forceDigitalOutput();
    void SaveXLSBtnClick();

    Station &m_station;
    // A callback and not a number, because the main screen creates this box before its channel
    // grid exists; it must not be called during construction.
    std::function<int()> m_selectedChannel;
    QLabel *m_mode;
    QLineEdit *m_password;
    QPushButton *m_administratorLogin, *m_engineerLogin;
    QWidget *m_sharedCommands, *m_administratorCommands;
    widgets::WindowSlot m_passwordWindow, m_configWindow;
};

} // namespace engine::customer::vesk
