/*
 * Reads settings from an ini section and writes their normal form back. `number` does the parsing
 * for `word`, `byte` and `flag`, and `fitted` notes each value that its type can't hold. A caller
 * must check the misfits before it uses the values, since a misfit is returned cut down.
 */
#include "frontend/startup/config/settingkeys.h"

namespace frontend {

SettingKeys SettingKeys::in(QStringView section) const
{
    SettingKeys keys = *this;
    keys.m_section = section;
    return keys;
}

qint16 SettingKeys::word(QStringView key, int fallback, const std::function<int(int)> &rule)
{
    const int value = number(key, fallback);
    return writeWord(key, rule ? rule(value) : value);
}

quint8 SettingKeys::byte(QStringView key, int fallback, Keep keep)
{
    return fitted<quint8>(key, number(key, fallback, keep));
}

qint32 SettingKeys::number(QStringView key, int fallback, Keep keep)
{
    const QByteArray digits = m_ini.readString(m_section, key).toLatin1();
    // The fallback is for a missing or empty value. "12abc" gives 12, but text without leading
    // digits gives 0.
    const auto value = digits.isEmpty() ? fallback : fitted<qint32>(key, std::strtoll(digits, nullptr, 10));
    if (keep == Keep::WrittenBack)
        m_ini.writeInt(m_section, key, value);
    return value;
}

records::WordBool SettingKeys::flag(QStringView key, Keep keep)
{
    const bool isSet = number(key, 0) == 1;
    if (keep == Keep::WrittenBack)
        m_ini.writeBool(m_section, key, isSet);
    return records::wordBool(isSet);
}

QString SettingKeys::text(QStringView key, const QString &fallback, int longest, Keep keep)
{
    const QString value = platform::trim(m_ini.readString(m_section, key, fallback).left(longest));
    if (keep == Keep::WrittenBack)
        writeText(key, value);
    return value;
}

qint16 SettingKeys::writeWord(QStringView key, int value)
{
    m_ini.writeInt(m_section, key, value);
    // The file gets the full value, and only the returned one is narrowed.
    return fitted<qint16>(key, value);
}

} // namespace frontend
