#pragma once

#include "frontend/startup/state/state.h"
#include "records/numbers.h"

#include <QPolygon>

// What the quick view shows of one channel, by the settings in state().quickView.
namespace frontend {

class ChannelModel;

enum QuickValueMode { QuickVoltage, QuickCurrent, QuickCapacity, QuickPower };
enum QuickBackColorMode { FixedGround, StatusGround, VoltageBandGround };
enum QuickYRangeMode { AutoRange, FixedScale, FixedRange };

struct QuickTile {
    static constexpr QSize traceArea{1800, 1300}; // the whole tile, in the units of `trace`

    QString header;
    QString value;
    records::Color textColor = 0;
    records::Color backColor = 0x00FFFF;
    QPolygon trace; // the oldest sample first

    records::Color traceColor() const { return backColor ^ 0xFFFFFF; }
    bool operator==(const QuickTile &) const = default;
};

// The tile that follows `shown`: one that blinks takes the other colour.
QuickTile nextQuickTile(const ChannelModel &channels, int channel, const QuickTile &shown);

QString quickTabCaption();
QString quickTabHint();   // its tool tip
QString quickColorNote(); // empty where the tiles have the colors of the legends

} // namespace frontend
