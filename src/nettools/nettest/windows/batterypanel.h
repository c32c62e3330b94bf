#pragma once

#include "nettools/nettest/protocol/batteryreplies.h"
#include "nettools/nettest/windows/requestbuttons.h"
#include "records/remote/message.h"

#include <QGroupBox>

class QPlainTextEdit;
class QSpinBox;

namespace nettest {

// The requests of group 7. They go to the channel of its own field, not to that of the grid.
class BatteryPanel : public QGroupBox
{
public:
    explicit BatteryPanel(RequestButtons &buttons);

    void showReply(const records::remote::TUDPData &reply);

private:
    using Request = records::remote::Request;

    std::vector<RequestButton> requests();
    int channel() const;
    QByteArray fullSized(Request kind, int length, QByteArrayView payload = {}) const;
    QByteArray busAccess() const;
    Asked writeFile(Request kind, const QByteArray &head, int mostBytes);
    Asked writeEntry() const;

    QSpinBox *SMBTestChanSE, *SMBStartAddrSE, *SMBEndAddrSE, *SMBBusAddrSE, *SMBByteNumSE, *SMBBusTypeSE,
        *SMBChecksumSE;
    QPlainTextEdit *ReadSMB3Memo;
    BatteryReplies m_replies;
};

} // namespace nettest
