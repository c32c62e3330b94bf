/*
 * Holds the setup of the positions in memory and keeps it in step with two files. loadTables fills
 * the tables at the start; after that setupOf reads a position and changeSetup edits it, passing
 * the result on to the position's status. StoreSMB4Setup writes a snapshot in the background, and
 * the stores are chained so that they run one after the other.
 */
#include "engine/devices/smb4/setup/tables.h"

#include "engine/base/events/safemessage.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/positions.h"
#include "engine/devices/smb4/link/linkstate.h"
#include "engine/devices/smb4/setup/setupfile.h"
#include "platform/files/files.h"

#include <future>

namespace engine::devices::smb4 {
namespace {

struct SetupFile {
    QString stem; // its path without the extension
    ListOfFile list;
    bool mayBeReplaced = true;

    QString path() const { return stem + ".cfg"; }
};

struct Tables {
    SetupTables setup;
    // What setupOf refers to for a place that doesn't exist, so its callers need no check for
    // null.
    const PositionSetup empty;
    std::vector<SetupFile> files;
    std::future<void> storing; // waits for the store before it; so does its destructor
};

constinit UnitOf<Tables> state;

void setAside(SetupFile &file, const QString &reason)
{
    QString aside = file.stem + ".bad";
    // Finds a free name, so that an earlier file isn't lost: ".bad", then ".bad2", ".bad3" and so
    // on.
    for (int number = 2; platform::fileExists(aside); ++number)
        aside = file.stem + ".bad" + QString::number(number);
    // If the move fails, the unreadable file is still in its place, and this flag keeps store from
    // overwriting it.
    file.mayBeReplaced = platform::moveFile(file.path(), aside).has_value();
    base::ShowSafeMessage(
        QString("The smart-battery setup %1 can't be read (%2). %3 Its scan lists are empty "
                "until the file is restored or the positions are set up again.")
            .arg(file.path(), reason,
                 file.mayBeReplaced ? "It was set aside as " + aside + '.'
                                    : QString("It is left as it is.")));
}

void load(SetupFile &file)
{
    // A missing file is no error: the positions keep their empty setup.
    if (platform::isMissing(file.path()))
        return;
    const Result<void> read = platform::readFile(file.path()).and_then([&](const QByteArray &content) {
        return readSetupFile(content, file.list, state->setup);
    });
    if (!read)
        setAside(file, read.error());
}

Result<void> store(const SetupFile &file, const SetupTables &tables)
{
    if (!file.mayBeReplaced)
        return failure(file.path() + " could not be read at the start, and is not overwritten.");
    // The previous content is kept as ".tmp". A failure to do so is ignored and doesn't stop the
    // saving.
    if (const Result<QByteArray> previous = platform::readFile(file.path()))
        std::ignore = platform::replaceFile(file.stem + ".tmp", *previous);
    return platform::replaceFile(file.path(), setupFileOf(tables, file.list));
}

} // namespace

Unit &tablesUnit()
{
    return state;
}

void loadTables(int boards)
{
    // A store still running could otherwise be writing the files that are read below.
    waitUntilSetupIsStored();
    state->setup = {};
    state->setup.boards.resize(boards);
    state->files = {{base::systemFile(u"SMB4Setup"), &PositionSetup::SMB4Setup},
                    {base::systemFile(u"SMB4HeaderSetup"), &PositionSetup::SMB4HeaderSetup}};
    for (SetupFile &file : state->files)
        load(file);
    // Writes the files back at once, which also creates missing ones. It must follow the loading,
    // because the store copies the mayBeReplaced flags.
    StoreSMB4Setup(false);
    waitUntilSetupIsStored();
}

void StoreSMB4Setup(bool StorePositions)
{
    // The task owns copies of the files and tables, so later edits don't reach it. It also takes
    // over the earlier future and waits for it first; an older snapshot can't land on top of a
    // newer one.
    state->storing = std::async(std::launch::async, [earlier = std::move(state->storing),
                                                     files = state->files, tables = state->setup]() mutable {
        if (earlier.valid())
            earlier.get();
        for (const SetupFile &file : files) {
            if (const Result<void> stored = store(file, tables); !stored)
                base::ShowSafeMessage("The smart-battery setup was not saved. " + stored.error());
        }
    });
    if (StorePositions)
        StorePosXX(base::allRecords);
}

void waitUntilSetupIsStored()
{
    // Waiting for the latest store covers the earlier ones too. get() leaves the future invalid,
    // hence the check.
    if (state->storing.valid())
        state->storing.get();
}

int boardCount()
{
    return int(state->setup.boards.size());
}

bool exists(Place place)
{
    return place.board >= 0 && place.board < boardCount() && place.position >= 0
           && place.position < positionsPerBoard;
}

const PositionSetup &setupOf(Place place)
{
    return exists(place) ? state->setup.boards[place.board][place.position] : state->empty;
}

// Edits should go through here, as the position's status is given the setup only after `change`
// has run. A place that doesn't exist is skipped without a word.
void changeSetup(Place place, const std::function<void(PositionSetup &)> &change)
{
    if (!exists(place))
        return;
    PositionSetup &setup = state->setup.boards[place.board][place.position];
    change(setup);
    if (TSMB4PosStatus *status = positionStatus(place))
        status->setSetup(setup);
}

bool &Verify_Unload()
{
    return state->setup.Verify_Unload;
}

bool &Autosave_Unload()
{
    return state->setup.Autosave_Unload;
}

std::optional<Place> placeOfChannel(int channel)
{
    return wiredPlace(channel, boardCount());
}

} // namespace engine::devices::smb4
