/*
 * Turns the settings of a time chart and the curves of its data files into the lines of a chart
 * file or template, and back. Key tables describe the fields once for both directions, and their
 * order is that of the lines written. Writing goes from the fixed curves to the numbered arrays
 * and then to the keys of the file as a whole. Reading takes one line at a time and finds its
 * curve by the beginning of the key. Lines for curves that the data file lacks are kept in
 * absentCurves, so they are written again when the chart is saved.
 */
#include "datamgmt/timechart/chartfile/timekeys.h"

#include "datamgmt/timechart/catalogue/timecurves.h"

#include <span>

namespace datamgmt {
namespace {

// An index without a choice counts as time too, as timeXChoice then gives the first one, which is
// hours.
bool isTime(int XData)
{
    return timeXChoice(XData).quantity == TimeXQuantity::Time;
}

// Begins the keys of a fixed curve, such as VData or PulseResisData, in writing as in reading. The
// Data at the end matters: C alone would also match the keys that begin with CalcVref.
QString prefixOf(const TCurveSettings &curve)
{
    return QString(infoOf(TimeCurve(curve.CurveType)).key) + "Data";
}

bool isDerivative(TimeCurve curve)
{
    return curve == TimeCurve::DC || curve == TimeCurve::DV;
}

// The cell, its anode and its cathode.
constexpr const char *electrodes[] = {"Tot", "An", "Ca"};

// Makes three keys out of one name, such as TotLegend, AnLegend and CaLegend, for parts 0, 1 and
// 2. The lambdas outlive this call, so they capture by value. A curve used with these keys needs
// three parts, or at() throws.
template<typename Field>
void addOfElectrodes(KeyTable<TCurveSettings> &keys, const QString &name, Field TCurvePart::*field)
{
    for (size_t i = 0; i < std::size(electrodes); ++i) {
        keys.add(
            electrodes[i] + name, [ i, field ](auto &c) -> auto & { return c.parts.at(i).*field; });
    }
}

// Those of any curve, but with a legend and a colour for each electrode.
KeyTable<TCurveSettings> makeDerivativeKeys(SaveMode mode)
{
    // Takes the common keys up to YAxis and those behind CurveColor, and puts the keys of the
    // electrodes in place of what lies between. Templates get no legends.
    KeyTable<TCurveSettings> keys = curveKeys(mode, true).splitBehind("YAxis").first;
    if (mode == SaveMode::Chart)
        addOfElectrodes(keys, "Legend", &TCurvePart::Legend);
    addOfElectrodes(keys, "CurveColor", &TCurvePart::CurveColor);
    keys.append(curveKeys(mode, true).splitBehind("CurveColor").second);
    return keys;
}

// Between the type of a curve and its unit.
const KeyTable<TCurveSettings> &lookKeys(TimeCurve curve, SaveMode mode)
{
    // Built once, at the first call, and kept, so the references returned stay valid.
    static const KeyTable<TCurveSettings> ofChart = makeDerivativeKeys(SaveMode::Chart),
                                          ofTemplate = makeDerivativeKeys(SaveMode::Template);
    if (!isDerivative(curve))
        return curveKeys(mode, true);
    return mode == SaveMode::Template ? ofTemplate : ofChart;
}

// Empty for a curve without a reference, so callers can use the table without asking for the type.
// The smallest step is one field, MinStep, but its key is MinDV for DC and MinDQ for DV.
KeyTable<TCurveSettings> makeReferenceKeys(TimeCurve curve)
{
    KeyTable<TCurveSettings> keys;
    if (!isDerivative(curve) && curve != TimeCurve::Vref)
        return keys;
    keys.add(
        "AuxMType", [](auto &c) -> auto & { return c.AuxMType; });
    keys.add(
        "AuxNum", [](auto &c) -> auto & { return c.AuxNum; });
    if (isDerivative(curve)) {
        keys.add(
            curve == TimeCurve::DC ? "MinDV" : "MinDQ", [](auto &c) -> auto & { return c.MinStep; });
        addOfElectrodes(keys, "Plot", &TCurvePart::Plotted);
    }
    return keys;
}

// Behind the unit.
const KeyTable<TCurveSettings> &referenceKeys(TimeCurve curve)
{
    using enum TimeCurve;
    static const KeyTable<TCurveSettings> ofCapacity = makeReferenceKeys(DC),
                                          ofVoltage = makeReferenceKeys(DV),
                                          ofReference = makeReferenceKeys(Vref), none;
    return curve == DC ? ofCapacity : curve == DV ? ofVoltage : curve == Vref ? ofReference : none;
}

// The curves that a file may have many of. A chart file has a place for more of some than there are.
struct CurveArray {
    // The prefix begins the keys of the curves; countKey is a whole key of its own.
    const char *prefix, *countKey;
    TimeCurve first, last; // of their types
    // Null if the data file doesn't tell the number; then the places are those of more alone.
    int TDataFileRec::*count;
    int more;         // places behind those that are counted
    int countAsShown; // where the file doesn't tell how many there are
};
constexpr int mostCurves = 256;
// readBit takes the second row as that of SMB, so the order matters. The first row covers the
// types from AV to AZ, which have to stay next to each other in TimeCurve.
constexpr CurveArray arrays[] = {
    {"AUXData", "NumOfAux", TimeCurve::AV, TimeCurve::AZ, &TDataFileRec::NumOfAux, 0, 0},
    {"SMBData", "NumOfSMB", TimeCurve::SMB, TimeCurve::SMB, &TDataFileRec::NumOfSMB, 14, 0},
    {"CANData", "NumOfCAN", TimeCurve::CAN, TimeCurve::CAN, &TDataFileRec::NumOfCAN, 0, 0},
    {"VARData", "NumOfVAR", TimeCurve::VARiable, TimeCurve::VARiable, nullptr, 50, 15},
    {"GlobFlagsData", "NumOfGlobFlags", TimeCurve::GLOBFLAG, TimeCurve::GLOBFLAG, nullptr, 64, 15},
};

bool isOf(const TCurveSettings &curve, const CurveArray &array)
{
    const TimeCurve type = TimeCurve(curve.CurveType);
    return type >= array.first && type <= array.last;
}

// A known count of 0 gives no places at all: 10 SMB fields make 24 places, none make 0, and 250
// are cut to 256. VAR has no count and always gets its 50.
int placesOf(const TDataFileRec &file, const CurveArray &array)
{
    const int known = array.count ? file.*array.count : 0;
    return known > 0 || !array.count ? std::min(known + array.more, mostCurves) : 0;
}

// Null for a place that nothing is known of.
template<typename File>
auto curveAt(File &file, const CurveArray &array, int number) -> decltype(&file.curves[0])
{
    // Curves of the data file come first, so one that exists is never hidden by one that was only
    // read about. The pointer is valid until either list grows.
    for (auto *curves : {&file.curves, &file.absentCurves}) {
        const auto found = std::ranges::find_if(*curves, [&](const TCurveSettings &curve) {
            return curve.Number == number && isOf(curve, array);
        });
        if (found != curves->end())
            return &*found;
    }
    return nullptr;
}

// The default for a place without a curve. It has the first type of its array, so an absent
// auxiliary input is an AV. An SMB register gets 16 parts, one for each bit, because the EX2 lines
// need somewhere to go.
TCurveSettings absentCurve(const CurveArray &array, int number)
{
    constexpr size_t registerBits = 16;
    TCurveSettings curve{.CurveType = int(array.first), .Number = number, .Yaxis = RightAxis};
    if (array.first == TimeCurve::SMB)
        curve.parts.resize(registerBits, {.Plotted = false});
    return curve;
}

// The one that the line tells of; null beyond the places of the file.
TCurveSettings *curveOf(const SectionLine &line, TDataFileRec &file, const CurveArray &array)
{
    const std::optional<size_t> place = line.element(size_t(placesOf(file, array)));
    if (!place)
        return nullptr;
    // Elements count from 0 and curve numbers from 1.
    const int number = int(*place + 1);
    if (TCurveSettings *known = curveAt(file, array, number))
        return known;
    // Kept apart from file.curves, so a line about a missing curve doesn't make it one of the
    // file's. Growing the list can move its curves, so a pointer from an earlier call must not be
    // used after this one.
    return &file.absentCurves.emplace_back(absentCurve(array, number));
}

// The type and the unit follow from the data file and the axis; they are written for other readers.
void writeCurve(SectionWriter &writer, const TCurveSettings &curve, const QString &prefix, int number,
                const TChartSettings &settings, SaveMode mode)
{
    // Number 0 means a fixed curve, whose keys have no index; numbered curves belong to an array.
    const auto write = [&](const QString &key, const QString &value) {
        if (number > 0)
            writer.key(prefix + key, number, value);
        else
            writer.key(prefix + key, value);
    };
    const TimeCurve type = TimeCurve(curve.CurveType);
    // A curve that isn't plotted has no unit to tell, so it is written with scale 1 and offset 0.
    const TimeYChoice unit = curve.Plotted ? unitOf(curve, settings) : TimeYChoice{};
    // In a template the numbered curves go without a type, while the fixed ones have it in both
    // modes.
    if (number == 0 || mode == SaveMode::Chart)
        write("Type", infoOf(type).code);
    lookKeys(type, mode).write(writer, curve, prefix, number);
    write("YScale", textOf(unit.YScale));
    write("YOffset", textOf(unit.YOffset));
    referenceKeys(type).write(writer, curve, prefix, number);
}

void writeArray(SectionWriter &writer, const TDataFileRec &file, const CurveArray &array,
                const TChartSettings &settings, SaveMode mode)
{
    // Can differ from the number of places that follow: for VAR it is 15, though 50 places are
    // written.
    writer.key(array.countKey, QString::number(array.count ? file.*array.count : array.countAsShown));
    for (int number = 1; number <= placesOf(file, array); ++number) {
        const TCurveSettings *known = curveAt(file, array, number);
        const TCurveSettings curve = known ? *known : absentCurve(array, number);
        writeCurve(writer, curve, array.prefix, number, settings, mode);
        // Bits are numbered from 1 in the file, and readBit subtracts that again. A curve without
        // parts writes none of these lines.
        for (size_t bit = 0; bit < curve.parts.size(); ++bit) {
            writer.key("EX2Legend", number, curve.parts[bit].Legend, int(bit + 1));
            writer.key("EX2Plotted", number, textOf(curve.parts[bit].Plotted), int(bit + 1));
            writer.key("EX2CurveColor", number, textOf(int(curve.parts[bit].CurveColor)), int(bit + 1));
        }
    }
}

bool readBit(const SectionLine &line, TDataFileRec &file)
{
    static const KeyTable<TCurvePart> keys = [] {
        KeyTable<TCurvePart> all;
        all.add(
            "EX2Legend", [](auto &b) -> auto & { return b.Legend; });
        all.add(
            "EX2Plotted", [](auto &b) -> auto & { return b.Plotted; });
        all.add(
            "EX2CurveColor", [](auto &b) -> auto & { return b.CurveColor; });
        return all;
    }();
    // The EX2 lines tell of the bits of SMB registers, and their element is the number of the
    // register.
    TCurveSettings *curve = curveOf(line, file, arrays[1]);
    // The line holds the number, the value and the bit. Without a third field the bit is 0, which
    // the check below passes over like one beyond the parts. Such a line counts as read, since it
    // is no reason to refuse the file.
    const int bit = line.fields.size() > 2 ? line.field(2).toInt() : 0;
    if (!curve || bit < 1 || size_t(bit) > curve->parts.size())
        return true;
    return keys.read(line.key, line.field(1), curve->parts[size_t(bit - 1)]) != KeyTable<TCurvePart>::Bad;
}

bool readCurve(const QString &key, const QString &text, TCurveSettings &curve, SaveMode mode)
{
    using Keys = KeyTable<TCurveSettings>;
    const TimeCurve type = TimeCurve(curve.CurveType);
    // A key that the first table accepts is still offered to the second, so neither may call a key
    // bad just because it doesn't know it.
    return lookKeys(type, mode).read(key, text, curve) != Keys::Bad
           && referenceKeys(type).read(key, text, curve) != Keys::Bad;
}

// What the test got since the chart was saved isn't shown as in the file before it.
void readCount(TDataFileRec &file, const CurveArray &array, int count)
{
    // Only takes marks away. With 3 saved and 5 in the file now, curves 4 and 5 are no longer
    // plotted. The count has to come before the lines of the curves, as writeArray puts it, for
    // those can set Plotted again.
    for (TCurveSettings &curve : file.curves)
        curve.Plotted = curve.Plotted && !(isOf(curve, array) && curve.Number > count);
    // isNoLegend needs the old count when the legends arrive.
    if (array.first == TimeCurve::SMB)
        file.savedSMB = count;
}

// The places behind the fields that there were have no legend of their own.
bool isNoLegend(const SectionLine &line, const TDataFileRec &file, const TCurveSettings &curve)
{
    // With 3 fields saved and 5 now, the legends of 4 and 5 are skipped and the curves keep those
    // they have. Number 6 isn't in the data file, so its legend is read. Without a saved count
    // none is skipped.
    return line.key == u"SMBDataLegend" && file.savedSMB && curve.Number > *file.savedSMB
           && curve.Number <= file.NumOfSMB;
}

KeyTable<TDataFileRec> makeFileKeys(SaveMode mode)
{
    KeyTable<TDataFileRec> keys;
    keys.add(
        "MultiLevelData_Option", [](auto &f) -> auto & { return f.MultiLevelData.Option; });
    keys.add(
        "MultiLevelData_ManStr", [](auto &f) -> auto & { return f.MultiLevelData.ManStr; });
    keys.add(
        "MultiLevelData_LastDPonly", [](auto &f) -> auto & { return f.MultiLevelData.LastDPonly; });
    keys.add(
        "PulseHiLoPlot", [](auto &f) -> auto & { return f.PulseHiLoPlot; });
    // Has functions of its own because it is written in scientific notation.
    keys.add(
        "TimeOffset", [](const TDataFileRec &f) { return textOfScientific(f.TimeOffset); },
        [](TDataFileRec &f, const QString &text) { return readValue(text, f.TimeOffset); });
    keys.append(massKeys(mode));
    return keys;
}

const KeyTable<TDataFileRec> &fileKeys(SaveMode mode)
{
    static const KeyTable<TDataFileRec> ofChart = makeFileKeys(SaveMode::Chart),
                                        ofTemplate = makeFileKeys(SaveMode::Template);
    return mode == SaveMode::Template ? ofTemplate : ofChart;
}

} // namespace

SettingsKeys timeSettingsKeys()
{
    // The tables are appended in the order in which the lines stand in the file, so moving a call
    // moves its lines.
    SettingsKeys keys = firstKeys(true);
    // Files keep the minutes of a unit of time.
    keys.add(
        "XScale", [](const TChartSettings &s) { return textOf(isTime(s.X.Data) ? s.XScale / 60 : s.XScale); },
        [](TChartSettings &s, const QString &text) {
            // Settings hold seconds: hours are 3600 here and 60 in the file, and 60 is multiplied
            // back when read. Whether to convert depends on X.Data, which therefore has to be read
            // before this key. A text that can't be read leaves the conversion out.
            const bool isRead = readValue(text, s.XScale);
            if (isRead && isTime(s.X.Data))
                s.XScale *= 60;
            return isRead;
        });
    addXLimitKeys(keys);
    keys.add(
        "XCapMode", [](auto &s) -> auto & { return s.XCapMode; });
    keys.add(
        "XCapRangeStr", [](auto &s) -> auto & { return s.XCapRangeStr; });
    addXFormatKeys(keys);
    keys.add(
        "XStepTime", [](auto &s) -> auto & { return s.XStepTime; });
    keys.add(
        "XUseDataPtTime", [](auto &s) -> auto & { return s.XUseDataPtTime; });
    keys.add(
        "XAltCaption", [](auto &s) -> auto & { return s.X.AltCaption; });
    keys.append(lastKeys(true));
    // Two keys share one field. Both are written, and in reading the later line wins.
    for (const char *key : {"AllowScopeTrace", "STAllowed"}) {
        keys.add(
            key, [](auto &s) -> auto & { return s.AllowScopeTrace; });
    }
    return keys;
}

void writeTimeCurves(SectionWriter &writer, const TChartSettings &settings, const TDataFileRec &file,
                     SaveMode mode)
{
    // Sorted by legendPlace, which differs from the order of file.curves. The places are distinct
    // and without gaps, checked at compile time, so no pointer stays null as long as the list
    // begins with one curve of each fixed type.
    std::array<const TCurveSettings *, fixedCurves> inOrder{};
    for (const TCurveSettings &curve : std::span(file.curves).first(fixedCurves))
        inOrder.at(size_t(infoOf(TimeCurve(curve.CurveType)).legendPlace)) = &curve;
    for (const TCurveSettings *curve : inOrder)
        writeCurve(writer, *curve, prefixOf(*curve), 0, settings, mode);
    for (const CurveArray &array : arrays)
        writeArray(writer, file, array, settings, mode);
    fileKeys(mode).write(writer, file);
}

// Returns false for a value that can't be read. Lines about places or bits that don't exist are
// passed over and count as read.
bool readTimeCurveLine(const SectionLine &line, TDataFileRec &file, SaveMode mode)
{
    if (line.key.startsWith(u"EX2"))
        return readBit(line, file);
    for (TCurveSettings &curve : std::span(file.curves).first(fixedCurves)) {
        // The value of a fixed curve is field 0. For the arrays below field 0 is the number, so
        // their value is field 1.
        const QString prefix = prefixOf(curve);
        if (line.key.startsWith(prefix))
            return readCurve(line.key.sliced(prefix.size()), line.field(0), curve, mode);
    }
    for (const CurveArray &array : arrays) {
        // In a template the count says nothing about this data file, so it isn't applied there.
        // The counts of VAR and GLOBFLAG have no field to compare with and fall through to the
        // keys of the file.
        if (array.count && mode == SaveMode::Chart && line.key == QLatin1StringView(array.countKey)) {
            readCount(file, array, line.field(0).toInt());
            return true;
        }
        if (!line.key.startsWith(QLatin1StringView(array.prefix)))
            continue;
        TCurveSettings *curve = curveOf(line, file, array);
        // No curve means a place beyond those of the file. This has to be asked first, as the
        // other two use the curve.
        return !curve || isNoLegend(line, file, *curve)
               || readCurve(line.key.sliced(qsizetype(qstrlen(array.prefix))), line.field(1), *curve, mode);
    }
    return fileKeys(mode).read(line.key, line.field(0), file) != KeyTable<TDataFileRec>::Bad;
}

} // namespace datamgmt
