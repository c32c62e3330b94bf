#pragma once

#include "records/vocabulary.h"

#include <QString>

// From the raw counts of a channel's status to seconds, volts and amperes, for what the engine decides or
// records by. What the tester program shows takes frontend/startup/values/conversions.h. A range is 1 to 4,
// as ChannelCurrentRange gives it.
namespace engine::link {

using records::VBchInfoType;

double exactTickSeconds(int channel);
float ChannelTickSeconds(int channel);

// By how much the channel's largest current exceeds the full scale of the range.
float RangeFullScale(int channel, int range);
float StatusRangeScale(int channel, const VBchInfoType &status); // the same by bits 0 and 1 of MRBstate
// What the board multiplies the charge and energy counts of a range by. An external device has one range.
float RangeRatio(int channel, int range, records::Mode counted);
// The full scale in amperes; 0 in a mode without current.
float StatusValueScale(int channel, int range, const VBchInfoType &status);
float StatusValueScale(int channel, int range, records::Mode mode);

int ChannelCurrentRange(const VBchInfoType &status);
double ChannelCurrent(int channel, const VBchInfoType &status);
double ChannelVoltage(int channel, const VBchInfoType &status);
double ChannelTestTime(int channel, const VBchInfoType &status);
double ChannelAmpHours(int channel, const VBchInfoType &status);

// The number at the start of the text, whatever follows it; 0 without one.
double StrToFloatDot(QStringView text);

} // namespace engine::link
