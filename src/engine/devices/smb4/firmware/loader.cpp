#include "engine/devices/smb4/firmware/loader.h"

#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/timing/clocks.h"
#include "engine/devices/smb4/firmware/download.h"
#include "engine/devices/smb4/link/linkstate.h"
#include "engine/devices/smb4/windows/loaderwindow.h"
#include "net/udp.h"
#include "widgets/windows/windowslot.h"

#include <QTimer>

#include <set>

namespace engine::devices::smb4 {
namespace {

using Outcome = FirmwareDownload::Outcome;

constexpr int tickMs = 100;
constexpr int loaderPlace = 1222;
constexpr std::size_t mostLogRows = 2000;
// A board that falls back into its boot loader again and again would flood the event log.
constexpr qint64 relapseMs = 60'000;
constexpr int mostRelapses = 3;

struct History {
    bool isLeftAlone = false;
    bool hasRelapsed = false;
    int relapses = 0;
    qint64 lastStart = 0;
};

struct Loader {
    Loader()
    {
        timer.setInterval(tickMs);
        timer.callOnTimeout([this] { download->tick(base::PerfCounterMs()); });
    }

    int ActiveBrd = -1;
    int downloads = 0;
    std::optional<FirmwareDownload> download;
    QTimer timer;
    std::map<int, History> histories;
    std::set<QString> told;
    LoaderLog log;
    widgets::WindowSlot window;
    std::unique_ptr<net::THxUdp> socket;
};

constinit UnitOf<Loader> state;

void tellOnce(const QString &text)
{
    if (state->told.insert(text).second)
        base::ShowSafeMessage(text);
}

void AddActionRow(const QString &action)
{
    if (state->log.rows.size() == mostLogRows)
        state->log.rows.pop_front();
    state->log.rows.push_back({state->ActiveBrd, action});
}

void SetResponse(const QString &response)
{
    if (state->log.rows.empty()) // the operator has cleared them
        AddActionRow({});
    state->log.rows.back().response = response;
}

void openSocket(quint32 address)
{
    const QString sender = platform::addressText(address);
    state->socket = std::make_unique<net::THxUdp>();
    net::THxUdp &socket = *state->socket;
    socket.OnNotify = [](const QString &text) {
        tellOnce("The SMB4 firmware loader's socket fails: " + text);
    };
    socket.OnDataAvailable = [sender](const QByteArray &bytes, const QString &remoteIp, const QString &) {
        if (state->download && remoteIp == sender)
            state->download->HandleReply(unpackFrame(bytes), base::PerfCounterMs());
    };
    const Result<void> opened =
        socket.SetListeningPort(QString::number(loaderLocalPort))
            .and_then([&] { return socket.SetDestinationAddress(sender); })
            .and_then([&] { return socket.SetDestinationPort(QString::number(bootLoaderPort)); });
    if (!opened)
        socket.OnNotify(opened.error());
}

// Only a board with an address can have answered from its boot loader.
void begin(int board)
{
    state->ActiveBrd = state->log.board = board;
    ++state->downloads;
    // Its firmware ran until now. The start of its modules, which follows, may take longer than that.
    History &history = state->histories[board];
    history.hasRelapsed = history.lastStart != 0 && base::PerfCounterMs() - history.lastStart < relapseMs;
    openSocket(serverBoard(board)->address.ControllerSockAddr.value().address);
    state->download.emplace(
        *serverBoard(board), board,
        FirmwareDownload::Means{
            .send = [](const QByteArray &frame) { std::ignore = state->socket->SendData(frame); },
            .AddActionRow = AddActionRow,
            .SetResponse = SetResponse,
            .tellOnce = tellOnce});
    AddActionRow("Process initiated");
    state->window.open([] { return new TBootloaderForm(state->log); }, Qt::NonModal);
    state->timer.start();
}

void endDownload()
{
    state->timer.stop();
    state->download.reset();
    state->socket.reset();
    state->ActiveBrd = -1;
}

void leaveAlone(int board, const char *reason)
{
    state->histories[board].isLeftAlone = true;
    const QString sentence =
        QString("SB Module %1 (board %2) %3. Its batteries are not read, and it is left alone until "
                "the program is restarted.")
            .arg(board + 1) // as the set-up window counts, which resets it
            .arg(board)
            .arg(reason);
    base::reportFailure(loaderPlace, sentence);
    base::ShowSafeMessage(sentence);
}

void finish(int board, Outcome outcome)
{
    endDownload();
    History &history = state->histories[board];
    history.relapses =
        history.hasRelapsed && outcome == Outcome::StartedWithoutImage ? history.relapses + 1 : 0;
    history.lastStart = base::PerfCounterMs();
    if (outcome == Outcome::StillDiffers)
        leaveAlone(board, "still differs from its firmware image after three programmings");
    else if (history.relapses == mostRelapses)
        leaveAlone(board, "has no firmware that runs, and there is no image for it");
    else
        serverBoard(board)->SMB4BoardState =
            outcome == Outcome::Silent ? BoardState::NotResponding : BoardState::Normal;
}

} // namespace

Unit &loaderUnit()
{
    return state;
}

void serveBootLoaders()
{
    if (state->download) {
        state->log.state = state->download->state();
        if (const Outcome outcome = state->download->outcome(); outcome != Outcome::Running)
            finish(state->ActiveBrd, outcome);
    }
    if (state->download)
        return;
    // One that falls back into its boot loader again and again lets the others pass.
    std::optional<int> next;
    for (int board = 0; serverBoard(board); ++board) {
        const History &history = state->histories[board];
        if (serverBoard(board)->SMB4BoardState == BoardState::InBootLoader && !history.isLeftAlone
            && (!next || history.lastStart < state->histories[*next].lastStart))
            next = board;
    }
    if (next)
        begin(*next);
}

int BoardDownloading()
{
    return state->ActiveBrd;
}

std::map<int, int> downloadsUnderWay()
{
    if (state->ActiveBrd < 0)
        return {};
    return {{state->ActiveBrd, state->downloads}};
}

void closeLoader()
{
    endDownload();
    state->window.close();
}

} // namespace engine::devices::smb4
