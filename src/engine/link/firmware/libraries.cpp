/*
 * Checks the versions of the libraries against those that the engine expects, and passes display
 * texts on to the auto-test library. Both tasks find that library's functions through one lookup,
 * which yields either the function or the reason why there is none.
 */
#include "engine/link/firmware/libraries.h"

#include "autotest/autotest.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/neighbours/instruments.h"
#include "engine/base/recording/testinfo.h"
#include "engine/base/state/shared.h"
#include "memshare/memshare.h"
#include "platform/processes/library.h"
#include "platform/texts/text.h"
#include "records/system.h"

namespace engine::link {
namespace {

constexpr int fraLibraryVersion = 3;

// Function comes from the caller's decltype and name is a plain text, so the two must be kept in
// step by hand: nothing compares them at run time.
template<typename Function>
Result<Function *> autoTestEntry(const char *name)
{
    return platform::Library::open(autotest::libraryName)
        .and_then([&](const platform::Library &library) -> Result<Function *> {
            if (Function *entry = library.find<Function>(name))
                return entry;
            return failure(QString("The library %1 lacks %2.").arg(autotest::libraryName, name));
        });
}

// Returns 0 when the library is missing.
int autoTestVersion()
{
    const auto entry = autoTestEntry<decltype(autotest::AutoDisplayVersion)>("AutoDisplayVersion");
    // A library that lacks the entry gives 0 as well, so the message then names version 0.
    return entry ? (*entry)() : 0;
}

} // namespace

void checkLibraryVersions()
{
    QStringList faults;
    const auto check = [&](const char *library, int required, int found) {
        if (found != required)
            faults << QString("Wrong version of %1.dll.\n\rVersion %2 required. %1.dll is version %3")
                          .arg(library)
                          .arg(required)
                          .arg(found);
    };
    if (base::GetFrontEndVersion() != quint32(base::GetEngineVersion()))
        faults << "Wrong version of TvkTest32.dll.";
    check("TrevikShellMemShare", memshare::interfaceVersion, memshare::TrevikShellMemShareVersion());
    // Without R340_Enabled a missing auto-test library is no fault.
    if (base::settings().R340_Enabled)
        check(autotest::libraryName, autotest::interfaceVersion, autoTestVersion());
    // No version means no check.
    if (const std::optional<int> version = neighbours::instruments().FRAdllVersion())
        check("TvkFRAlib", fraLibraryVersion, *version);

    // The summary is counted before it is added itself: two wrong versions give three messages,
    // the last of which says 2.
    if (faults.size() == 1)
        faults << "One DLL or OCX has an incorrect version number. The program may not work correctly.";
    else if (faults.size() > 1)
        faults << QString(
                      "%1 DLLs or OCXs have incorrect version numbers. The program may not work correctly.")
                      .arg(faults.size());
    std::ranges::for_each(faults, base::ShowSafeMessage);
}

Result<void> showOnFixtureDisplay(int auxBoard, QStringView text)
{
    return autoTestEntry<decltype(autotest::HandleAutoDisplayData)>("HandleAutoDisplayData")
        .map([&](auto *show) {
            // The entry takes addresses, so both values live in locals until it returns.
            const auto index = qint16(auxBoard);
            autotest::DisplayData data;
            platform::setField(data, text);
            show(&index, &data);
        });
}

} // namespace engine::link
