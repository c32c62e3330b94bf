#include "viewer/core/columns/catalogue.h"

#include "formats/datafile/readdata.h"

namespace viewer {
namespace {

constexpr int olderVariables = 15, olderFlags = 32; // of legacy and indexed files
constexpr qint8 noUnit = -1;
constexpr char whole[] = "#,##0", threePlaces[] = "#,##0.###", fourPlaces[] = "#,##0.####";

struct Preset {
    const char *name, *heading;
    qint8 unit;
    const char *format;
    int width;
};

constexpr Preset presets[entry::FirstVar] = {
    {"Record num", "Rec", noUnit, whole, 64},
    {"Cycle P", "Cycle P", noUnit, whole, 64},
    {"Cycle C", "Cycle C", noUnit, whole, 64},
    {"Step", "Step", noUnit, whole, 40},
    {"Test Time", "Test Time", 0, standardTimeFormat, 112},
    {"Step Time", "Step Time", 0, standardTimeFormat, 112},
    {"Capacity", "Capacity", 0, threePlaces, 64},
    {"Energy", "Energy", 0, threePlaces, 64},
    {"Current", "Current", 0, threePlaces, 64},
    {"Voltage", "Voltage", 0, threePlaces, 64},
    {"Mode", "MD", noUnit, whole, 40},
    {"ES Code", "ES", noUnit, whole, 40},
    {"DPT", "DPT Time", 0, whole, 156},
    {"AC Impedance", "AC Imp", 0, fourPlaces, 64},
    {"DCIR", "DCIR", 0, fourPlaces, 64},
    {"Digital I/O", "DIG I/O", noUnit, whole, 130},
    {"EV Temp", "EV Temp", 0, fourPlaces, 64},
    {"EV Hum", "EV Hum", 0, fourPlaces, 64},
    {"I Range", "I Range", noUnit, whole, 64},
    {"AUX", "AUX", noUnit, whole, 64},
    {"SMB", "SMB", noUnit, whole, 64},
    {"CAN", "CAN", noUnit, whole, 64},
    {"SubRoutine", "Sub.lvl", noUnit, whole, 64},
    {"Spec. Capacity", "S.Capacity", 0, threePlaces, 64},
    {"Power", "Power", 0, threePlaces, 64},
    {"WF", "WF", 0, threePlaces, 64},
    {"Loop", "Loop", 0, whole, 64},
    {"Resistance", "Resistance", 0, fourPlaces, 74},
    {"Conductivity", "Conductivity", 0, fourPlaces, 74},
    {"ESR", "ESR", 0, fourPlaces, 74},
    {"HC-AHr", "HC-AHr", 0, threePlaces, 64},
    {"HC-WHr", "HC-WHr", 0, threePlaces, 64},
};
constexpr Preset variablePreset = {"VAR", "", noUnit, fourPlaces, 64};
constexpr Preset flagPreset = {"GlobFlag", "", noUnit, whole, 74};

TOptionalDataSettings firstStartEntry(int index)
{
    const bool isFlag = index >= entry::FirstFlag;
    const Preset &preset = index < entry::FirstVar ? presets[index] : isFlag ? flagPreset : variablePreset;
    const bool shown = index < entry::DefaultCount;
    TOptionalDataSettings made{preset.name,   quint8(index), preset.heading, preset.unit,
                               preset.format, preset.width,  shown,          shown ? index : -1};
    if (index >= entry::FirstVar)
        made.Heading = made.Name +=
            QString::number(index - (isFlag ? entry::FirstFlag : entry::FirstVar) + 1);
    return made;
}

} // namespace

Catalogue firstStartCatalogue()
{
    Catalogue catalogue;
    for (int index = 0; index < entry::Count; ++index)
        catalogue[index] = firstStartEntry(index);
    return catalogue;
}

void restoreDefaults(Catalogue &catalogue)
{
    for (TOptionalDataSettings &each : catalogue) {
        const TOptionalDataSettings first = firstStartEntry(each.Data);
        each.Heading = first.Heading;
        each.Units = first.Units;
        each.Format = first.Format;
        each.Width = first.Width;
        each.Visible |= first.Visible;
    }
    const auto widen = [&](int index, const char *unit, int width) {
        catalogue[index].Heading += unit;
        catalogue[index].Width = width;
    };
    widen(entry::Capacity, " (AHr)", 96);
    widen(entry::Energy, " (WHr)", 96);
    widen(entry::Current, " (A)", 80);
    widen(entry::Voltage, " (V)", 80);
    widen(entry::SubRoutine, "", 80);
    widen(entry::SpecCapacity, "", 80);
    catalogue[entry::ESR].Format = threePlaces;
}

Entries shownEntries(const Catalogue &catalogue)
{
    Entries shown;
    for (const TOptionalDataSettings &each : catalogue) {
        if (each.Visible)
            shown.push_back(each.Data);
    }
    std::ranges::stable_sort(shown, {}, [&](int index) { return unsigned(catalogue[index].ColOrder); });
    return shown;
}

void MarkDisplayedColumns(Catalogue &catalogue, const Entries &displayed)
{
    if (displayed.empty())
        return;
    for (TOptionalDataSettings &each : catalogue) {
        const auto place = std::ranges::find(displayed, each.Data);
        each.Visible = place != displayed.end();
        each.ColOrder = each.Visible ? int(place - displayed.begin()) : -1;
    }
}

bool isOffered(int index, int FileType)
{
    if (FileType != formats::LegacyFile && FileType != formats::IndexedFile)
        return FileType == formats::NGFile;
    return index < entry::FirstVar + olderVariables
           || (index >= entry::FirstFlag && index < entry::FirstFlag + olderFlags);
}

bool isCarried(int index, int FileType)
{
    const bool onlyRaw = index == entry::DigitalIO || index == entry::IRange;
    return isOffered(index, FileType) && !(onlyRaw && FileType == formats::IndexedFile);
}

void HideColumnsForFileType(Catalogue &catalogue, int FileType)
{
    if (FileType != formats::LegacyFile && FileType != formats::IndexedFile)
        return;
    for (TOptionalDataSettings &each : catalogue)
        each.Visible &= isCarried(each.Data, FileType);
}

} // namespace viewer
