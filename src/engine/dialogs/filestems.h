#pragma once

#include <QSet>
#include <QStringList>

namespace engine::dialogs {

// Answers "is there a file NAME.*?" for many names from one listing.
class FileStems
{
public:
    void add(const QStringList &fileNames)
    {
        for (const QString &name : fileNames) {
            for (qsizetype dot = name.indexOf(u'.'); dot >= 0; dot = name.indexOf(u'.', dot + 1))
                m_stems << name.first(dot).toUpper();
        }
    }

    bool contains(const QString &stem) const { return m_stems.contains(stem.toUpper()); }

private:
    QSet<QString> m_stems;
};

} // namespace engine::dialogs
