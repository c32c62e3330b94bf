#pragma once

#include "chamber/core/journal.h"
#include "platform/files/inifile.h"

#include <limits>

namespace chamber {

// EVTypeNN.ini while a driver is made. Each call gives the stored value, or `fallback` where it is missing or
// makes no sense, and leaves the value in use in the file, so that it shows every key. A decimal that can't
// be read stays there as it is.
class TypeSettings
{
public:
    TypeSettings(platform::IniFile &ini, QString name, Journal &journal)
        : m_ini(ini), m_name(std::move(name)), m_journal(journal)
    {}

    template<std::integral T = int>
    T number(const QString &section, const QString &key, T fallback, T least = std::numeric_limits<T>::min(),
             T most = std::numeric_limits<T>::max())
    {
        return T(wholeNumber(section, key, fallback, least, most));
    }
    double decimal(const QString &section, const QString &key, double fallback);
    bool flag(const QString &section, const QString &key, bool fallback);
    QString text(const QString &section, const QString &key, const QString &fallback);
    QString address(const QString &section, const QString &key, const QString &fallback);

    // For what a type reads or writes in a way of its own.
    platform::IniFile &file() { return m_ini; }

private:
    qint64 wholeNumber(const QString &section, const QString &key, qint64 fallback, qint64 least,
                       qint64 most);
    template<typename T>
    T checked(const QString &section, const QString &key, const std::optional<T> &value, T fallback);

    platform::IniFile &m_ini;
    QString m_name;
    Journal &m_journal;
};

} // namespace chamber
