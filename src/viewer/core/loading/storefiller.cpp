/*
 * Reads records one by one from the reader into a RecordStore, with the values that Record has no
 * member for kept in separate series. The plan picks those series once, and the constructor
 * creates them before the first record. readOn then pulls points in batches and hands them to
 * takePoint, which completes the record, feeds series and traces, and runs the checks. Much of the
 * work is saved by comparing with the record before, so points must be taken in file order.
 */
#include "viewer/core/loading/storefiller.h"

#include "platform/text.h"
#include "viewer/core/columns/units.h"

namespace viewer {

using namespace formats;

namespace {

constexpr int mostParts = 1000; // a header that claims more inputs is damaged

// An entry for which this is true gets no series. Showing or hiding it therefore leaves
// seriesEntries, and with it the comparison of two plans, as it was.
bool isInRecord(int index)
{
    using namespace entry;
    constexpr int others[] = {IRange, SubRoutine, SpecCapacity, Power, Resistance, Conductivity};
    return index <= DPT || std::ranges::count(others, index) != 0;
}

int partsOf(int index, const FileFacts &file)
{
    switch (index) {
    case entry::AUX:
        return int(file.auxHeadings.size());
    case entry::SMB:
        return int(file.smbHeadings.size());
    case entry::CAN:
        return int(file.canHeadings.size());
    default:
        return index == entry::WF || index == entry::Loop ? int(std::tuple_size_v<TLoop>) : 1;
    }
}

// A tab or a line end would shift the fields of a saved row.
QString inOneField(QString text)
{
    std::ranges::replace_if(
        text, [](QChar c) { return c < u' '; }, u' ');
    return text;
}

// The name starts as "N/A" and the return code is not looked at, so a part for which the reader
// sets nothing keeps that text. A count of 0 or less gives an empty list.
QStringList namesOf(const TReadDataFile &reader, int count,
                    ReadCode (TReadDataFile::*get)(int, QString &) const)
{
    QStringList names;
    for (int part = 0; part < std::min(count, mostParts); ++part) {
        QString name = "N/A";
        (reader.*get)(part, name);
        names << inOneField(name);
    }
    return names;
}

bool isWaveformStep(const StepParamStr &step)
{
    return step.SType.compare(u"WAVEFORM", Qt::CaseInsensitive) == 0
           || step.SType.compare(u"ZODEZARO", Qt::CaseInsensitive) == 0;
}

} // namespace

ReadPlan::ReadPlan(const LoadRequest &request)
    : FileName(request.FileName),
      scopeTraces(request.scopeTraces),
      ShowLostRec(request.ShowLostRec),
      tolerances(request.tolerances)
{
    const Catalogue &catalogue = request.columns.catalogue;
    for (const TOptionalDataSettings &each : catalogue) {
        if (each.Visible && !isInRecord(each.Data))
            seriesEntries.push_back(each.Data);
    }
    countsDown = catalogue[entry::Loop].Visible && catalogue[entry::Loop].Units == CountDown;
}

FileFacts factsOf(const TReadDataFile &reader)
{
    FileFacts file;
    reader.GetHeaderData(file.header);
    if (TCtrlBoardSettings board; reader.GetBoardSettings(board) == Delivered)
        file.BrdType = board.BoardType;
    if (file.header.SMBtot > 0)
        file.smbHeader = reader.GetSMBHeaderStr().replace(u'\t', "; ");
    for (const QString &unit : namesOf(reader, file.header.AUXtot, &TReadDataFile::GetAuxUnits))
        file.auxHeadings
            << QString("AUX%1 [%2]").arg(file.auxHeadings.size() + 1).arg(platform::trim(unit).toUpper());
    file.smbHeadings = namesOf(reader, file.header.SMBtot, &TReadDataFile::GetSMBUnits);
    file.canHeadings = namesOf(reader, file.header.CANtot, &TReadDataFile::GetCANFieldName);
    return file;
}

// A missing file is tested first, as it gets a message with its name. Otherwise the reader's own
// note is the failure, and an empty note means there is none.
Result<void> healthOf(const TReadDataFile &reader, const QString &FileName)
{
    if (reader.Status() == TReadDataFile::Missing)
        return failure(QString("Cannot open \"%1\": the file does not exist.").arg(FileName));
    if (const QString note = reader.StatusNote(); !note.isEmpty())
        return failure(note);
    return {};
}

// The initializers depend on the order in which the header declares the members: the reader needs
// the file name from m_plan, since the parameter has been moved from, and the section needs the
// reader.
StoreFiller::StoreFiller(ReadPlan plan)
    : m_plan(std::move(plan)), m_reader(m_plan.FileName), m_section(m_reader)
{
    m_store.file = factsOf(m_reader);
    for (const int index : m_plan.seriesEntries) {
        for (int part = 0; part < partsOf(index, m_store.file); ++part)
            m_store.series.try_emplace({index, part});
    }
}

Result<bool> StoreFiller::readOn(int count)
{
    // The count falls only for a delivered record, so what is left of it tells how the loop ended.
    // Asked for 100 with 40 delivered, 60 remain: the end is marked and the result is false.
    // Exactly 100 delivered gives true, even if nothing follows. On a failure the records taken so
    // far stay in the store.
    for (; count > 0 && m_reader.LoadNextTimeData(m_point) == Delivered; --count)
        takePoint();
    if (count > 0)
        m_reader.markEnd();
    return healthOf(m_reader, m_plan.FileName).map([&] { return count == 0; });
}

// The order matters. The section comes first, as naming the mode and the waveform test rely on it.
// Series and trace use the store's size as the index of this record, so they must run before it is
// appended, and the ESR needs m_previous before it is replaced. The checks run last, with the
// record in the store.
void StoreFiller::takePoint()
{
    const TTimeData &in = m_point;
    if (m_store.sections.isEmpty() || m_reader.headerIndex() != m_section.header.HeaderIndex)
        enterSection();
    m_reader.LoadCycleNum(HalfCycleNum);
    // Sub-level, shown mode and code are carried over from the record before. They stay valid
    // unless the steps below find a change and overwrite them.
    Record record{in.DPtTime,           in.TestTime,    in.StepTime, in.Capacity,     in.Energy,
                  in.Current,           in.Voltage,     in.RecNum,   in.CycleNumProc, HalfCycleNum,
                  m_previous.subLevel,  in.StepNum,     in.Mode,     in.EndCode,      in.Range,
                  m_previous.shownMode, m_previous.code};
    // This compares the string's buffer, not its characters. The copy in m_subLevel keeps that
    // buffer alive, so a shared one must still hold the same text. An equal text in another buffer
    // merely costs a look into the hash and gets the same number.
    if (!m_subLevel || !m_subLevel->isSharedWith(in.SubLevelStr))
        record.subLevel = numberOfText(m_subLevel.emplace(in.SubLevelStr));
    nameMode(record);
    updateEsr(record);

    for (auto &[key, series] : m_store.series)
        series.take(quint32(m_store.records.size()), valueOf(key.first, key.second));
    if (m_plan.scopeTraces)
        takeTrace();
    m_store.records.append(record);
    m_previous = record;

    if (m_plan.ShowLostRec)
        m_checks.RunRecordChecks(m_store, m_section);
    runToleranceChecks(m_store, m_section, m_plan.tolerances);
}

void StoreFiller::enterSection()
{
    // The section begins at the index that the record now being taken will get. Without the reset,
    // a first record with the same codes as the one before would keep the mode name found in the
    // old section.
    m_section = SectionFacts(m_reader);
    m_store.sections.append(
        {quint32(m_store.records.size()), m_section.header.HeaderIndex, m_section.header.ProcName});
    m_modeKey.reset();
}

void StoreFiller::nameMode(Record &record)
{
    const FileType type = m_reader.FileType();
    const quint16 flags = type == IndexedFile ? record.StepNum : m_point.ModeFlags;
    // The exchange stores the new key and yields the old one in a single step. If they are equal,
    // the record already has the right mode, copied from the one before.
    if (const std::tuple key(record.Mode, record.EndCode, flags); std::exchange(m_modeKey, key) == key)
        return;
    const QString text = m_reader.GetModeString(type, record.Mode, record.EndCode, flags).trimmed();
    const auto *found = std::ranges::find(stepCodeTexts, QStringView(text));
    // A text that is not among the step codes counts as P. In an NG file FRA is shown as such, but
    // its code is WFD.
    record.shownMode = found == stepCodeTexts.end() ? StepCode::P : StepCode(found - stepCodeTexts.begin());
    record.code = type == NGFile && record.shownMode == StepCode::FRA ? StepCode::WFD : record.shownMode;
}

// The number is the text's index in the store's texts, which sub-levels and SMB values share. The
// hash is keyed by the text as read, while the store gets it with control characters replaced by
// blanks.
quint32 StoreFiller::numberOfText(const QString &text)
{
    if (const auto known = m_textNumbers.constFind(text); known != m_textNumbers.cend())
        return *known;
    m_store.texts.append(inOneField(text));
    return m_textNumbers[text] = quint32(m_store.texts.size() - 1);
}

void StoreFiller::updateEsr(const Record &record)
{
    // A new value arises only where the step number changes and the current with it. Until then
    // the last one holds for the records that follow, and it is 0 before the first.
    if (m_store.records.isEmpty() || record.StepNum == m_previous.StepNum)
        return;
    // Whatever the Current column shows: from a charge of 2 A to a discharge of 1 A it changes by 3 A.
    if (const double change = record.current(true) - m_previous.current(true); change != 0)
        m_esr = std::abs((record.Voltage - m_previous.Voltage) / change);
}

std::optional<double> StoreFiller::valueOf(int index, int part)
{
    switch (index) {
    case entry::ACImpedance:
        return m_point.ACZ;
    case entry::DCIR:
        return m_point.DCIR;
    case entry::DigitalIO:
        return m_point.DigIO == 0 ? std::nullopt : std::optional<double>(m_point.DigIO);
    case entry::ESR:
        return m_esr;
    case entry::HCAHr:
        return m_point.HCCapacity;
    case entry::HCWHr:
        return m_point.HCEnergy;
    case entry::Loop:
        return m_reader.GetLoopCount(m_plan.countsDown)[part];
    case entry::WF: {
        if (!isWaveformStep(m_section.step(m_point.StepNum)))
            return std::nullopt;
        const TWFData totals = m_reader.GetWFData();
        return std::array{totals.ChgCap, totals.Discap, totals.ChgE, totals.DisE}[part];
    }
    default:
        // Flags are numbered from FirstFlag on, so this test must come before the inputs, whose
        // default branch would take any index for a variable.
        if (index >= entry::FirstFlag)
            return TReadDataFile::ValOfGlobFlag(m_point.GlobFlags, index - entry::FirstFlag);
        return valueOfInput(index, part);
    }
}

std::optional<double> StoreFiller::valueOfInput(int index, int part)
{
    // Of a sensor of unknown kind the reader leaves the value as it was.
    constexpr float untouched = std::numeric_limits<float>::lowest();
    float value = untouched, other = 0;
    int chamber = 0;
    quint16 word = 0;
    QString text;
    switch (index) {
    case entry::SMB:
        // An SMB value is a text, so the series holds its number among the store's texts instead
        // of a quantity.
        if (m_reader.GetSMBData(part, word, other, text) != Delivered)
            return std::nullopt;
        return numberOfText(text);
    case entry::AUX:
        m_reader.GetAuxData(part, value);
        break;
    case entry::CAN:
        m_reader.GetCANdata(part, value);
        break;
    case entry::EVTemp:
        m_reader.GetEVdata(chamber, value, other);
        break;
    case entry::EVHum:
        m_reader.GetEVdata(chamber, other, value);
        break;
    default:
        // Variables count from 1 in the reader: FirstVar itself asks for number 1.
        m_reader.GetVARdata(index - entry::FirstVar + 1, value);
    }
    return value == untouched ? std::nullopt : std::optional<double>(value);
}

void StoreFiller::takeTrace()
{
    // A trace carries the index of its record, and is kept only if it has at least one sample.
    RecordStore::Trace trace{quint32(m_store.records.size())};
    if (m_plan.scopeTraces->InPrintRange(m_point.RecNum) && m_reader.GetScopeTrace(trace.samples) == Delivered
        && trace.samples.Samples > 0)
        m_store.traces.append(trace);
}

} // namespace viewer
