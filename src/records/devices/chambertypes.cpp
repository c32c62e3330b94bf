/*
 * Tells what is particular to a type of environmental chamber, given its number. The facts stand
 * in one constant table, and chamberType looks a number up there and hands back a copy of the row.
 * A number without a row still gets an answer, made of the number and the defaults of ChamberType,
 * so callers need no separate error path. Nothing here changes at run time.
 */
#include "records/devices/chambertypes.h"

#include "records/devices/chambershare.h"

#include <algorithm>

namespace records {
namespace {

using enum ChamberType::Humidity;

// A row names only what differs from the defaults of ChamberType, and its fields must stand in the
// order in which that type declares them, or it does not compile. The numbers may have gaps, as
// from 41 to 44, because rows are found by number and not by position. If two rows had the same
// number, the first would win.
constexpr ChamberType types[] = {
    {.number = 1, .name = u"Espec"},
    {.number = 2, .name = u"Watlow 232"},
    {.number = 3, .name = u"Thermotron 488"},
    {.number = 4, .name = u"Thermo 232"},
    {.number = 5, .name = u"ESI RS485"},
    {.number = 6, .name = u"ESI RS422"},
    {.number = 7, .name = u"ESPEC RS322/422"},
    {.number = 8, .name = u"Not operational"},
    {.number = 9, .name = u"Honeywell UDC 3000 RS485"},
    {.number = 10, .name = u"MIRAI", .usualCount = 255},
    {.number = 11, .name = u"Weiss", .usualCount = 255},
    {.number = 12, .name = u"Watlow f4 modbus", .usualCount = 255},
    {.number = 13, .name = u"HAAKE DC5", .usualCount = 255},
    {.number = 14, .name = u"EuroTherm Modbus", .usualCount = 255},
    {.number = 15, .name = u"Honeywell IPC1000"},
    {.number = 16, .name = u"Watlow SD modbus", .usualCount = 255},
    {.number = 17, .name = u"Vötsch ASCII CTC175 controller", .usualCount = 100},
    {.number = 18, .name = u"Trevik 0-10 volt controller"},
    {.number = 19, .name = u"Watlow 942 ANSI"},
    {.number = 20, .name = u"ESPEC SPC-220", .usualCount = 16},
    {.number = 21, .name = u"Presto RS232"},
    {.number = 22, .name = u"Trevik", .usualCount = 255},
    {.number = 23, .name = u"Vötsch ASCII 2 J-Bus TCP/IP", .usualCount = 10, .humidity = Usually},
    {.number = 24, .name = u"ITC Controller", .humidity = Usually},
    {.number = 25, .name = u"Thermo Scientific Controller"},
    {.number = 26, .name = u"Binder MB1 (with program option)"},
    {.number = 27, .name = u"ESPEC SCP-220 w. humidity control", .humidity = Usually, .hasOutputs = true},
    {.number = 28, .name = u"Thermotron 8800", .humidity = Usually},
    {.number = 29, .name = u"CSZ EZT-570i", .humidity = Usually},
    {.number = 30, .name = u"TEMI 880 PCL1", .humidity = Usually},
    {.number = 31, .name = u"MODBUS/TCP/IP (Generic)", .humidity = Usually},
    {.number = 32, .name = u"N/A"},
    {.number = 33, .name = u"LAUDA Proline Interface"},
    {.number = 34, .name = u"HANYOUG TD500 PC-Link"},
    {.number = 35, .name = u"Generic UDP/IP", .humidity = Usually},
    {.number = 36, .name = u"HANYOUG TH500 PC-Link", .humidity = Usually},
    {.number = 37, .name = u"CSZ EZT-430i", .humidity = Usually},
    {.number = 38, .name = u"BIA CLIMATIC", .humidity = Usually},
    {.number = 39, .name = u"TATO TT-5166", .humidity = Usually},
    {.number = 40, .name = u"UNIQUE UMC1100"},
    {.number = 41, .humidity = Usually},
    {.number = 44, .humidity = Usually},
    {.number = 45, .humidity = Usually},
    {.number = 46, .humidity = Usually},
    {.number = 48, .humidity = Usually},
    {.number = 49, .humidity = Usually},
    {.number = 50, .name = u"Trevik II", .hasRampRate = true},
    {.number = 51, .humidity = Sometimes},
    {.number = 61, .humidity = Sometimes, .faultsHeeded = 1},
    {.number = 62, .faultsHeeded = sharedChambers},
    {.number = 66, .humidity = Sometimes},
    {.number = 127, .name = u"Debug dummy", .usualCount = 255},
};

} // namespace

ChamberType chamberType(int number)
{
    // Compares the number member of each row in turn and yields a pointer to the first match, or
    // the end of the table.
    const auto *known = std::ranges::find(types, number, &ChamberType::number);
    // The end must not be dereferenced, hence the test. For 1 the Espec row is copied; 42 has no
    // row and gives a ChamberType with that number and defaults elsewhere. NoChambers, 0, and
    // SeveralChamberTypes, 1000, take that second way too.
    return known == std::end(types) ? ChamberType{.number = number} : *known;
}

} // namespace records
