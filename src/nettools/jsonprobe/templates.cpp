#include "nettools/jsonprobe/templates.h"

namespace jsonprobe {
namespace {

constexpr Address noChannel = Address::None, channel = Address::Channel, channelList = Address::List;

QString quoted(QString text)
{
    return u'"' + text.replace(u'\\', "\\\\").replace(u'"', "\\\"") + u'"';
}

// From "Name=value|Name=value", with ' for the quotes of a text.
QStringList members(const QString &list, const char *colon = ": ")
{
    QStringList lines;
    for (const QString &member : list.split(u'|'))
        lines << quoted(member.section(u'=', 0, 0)) + colon + member.section(u'=', 1).replace(u'\'', u'"');
    return lines;
}

QStringList startMembers(const QString &procedure)
{
    return members("TestName='Random'|ProcName='" + procedure
                   + "'|Comment='Test comment'|Crate=1|ChamberNum=0");
}

QStringList fullStartMembers(const QString &procedure, const QString &regime)
{
    return startMembers(procedure) << members(
               "StartCycle=0|TotCycles=0|Mass=1|VGain=0|AbsTRepAlign=0|ParallelR=0|VDivHiR=0|VDivLoR=0|"
               "CANpos=-1|CANprof=''")
                                   << "\"RegimeName\": " + quoted(regime);
}

std::vector<Template> informationRequests()
{
    const QStringList eight = members("Len=8");
    return {{0, 0, "Echo", noChannel},
            {1, 1, "Version info", noChannel},
            {1, 2, "System info", noChannel},
            {1, 3, "Proc exists", noChannel, members("ProcName='Procedure Name'")},
            {1, 4, "File exists", noChannel, members("TestName='Test Name'")},
            {1, 5, "File listing", noChannel, members("FileType=2|Command=0")},
            {3, 1, "Chan settings"},
            {3, 2, "Get cal dates"},
            {4, 1, "Get status", channel, eight},
            {4, 2, "Get voltage", channel, eight},
            {4, 3, "Get current", channel, eight},
            {4, 4, "Get aux val"},
            {4, 5, "Get aux EU"},
            {4, 6, "Names"},
            {4, 7, "Chan status"},
            {4, 8, "VARs"},
            {4, 9, "Get test time", channel, eight},
            {4, 10, "Get end status"},
            {4, 12, "Get step", channel, eight},
            {4, 13, "Get Bulk Info", channel, members("Len=48")},
            {4, 14, "Remaining Loop Count"}};
}

std::vector<Template> commands()
{
    const QStringList start = startMembers("Procedure Name");
    const QStringList output = members(
        "Current=0|Voltage='Limit in V'|Power='Limit in W, or -1'|Resistance=0|CurrentRange=4|ChMode='C'");
    return {
        {5, 1, "Set glob flags", noChannel, members("GlobFlags='0x00000001'")},
        {6, 1, "Select chans", channelList},
        {6, 2, "Start test", channel, fullStartMembers("Procedure Name", {})},
        {6, 3, "Suspend"},
        {6, 4, "Resume"},
        {6, 5, "Reset"},
        {6, 6, "Archive"},
        {6, 7, "Direct mode Start", channel,
         members("TestName='Random'") + output + members("DataTime=1.0|DataV=0|DataI=0")},
        {6, 8, "Direct mode Set", channel, output},
        {6, 9, "Set VAR", channel, members("VarNum=3|Value=-1.25")},
        {6, 10, "Set safety", channel,
         members("VSafeMax='V'|VSafeMin='V'|ISafeChg='A'|ISafeDis='A'|PBatSafeChg='W'|PBatSafeDis='W'")},
        {6, 11, "Check start", channel, start},
        {6, 13, "Adv. start", channel,
         start
             + members("Options=0|ArchivedTestName='Archived File.003'|RemoveLastDataRecords=0|TestTime=0|"
                       "StepTime=0|TestStep=1|Cycle=0|RemainingLoop1=0|RemainingLoop2=0|RemainingLoop3=0|"
                       "RemainingLoop4=0|Capacity=0|Energy=0")},
        {6, 14, "Set channel start data", channel,
         members("StartCycle=0|TotCycles=0|Crate=1|TestName='Random'|Comment='Test comment'")},
        {6, 15, "Set waveform limits", channel,
         members("=-1|IChgLimit=-1|IDisLimit=-1|VChgLimit=-1|VDisLimit=-1|PChgLimit='W'|PDisLimit='W'|"
                 "IThreshold=0|VThreshold=0|PThreshold=0.1")}};
}

std::vector<Template> batteryRequests()
{
    return {{7, 1, "SMB Get info"},
            {7, 2, "Susp SMB polling"},
            {7, 3, "Resume SMB polling"},
            {7, 4, "Get SMB data", channel, members("SMBRegAddr=9")},
            {7, 5, "Get scan list"},
            {7, 6, "Get raw data", channel, members("Format=1")},
            {7, 7, "Get hdr scan list"},
            {7, 8, "Get raw header", channel, members("Format=1")},
            {7, 9, "Write 60 bytes", channel, members("RegAddr=1|Data=[110, 1]")},
            {7, 10, "Write generic", channel,
             members("BusAddr=22|StartDataAddr=1|EndDataAddr=1|NumOfBytes=2|BusType=1|CheckSum=0|I2COption=0|"
                     "Data=[110, 1]")},
            {7, 11, "Read generic", channel,
             members("BusAddr=22|StartDataAddr=9|EndDataAddr=9|NumOfBytes=2|BusType=1|I2COption=0")},
            {7, 12, "Get data"},
            {7, 13, "Read SMB hdr"},
            {7, 14, "Get pos setup"},
            {7, 15, "Set pos setup", channel,
             members("BusType=1|DeviceAddr=22|ClockFreqDivisor=85|BusLogicV=3.3|AccessDelay=2", ":")},
            {7, 20, "Get scan list entry", channel, members("Index=3")},
            {7, 21, "Write scan list entry", channel,
             members("Index=3|dev_addrs=22|reg_addrs=4|Len=2|data_type=2|ErrorVal=65534|Designator='AtRateX'|"
                     "FormatType=2")},
            {7, 22, "Clear scan list"},
            {7, 23, "Save scan list"},
            {7, 24, "Refresh scan list"},
            {7, 25, "Config QSCI", channel,
             members(R"(QSCI_DLL_Path='C:\\Trevik\\System\\..' (Double Backslashes for JSON Compliance)|)"
                     "QSCI_Comments=' '")},
            {7, 26, "Check QSCI DLLs"}};
}

std::vector<Template> sessionRequests()
{
    return {{8, 1, "Log in", noChannel, members("UserID='Alex'|Password='password'")},
            {8, 2, "Log out", noChannel}};
}

} // namespace

QString Template::text(int channelIndex) const
{
    QStringList lines = members(QString("FClass=%1|FNum=%2").arg(FClass).arg(FNum));
    if (address == Address::Channel)
        lines << members(QString("Chan=%1").arg(channelIndex));
    else if (address == Address::List)
        lines << members(QString("Chans=[%1]").arg(channelIndex + 1));
    return "{\n"
           "  \"jsonrpc\": \"2.0\",\n"
           "  \"method\": \"TvkNet\",\n"
           "  \"params\":\n"
           "  {\n"
           "    "
           + (lines + parameters).join(",\n    ")
           + "\n"
             "  },\n"
             "  \"id\": 1987\n"
             "}";
}

const std::vector<Template> &allTemplates()
{
    static const std::vector<Template> all = [] {
        std::vector<Template> joined;
        for (const auto &part : {informationRequests(), commands(), batteryRequests(), sessionRequests()})
            joined.insert(joined.end(), part.begin(), part.end());
        return joined;
    }();
    return all;
}

const Template &templateOf(int FClass, int FNum)
{
    return *std::ranges::find_if(
        allTemplates(), [=](const Template &each) { return each.FClass == FClass && each.FNum == FNum; });
}

Template regimeStart(const QString &regime)
{
    return {6, 2, "Start regime", channel, fullStartMembers({}, regime)};
}

Template startOfSelection()
{
    Template start = templateOf(6, 2);
    start.address = Address::None;
    start.parameters.prepend("\"Starts\": \"What (6, 1) has selected\"");
    return start;
}

} // namespace jsonprobe
