#pragma once

#include "testing/soak/programs/programs.h"

#include <QFile>

namespace soak {

// A screen of its own, with the programs on it and an operator before it.
class Desktop
{
public:
    Desktop();
    ~Desktop();
    Q_DISABLE_COPY_MOVE(Desktop)

    Programs programs;

    void startTester();
    void shiftClock(qint64 seconds); // the tester's, and that of the programs that it starts

    // Each call does the next thing that an operator does: changes the tab, opens or closes a window,
    // refreshes a viewer, or opens one that isn't there.
    void operate();
    // The viewers that don't show what is newest, in a sentence each. Takes a few seconds.
    QStringList findOutdatedViewers();

    qint64 screenId() const { return m_screen.processId(); } // from any thread
    void savePicture(const QString &path);

private:
    void agreeToNotifier();
    void press(const QString &window, const QStringList &keys);
    void closeWhatIsOpen();
    void finishMove();
    void pressNow(const QString &window, const QStringList &keys);
    QString clipboard();
    void lookInto(Program viewer);
    bool showsNewestEvent();
    bool showsNewestPoint();

    QProcessEnvironment m_environment = QProcessEnvironment::systemEnvironment();
    QFile m_clockShift;
    QProcess m_screen, m_windowManager, m_hand;
    QString m_followedFile; // in the charts
    int m_moves = 0, m_callsInMove = 0;
    int m_patience = 1; // with windows that get little of the processor
};

} // namespace soak
