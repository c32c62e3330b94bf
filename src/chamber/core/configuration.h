#pragma once

#include "chamber/core/links/mainlink.h"
#include "formats/config/chambermaster.h"

namespace chamber {

using formats::ChamberRange;

// Which chambers this controller serves, and where.
struct Configuration {
    QString systemFolder, dataFolder, programFolder;
    int type = 0;
    // With several types: the chambers of this controller, which have an entry each.
    std::optional<ChamberRange> ownChambers;
    MainLinkSettings mainLink;
    std::map<int, MainLinkSettings> mainLinks; // by chamber, with several types

    const MainLinkSettings &mainLinkOf(int chamber) const;
    // Where a chamber is that its type's settings put nowhere: its own entry with several types, or else the
    // main link's address, counted on from the first chamber. Empty where that leads to no address.
    QString defaultAddressOf(int chamber) const;
};

// `instance` counts the controllers of a tester with several types, from 1.
Result<Configuration> readConfiguration(formats::Tester tester, const formats::Installation &installation,
                                        std::optional<int> instance = {});

// "192.168. 1.7" gives "192.168.1.7"; what is no number from 0 to 255 is dropped.
QString NormaliseIP(const QString &text);
// Empty when the sum leaves the last number's range.
QString OffsetIP(const QString &base, int offset);

} // namespace chamber
