/*
 * Turns what a data file says about itself into texts for the user. headerTextsOf() formats one
 * header, with the cell size that the caller has settled through sizeInUse(). detailsOf() picks
 * the program details by file type. sectionLines() and goToSection() belong together: the position
 * of a line in the list is the header index to go to. Both start by resetting the reader and leave
 * it at another place than they found it.
 */
#include "datastore/headertexts.h"

#include "formats/datafile/headerdata.h"
#include "formats/datafile/ng/ngrecords.h"
#include "platform/texts/numbers.h"
#include "platform/time/datetime.h"
#include "records/boardmessage.h"
#include "records/testinfo.h"
#include "records/vocabulary.h"

namespace datastore {

using namespace formats;
using platform::dateTimeText;

namespace {

QString quantity(float value, const char *unit)
{
    return platform::shownNumber(u"0.0#####", platform::asTyped(value)) + u' ' + unit;
}

QString channelBinaryOf(const records::TDebugData &block, int SystemType)
{
    constexpr int nameOffset = 128;
    // Pairs the system type with the footer to read. Any other type yields an empty text, and the
    // label in legacyDetails() then stands alone.
    const std::map<int, records::TBinFooter> footers = {
        {0, block.Cntl8Footer}, {3, block.Ctl32Footer}, {1, block.Cn256Footer}, {4, block.R950Footer}};
    const auto found = footers.find(SystemType);
    if (found == footers.end())
        return {};
    QString name;
    // The name's characters are stored with 128 added, so 193 is "A", and the first one below 128
    // ends it. Without the cast to quint8, a signed char would be negative and end the name at
    // once.
    for (const char stored : found->second.Name) {
        if (quint8(stored) < nameOffset)
            break;
        name += QChar(quint8(stored) - nameOffset);
    }
    return name + u' ' + dateTimeText(found->second.TimeDate);
}

QStringList legacyDetails(const TReadDataFile &reader)
{
    THeaderData header;
    // Starts zeroed, so that whatever the reader doesn't fill shows as zero and not as chance
    // memory.
    records::TDebugData block{};
    reader.GetHeaderData(header);
    reader.GetDebugData(block);
    return {"API Version: " + QString::number(block.BlockVersion),
            "API Created: " + dateTimeText(block.FillTime),
            "EXE Version: " + records::versionText(block.FrontEndVersion),
            "DLL Version: " + records::versionText(block.EngineVersion),
            "EXE Build Date: " + dateTimeText(block.FrontEndBuildTime),
            "DLL Build Date: " + dateTimeText(block.EngineBuildTime),
            "Channel Binary: " + channelBinaryOf(block, header.SystemType)};
}

QStringList ngDetails(const TReadDataFile &reader)
{
    TNGDebugData block{};
    reader.GetNGDebugData(block);
    const auto version = block.SWVersion;
    // The build time of the software serves twice, for "API Created" and for "EXE Build Date".
    return {"API Version: 1", "API Created: " + dateTimeText(version.BuildDateTime),
            QString("EXE Version: %1.%2.%3.%4")
                .arg(version.Major)
                .arg(version.Minor)
                .arg(version.Relase)
                .arg(version.Build),
            "EXE Build Date: " + dateTimeText(version.BuildDateTime)};
}

} // namespace

CellSize sizeOf(const THeaderData &header)
{
    return {header.Mass, header.Area, header.Volume};
}

CellSize sizeInUse(CellSize entered, CellSize ofHeader)
{
    // Decided for each measure on its own: entered {0, 2, 0} with {5, 1, -1} in the header gives
    // {5, 2, 0}. A NaN fails the comparison and counts as not given.
    std::ranges::transform(entered, ofHeader, entered.begin(), [](float own, float stored) {
        return own > 0 ? own : stored > 0 ? stored : 0;
    });
    return entered;
}

HeaderTexts headerTextsOf(const THeaderData &header, const CellSize &size)
{
    // The names depend on the order in CellSize, which sizeOf() keeps too.
    const auto &[mass, area, volume] = size;
    return {.name = header.TestName,
            .channel = QString::number(header.TestChan),
            .tester = header.SystemID,
            .started = dateTimeText(header.StartDateTime),
            .comment = header.TestInfo,
            .procedure = header.ProcName,
            .description = header.ProcDesc,
            .mass = quantity(mass, "g"),
            .area = quantity(area, "cm2"),
            .volume = quantity(volume, "cm3"),
            .cRate = quantity(header.C_Rate, "A"),
            .maxV = quantity(header.MaxV, "V"),
            .minV = quantity(header.MinV, "V"),
            .maxI = quantity(header.MaxChI, "A"),
            .minI = quantity(header.MaxDisChI, "A")};
}

QString detailsOf(const TReadDataFile &reader)
{
    switch (reader.FileType()) {
    case LegacyFile:
        return legacyDetails(reader).join("\r\n");
    case IndexedFile:
        return "Please use Trevik raw binary files for Details feature.";
    case NGFile:
        return ngDetails(reader).join("\r\n");
    default:
        return {};
    }
}

QString sectionLine(const THeaderData &header)
{
    // RecNum is the record after the header's last one, so 99 shows as 100; qint64 keeps the
    // largest number from wrapping to 0. All four texts go in with a single call, so a "%2" within
    // a procedure's name is left as it is.
    return QString("%1; TestDesc: %2; RecNum: %3; DateTime: %4")
        .arg(header.ProcName, header.ProcDesc, QString::number(qint64(header.LastRecNum) + 1),
             dateTimeText(header.StartDateTime));
}

QStringList sectionLines(TReadDataFile &reader, SectionLine lineOf)
{
    QStringList lines;
    reader.ResetFile();
    // The reader already stands at the first header after the reset, so that one is taken before
    // moving on, and the list has at least one line.
    do {
        THeaderData header;
        reader.GetHeaderData(header);
        lines << lineOf(header);
    } while (reader.LoadNextHeader() == Delivered);
    return lines;
}

void goToSection(TReadDataFile &reader, int HeaderIndex)
{
    reader.ResetFile();
    // Follows the links between headers first, which spares reading the records. With no header of
    // that index, the reader ends up where reading stopped.
    while (reader.headerIndex() < HeaderIndex && reader.LoadNextHeader() == Delivered) {
    }
    // A header whose link is damaged is found only by reading up to it.
    for (TTimeData point;
         reader.headerIndex() < HeaderIndex && reader.LoadNextTimeData(point) == Delivered;) {
    }
}

} // namespace datastore
