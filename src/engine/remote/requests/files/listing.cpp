#include "engine/remote/requests/files/listing.h"

#include "engine/link/polling/longwork.h"
#include "engine/remote/requests/files/folders.h"
#include "engine/remote/requests/handlers.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/request/names.h"
#include "platform/files/files.h"
#include "platform/files/folderlisting.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"
#include "records/remote/payload.h"

namespace engine::remote {
namespace {

using namespace records::remote;
using platform::ListedFile;

constexpr std::size_t mostListings = 8;

struct Listing {
    Client client;
    std::vector<ListedFile> FileList;
    int FileIndex = -1; // of the last entry that was sent
};

constinit UnitOf<std::vector<Listing>> listings; // the newest last

// A client that has begun none goes on with the newest.
Listing &listingOf(const Client &client)
{
    const auto own = std::ranges::find(*listings, client, &Listing::client);
    if (own != listings->end())
        return *own;
    return listings->empty() ? listings->emplace_back() : listings->back();
}

void procedureExists(Exchange &exchange)
{
    const QString name = exchange.text(0, exchange.request.Len);
    exchange.answer(u8(platform::isPlainFileName(name)
                       && platform::fileExists(start::inProcedureFolder(name + start::procedureExtension))));
}

void testNameExists(Exchange &exchange)
{
    const QString name = exchange.text(0, exchange.request.Len);
    exchange.answer(u8(platform::isPlainFileName(name) && !start::checkNameIsUnique(name)));
}

std::vector<ListedFile> filesOf(FileKind kind, const QStringList &folders)
{
    std::vector<ListedFile> files;
    for (const QString &folder : folders) {
        std::ranges::copy_if(platform::listFiles(folder), std::back_inserter(files),
                             [&](const ListedFile &file) { return isListed(kind, file.name); });
    }
    std::ranges::sort(files, [](const ListedFile &a, const ListedFile &b) {
        return a.name.compare(b.name, Qt::CaseInsensitive) < 0;
    });
    files.resize(std::min<std::size_t>(files.size(), pastLastFile));
    return files;
}

void beginListing(Exchange &exchange, FileKind kind)
{
    std::vector<ListedFile> files =
        link::whilePolling([kind, folders = foldersOf(kind)] { return filesOf(kind, folders); });
    exchange.reply.message.put(u16(files.size()), offsetof(TFileListData, NumberOfFiles));
    std::erase_if(*listings, [&](const Listing &each) { return each.client == exchange.client; });
    if (listings->size() == mostListings)
        listings->erase(listings->begin());
    listings->push_back({exchange.client, std::move(files)});
    exchange.setLength(offsetof(TFileListData, Index));
}

void nextEntry(Exchange &exchange, FileKind kind)
{
    TFileListData entry{.FileType = kind, .Command = ListCommand::Next, .Index = pastLastFile};
    QByteArray name;
    Listing &listing = listingOf(exchange.client);
    if (listing.FileIndex + 1 < std::ssize(listing.FileList)) {
        const ListedFile &file = listing.FileList[++listing.FileIndex];
        name = platform::toAnsi(file.name);
        entry.NumberOfFiles = u16(listing.FileList.size());
        entry.Index = u16(listing.FileIndex);
        entry.FileDate =
            toUnixTime(platform::fromQDateTime(QDateTime::fromSecsSinceEpoch(file.writtenMs / 1000)));
        entry.Size = file.size;
        entry.FileNameLength = u16(name.size());
    }
    exchange.reply.message.put(entry);
    exchange.setLength(putBytes(exchange.reply.message, sizeof entry, name));
}

void fileListing(Exchange &exchange)
{
    const auto request = exchange.request.get<TFileListData>();
    if (request.Command == ListCommand::Start)
        beginListing(exchange, request.FileType);
    else if (request.Command == ListCommand::Next)
        nextEntry(exchange, request.FileType);
}

constexpr Handler handlers[] = {
    {Request::ProcedureExists, procedureExists},
    {Request::TestNameExists, testNameExists},
    {Request::FileListing, fileListing},
};

} // namespace

Unit &listingUnit()
{
    return listings;
}

Handlers listingHandlers()
{
    return handlers;
}

} // namespace engine::remote
