#include "chamber/drivers/registry.h"
#include "chamber/windows/controllerform.h"
#include "platform/files/inifile.h"
#include "platform/messages.h"
#include "platform/processes/broadcast.h"
#include "platform/processes/instancelock.h"
#include "platform/texts/numbers.h"
#include "records/devices/chambermode.h"
#include "widgets/program.h"
#include "widgets/windows/filedialogs.h"

TREVIK_PROGRAM_VERSION(2, 0, 0, 1);

namespace {

using formats::Tester;
using platform::InstanceLock;

// From one that finds its place taken, with its number or 0.
constexpr char startedAgain[] = "TvkEVcontrollerStartedAgain";

int refuse(const QString &sentence)
{
    platform::complain(sentence);
    return EXIT_FAILURE;
}

// The one that runs, or else the one that is there.
Tester testerToServe(const QString &named)
{
    const bool isNG = named == u"NG" || formats::isRunning(Tester::NG)
                      || (!formats::isRunning(Tester::TG) && !formats::findInstallation(Tester::TG));
    return isNG && named != u"TG" ? Tester::NG : Tester::TG;
}

// They outlive their tester and its hub, so that they may still serve chambers when the settings have
// changed.
bool isNumberedControllerRunning()
{
    return std::ranges::any_of(std::views::iota(1, records::sharedChambers), [](int number) {
        return InstanceLock::isHeld(chamber::controllerLock(number));
    });
}

bool hasSeveralTypes(Tester tester, const QString &systemFolder)
{
    const formats::ChamberKeys keys = formats::chamberKeys(tester, systemFolder);
    const auto ini = platform::IniFile::load(keys.path);
    return ini && ini->readInt(keys.section, keys.type, 0) == records::SeveralChamberTypes;
}

// What a controller knows of System.ini.
auto placeOf(const chamber::Configuration &configuration)
{
    const chamber::MainLinkSettings &link = configuration.mainLink;
    const platform::SerialSettings &serial = link.serial;
    return std::tuple(configuration.type, link.usesIp, link.address, link.port, link.comPort,
                      link.isComPortAddress, serial.baud, serial.twoStopBits, serial.parity,
                      serial.sevenDataBits);
}

// TvkEVcontroller [NUMBER [TG|NG]]: with chambers of several types, EVHub starts a controller for each
// number.
int run(const QStringList &arguments)
{
    const Tester tester = testerToServe(arguments.value(2));
    const auto installation = formats::findInstallation(tester);
    if (!installation || installation->systemFolder.isEmpty())
        return refuse("System is not set up.");
    const auto number = platform::parseInt(arguments.value(1));
    const auto configuration = chamber::readConfiguration(tester, *installation, number);
    if (!configuration) {
        // Or the tester would start one after the other, each with this message. With several types it starts
        // none without a number, and EVHub needs the common lock.
        Result<std::optional<InstanceLock>> telling;
        if (number || !hasSeveralTypes(tester, installation->systemFolder))
            telling = InstanceLock::tryAcquire(chamber::controllerLock(number));
        return refuse(configuration.error());
    }

    const QString name = chamber::controllerLock(configuration->ownChambers ? number : std::nullopt);
    const Result<std::optional<InstanceLock>> lock = InstanceLock::tryAcquire(name);
    if (!lock)
        return refuse(lock.error());
    if (!*lock) {
        platform::broadcast(startedAgain, number.value_or(0), 0);
        qInfo("The chamber controller runs already; its window may be minimised.");
        return EXIT_SUCCESS; // no chamber has two
    }
    if (!configuration->ownChambers && isNumberedControllerRunning()) {
        return refuse(
            "No chamber is controlled by the present settings until the controllers for several types "
            "that still run are closed.");
    }
    const auto share = chamber::ChamberShare::open();
    if (!share)
        return refuse(share.error());

    const auto host = std::make_shared<chamber::Host>(*configuration, *share);
    host->chooseFile = [](const QString &title, const QString &folder) {
        return widgets::chooseFileToOpen(nullptr, {.title = title, .start = folder}).value_or(QString());
    };
    // A tester starts another one at each of its own starts, and once more when this one has ended.
    const auto listener = platform::BroadcastListener::listen(startedAgain, [&](qint64 other, qint64) {
        const auto present = chamber::readConfiguration(tester, *installation, number);
        const bool isElsewhere = present && placeOf(*present) != placeOf(*configuration);
        if (other == number.value_or(0) && (isElsewhere || host->hasOldSettings()))
            host->endProgram();
    });
    if (!listener)
        return refuse(listener.error());
    chamber::TTrevikEVcontrollerForm form(std::make_unique<chamber::Controller>(host, chamber::makeDriver));
    widgets::showFirst(form);
    return QApplication::exec();
}

} // namespace

int main(int argc, char **argv)
{
    return widgets::runProgram(argc, argv, {"TvkEVcontroller", ownVersion, "temperature-normal"},
                               [] { return run(QApplication::arguments()); });
}
