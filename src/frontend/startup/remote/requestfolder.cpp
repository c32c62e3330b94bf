/*
 * Serves the request files that client programs put into a folder, and writes error and status
 * files back. Each pass lists the folder once, then handles starts, suspends, resumes, resets and
 * clears, and last the status files. A request goes through serveOnce, which acts on it and then
 * deletes it. Shared state carries between passes the contents of starts that may be incomplete,
 * and the write times of served files that couldn't be deleted. It also holds the starts that were
 * already old when the program began.
 */
#include "frontend/startup/remote/requestfolder.h"

#include "frontend/startup/config/systemini.h"
#include "frontend/startup/engine/dll.h"
#include "frontend/startup/engine/mainloop.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/remote/channelactions.h"
#include "frontend/startup/remote/shelllink.h"
#include "frontend/startup/remote/shellrequests.h"
#include "frontend/startup/state/channelcells.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/oneof.h"
#include "platform/texts/numbers.h"
#include "platform/time/datetime.h"
#include "records/position.h"
#include "widgets/fields/form.h"

#include <QScopeGuard>
#include <QSet>

namespace frontend {
namespace {

constexpr QStringView servedFile = u"ServedRequests.ini"; // those whose files could not be deleted
constexpr QStringView servedSection = u"Served";
// Enough significant digits for a double to come back from text unchanged; the write times are
// compared with ==.
constexpr int exactDigits = 17;
constexpr int channelDigits = 4;
constexpr int extensionLength = 4; // of a procedure file, with its point

// STEM.nnnn
struct ChannelFile {
    QString name;
    QString channelText;
    int channel = -1; // from 0; the tester may lack it

    // A name without a number gives channel -1, and one may be above the tester's count. Such
    // requests are still served, without effect, so that their files go away.
    bool channelExists() const { return channel >= 0 && channel < channelCount(); }
};

struct StartData {
    QString procedureFile, testName, comment;
    float cRate = 0, mass = 0;
};

// Of one pass: the cells of a tray have one name, and a full archive takes its time.
class ArchivedTests
{
public:
    bool have(const QString &testName)
    {
        // The first answer holds for the whole pass. A start served in it therefore can't make its
        // name count as taken for the next cell of the same tray.
        const auto known = m_known.constFind(testName);
        return known != m_known.cend() ? *known : m_known[testName] = isArchived(testName);
    }

private:
    static bool isArchived(const QString &testName)
    {
        // Any extension counts, so a name is taken as soon as one file in the archive has it.
        return !platform::findFiles(systemFile(u"archive"), testName + ".*").isEmpty();
    }

    QHash<QString, bool> m_known;
};

QString inFolder(const QString &name = {})
{
    return paths().TrevikPath + "\\RemoteCtrl\\" + name;
}

// A name with more behind its channel number may be a file that a client is still writing.
std::vector<ChannelFile> filesOf(QStringView stem, const QStringList &names)
{
    std::vector<ChannelFile> files;
    for (const QString &name : names) {
        // The first point must stand right behind the stem, which keeps out longer names that
        // begin alike.
        if (name.indexOf(u'.') != stem.size() || !name.startsWith(stem, Qt::CaseInsensitive))
            continue;
        // "RemStart.0012" and "RemStart.12" both give channel 11. Text that is no number becomes 0
        // and so channel -1.
        if (const QString text = name.sliced(stem.size() + 1); text.size() <= channelDigits)
            files.push_back({name, text, text.toInt() - 1});
    }
    return files;
}

Result<float> sizeIn(const platform::IniFile &ini, QStringView key)
{
    const QString text = GetIniString(ini, u"StartData", key);
    // A missing or empty key means 0. Text that isn't a number is an error, and so are NaN and
    // what a float can't hold; a minus sign is dropped.
    const std::optional<double> value = text.isEmpty() ? 0 : widgets::typedNumber(text);
    if (!value || !(std::abs(*value) <= std::numeric_limits<float>::max()))
        return failure(QString("The %1 '%2' is not a number").arg(key, text));
    return float(std::abs(*value));
}

Result<StartData> parseStart(const QByteArray &content)
{
    // A request can be written in two ways: as plain lines with procedure, test name and comment,
    // or as keys under [StartData]. A key that has a value wins over its line.
    const QStringList lines = platform::decodeLines(content);
    const auto ini = platform::IniFile::fromBytes(content);
    const auto named = [&](QStringView key, int line) {
        const QString value = GetIniString(ini, u"StartData", key);
        return value.isEmpty() ? lines.value(line).trimmed() : value;
    };
    StartData data{named(u"ProcedureName", 0), named(u"TestName", 1), lines.value(2).trimmed()};
    // Asks whether the key exists, not whether it has a value, so an empty Comment key clears the
    // comment and the third line isn't used. A third line that is the heading of the initial data
    // is no comment either.
    if (ini.hasKey(u"StartData", u"Comment"))
        data.comment = GetIniString(ini, u"StartData", u"Comment");
    else if (data.comment == "[InitialData]")
        data.comment.clear();
    // Brought to one spelling, because checkNames compares it exactly.
    if (data.testName.compare("Random", Qt::CaseInsensitive) == 0)
        data.testName = "Random";

    const Result<float> cRate = sizeIn(ini, u"C-rate"), mass = sizeIn(ini, u"Mass");
    // With both wrong, only the C-rate is reported.
    if (!cRate || !mass)
        return failure(cRate ? mass.error() : cRate.error());
    data.cRate = *cRate;
    data.mass = *mass;
    return data;
}

Result<StartData> checkNames(StartData data, ArchivedTests &archived)
{
    // The name is tested before a path is built from it, so that it can't lead out of the
    // procedure folder. It must be longer than its extension, since start() cuts off the last four
    // characters.
    if (!platform::isPlainFileName(data.procedureFile) || data.procedureFile.size() <= extensionLength
        || !platform::fileExists(paths().TrevikPath + "\\Procedur\\" + data.procedureFile))
        return failure("The test procedure '" + data.procedureFile + "' does not exist");
    if (!platform::isPlainFileName(data.testName))
        return failure("The filename '" + data.testName + "' is not valid");
    // "Random" isn't looked up in the archive, so it can be used again and again.
    if (data.testName != "Random" && archived.have(data.testName))
        return failure("The filename '" + data.testName + "' is not unique");
    return data;
}

Result<void> start(const ChannelFile &file, const StartData &data)
{
    const int channel = file.channel;
    // Counts as success: no error file is written for a channel that the tester lacks.
    if (!file.channelExists())
        return {};
    // Of two requests for one channel the first wins, unless its start left the channel available
    // again.
    if (stateOf(channel) != ChannelState::Available)
        return failure(QString("Channel %1 is not available").arg(channel + 1));
    // startRemotely expects a selected channel, and puts it back to available if the engine
    // refuses.
    changeState(channel, ChannelState::Selected);
    // The engine reads the initial data out of the request file itself, so the file must not be
    // deleted before this.
    state().positions[channel].AddInitInfo =
        dll::LoadInitialDataDLL(qint16(channel), platform::toAnsi(inFolder(file.name)).constData());
    // The engine knows a start from this folder by this option together with the channel's start names.
    startRemotely({.subChNr = channel,
                   .StartOption = records::StartKind::LeaveSubroutine,
                   .Crate = data.cRate,
                   .Mass = data.mass,
                   .CANpos = -1,
                   .TestComment = data.comment},
                  data.procedureFile.chopped(extensionLength), data.testName);
    PublishChannel(channel); // the shell takes a cell that stays free behind its request for refused
    return {};
}

// A request that has taken its place, or is copied there later, is of now.
Result<void> checkAge(const ChannelFile &file)
{
    // take() also removes the note, so it counts for one request only. Without a note it gives 0;
    // a file time that differs from the note means that the file was replaced.
    const records::DateTime outdated = state().outdatedStarts.take(file.name);
    if (outdated == 0 || outdated != platform::fileTime(inFolder(file.name)))
        return {};
    return failure(
        "The request was written long before the tester was started. If it still holds, repeat it");
}

void serveStart(const ChannelFile &file, ArchivedTests &archived)
{
    const QString errorFile = inFolder("RemError." + file.channelText);
    // Called before the early return, so that the note is used up in any case.
    const Result<void> isRecent = checkAge(file);
    const Result<QByteArray> content = platform::readFile(inFolder(file.name));
    // An error file that is still there blocks the channel's next start until it is removed. The
    // request counts as served all the same.
    if (!content || platform::fileExists(errorFile))
        return;
    // The first step that fails skips the later ones, and its text goes into the error file.
    const Result<void> started =
        isRecent.and_then([&] { return parseStart(*content); })
            .and_then([&](const StartData &data) { return checkNames(data, archived); })
            .and_then([&](const StartData &data) { return start(file, data); });
    if (!started)
        (void)platform::appendToFile(errorFile, platform::encodeLines({started.error()}));
}

void storeServedRequests()
{
    platform::IniFile ini;
    for (const auto &[name, written] : state().undeletedRequests.asKeyValueRange())
        ini.writeString(servedSection, name, platform::formatGeneral(written, exactDigits));
    if (const Result<void> saved = ini.save(systemFile(servedFile)); !saved)
        postAlert("The next start of the program may serve old remote requests again. " + saved.error());
}

void removeServed(const ChannelFile &file, records::DateTime written)
{
    QHash<QString, records::DateTime> &undeleted = state().undeletedRequests;
    const Result<void> removed = platform::removeFile(inFolder(file.name));
    // Only the first failure for a name is told to the operator; later passes try the deletion
    // again silently.
    if (!removed && !undeleted.contains(file.name))
        postAlert("A remote request was served, and is not served again. " + removed.error());
    // True when the entry was removed, is new or has another time. An unchanged one doesn't have
    // the list written again with each pass.
    const bool hasChanged =
        removed ? undeleted.remove(file.name) : std::exchange(undeleted[file.name], written) != written;
    if (hasChanged)
        storeServedRequests();
}

// Each request is served once, also when its file can't be deleted.
void serveOnce(const ChannelFile &file, const std::function<void()> &act)
{
    // Taken before the act, because removeServed needs the time of the file that was acted on.
    const records::DateTime written = platform::fileTime(inFolder(file.name)).value_or(0);
    const auto served = state().undeletedRequests.constFind(file.name);
    // The same name with another write time is a new request.
    const bool isServed = served != state().undeletedRequests.cend() && *served == written;
    // Deletes after the act, which still reads the file, and also when the request was served
    // before and only its deletion is left to do.
    const auto remove = qScopeGuard([&] { removeServed(file, written); });
    if (!isServed)
        act();
}

// Or else a copy of one, with its time, would not be served. A share that is away for a moment has no folder.
void forgetDeletedRequests()
{
    const auto isGone = [](const auto &request) {
        return platform::folderExists(inFolder()) && platform::isMissing(inFolder(request.key()));
    };
    if (state().undeletedRequests.removeIf(isGone) != 0)
        storeServedRequests();
}

// A client may still be writing one: it is whole when it has not changed since the pass before.
std::vector<ChannelFile> wholeStarts(std::vector<ChannelFile> files)
{
    // Empties the shared map and refills it with what is still changing, so files that have gone
    // drop out. A new start is never served in the pass that first sees it; it needs a second one
    // with the same content.
    const auto before = std::exchange(state().unfinishedStarts, {});
    std::erase_if(files, [&](const ChannelFile &file) {
        const QByteArray content = platform::readFile(inFolder(file.name)).value_or(QByteArray());
        const bool isWhole = before.contains(file.name) && before[file.name] == content;
        if (!isWhole)
            state().unfinishedStarts[file.name] = content;
        return !isWhole;
    });
    return files;
}

std::vector<ChannelFile> unfinishedStarts()
{
    // The keys are file names, so they yield channels just as a folder listing does. This pass
    // must have gone through wholeStarts before.
    return filesOf(u"RemStart", state().unfinishedStarts.keys());
}

// A stop must not go ahead of the start that it is meant for. Nothing runs there yet.
bool waitsForStart(int channel, std::span<const ChannelFile> starts)
{
    using enum ChannelState;
    const int driving = drivingChannel(channel);
    // Once a test is running, a stop is meant for that test and doesn't wait for a start.
    return platform::isOneOf(stateOf(driving), Available, Selected)
           && std::ranges::count(starts, driving, &ChannelFile::channel) > 0;
}

void serveStarts(const std::vector<ChannelFile> &files)
{
    ArchivedTests archived;
    const std::vector<ChannelFile> unfinished = unfinishedStarts();
    // The engine starts every selected channel.
    for (int channel = 0; !files.empty() && channel < channelCount(); ++channel) {
        if (stateOf(channel) == ChannelState::Selected)
            changeState(channel, ChannelState::Available);
    }
    for (auto file = files.begin(); file != files.end(); ++file) {
        // The range begins with the current file. With starts for channels 3, 5 and 7 and the loop
        // at 5, shell stops for 5 and 7 wait, while one for 3 is served.
        serveShellStops([&](int channel) {
            return waitsForStart(channel, {file, files.end()}) || waitsForStart(channel, unfinished);
        });
        serveOnce(*file, [&] { serveStart(*file, archived); });
        pollMeanwhile();
    }
}

void serve(const std::vector<ChannelFile> &files, void (*act)(int channel))
{
    const std::vector<ChannelFile> unfinished = unfinishedStarts();
    for (const ChannelFile &file : files) {
        // Passing over serveOnce leaves the file in the folder, so a later pass serves it after
        // the start.
        if (file.channelExists() && waitsForStart(file.channel, unfinished))
            continue;
        serveOnce(file, [&] {
            if (file.channelExists())
                act(file.channel);
        });
        pollMeanwhile();
    }
}

QByteArray statusOf(int channel)
{
    // The names are written under the keys that parseStart reads. The procedure gets a
    // four-character extension, the length that a start cuts off.
    const records::VBPositionData &position = state().positions[channel];
    constexpr qsizetype commentLength = 80;
    return platform::encodeLines(
        {"[StartData]", "TestChannel=" + QString::number(channel + 1),
         "TestName=" + platform::trimmedText(position.DataFileName),
         "Comment=" + platform::trimmedText(position.TestComment),
         "ProcedureName=" + platform::trimmedText(position.ProcName) + ".000",
         "ProcedureComment=" + platform::fieldText(position.ProcComment).left(commentLength)});
}

// A channel gets its file when it is in `begins`, and keeps it until the file is stale.
void keepStatusFiles(const QString &stem, const QStringList &names, ChannelState begins,
                     bool (*isStale)(ChannelState))
{
    // Holds only channels whose file has the four-digit name that is written below. A file with a
    // shorter number doesn't count, and the full name is written beside it.
    QSet<int> present;
    for (const ChannelFile &file : filesOf(stem, names)) {
        if (!file.channelExists() || isStale(stateOf(file.channel)))
            (void)platform::removeFile(inFolder(file.name));
        else if (file.channelText.size() == channelDigits)
            present << file.channel;
    }
    for (int channel = 0; channel < channelCount(); ++channel) {
        if (stateOf(channel) != begins || present.contains(channel))
            continue;
        // The number is padded with zeros: channel 11 gets the ending ".0012".
        const QString name = QString("%1.%2").arg(stem).arg(channel + 1, channelDigits, 10, QChar('0'));
        (void)platform::replaceFileUnsynced(inFolder(name), statusOf(channel)); // else with the next pass
    }
}

} // namespace

// Must run before the first pass; otherwise requests that were served but not deleted before the
// program ended would be served again.
Result<void> LoadServedRequests()
{
    return platform::IniFile::load(systemFile(servedFile)).map([](const platform::IniFile &ini) {
        for (const QString &name : ini.keys(servedSection))
            state().undeletedRequests[name] = ini.readFloat(servedSection, name, 0);
    });
}

// Must also run before the first pass. It only notes the old files with their times; checkAge
// refuses them later, so that the client gets an error file.
void noteOutdatedStarts()
{
    // Times are in days, so ten minutes are about 0.0069.
    constexpr records::DateTime tenMinutes = 10.0 / (24 * 60);
    for (const ChannelFile &file : filesOf(u"RemStart", platform::findFiles(inFolder(), "RemStart.*"))) {
        const records::DateTime written = platform::fileTime(inFolder(file.name)).value_or(0);
        if (written < platform::now() - tenMinutes)
            state().outdatedStarts[file.name] = written;
    }
}

void ProcessRemoteCtrlFiles()
{
    using enum ChannelState;
    const QStringList names = platform::findFiles(inFolder(), "Rem*");
    forgetDeletedRequests();
    // Starts go first, so that a stop in the same listing finds its test already started.
    serveStarts(wholeStarts(filesOf(u"RemStart", names)));
    serve(filesOf(u"RemSuspend", names), suspendChannel);
    serve(filesOf(u"RemResume", names), resumeRemotely);
    serve(filesOf(u"RemReset", names), [](int channel) { dll::ResetChan(channel); });
    // Unlike a reset, a clear acts only on a completed channel; on any other it is used up without
    // effect.
    serve(filesOf(u"RemClear", names), [](int channel) {
        if (stateOf(channel) == Completed)
            dll::ResetChan(channel);
    });
    // The file appears when the channel is active and stays through the states between, until the
    // channel is available or completed. The status files come last, so that they show what this
    // pass has changed.
    keepStatusFiles("RemRunning", names, Active,
                    [](ChannelState now) { return now == Available || now == Completed; });
    keepStatusFiles("RemComplete", names, Completed, [](ChannelState now) { return now != Completed; });
}

} // namespace frontend
