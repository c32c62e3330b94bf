#pragma once

#include <QByteArray>

#include <array>

// The header that the tester puts before the levels of a waveform file once it has accepted them. By their
// extremes and a checksum, older testers accept the file again without reading the levels.
namespace formats {

// The arrays go by current range; 0 is the automatic one.
struct TWaveformSummary {
    static constexpr int ranges = 5;

    float MaxVolt = -1'000'000;
    float MinVolt = 1'000'000;
    std::array<float, ranges> MaxCurr{};
    std::array<float, ranges> MaxPower{};
    std::array<bool, ranges> RangeUsed{};
    float MinLevelTime = 100'000; // seconds
    float MinReportTime = 100'000;
    qint64 LevelCount = 0;
    bool NoDischargeVolt = true; // no discharge level has a voltage as its mode or limit
    float LevelRate = 0;         // a second
    float RecordRate = 0;
};

// As much of a file as waveformHeaderLength needs.
inline constexpr int waveformHeaderLead = 1024;

// Where the levels begin: behind the line of columns, where there is one. The length that a header gives for
// itself is wrong once a program has converted its line ends.
qsizetype waveformHeaderLength(QByteArrayView file);

// The header that belongs before `body`.
QByteArray waveformHeader(const TWaveformSummary &summary, QByteArrayView body);

// CRC-16/XMODEM; `crc` is that of the bytes before.
quint16 waveformCrc(QByteArrayView bytes, quint16 crc = 0);

} // namespace formats
