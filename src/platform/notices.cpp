/*
 * Shows the sentences of all Notices objects in one information box and keeps them up to date. The
 * objects hold nothing themselves: they pass everything on to a single Box, which remembers whose
 * each sentence is. While the box is up, a timer asks for the sentences again every second. Those
 * that come back empty are dropped, and with the last of them the box goes too.
 */
#include "platform/notices.h"

#include "platform/question.h"

#include <QCoreApplication>
#include <QTimer>

namespace platform {
namespace {

struct Notice {
    const Notices *owner;
    std::function<QString()> sentence;
    QString text; // what it gave last
};

class Box
{
public:
    Box()
    {
        constexpr std::chrono::seconds interval(1);
        m_watch.setInterval(interval);
        m_watch.callOnTimeout([this] { update(); });
    }

    void add(const Notices *owner, std::function<QString()> sentence)
    {
        m_notices.push_back({owner, std::move(sentence), {}});
        m_shown.clear(); // the same sentence again is an answer too
        update();
    }

    // Asks no other for its sentence: the engine takes its own back while it is detached.
    void removeThoseOf(const Notices *owner)
    {
        if (std::erase_if(m_notices, [=](const Notice &each) { return each.owner == owner; }))
            show();
    }

private:
    void update()
    {
        for (Notice &each : m_notices)
            each.text = each.sentence();
        std::erase_if(m_notices, [](const Notice &each) { return each.text.isEmpty(); });
        show();
    }

    void show()
    {
        QStringList texts;
        for (const Notice &each : m_notices)
            texts << each.text;
        // Two owners with the same sentence show it once, and it stays until both are gone.
        texts.removeDuplicates();
        if (texts.isEmpty())
            return close();
        // Otherwise the question would be put anew every second with nothing changed.
        if (texts == m_shown)
            return;
        m_shown = texts;
        m_watch.start();
        m_box.ask(
            {.text = texts.join("\n\n"), .severity = Severity::Information},
            [this](const Answer &) { close(); }, Focus::Refuses);
    }

    // Reached by an answer as well as by an empty list. It forgets the notices of every owner, so
    // a sentence only returns through another tell.
    void close()
    {
        m_notices.clear();
        m_shown.clear();
        m_watch.stop();
        m_box.withdraw();
    }

    std::vector<Notice> m_notices;
    QStringList m_shown;
    Question m_box;
    QTimer m_watch;
};

Box &box()
{
    // Never deleted, so no timer or box is destroyed at exit after the application object.
    static auto *instance = new Box;
    return *instance;
}

} // namespace

Notices::~Notices()
{
    if (QCoreApplication::instance()) // which takes all boxes along
        box().removeThoseOf(this);
}

void Notices::tell(std::function<QString()> sentence)
{
    box().add(this, std::move(sentence));
}

} // namespace platform
