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
        int openFiles = 0; // 0 when the program has ended
    };

    Desktop();
    ~Desktop();
    Q_DISABLE_COPY_MOVE(Desktop)

    void startTester();
    void killTester();
    Usage usage() const;
    // The programs that have ended by themselves since the last call.
    QStringList takeCrashes();

    // From any thread: 0 when it doesn't run
    qint64 testerId() const { return m_testerId; }
    qint64 screenId() const { return m_screen.processId(); }
    bool hasViewer() const { return m_expectsViewer; }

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
    std::atomic<qint64> m_testerId = 0;
    int m_moves = 0;
    bool m_expectsTester = false, m_expectsViewer = false;
};

} // namespace soak
