#include "engine/base/stores/debugsettings.h"

#include "engine/base/state/shared.h"
#include "platform/files.h"
#include "platform/inifile.h"

namespace engine::base {
namespace {

constexpr qint32 maxBypassSteps = 50;
constexpr qint32 maxDataPointsPerBoard = 128;

constinit UnitOf<DebugSettings> state;

void readAndComplete(platform::IniFile &ini, DebugSettings &to)
{
    QStringView section;
    const auto flag = [&](QStringView key, bool &value) {
        value = ini.readBool(section, key, value);
        ini.writeBool(section, key, value);
    };
    const auto number = [&](QStringView key, qint32 &value, qint32 limit = INT_MAX) {
        value = std::min(ini.readInt(section, key, value), limit);
        ini.writeInt(section, key, value);
    };

    section = u"General";
    flag(u"DumpDLCheck", to.DumpDLCheck);
    flag(u"EnableCommStats", to.EnableCommStats);
    number(u"ReTxCountSysTyp0", to.ReTxCountSysTyp0);
    flag(u"LogReTx", to.LogReTx);

    section = u"WaveFormDebugging";
    number(u"BlockJumpMethod", to.BlockJumpMethod);
    number(u"FastTxSegDelayMS2", to.FastTxSegDelayMS2);
    number(u"FastTxSegDelayMS3", to.FastTxSegDelayMS3);
    number(u"MaxStepInBlockForBypass", to.MaxStepInBlockForBypass, maxBypassSteps);
    number(u"MaxDataPointsPerBoard", to.MaxDataPointsPerBoard, maxDataPointsPerBoard);
    to.LogAllEvents = true; // the default of a tester that has the file
    flag(u"LogAllEvents", to.LogAllEvents);

    section = u"SMB";
    flag(u"SpecialClientStat", to.SpecialClientStat);
}

bool readSwitch(QStringView file, QStringView section, QStringView key, bool fallback)
{
    const Result<platform::IniFile> ini = platform::IniFile::load(systemFile(file));
    return ini ? ini->readBool(section, key, fallback) : fallback;
}

} // namespace

Unit &debugSettingsUnit()
{
    return state;
}

DebugSettings &debugSettings()
{
    return *state;
}

Result<void> LoadDebugSettings()
{
    *state = {};
    const QString path = systemFile(u"Debug.ini");
    if (platform::isMissing(path))
        return {};
    return platform::IniFile::load(path).map([&](platform::IniFile ini) {
        const QByteArray before = ini.toBytes();
        readAndComplete(ini, *state);
        // Only so that its reader sees all the keys: a read-only file is as good without them.
        if (ini.toBytes() != before)
            (void)ini.save(path);
    });
}

bool ReadDebugIniBool(QStringView section, QStringView key, bool fallback)
{
    return readSwitch(u"Debug.ini", section, key, fallback);
}

bool ReadSystemIniBool(QStringView section, QStringView key, bool fallback)
{
    return readSwitch(u"System.ini", section, key, fallback);
}

} // namespace engine::base
