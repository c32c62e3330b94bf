/*
 * Converts between the bytes of an FRA or EDA set-up file and the variant FraFile. parseFraFile
 * tries the forms one after another and takes the first that fits: the two binary records, the INI
 * text, the ModuLab XML and the import reference. fraFileContent goes the other way by letting
 * Writer choose an overload for the form held. What setupTextOf reads and what Writer puts out
 * must agree on sections and keys.
 */
#include "formats/fra/frafile.h"

#include "platform/bytes.h"
#include "platform/files/inifile.h"
#include "platform/texts/numbers.h"

namespace formats {
namespace {

constexpr char importMark[] = "ModuLab Import";
constexpr QStringView general = u"General", setup = u"Setup", limits = u"Limits", sweep = u"Sweep";

// Older files carry the decimal separator of the machine that wrote them.
double numberIn(const platform::IniFile &ini, QStringView section, QStringView key)
{
    // "0,25" is read as 0.25; a missing or unreadable number becomes 0.
    return platform::parseFloat(ini.readString(section, key).replace(u',', u'.')).value_or(0);
}

FraSetupText setupTextOf(const platform::IniFile &ini)
{
    // The defaults of the new object serve as fallbacks below, so most missing keys leave their
    // field as it was initialized.
    FraSetupText text;
    text.Comment = ini.readString(general, u"Comment");
    const int type = ini.readInt(general, u"FRAType", 0);
    // Checked before the cast, so a number outside the enumeration, such as 7, becomes None.
    text.FRAType = type > 0 && type <= int(FraType::ModuLab) ? FraType(type) : FraType::None;
    text.galvanostatic = ini.readInt(setup, u"Mode", 0) != 0;
    text.DataQuality = ini.readInt(setup, u"DataQuality", text.DataQuality);
    text.MeasDelay = ini.readInt(setup, u"MeasDelay", text.MeasDelay);
    text.Range = ini.readString(setup, u"Range");
    text.BandWidth = ini.readString(setup, u"BandWidth");
    text.IntegrationTime = ini.readString(setup, u"IntegrationTime", text.IntegrationTime);
    // The mode must already be known here, because it decides which key holds the level. This
    // Current is in Setup; the one in Limits is the current limit.
    text.dcLevel = numberIn(ini, setup, text.galvanostatic ? u"Current" : u"Potential");
    text.PotentialVs = ini.readInt(setup, u"PotentialVs", text.PotentialVs);
    text.currentLimit = numberIn(ini, limits, u"Current");
    text.Amplitude = ini.readString(sweep, u"Amplitude", text.Amplitude);
    text.InitFreq = ini.readString(sweep, u"InitFreq", text.InitFreq);
    text.EndFreq = ini.readString(sweep, u"EndFreq", text.EndFreq);
    text.StepPerDec = ini.readInt(sweep, u"StepPerDec", text.StepPerDec);
    return text;
}

void writeInstrumentKeys(platform::IniFile &ini, const FraSetupText &text)
{
    const bool isParStat = text.FRAType == FraType::ParStat;
    ini.writeInt(setup, u"Mode", text.galvanostatic);
    if (isParStat) {
        ini.writeInt(setup, u"DataQuality", text.DataQuality);
        ini.writeInt(setup, u"MeasDelay", text.MeasDelay);
    }
    ini.writeString(setup, u"Range", text.Range);
    // This analyzer's set-up has only Mode and Range from this function; the level and bandwidth
    // are not written for it.
    if (text.FRAType == FraType::Solartron1470)
        return;
    ini.writeString(setup, u"BandWidth", text.BandWidth);
    if (!isParStat)
        ini.writeString(setup, u"IntegrationTime", text.IntegrationTime);
    ini.writeString(setup, text.galvanostatic ? u"Current" : u"Potential",
                    isParStat ? platform::formatGeneral(text.dcLevel)
                              : platform::formatMask(u"0.####", text.dcLevel));
    // Left out in galvanostatic mode, where the level is a current; reading the file back then
    // gives -1.
    if (isParStat && !text.galvanostatic)
        ini.writeInt(setup, u"PotentialVs", text.PotentialVs);
    // No limit is stored as no key, which reads back as 0. The sign is dropped, so -2.5 is written
    // as 2.5.
    if (isParStat && text.currentLimit != 0)
        ini.writeString(limits, u"Current", platform::formatMask(u"0.##", std::abs(text.currentLimit)));
}

struct Writer {
    QByteArray operator()(const FraSetupText &text) const
    {
        platform::IniFile ini;
        ini.writeString(general, u"Comment", text.Comment);
        ini.writeInt(general, u"FRAType", int(text.FRAType));
        // Without an instrument, only the General and Sweep sections are written.
        if (text.FRAType != FraType::None)
            writeInstrumentKeys(ini, text);
        ini.writeString(sweep, u"Amplitude", text.Amplitude);
        ini.writeString(sweep, u"InitFreq", text.InitFreq);
        ini.writeString(sweep, u"EndFreq", text.EndFreq);
        ini.writeInt(sweep, u"StepPerDec", text.StepPerDec);
        return ini.toBytes();
    }
    QByteArray operator()(const ModuLabExperiment &experiment) const { return moduLabDocument(experiment); }
    QByteArray operator()(const ModuLabImport &reference) const
    {
        // parseFraFile finds these by line: the mark in the first, the paths in the second and
        // third.
        return platform::encodeLines({importMark, reference.experimentPath, reference.resultFile});
    }
    QByteArray operator()(const platform::Record auto &record) const
    {
        // Takes the two binary forms. Their memory is the file content, which works because the
        // structures are packed and their sizes are asserted.
        return platform::bytesOf(record).toByteArray();
    }
};

template<typename File>
bool isA(const QByteArray &content)
{
    // Compares the bytes in front of EDAFType, that is Revision, SystemType and FileType, with
    // those of a default record. The forms differ there only in Revision, 1 for InHouseFraFile and
    // 0 for EdaFile. The size test keeps a truncated file from being read as a whole record; extra
    // bytes at the end are accepted.
    return content.size() >= qsizetype(sizeof(File))
           && content.startsWith(platform::bytesOf(File()).first(offsetof(FraFileHead, EDAFType)));
}

} // namespace

Result<FraFile> parseFraFile(const QByteArray &content)
{
    if (isA<InHouseFraFile>(content))
        return platform::valueAt<InHouseFraFile>(content);
    if (isA<EdaFile>(content))
        return platform::valueAt<EdaFile>(content);
    if (const auto ini = platform::IniFile::fromBytes(content); ini.hasSection(general))
        return setupTextOf(ini);
    const QStringList lines = platform::decodeLines(content);
    // value() gives an empty text for a line that doesn't exist, so short or empty content passes
    // through these tests to the failure below.
    if (lines.value(0).contains("<?xml "))
        return parseModuLabDocument(content);
    if (lines.value(0).contains(importMark, Qt::CaseInsensitive))
        return ModuLabImport{platform::trim(lines.value(1)), platform::trim(lines.value(2))};
    return failure("It is no FRA set-up file, or it is cut short.");
}

QByteArray fraFileContent(const FraFile &file)
{
    return std::visit(Writer(), file);
}

QString fraExtension(FraType type)
{
    // Four types besides None share .FRA, so the extension can't tell a binary file from a text
    // one.
    return type == FraType::Eda ? ".EDA" : type == FraType::ModuLab ? ".modulab" : ".FRA";
}

} // namespace formats
