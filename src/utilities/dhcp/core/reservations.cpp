#include "utilities/dhcp/core/reservations.h"

#include "formats/config/chambermaster.h"
#include "platform/files/inifile.h"
#include "platform/texts/text.h"
#include "records/devices/chambermode.h"

namespace dhcp {
namespace {

using platform::IniFile;

constexpr char multiplexerNetwork[] = "192.168.127.";
constexpr int mostSections = 1000, lastAddress = 254;

QString numbered(const char *name, int number)
{
    return QString("%1_%2").arg(name).arg(number, 3, 10, QChar(u'0'));
}

class Reservations
{
public:
    explicit Reservations(const QString &systemFolder)
        : m_systemFolder(systemFolder), m_system(settings("System.ini"))
    {}

    Result<std::vector<TClient>> all()
    {
        addChambers();
        addAnalyzers();
        for (int gateway = 1; gateway <= count(m_system, u"CAN", u"Channels", 0); ++gateway)
            addNamed(ClientKind::CanController, m_system, numbered("CAN", gateway), u"IP");
        addNamed(ClientKind::Plc, m_system, u"KostrelControl", u"PLC_IP");
        addNamed(ClientKind::AgilentSupply, m_system, u"SET-TWO-EXT-PS", u"AgilentIP");
        addNamed(ClientKind::TdkSupply, m_system, u"SET-TWO-EXT-PS", u"TDK_IP");
        if (!m_system.readBool(u"FRA_Settings", u"Use_DHCP", true))
            addMultiplexers();
        addBalancers();
        if (!m_problem.isEmpty())
            return failure(m_problem);
        return std::move(m_clients);
    }

private:
    template<typename T>
    T valueOf(Result<T> read)
    {
        if (!read)
            m_problem = read.error();
        return std::move(read).value_or(T());
    }
    IniFile settings(const QString &name) { return valueOf(IniFile::load(m_systemFolder + u'\\' + name)); }
    static int count(const IniFile &ini, QStringView section, QStringView key, int fallback)
    {
        return std::clamp(ini.readInt(section, key, fallback), 0, mostSections - 1);
    }
    int analyzerCount() const { return count(m_system, u"FRA_Settings", u"MaxFRA", 0); }

    void add(ClientKind type, const TIPAddr &address)
    {
        m_clients.push_back(
            {.ClientIPAddr = address, .FixedIP = true, .ClientRAWAddr = noBoard, .ClientType = type});
    }
    void addNamed(ClientKind type, const IniFile &ini, QStringView section, QStringView key)
    {
        if (const QString address = platform::trim(ini.readString(section, key)); !address.isEmpty())
            add(type, IPStrToAddr(address));
    }
    void addMultiplexer(ClientKind type, MacAddress mac, int board)
    {
        mac.back() = quint8(board);
        add(type, IPStrToAddr(multiplexerNetwork + QString::number(board)));
        m_clients.back().ClientMACAddr = mac;
        m_clients.back().ClientRAWAddr = quint16(board);
    }

    void addChambers();
    void addAnalyzers();
    void addMultiplexers();
    void addBalancers();

    QString m_systemFolder;
    QString m_problem;
    IniFile m_system;
    std::vector<TClient> m_clients;
};

void Reservations::addChambers()
{
    constexpr int lastSimple = 22, severalInARow = 23, lastWithOwnFile = 255, mostInARow = 10;
    const QString section = "System_Settings";
    const int type = m_system.readInt(section, u"Environmental_Chamber", records::NoChambers);
    TIPAddr address = IPStrToAddr(m_system.readString(section, u"Environmental_Chamber_IP"));
    if (type == records::SeveralChamberTypes) {
        const auto master = valueOf(formats::readChamberMaster(m_systemFolder));
        for (const auto &chamber : master.chambers) {
            if (chamber.Use_IP && !platform::trim(chamber.IP_Address).isEmpty())
                add(ClientKind::Chambers, IPStrToAddr(chamber.IP_Address));
        }
    } else if (type > lastWithOwnFile || type <= records::NoChambers) {
        return;
    } else if (type > severalInARow) {
        const IniFile chambers = settings(QString("EVType%1.ini").arg(type));
        const int last = count(chambers, u"General_Settings", u"MaxChambers", 1);
        for (int chamber = 1; chamber <= last; ++chamber)
            addNamed(ClientKind::Chambers, chambers, formats::chamberSection(chamber), u"IP_Address");
    } else if (type == severalInARow) {
        const int chambers =
            std::clamp(m_system.readInt(section, u"Environmental_Chamber_Max", 2), 1, mostInARow);
        for (int chamber = 0; chamber < chambers; ++chamber, ++address.back())
            add(ClientKind::Chambers, address);
    } else if (type <= lastSimple && m_system.readBool(section, u"Environmental_Chamber_Use_IP", false)) {
        add(ClientKind::Chambers, address);
    }
}

void Reservations::addAnalyzers()
{
    static const std::map<int, QStringList> addressKeys{
        {2, {"IP_Addr"}}, {5, {"IPAddrOf1470"}}, {6, {"IP_Address", "FRA_IP_Address"}}};
    for (int unit = 0; unit < analyzerCount(); ++unit) {
        const QString section = numbered("FRA", unit);
        const auto keys = addressKeys.find(m_system.readInt(section, u"FRA_Type", -1));
        for (const QString &key : keys == addressKeys.end() ? QStringList() : keys->second)
            addNamed(ClientKind::FraFixed, m_system, section, key);
    }
}

void Reservations::addMultiplexers()
{
    constexpr MacAddress narrow{0x3E, 'T', 'V', 'K', 0x66}, wide{'T', 'R', 'V', 'K', 3};
    constexpr int systemWithOneEach = 3;
    const bool hasOneEach = m_system.readInt(u"System_Settings", u"SystemType", 0) == systemWithOneEach;
    const int width = m_system.readInt(u"FRA_Settings", u"Mux_Type", 0) == 1 ? 32 : 8;
    qCDebug(lcDhcp, "TVKIP: <Func::LoadFixedAddresses>");
    for (int unit = 0; unit < analyzerCount(); ++unit) {
        const QString section = numbered("FRA", unit);
        const int first = m_system.readInt(section, u"Mux_First_Address", 2);
        if (!m_system.hasSection(section) || first <= 0 || first > lastAddress)
            continue;
        if (hasOneEach) {
            addMultiplexer(ClientKind::Mux32, wide, first);
            continue;
        }
        const int channels = std::clamp(m_system.readInt(section, u"MUX_Chans", 2), 0, lastAddress * width);
        const int end = std::min(first + (channels + width - 1) / width, lastAddress + 1);
        for (int board = first; board < end; ++board) {
            qCDebug(lcDhcp, "TVKIP: <Func::LoadFixedAddresses> Mux addr: [%d]", board);
            addMultiplexer(ClientKind::Mux8, narrow, board);
        }
    }
}

void Reservations::addBalancers()
{
    const int boards = count(m_system, u"System_Settings", u"CellBalanceBoards", 0);
    const IniFile balancers = boards > 0 ? settings("CellBalance.ini") : IniFile();
    const QString network = platform::trim(balancers.readString(u"General_Settings", u"IP_address"));
    for (int board = 0; board < boards && !network.isEmpty(); ++board) {
        const QString address = balancers.readString(numbered("Balancer", board), u"Address");
        add(ClientKind::CellBalancer,
            address.isEmpty() ? TIPAddr{}
                              : IPStrToAddr(network.left(network.lastIndexOf(u'.') + 1) + address));
    }
}

} // namespace

Result<std::vector<TClient>> reservations(const QString &systemFolder)
{
    return Reservations(systemFolder).all();
}

} // namespace dhcp
