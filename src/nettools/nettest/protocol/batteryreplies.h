#pragma once

#include "platform/result.h"
#include "records/remote/batteries.h"

#include <QStringList>

namespace nettest {

// The smart-battery replies that go into the memo. It keeps the scan lists, which say what the raw data mean.
class BatteryReplies
{
public:
    struct Fields {
        int testChannel = 1; // from 1
        int startAddress = 0;
    };

    // No lines for a reply that isn't shown there; the failure is for a box.
    Result<QStringList> linesFor(const records::remote::TUDPData &reply, Fields fields);

private:
    struct TSMBScanList {
        int Chan = 0;
        records::remote::TAsSMBScanList SMB{};

        QStringList take(const records::remote::TUDPData &reply, int testChannel);
        QStringList split(const records::remote::TUDPData &rawData) const;
    };

    TSMBScanList SMBScanList, SMBHdrScanList;
};

} // namespace nettest
