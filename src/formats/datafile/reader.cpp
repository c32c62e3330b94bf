/*
 * Does the work that the readers of the single formats have in common: starting over, filling
 * header and impedance data that don't depend on the format, and making a few texts. reset()
 * clears the shared results and then runs the format's own InitData and LoadHeader, which can call
 * describeFile and loadInitialData to fill HeaderData.
 */
#include "formats/datafile/reader.h"

#include "formats/datafile/modecodes.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"
#include "records/initialdata.h"

namespace formats {

void DataFileReader::reset()
{
    AllTimeData = {};
    WFData = {};
    m_dcir.DCIRData = {};
    Outdated = false;
    NoBugs = 0;
    Progress = 0;
    // The results are cleared before these two calls, so that damage or progress recorded while
    // the first header loads is kept.
    InitData();
    LoadHeader(0);
}

RangeMaxima DataFileReader::GetRangeMaxima() const
{
    RangeMaxima maxima;
    maxima.MaxChgRangeI.fill(HeaderData.MaxChI);
    maxima.MaxDisRangeI.fill(HeaderData.MaxDisChI);
    return maxima;
}

void DataFileReader::describeFile(FileType type)
{
    HeaderData.Size = quint64(m_input.size());
    HeaderData.FileType = type;
    HeaderData.TestChan = platform::parseInt(platform::extensionOf(m_input.path()).mid(1)).value_or(0);
    HeaderData.TestName = platform::baseNameOf(m_input.path());
}

void DataFileReader::loadInitialData(qint64 offset, qint64 length, qint64 completeLength)
{
    // Without a block, InitialData is left untouched here, so AddInitPresent has to be checked
    // before its contents are used.
    AddInitPresent = length > 0;
    if (!AddInitPresent)
        return;
    HeaderData.InitialData = m_input.record<records::TInitialDataUnion>(offset, length);
    records::TInitial2Data &data = HeaderData.InitialData.Initial2Data;
    if (data.InitDataType == 2 && length < completeLength) {
        data.LoadResString.fill(' ');
        data.BatchName.fill(' ');
        data.ManufactureDate = 0;
    }
}

void DataFileReader::setProgress(qint64 position)
{
    // An empty file leaves Progress as it was, which also avoids a division by zero. Positions
    // beyond the end count as 100, and 2 of 3 bytes round to 67.
    if (const qint64 size = m_input.size(); size > 0)
        Progress = int(std::rint(double(std::clamp<qint64>(position, 0, size)) / double(size) * 100));
}

void DataFileReader::describeSpectrum(const TTimeData &point, qint32 halfCycle)
{
    ImpedData.RecNum = point.RecNum;
    ImpedData.CycleNumProc = point.CycleNumProc;
    ImpedData.HalfCycleNumCalc = halfCycle;
    ImpedData.TestTime = point.TestTime;
    ImpedData.Capacity = float(point.Capacity);
    ImpedData.Energy = float(point.Energy);
    ImpedData.Current = float(point.Current);
    ImpedData.Voltage = float(point.Voltage);
}

Result<void> saveStoredProcedure(const QString &FName, QByteArrayView content)
{
    // Checked first, so that an existing file at FName isn't replaced by an empty one.
    if (content.isEmpty())
        return failure("The data file holds no test procedure.");
    return platform::replaceFile(FName, content);
}

QString withPulseText(const QString &TestInfo, double volts, double amps, double milliseconds)
{
    QString text = QString("Pulse V = %1 V; Pulse I = %2 A; Pulse T = %3 ms; %4")
                       .arg(platform::formatFixed(volts, 1), platform::formatFixed(amps, 1),
                            platform::formatFixed(milliseconds, 0), TestInfo);
    // The tail is cut to the old length: with 20 characters, "Pulse V = 4.0 V; Pul" remains.
    return text.replace(',', '.').left(TestInfo.size());
}

QString commonModeString(int RF1, int RF2)
{
    switch (RF1) {
    case mode::charge:
        return QStringLiteral("C");
    case mode::discharge:
        return QStringLiteral("D");
    case mode::rest:
        return QStringLiteral("R");
    case mode::externalCharge:
        return QStringLiteral("EC");
    case mode::externalDischarge:
        return QStringLiteral("ED");
    case mode::pulseCharge:
        return QStringLiteral("PC");
    case mode::pulseDischarge:
        return QStringLiteral("PD");
    case mode::scanCharge:
        return QStringLiteral("SC");
    case mode::scanDischarge:
        return QStringLiteral("SD");
    case mode::acImpedance:
    case mode::acImpedance2:
        return QStringLiteral("ACR");
    default:
        // The end code counts only for a mode without a case above.
        if (RF2 == endcode::suspended)
            return QStringLiteral("S");
        return RF2 == endcode::endOfTest ? QStringLiteral("O") : QStringLiteral("P");
    }
}

} // namespace formats
