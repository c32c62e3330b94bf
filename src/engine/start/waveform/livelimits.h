#pragma once

#include "engine/start/compiler/target.h"
#include "engine/start/waveform/waveformdata.h"

// Narrowing a running waveform to what CAN signals or a remote client allow.
namespace engine::start {

// Such a limit of a waveform step names CAN signals: "IChg:ICHARGE|VDis:VMIN|IThr:0.5".
inline constexpr QStringView canLimitMode = u"CAN";
QString ExtractTagValue(QStringView tag, const QString &limit);

using RingSteps = std::array<records::dlAlgParam, ringSize>;

// The steps of the ring as the board is to hold them.
RingSteps limitedSteps(const WaveFormData &waveform, const CompileTarget &target);

// A hyper-switching board has no lowest voltage for its discharges.
bool keepsDischargeVoltage(const records::TVBBrdTypeStruct &board);

// Sends all of them, if limits are in use. False when the board has missed them.
bool SendStepSafetyLimits(int channel);

} // namespace engine::start
