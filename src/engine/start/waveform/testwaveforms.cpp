/*
 * Gathers the contents of the waveforms that a procedure's steps name and keeps them as files of
 * one channel. Contents go from the installation's folder into a map by name, and from there into
 * the folder of active procedures, under an extension that ends in the channel's digits. Lookups
 * work out the same path again, so no list of the copies is held in memory, and dropping them goes
 * by the extension alone.
 */
#include "engine/start/waveform/testwaveforms.h"

#include "engine/link/polling/longwork.h"
#include "engine/link/wire/frame.h"
#include "engine/start/compiler/steptext.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/request/pendingstart.h"
#include "engine/start/waveform/waveformfile.h"
#include "platform/files.h"
#include "platform/paths.h"

namespace engine::start {
namespace {

QString copyExtension(int channel)
{
    return waveformExtension + channelDigits(channel);
}

QString copyPath(int channel, const QString &name)
{
    return activeProceduresFolder() + "\\" + name + copyExtension(channel);
}

Waveforms readWaveforms(const ProcedureFile &procedure, const std::function<bool(const QString &)> &isWanted)
{
    Waveforms waveforms;
    // With wide boards the map stays empty, and keepWaveforms then returns before it makes the
    // folder.
    if (link::hasWideBoards())
        return waveforms;
    const auto take = [&](const ProcedureFile &file, int row) {
        if (stepKindOf(file.rows[row]) != StepKind::Waveform)
            return true;
        const QString name = StepDisplayName(file.rows[row]);
        // A name that several steps use is read once. Only after a failed read does the next step
        // with that name try again.
        if (const QString path = waveformPath(name);
            !path.isEmpty() && !waveforms.contains(name) && isWanted(name)) {
            if (Result<QByteArray> content = platform::readFile(path))
                waveforms[name] = std::move(*content);
        }
        return true;
    };
    std::ignore = walkCallTree(procedure, take); // the start will say what is wrong with it
    return waveforms;
}

} // namespace

Waveforms presentWaveforms(const ProcedureFile &procedure)
{
    return readWaveforms(procedure, [](const QString &) { return true; });
}

Waveforms presentWaveforms(const QByteArray &procedure)
{
    return procedureFrom({}, procedure)
        .map([](const ProcedureFile &file) { return presentWaveforms(file); })
        .value_or(Waveforms());
}

void completeWaveforms(int channel, const ProcedureFile &procedure)
{
    Waveforms &asked = pendingStart(channel).waveforms;
    // The filter looks into `asked` while the files are read; the merge comes after that and
    // leaves entries that are already there untouched.
    asked.merge(readWaveforms(procedure, [&](const QString &name) {
        return !asked.contains(name) && keptWaveformPath(channel, name).isEmpty();
    }));
}

Result<void> keepWaveforms(int channel, const Waveforms &waveforms)
{
    if (waveforms.empty())
        return {};
    std::map<QString, QByteArray> copies;
    for (const auto &[name, content] : waveforms)
        copies[copyPath(channel, name)] = content;
    // They may be long, and a test for weeks needs them after a power cut too.
    return link::whilePolling([&, folder = activeProceduresFolder()] {
        Result<void> kept = platform::makeFolders(folder);
        // After the first failure nothing more is written and its error is returned. Copies
        // written before it stay.
        for (const auto &[path, content] : copies)
            kept = kept.and_then([&] { return platform::replaceFile(path, content); });
        return kept;
    });
}

void dropWaveforms(int channel)
{
    removeFiles(activeProceduresFolder(),
                platform::findFiles(activeProceduresFolder(), "*" + copyExtension(channel)));
}

QString keptWaveformPath(int channel, const QString &name)
{
    const QString path = copyPath(channel, name);
    // The name is judged before the disk is asked, so one that isn't a plain file name counts as
    // having no copy.
    return platform::isPlainFileName(name) && platform::fileExists(path) ? path : QString();
}

QString playedWaveformPath(int channel, const QString &name)
{
    const QString kept = keptWaveformPath(channel, name);
    return kept.isEmpty() ? waveformPath(name) : kept;
}

} // namespace engine::start
