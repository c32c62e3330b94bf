#pragma once

#include <QFile>
#include <QProcess>

namespace soak {

// A screen of its own, with the tester program and a viewer on it.
class Desktop
{
public:
    struct Usage {
        double processorSeconds = 0, memoryMB = 0;
        int openFiles = 0;
    };

    Desktop();
    ~Desktop();
    Q_DISABLE_COPY_MOVE(Desktop)

    void startTester();
    void killTester();
    Usage usage() const;
    // The programs that have ended by themselves since the last call.
    QStringList takeCrashes();
    bool hasTester() const { return m_tester.state() == QProcess::Running; }

    void setDiskFull(bool full);
    void shiftClock(qint64 seconds);

    // Each call does the next thing that an operator does: changes the tab, opens or closes a window,
    // refreshes the viewer.
    void operate();
    void savePicture(const QString &path);

private:
    void launch(QProcess &process, const QString &program, const QStringList &arguments = {});
    void press(const QString &window, const QStringList &keys);
    void followAFile();

    QProcessEnvironment m_environment = QProcessEnvironment::systemEnvironment();
    QFile m_clockShift;
    QProcess m_screen, m_windowManager, m_tester, m_viewer, m_hand;
    int m_moves = 0;
    bool m_expectsTester = false, m_expectsViewer = false;
};

} // namespace soak
