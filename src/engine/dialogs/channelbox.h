#pragma once

#include "engine/base/state/channelnumbers.h"

#include <QSpinBox>

namespace engine::dialogs {

// Chooses one of the tester's channels by the number that the main window shows.
class ChannelBox : public QSpinBox
{
public:
    explicit ChannelBox(const QString &name, int channel = 0)
    {
        setObjectName(name);
        setRange(int(base::shownNumber(0)), int(base::shownNumber(base::channelCount() - 1)));
        setChannel(channel);
    }

    int channel() const { return value() - minimum(); }
    void setChannel(int channel) { setValue(minimum() + std::clamp(channel, 0, maximum() - minimum())); }
};

} // namespace engine::dialogs
