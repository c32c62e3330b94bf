#pragma once

#include <QString>

namespace widgets {

// A file as an editor has opened or saved it. Tells before the next save whether somebody else has changed
// it.
class OpenedFile
{
public:
    // How many bytes at a content's start aren't the editor's own.
    using HeadLength = qsizetype (*)(QByteArrayView content);

    OpenedFile() = default;
    explicit OpenedFile(const QString &path, HeadLength head = nullptr);

    // Another file than the one that was opened isn't, nor one that is gone.
    bool isChanged(const QString &path) const;
    bool mayReplace(const QString &path) const; // asks if it is changed

private:
    QByteArray presentContent() const; // its hash

    QString m_path;
    HeadLength m_head = nullptr;
    QByteArray m_content;
};

} // namespace widgets
