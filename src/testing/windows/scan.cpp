#include "testing/windows/scan.h"

#include "platform/time/clock.h"

#include <QApplication>
#include <QKeyEvent>
#include <QTest>

namespace test {

void scan(QWidget &window, const QString &code, int gapMs)
{
    scanSeveral(window, {code}, gapMs, 0);
}

void scanSeveral(QWidget &window, const QStringList &codes, int gapMs, int everyMs)
{
    struct Stamper : QObject {
        bool eventFilter(QObject *, QEvent *event) override
        {
            if (event->type() == QEvent::KeyPress)
                static_cast<QKeyEvent *>(event)->setTimestamp(now);
            return false;
        }
        quint64 now = platform::tick32();
    } stamper;
    qApp->installEventFilter(&stamper);
    for (const QString &code : codes) {
        const quint64 begin = stamper.now;
        char last = 0;
        for (const QChar character : code) {
            const char letter = character.toLatin1();
            QWidget *focus = window.focusWidget();
            // The toolkit takes the second of two equal letters that come at once for a held key.
            if (letter == std::exchange(last, letter) && gapMs == 0 && focus)
                QTest::simulateEvent(focus, true, QTest::asciiToKey(letter), Qt::NoModifier, character, true);
            else
                QTest::keyClick(focus, letter);
            stamper.now += quint64(gapMs);
        }
        stamper.now = std::max(stamper.now, begin + quint64(everyMs));
    }
}

} // namespace test
