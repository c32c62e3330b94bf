/*
 * Reads and writes the JSON setup files of the SMB4 positions. Reading goes from plain text
 * through the JSON parser to Keys objects, which hand out values with fallbacks and note a fault
 * in one shared string; the tables are replaced only if that string stays empty. Writing builds
 * the same structure from the tables and lays out its lines. The caller's member pointer picks
 * which of a position's lists the file holds, while the plug-in's settings and battery list go
 * through either file.
 */
#include "engine/devices/smb4/setup/setupfile.h"

#include "engine/devices/smb4/wire/scanfields.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/smartbattery/smb4fields.h"

#include <nlohmann/json.hpp>

namespace engine::devices::smb4 {
namespace {

using Json = nlohmann::ordered_json;

// A file counts a "String-I2C" field one byte shorter than it is, except in a plug-in's battery list.
enum class Lengths { AsEntered, AsStored };

int hiddenBytes(const records::TSMB4ScanEntry &field, Lengths lengths)
{
    return lengths == Lengths::AsEntered && field.data_type == DataType::StringI2C ? 1 : 0;
}

// An object of the file. Every value is read as a text; what is missing gives the fallback.
class Keys
{
public:
    Keys(const Json &object, QString &fault) : m_object(object), m_fault(fault) {}

    // A number or a boolean comes back as its JSON text, so 5 and "5" read alike. An array or an
    // object gives an empty text, not the fallback.
    QString text(const char *key, const QString &fallback = {}) const
    {
        const auto value = m_object.find(key);
        if (value == m_object.end())
            return fallback;
        if (value->is_string())
            return QString::fromStdString(value->get<std::string>());
        return value->is_primitive() ? QString::fromStdString(value->dump()) : QString();
    }

    // The fallback is for a missing key only; a value that is present but is no whole number gives
    // 0.
    int number(const char *key, int fallback) const
    {
        return m_object.contains(key) ? platform::parseInt(text(key)).value_or(0) : fallback;
    }

    // -1 stands for missing or unreadable, and the callers skip such an element.
    int index(const char *key) const { return platform::parseInt(text(key)).value_or(-1); }

    // Accepts true and false in upper or lower case, and numbers, where 0 is false and the rest
    // true. Another word is noted as a fault, which makes readSetupFile refuse the whole file.
    bool flag(const char *key, bool fallback) const
    {
        const QString word = text(key, fallback ? "true" : "false").toLower();
        const std::optional<double> value = platform::parseFloat(word);
        if (!value && word != u"true" && word != u"false")
            m_fault = QString("\"%1\" is neither true nor false").arg(key);
        return value ? *value != 0 : word == u"true";
    }

    // A missing key is an empty list and no fault; a value of the wrong shape is a fault. The
    // elements refer to the parsed document and to the fault string, so both must outlive them.
    std::vector<Keys> list(const char *key) const
    {
        std::vector<Keys> elements;
        const auto value = m_object.find(key);
        if (value == m_object.end())
            return elements;
        if (!value->is_array() || !std::all_of(value->begin(), value->end(), std::mem_fn(&Json::is_object))) {
            m_fault = QString("\"%1\" is no list of objects").arg(key);
            return elements;
        }
        for (const Json &element : *value)
            elements.emplace_back(element, m_fault);
        return elements;
    }

private:
    const Json &m_object;
    QString &m_fault;
};

// Fields are placed by their "Index", not by their order, and those outside num_fields are
// skipped, so the count must have been read before.
void readFields(const std::vector<Keys> &elements, TSMB4Setup &list, Lengths lengths)
{
    for (const Keys &keys : elements) {
        const int index = keys.index("Index");
        if (index < 0 || index >= list.Settings.num_fields)
            continue;
        records::TSMB4ScanEntry &field = list.Settings.ScanList[index];
        field.dev_addrs = quint16(keys.number("dev_addrs", field.dev_addrs));
        field.reg_addrs = quint16(keys.number("reg_addrs", field.reg_addrs));
        // The type comes before the length because hiddenBytes looks at it: a "String-I2C" field
        // entered with 32 bytes is stored with 33.
        field.data_type = quint8(keys.number("data_type", field.data_type));
        field.storage_space =
            quint16(quint16(keys.number("storage_space", field.storage_space)) + hiddenBytes(field, lengths));
        records::TSMB4SWEntry &shown = list.SWSettings.ScanList[index];
        shown.ErrorVal = quint16(keys.number("ErrorVal", shown.ErrorVal));
        shown.FormatType = quint16(keys.number("FormatType", shown.FormatType));
        platform::setField(shown.Designator, keys.text("Designator", platform::fieldText(shown.Designator)));
        platform::setField(shown.FormatStr, keys.text("FormatStr", platform::fieldText(shown.FormatStr)));
    }
    records::computeOffsets(list);
}

void readBus(const Keys &keys, TSMB4PosSettings &bus)
{
    bus.bus_type = quint8(keys.number("bus_type", bus.bus_type));
    bus.read_delay = quint16(keys.number("read_delay", bus.read_delay));
    bus.I2C_BRG = quint16(keys.number("I2C_BRG", bus.I2C_BRG));
    bus.Bus_Logic_voltage = quint16(keys.number("Bus_Logic_voltage", bus.Bus_Logic_voltage));
}

void readCount(const Keys &keys, const char *key, TSMB4PosSettings &list)
{
    // Clamped before it is narrowed: 300 would otherwise wrap to 44 in a quint8.
    list.num_fields = quint8(std::clamp(keys.number(key, list.num_fields), 0, records::smbMaxFields));
}

void readPosition(const Keys &keys, PositionSetup &setup, ListOfFile which)
{
    TQSCIPosSettings &plugin = setup.plugin;
    plugin.QSCI_Configured = keys.flag("QSCI_Configured", plugin.QSCI_Configured);
    plugin.QSCI_DLL_Path = keys.text("DLL_Path", plugin.QSCI_DLL_Path);
    plugin.QSCI_Comments = keys.text("QSCI_Comments", plugin.QSCI_Comments);
    // A missing "QSCI_Loaded" counts as true, because positionOf leaves the key out while a
    // plug-in still waits to be loaded.
    plugin.QSCI_NeedToLoad = keys.flag("QSCI_Loaded", true) && plugin.QSCI_Configured;

    TSMB4Setup &list = setup.*which;
    readBus(keys, list.Settings);
    list.Settings.error_checking = quint8(keys.number("error_checking", list.Settings.error_checking));
    // Both counts are read ahead of the fields, since readFields drops what lies beyond them.
    readCount(keys, "num_fields", list.Settings);
    readCount(keys, "num_fields_batt", setup.batteryList.Settings);
    readFields(keys.list(plugin.QSCI_Configured ? "Software_Scanlist" : "ScanList"), list,
               Lengths::AsEntered);
    if (!plugin.QSCI_Configured)
        return;
    readBus(keys, setup.batteryList.Settings);
    // Taken from SMB4Setup even when `which` is the header list, so the file with SMB4Setup has to
    // be read first.
    setup.batteryList.Settings.error_checking = setup.SMB4Setup.Settings.error_checking;
    readFields(keys.list("Battery_ScanList"), setup.batteryList, Lengths::AsStored);
}

void readBoards(const Keys &file, ListOfFile which, SetupTables &tables)
{
    const std::vector<Keys> boards = file.list("BoardSettings");
    // Looks at no more elements than there are boards. The number is still checked, as it comes
    // from the file and needn't match the element's place.
    for (const Keys &board : std::span(boards).first(std::min(boards.size(), tables.boards.size()))) {
        const int number = board.index("Board");
        if (number < 0 || number >= std::ssize(tables.boards))
            continue;
        for (const Keys &keys : board.list("PosSettings")) {
            if (const int position = keys.index("Position"); position >= 0 && position < positionsPerBoard)
                readPosition(keys, tables.boards[number][position], which);
        }
    }
}

// A file may have its bytes inverted in the low seven bits. It is known by its first byte: '{' is
// 0x7B, and inverted and cut to seven bits that is 0x04. Content that isn't valid UTF-8 is then
// taken as ANSI, because the JSON parser needs UTF-8.
QByteArray plainUtf8(QByteArray content)
{
    constexpr char sevenBits = 0x7F, invertedBrace = 0x04;
    if (!content.isEmpty() && (content.front() & sevenBits) == invertedBrace) {
        for (char &byte : content)
            byte = char(~byte & sevenBits);
    }
    return content.isValidUtf8() ? content : platform::fromAnsi(content).toUtf8();
}

Json fieldsOf(const TSMB4Setup &list, Lengths lengths)
{
    Json fields = Json::array();
    for (int index = 0; index < records::fieldCount(list.Settings); ++index) {
        const records::TSMB4ScanEntry &field = list.Settings.ScanList[index];
        const records::TSMB4SWEntry &shown = list.SWSettings.ScanList[index];
        fields.push_back({{"Index", index},
                          {"dev_addrs", +field.dev_addrs},
                          {"reg_addrs", +field.reg_addrs},
                          {"storage_space", field.storage_space - hiddenBytes(field, lengths)},
                          {"data_type", +field.data_type},
                          {"ErrorVal", +shown.ErrorVal},
                          {"Designator", platform::trimmedText(shown.Designator).toStdString()},
                          {"FormatType", +shown.FormatType},
                          {"FormatStr", platform::trimmedText(shown.FormatStr).toStdString()}});
    }
    return fields;
}

// The JSON type keeps keys in the order of insertion, so the order of these statements is the
// order in the file.
Json positionOf(int position, const PositionSetup &setup, const TSMB4Setup &list)
{
    const TQSCIPosSettings &plugin = setup.plugin;
    Json keys = {{"Position", position},
                 {"Revision", 0},
                 {"bus_type", +list.Settings.bus_type},
                 {"num_fields", +list.Settings.num_fields}};
    if (plugin.QSCI_Configured)
        keys["num_fields_batt"] = +setup.batteryList.Settings.num_fields;
    keys["read_delay"] = +list.Settings.read_delay;
    keys["I2C_BRG"] = +list.Settings.I2C_BRG;
    keys["Bus_Logic_voltage"] = +list.Settings.Bus_Logic_voltage;
    keys["error_checking"] = +list.Settings.error_checking;
    keys["QSCI_Configured"] = plugin.QSCI_Configured;
    keys["DLL_Path"] = plugin.QSCI_DLL_Path.toStdString();
    keys["QSCI_Comments"] = plugin.QSCI_Comments.toStdString();
    // While a load is pending, QSCI_Loaded is still false; writing it would make the next start
    // forget the plug-in.
    if (!plugin.QSCI_NeedToLoad)
        keys["QSCI_Loaded"] = plugin.QSCI_Loaded;
    keys[plugin.QSCI_Configured ? "Software_Scanlist" : "ScanList"] = fieldsOf(list, Lengths::AsEntered);
    if (plugin.QSCI_Configured)
        keys["Battery_ScanList"] = fieldsOf(setup.batteryList, Lengths::AsStored);
    return keys;
}

// The files' own way of breaking and indenting lines.
QByteArray layOut(const std::string &compact)
{
    // Expects JSON without spaces. Brackets get a line of their own and the indent grows by two
    // inside them. In [{"a":1},{"a":2}] the first '}' is followed by a comma and gets no line
    // break, the comma before '{' is simply appended, and the second '{' then starts a new line.
    QByteArray text, indent;
    bool atLineStart = true, inString = false, isEscaped = false;
    for (std::size_t at = 0; at < compact.size(); ++at) {
        // At the last character, `next` is the terminating null, which std::string allows to be
        // read.
        const char each = compact[at], next = compact[at + 1];
        const char *const lineBreak = atLineStart ? "" : "\r\n";
        atLineStart = false;
        if (!inString && (each == '{' || each == '[')) {
            text += lineBreak + indent + each + "\r\n";
            indent += "  ";
            text += indent;
            atLineStart = true;
        } else if (!inString && (each == '}' || each == ']')) {
            indent.chop(2);
            text += lineBreak + indent + each + (each == '}' && next == ',' ? "" : "\r\n");
            atLineStart = true;
        } else if (!inString && each == ',' && next != '{') {
            text += ",\r\n" + indent;
        } else {
            text += each;
            // A quote after a backslash doesn't end the string, but a backslash that is itself
            // escaped doesn't count: the text "C:\\" ends at its last quote. Brackets and commas
            // inside strings thus stay untouched.
            inString ^= each == '"' && !isEscaped;
            isEscaped = each == '\\' && !isEscaped;
        }
    }
    return text;
}

} // namespace

Result<void> readSetupFile(QByteArray content, ListOfFile list, SetupTables &tables)
{
    content = plainUtf8(std::move(content));
    // With exceptions turned off, broken JSON gives a discarded value, which is no object either.
    const Json top = Json::parse(content.cbegin(), content.cend(), nullptr, false);
    if (!top.is_object())
        return failure("it holds no whole JSON object");

    QString fault;
    const Keys file(top, fault);
    // Works on a copy, so a fault found late leaves the caller's tables as they were.
    SetupTables read = tables;
    read.Verify_Unload = file.flag("Verify_Unload", read.Verify_Unload);
    read.Autosave_Unload = file.flag("Autosave_Unload", read.Autosave_Unload);
    readBoards(file, list, read);
    if (!fault.isEmpty())
        return failure(fault);
    tables = std::move(read);
    return {};
}

QByteArray setupFileOf(const SetupTables &tables, ListOfFile list)
{
    Json boards = Json::array();
    for (const auto &board : tables.boards) {
        Json positions = Json::array();
        for (const PositionSetup &setup : board)
            positions.push_back(positionOf(int(positions.size()), setup, setup.*list));
        // The size before the insertion is the board's index, so the numbers count from 0.
        boards.push_back({{"Board", boards.size()}, {"Revision", 0}, {"PosSettings", std::move(positions)}});
    }
    const Json file = {{"revision", "0"},
                       {"Verify_Unload", tables.Verify_Unload},
                       {"Autosave_Unload", tables.Autosave_Unload},
                       {"BoardSettings", std::move(boards)}};
    // Invalid UTF-8 in a text is replaced; the default handler would throw.
    return layOut(file.dump(-1, ' ', false, Json::error_handler_t::replace));
}

} // namespace engine::devices::smb4
