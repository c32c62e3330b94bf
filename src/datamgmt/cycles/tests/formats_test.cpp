/*
 * Writes one and the same course of a cell as a legacy, an NG and an indexed file, reads each with
 * FileCyclesReader and expects the same curves from all three. The course is the table of moments,
 * which each builder turns into the raw numbers of its format. The indexed file also gets
 * summaries of its half-cycles from a table of their own, so a change to a moment must be carried
 * into that table and the expected ones.
 */
#include "datamgmt/cycles/cyclevalues.h"
#include "formats/tests/indexed/indexedfile.h"
#include "formats/tests/legacy/legacyfile.h"
#include "formats/tests/ng/ngfile.h"

using namespace datamgmt;
using namespace test;
using enum CycleCurve;

namespace {

// Two charges and discharges, each with its rest, and the first point of the next charge. The second ones
// have pulses, a measurement of the DC resistance and one of the AC impedance.
struct Moment {
    int mode, step, endCode;
    double seconds, volts, amps, ampHours, wattHours;
};
// Time runs on through the table, while charge and energy start over with each new charge or
// discharge. Two lines of the same second show a switch: at 4200 s the rest ends at 3.9 V and the
// discharge begins at 3.7 V. The last moment is needed to end the second discharge.
constexpr Moment moments[] = {
    {1, 1, 0, 0, 3, 2, 0, 0},
    {1, 1, 132, 3600, 4, 1, 1.5, 5.4},
    {4, 2, 129, 4200, 3.9, 0, 1.5, 5.4},
    {2, 3, 0, 4200, 3.7, 1, 0, 0},
    {2, 3, 34, 6000, 3.5, 2, 0.5, 2},
    {2, 3, 33, 7800, 3, 1, 1.2, 4.05},
    {4, 4, 129, 8400, 3.2, 0, 0, 0},
    {4, 4, 129, 9000, 3.3, 0, 0, 0},
    {1, 1, 0, 9000, 3.35, 2, 0, 0},
    {1, 1, 34, 10800, 3.8, 2, 1, 3.6},
    {1, 1, 33, 12600, 3.7, 1, 1.5, 5.5},
    {1, 1, 132, 14400, 4.1, 1, 2, 7.5},
    {4, 2, 129, 15000, 4, 0, 2, 7.5},
    {4, 2, 129, 15600, 3.95, 0, 2, 7.5},
    {2, 5, 0, 15600, 3.9, 0, 0, 0},
    {2, 6, 1, 15630, 3.7, 2, 0.02, 0.07},
    {2, 7, 1, 15660, 3.86, 0, 0.02, 0.07},
    {27, 8, 0, 15660, 3.86, 2, 0.02, 0.07},
    {2, 3, 0, 15660, 3.8, 1, 0.02, 0.07},
    {2, 3, 34, 17400, 3.5, 2, 0.7, 2.4},
    {2, 3, 33, 19200, 3.1, 1, 1.4, 4.5},
    {4, 4, 129, 19800, 3.3, 0, 0, 0},
    {4, 4, 129, 20400, 3.4, 0, 0, 0},
    {1, 1, 0, 20400, 3.45, 2, 0, 0},
};
constexpr float variable = 8;

// Worked out by hand.
using Expected = std::pair<CycleCurve, double>;
// Means are weighted by time, each moment counting for the span before it: DV is (3.5 + 3) / 2, as
// both spans last 1800 s, and MDR is (3.5 / 2 + 3 / 1) / 2 = 2.375. DF is 1.2 * 3600 / (3.7 - 3) =
// 6171.4, and DFPR is (3.5 - 3) / (2 - 1) = 0.5.
constexpr Expected firstCycle[] = {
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
// Ccoef compares with the charge of the same cycle, 1.4 / 2, but Dcoef with the discharge of the
// cycle before, 2 / 1.2. FADR is negative because the capacity has grown: (1 - 1.4 / 1.2) / 2.
// FDCIR is the mean of the pulse going on, (3.9 - 3.7) / 2 = 0.1, and off, (3.86 - 3.7) / 2 =
// 0.08.
constexpr Expected secondCycle[] = {
    {CC, 2},          {DC, 1.4},       {CE, 7.5},       {DE, 4.5},          {CV, 3.866667},
    {DV, 3.304667},   {CP, 5},         {DP, 4.5},       {CTT, 110},         {DTT, 80},
    {CAT, 90},        {DAT, 60},       {CV0, 4.1},      {DV0, 3.1},         {CI0, 1},
    {DI0, 1},         {CV1, 4},        {DV1, 3.3},      {CV2, 3.95},        {DV2, 3.4},
    {CR1, 0.1},       {DR1, 0.2},      {CR2, 0.15},     {DR2, 0.3},         {Dcoef, 1.666667},
    {Deff, 1.851852}, {CFPR, 0.1},     {DFPR, 0.4},     {CMPR, 0.1},        {DMPR, 0.4},
    {CLPR, 0.1},      {DLPR, 0.4},     {MCI, 1.333333}, {MDI, 1.483333},    {MCR, 3.233333},
    {MDR, 2.41125},   {MCS, 0.346829}, {MDS, 0.441985}, {CF, 9600},         {DF, 6300},
    {Ccoef, 0.7},     {Ceff, 0.6},     {FDCIR, 0.09},   {MDCIR, 0.09},      {LDCIR, 0.09},
    {FACIMP, 0.1},    {MACIMP, 0.1},   {LACIMP, 0.1},   {FADR, -0.0833333}, {DCRES, 0.2},
};

// Steps 5 to 7 are a short pulse between two idle ones.
constexpr std::pair<const char *, const char *> steps[] = {
    {" Charge ", "1"}, {"  Rest  ", ""},  {"Dischrge", "1"}, {"  Rest  ", ""}, {"Dischrge", "0"},
    {"Dischrge", "2"}, {"Dischrge", "0"}, {" AC Imp ", ""},  {"  End   ", ""},
};
constexpr int acImpedance = 27;

QByteArray legacyFile()
{
    constexpr double perWattHour = 360'000 * 65535.0 * 65535 / 5, chargeScale = 10.0 / 8,
                     dischargeScale = 20.0 / 8;
    legacy::Section section{.steps = {}};
    for (const auto &[type, value] : steps)
        section.steps.push_back({.type = type, .value = value});
    std::vector<quint16> recovery(21); // from 3.7 V, drawn back to the switch
    // The value at i = 0 is the one under load. A line through the others, 3.71 V, 3.72 V and so
    // on, meets the switch at 3.7 V, so the impedance is (3.7 - 3.5) / 2 = 0.1.
    for (int i = 0; i < 20; ++i)
        recovery[size_t(20 - i)] = legacy::voltageWord(i == 0 ? 3.5 : 3.7 + 0.01 * i);
    legacy::FileBuilder file(section);
    for (int number = 0; const Moment &m : moments) {
        // One count of a discharge stands for twice as much as one of a charge, so the same energy
        // takes half the counts.
        const double scale = m.mode == 2 ? dischargeScale : chargeScale;
        file.add({.number = ++number,
                  .mode = m.mode,
                  .step = m.step,
                  .endCode = m.endCode,
                  .seconds = m.seconds,
                  .volts = m.volts,
                  .amps = m.amps,
                  .ampHours = m.ampHours,
                  .aux = m.mode == acImpedance ? recovery : std::vector<quint16>(),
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
    QByteArray procedure;
    for (const auto &[type, value] : steps)
        procedure += xmlStep(type, "Current ", value);
    const QByteArray impedance = item(7, Image(46).put<quint16>(42, 10'000).put<qint16>(44, 2000));
    NgFile file({.steps = procedure});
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
                      .items = item(3, packed<float>({variable}))
                               + (m.mode == acImpedance ? impedance : QByteArray())};
        // Charge, energy and time are put straight into the finished record. The time is in
        // microseconds: 9000 s are 9e9, more than 32 bits hold.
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
// One entry for each half-cycle, in the order of the moments. The minutes at 89 run on through the
// test, 70, 70 + 80 = 150, then 260 and 340, while those at 41 and 49 belong to the half-cycle
// alone.
const Stored stored[] = {
    {{{25, 1.5F},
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
     {{41, 60}, {49, 70}, {89, 70}}},
    {{{25, 1.2F},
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
     {{41, 60}, {49, 80}, {89, 150}}},
    {{{25, 2},
      {29, 3.866667F},
      {33, 5},
      {37, 7.5F},
      {65, 1},
      {69, 4.1F},
      {81, 4},
      {85, 3.95F},
      {97, 0.1F},
      {101, 0.1F},
      {105, 0.1F},
      {109, 1.333333F},
      {113, 3.233333F},
      {117, 0.346829F},
      {121, 3.35F}},
     {{41, 90}, {49, 110}, {89, 260}}},
    {{{25, 1.4F},      {29, 3.304667F},  {33, 4.5F},  {37, 4.5F},   {65, 1},      {69, 3.1F},
      {81, 3.3F},      {85, 3.4F},       {97, 0.4F},  {101, 0.4F},  {105, 0.4F},  {109, 1.483333F},
      {113, 2.41125F}, {117, 0.441985F}, {121, 3.9F}, {125, 0.09F}, {129, 0.09F}, {133, 0.09F},
      {137, 0.1F},     {141, 0.1F},      {145, 0.1F}},
     {{41, 60}, {49, 80}, {89, 340}}},
};

QByteArray indexedFile()
{
    constexpr quint8 beginsHalfCycle = 0x80;
    IndexedBytes file;
    int number = 0, mode = 1, halfCycle = 0;
    for (const Moment &m : moments) {
        // Only a charge or a discharge can be a turn; rests and the impedance measurement leave
        // `mode` alone, because std::exchange runs only when m.mode <= 2 holds. Thus 2, 27, 2 has
        // no turn, while 2, 4, 4, 1 has one at the 1.
        const bool turns = m.mode <= 2 && std::exchange(mode, m.mode) != m.mode;
        if (turns) {
            const auto &[values, minutes] = stored[halfCycle++];
            // The summary comes before the point that begins the next half-cycle, so `number` is
            // still the last record of the one that ends. Its letter is the opposite of the new
            // mode: a discharge that begins ends a charge.
            file.summary(number, m.mode == 2 ? 'C' : 'D');
            const qsizetype summary = file.size() - 213;
            // halfCycle has been raised above and so counts from 1 here.
            file.put<qint32>(summary + 16, 1).put<qint32>(summary + 20, halfCycle);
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
    // Notices a curve added to the catalogue without an expected value. VARiable is not in the
    // second table; it is asked for by its number below.
    EXPECT_EQ(std::size(secondCycle), cycleCurves().size());
    for (const QByteArray &content : {legacyFile(), ngFile(), indexedFile()}) {
        FileCyclesReader reader(putFile(OpenFile::path, content));
        ASSERT_TRUE(reader.readOn(true, [](int) { return true; }).value());
        std::map<std::pair<int, CycleCurve>, double> found;
        const CycleOptions options{.FadeRateInitCyc = 1, .DCResStep = 3};
        for (CycleValues at(reader.cycles(), options); at.next();) {
            for (const CycleCurveInfo &each : cycleCurves()) {
                if (const std::optional<double> value = at.valueOf(each.curve))
                    found[{at.cycle(), each.curve}] = *value;
            }
            if (const std::optional<double> value = at.valueOf(VARiable, 1))
                found[{at.cycle(), VARiable}] = *value;
        }
        for (const auto &[cycle, expected] :
             {std::pair(1, std::span<const Expected>(firstCycle)), {2, secondCycle}}) {
            // A curve that was not found comes out of the map as 0 and fails, as no expected value
            // is that close to 0. The tolerance is 2e-4 for values up to 1 and grows with larger
            // ones, to 1.92 for a CF of 9600.
            for (const auto &[curve, value] : expected)
                EXPECT_NEAR((found[{cycle, curve}]), value, 2e-4 * std::max(1.0, value))
                    << infoOf(curve).code << " of cycle " << cycle;
        }
    }
}
