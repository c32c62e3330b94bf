/*
 * Collects the files that a procedure can reach by walking its call tree, writes them as copies
 * for one channel, and finds them again by name. completeCalledFiles adds to the pending start
 * what is still missing, and keepCalledFiles writes the set it is given. Reading for a channel
 * goes through calledFile, which tries the pending start, then the copies, then the installation.
 * CopiesAside holds on to the old copies while a change may still fail. The channels share
 * newestWaveforms, through which equal waveforms become links to one file.
 */
#include "engine/start/files/calledfiles.h"

#include "engine/base/state/shared.h"
#include "engine/link/polling/longwork.h"
#include "engine/link/wire/frame.h"
#include "engine/start/compiler/steptext.h"
#include "engine/start/events.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/request/pendingstart.h"
#include "engine/start/waveform/waveformfile.h"
#include "formats/fra/frafile.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"

namespace engine::start {
namespace {

using formats::FraType;

// One for each extension.
constexpr FraType sweepTypes[] = {FraType::Eda, FraType::InHouse, FraType::ModuLab};

bool isSweepSetUp(const QString &fileName)
{
    return std::ranges::any_of(sweepTypes,
                               [&](FraType type) { return fileName.endsWith(formats::fraExtension(type)); });
}

QString copyName(int channel, const QString &fileName)
{
    // The digits keep the copies of different channels apart in one folder. For channel 4 on
    // narrow boards, pulse.EMLP becomes pulse.EMLP005, while a sweep set-up gets ".005" in front
    // of its extension.
    if (!isSweepSetUp(fileName))
        return fileName + channelDigits(channel);
    // The makers' libraries get these by their path, and may go by the extension.
    return QString(fileName).insert(fileName.lastIndexOf(u'.'), "." + channelDigits(channel));
}

QString copyPath(int channel, const QString &fileName)
{
    return activeProceduresFolder() + "\\" + copyName(channel, fileName);
}

QString installedPath(const QString &fileName)
{
    if (isSweepSetUp(fileName))
        return base::shared().paths.TrevikPath + "\\FRA\\" + fileName;
    if (fileName.endsWith(waveformExtension))
        return inWaveformFolder(fileName);
    return fileName.endsWith(pulseProfileExtension) ? base::shared().paths.TrevikPath + "\\EMLP\\" + fileName
                                                    : inProcedureFolder(fileName);
}

// Empty when there is none, or when a power cut has left only its name.
QString keptPath(int channel, const QString &fileName)
{
    const QString path = copyPath(channel, fileName);
    // A file whose size can't be read counts as empty, so callers fall back to the installation.
    return platform::isPlainFileName(fileName) && platform::fileSize(path).value_or(0) > 0 ? path : QString();
}

constinit UnitOf<std::map<QString, QString>> newestWaveforms; // the path of the copy made last, by file name

// The channels of a start share one file: with hundreds of long ones the disk could fill.
Result<void> keepWaveform(const QString &path, const QByteArray &content, const QString &newest)
{
    // The name alone is not enough: the file may have changed since the last start. Where the
    // content differs or linking fails, the channel gets a file of its own.
    if (platform::fileHolds(newest, content) && platform::linkFile(newest, path))
        return {};
    return platform::replaceFile(path, content);
}

CalledFiles readCalledFiles(const ProcedureFile &procedure,
                            const std::function<bool(const QString &)> &isWanted)
{
    CalledFiles files;
    const auto add = [&](const QString &fileName) {
        if (files.contains(fileName) || !isWanted(fileName))
            return;
        // Without a channel, calledFile reads the installation and ignores pending starts and
        // copies.
        if (Result<std::optional<QByteArray>> content = calledFile({}, fileName); content && *content)
            files[fileName] = std::move(**content);
    };
    const auto take = [&](const ProcedureFile &file, int row) {
        // Row 0 stands for the file as a whole, so each subroutine is taken once, with the content
        // the walk has already read. The procedure that the walk began with is left out, as it is
        // no called file.
        if (row == 0 && file.name != procedure.name && isWanted(file.name))
            files[file.name] = file.content;
        if (!file.pulseProfiles[row].isEmpty())
            add(file.pulseProfiles[row] + pulseProfileExtension);
        if (!file.sweepSetUps[row].isEmpty()) {
            for (const FraType type : sweepTypes) // each channel may be wired to an analyzer of another maker
                add(file.sweepSetUps[row] + formats::fraExtension(type));
        }
        // With wide boards waveforms are not collected, so keepCalledFiles gets none from here.
        if (!link::hasWideBoards() && stepKindOf(file.rows[row]) == StepKind::Waveform)
            add(StepDisplayName(file.rows[row]) + waveformExtension);
        return true;
    };
    std::ignore = walkCallTree(procedure, take); // the start will say what is wrong with it
    return files;
}

} // namespace

Unit &newestWaveformsUnit()
{
    return newestWaveforms;
}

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
    // The map is not changed until the walk is over, so the predicate sees what was there before.
    // merge leaves existing entries alone: content that came with the request wins over the
    // installation.
    asked.merge(readCalledFiles(procedure, [&](const QString &fileName) {
        return !asked.contains(fileName) && !keepsCalledFile(channel, fileName);
    }));
}

// Has its own `files`: while waveforms are written, the start that asked for them may be dropped.
Result<void> keepCalledFiles(int channel, CalledFiles files)
{
    if (files.empty())
        return {};
    const auto isWaveform = [](const auto &file) { return file.first.endsWith(waveformExtension); };
    Result<void> kept = platform::makeFolders(activeProceduresFolder());
    // These files are not synced: all boards of a start would wait for the disk, once for each channel.
    for (const auto &file : files) {
        // After a failure nothing more is written, but the copies made so far stay. A caller that
        // needs the former state back has to hold a CopiesAside.
        if (kept && !isWaveform(file))
            kept = platform::replaceFileUnsynced(copyPath(channel, file.first), file.second);
    }
    // Waveforms may be long, and a test that plays one for weeks needs it after a power cut too.
    for (const auto &file : files) {
        if (!kept || !isWaveform(file))
            continue;
        const QString path = copyPath(channel, file.first);
        // The first use of a name adds an empty path here.
        const QString newest = (*newestWaveforms)[file.first];
        kept = link::whilePolling([&] { return keepWaveform(path, file.second, newest); });
        // Set after success alone, so a failed write is not offered for linking. When three
        // channels get the same waveform, the first writes it, the second links to the first's
        // copy and the third to the second's.
        if (kept)
            (*newestWaveforms)[file.first] = path;
    }
    return kept;
}

CopiesAside::CopiesAside(int channel, const CalledFiles &files)
{
    // Must run before the new files are written. Each file ends in one of three ways: without a
    // copy it gets an empty entry, and putBack will delete what was added; with a link it can be
    // restored; where linking fails it gets no entry, and putBack leaves it as it is.
    for (const auto &[fileName, content] : files) {
        const QString path = copyPath(channel, fileName);
        const QString aside = copyPath(channel, "~" + fileName); // dropped with the copies after a power cut
        if (!keepsCalledFile(channel, fileName))
            m_asideOf[path] = QString();
        else if (const Result<void> linked = platform::linkFile(path, aside); linked)
            m_asideOf[path] = aside;
        else
            qCWarning(lcStart).noquote() << linked.error();
    }
}

CopiesAside::~CopiesAside()
{
    // Removes just the extra names; the copies themselves stay, whether new or put back.
    for (const auto &[path, aside] : m_asideOf) {
        if (!aside.isEmpty())
            std::ignore = platform::removeFile(aside);
    }
}

void CopiesAside::putBack()
{
    // A failure does not stop the others from being put back. The entries are kept, so the
    // destructor still clears the "~" names.
    for (const auto &[path, aside] : m_asideOf) {
        const Result<void> done =
            aside.isEmpty() ? platform::removeFile(path) : platform::linkFile(aside, path);
        if (!done)
            qCWarning(lcStart).noquote() << done.error();
    }
}

void dropCalledFiles(int channel)
{
    // copyName turns a mask into the channel's own form: "*.EMLP" for channel 4 becomes
    // "*.EMLP005" on narrow boards. The copies of other channels are not matched.
    QStringList masks{copyName(channel, initialDataFile), copyName(channel, canProfileFile)};
    for (const auto extension : {waveformExtension, procedureExtension, pulseProfileExtension})
        masks << copyName(channel, "*" + extension);
    for (const FraType type : sweepTypes)
        masks << copyName(channel, "*" + formats::fraExtension(type));
    for (const QString &mask : masks)
        removeFiles(activeProceduresFolder(), platform::findFiles(activeProceduresFolder(), mask));
}

bool keepsCalledFile(int channel, const QString &fileName)
{
    return !keptPath(channel, fileName).isEmpty();
}

QString keepInTest(int channel, const QString &path, const std::function<bool(const QString &path)> &isUsable)
{
    const QString fileName = platform::fileNameOf(path);
    if (const QString kept = keptPath(channel, fileName); !kept.isEmpty() && isUsable(kept))
        return kept;
    // Checked before copying, so a file that can't be used does not replace the channel's copy.
    if (!isUsable(path))
        return path;
    const Result<void> copied = platform::readFile(path).and_then([&](const QByteArray &content) {
        return keepCalledFiles(channel, {{fileName, content}});
    });
    // When copying fails, the test can still go on with the installed file.
    return copied ? copyPath(channel, fileName) : path;
}

Result<std::optional<QByteArray>> calledFile(std::optional<int> channel, const QString &fileName)
{
    // A name that carries a folder is treated as missing.
    if (!platform::isPlainFileName(fileName))
        return std::nullopt;
    QString path = installedPath(fileName);
    if (channel) {
        // What the start was asked for with comes first, as it may not have been written to a copy
        // yet.
        const CalledFiles &asked = pendingStart(*channel).calledFiles;
        if (const auto found = asked.find(fileName); found != asked.end())
            return found->second;
        if (const QString kept = keptPath(*channel, fileName); !kept.isEmpty())
            path = kept;
    }
    // Missing is not an error, but a file that is there and can't be read is one.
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
