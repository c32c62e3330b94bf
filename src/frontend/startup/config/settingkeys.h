#pragma once

#include "platform/files/inifile.h"
#include "records/numbers.h"

#include <functional>
#include <utility>

namespace frontend {

// Reads the keys of one section, and puts each back in its normal form, a missing one with its default.
// A number is the digits at the start of its value. One that its setting can't hold is listed in `misfits`.
class SettingKeys
{
public:
    enum class Keep { ReadOnly, WrittenBack };

    SettingKeys(platform::IniFile &ini, QStringList &misfits) : m_ini(ini), m_misfits(misfits) {}

    SettingKeys in(QStringView section) const;

    // `rule` corrects what was read.
    qint16 word(QStringView key, int fallback, const std::function<int(int)> &rule = {});
    quint8 byte(QStringView key, int fallback, Keep keep = Keep::WrittenBack);
    qint32 number(QStringView key, int fallback, Keep keep = Keep::ReadOnly);
    // True only for 1.
    records::WordBool flag(QStringView key, Keep keep = Keep::WrittenBack);
    QString text(QStringView key, const QString &fallback, int longest, Keep keep = Keep::WrittenBack);

    qint16 writeWord(QStringView key, int value);
    void writeText(QStringView key, const QString &value) { m_ini.writeString(m_section, key, value); }
    void remove(QStringView key) { m_ini.removeKey(m_section, key); }

    template<typename Setting>
    Setting fitted(QStringView key, qint64 value)
    {
        if (!std::in_range<Setting>(value))
            m_misfits << key.toString();
        return Setting(value);
    }

private:
    platform::IniFile &m_ini;
    QStringList &m_misfits;
    QStringView m_section;
};

} // namespace frontend
