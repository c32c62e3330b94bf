#include "engine/start/request/names.h"

#include "engine/base/recording/datapaths.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/shared.h"
#include "engine/link/polling/longwork.h"
#include "engine/link/vocabulary.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/request/chamber.h"
#include "formats/storedtexts.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "records/position.h"

#include <QRegularExpression>

namespace engine::start {
namespace {

constexpr qsizetype maxTestNameLength = 256;

Checked checkName(const QString &name, QLatin1String extension, const char *what)
{
    const QStringList components = name.split(QRegularExpression(R"([\\/])"));
    if (!std::ranges::all_of(components, platform::isPlainFileName) || !name.endsWith(extension))
        return objection(StartResult::InvalidName, QString("\"%1\" is not the name of %2.").arg(name, what));
    return {};
}

bool findFileNamed(const QString &folder, const QString &name)
{
    return !findFilesPolling(folder, name + ".*").isEmpty();
}

} // namespace

QStringList findFilesPolling(const QString &folder, const QString &mask)
{
    return link::whilePolling([&] { return platform::findFiles(folder, mask); });
}

void renamePreparedTest(int channel, const QString &dataFileName)
{
    const QByteArray procedure = procedureCopyOf(channel);
    DeleteActiveProcedureCopies(channel);
    SetChannelDataFileName(channel, dataFileName);
    keepProcedureCopy(channel, procedure);
}

Checked checkProcedureName(const QString &name)
{
    // The channel keeps the name without its extension: any other one would run a namesake of the file.
    return checkName(name, procedureExtension, "a .000 file in the procedure folder");
}

Checked checkCalledName(const QString &name)
{
    return name.endsWith(waveformExtension) ? checkName(name, waveformExtension, "a waveform")
                                            : checkProcedureName(name);
}

Checked checkRegimeName(const QString &name)
{
    return checkName(name, {}, "a regime");
}

Checked checkCANProfile(const QString &name, int position, bool goesOn)
{
    if (!name.isEmpty() && !platform::isPlainFileName(name))
        return objection(StartResult::InvalidName,
                         QString("\"%1\" is not the name of a CAN profile.").arg(name));
    if (name.isEmpty() || goesOn || position < 0 || position >= base::settings().CAN_Channels)
        return {};
    // Without its profile the test would run with the signals and limits of the position's last one.
    if (platform::isMissing(inCANFolder(name)))
        return objection(StartResult::InvalidName,
                         QString("There is no CAN profile \"%1\" in the CAN folder.").arg(name));
    if (const Result<QByteArray> content = platform::readFile(inCANFolder(name)); !content)
        return objection(StartResult::InvalidName, content.error());
    return {};
}

std::optional<int> findTestOnCANPosition(int position, int except)
{
    using enum records::ChannelState;
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        const records::VBPositionData &other = base::shared().positions[channel];
        if (channel != except && other.CANpos == position + 1
            && !link::isOneOf(other.Stat, Available, Selected, Completed))
            return channel;
    }
    return {};
}

Checked checkCANPositionIsFree(int position, const QString &profile)
{
    const auto &rows = base::arrays().canPositions;
    if (profile.isEmpty() || position >= base::settings().CAN_Channels || !rows.has(position)
        || rows[position].DataReq.empty())
        return {};
    const std::optional<int> user = findTestOnCANPosition(position);
    if (!user)
        return {};
    const Result<QByteArray> content = platform::readFile(inCANFolder(profile));
    if (content
        && formats::haveSameSignals(formats::parseCanProfile(*content).DataReq, rows[position].DataReq))
        return {};
    return objection(
        StartResult::ChannelInUse,
        QString("The test on channel %1 needs CAN position %2 with its present signals. Start with its "
                "profile \"%3\", choose another position, or wait until it is over.")
            .arg(base::shownNumber(*user))
            .arg(position + 1)
            .arg(rows[position].ProfileName));
}

Checked checkTestName(const QString &name)
{
    if (name.size() > maxTestNameLength
        || platform::isTooLongFileName(name + "." + base::FormatChannelNumber(0)))
        return objection(
            StartResult::NameTooLong,
            formats::withByteCount("The maximum length of the data file name is 256 characters.", name));
    if (!platform::isPlainFileName(name))
        return objection(StartResult::InvalidName,
                         R"(Enter a data file name that holds none of the characters \ / : * ? " < > |.)");
    return {};
}

Checked checkNameIsUnique(const QString &name)
{
    const QString advice =
        R"(Enter another max. 25 character data file identifier. Use "Random" if you do not care.)";
    if (findFileNamed(archiveFolder(), name))
        return objection(StartResult::NameInArchive, name + " is not a unique filename. " + advice);
    if (findFileNamed(archivedProceduresFolder(), name))
        return objection(StartResult::NameInTestPro,
                         name + " is not a unique filename. Look in TestPro. " + advice);
    return {};
}

bool asksForRandomName(const QString &name)
{
    return name.compare("RANDOM", Qt::CaseInsensitive) == 0;
}

} // namespace engine::start
