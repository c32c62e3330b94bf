#pragma once

#include "engine/link/vocabulary.h"
#include "records/screens.h"

// What the texts of the front end's channel screens are made of; the exports are in screens.cpp.
namespace engine::screens {

struct StateField {
    QString name;
    records::Color textColor = 0;
    records::Color backColor = 0;
};

// The look of the channel's state, refined by the step mode and by the analyzer's queue.
StateField StateTextAndColours(int channel, quint8 modeByte);

// "Charge", "Rest" and so on; empty for a mode without a name.
QString stepModeText(quint8 modeByte);

struct ReadingFormat {
    bool milli = false;
    bool scientific = false;
    bool suffix = false; // " m" or " ", for the unit to follow
};
QString FormatReading(ReadingFormat format, float value, int digits);

QString durationText(double seconds); // "2d 03:04:05"

void StoreFixedText(records::ScreenText &field, QStringView text);

} // namespace engine::screens
