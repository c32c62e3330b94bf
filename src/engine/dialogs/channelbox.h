#pragma once

#include "engine/base/state/channelnumbers.h"
#include "widgets/fields/stepbox.h"

namespace engine::dialogs {

// Chooses one of the tester's channels by the number that the main window shows.
class ChannelBox : public widgets::StepBox
{
public:
    explicit ChannelBox(const QString &name, int channel = 0)
        : StepBox(name, int(base::shownNumber(0)), int(base::shownNumber(base::channelCount() - 1)),
                  int(base::shownNumber(0)))
    {
        followDigits();
        setChannel(channel);
    }

    int channel() const { return value() - minimum(); }
    void setChannel(int channel) { setValue(minimum() + std::clamp(channel, 0, maximum() - minimum())); }
};

} // namespace engine::dialogs
