#pragma once

#include "net/udp.h"
#include "platform/processes/requests.h"
#include "platform/processes/sharedmemory.h"
#include "utilities/dhcp/core/requests.h"

#include <QTimer>
#include <QWidget>

#include <queue>

class QPlainTextEdit;

namespace dhcp {

// Gives the tester's devices their addresses, and tells the engine who has which. It stays hidden until a
// device gets one.
class TTrevikDHCPForm : public QWidget
{
public:
    TTrevikDHCPForm();
    ~TTrevikDHCPForm() override;

    // Shows what is wrong when it can't serve, and then ends by itself.
    void start();

    std::function<void()> closed = [] {};

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    Result<void> InitIP();
    Result<ServerAddress> findOwnAddress(const QString &adapterName) const;
    Result<void> listen();
    void serveEngine();
    void answerEngine(qint64 request, qint64 argument);

    void ReqTimerTimer();
    // Whether the device got an answer.
    bool handle(const QByteArray &datagram, const QString &remoteIp, const QString &port);
    void SelfTerminate();
    void HideTimerTimer();
    void ShowIt(const QString &text);

    struct Waiting {
        QByteArray datagram;
        QString remoteIp, port;
    };

    QPlainTextEdit *m_memo;
    QTimer HideTimer, ReqTimer;
    bool HaltIt = false, WatchTvkTest = false;
    int UpTime = 0, WaitTime = 0;
    QString SystemPath;
    ServerAddress m_server;
    std::optional<ClientTable> m_clients;
    std::queue<Waiting> RequestQueue;
    std::unique_ptr<net::THxUdp> UDP;
    std::optional<platform::SharedMemory> m_answer;
    std::optional<platform::RequestServer> m_engineLink;
};

} // namespace dhcp
