#pragma once

#include "engine/start/compiler/target.h"
#include "records/channel.h"
#include "records/numbers.h"

#include <QStringList>

#include <vector>

// The profile that an EMLP step has its board play: a line of current, duration and sample time for each
// level.
namespace engine::start {

struct EmlpLevel {
    float LevelFloat = 0;      // amperes
    records::u16 LevelRaw = 0; // without calibration
    records::u16 Width = 0;    // tenths of a millisecond
    records::u16 SampleT = 0;
};

struct EmlpProfile {
    std::vector<EmlpLevel> Profile;
    records::u64 EMLPDuration = 0; // the sum of all widths
};

// What a channel's output is in one range and direction.
struct EmlpOutput {
    EmlpOutput(const records::TVBChParm &channel, const records::StepParam &step);

    bool charges;
    records::CdParm side;
    double fullScale, slope, offset;
    double minV, maxV;
};

// A refusal's step is the number of the level.
Refusable<void> ValidateEmlpFile(const QStringList &lines, const EmlpOutput &output);

struct PreparedProfile {
    EmlpProfile profile;
    QByteArray table; // for the board
};

PreparedProfile prepareEmlpProfile(const QStringList &lines, const EmlpOutput &output, double endVoltage);

} // namespace engine::start
