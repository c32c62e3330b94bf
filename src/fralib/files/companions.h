#pragma once

#include "records/forward.h"
#include "records/numbers.h"

#include <QStringList>

#include <vector>

// The contents of the text files beside a data file.
namespace fralib {

struct Waveform {
    struct Sample {
        float voltage, current;
    };

    float frequency = 0;
    float interval = 0; // seconds from one sample to the next
    std::vector<Sample> samples;
};

QStringList companionHead(const QString &procedureName, const QString &fileName, records::DateTime created);
QString companionLine(const records::TFRA01_Recv &point);

QString rawHeadLine();
QString rawLine(const records::TFRA01_Recv &point);
// All 26, in the order of the record.
QStringList fieldNames();
QStringList fieldTexts(const records::TFRA01_Recv &point);

QString waveformPrefix(float frequency); // "Wave_0p5000_"
QStringList waveformLines(const Waveform &waveform);

} // namespace fralib
