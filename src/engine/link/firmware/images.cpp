#include "engine/link/firmware/images.h"

#include "boards/firmware.h"
#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/events/sysevents.h"
#include "engine/base/recording/testinfo.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/configstores.h"
#include "engine/link/firmware/download.h"
#include "engine/link/firmware/libraries.h"
#include "engine/link/wire/boardtable.h"
#include "platform/files/files.h"
#include "records/boardmessage.h"
#include "records/channel.h"
#include "records/system.h"

#include <QLocale>

namespace engine::link {
namespace {

using base::settings;
using base::shared;

constexpr int boardVersionsPlace = 730, fileVersionsPlace = 740;
constexpr int versionMismatchEvent = 470;
constexpr int footerVersion = 1;
constexpr int footerTextBias = 128;
constexpr platform::DateTime ofNoImage = -1;

constinit UnitOf<QString> specialBuilds;

QString inRoot(const QString &name)
{
    return shared().paths.TrevikPath + u'\\' + name;
}

records::TBinFooter footerOf(const QString &path)
{
    records::TBinFooter footer{};
    base::ReadBinFooter(path, footer);
    return footer;
}

bool isOfWholeImage(const records::TBinFooter &footer)
{
    return footer.Footer_ptr == offsetof(records::TBinFooter, Footer_ptr)
           && footer.Footer_Version == footerVersion;
}

QString commentOf(const records::TBinFooter &footer)
{
    QString comment;
    for (const quint8 stored : footer.Comment) {
        if (stored <= footerTextBias)
            break;
        comment += QChar(stored - footerTextBias);
    }
    return comment;
}

QStringList imagesInUse()
{
    if (const char *name = boards::commonChannelImage(settings().SystemType))
        return {name};
    QStringList names{"v5_cntl1.bin", "v5_cntl8.bin"};
    if (platform::fileExists(base::systemFile(u"IPBrd.cfg")))
        names << "v5_cntl8_nice32.bin";
    if (settings().Auxiliary_Input_Boards)
        names << boards::auxBoardImage;
    if (settings().Smart_Battery_Boards)
        names << "v5_smb.bin";
    if (settings().SMB2_Boards || settings().SMB3_Boards)
        names << "v5_servr.bin";
    return names;
}

// The oldest build of an image that the engine works with; 0 for an image that it doesn't know.
platform::DateTime minimumFirmwareDate(QStringView imageName)
{
    const std::pair<QStringView, QDate> images[] = {
        {u"v5_cntl1.bin", {2025, 9, 8}},         {u"v5_cntl8.bin", {2024, 8, 31}},
        {u"v5_cntl8_nice32.bin", {2022, 4, 26}}, {u"v5_cn256.bin", {2015, 9, 12}},
        {u"v5_ctl32.bin", {2018, 2, 19}},        {u"v5_R950m.bin", {2013, 5, 21}},
        {u"v5_ai.bin", {2016, 9, 20}},           {u"v5_smb.bin", {2015, 9, 12}},
        {u"v5_servr.bin", {2016, 8, 16}},
    };
    for (const auto &[name, date] : images) {
        if (imageName.compare(name, Qt::CaseInsensitive) == 0)
            return platform::encodeDateTime(date);
    }
    return 0;
}

void checkImages()
{
    specialBuilds->clear();
    const auto bad = std::ranges::count_if(imagesInUse(), std::not_fn(CheckBinFileVersion));
    if (bad == 1)
        base::ShowSafeMessage("One binary file has problems. The program may not work correctly.");
    else if (bad > 1)
        base::ShowSafeMessage(
            QString("%1  binary files have problems. The program may not work correctly.").arg(bad));
}

// Without a whole image on the disk a running board that needs one would never leave its loader again.
bool isResetDue(int board)
{
    const platform::DateTime running = base::arrays().binFooters[board].TimeDate;
    const records::TBinFooter onDisk = footerOf(FirmwareFileName(board));
    return isOfWholeImage(onDisk) ? onDisk.TimeDate != running
                                  : !needsImageFromHere(board) && running == ofNoImage;
}

} // namespace

Unit &imagesUnit()
{
    return specialBuilds;
}

QString specialFirmwareNames()
{
    return *specialBuilds;
}

bool takesSecondGenImage(int board)
{
    return boards::takesSecondGenImage(shared().boards[board]);
}

QString FirmwareFileName(int board)
{
    if (!base::arrays().boardComms.has(board))
        return {};
    switch (base::arrays().boardComms[board].BoardType) {
    case ChannelBoard:
        return inRoot(
            boards::channelBoardImage(settings().SystemType, shared().boards[board],
                                      base::arrays().boardComms[board].CommType == base::TBoardComms::udp));
    case AuxInputBoard:
        return inRoot(boards::auxBoardImage);
    case SmartBatteryBoard:
        return inRoot("v5_smb.bin");
    case LaterSmartBatteryBoard:
        return inRoot("v5_servr.bin");
    default:
        return inRoot("V5_EDAPB.bin");
    }
}

bool CheckBinFileVersion(const QString &name)
{
    if (platform::isMissing(inRoot(name))) {
        base::ShowSafeMessage("The " + name + " is missing. Restore the file.");
        return false;
    }
    const records::TBinFooter footer = footerOf(inRoot(name));
    if (const QString comment = commentOf(footer); comment.startsWith(u'@'))
        *specialBuilds += comment.mid(1) + "; ";

    QStringList faults;
    if (footer.Footer_ptr != offsetof(records::TBinFooter, Footer_ptr))
        faults << "is corrupt (2)";
    if (footer.Footer_Version != footerVersion)
        faults << "is corrupt (3)";
    if (const platform::DateTime oldest = minimumFirmwareDate(name);
        oldest != 0 && !(footer.TimeDate >= oldest))
        faults << "must be newer than "
                      + QLocale::system().toString(platform::dateOf(oldest), QLocale::ShortFormat);
    for (const QString &fault : faults)
        base::ShowSafeMessage("The " + name + u' ' + fault);
    return faults.isEmpty();
}

Result<void> RefreshBinFooter(int board)
{
    if (!base::arrays().binFooters.has(board))
        return {};
    base::ReadBinFooter(FirmwareFileName(board), base::arrays().binFooters[board]);
    return base::StoreBinFooters();
}

Result<void> forgetBinFooter(int board)
{
    if (!base::arrays().binFooters.has(board))
        return {};
    base::arrays().binFooters[board] = {.TimeDate = ofNoImage};
    return base::StoreBinFooters();
}

bool hasBinFooter(int board)
{
    return base::arrays().binFooters.has(board) && base::arrays().binFooters[board].TimeDate != ofNoImage;
}

extern "C" void CheckFileVersion(qint32 libraries, qint32 firmware)
{
    base::guarded(fileVersionsPlace, [&] {
        if (quint16(libraries))
            checkLibraryVersions();
        if (quint16(firmware))
            checkImages();
    });
}

extern "C" void CheckBinVersions()
{
    base::guarded(boardVersionsPlace, [] {
        for (int board = 0; board < boardCount() && base::arrays().boardComms[board].BoardType != EdaBoard;
             ++board) {
            if (!isResetDue(board))
                continue;
            resetForDownload(board);
            base::ReportSysEvent(
                {.SysEventType = base::EventType::Normal, .SysEventID = versionMismatchEvent, .Brd = board});
        }
    });
}

} // namespace engine::link
