#pragma once

#include "net/tcpclient.h"
#include "nettools/installation/systemmode.h"
#include "widgets/windows/dialog.h"

class QLineEdit;
class QPlainTextEdit;
class QSpinBox;

namespace jsonprobe {

struct Template;

// Sends whatever stands in its editor to a tester's JSON port, and shows what comes back.
class TMainForm : public widgets::Dialog
{
public:
    TMainForm();

    // For the regime window, which does what the user would.
    bool isConnected() const { return TCP.GetConnected(); }
    void write(const QString &request);
    void clearReply();
    void SendBtnClick();
    QString reply() const;

private:
    QWidget *templateButtons();
    QWidget *editors();
    void writeTemplate(const Template &request);
    void addressMessage(int number); // to the channel that the field shows
    void ConnectBtnClick();
    Result<void> connectToTester();
    void showConnection();
    void EnterPassword1Click();

    nettools::SystemMode SystemMode = nettools::SystemMode::Nothing;
    QLineEdit *IPEdit;
    QSpinBox *PortSE, *ChanSE;
    QPushButton *ConnectBtn, *SendBtn;
    QPlainTextEdit *SendMemo, *ReplyMemo;
    QWidget *RegimeForm;
    bool m_hasSelected = false; // over this connection, and started nothing since
    net::THxTcpClient TCP;
};

} // namespace jsonprobe
