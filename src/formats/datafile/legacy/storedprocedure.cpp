/*
 * Provides the test procedure that belongs to a header and parses it only if its bytes are new.
 * The binary rows and the XML text together are the key: load compares them with the current
 * procedure, then with the earlier ones, and parses last. Procedures are moved between the
 * caller's variable and the list, so the caller should hand in the same variable each time.
 */
#include "formats/datafile/legacy/storedprocedure.h"

#include "formats/procedure/reader.h"
#include "platform/texts/text.h"

namespace formats {

using records::StepParam;

namespace {

constexpr size_t keptProcedures = 16;
constexpr qint64 largestXml = 16 << 20;

// The binary rows tell what the board was given; the oldest and the damaged files have only the text rows.
std::vector<CycleStep> stepsOf(const StoredProcedure &stored)
{
    if (stored.WBProcedure.isEmpty())
        return cycleStepsOf(stored.procedure.ProcArrayStr);
    std::vector<CycleStep> steps;
    // Counts on whole rows; load has cut off an incomplete last one.
    for (qsizetype at = 0; at < stored.WBProcedure.size(); at += sizeof(StepParam)) {
        const auto row = platform::valueAt<StepParam>(stored.WBProcedure, at);
        steps.push_back({platform::fieldText(row.SType), row.Option2, row.Option3});
    }
    return steps;
}

// The traits come from two sources: the first loop reads the text rows, the second the cycle
// steps, which may stem from the binary rows. Hence stepsOf must have run before.
void markSteps(StoredProcedure &stored)
{
    const std::vector<StepParamStr> &rows = stored.procedure.ProcArrayStr;
    for (size_t i = 0; i < rows.size(); ++i) {
        const QString type = rows[i].SType.toUpper();
        stored.traits[i].waveform = countingOf(rows[i]).isWaveform;
        stored.traits[i].emlp = type == u"EMLP CHG" || type == u"EMLP DIS";
    }
    for (size_t i = 0; i < stored.cycleSteps.size(); ++i) {
        const QString &type = stored.cycleSteps[i].SType;
        // Compared with its blanks and in this case only, unlike the upper-cased types above.
        stored.traits[i].rest = type == u"  Rest  ";
        stored.traits[i].chargesForImpedance = type.size() >= 8 && type[7] == u'C';
    }
}

StoredProcedure parse(const QByteArray &rows, const QByteArray &xml)
{
    StoredProcedure stored{rows, {.XMLProcedure = xml}};
    Result<TReadProcFile> reader = TReadProcFile::fromBytes(xml.isEmpty() ? rows : xml);
    // XML that cannot be read or has no steps gives way to the rows. If these fail too, the
    // procedure stays empty, yet cycleSteps can still be filled from the binary rows.
    if (!xml.isEmpty() && (!reader || reader->Count == 0))
        reader = TReadProcFile::fromBytes(rows);
    if (reader) {
        TTestProcedure &procedure = stored.procedure;
        procedure.ProcDesc = reader->Description;
        procedure.ProcSteps = std::min(reader->stepCount(), records::maxProcedureSteps);
        // One row more than ProcSteps is copied, so 5 steps take rows 0 to 5; an empty array has
        // not even that one.
        if (reader->Count > 0)
            procedure.ProcArrayStr.assign(reader->ProcArrayStr.begin(),
                                          reader->ProcArrayStr.begin() + procedure.ProcSteps + 1);
    }
    stored.cycleSteps = stepsOf(stored);
    markSteps(stored);
    return stored;
}

} // namespace

void StoredProcedures::load(DataInput &input, const records::HeaderType &header, StoredProcedure &current)
{
    constexpr qint64 rowSize = sizeof(StepParam);
    QByteArray rows =
        input.bytes(offsetOf(header.WBProcPtr),
                    std::min<qint64>(header.WBProcSteps, std::ssize(current.traits) - 1) * rowSize);
    rows.chop(rows.size() % rowSize);
    const QByteArray xml =
        input.bytes(offsetOf(header.XMLProcPtr), std::min(qint64(header.XMLProcSize), largestXml));

    const auto isWanted = [&](const StoredProcedure &stored) {
        return stored.WBProcedure == rows && stored.procedure.XMLProcedure == xml;
    };
    if (isWanted(current))
        return;
    // Put away before the search, as a hit overwrites current. It cannot be the hit itself, having
    // just failed the same test.
    m_earlier.push_back(std::move(current));
    if (const auto found = std::ranges::find_if(m_earlier, isWanted); found != m_earlier.end()) {
        current = std::move(*found);
        m_earlier.erase(found);
        return;
    }
    current = parse(rows, xml);
    // Only a parse makes the list longer, since a hit takes out one entry for the one put in. The
    // seventeenth entry pushes out the one that was put away longest ago.
    if (m_earlier.size() > keptProcedures)
        m_earlier.erase(m_earlier.begin());
}

} // namespace formats
