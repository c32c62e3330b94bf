#include "datamgmt/cycles/cyclevalues.h"
#include "formats/tests/indexed/indexedfile.h"
#include "formats/tests/legacy/legacyfile.h"
#include "formats/tests/ng/ngfile.h"

using namespace datamgmt;
using namespace test;
using enum CycleCurve;

namespace {

// A charge and a discharge, each with its rest, and the first point of the next charge.
struct Moment {
    int mode, step, endCode;
    double seconds, volts, amps, ampHours, wattHours;
};
constexpr Moment moments[] = {
    {1, 1, 0, 0, 3, 2, 0, 0},        {1, 1, 132, 3600, 4, 1, 1.5, 5.4}, {4, 2, 129, 4200, 3.9, 0, 1.5, 5.4},
    {2, 3, 0, 4200, 3.7, 1, 0, 0},   {2, 3, 34, 6000, 3.5, 2, 0.5, 2},  {2, 3, 33, 7800, 3, 1, 1.2, 4.05},
    {4, 4, 129, 8400, 3.2, 0, 0, 0}, {4, 4, 129, 9000, 3.3, 0, 0, 0},   {1, 1, 0, 9000, 3.35, 2, 0, 0},
};
constexpr float variable = 8;

// Worked out by hand.
constexpr std::pair<CycleCurve, double> expected[] = {
    {CC, 1.5},       {CE, 5.4},       {CV, 4},
    {CP, 5.4},       {CTT, 70},       {CAT, 60},
    {CV0, 4},        {CI0, 1},        {CV1, 3.9},
    {CV2, 3.9},      {CR1, 0.1},      {CR2, 0.1},
    {MCI, 1},        {MCR, 4},        {MCS, 0.25},
    {CF, 5400},      {DC, 1.2},       {DE, 4.05},
    {DV, 3.25},      {DP, 4.05},      {DTT, 80},
    {DAT, 60},       {DV0, 3},        {DI0, 1},
    {DV1, 3.2},      {DV2, 3.3},      {DR1, 0.2},
    {DR2, 0.3},      {DFPR, 0.5},     {DMPR, 0.5},
    {DLPR, 0.5},     {MDI, 1.5},      {MDR, 2.375},
    {MDS, 0.452381}, {DF, 6171.4286}, {Ccoef, 0.8},
    {Ceff, 0.75},    {DCRES, 0.2},    {VARiable, variable},
};

QByteArray legacyFile()
{
    constexpr double perWattHour = 360'000 * 65535.0 * 65535 / 5, chargeScale = 10.0 / 8,
                     dischargeScale = 20.0 / 8;
    legacy::FileBuilder file;
    for (int number = 0; const Moment &m : moments) {
        const double scale = m.mode == 2 ? dischargeScale : chargeScale;
        file.add({.number = ++number,
                  .mode = m.mode,
                  .step = m.step,
                  .endCode = m.endCode,
                  .seconds = m.seconds,
                  .volts = m.volts,
                  .amps = m.amps,
                  .ampHours = m.ampHours,
                  .extension = legacy::entry(3, packed<float>({variable})),
                  .edit = [=](QByteArray &record) {
                      legacy::put(record, 45, std::llround(m.wattHours * perWattHour / scale));
                  }});
    }
    return file.bytes;
}

QByteArray ngFile()
{
    constexpr double perAmpHour = 10'000 * 3.6e9, perWattHour = perAmpHour * 10'000;
    NgFile file;
    for (quint32 number = 0; const Moment &m : moments) {
        const double scale = m.mode == 2 ? 2 : 1;
        NgPoint point{.number = ++number,
                      .mode = quint16(m.mode | (m.endCode > 128 ? 0x100 : 0)),
                      .step = quint16(m.step),
                      .endCode = quint16(m.endCode),
                      .cycle = 1,
                      .volts = m.volts,
                      .current = quint16(std::lround(m.amps * 10'000 / scale)),
                      .state = quint16((m.mode == 2 ? discharging : charging) | 3),
                      .items = item(3, packed<float>({variable}))};
        file.raw(point.bytes()
                     .put<quint64>(38, quint64(std::llround(m.ampHours * perAmpHour / scale)))
                     .put<quint64>(58, quint64(std::llround(m.wattHours * perWattHour / scale)))
                     .put<quint64>(82, quint64(m.seconds * 1e6)));
    }
    return file;
}

// What this format stores of a half-cycle, by offset.
struct Stored {
    std::map<int, float> values;
    std::map<int, double> minutes;
};
const Stored storedCharge{{{25, 1.5F},
                           {29, 4},
                           {33, 5.4F},
                           {37, 5.4F},
                           {65, 1},
                           {69, 4},
                           {81, 3.9F},
                           {85, 3.9F},
                           {109, 1},
                           {113, 4},
                           {117, 0.25F},
                           {121, 3}},
                          {{41, 60}, {49, 70}, {89, 70}}};
const Stored storedDischarge{{{25, 1.2F},
                              {29, 3.25F},
                              {33, 4.05F},
                              {37, 4.05F},
                              {65, 1},
                              {69, 3},
                              {81, 3.2F},
                              {85, 3.3F},
                              {97, 0.5F},
                              {101, 0.5F},
                              {105, 0.5F},
                              {109, 1.5F},
                              {113, 2.375F},
                              {117, 0.452381F},
                              {121, 3.7F},
                              {149, variable}},
                             {{41, 60}, {49, 80}, {89, 150}}};

QByteArray indexedFile()
{
    constexpr quint8 beginsHalfCycle = 0x80;
    IndexedBytes file;
    int number = 0, mode = 1;
    for (const Moment &m : moments) {
        const bool turns = m.mode != 4 && std::exchange(mode, m.mode) != m.mode;
        if (turns) {
            const auto &[values, minutes] = m.mode == 2 ? storedCharge : storedDischarge;
            file.summary(number, m.mode == 2 ? 'C' : 'D');
            const qsizetype summary = file.size() - 213;
            file.put<qint32>(summary + 16, 1).put<qint32>(summary + 20, m.mode == 2 ? 1 : 2);
            for (const auto &[offset, value] : values)
                file.put<float>(summary + offset, value);
            for (const auto &[offset, value] : minutes)
                file.put<double>(summary + offset, value);
        }
        file.point({.number = ++number,
                    .cycle = 1,
                    .mode = quint8(m.mode | (turns ? beginsHalfCycle : 0)),
                    .endCode = quint8(m.endCode),
                    .step = qint16(m.step),
                    .volts = float(m.volts),
                    .amps = float(m.amps)});
    }
    return file;
}

} // namespace

TEST(CurvesOfAFile, AreThoseOfItsCellInEachFormat)
{
    for (const QByteArray &content : {legacyFile(), ngFile(), indexedFile()}) {
        FileCyclesReader reader(putFile(OpenFile::path, content));
        ASSERT_TRUE(reader.readOn(true, [](int) { return true; }).value());
        std::map<CycleCurve, double> found;
        for (CycleValues at(reader.cycles(), {.DCResStep = 3}); at.next();) {
            EXPECT_EQ(at.cycle(), 1);
            for (const auto &[curve, value] : expected) {
                if (const std::optional<double> there = at.valueOf(curve, 1))
                    found[curve] = *there;
            }
        }
        for (const auto &[curve, value] : expected)
            EXPECT_NEAR(found[curve], value, 2e-4 * std::max(1.0, value)) << infoOf(curve).code;
    }
}
