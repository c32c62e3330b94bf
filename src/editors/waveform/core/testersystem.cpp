#include "editors/waveform/core/testersystem.h"

#include "formats/config/installation.h"
#include "formats/config/recordfile.h"
#include "formats/filenames.h"
#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "platform/files/inichange.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "records/channel.h"
#include "records/channelnumbers.h"
#include "records/position.h"
#include "records/positionflags.h"

#include <QLoggingCategory>

namespace waveform {
namespace {

using formats::Tester;
using platform::IniFile;

Q_LOGGING_CATEGORY(lcSystem, "trevik.waveform.system")

constexpr int mostChannels = 10'000;

QString profilePath()
{
    return QString(platform::localAppDataFolder) + "\\Trevik\\ActiveProfile.ini";
}

// The tester copies a waveform when it starts a test, unless an older version did.
bool hasOwnCopy(const TesterSystem &system, const QString &waveform, int channel)
{
    const QString name = waveform + formats::waveformExtension + QString::asprintf("%03d", channel + 1);
    return platform::fileSize(system.SystemFolder + "\\Active\\TestPro\\" + name).value_or(0) > 0;
}

std::optional<TesterSystem> findLegacy()
{
    const std::optional<formats::Installation> found = formats::findInstallation(Tester::TG);
    if (!found || !found->problem.isEmpty() || !platform::fileExists(found->systemFolder + "\\System.ini"))
        return std::nullopt;
    const QString folder = found->programFolder + "\\Waveforms";
    if (const auto made = platform::makeFolders(folder); !made)
        qCWarning(lcSystem).noquote() << made.error();
    return TesterSystem{
        .SystemID = found->systemID, .SystemFolder = found->systemFolder, .QWFFolder = folder};
}

std::optional<TesterSystem> findVeruZuv()
{
    const std::optional<formats::Installation> found = formats::findInstallation(Tester::NG);
    if (!found || !found->problem.isEmpty())
        return std::nullopt;
    return TesterSystem{.SystemID = found->systemID,
                        .SystemFolder = found->systemFolder,
                        .QWFFolder = found->userFolder + "\\Waveforms"};
}

// NG: the settings that its own software keeps as text.
Result<void> LoadNGChanSpecs(TesterSystem &system)
{
    const Result<IniFile> settings = IniFile::load(system.SystemFolder + "\\SystemSettings.ini");
    if (!settings)
        return failure(settings.error());
    const Result<IniFile> channels = IniFile::load(system.SystemFolder + "\\ChanSettings.ini");
    if (!channels)
        return failure(channels.error());
    system.channels =
        std::clamp(settings->readInt(u"Hardware_Configuration", u"TestChans", 2), 0, mostChannels);
    system.ChannelNumberOffset = settings->readInt(u"Software_Configuration", u"ChannelNumberOffset", 0);
    system.SystemChanSpecs.clear();
    for (int channel = 0; channel < system.channels; ++channel) {
        const QString section = QString("Chan_%1").arg(channel, 4, 10, QChar(u'0'));
        const auto read = [&](const QString &key, double fallback) {
            return numberIn(channels->readString(section, key)).value_or(fallback);
        };
        const auto fullScales = [&](const QString &side) {
            const double highest = read(side + "IMaxUser", read(side + "IMax", 5));
            const auto range = [&](int number, double ratio) {
                const double stored = read(QString("%1RangeRatio[%2]").arg(side).arg(number), ratio);
                return stored > 0 ? float(highest / stored) : 0;
            };
            return FullScales{range(1, 33333.333333333336), range(2, 1000), range(3, 33.333333333333336),
                              float(highest)};
        };
        system.SystemChanSpecs.push_back({.Vmax = float(read("Spec.VhighUser", read("Spec.Vhigh", 5))),
                                          .Vmin = float(read("Spec.VlowUser", read("Spec.Vlow", -5))),
                                          .ChgI = fullScales("Chg."),
                                          .DisI = fullScales("Dis.")});
    }
    return {};
}

template<typename Record>
Result<std::vector<Record>> readAll(const QString &path, int count)
{
    std::vector<Record> list;
    return formats::readRecords<Record>(path, count,
                                        [&](int, const Record &record) { list.push_back(record); })
        .and_then([&]() -> Result<std::vector<Record>> {
            if (std::ssize(list) != count)
                return failure(
                    QString("\"%1\" has %2 records in place of %3. Let the tester program write it again.")
                        .arg(path)
                        .arg(list.size())
                        .arg(count));
            return std::move(list);
        });
}

// Gives the ranges that the board lacks a full scale of practically nothing.
void setAsideMissingRanges(records::CdParm &charge, const records::BrdTypeStruct &board)
{
    constexpr double missing = 1e9;
    enum { Dual = 1, Triple = 2 }; // SpecialRange
    if (board.SpecialRange == Dual || board.SpecialRange == Triple || board.brdType == 7)
        charge.Ratio2 = missing;
    if (board.SpecialRange == Dual || board.brdType == 6 || board.brdType == 7)
        charge.Ratio3 = missing;
}

FullScales fullScalesOf(const records::CdParm &side)
{
    const auto range = [&](double ratio) { return ratio > 0 ? float(side.Imax / ratio) : 0; };
    return {range(side.Ratio1), range(side.Ratio2), range(side.Ratio3), side.Imax};
}

Result<void> LoadLegacyChanSpecs(TesterSystem &system)
{
    const Result<IniFile> ini = IniFile::load(system.SystemFolder + "\\System.ini");
    if (!ini)
        return failure(ini.error());
    const auto count = [&](QStringView key) {
        return std::clamp(ini->readInt(u"Hardware_Configuration", key, 0), 0, mostChannels);
    };
    system.ChannelNumberOffset = ini->readInt(u"System_Settings", u"ChannelNumberOffset", 0);
    system.channels = count(u"Max_Channels");
    if (system.channels == 0) {
        system.channels = 1;
        system.SystemChanSpecs = {defaultSpec};
        return {};
    }
    const auto in = [&](const char *name) { return system.SystemFolder + u'\\' + name; };
    const auto channels = readAll<records::ChParm>(in("chData.cfg"), system.channels);
    if (!channels)
        return failure(channels.error());
    const auto places = readAll<records::ExtParam>(in("Ext.cfg"), system.channels);
    if (!places)
        return failure(places.error());
    const auto boards = readAll<records::BrdTypeStruct>(in("Brd.cfg"), count(u"Channel_Controller_Boards"));
    if (!boards)
        return failure(boards.error());

    std::vector<TChanSpec> specs;
    for (int channel = 0; channel < system.channels; ++channel) {
        records::ChParm parameters = (*channels)[channel];
        const int board = (*places)[channel].BrdNr;
        if (board >= 0 && board < std::ssize(*boards))
            setAsideMissingRanges(parameters.chg, (*boards)[board]);
        specs.push_back({.Vmax = parameters.maxV,
                         .Vmin = parameters.minV,
                         .ChgI = fullScalesOf(parameters.chg),
                         .DisI = fullScalesOf(parameters.dis)});
    }
    const auto isFirst = [&](const TChanSpec &spec) { return spec == specs.front(); };
    if (std::ranges::all_of(specs, isFirst))
        specs.resize(1);
    system.SystemChanSpecs = std::move(specs);
    return {};
}

} // namespace

Result<TChanSpec> TesterSystem::specOf(int channelNumber) const
{
    const qint64 index = records::channelOfShown(channelNumber, ChannelNumberOffset);
    if (SystemChanSpecs.empty())
        return failure("No spec found");
    if (index >= channels)
        return failure(QString("System contains only %1 channels.")
                           .arg(records::shownNumber(channels - 1, ChannelNumberOffset)));
    if (index < 0)
        return failure(
            QString("This system is using Channel Number Offset and cannot address channels below %1.")
                .arg(records::shownNumber(0, ChannelNumberOffset)));
    return SystemChanSpecs[SystemChanSpecs.size() == 1 ? 0 : index];
}

TesterSystem DetectSystem(const std::function<bool(const QString &question)> &asksForNG)
{
    SystemMode mode = formats::isRunning(Tester::NG)   ? SystemMode::VeruZuv
                      : formats::isRunning(Tester::TG) ? SystemMode::Legacy
                                                       : SystemMode::Nothing;
    const std::optional<TesterSystem> legacy = mode == SystemMode::VeruZuv ? std::nullopt : findLegacy();
    const std::optional<TesterSystem> newer = mode == SystemMode::Legacy ? std::nullopt : findVeruZuv();
    if (mode == SystemMode::Nothing) {
        const auto answer = [&](const char *finding) {
            return asksForNG(QString(finding) + " Do you want to use the NG configuration?");
        };
        const bool takesNewer = legacy && newer   ? answer("Both TG and NG configurations are found.")
                                : legacy || newer ? newer.has_value()
                                                  : answer("No system configurations are found.");
        mode = takesNewer ? SystemMode::VeruZuv : SystemMode::Legacy;
    }
    TesterSystem system = (mode == SystemMode::VeruZuv ? newer : legacy).value_or(TesterSystem());
    system.mode = mode;
    return system;
}

Result<void> LoadChanSpecs(TesterSystem &system)
{
    if (system.isVeruZuv())
        return LoadNGChanSpecs(system);
    if (!system.SystemFolder.isEmpty())
        return LoadLegacyChanSpecs(system);
    system.channels = 1;
    system.SystemChanSpecs = {defaultSpec};
    return {};
}

Result<std::optional<int>> channelThatNeeds(const TesterSystem &system, const QString &path)
{
    std::optional<int> playing;
    if (system.mode != SystemMode::Legacy || system.SystemFolder.isEmpty()
        || platform::realPath(platform::folderOf(path)) != platform::realPath(system.QWFFolder))
        return playing;
    const QString name = platform::baseNameOf(path);
    const auto look = [&](int index, const records::PositionData &position) {
        const bool runs = position.Flags & records::waveformRunsFlag;
        // It has no ending; what follows a dot is part of the name.
        const QString played = platform::trimmedText(position.ProcName);
        if (!playing && runs && played.compare(name, Qt::CaseInsensitive) == 0
            && !hasOwnCopy(system, played, index))
            playing = int(records::shownNumber(index, system.ChannelNumberOffset));
    };
    return formats::readRecords<records::PositionData>(system.SystemFolder + "\\Position.dat", mostChannels,
                                                       look)
        .map([&] { return playing; });
}

Result<Preferences> readPreferences(const TesterSystem &system)
{
    return IniFile::load(profilePath()).map([&](const IniFile &profile) {
        const auto read = [&](QStringView key) { return profile.readInt(u"Preferences", key, 0); };
        Preferences preferences{.compression = read(u"compression")};
        if (system.isVeruZuv() && read(u"QWFSaveChan") == 1)
            preferences.savedChannel = read(u"SaveSetting");
        return preferences;
    });
}

Result<void> storeCompression(int choice)
{
    if (!platform::fileExists(profilePath()))
        return {};
    return platform::changeIni(
        profilePath(), [&](IniFile &profile) { profile.writeInt(u"Preferences", u"compression", choice); });
}

} // namespace waveform
