#include "engine/customer/pelmar/mainform.h"

#include "engine/api/start.h"
#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/state/availability.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/shared.h"
#include "engine/customer/colors.h"
#include "engine/customer/pelmar/evaluation.h"
#include "engine/customer/pelmar/startform.h"
#include "engine/customer/pelmar/verdict.h"
#include "engine/customer/places.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/standstill.h"
#include "engine/start/channel/underway.h"
#include "engine/watchdogs/events.h"
#include "platform/files/files.h"
#include "platform/messages.h"
#include "platform/texts/text.h"
#include "records/position.h"
#include "records/vocabulary.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/scans/scanner.h"
#include "widgets/views/tilegrid.h"
#include "widgets/windows/windowslot.h"

#include <QScrollBar>
#include <QTimer>

namespace engine::customer {
namespace {

using namespace widgets;
using base::stateOf;
using records::ChannelState;
using enum records::ChannelState;

void tick();

struct PelmarScreen {
    PelmarScreen()
    {
        timer.callOnTimeout([this] { guard.run(tick); });
    }

    QTimer timer;
    watchdogs::TickGuard guard{Place::PelmarTick};
    QString LastProcedure;
    WindowSlot window;
};

constinit UnitOf<PelmarScreen> state;

Tile tileOf(int channel)
{
    const auto tile = [channel](const char *text, QColor ground) {
        return Tile{.ground = ground,
                    .lines = {{QString("%1 %2").arg(base::shownNumber(channel)).arg(text)}}};
    };
    switch (stateOf(channel)) {
    case Available:
        return tile("AVAILABLE", Colors::white);
    case Selected:
        return tile("SELECTED", Colors::white);
    case Active:
        return tile("IN PROGRESS", Colors::yellow);
    case Suspended:
        return tile("TEST STOPPED", Colors::white);
    case Start:
    case Starting:
        return tile("STARTING", Colors::yellow);
    case Completed:
        break;
    default:
        return tile("NOT AVAILABLE", Colors::red);
    }
    const TPelmarData &data = PelmarData(channel);
    if (!data.FinalEndStep.Calculated)
        return tile("COMPLETE", Colors::white);
    if (data.FinalEndStep.Passed)
        return tile("PASSED", Colors::lime);
    Tile failed = tile("FAIL", Colors::red);
    failed.lines.insert(failed.lines.end(), {{QString("Step: %1").arg(data.PassStep.FailStep + 1)},
                                             {"Code: " + data.FinalEndStep.FailCode},
                                             {"Code Param: " + data.FinalEndStep.FailCodeValueS}});
    return failed;
}

void suspend(int channel)
{
    link::stopChannel(channel, link::Until::OperatorResumes);
    link::noteSuspendedAlone(channel);
    watchdogs::reportSuspended(channel);
}

void archive(int channel)
{
    if (stateOf(channel) == Completed)
        ResetChan(channel);
    else
        base::ShowSafeMessage("Only channels in a complete state can be archived.");
}

// While the question stands, the channel may get another test from elsewhere.
void reset(int channel)
{
    const auto test = [channel] {
        return platform::fieldText(base::shared().positions[channel].DataFileName);
    };
    const int number = base::shownNumber(channel);
    const QString before = test();
    if (!platform::acceptCarefully(QString("Are you sure you want to reset channel %1?").arg(number)))
        return;
    if (test() == before)
        ResetChan(channel);
    else
        base::ShowSafeMessage(
            QString("Channel %1 has another test now, or none. The command was not carried out.")
                .arg(number));
}

class TPelmarMainForm : public Dialog
{
public:
    TPelmarMainForm() : Dialog("TPelmarMainForm", "Pelmar Custom User Interface")
    {
        constexpr int tileCharacters = 26, tileLines = 4, tileMargins = 10;
        setWindowFlags(Qt::Window);
        add(group("Operation", row({m_start, m_suspend, m_resume, m_archive, m_reset, stretch})));
        m_tileSize = {fontMetrics().averageCharWidth() * tileCharacters + tileMargins,
                      fontMetrics().height() * tileLines + tileMargins};
        m_grid = add(new TileGrid("Grid", base::channelCount(), tileOf, Qt::AlignLeft), 1);
        m_grid->setTileSize(m_tileSize);
        connect(m_grid, &TileGrid::currentCellChanged, this, [this] { UpdateButtons(); });
        resize(m_tileSize.width() * 9 / 2, m_tileSize.height() * 8);
        keepScansOffButtons(*this);
    }

    void refresh()
    {
        m_grid->refresh();
        UpdateButtons();
    }

private:
    void resizeEvent(QResizeEvent *event) override
    {
        Dialog::resizeEvent(event);
        ArrangeGrid();
    }

    void ArrangeGrid()
    {
        const int channels = std::max(base::channelCount(), 1);
        const int room = m_grid->contentsRect().width() - m_grid->verticalScrollBar()->sizeHint().width();
        const int fit = std::clamp(room / m_tileSize.width(), 1, channels);
        const int rows = (channels + fit - 1) / fit;
        m_grid->arrange((channels + rows - 1) / rows, rows, TileGrid::Order::ByColumns);
    }

    void UpdateButtons()
    {
        const int channel = m_grid->currentTile();
        const auto isIn = [channel](ChannelState wanted) {
            return channel >= 0 && stateOf(channel) == wanted;
        };
        m_start->setEnabled((isIn(Available) || isIn(Selected)) && !m_startWindow.isVisible());
        m_suspend->setEnabled(isIn(Active));
        m_resume->setEnabled(isIn(Suspended));
        m_archive->setEnabled(isIn(Completed));
        m_reset->setEnabled(channel >= 0);
        m_grid->setEnabled(!m_startWindow.isVisible());
    }

    QPushButton *command(const QString &caption, std::function<void(int channel)> act)
    {
        return button(caption + "Btn", caption, [this, act = std::move(act)] {
            start::outsideStartOrReset(
                *this, [this, act, channel = m_grid->currentTile()] { carryOut(act, channel); });
        });
    }

    void carryOut(const std::function<void(int channel)> &act, int channel)
    {
        base::guarded(Place::PelmarClick, [&, self = QPointer(this)] {
            act(channel);
            if (self)
                refresh();
        });
    }

    void openStartWindow(int channel)
    {
        m_startWindow.open(
            [&] {
                auto *window = new TPelmarStartForm(channel, state->LastProcedure, this);
                connect(window, &QDialog::finished, this, [this] { refresh(); });
                return window;
            },
            Qt::NonModal);
    }

    QPushButton *m_start = command("Start", [this](int channel) { openStartWindow(channel); });
    QPushButton *m_suspend = command("Suspend", suspend);
    QPushButton *m_resume = command("Resume", [](int channel) { ResumePosDLL(channel, 0); });
    QPushButton *m_archive = command("Archive", archive);
    QPushButton *m_reset = command("Reset", reset);
    QSize m_tileSize;
    TileGrid *m_grid = nullptr;
    WindowSlot m_startWindow;
};

void tick()
{
    if (base::settings().Special_GUI != records::PelmarGui)
        return;
    forgetTestsOfAvailableChannels();
    sendFailedTestsToEnd();
    if (!state->window.isVisible())
        state->window.open([] { return new TPelmarMainForm; }, Qt::NonModal);
    if (auto *window = state->window.window<TPelmarMainForm>())
        window->refresh();
}

} // namespace

Unit &pelmarScreenUnit()
{
    return state;
}

void StartPelmar()
{
    base::guarded(Place::PelmarTick, [] { return platform::makeFolders(pelmarResultFolder()); });
    state->timer.start(std::chrono::seconds(1));
}

} // namespace engine::customer
