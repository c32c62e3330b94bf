#include "engine/base/stores/debugsettings.h"

#include "engine/base/state/shared.h"
#include "platform/files/files.h"
#include "platform/files/inichange.h"

namespace engine::base {
namespace {

constexpr qint32 maxBypassSteps = 50;
constexpr qint32 maxDataPointsPerBoard = 128;

constinit UnitOf<DebugSettings> state;

void readAndComplete(platform::IniFile &ini, DebugSettings &to)
{
    QStringView section = u"General";
    const auto take = [&](QStringView key, auto &value) { platform::settle(ini, section, key, value); };
    const auto takeUpTo = [&](qint32 limit, QStringView key, qint32 &value) {
        value = std::min(ini.readInt(section, key, value), limit);
        ini.writeInt(section, key, value);
    };
    take(u"DumpDLCheck", to.DumpDLCheck);
    take(u"EnableCommStats", to.EnableCommStats);
    take(u"ReTxCountSysTyp0", to.ReTxCountSysTyp0);
    take(u"LogReTx", to.LogReTx);

    section = u"WaveFormDebugging";
    take(u"BlockJumpMethod", to.BlockJumpMethod);
    take(u"FastTxSegDelayMS2", to.FastTxSegDelayMS2);
    take(u"FastTxSegDelayMS3", to.FastTxSegDelayMS3);
    takeUpTo(maxBypassSteps, u"MaxStepInBlockForBypass", to.MaxStepInBlockForBypass);
    takeUpTo(maxDataPointsPerBoard, u"MaxDataPointsPerBoard", to.MaxDataPointsPerBoard);
    to.LogAllEvents = true; // the default of a tester that has the file
    take(u"LogAllEvents", to.LogAllEvents);

    section = u"SMB";
    take(u"SpecialClientStat", to.SpecialClientStat);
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
