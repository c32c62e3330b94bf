/*
 * Reads single settings and writes the values in use back to the same IniFile. Numbers and
 * decimals pass through checked(), which picks the stored value or the fallback and tells the
 * journal of a stored text that can't be used. Flags, texts and addresses are written back without
 * such a message.
 */
#include "chamber/core/typesettings.h"

#include "chamber/core/configuration.h"
#include "platform/texts/numbers.h"

namespace chamber {

template<typename T>
T TypeSettings::checked(const QString &section, const QString &key, const std::optional<T> &value, T fallback)
{
    const QString stored = m_ini.readString(section, key);
    // A missing or empty entry takes the fallback silently.
    if (!value && !stored.isEmpty()) {
        m_journal.AddCommStatus(QString("%1: \"%2\" of [%3] can't be %4; %5 is used.")
                                    .arg(m_name, key, section, stored)
                                    .arg(fallback));
    }
    return value.value_or(fallback);
}

qint64 TypeSettings::wholeNumber(const QString &section, const QString &key, qint64 fallback, qint64 least,
                                 qint64 most)
{
    auto stored = platform::parseInt64(m_ini.readString(section, key));
    // Out of bounds counts as unreadable. The fallback itself isn't held against the bounds.
    if (stored && (*stored < least || *stored > most))
        stored.reset();
    // Must come before the write, as checked() reads the stored text again to quote it.
    const qint64 value = checked(section, key, stored, fallback);
    m_ini.writeInt(section, key, value);
    return value;
}

double TypeSettings::decimal(const QString &section, const QString &key, double fallback)
{
    const QString stored = m_ini.readString(section, key);
    const std::optional<double> read = platform::parseDecimal(stored);
    const double value = checked(section, key, read, fallback);
    // An empty entry is filled with the fallback, while a text that can't be parsed is left for
    // the operator to correct.
    if (read || stored.isEmpty())
        m_ini.writeFloat(section, key, value);
    return value;
}

bool TypeSettings::flag(const QString &section, const QString &key, bool fallback)
{
    const bool value = m_ini.readBool(section, key, fallback);
    m_ini.writeBool(section, key, value);
    return value;
}

QString TypeSettings::text(const QString &section, const QString &key, const QString &fallback)
{
    const QString value = m_ini.readString(section, key, fallback);
    m_ini.writeString(section, key, value);
    return value;
}

QString TypeSettings::address(const QString &section, const QString &key, const QString &fallback)
{
    // The file gets the normalised form too, not the text that was typed.
    const QString value = NormaliseIP(m_ini.readString(section, key, fallback));
    m_ini.writeString(section, key, value);
    return value;
}

} // namespace chamber
