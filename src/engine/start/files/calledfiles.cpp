#include "engine/start/files/calledfiles.h"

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

QString copyPath(int channel, const QString &fileName)
{
    return activeProceduresFolder() + "\\" + fileName + channelDigits(channel);
}

// Empty when there is none, or when a power cut has left only its name.
QString keptPath(int channel, const QString &fileName)
{
    const QString path = copyPath(channel, fileName);
    return platform::isPlainFileName(fileName) && platform::fileSize(path).value_or(0) > 0 ? path : QString();
}

CalledFiles readCalledFiles(const ProcedureFile &procedure,
                            const std::function<bool(const QString &)> &isWanted)
{
    CalledFiles files;
    const auto take = [&](const ProcedureFile &file, int row) {
        if (row == 0 && file.name != procedure.name && isWanted(file.name))
            files[file.name] = file.content;
        if (link::hasWideBoards() || stepKindOf(file.rows[row]) != StepKind::Waveform)
            return true;
        const QString name = StepDisplayName(file.rows[row]), fileName = name + waveformExtension;
        if (const QString path = waveformPath(name);
            !path.isEmpty() && !files.contains(fileName) && isWanted(fileName)) {
            if (Result<QByteArray> content = platform::readFile(path))
                files[fileName] = std::move(*content);
        }
        return true;
    };
    std::ignore = walkCallTree(procedure, take); // the start will say what is wrong with it
    return files;
}

} // namespace

CalledFiles presentCalledFiles(const ProcedureFile &procedure)
{
    return readCalledFiles(procedure, [](const QString &) { return true; });
}

CalledFiles presentCalledFiles(const QByteArray &procedure)
{
    return procedureFrom({}, procedure)
        .map([](const ProcedureFile &file) { return presentCalledFiles(file); })
        .value_or(CalledFiles());
}

void completeCalledFiles(int channel, const ProcedureFile &procedure)
{
    CalledFiles &asked = pendingStart(channel).calledFiles;
    asked.merge(readCalledFiles(procedure, [&](const QString &fileName) {
        return !asked.contains(fileName) && !keepsCalledFile(channel, fileName);
    }));
}

Result<void> keepCalledFiles(int channel, const CalledFiles &files)
{
    if (files.empty())
        return {};
    std::map<QString, QByteArray> procedures, waveforms;
    for (const auto &[fileName, content] : files)
        (fileName.endsWith(waveformExtension) ? waveforms : procedures)[copyPath(channel, fileName)] =
            content;
    Result<void> kept = platform::makeFolders(activeProceduresFolder());
    // Not synced: all boards of a start would wait for the disk, once for each channel.
    for (const auto &[path, content] : procedures)
        kept = kept.and_then([&] { return platform::replaceFileUnsynced(path, content); });
    if (!kept || waveforms.empty())
        return kept;
    // These may be long, and a test that plays one for weeks needs it after a power cut too.
    return link::whilePolling([&] {
        Result<void> written;
        for (const auto &[path, content] : waveforms)
            written = written.and_then([&] { return platform::replaceFile(path, content); });
        return written;
    });
}

void dropCalledFiles(int channel)
{
    for (const auto extension : {waveformExtension, procedureExtension})
        removeFiles(activeProceduresFolder(),
                    platform::findFiles(activeProceduresFolder(), "*" + extension + channelDigits(channel)));
}

bool keepsCalledFile(int channel, const QString &fileName)
{
    return !keptPath(channel, fileName).isEmpty();
}

Result<std::optional<QByteArray>> calledProcedure(std::optional<int> channel, const QString &fileName)
{
    QString path = inProcedureFolder(fileName);
    if (channel) {
        const CalledFiles &asked = pendingStart(*channel).calledFiles;
        if (const auto found = asked.find(fileName); found != asked.end())
            return found->second;
        if (const QString kept = keptPath(*channel, fileName); !kept.isEmpty())
            path = kept;
    }
    if (!platform::fileExists(path))
        return std::nullopt;
    return platform::readFile(path).map([](const QByteArray &content) { return std::optional(content); });
}

QString keptWaveformPath(int channel, const QString &name)
{
    return keptPath(channel, name + waveformExtension);
}

QString playedWaveformPath(int channel, const QString &name)
{
    const QString kept = keptWaveformPath(channel, name);
    return kept.isEmpty() ? waveformPath(name) : kept;
}

} // namespace engine::start
