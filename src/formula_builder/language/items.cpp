/*
 * Builds the words, each with its hint, that a formula can name on a given tester. DataList joins
 * the measured values, whose names partly depend on nextGeneration, with the CAN signals found in
 * files below the tester's root folder. VarList puts fixed values such as CRATE and MASS ahead of
 * settableList, which holds the variables and flags. Nothing is cached, so each call of DataList
 * searches those files again.
 */
#include "formats/expression/items.h"
#include "formula_builder/language/vocabulary.h"
#include "platform/files/files.h"
#include "platform/texts/text.h"

namespace formulas {
namespace {

// settableList builds the names of flags from this prefix and isFlag recognises them by it, so
// both change together.
constexpr QStringView flagName = u"FLAG";
constexpr int ngVariableCount = 50, ngFlagCount = 64;

void append(TDataList &list, const TDataList &more)
{
    list.insert(list.end(), more.begin(), more.end());
}

// Words with Completion::Register are not inserted as they stand. The keyword panel asks for an
// address and passes the name to registerItem to make the final item.
TDataList channelReadings()
{
    return {
        {"VOLT", "Battery voltage in V"},
        {"CURRENT", "Battery current in A"},
        {"CAPACITY", "Battery capacity reading in Ah"},
        {"ENERGY", "Battery energy reading in Wh"},
        {"TTIME", "Total test time in seconds"},
        {"STIME", "Step time in seconds"},
        {"SMB0X", "RAW value of the given SMB register. The register must be monitored.",
         Completion::Register},
        {"SMBF0X",
         "Formatted value of the given SMB register. If the value is not a number, then 0 is returned. The "
         "register must be monitored.",
         Completion::Register},
    };
}

// Both branches must return two words, since auxiliaryInputs takes entries 0 and 1 without looking
// at the size. The names differ by system, and the check of a formula renames AUXTN and AUXTP to
// the AUXTT and AUXTR of the other branch.
TDataList furtherTemperatures(bool nextGeneration)
{
    if (nextGeneration) {
        return {
            {"AUXTN",
             "Auxiliary NTC temperature (Thermistor) reading of the relative position. E.g. the temperature "
             "of the second Aux NTC assigned to the channel is AUXTN02",
             Completion::AuxPosition},
            {"AUXTP",
             "Auxiliary PTC temperature (e.g. Pt100) reading of the relative position. E.g. the temperature "
             "of the second Aux PTC assigned to the channel is AUXTP02",
             Completion::AuxPosition},
        };
    }
    return {
        {"AUXTT",
         "Auxiliary Therm T reading of the relative position. E.g. the temperature of the second Aux TT "
         "assigned to the channel is AUXTT02",
         Completion::AuxPosition},
        {"AUXTR",
         "Auxiliary Thermistor reading of the relative position. E.g. the temperature of the second "
         "Thermistor input assigned to the channel is AUXRT02",
         Completion::AuxPosition},
    };
}

// The names end before the position. Completion::AuxPosition makes the keyword panel ask for it
// and append it without leading zeros: AUXV and 2 give AUXV2.
TDataList auxiliaryInputs(bool nextGeneration)
{
    const TDataList further = furtherTemperatures(nextGeneration);
    return {
        {"AUXV",
         "Auxiliary voltage reading of the relative position. E.g. the voltage of the second Aux V assigned "
         "to the channel is AUXV02",
         Completion::AuxPosition},
        {"AUXT",
         "Auxiliary Thermocouple reading of the relative position. E.g. the temperature of the second Aux T "
         "assigned to the channel is AUXT02",
         Completion::AuxPosition},
        further[0],
        further[1],
        {"AUXP",
         "Auxiliary Pressure reading of the relative position. E.g. the pressure of the second Aux P "
         "assigned to the channel is AUXP02",
         Completion::AuxPosition},
        {"AUXR",
         "Auxiliary resistance reading of the relative position. E.g. the resistance of the second Aux R "
         "assigned to the channel is AUXR02",
         Completion::AuxPosition},
    };
}

TDataList progressOfTest()
{
    return {
        {"STEP", "Procedure step number"}, {"CYCLE", "Cycle number"}, {"ACIMP", "Last AC impedance reading"}};
}

// Makes the words for the extreme of several inputs, by putting the prefix before the name of each
// kind. With "MAX" and "maximum", the first kind becomes MAXAUXV, and its hint ends in the example
// MAXAUXV002:007. No completion is set, so the panel inserts the bare name and the user types the
// range behind it.
TDataList auxiliaryRanges(bool nextGeneration, const QString &prefix, const QString &extreme)
{
    // The defaults let most kinds give just a name and a quantity. example starts as a copy of
    // name and must therefore be declared after it.
    struct Kind {
        QString name, quantity;
        QString input = "Aux V";
        QString example = name;
    };
    const Kind kinds[] = {
        {"AUXV", "voltage"},
        {"AUXT", "Thermocouple"},
        nextGeneration ? Kind{"AUXTN", "NTC temperature (Thermistor)", "Aux NTC"} : Kind{"AUXTT", "Therm T"},
        nextGeneration ? Kind{"AUXTP", "PTC temperature (e.g. Pt100)", "Aux PTC"}
                       : Kind{.name = "AUXTR", .quantity = "Thermistor", .example = "AUXRT"},
        {"AUXP", "Pressure"},
        {"AUXR", "resistance"},
    };
    TDataList list;
    for (const Kind &kind : kinds) {
        list.push_back(
            {prefix + kind.name,
             QString("The %1 auxiliary %2 reading of the relative positions in a range. E.g. the %1 "
                     "voltage of %3 channel 2 to 7 assigned to the test channel is %4%5")
                 .arg(extreme, kind.quantity, kind.input, prefix, kind.example + "002:007")});
    }
    return list;
}

// EV_DIG_IN_ is inserted as a bare prefix, to which the user adds the mask. The check of a formula
// gives it a value only with all 16 characters present.
TDataList deviceReadings()
{
    return {
        {"EV_TEMP",
         "Temperature reading from the environmental chamber. Please note that the update rate is approx. "
         "every 10 seconds and that there are no updates before the first E-Chamber step is executed."},
        {"EV_HUM", "Humidity reading from the environmental chamber. Please note that the update rate is "
                   "approx. every 10 seconds and that there are no updates before the first E-Chamber step "
                   "is executed. Also, humidity readings are only available with certain chamber types."},
        {"EV_DIG_IN_", "Digital input reading from the environmental chamber. Please note that the update "
                       "rate is approx. every 10 seconds and that there are no updates before the first "
                       "E-Chamber step is executed. Also, digital readings are only available with certain "
                       "chamber types. The EV_DIG_IN_ is entered as binary e.g. EV_DIG_IN_1001X11X1001X11X "
                       "(16 digits) and the value is either 1 (true) or 0 (false). X means dont care."},
        {"SMB_READ_AGE", "Time in seconds since last successful read of all monitored SMB registers"},
        {"SMB_CLIENT_STAT",
         "Last reported client status. 0: Problem; 1: Client idle; 2: Reading; 3: Reading.; 4: Scanlist "
         "downloaded; 5: Scanlist DL timeout;  6: Boot loader running; 128: Verifying client; 129:Verify OK; "
         "130:Verify FAIL; 131: Programming client; 132:Programming done; 133:Programming abort; "
         "134:Programming timeout;"},
        {"SMB_OK_0X",
         "Success of reading of the given SMB register. 0: Failed read; 1: Good read; 2: Bad addr; 3: No "
         "valid data; 4: Bad len; 5: Not in scan list. The register must be monitored.",
         Completion::Register},
    };
}

// A formula would take what follows another character for an operator or a name of its own.
bool isReadByFormulas(const QString &signal)
{
    // The test for an empty name is needed because all_of() is true for an empty range.
    return !signal.isEmpty() && std::ranges::all_of(signal, formats::isNameCharacter);
}

QStringList canSignalNames(const QString &folder)
{
    constexpr QStringView key = u"name=";
    QStringList names;
    // A file that can't be read counts as one without lines, so the signals of the others are
    // still listed.
    for (const QString &file : platform::findFiles(folder, "*.can")) {
        for (const QString &line : platform::readLines(folder + u'\\' + file).value_or(QStringList())) {
            // Cutting off the key before testing for it does no harm, as mid() returns an empty
            // string for a shorter line. "Name=Speed" gives "Speed"; a line with blanks before the
            // key is passed over.
            const QString name = platform::trim(line.mid(key.size()));
            if (line.startsWith(key, Qt::CaseInsensitive) && isReadByFormulas(name))
                names.append(name);
        }
    }
    // A signal named in several files is listed once. Names that differ only in case both stay,
    // since this comparison minds the case while the sorting below ignores it.
    names.removeDuplicates();
    names.sort(Qt::CaseInsensitive);
    return names;
}

} // namespace

int customVariableCount(const Tester &tester)
{
    return tester.nextGeneration ? ngVariableCount : formats::userVariableCount;
}

int flagCount(const Tester &tester)
{
    return tester.nextGeneration ? ngFlagCount : formats::globalFlagCount;
}

// The keyword panel shows the words in this order. A signal Speed from the files is offered as
// CAN_Speed, behind the built-in readings.
TDataList DataList(const Tester &tester)
{
    TDataList list = channelReadings();
    append(list, auxiliaryInputs(tester.nextGeneration));
    append(list, progressOfTest());
    append(list, auxiliaryRanges(tester.nextGeneration, "MAX", "maximum"));
    append(list, auxiliaryRanges(tester.nextGeneration, "MIN", "minimum"));
    append(list, deviceReadings());
    for (const QString &signal : QStringList{""} + canSignalNames(tester.rootFolder + "\\CAN"))
        list.push_back({"CAN_" + signal, "CAN signal " + signal});
    return list;
}

// The words listed here can be read in a formula but not set by a report, because the panel for
// setting takes settableList alone.
TDataList VarList(const Tester &tester)
{
    TDataList list{{"CRATE", "C-rate in Ah"},     {"VRATE", "V-rate in V"}, {"PRATE", "P-rate in W"},
                   {"RRATE", "R-rate in Ohm"},    {"MASS", "Mass in g"},    {"VOLUME", "Volume in l"},
                   {"AREA", "Active area in cm2"}};
    append(list, settableList(tester));
    return list;
}

// Variables come first, counted from 1, then the flags. withKnownNames numbers the words by their
// place here and needs VAR1 at the front. With nextGeneration there are 50 + 64 = 114 words, and
// FLAG1 is number 51.
TDataList settableList(const Tester &tester)
{
    TDataList list;
    for (int number = 1; number <= customVariableCount(tester); ++number)
        list.push_back({QString("VAR%1").arg(number), QString("Custom variable no. %1").arg(number)});
    for (int number = 1; number <= flagCount(tester); ++number)
        list.push_back(
            {flagName.toString() + QString::number(number), QString("Global flag no. %1").arg(number)});
    return list;
}

// Tests only the beginning and minds the case: FLAG7 is a flag, flag7 and VAR7 are not. An empty
// name is none either, so a panel without a chosen variable offers no flag values.
bool isFlag(const QString &name)
{
    return name.startsWith(flagName);
}

} // namespace formulas
