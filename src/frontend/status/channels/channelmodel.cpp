/*
 * Holds back changes of cells and reports them together when a single-shot timer of 16 ms ends.
 */
#include "frontend/status/channels/channelmodel.h"

namespace frontend {

ChannelModel::ChannelModel(QObject *parent) : QObject(parent)
{
    constexpr int frameMs = 16;
    m_frame.setSingleShot(true);
    m_frame.setInterval(frameMs);
    // The set is emptied before the views are called, so a change noted meanwhile waits for the
    // next frame.
    connect(&m_frame, &QTimer::timeout, this, [this] { Q_EMIT cellsChanged(std::exchange(m_changed, {})); });
}

void ChannelModel::setCurrent(int channel)
{
    if (!has(channel))
        return;
    state().CurrentChannel = channel;
    Q_EMIT currentChanged(channel);
}

StateLook ChannelModel::lookOf(int channel) const
{
    StateLook look = stateLook(stateOf(channel));
    if (const records::Color ground = modeColor(records::modeOf(state().status[channel])))
        look.backColor = ground;
    return look;
}

void ChannelModel::noteChangedCell(int channel)
{
    m_changed.insert(channel);
    // A running timer isn't restarted, or steady changes would put off the signal again and again.
    if (!m_frame.isActive())
        m_frame.start();
}

} // namespace frontend
