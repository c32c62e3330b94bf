#pragma once

#include <QProcess>

#include <array>
#include <atomic>

namespace soak {

enum class Program {
    Tester,
    ChamberController, // the tester starts this one and the next
    Notifier,
    EventViewer, // an operator has this one and the next open
    DataViewer,
    Charts,
};
inline constexpr std::array allPrograms{Program::Tester,      Program::ChamberController, Program::Notifier,
                                        Program::EventViewer, Program::DataViewer,        Program::Charts};

struct Usage {
    double processorSeconds = 0, memoryMB = 0;
    int openFiles = 0; // 0 when the program doesn't run
};

// The tester and what runs beside it, each program once.
class Programs
{
public:
    ~Programs();

    static const char *nameOf(Program program);
    static bool isStartedByTester(Program program);

    void start(Program program, const QStringList &arguments, QProcessEnvironment environment);
    void kill(Program program); // as a crash does
    // Finds those that the tester has started, and tells which have ended by themselves since the last call.
    QStringList look();

    // From any thread: 0 when it doesn't run.
    qint64 idOf(Program program) const { return m_ids[std::size_t(program)]; }
    Usage usageOf(Program program) const;

private:
    QProcess &processOf(Program program) { return m_processes[std::size_t(program)]; }

    std::array<QProcess, allPrograms.size()> m_processes; // without those that the tester starts
    std::array<std::atomic<qint64>, allPrograms.size()> m_ids{};
};

// As a program's child it ends with this one.
void startChild(QProcess &process, const QString &program, const QStringList &arguments);
void endChild(QProcess &process);

} // namespace soak
