#pragma once

#include <QListWidget>

namespace engine::remote {

// A check box for each channel, in columns of eight. Ticking one of several selected ticks them all.
class ChannelTicks : public QListWidget
{
public:
    ChannelTicks(const QString &name, int channels);

    bool isTicked(int channel) const { return item(channel)->checkState() == Qt::Checked; }
    bool hasTicks() const;
    void tick(const std::function<bool(int channel)> &isWanted);

    QSize sizeHint() const override;
};

} // namespace engine::remote
