#include "fralib/link/udpform.h"
#include "platform/files/files.h"

namespace fralib {
namespace {

// One of the controller's two programs and its master on the PC.
class Program
{
public:
    Program(TUDPForm &link, int unit, const QString &root, const QString &name, Reply (TUDPForm::*start)(int))
        : m_link(link), m_unit(unit), m_name(name), m_master(root + '\\' + name), m_restart(start)
    {}

    bool hasMaster() const { return platform::fileExists(m_master); }
    bool askWhetherCurrent() const { return compareWithMaster(m_name, secondMs); }
    void restart() { (m_link.*m_restart)(m_unit); }

    // The old program stays until a whole copy lies beside it.
    bool replace(bool executable = true)
    {
        const QString copy = m_name + ".tmp";
        if (m_link.DownloadFile(m_unit, m_master, copy, executable) != Reply::Done
            || !compareWithMaster(copy, secondMs - 1))
            return false;
        m_link.FileRename(m_unit, copy, m_name);
        restart();
        return true;
    }

private:
    static constexpr int secondMs = 1000;

    bool compareWithMaster(const QString &name, int toleranceMs) const
    {
        constexpr double msPerDay = 86'400'000;
        platform::DateTime date = 0;
        quint32 size = 0;
        const auto written = platform::fileTime(m_master);
        return m_link.FileInfo(m_unit, name, date, size) == Reply::Done && written
               && platform::fileSize(m_master) == qint64(size)
               && std::round(std::abs(date - *written) * msPerDay) <= toleranceMs;
    }

    TUDPForm &m_link;
    int m_unit;
    QString m_name, m_master;
    Reply (TUDPForm::*m_restart)(int);
};

// A failure with the command processor still leaves a controller that can measure.
enum class Upkeep { Done, CommandsFailed, Abandoned };

Upkeep update(Program &experiment, Program &commands, bool restartBoth)
{
    if (!experiment.hasMaster())
        return Upkeep::Abandoned;
    const bool replacesExperiment = !experiment.askWhetherCurrent();
    if ((replacesExperiment && !experiment.replace()) || !commands.hasMaster())
        return Upkeep::Abandoned;
    const bool replacesCommands = !commands.askWhetherCurrent();
    if (replacesCommands && !commands.replace())
        return Upkeep::CommandsFailed;

    if (replacesExperiment || restartBoth)
        experiment.restart();
    if (restartBoth && !replacesCommands)
        commands.restart();
    return Upkeep::Done;
}

Upkeep replaceBoth(Program &experiment, Program &commands)
{
    if (!experiment.hasMaster() || !experiment.replace(false) || !commands.hasMaster())
        return Upkeep::Abandoned;
    if (!commands.replace())
        return Upkeep::CommandsFailed;
    commands.restart();
    return Upkeep::Done;
}

} // namespace

bool TUDPForm::ResetFRACMD(int FRANum, ResetLevel level)
{
    using enum ResetLevel;
    if (level == Stop)
        StopTest(FRANum);
    if (level == SetSystem)
        SetToFRAsystem(FRANum);
    if (level < CheckPrograms || level > ReplacePrograms)
        return true;

    if (CheckActivity(FRANum) != Reply::Done)
        return false;
    if (m_settings.NoDownload) {
        if (level != ReplacePrograms)
            SetToFRAsystem(FRANum);
        return true;
    }

    Program experiment(*this, FRANum, m_settings.TrevikPath, "cexp01", &TUDPForm::RestartCEXP);
    Program commands(*this, FRANum, m_settings.TrevikPath, "trevikcmd", &TUDPForm::RestartCMD);
    const Upkeep upkeep = level == ReplacePrograms ? replaceBoth(experiment, commands)
                                                   : update(experiment, commands, level == CheckAndRestart);
    if (upkeep == Upkeep::Abandoned || CheckActivity(FRANum) != Reply::Done)
        return false;
    SetToFRAsystem(FRANum);
    return upkeep == Upkeep::Done;
}

} // namespace fralib
