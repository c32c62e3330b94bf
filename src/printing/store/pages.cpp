/*
 * Keeps the recorded commands of a job page by page and carries them to and from a report file.
 * Commands go to the last page, so a page has to be begun before the first Add. Saving and loading
 * share one file dialog request and answer false when no name was chosen, while file errors travel
 * on in the Result.
 */
#include "printing/store/pages.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/messages.h"
#include "platform/texts/text.h"
#include "printing/printer/printer.h"
#include "printing/store/reportfile.h"
#include "widgets/windows/filedialogs.h"

#include <QCursor>
#include <QGuiApplication>
#include <QScopeGuard>

namespace printing {
namespace {

widgets::FileRequest reportRequest()
{
    return {
        "Load Report File", platform::programFolder(), {"Report Files (*.rpt)", "All Files (*.*)"}, "rpt"};
}

} // namespace

const TMWPrintCommand *TMWPageList::Get(int number) const
{
    return number >= 1 && number <= Count() ? &Items[number - 1] : nullptr;
}

const TMWPageList *TMWPages::Get(int number) const
{
    return number >= 1 && number <= Count() ? &m_pages[number - 1] : nullptr;
}

// Both ends are clamped: with 3 pages, a range of 0 to 9 counts pages 1 to 3, so Get is not null
// here. A ToPage of 0 gives 0.
int TMWPages::CountCommands() const
{
    int count = 0;
    for (int page = std::max(FromPage, 1); page <= std::min(ToPage, Count()); ++page)
        count += Get(page)->Count();
    return count;
}

void TMWPages::NewPage(const PageStart &start)
{
    m_pages.push_back({start});
}

void TMWPages::ClearPage(const PageStart &start)
{
    if (!m_pages.empty())
        m_pages.back() = {start};
}

void TMWPages::ClearAll()
{
    m_pages.clear();
    TotalPages = FromPage = ToPage = 0;
}

void TMWPages::Add(CommandSet code, TMWPrintCommand::Fields fields)
{
    if (!m_pages.empty())
        m_pages.back().Items.push_back({code, std::move(fields)});
}

void TMWPages::StoreGeneral(CommandSet code)
{
    if (code == commNewPage)
        NewPage();
    else
        Add(code, {});
}

void TMWPages::StoreGraphic(TMWGraphic graphic)
{
    // An opaque picture gives 1 and one with alpha 2; UseOldGraphicStore lifts them to 3 and 4.
    graphic.ImageType = (graphic.Picture.hasAlphaChannel() ? 2 : 1) + (UseOldGraphicStore ? 2 : 0);
    Add(commGraphic, std::make_shared<const TMWGraphic>(std::move(graphic)));
}

std::optional<QPageRanges> TMWPages::SetPrintOptions()
{
    const std::optional<QPageRanges> ranges = Printer().runPrintDialog(Count());
    if (ranges) {
        FromPage = ranges->firstPage();
        // Gaps survive only in the returned ranges: 1-2 and 5-9 chosen from 7 pages leave FromPage
        // 1 and ToPage 7.
        ToPage = std::min(ranges->lastPage(), Count());
    }
    return ranges;
}

Result<bool> TMWPages::SaveToFile(const QString &prnFileName) const
{
    QString path = platform::trim(prnFileName);
    if (path.isEmpty())
        path = widgets::chooseFileToSave(nullptr, reportRequest()).value_or(QString());
    if (path.isEmpty())
        return false;
    path = path.chopped(platform::extensionOf(path).size()) + ".rpt";

    QGuiApplication::setOverrideCursor(Qt::WaitCursor);
    // Restores the cursor on success and on failure alike.
    const auto restoreCursor = qScopeGuard(QGuiApplication::restoreOverrideCursor);
    return platform::replaceFile(path, encodeReport(m_pages)).map([] { return true; });
}

Result<bool> TMWPages::LoadFromFile(const QString &prnFileName)
{
    QString path = platform::trim(prnFileName);
    if (path.isEmpty())
        path = widgets::chooseFileToOpen(nullptr, reportRequest()).value_or(QString());
    if (path.isEmpty() || !platform::fileExists(path))
        return false;
    return platform::readFile(path).and_then([this](const QByteArray &bytes) -> Result<bool> {
        if (!isReport(bytes)) {
            platform::ask({"Does not appear to be a proper report file."});
            return false;
        }
        // The present pages are dropped only once decoding has succeeded, so a damaged file leaves
        // the job as it was. ClearAll also zeroes TotalPages, which is why that is set last;
        // FromPage and ToPage stay 0.
        return decodeReport(bytes).map([this](std::deque<TMWPageList> pages) {
            ClearAll();
            m_pages = std::move(pages);
            TotalPages = Count();
            return true;
        });
    });
}

} // namespace printing
