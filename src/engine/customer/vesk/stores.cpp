#include "engine/customer/vesk/stores.h"

#include "engine/base/state/shared.h"
#include "engine/dialogs/textfile.h"
#include "engine/link/polling/longwork.h"
#include "platform/files/files.h"
#include "platform/files/inifile.h"
#include "platform/texts/numbers.h"

namespace engine::customer::vesk {
namespace {

using platform::IniFile;

constexpr QStringView setupFile = u"VESKSetup.ini", statusFile = u"VESKStatus.ini";
constexpr QStringView general = u"General", badSection = u"Bad";
constexpr int shortestSwitchTime = 15, longestSwitchTime = 60;

Result<IniFile> load(QStringView name)
{
    const QString path = base::systemFile(name);
    if (platform::isMissing(path))
        return IniFile();
    return dialogs::readSmallTextFile(path).and_then(
        [&](const QStringList &) { return IniFile::load(path); });
}

Result<void> change(QStringView name, const std::function<void(IniFile &)> &write)
{
    return load(name).and_then([&](IniFile ini) {
        write(ini);
        return ini.save(base::systemFile(name));
    });
}

QString badKey(int channel)
{
    return QString::asprintf("Chan%03d", channel + 1);
}

quint32 startCountIn(const IniFile &ini)
{
    return quint32(platform::parseInt64(ini.readString(general, u"StartCount")).value_or(0));
}

// Nothing while it is out of reach.
std::optional<QString> exchangeFolderIn(const IniFile &ini)
{
    QString folder = ini.readString(general, u"XMLPath");
    if (folder.endsWith(u'\\'))
        folder.chop(1);
    const bool isThere =
        !folder.isEmpty() && link::whilePolling([&] { return platform::folderExists(folder); });
    return isThere ? std::optional(folder) : std::nullopt;
}

} // namespace

Result<void> LoadSetup(TSetupData &setup)
{
    const Result<IniFile> loaded = load(setupFile);
    const IniFile ini = loaded.value_or(IniFile());
    const TSetupData usual;
    const int switchTime = ini.readInt(general, u"AB_switch_time", usual.AB_switch_time);
    const int waitTime = ini.readInt(general, u"BarcodeWaitTime", usual.BarcodeWaitTime);
    setup = {.TesterNumber = ini.readInt(general, u"TesterNumber", 0),
             .AB_switch_time = switchTime < shortestSwitchTime || switchTime > longestSwitchTime
                                   ? usual.AB_switch_time
                                   : switchTime,
             .AdmPassword = ini.readString(general, u"Password"),
             .EngPassword = ini.readString(general, u"EngPassword"),
             .NoArchiveFile = ini.readBool(general, u"NoArchiveFile", false),
             .EngAccess = ini.readBool(general, u"EngAccess", false),
             .XMLPath = exchangeFolderIn(ini).value_or(base::shared().paths.TrevikPath),
             .DigOutOption = DigitalOutputs(ini.readInt(general, u"DigOutOption", 0)),
             .BarcodeWaitTime = waitTime > 0 ? waitTime : usual.BarcodeWaitTime,
             .isLoaded = loaded.has_value()};
    return loaded.map([](const IniFile &) {});
}

void findExchangeFolder(TSetupData &setup)
{
    setup.XMLPath = exchangeFolderIn(load(setupFile).value_or(IniFile())).value_or(setup.XMLPath);
}

Result<void> StoreSetup(const TSetupData &setup)
{
    return change(setupFile, [&](IniFile &ini) {
        ini.writeInt(general, u"TesterNumber", setup.TesterNumber);
        ini.writeInt(general, u"AB_switch_time", setup.AB_switch_time);
        // A share that is out of reach today is not forgotten.
        if (ini.readString(general, u"XMLPath").isEmpty())
            ini.writeString(general, u"XMLPath", setup.XMLPath);
        ini.writeBool(general, u"NoArchiveFile", setup.NoArchiveFile);
        ini.writeBool(general, u"EngAccess", setup.EngAccess);
        if (!setup.AdmPassword.isEmpty())
            ini.writeString(general, u"Password", setup.AdmPassword);
        if (!setup.EngPassword.isEmpty())
            ini.writeString(general, u"EngPassword", setup.EngPassword);
    });
}

Result<void> storeScreenOptions(int BarcodeWaitTime, DigitalOutputs DigOutOption)
{
    return change(setupFile, [&](IniFile &ini) {
        ini.writeInt(general, u"BarcodeWaitTime", BarcodeWaitTime);
        ini.writeInt(general, u"DigOutOption", int(DigOutOption));
    });
}

Result<void> LoadStatus(Station &station)
{
    return load(statusFile).map([&](const IniFile &ini) {
        station.StatusData_StartCount = startCountIn(ini);
        for (int channel = 0; channel < channelCount; ++channel)
            station.VESKTestData[channel].Bad = ini.readBool(badSection, badKey(channel), false);
    });
}

Result<void> StoreStatus(Station &station, quint32 newStarts)
{
    quint32 count = 0;
    const auto write = [&](IniFile &ini) {
        count = std::max(station.StatusData_StartCount, startCountIn(ini)) + newStarts;
        ini.writeInt(general, u"StartCount", count);
        for (int channel = 0; channel < channelCount; ++channel)
            ini.writeBool(badSection, badKey(channel), station.VESKTestData[channel].Bad);
    };
    return change(statusFile, write).map([&] { station.StatusData_StartCount = count; });
}

} // namespace engine::customer::vesk
