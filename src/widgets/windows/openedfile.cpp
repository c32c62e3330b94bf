/*
 * Remembers a hash of a file's content without its head, to compare with what is on the disk
 * before a save.
 */
#include "widgets/windows/openedfile.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/messages.h"

#include <QCryptographicHash>

namespace widgets {

// `m_content` has to stay the last member: presentContent() reads the other two.
OpenedFile::OpenedFile(const QString &path, HeadLength head)
    : m_path(path), m_head(head), m_content(presentContent())
{}

QByteArray OpenedFile::presentContent() const
{
    const Result<QByteArray> content = platform::readFile(m_path);
    if (!content)
        return {};
    // `m_head` may return at most the content's size, which `sliced` requires.
    return QCryptographicHash::hash(QByteArrayView(*content).sliced(m_head ? m_head(*content) : 0),
                                    QCryptographicHash::Sha256);
}

bool OpenedFile::isChanged(const QString &path) const
{
    // The hash comes last, since it reads the whole file.
    return path.compare(m_path, Qt::CaseInsensitive) == 0 && platform::fileExists(path)
           && presentContent() != m_content;
}

// It may change again while the question is open.
bool OpenedFile::mayReplace(const QString &path) const
{
    // Works on a copy: the hash kept here stays as it was, whatever the answer.
    for (OpenedFile known = *this; known.isChanged(path); known = OpenedFile(path, m_head)) {
        if (!platform::confirmCarefully(platform::fileNameOf(path)
                                        + " has been changed since you opened or saved it here, by somebody "
                                          "else or in another window.\nDo you want to replace it?"))
            return false;
    }
    return true;
}

} // namespace widgets
