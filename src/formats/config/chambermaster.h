#pragma once

#include "formats/config/installation.h"
#include "platform/result.h"

#include <vector>

namespace formats {

// Where an installation keeps its chamber type and the lists of its chambers.
struct ChamberKeys {
    QString path;
    QString section;
    QString type; // the key of the type; 1000 is several
};
ChamberKeys chamberKeys(Tester tester, const QString &systemFolder);

struct ChamberRange {
    int first = 1, last = 0;

    bool has(int chamber) const { return chamber >= first && chamber <= last; }
    bool operator==(const ChamberRange &) const = default;
};

// ChamberMaster.ini: which chamber is of which type, and how it is reached, where a tester has several types.
struct ChamberMaster {
    struct Entry {
        int Type = 0;
        bool Use_IP = false, Use_COM = false;
        QString IP_Address;
        int Port = 0;
        int COM_Port = 0;
        int COM_Baud = 0;
        bool ComAsAddr = false;
    };
    // Neighbours of one type, which one controller serves.
    struct Run {
        int type = 0;
        ChamberRange chambers;
    };

    std::vector<Entry> chambers; // chamber n is entry n - 1

    std::vector<Run> runs() const;
};

inline constexpr char chamberMasterName[] = "ChamberMaster.ini";
QString chamberSection(int chamber); // "Chamber_007"

// A chamber that the file leaves out is of the type before it. A missing file has no chambers.
Result<ChamberMaster> readChamberMaster(const QString &systemFolder);

} // namespace formats
