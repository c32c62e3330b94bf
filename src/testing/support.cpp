#include "testing/support.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/time/clock.h"
#include "testing/patience.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QFile>

QT_BEGIN_NAMESPACE
void PrintTo(const QString &text, std::ostream *out)
{
    *out << testing::PrintToString(text.toStdString());
}

void PrintTo(const QByteArray &bytes, std::ostream *out)
{
    *out << testing::PrintToString(bytes.toStdString());
}
QT_END_NAMESPACE

namespace test {

QString putFile(const QString &path, QByteArrayView content)
{
    must(platform::makeFolders(platform::folderOf(path)));
    QFile file(platform::nativePath(path));
    if (!file.open(QIODevice::WriteOnly) || file.write(content.data(), content.size()) != content.size())
        throw std::runtime_error(file.errorString().toStdString());
    return path;
}

QByteArray contentOf(const QString &path)
{
    return must(platform::readFile(path));
}

bool eventually(const std::function<bool()> &condition, std::chrono::milliseconds limit)
{
    for (Patience patience(limit); !condition(); QCoreApplication::processEvents()) {
        if (patience.isOver())
            return false;
        platform::sleepMs(1);
    }
    return true;
}

void processEventsFor(std::chrono::milliseconds time)
{
    const QDeadlineTimer deadline(time);
    for (bool isOver = false; !isOver;) {
        platform::sleepMs(1);
        isOver = deadline.hasExpired(); // all that is due by then is processed, however late
        QCoreApplication::processEvents();
    }
}

Operator::Operator()
{
    m_previous = platform::setMessageHook([this](const platform::Message &message, const auto &answered) {
        m_seen << message.text;
        platform::Answer answer{message.buttons.front(), message.input.value_or(QString())};
        if (!m_answers.empty()) {
            answer = m_answers.front();
            m_answers.pop_front();
        }
        answered(answer);
    });
}

Operator::~Operator()
{
    platform::setMessageHook(m_previous);
}

} // namespace test
