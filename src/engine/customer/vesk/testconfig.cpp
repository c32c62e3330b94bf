#include "engine/customer/vesk/testconfig.h"

#include "engine/base/state/shared.h"
#include "engine/dialogs/textfile.h"
#include "engine/start/files/channelfiles.h"
#include "formats/procedure/fixedrows.h"
#include "formats/procedure/reader.h"
#include "formats/procedure/xmltext.h"
#include "platform/bytes.h"
#include "platform/files/files.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"

namespace engine::customer::vesk {
namespace {

enum Field { PartNoField, TestProcField, TrackSourceField, LayoutField, ApprovedField, KanbanField };
constexpr char approvedWord[] = "APPROVED", kanbanWord[] = "KANBAN";

QString configPath()
{
    return base::systemFile(u"VESKTestConfig.cfg");
}

TTestConfig entryOf(const QString &line)
{
    const QStringList fields = line.split(u'\t');
    return {.PartNo = fields.value(PartNoField),
            .TestProc = fields.value(TestProcField),
            .TrackSource = fields.value(TrackSourceField),
            .Layout = platform::parseInt(fields.value(LayoutField)).value_or(OneRow),
            .Approved = fields.value(ApprovedField) == approvedWord,
            .Kanban = fields.value(KanbanField) == kanbanWord};
}

QString lineOf(const TTestConfig &entry)
{
    QStringList fields{entry.PartNo,
                       entry.TestProc,
                       entry.TrackSource,
                       QString::number(entry.Layout),
                       entry.Approved ? approvedWord : "",
                       entry.Kanban ? kanbanWord : ""};
    return fields.replaceInStrings(u"\t", u" ").join(u'\t');
}

// One that can't be read isn't.
bool isForProduction(const QString &procedurePath)
{
    const auto procedure = formats::TReadProcFile::fromFile(procedurePath, formats::ProcedureVariant::Engine);
    return procedure
           && platform::bytesOf(procedure->ProcArray[0]).indexOf(formats::veskEngMode)
                  != formats::specialModeOffset;
}

} // namespace

Result<std::vector<TTestConfig>> LoadTestSetup()
{
    if (platform::isMissing(configPath()))
        return {};
    return dialogs::readSmallTextFile(configPath()).map([](const QStringList &lines) {
        std::vector<TTestConfig> entries;
        std::ranges::transform(lines.mid(1), std::back_inserter(entries), entryOf);
        return entries;
    });
}

Result<void> StoreTestSetup(const std::vector<TTestConfig> &entries)
{
    QStringList lines{"Part No\tTest Procedure\tTracking No Source\tLayout"};
    std::ranges::transform(entries, std::back_inserter(lines), lineOf);
    return platform::replaceLines(configPath(), lines);
}

const TTestConfig *findTestConfig(const Station &station, const QString &PartNo)
{
    const auto found = std::ranges::find_if(station.TestConfig, [&](const TTestConfig &entry) {
        return entry.PartNo.compare(PartNo, Qt::CaseInsensitive) == 0;
    });
    return found == station.TestConfig.end() ? nullptr : &*found;
}

const TTestConfig *findRunnableConfig(const Station &station, const QString &PartNo)
{
    const TTestConfig *entry = findTestConfig(station, PartNo);
    if (!entry)
        return nullptr;
    const QString path = start::inProcedureFolder(entry->TestProc);
    const bool mayRun = platform::fileExists(path)
                        && (!station.isInProduction() || (entry->Approved && isForProduction(path)));
    return mayRun ? entry : nullptr;
}

std::optional<int> repeatedEntry(const std::vector<TTestConfig> &entries)
{
    QStringList names;
    for (const TTestConfig &entry : entries)
        names << platform::trim(entry.PartNo).toUpper();
    for (qsizetype first = 0; first < names.size(); ++first) {
        if (const qsizetype later = names.indexOf(names[first], first + 1); later >= 0)
            return int(later);
    }
    return std::nullopt;
}

} // namespace engine::customer::vesk
