/*
 * Reads the initial data of a channel from an INI file into the shared arrays. The exported
 * function looks at the kind of data first and fills the channel's record for kind 8 only; for
 * another kind it leaves the record alone and just reports the kind to the caller.
 */
#include "engine/api/dialogs.h"
#include "engine/base/events/guard.h"
#include "engine/base/state/arrays.h"
#include "engine/dialogs/places.h"
#include "platform/files/inifile.h"
#include "records/initialdata.h"

// The initial data that a start file of the request folder brings along.
namespace engine::dialogs {
namespace {

using namespace records;

constexpr u16 fileKind = 8;
constexpr QStringView section = u"InitialData";

TInitial8Data initialDataIn(const platform::IniFile &ini)
{
    // A missing key gives 0. The cast keeps the low 16 bits, so 65537 in the file is stored as 1.
    const auto word = [&](QStringView key) { return u16(ini.readInt(section, key, 0)); };
    const auto number = [&](QStringView key) { return float(ini.readFloat(section, key, 0)); };
    // The batch number is wider than its field and is split in two: 70000 becomes 4464 in
    // BatchNumber and 1 in BatchNumberEXT, as 65536 + 4464 = 70000.
    const auto batch = quint32(ini.readInt(section, u"BatchNumber", 0));
    TInitial8Data data{.InitDataType = fileKind,
                       .InitDataSubType = word(u"InitDataSubType"),
                       .BatchNumber = u16(batch),
                       .UseTo_mA = word(u"UseTo_mA"),
                       .ReceiptDate = number(u"ReceiptDate"),
                       .RatedCapacity = number(u"RatedCapacity"),
                       .OpenCircuitVoltage = number(u"OpenCircuitVoltage"),
                       .ToPct = number(u"ToPct"),
                       .AtmAh = number(u"AtmAh"),
                       .EndVolts = number(u"EndVolts"),
                       .DischargeMode = word(u"DischargeMode"),
                       .SampleSize = word(u"SampleSize"),
                       .DischargeValue = number(u"DischargeValue"),
                       .Temperature = number(u"Temperature"),
                       .LineColorHot = ini.readInt(section, u"LineColorHot", 0),
                       .TemperatureType = word(u"TemperatureType"),
                       .BatchNumberEXT = u16(batch >> 16)};
    platform::setField(data.Engineer, ini.readString(section, u"Engineer"));
    platform::setField(data.TestType, ini.readString(section, u"TestType"));
    platform::setField(data.CellType, ini.readString(section, u"CellType"));
    platform::setField(data.Manufacturer, ini.readString(section, u"Manufacturer"));
    platform::setField(data.Chemistry, ini.readString(section, u"Chemistry"));
    return data;
}

} // namespace

extern "C" qint32 LoadInitialDataDLL(qint16 Chan, const char *FileName)
{
    return base::guarded(Place::LoadInitialDataDLL, 0, [&] {
        const QString path = platform::fromAnsi(&base::required(FileName));
        return platform::IniFile::load(path).map([&](const platform::IniFile &ini) {
            const qint32 kind = ini.readInt(section, u"InitDataType", 0);
            // The record is replaced as a whole, so a key that the file lacks resets its field
            // instead of keeping the value of an earlier load. A file without a kind reads as 0
            // and stores nothing.
            if (kind == fileKind)
                base::arrays().initialData[u16(Chan)].Initial8Data = initialDataIn(ini);
            // The kind is returned as an unsigned 16-bit value, so -1 in the file comes back as
            // 65535.
            return int(u16(kind));
        });
    });
}

} // namespace engine::dialogs
