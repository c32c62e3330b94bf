#include "engine/customer/vesk/login.h"

#include "engine/prompts/passworddlg.h"
#include "passwords/passwords.h"
#include "platform/texts/text.h"

namespace engine::customer::vesk {
namespace {

// In System.ini. They hold until the screen has been given passwords of its own.
constexpr passwords::Setting defaultOfAdministrator{u"VESKAdministrator", ""};
constexpr passwords::Setting defaultOfEngineers{u"VESKEngineering", ""};

auto &storedPassword(auto &setup, Mode role)
{
    return role == Mode::Administrator ? setup.AdmPassword : setup.EngPassword;
}

// Empty for what is no Base64, such as a hash.
QString olderPassword(const QString &stored)
{
    const auto bytes =
        QByteArray::fromBase64Encoding(stored.toLatin1(), QByteArray::AbortOnBase64DecodingErrors);
    return bytes ? platform::trim(platform::fromAnsi(bytes.decoded.constData())) : QString();
}

} // namespace

bool passwordMatches(const TSetupData &setup, Mode role, const QString &typed)
{
    if (!setup.isLoaded) // the default would stand in for a password that we couldn't read
        return false;
    const QString stored = storedPassword(setup, role);
    if (stored.isEmpty())
        return prompts::matchesSetting(
            role == Mode::Administrator ? defaultOfAdministrator : defaultOfEngineers, platform::trim(typed));
    return passwords::isHashed(stored) && passwords::verify(stored, platform::trim(typed));
}

void setPassword(TSetupData &setup, Mode role, const QString &typed)
{
    storedPassword(setup, role) = passwords::hash(platform::trim(typed));
}

void hashOlderPasswords(TSetupData &setup)
{
    for (const Mode role : {Mode::Administrator, Mode::Engineering}) {
        if (const QString password = olderPassword(storedPassword(setup, role)); !password.isEmpty())
            setPassword(setup, role, password);
    }
}

} // namespace engine::customer::vesk
