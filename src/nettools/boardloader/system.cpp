#include "nettools/boardloader/system.h"

#include "formats/rootconfig.h"
#include "platform/files/files.h"
#include "platform/files/inifile.h"
#include "platform/texts/numbers.h"
#include "records/devices/r950.h"

namespace boardloader {
namespace {

using platform::IniFile;

Q_LOGGING_CATEGORY(lcSystem, "trevik.boardloader.system")

constexpr QStringView hardware = u"Hardware_Configuration";
constexpr int highPowerSystem = 7;
constexpr int defaultPort = 16389;
constexpr char defaultProcessor[] = "192.168.127.40", defaultAux[] = "192.168.127.80";

void addMissingKeys(IniFile &ini, const QString &path)
{
    const std::pair<QStringView, QString> defaults[] = {
        {u"R950_Processor_Boards", "1"},
        {u"Max_Channels", "1"},
        {u"R950_Aux_Boards", "1"},
        {u"R950_MultiSystem", "0"},
        {u"R950_Processor_Board_Address", defaultProcessor},
        {u"R950_Aux_Board_Address", defaultAux},
        {u"R950_Processor_Board_Port", QString::number(defaultPort)},
        {u"R950_Aux_Board_Port", QString::number(records::r950MeasurementPort)},
        {u"R950_BuckBoost_Style", "0"},
        {u"R950_BuckBoost_Address", "192.168.127.60"}};
    bool isChanged = false;
    for (const auto &[key, value] : defaults) {
        if (!ini.hasKey(hardware, key)) {
            ini.writeString(hardware, key, value);
            isChanged = true;
        }
    }
    if (const auto saved = isChanged ? ini.save(path) : Result<void>(); !saved)
        qCWarning(lcSystem).noquote() << saved.error();
}

Result<void> load(TTrevikSystem &system)
{
    const Result<formats::RootConfig> root = formats::readRootConfig();
    if (!root)
        return failure(root.error());
    system.Base = root->rootFolder;
    if (!platform::folderExists(root->systemFolder()))
        return failure(root->systemFolder() + ". Dir does not exist.");
    system.SysPath = root->systemFolder();
    system.SysIni = system.SysPath + "\\System.ini";

    Result<IniFile> ini = IniFile::load(system.SysIni);
    if (!ini)
        return failure(ini.error());
    if (ini->readInt(u"System_Settings", u"SystemType", 0) == highPowerSystem) {
        addMissingKeys(*ini, system.SysIni);
        system.BuckBoostStyle = ini->readInt(hardware, u"R950_BuckBoost_Style", 0);
        system.FirstBuckBoostAddr = ini->readString(hardware, u"R950_BuckBoost_Address");
    }
    return platform::makeFolders(system.Base + "\\CAN\\.config");
}

void read(const IniFile &ini, HardwareConfig &config)
{
    const bool hasBoards =
        ini.hasKey(hardware, u"R950_Aux_Boards") || ini.hasKey(hardware, u"R950_Processor_Boards");
    const IniFile keys = hasBoards ? ini : IniFile();
    const auto count = [&](QStringView key) { return keys.readInt(hardware, key, 0); };
    const auto octet = [&](QStringView key, const char *fallback, int before) {
        return lastOctetOf(keys.readString(hardware, key, fallback)).value_or(before);
    };

    config.auxBoards = count(u"R950_Aux_Boards");
    if (config.auxBoards == 0)
        config.auxBoards = count(u"Auxiliary_Input_Boards");
    config.processorBoards = count(u"R950_Processor_Boards");
    config.bricks = count(u"Max_Channels");
    config.port = quint16(keys.readInt(hardware, u"R950_Processor_Board_Port", defaultPort));
    config.firstAuxOctet = octet(u"R950_Aux_Board_Address", defaultAux, config.firstAuxOctet);
    config.firstProcessorOctet =
        octet(u"R950_Processor_Board_Address", defaultProcessor, config.firstProcessorOctet);
    if (hasBoards) {
        config.controllerBoards = count(u"Channel_Controller_Boards");
        config.isMultiSystem =
            keys.readBool(hardware, u"R950_MultiSystem", false) || config.controllerBoards > 1;
    }
    config.ConfigOK = config.controllerBoards != 1 || (config.bricks != 0 && config.processorBoards != 0);
}

} // namespace

TTrevikSystem LoadSystem()
{
    TTrevikSystem system;
    if (const Result<void> loaded = load(system); !loaded)
        qCWarning(lcSystem).noquote() << loaded.error();
    return system;
}

QString ProductImage(const TTrevikSystem &system, int product)
{
    using enum records::R950Product;
    constexpr std::pair<records::R950Product, const char *> images[] = {
        {Controller, "R950_CONTROLLER.bin"},
        {Brick, "R950_BRICK.bin"},
        {Auxiliary, "R950_Aux.bin"},
        {MiniBrick, "R950_MINIBRICK.bin"},
        {MiniAuxiliary, "R950_MINIAUX.bin"},
        {Pic, "R950_PIC.bin"},
        {R560Controller, "R560_CONTROLLER.bin"},
        {R560Brick, "R560_BRICK.bin"},
        {R560ComboController, "R560_Combo_Controller.bin"},
        {R560ComboBrick, "R560_Combo_Brick.bin"}};
    for (const auto &[each, name] : images) {
        if (int(each) == product)
            return system.Base + u'\\' + name;
    }
    return {};
}

std::optional<int> lastOctetOf(const QString &address)
{
    const QStringList parts = address.split(u'.');
    return parts.size() == 4 ? platform::parseInt(parts.last()) : std::nullopt;
}

void HardwareConfigReader::ReadHardwareConfig(Log &log)
{
    const auto now = std::chrono::steady_clock::now();
    if (m_lastCheck && now - *m_lastCheck < m_checkInterval)
        return;
    m_lastCheck = now;
    if (m_system.SysIni.isEmpty() || !platform::fileExists(m_system.SysIni)) {
        log.add("-- \"System.ini is missing\"");
        return;
    }
    const platform::DateTime written = platform::fileTime(m_system.SysIni).value_or(0);
    if (written == m_soundAsOf)
        return;
    const Result<IniFile> ini = IniFile::load(m_system.SysIni);
    if (!ini) {
        log.add("-- " + ini.error());
        return;
    }
    read(*ini, m_config);
    m_soundAsOf = m_config.ConfigOK ? std::optional(written) : std::nullopt;
    describe(log);
}

void HardwareConfigReader::describe(Log &log) const
{
    if (!m_config.ConfigOK) {
        log.add("[System.ini] -- Potential error(s) in configuration");
        log.add("[System.ini] -- Pls, check [Hardware_Configuration] section");
        log.add();
    }
    log.add("-- Configuration as found.");
    log.add("[ Base ] -- " + m_system.Base);
    log.add("[System] -- " + m_system.SysPath);
    log.add(QString("[System.ini] -- Controller Brd(s): [%1], Brick(s): [%2], Aux Brd(s):")
                .arg(m_config.processorBoards)
                .arg(m_config.bricks));
    if (m_config.ConfigOK) {
        log.last() += QString(" [%1], Buck-Boost-Chan: [%2]")
                          .arg(m_config.auxBoards)
                          .arg(m_system.BuckBoostStyle != 0 ? m_config.bricks : 0);
        return;
    }
    log.last() += QString("[%1]").arg(m_config.auxBoards);
    log.add();
    log.add("-- Suggested corrections(s), System.ini [Hardware_Configuration]");
    log.add("[1] -- R950_Processor_Boards = Max_Channels +1");
}

} // namespace boardloader
