#pragma once

#include "platform/result.h"

// The one way in which the system keeps a password: as a salted hash. Hashing is slow on purpose, so it runs
// on a thread of its own while the caller waits, with windows drawn and boards polled.
namespace passwords {

// Printable ASCII, and different each time.
QString hash(const QString &password);
bool isHashed(const QString &stored);

// What is not hashed is an older, plain password. Letter case matters.
bool verify(const QString &stored, const QString &typed);

// A key of the section [Passwords] of System.ini. It is written at its first use; a plain password put there
// by hand is replaced by its hash.
struct Setting {
    QStringView key;
    const char *shipped; // empty: nothing matches until the key is there
};
inline constexpr Setting customerService{u"CustomerService", "QWPLTRZN"}; // guards the service commands
inline constexpr Setting master{u"Master", "quorvin58"};                  // grants the edit permission
inline constexpr Setting boardSettings{u"BoardSettingsOverride", "VORNEXglint"}; // against their warnings
inline constexpr Setting chamberFirmware{u"ChamberFirmware", "drubelnoKQtaw"};   // loads a chamber's firmware
inline constexpr Setting formationShell{u"FormationShell", "zuplek"}; // until the shell's user sets another
// Ends the monthly code that opens the ISO verification. Nothing matches until the installation sets it.
inline constexpr Setting verificationSuffix{u"VerificationSuffix", ""};

Result<bool> matchesSetting(const QString &systemIni, const Setting &setting, const QString &typed);

} // namespace passwords
