#pragma once

#include "records/forward.h"

#include <QByteArray>

#include <memory>
#include <optional>

namespace engine::remote {

enum class ScanList { Position, Header };

// What reads the smart battery of one channel, in the terms of the requests: a position of an SMB4 board or
// of an older one.
class BatteryModule
{
public:
    using Info = records::remote::TSMBInfoStatus;
    using Field = records::remote::TAsSMBScanField;
    using Transfer = records::remote::TAsSMBGenericWrite;
    using Setup = records::remote::TAsSMBPosSetup;
    using Entry = records::remote::TSMBScanListEntry;

    virtual ~BatteryModule() = default;

    virtual Info info() const = 0; // without the user library
    // Whether the command is on its way.
    virtual bool stopScanning() = 0;
    virtual bool startScanning() = 0;

    virtual int fieldCount(ScanList list) const = 0; // as configured, also beyond the 64 that exist
    virtual Field field(ScanList list, int index) const = 0;
    virtual QByteArray rawData(ScanList list) const = 0;
    virtual void readHeader() = 0;

    virtual void writeBytes(const records::remote::TAsSMBWriteBytes &bytes) = 0;
    virtual void write(const Transfer &transfer) = 0;
    virtual void read(const Transfer &transfer) = 0; // its data don't count
    virtual QByteArray lastRead(bool withTimes) const = 0;

    virtual Setup setup() const = 0;
    // Stores and sends it. `logicVoltage` is its voltage as the modules count.
    virtual void changeSetup(const Setup &setup, quint16 logicVoltage) = 0;

    // These two edit the list, and neither store nor send it.
    virtual void clearList() = 0;
    virtual void putEntry(const Entry &entry) = 0;
    virtual Entry entry(int index) const = 0;
    virtual void saveList(int fields) = 0;
    virtual void sendList() = 0;
};

// Null for a channel that is not wired to one.
std::unique_ptr<BatteryModule> smb4ModuleOf(int channel);
std::unique_ptr<BatteryModule> olderModuleOf(int channel);

// From what a module measures.
void enterBusReadings(BatteryModule::Info &info, quint16 voltage, quint16 temperature);

} // namespace engine::remote
