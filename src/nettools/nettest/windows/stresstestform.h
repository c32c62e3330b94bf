#pragma once

#include "nettools/nettest/protocol/client.h"
#include "widgets/windows/dialog.h"

#include <QTimer>

namespace nettest {

// Starts a regime on each channel of the grid, one a second, and goes on when it is closed.
class TRegStressTestForm : public widgets::Dialog
{
public:
    TRegStressTestForm(Client &client, QWidget *parent);

private:
    void begin();
    void startNext();

    Client &m_client;
    QString m_regime;
    int StartChan = 0;
    QTimer m_timer;
};

} // namespace nettest
