#include "fralib/files/companions.h"

#include "fralib/complex.h"
#include "platform/texts/numbers.h"
#include "platform/time/datetime.h"
#include "records/devices/fraunit.h"

#include <numbers>

namespace fralib {

using platform::formatFixed;
using platform::formatGeneral;

QStringList companionHead(const QString &procedureName, const QString &fileName, records::DateTime created)
{
    return {
        "TREVIK    AC Impedance Test",
        "Frequency Sweep:   Open Circut Voltage",
        procedureName,
        fileName,
        "Line 4",
        "Line 5",
        platform::formatDateTime(u"'Start Date: ' dddd, MMMM d, yyyy' Start Time: '  hh:mm", created),
        "Line 7",
        "0.0005  2  0  0  0  0  0  10  1000  1  10  0  0.1  1  0  3000  0  1  191  20  10  10  5  10000",
        "",
        "Freq(Hz)\tPolar(V)\ttime(sec)\tZ'(a)\tZ''(b)\tPhase_Angle\tZ-Mag\tC(F)\tStatus\tirg\tVMag\tIMag\t"
        "V-DC\tisg\trc\tvsc\tvsg\tvsp\tbl\tbf\tbhc\tufl\tufh\tblh",
        ""};
}

QString companionLine(const records::TFRA01_Recv &point)
{
    const double angular = 2 * std::numbers::pi * point.Freq;
    const double real = point.RImped, imaginary = point.IImped;
    const double capacitance = 1 / (angular * imaginary);

    QStringList fields{formatFixed(point.Freq, 5)};
    for (const double value :
         {angular, double(point.TestTime), real, imaginary, ComplexPhase(real, imaginary),
          ComplexMag(real, imaginary), std::isfinite(capacitance) ? capacitance : 0, point.AmpRead * 1000.0})
        fields << formatFixed(value, 6);
    fields << ""
           << ""
           << "" << formatFixed(point.PolarVolt, 6);
    return fields.join('\t');
}

QStringList fieldNames()
{
    return {"Stat1",        "Stat2",      "MuxChan",   "StepNum",    "TestTime",    "StepTime",
            "PolarVolt DC", "DC current", "Frequency", "V Ampl Cmd", "Volt Gain",   "Current Gain",
            "ShuntVal",     "Testermode", "PromptNo",  "T_Passed",   "V Ampl Read", "I Ampl Read",
            "Real Volt",    "Imag Volt",  "Real Cur",  "Imag Cur",   "Real Imped",  "Imag Imped",
            "Volt Angle",   "Curr Angle"};
}

QStringList fieldTexts(const records::TFRA01_Recv &point)
{
    QStringList texts;
    const auto add = [&](int decimals, auto... values) { (texts << ... << formatFixed(values, decimals)); };
    add(0, int(point.Stat1), int(point.Stat2), point.MuxChan, point.StepNum, point.TestTime, point.StepTime);
    add(6, point.PolarVolt);
    add(9, point.DCcur);
    add(6, point.Freq, point.AmpCmd, point.VoltGain, point.CurGain, point.ShuntVal);
    add(0, quint32(point.Testermode), point.PromptNo, point.T_Passed);
    add(9, point.AmpRead, point.ACcur, point.RVolt, point.IVolt, point.RCur, point.ICur, point.RImped,
        point.IImped);
    add(4, point.VoltAng, point.CurrAng);
    return texts;
}

QString rawHeadLine()
{
    return "Frequency\t" + fieldNames().join('\t') + '\t';
}

QString rawLine(const records::TFRA01_Recv &point)
{
    return formatFixed(point.Freq, 5) + '\t' + fieldTexts(point).join('\t') + '\t';
}

QString waveformPrefix(float frequency)
{
    return "Wave_" + formatFixed(frequency, frequency >= 10 ? 0 : 4).replace('.', 'p') + '_';
}

QStringList waveformLines(const Waveform &waveform)
{
    constexpr int digits = 7; // that a float holds
    QStringList lines{"Frequency\t" + formatFixed(waveform.frequency, 2) + "\tHz", "",
                      "Time s\tVoltage V\tCurrent A"};
    for (double index = 0; const auto &[voltage, current] : waveform.samples) {
        lines << formatGeneral(index++ * waveform.interval, digits) + '\t' + formatGeneral(voltage, digits)
                     + '\t' + formatGeneral(current, digits);
    }
    return lines;
}

} // namespace fralib
