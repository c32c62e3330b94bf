/*
 * Finds the tester to serve and the number of controllers it needs, and opens the window that
 * starts them. With several chamber types, run goes through coordinate, which takes the hub's
 * locks and has countControllers read the chamber list, generated first if it is missing.
 * Otherwise one controller or none is enough. Other processes see the state of the hub by its
 * instance locks, so the order in which they are taken and how long they live matter.
 */
#include "chamber/hub/evcoordform.h"
#include "chamber/hub/generatemaster.h"
#include "chamber/share/chambershare.h"
#include "chamber/share/startinglock.h"
#include "platform/files/files.h"
#include "platform/files/inifile.h"
#include "platform/messages.h"
#include "platform/processes/instancelock.h"
#include "records/devices/chambermode.h"
#include "widgets/program.h"

TREVIK_PROGRAM_VERSION(2, 0, 0, 1);

namespace {

using formats::Tester;
using platform::InstanceLock;

int refuse(const QString &sentence)
{
    // Unused by name, but it holds the starting lock until the message is closed.
    const auto telling = InstanceLock::tryAcquire(chamber::startingLock);
    platform::complain(sentence);
    return EXIT_FAILURE;
}

std::optional<Tester> chooseTester()
{
    // NG is asked first, so it is chosen if both run.
    for (const Tester tester : {Tester::NG, Tester::TG}) {
        if (formats::isRunning(tester))
            return tester;
    }
    const bool hasTG = formats::findInstallation(Tester::TG).has_value();
    const bool hasNG = formats::findInstallation(Tester::NG).has_value();
    if (!hasTG && !hasNG)
        return std::nullopt;
    const bool choosesNG =
        hasNG
        && (!hasTG
            || platform::confirm(
                "Both TG and NG configurations are found. Do you want to use the NG configuration?"));
    return choosesNG ? Tester::NG : Tester::TG;
}

Result<int> countControllers(const formats::ChamberKeys &settings, const QString &systemFolder)
{
    if (platform::isMissing(systemFolder + u'\\' + formats::chamberMasterName)) {
        if (const auto generated = chamber::GenerateMaster(settings, systemFolder); !generated)
            return failure(generated.error());
    }
    return formats::readChamberMaster(systemFolder).map([](const formats::ChamberMaster &master) {
        // A controller serves a run, so this can be less than the number of chambers.
        return int(master.runs().size());
    });
}

int showHub(Tester tester, int controllerCount, bool staysOpen)
{
    // Kept until startedAll gives it up. The callback refers to this local variable, which is
    // still there because exec() returns before the function ends.
    auto starting = InstanceLock::tryAcquire(chamber::startingLock);
    chamber::TEVCoordForm form(tester == Tester::NG ? "NG" : "TG", controllerCount);
    form.startedAll = [&] {
        starting = std::nullopt;
        if (!staysOpen)
            QApplication::quit();
    };
    widgets::showFirst(form);
    return QApplication::exec();
}

// The first hub holds the controllers' common lock for as long as it is open. Later ones, such as that of a
// restarted tester, only start what is missing.
int coordinate(Tester tester, const formats::ChamberKeys &settings, const QString &systemFolder)
{
    auto hubLock = InstanceLock::tryAcquire("TREVIK_EV_HUB_MUTEX");
    // An error means that the lock couldn't be tried; an empty value inside the result means that
    // another hub holds it.
    if (!hubLock)
        return refuse(hubLock.error());
    const bool isFirst = hubLock->has_value();
    Result<std::optional<InstanceLock>> common;
    if (isFirst) {
        // Declared outside this block so that it is held until showHub returns.
        common = InstanceLock::tryAcquire(chamber::controllerLock());
        if (!common)
            return refuse(common.error());
        if (!*common) {
            hubLock->reset(); // the next one is the first then, also while this one's message is open
            return refuse(
                "A controller for chambers of a single type still runs. Close it, and start EVHub again.");
        }
    }

    const auto count = countControllers(settings, systemFolder);
    // A failed count is told but doesn't end the hub: it opens with 0 controllers, and the first
    // hub goes on holding its locks.
    if (!count)
        refuse(count.error());
    return showHub(tester, count.value_or(0), isFirst);
}

int run()
{
    const auto tester = chooseTester();
    // Without a tester there is no installation either, so the one check below covers both.
    const auto installation = tester ? formats::findInstallation(*tester) : std::nullopt;
    if (!installation || installation->systemFolder.isEmpty())
        return refuse("System is not set up.");
    const formats::ChamberKeys settings = formats::chamberKeys(*tester, installation->systemFolder);
    const auto ini = platform::IniFile::load(settings.path);
    if (!ini)
        return refuse(ini.error());
    const int type = ini->readInt(settings.section, settings.type, records::NoChambers);
    if (type == records::SeveralChamberTypes)
        return coordinate(*tester, settings, installation->systemFolder);
    // A single type needs one controller however many chambers it has, and this hub stays open
    // after starting it.
    return showHub(*tester, type == records::NoChambers ? 0 : 1, true);
}

} // namespace

int main(int argc, char **argv)
{
    return widgets::runProgram(argc, argv, {"EVHub", ownVersion, "temperature-normal"}, run);
}
