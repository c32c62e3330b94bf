#pragma once

#include "frontend/status/channels/channelgrid.h"
#include "frontend/status/window/mainstatus.h"
#include "records/channelstate.h"
#include "records/position.h"
#include "testing/frontend/laboratory.h"
#include "testing/windows/windows.h"

#include <QPlainTextEdit>
#include <QTest>

namespace test {

// The main window of a laboratory that is bound or switched on, and the operator's hands.
class Desk
{
public:
    Desk()
    {
        window.show();
        QApplication::processEvents();
    }

    frontend::ChannelGrid &grid() { return child<frontend::ChannelGrid>(window, "msgrd"); }
    QString statusLine() const { return child<QPlainTextEdit>(window, "dn").toPlainText(); }

    QPoint placeOf(int channel)
    {
        const int rows = grid().GridRows();
        return grid().visualRect(grid().model()->index(channel % rows, channel / rows)).center();
    }
    void clickCell(int channel)
    {
        QTest::mouseClick(grid().viewport(), Qt::LeftButton, {}, placeOf(channel));
    }
    void drag(int from, int to) { drag(placeOf(from), placeOf(to)); }
    void drag(QPoint from, QPoint to)
    {
        const auto inWindow = [this](QPoint place) { return grid().viewport()->mapTo(&window, place); };
        QTest::mousePress(window.windowHandle(), Qt::LeftButton, {}, inWindow(from));
        QTest::mouseMove(window.windowHandle(), inWindow(to));
        QTest::mouseRelease(window.windowHandle(), Qt::LeftButton, {}, inWindow(to));
    }

    void showDetails(int number)
    {
        window.selectTab(frontend::MainStatus::Detailed);
        child<QLineEdit>(window, "ChannelEdit").setText(QString::number(number));
    }

    frontend::MainStatus window;
};

inline void setStates(const std::map<int, records::ChannelState> &states)
{
    for (const auto &[channel, state] : states)
        frontend::state().positions[channel].Stat = state;
    frontend::UpdateMsGrd(frontend::allChannels);
}

inline std::vector<int> channelsIn(records::ChannelState state)
{
    std::vector<int> channels;
    for (int channel = 0; channel < frontend::channelCount(); ++channel) {
        if (frontend::stateOf(channel) == state)
            channels.push_back(channel);
    }
    return channels;
}

} // namespace test
