/*
 * Reads a data file point by point into a store that only grows at its end. The constructor takes
 * the columns from the headers and opens a series for each quantity in the plan. From then on
 * readOn loads points, and takePoint turns each into a record: it enters a new section if the
 * header has changed, names the mode, feeds the open series through the table of sources and
 * appends the record. Until that append, the store's record count is the index of the point in
 * hand, and the helpers rely on this. The record before is kept to fill in what hasn't changed and
 * to compare steps.
 */
#include "datastore/storefiller.h"

#include "formats/datafile/headerdata.h"
#include "formats/datafile/ng/ngrecords.h"
#include "platform/texts/text.h"

namespace datastore {

using namespace formats;

namespace {

constexpr int mostParts = 1000; // a header that claims more inputs is damaged

// A tab or a line end would shift the fields of a saved row.
QString inOneField(QString text)
{
    std::ranges::replace_if(
        text, [](QChar c) { return c < u' '; }, u' ');
    return text;
}

QStringList namesOf(const TReadDataFile &reader, int count,
                    ReadCode (TReadDataFile::*get)(int, QString &) const)
{
    QStringList names;
    for (int part = 0; part < std::min(count, mostParts); ++part) {
        // The getter's result isn't checked: this text stays where the getter writes nothing.
        QString name = "N/A";
        (reader.*get)(part, name);
        names << inOneField(name);
    }
    return names;
}

InputNames inputNamesOf(const TReadDataFile &reader, const THeaderData &header)
{
    InputNames names{namesOf(reader, header.AUXtot, &TReadDataFile::GetAuxUnits),
                     namesOf(reader, header.SMBtot, &TReadDataFile::GetSMBUnits),
                     namesOf(reader, header.CANtot, &TReadDataFile::GetCANFieldName)};
    // Units that differ only in case then compare equal in enterSection, so sections can go on
    // sharing one list.
    for (QString &unit : names.auxUnits)
        unit = platform::trim(unit).toUpper();
    return names;
}

constexpr QStringList InputNames::*kindsOfInput[] = {&InputNames::auxUnits, &InputNames::smbFields,
                                                     &InputNames::canSignals};

// An input keeps the name that it had first.
void addNewOf(const InputNames &inputs, InputNames &known)
{
    // With two names known and three given, only the third is added; with no more than are known,
    // mid() gives an empty list.
    for (QStringList InputNames::*names : kindsOfInput)
        known.*names << (inputs.*names).mid((known.*names).size());
}

// Without a look at the names where there are no more than are known, as nearly always.
void addNewOf(const TReadDataFile &reader, const THeaderData &header, InputNames &known)
{
    if (header.AUXtot > known.auxUnits.size() || header.SMBtot > known.smbFields.size()
        || header.CANtot > known.canSignals.size())
        addNewOf(inputNamesOf(reader, header), known);
}

bool isInput(Quantity quantity)
{
    using enum Quantity;
    return quantity == AuxInput || quantity == BatteryField || quantity == BatteryNumber
           || quantity == CANSignal;
}

bool isWaveformStep(const StepParamStr &step)
{
    return step.SType.compare(u"WAVEFORM", Qt::CaseInsensitive) == 0
           || step.SType.compare(u"ZODEZARO", Qt::CaseInsensitive) == 0;
}

using Value = std::optional<double>;

// Of a sensor of unknown kind the reader leaves the value as it was.
template<typename Read>
Value inputOf(Read read)
{
    constexpr float untouched = std::numeric_limits<float>::lowest();
    float value = untouched;
    read(value);
    return value == untouched ? Value() : Value(value);
}

template<int number>
int count(const FileFacts &)
{
    return number;
}

} // namespace

FileFacts factsOf(const TReadDataFile &reader)
{
    FileFacts file;
    reader.GetHeaderData(file.header);
    if (TCtrlBoardSettings board; reader.GetBoardSettings(board) == Delivered)
        file.BrdType = board.BoardType;
    if (file.header.SMBtot > 0)
        file.smbHeader = reader.GetSMBHeaderStr().replace(u'\t', "; ");
    file.inputs = inputNamesOf(reader, file.header);
    return file;
}

InputNames allInputsOf(TReadDataFile &reader)
{
    InputNames inputs;
    // The reader already stands at its first header, so the names are taken before each step
    // forward. A loop that stepped first would miss that header's inputs.
    do {
        THeaderData header;
        reader.GetHeaderData(header);
        addNewOf(reader, header, inputs);
    } while (reader.LoadNextHeader() == Delivered);
    return inputs;
}

Result<void> healthOf(const TReadDataFile &reader, const QString &FileName)
{
    if (reader.Status() == TReadDataFile::Missing)
        return failure(QString("Cannot open \"%1\": the file does not exist.").arg(FileName));
    // An empty note counts as healthy, so merely reaching the end of the data is no failure here.
    if (const QString note = reader.StatusNote(); !note.isEmpty())
        return failure(note);
    return {};
}

// How each quantity is read: how many parts of it the file has, and the value of one of them at the current
// point.
struct StoreFiller::Source {
    Quantity quantity;
    int (*parts)(const FileFacts &);
    std::optional<double> (*valueOf)(StoreFiller &, int part);
};

// The order of the rows is free, as openSeries searches by quantity. But each quantity that a plan
// can name needs a row, since the result of that search is used unchecked.
const StoreFiller::Source StoreFiller::sources[] = {
    {Quantity::ACImpedance, count<1>, [](StoreFiller &in, int) { return Value(in.m_point.ACZ); }},
    {Quantity::DCIR, count<1>, [](StoreFiller &in, int) { return Value(in.m_point.DCIR); }},
    {Quantity::DigitalIO, count<1>,
     [](StoreFiller &in, int) { return in.m_point.DigIO == 0 ? Value() : Value(in.m_point.DigIO); }},
    {Quantity::ChamberTemperature, count<1>,
     [](StoreFiller &in, int) {
         // The reader delivers temperature and humidity in one call. Each of the two series makes
         // that call itself and drops the other value.
         return inputOf([&](float &value) {
             int chamber = 0;
             float humidity = 0;
             in.m_reader.GetEVdata(chamber, value, humidity);
         });
     }},
    {Quantity::ChamberHumidity, count<1>,
     [](StoreFiller &in, int) {
         return inputOf([&](float &value) {
             int chamber = 0;
             float temperature = 0;
             in.m_reader.GetEVdata(chamber, temperature, value);
         });
     }},
    {Quantity::AuxInput, [](const FileFacts &file) { return int(file.inputs.auxUnits.size()); },
     [](StoreFiller &in, int part) {
         return inputOf([&](float &value) { in.m_reader.GetAuxData(part, value); });
     }},
    {Quantity::BatteryField, [](const FileFacts &file) { return int(file.inputs.smbFields.size()); },
     [](StoreFiller &in, int part) {
         const std::optional<BatteryValue> value = in.batteryValue(part);
         // The series holds the text's number in the store, not the text. A double represents
         // every 32-bit integer exactly, so the number survives the way through Series.
         return value ? Value(in.numberOfText(value->text)) : Value();
     }},
    {Quantity::BatteryNumber, [](const FileFacts &file) { return int(file.inputs.smbFields.size()); },
     [](StoreFiller &in, int part) {
         const std::optional<BatteryValue> value = in.batteryValue(part);
         return value ? Value(value->number) : Value();
     }},
    {Quantity::CANSignal, [](const FileFacts &file) { return int(file.inputs.canSignals.size()); },
     [](StoreFiller &in, int part) {
         return inputOf([&](float &value) { in.m_reader.GetCANdata(part, value); });
     }},
    {Quantity::WaveformTotal, count<4>,
     [](StoreFiller &in, int part) {
         // Points of other steps are "N/A", and a whole run of them costs the series a single
         // entry.
         if (!isWaveformStep(in.m_section.step(in.m_point.StepNum)))
             return Value();
         const TWFData totals = in.m_reader.GetWFData();
         return Value(std::array{totals.ChgCap, totals.Discap, totals.ChgE, totals.DisE}[part]);
     }},
    {Quantity::Loop, count<std::tuple_size_v<TLoop>>,
     [](StoreFiller &in, int part) { return Value(in.m_reader.GetLoopCount(in.m_plan.countsDown)[part]); }},
    {Quantity::ESR, count<1>, [](StoreFiller &in, int) { return Value(in.m_esr); }},
    {Quantity::HCAHr, count<1>, [](StoreFiller &in, int) { return Value(in.m_point.HCCapacity); }},
    {Quantity::HCWHr, count<1>, [](StoreFiller &in, int) { return Value(in.m_point.HCEnergy); }},
    {Quantity::Variable, count<variableCount>,
     [](StoreFiller &in, int part) {
         // Parts count from 0 but the reader's variables from 1: part 0 reads variable 1, part 49
         // variable 50.
         return inputOf([&](float &value) { in.m_reader.GetVARdata(part + 1, value); });
     }},
    {Quantity::GlobalFlag, count<flagCount>,
     [](StoreFiller &in, int part) {
         return Value(TReadDataFile::ValOfGlobFlag(in.m_point.GlobFlags, part));
     }},
    {Quantity::FiringPulse, count<3>,
     [](StoreFiller &in, int part) {
         constexpr int firesPulse = 5;
         qint32 Special_GUI = 0;
         std::array<float, 3> pulse{};
         const bool delivered =
             in.m_reader.GetSpecial_GUI5Data(Special_GUI, pulse[0], pulse[1], pulse[2]) == Delivered;
         return delivered && Special_GUI == firesPulse ? Value(pulse.at(size_t(part))) : Value();
     }},
};

// Members are initialised in the order of their declaration: the plan first, whose file name opens
// the reader, and the section after the reader that it asks for its header.
StoreFiller::StoreFiller(ReadPlan plan, Observer observer)
    : m_plan(std::move(plan)), m_observer(std::move(observer)), m_reader(m_plan.FileName), m_section(m_reader)
{
    m_store.file = factsOf(m_reader);
    // A second reader runs through the headers, so that the main one stays at the first record.
    // This must come before the series are opened, because the number of parts of an input depends
    // on these names.
    if (std::ranges::any_of(m_plan.series, isInput, &SeriesKey::quantity)) {
        TReadDataFile ahead(m_plan.FileName);
        m_store.file.inputs = allInputsOf(ahead);
    }
    std::ranges::for_each(m_plan.series, [this](SeriesKey key) { openSeries(key); });
}

void StoreFiller::openSeries(SeriesKey key)
{
    const Source &source = *std::ranges::find(sources, key.quantity, &Source::quantity);
    const int count = source.parts(m_store.file);
    const bool all = key.part == ReadPlan::everyPart;
    // With 5 parts in the file, part 2 makes one pass, part 7 none, and everyPart runs from 0 to
    // 4.
    for (int part = all ? 0 : key.part; part < (all ? count : std::min(count, key.part + 1)); ++part) {
        // A map never moves its elements on insertion, so the references kept in m_series stay
        // valid as more series are added. A part that is already open is left alone, which lets
        // addInputs run through the whole plan again.
        const auto [place, isNew] = m_store.series.try_emplace({key.quantity, part});
        if (!isNew)
            continue;
        m_series.push_back({source, part, place->second});
        // A series opened late needs an entry for record 0, as Series::at expects one. It makes
        // all records so far "N/A".
        if (!m_store.records.isEmpty())
            place->second.take(0, {});
    }
}

Result<bool> StoreFiller::readOn(int count)
{
    // The count is tested before the load, so no point is loaded and then dropped.
    for (; count > 0 && m_reader.LoadNextTimeData(m_point) == Delivered; --count)
        takePoint();
    if (count > 0)
        m_reader.markEnd();
    // True means only that the count was reached. If the file holds 100 records, readOn(100) gives
    // true and the next call false.
    return healthOf(m_reader, m_plan.FileName).map([&] { return count == 0; });
}

void StoreFiller::takePoint()
{
    const TTimeData &in = m_point;
    // The constructor has already filled m_section from the first header, so the index alone
    // wouldn't show that the first section is still to be entered.
    if (m_store.sections.isEmpty() || m_reader.headerIndex() != m_section.header.HeaderIndex)
        enterSection();
    // The count lives in a member, so each call is handed what the point before left there.
    m_reader.LoadCycleNum(HalfCycleNum);
    // Sub-level and mode codes start as those of the record before. The steps below may skip their
    // lookup and then rely on these values.
    Record record{in.DPtTime,           in.TestTime,     in.StepTime,      in.Capacity,     in.Energy,
                  in.Current,           in.Voltage,      in.RecNum,        in.CycleNumProc, HalfCycleNum,
                  m_previous.subLevel,  in.StepNum,      in.Mode,          in.EndCode,      in.Range,
                  m_previous.shownMode, m_previous.code, char(in.MainMode)};
    // The copy held in m_subLevel keeps its buffer alive, so a shared buffer proves the same text
    // without comparing characters. Equal text in another buffer still gets its old number from
    // the hash.
    if (!m_subLevel || !m_subLevel->isSharedWith(in.SubLevelStr))
        record.subLevel = numberOfText(m_subLevel.emplace(in.SubLevelStr));
    // The mode comes first, since the sign of the current in updateEsr depends on the record's
    // code. Both precede the series, one of which reads m_esr.
    nameMode(record);
    updateEsr(record);

    for (const OpenSeries &each : m_series)
        each.series.take(quint32(m_store.records.size()), each.source.valueOf(*this, each.part));
    if (m_plan.scopeTraces)
        takeTrace();
    if (m_reader.followsLoss())
        m_store.losses.append(quint32(m_store.records.size()));
    // Appended only after the series, trace and loss have used the count as this record's index.
    // The position below needs the count with this record in it.
    m_store.records.append(record);
    if (m_store.records.size() % positionInterval == 0 && m_store.file.offersScopeTraces())
        notePosition();
    m_previous = record;
    if (m_observer)
        m_observer(m_store, m_section);
}

void StoreFiller::enterSection()
{
    m_section = SectionFacts(m_reader);
    InputNames inputs;
    if (std::ranges::any_of(m_plan.series, isInput, &SeriesKey::quantity)) {
        inputs = inputNamesOf(m_reader, m_section.header);
        const InputNames &known =
            m_store.sections.isEmpty() ? m_store.file.inputs : m_store.sections.last().inputs;
        if (inputs == known)
            inputs = known; // thousands of sections share its lists
        else
            addInputs(inputs);
    } else {
        // Even when no series reads inputs, the file's list of names grows with each restart that
        // adds some.
        addNewOf(m_reader, m_section.header, m_store.file.inputs);
    }
    // The section is listed before its first record is appended, so the count is that record's
    // index. The first section thus starts at 0, and sectionOf finds one for every record.
    m_store.sections.append(
        {quint32(m_store.records.size()), m_section.header.HeaderIndex, m_section.header.ProcName, inputs});
    // Makes nameMode ask the reader anew in each section, even when the codes are the same as
    // before.
    m_modeKey.reset();
}

// Those that a restart has given the test beside the first header's. The records before lack them.
void StoreFiller::addInputs(const InputNames &inputs)
{
    // The names must be added first, because openSeries takes its number of parts from them. If a
    // third auxiliary input joins two, a plan for every part opens just part 2.
    addNewOf(inputs, m_store.file.inputs);
    std::ranges::for_each(m_plan.series, [this](SeriesKey key) { openSeries(key); });
}

void StoreFiller::nameMode(Record &record)
{
    const FileType type = m_reader.FileType();
    const quint16 flags = type == IndexedFile ? record.StepNum : m_point.ModeFlags;
    // The new key is stored in any case. If it equals the old one, the codes that takePoint copied
    // from the record before stand.
    if (const std::tuple key(record.Mode, record.EndCode, flags); std::exchange(m_modeKey, key) == key)
        return;
    const QString text = m_reader.GetModeString(type, record.Mode, record.EndCode, flags).trimmed();
    const auto *found = std::ranges::find(stepCodeTexts, QStringView(text));
    // The texts have the order of the enumerators, so a place in the list is the code: "R" at 2 is
    // StepCode::R. A text that isn't listed becomes P.
    record.shownMode = found == stepCodeTexts.end() ? StepCode::P : StepCode(found - stepCodeTexts.begin());
    record.code = type == NGFile && record.shownMode == StepCode::FRA ? StepCode::WFD : record.shownMode;
}

quint32 StoreFiller::numberOfText(const QString &text)
{
    // The hash is keyed by the text as read, so a known text is found without first replacing its
    // control characters.
    if (const auto known = m_textNumbers.constFind(text); known != m_textNumbers.cend())
        return *known;
    m_store.texts.append(inOneField(text));
    return m_textNumbers[text] = quint32(m_store.texts.size() - 1);
}

std::optional<StoreFiller::BatteryValue> StoreFiller::batteryValue(int part) const
{
    quint16 word = 0;
    BatteryValue value;
    const bool isDelivered = m_reader.GetSMBData(part, word, value.number, value.text) == Delivered;
    return isDelivered ? std::optional(value) : std::nullopt;
}

void StoreFiller::updateEsr(const Record &record)
{
    // The value is worked out only at the first record of a new step and then kept for those that
    // follow; before the first change of step it is 0. If the current doesn't change, the old
    // value stays and nothing is divided by 0. A fall from 4.2 V to 3.9 V with a change of 3 A
    // gives 0.1.
    if (m_store.records.isEmpty() || record.StepNum == m_previous.StepNum)
        return;
    // Whatever the Current column shows: from a charge of 2 A to a discharge of 1 A it changes by 3 A.
    if (const double change = record.current(true) - m_previous.current(true); change != 0)
        m_esr = std::abs((record.Voltage - m_previous.Voltage) / change);
}

void StoreFiller::notePosition()
{
    constexpr int usualSize = 4096;
    int Size = usualSize;
    QByteArray text(Size, '\0');
    // A failed call leaves an empty entry, so that entries and intervals stay in step for
    // positionBefore.
    m_positions.push_back(
        m_reader.GetFilePositionData(text.data(), Size) == PositionDone ? text.left(Size - 1) : QByteArray());
}

QByteArray StoreFiller::positionBefore(quint32 record) const
{
    // Entry 0 was noted after 4096 records. Record 10000 gives interval 2 and so the entry noted
    // after 8192, from where 1808 records are passed over. Records below 4096 get the file's
    // start, and one beyond the last entry gets that last one.
    const size_t interval = std::min<size_t>(record / positionInterval, m_positions.size());
    return interval == 0 ? QByteArray() : m_positions[interval - 1];
}

void StoreFiller::takeTrace()
{
    RecordStore::Trace trace{quint32(m_store.records.size())};
    // The range is tested first, so that no trace is fetched for a record that wasn't asked for.
    // It compares the file's own record number, whereas the trace is stored under the index.
    if (m_plan.scopeTraces->InPrintRange(m_point.RecNum) && m_reader.GetScopeTrace(trace.samples) == Delivered
        && trace.samples.Samples > 0)
        m_store.traces.append(trace);
}

} // namespace datastore
