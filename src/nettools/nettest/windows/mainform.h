#pragma once

#include "nettools/nettest/protocol/client.h"
#include "nettools/nettest/windows/requestbuttons.h"
#include "widgets/windows/dialog.h"

class QLineEdit;
class QSpinBox;
class QTableView;

namespace widgets {
class TableModel;
}

namespace nettest {

// A button for each request of the binary protocol. Groups and buttons carry the requests' numbers.
class TForm1 : public widgets::Dialog
{
public:
    TForm1();

    Client &client() { return m_client; }

private:
    QWidget *linkGroup();
    QWidget *channelGrid();
    QWidget *systemGroup();
    QWidget *infoGroup();
    QWidget *statusGroup();
    QWidget *commandGroup();
    QWidget *smallGroups();

    void toggleLink(Result<void> (Client::*open)(const QString &, int));
    void showLink();
    void showSheet();
    int selectedChannel() const;

    Client m_client;
    RequestButtons m_requests{m_client.link};
    QLineEdit *IPEdit;
    QSpinBox *PortSE;
    QPushButton *OpenBtn, *OpenTCPBtn;
    widgets::TableModel *m_channels;
    QTableView *Grid;
};

} // namespace nettest
