#pragma once

#include "platform/result.h"

#include <QByteArrayView>

#include <chrono>
#include <memory>
#include <vector>

namespace platform {

struct Adapter {
    QString name; // what EthernetPort::open takes
    QString description;
    QString address; // dotted IPv4; empty without one
    QString mask;
    bool isEthernet = false; // on a cable
    bool isLeased = false;   // its address came by DHCP
};
Result<std::vector<Adapter>> listAdapters();
QString adapterDescription(const QString &name); // "No description" for one that isn't there

// Raw frames on one adapter, whatever their addresses. Needs CAP_NET_RAW. One thread at a time.
class EthernetPort
{
public:
    static Result<EthernetPort> open(const QString &adapterName);

    // Opens an adapter anew that was gone for a while, as when it was unplugged.
    Result<void> send(QByteArrayView frame);
    // The next frame that came in (never one that went out), valid until the next call; empty when none
    // came within `wait`.
    Result<QByteArrayView> receive(std::chrono::microseconds wait);

private:
    bool isAnotherNow() const;

    std::shared_ptr<void> m_capture;
    QString m_adapterName;
    unsigned m_index = 0; // the system's number for the adapter, a new one each time that it is plugged in
};

} // namespace platform
