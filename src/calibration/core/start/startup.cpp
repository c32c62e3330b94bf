/*
 * Does the checks, locks and preparations that come before the main window, and a few services on
 * a loaded Tester. prepareSystem reads the root configuration, makes sure that no tester program
 * is running and only then creates folders and files. The lock functions tell apart a lock that is
 * held elsewhere, which refuses the start, and one that can't be used at all, which is only
 * logged. The rest looks through the channels or copies configuration files.
 */
#include "calibration/core/start/startup.h"

#include "formats/config/serialsettings.h"
#include "formats/rootconfig.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/oneof.h"
#include "platform/processes/programs.h"
#include "records/channel.h"
#include "records/channelstate.h"

#include <QFileInfo>

namespace calibration {
namespace {

using platform::isOneOf;
using records::CdParm;

constexpr char testerRuns[] = "Please shut down the TvkTest32 program before running Trevik Calibration.";

// Nothing where there are no locks, as on some network drives.
Result<std::optional<platform::InstanceLock>>
orRefusal(const Result<std::optional<platform::InstanceLock>> &lock)
{
    // Three outcomes: an error is logged and the program goes on without a lock, an empty optional
    // means that another program holds it and becomes a refusal, and a lock is passed on.
    if (!lock) {
        qWarning().noquote() << lock.error();
        return std::nullopt;
    }
    return *lock ? lock : failure(testerRuns);
}

Result<void> makeFolders(const Paths &paths)
{
    for (const QString &folder : {paths.TrevikPath + "\\Procedur\\RegimeFiles",
                                  paths.inSystem("Active\\RegimeFiles"), paths.TrevikPath + "\\Waveforms"}) {
        if (const auto made = platform::makeFolders(folder); !made)
            return made;
    }
    return {};
}

// The tabs show only the ranges that a board has; those of range n count from its type on.
bool hasDefaultSlope(const records::ChParm &channel, int brdType)
{
    // One direction is enough: a charge slope of 1 counts even if the discharge slope has been
    // calibrated. The comparison is exact, so 1.0001 is no default.
    const auto either = [&](float CdParm::*slope) {
        return channel.chg.*slope == 1.f || channel.dis.*slope == 1.f;
    };
    if (either(&CdParm::Vslope) || either(&CdParm::Islope3))
        return true;
    // From here on the board type decides. For type 7 only Islope1 is added to the two slopes
    // above, so a 1 in its Islope2 or Islope is ignored.
    if (isOneOf(brdType, 1, 3, 6) && either(&CdParm::Islope2))
        return true;
    if (isOneOf(brdType, 1, 3, 6, 7) && either(&CdParm::Islope1))
        return true;
    return isOneOf(brdType, 1, 3) && either(&CdParm::Islope);
}

} // namespace

bool isSystemSetUp()
{
    return platform::fileExists(formats::rootConfigPath);
}

bool isAdministrator()
{
    // Before the first set-up there is no file to ask about, so the right to write to its folder
    // decides.
    const QFileInfo file(platform::nativePath(formats::rootConfigPath));
    return file.exists() ? file.isWritable() : QFileInfo(file.path()).isWritable();
}

Result<platform::InstanceLock> takeLock()
{
    return platform::InstanceLock::tryAcquire("TREVIK_CALIBRATION_MUTEX")
        .and_then([](const std::optional<platform::InstanceLock> &lock) -> Result<platform::InstanceLock> {
            // An empty optional isn't an error of the lock itself: it says that another instance
            // has it.
            if (!lock)
                return failure("Trevik calibration is already running.");
            return *lock;
        });
}

Result<std::optional<platform::InstanceLock>> lockSystem()
{
    // A root configuration that can't be read is a failure here, unlike a lock that can't be used,
    // which orRefusal lets pass.
    return formats::readRootConfig().and_then([](const auto &root) {
        return orRefusal(platform::InstanceLock::tryAcquireFile(root.systemLock()));
    });
}

Result<std::optional<platform::InstanceLock>> lockAdapter(const Tester &tester)
{
    const QString &name = tester.settings.Net_Adapter_Name;
    if (name.isEmpty())
        return std::nullopt;
    return orRefusal(platform::InstanceLock::tryAcquireAdapter(name));
}

Result<void> checkAlone()
{
    if (platform::InstanceLock::isHeld("TvkTest32"))
        return failure(testerRuns);
    // Tested second, so that the sentence about TvkTest32 wins when both run. The empty text ends
    // the program without a message.
    if (platform::isProgramRunning("vazovu5"))
        return failure({});
    return {};
}

Result<Paths> prepareSystem()
{
    const auto root = formats::readRootConfig();
    if (!root)
        return failure("C:\\DuvEzav.cfg does not exist.  Please check settings.");
    const Paths paths{root->rootFolder, root->systemFolder(), root->systemName};
    // checkAlone comes first, so that nothing is written beside a running tester. The lambdas may
    // refer to locals because the chain has run to its end when the function returns.
    return checkAlone()
        .and_then([&] { return makeFolders(paths); })
        .and_then([&] { return formats::CreatePBcommFile(paths.SystemPath); })
        .and_then([&] {
            const QString combinations = paths.inSystem("combCh.cfg");
            // Only a missing file is created, as an empty one; existing content must not be
            // overwritten.
            return platform::isMissing(combinations) ? platform::replaceFile(combinations, {})
                                                     : Result<void>();
        })
        .map([&] { return paths; });
}

std::optional<int> firstFreeChannel(const Tester &tester)
{
    for (int channel = 0; channel < tester.channelCount(); ++channel) {
        if (tester.stateOf(channel) == records::ChannelState::Available)
            return channel;
    }
    return std::nullopt;
}

QString copyConfigFiles(const Tester &tester)
{
    const QString target = tester.paths().inSystem("Configuration File Copies");
    QStringList faults;
    // A failure here doesn't end the work: the copies are still tried, and each one that fails
    // adds its own line to the answer.
    if (const auto made = platform::makeFolders(target); !made)
        faults << made.error();
    for (const char *mask : {"*.ini", "*.cfg"}) {
        for (const QString &name : platform::findFiles(tester.paths().SystemPath, mask)) {
            if (name != u"CalibrateCS.ini"
                && !platform::copyFile(tester.paths().SystemPath + u'\\' + name, target + u'\\' + name))
                faults << "Error: " + name + "not copied";
        }
    }
    if (faults.isEmpty())
        return "Configuration files successfully copied to " + target;
    return (faults << "One or more configuration files failed to copy to " + target).join(u'\n');
}

QString CheckForDefaults(const Tester &tester)
{
    QStringList numbers;
    for (int channel = 0; channel < tester.channelCount(); ++channel) {
        // The board type is looked up for each channel, as boards of one tester may differ in
        // their ranges. The text stays empty when no channel has a default slope.
        if (hasDefaultSlope(tester.ChParms[channel], tester.boardTypeOf(channel).brdType))
            numbers << QString::number(tester.shownNumber(channel));
    }
    return numbers.join(", ");
}

} // namespace calibration
