#pragma once

#include "frontend/startup/state/channelcells.h"

#include <QTimer>

#include <set>

namespace frontend {

// The channels as all views show them, and the one current channel.
class ChannelModel : public QObject
{
    Q_OBJECT

public:
    explicit ChannelModel(QObject *parent = nullptr);

    int count() const { return channelCount(); }
    bool has(int channel) const { return channel >= 0 && channel < count(); }

    int current() const { return state().CurrentChannel; }
    // Ignores a channel that the tester lacks.
    void setCurrent(int channel);

    const ChannelCell &cell(int channel) const { return state().cells[channel]; }
    // The state's name and colours; the ground is that of the step's mode where it has one, in any state.
    StateLook lookOf(int channel) const;

    // However often it is called, the views hear of it once a frame.
    void noteChangedCell(int channel);

Q_SIGNALS:
    void cellsChanged(const std::set<int> &channels);
    // Also when it was set to what it was.
    void currentChanged(int channel);

private:
    QTimer m_frame;
    std::set<int> m_changed; // since the last frame
};

} // namespace frontend
