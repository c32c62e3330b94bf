#pragma once

#include "engine/base/unit.h"
#include "engine/start/procedures/calltree.h"

#include <map>

// A test calls its subroutines, plays its waveforms and pulse profiles, and measures its impedance sweeps, as
// they were when it was started, whatever happens to their files. Its copies lie beside that of its procedure
// until the channel is reset, so they serve all lines of a regime. What was missing at the start is taken
// from the installation when it is called.
namespace engine::start {

inline constexpr QLatin1String pulseProfileExtension(".EMLP");
inline constexpr QLatin1String initialDataFile("InitialData.bin"); // what was entered at the start
inline constexpr QLatin1String canProfileFile("CANprofile.CAN");   // whatever its own name was

using CalledFiles = std::map<QString, QByteArray>; // by name, extension included

Unit &newestWaveformsUnit();

// Those that the procedure can reach, as they are in the installation now. One that can't be read is left
// out: the check before the start will miss it.
CalledFiles presentCalledFiles(const ProcedureFile &procedure);
CalledFiles presentCalledFiles(const QByteArray &procedure);

// Reads those for which the channel has neither a copy nor what its start was asked for with.
void completeCalledFiles(int channel, const ProcedureFile &procedure);

Result<void> keepCalledFiles(int channel, CalledFiles files);
void dropCalledFiles(int channel);

// The channel's copies of these files, for a change that fails. Putting them back needs no room on the disk.
class CopiesAside
{
public:
    CopiesAside(int channel, const CalledFiles &files);
    ~CopiesAside();
    Q_DISABLE_COPY_MOVE(CopiesAside)

    void putBack();

private:
    std::map<QString, QString> m_asideOf; // by the path of the copy; empty: there was none
};
bool keepsCalledFile(int channel, const QString &fileName);

// The copy of the file at `path` in the installation. Where it is missing or can't be used, the file is
// copied again: somebody may have corrected it since. `path` when that can't be used either.
QString keepInTest(int channel, const QString &path,
                   const std::function<bool(const QString &path)> &isUsable);

// As the channel's test has it, or without a channel as it is in the installation now. Nothing when it is
// missing.
Result<std::optional<QByteArray>> calledFile(std::optional<int> channel, const QString &fileName);

// Empty when the channel has no copy.
QString keptWaveformPath(int channel, const QString &name);
// The copy or, for a test that an older program has started, the file in the installation.
QString playedWaveformPath(int channel, const QString &name);

} // namespace engine::start
