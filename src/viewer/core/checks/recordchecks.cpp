/*
 * Compares a test's newest record with the one before it and with the settings of its step, and
 * appends a finding for each rule that is broken. RunRecordChecks() depends on being called after
 * each record is stored, because it looks at the last one alone and carries one fact over to the
 * next call. checkEndOfData() judges only the final end code.
 */
#include "viewer/core/checks/recordchecks.h"

#include "formats/datafile/headerdata.h"
#include "formats/datafile/modecodes.h"

namespace viewer {

using namespace formats;

namespace {

constexpr int legacySuspendMode = 30, ngSuspendMode = 130;
constexpr int pauseCode = 17, forcedStepCode = 199;

bool isSuspension(const Record &record, int FileType)
{
    return record.EndCode == endcode::suspended
           && ((FileType == LegacyFile && record.Mode == legacySuspendMode)
               || (FileType == NGFile && record.Mode == ngSuspendMode));
}

bool isPause(const Record &record, int EndCode)
{
    return record.code == StepCode::P && record.EndCode == EndCode;
}

} // namespace

void RecordChecks::RunRecordChecks(const RecordStore &store, const SectionFacts &section, Findings &findings)
{
    const auto index = quint32(store.records.size() - 1);
    const Record &current = store.records.last();
    // The first record has no predecessor; code P in this substitute keeps the BadPause check
    // below from firing on it.
    const Record previous = index > 0 ? store.records[index - 1] : Record{.code = StepCode::P};
    const THeaderData &header = section.header;
    const StepParamStr &step = section.step(current.StepNum);
    const auto noteIf = [&](bool found, Finding::Kind kind) {
        if (found)
            findings.append({index, kind});
    };

    // Widened so that the highest record number doesn't wrap to 0. After record 7, a 10 means
    // missing records, and a 7 or 5 is a bad number.
    const qint64 expected = qint64(previous.RecNum) + 1;
    noteIf(current.RecNum > expected, Finding::MissingAbove);
    noteIf(current.RecNum < expected && index > 0, Finding::BadRecNumber);
    // m_lastStepWasCall still tells of the previous record here. A rest after a suspension is
    // accepted if that record's step was a subroutine call, or if the record directly follows the
    // header's LastRecNum.
    noteIf(current.Mode == mode::rest && isSuspension(previous, header.FileType)
               && current.EndCode != endcode::suspended && !m_lastStepWasCall
               && current.RecNum != qint64(header.LastRecNum) + 1,
           Finding::MissingSuspend);
    noteIf(index > 0 && previous.StepNum == current.StepNum && previous.EndCode == 0 && current.EndCode == 0,
           Finding::RepeatedZeroCode);
    noteIf(current.StepNum == 0 || current.StepNum > header.TestStepNum, Finding::BadStepNumber);
    if (says(step.SType, u"Pause")) {
        noteIf(previous.code != StepCode::P && previous.EndCode != pauseCode && !isPause(current, pauseCode),
               Finding::BadPause);
        noteIf(isPause(previous, pauseCode) && !isPause(current, forcedStepCode), Finding::BadResume);
    }
    noteIf(says(step.Report[0].SType, u"No Rpt"), Finding::UnwantedReport);
    // Has to stay last, since the suspension check above needs the value from the call before.
    m_lastStepWasCall = step.SType == u"SubRout ";
}

std::optional<Finding> checkEndOfData(const RecordStore &store)
{
    if (store.records.isEmpty())
        return std::nullopt;
    const int code = store.records.last().EndCode;
    if (code == endcode::suspended || code == endcode::endOfTest)
        return std::nullopt;
    return Finding{quint32(store.records.size() - 1), Finding::AbnormalEnd};
}

} // namespace viewer
