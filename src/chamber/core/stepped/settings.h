#pragma once

#include "chamber/core/journal.h"
#include "platform/files/inifile.h"

#include <vector>

// Types 63 and 64: chambers whose settings the operator edits in a window of this program.
namespace chamber::stepped {

enum Type { Tcp = 63, Serial = 64 };

inline constexpr int mostChambers = 255; // that the file has sections for
inline constexpr int baudRates[] = {110,   300,   600,   1200,  2400,   4800,   9600,  14400,
                                    19200, 38400, 56000, 57600, 115200, 128000, 256000};
inline constexpr double noStartTemperature = 65535;

struct ChamberSettings {
    bool isActive = true;
    QString address;         // type 63: a name or a dotted address
    int comPort = 0;         // type 64
    int pollInterval = 1000; // ms from one step to the next
    bool setOnStart = false;
    double tempOnStart = 0;  // °C
    bool usePgmMode = false; // only kept
    int minTemp = -100, maxTemp = 300;
};

// EVType63.ini or EVType64.ini. Only the window writes it, and the driver takes it when the program starts.
struct Settings {
    int timeout = 1000;  // ms for a reply
    int retries = 5;     // reconnections at the short spacing
    quint16 port = 5000; // type 63

    int baudRate = 115200, dataBits = 8, stopBit = 1; // type 64
    int rxWait = 5;          // ms by which the pieces of a reply may lie further apart than usual
    bool endsWithCr = false; // each request
    bool isDebugOn = true;

    std::vector<ChamberSettings> chambers;
};

Settings readSettings(Type type, const platform::IniFile &ini, Journal &journal);
void writeSettings(Type type, const Settings &settings, platform::IniFile &ini);

} // namespace chamber::stepped
