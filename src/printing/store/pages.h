#pragma once

#include "platform/result.h"
#include "printing/store/commands.h"

#include <QPageRanges>

#include <deque>

namespace printing {

struct TMWPageList {
    PageStart start;
    std::deque<TMWPrintCommand> Items;

    int Count() const { return int(Items.size()); }
    const TMWPrintCommand *Get(int number) const; // from 1; null beyond the last
};

// The recorded pages of a job.
class TMWPages
{
public:
    // The zoom steps of the preview, in per cent; they are shown as 60 to 140.
    static constexpr std::array ScaleAmount{52, 64, 78, 94, 100, 118, 136};

    int FromPage = 0; // the pages to print
    int ToPage = 0;
    int TotalPages = 0;
    double tPageWidth = 0; // inches, in portrait
    double tPageHeight = 0;
    bool UseOldGraphicStore = false;

    int Count() const { return int(m_pages.size()); }
    int CurrentPage() const { return Count(); } // the one that receives commands
    const TMWPageList *Get(int number) const;   // from 1; null beyond the last
    int CountCommands() const;                  // of FromPage to ToPage

    void NewPage(const PageStart &start = {});
    void ClearPage(const PageStart &start = {});
    void ClearAll();

    // Before the first page a command is dropped.
    void Add(CommandSet code, TMWPrintCommand::Fields fields);
    void StoreGeneral(CommandSet code);
    void StoreGraphic(TMWGraphic graphic);

    // The print dialog, which sets the range and the current printer; the range may have gaps.
    std::optional<QPageRanges> SetPrintOptions();

    // An empty name is asked for. False: cancelled, or no such file, or no report file.
    // The file holds only page breaks, fonts and the bare codes of a few commands.
    Result<bool> SaveToFile(const QString &prnFileName) const;
    Result<bool> LoadFromFile(const QString &prnFileName);

private:
    std::deque<TMWPageList> m_pages;
};

} // namespace printing
