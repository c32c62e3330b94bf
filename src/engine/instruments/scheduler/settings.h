#pragma once

#include "formats/fra/frafile.h"

#include <vector>

// The analyzers of a tester, as System.ini has them.
namespace engine::instruments {

using formats::FraType;

enum class TMuxType : int { CH08MUX = 0, CH32MUX = 1 };
enum class InHouseMux : int { BuiltIn = 1, External = 2 };

struct TFRASettings {
    FraType FRAType = FraType::None;
    int MUXChans = 8;
    float HiV = 5, LoV = 0;   // a measurement starts only on a cell between them
    int MuxSettlingTime = 25; // seconds
    int MuxFirstAddress = -1; // of the first multiplexer controller; the others follow it

    struct InHouse {
        QString IPAddr = "192.168.127.241";
        int PortNum = 5001;
        bool UseFraCal = true;
        InHouseMux MuxType = InHouseMux::BuiltIn;
    } TvkFRA;
    int SerialNumber = 0;                     // of a ParSTAT
    QString MacAddress = "00-00-00-00-00-00"; // of a Solartron's GPIB converter
    QString IPAddrOf1470 = "169.254.255.1", PortOf1470 = "1470";
    struct ModuLab {
        QString IPAddr = "169.254.254.11", FRAIPAddr = "169.254.254.10";
    } Modulab;

    bool hasMuxControllers() const;
};

struct FraSettings {
    std::vector<TFRASettings> FRASettings;
    TMuxType MuxType = TMuxType::CH08MUX;
};

// Reads them, and writes them back with every key that the unit's type has. A failure to write is reported.
Result<FraSettings> loadFraSettings();
// One key of a unit's section.
Result<void> storeFraKey(int FRANum, QStringView key, const QString &value);

QString descriptionOf(FraType type);

} // namespace engine::instruments
