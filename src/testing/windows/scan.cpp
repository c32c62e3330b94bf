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

void typeAbroad(QWidget &window, const QString &keys, const QString &letters, int gapMs)
{
    const auto placeOf = [](QChar key) -> std::pair<quint32, bool> { // and whether with Shift
        constexpr std::pair<quint32, std::array<QStringView, 2>> rows[] = {
            {10, {u"1234567890-=", u"!@#$%^&*()_+"}},
            {24, {u"qwertyuiop[]", u"QWERTYUIOP{}"}},
            {38, {u"asdfghjkl;'`", u"ASDFGHJKL:\"~"}},
            {51, {u"\\zxcvbnm,./", u"|ZXCVBNM<>?"}},
            {65, {u" ", u""}},
            {36, {u"\r", u""}},
        };
        for (const auto &[first, sides] : rows) {
            for (const bool isShifted : {false, true}) {
                if (const qsizetype column = sides[isShifted].indexOf(key); column >= 0)
                    return {first + quint32(column), isShifted};
            }
        }
        return {};
    };
    quint64 now = platform::tick32();
    for (qsizetype at = 0; at < keys.size(); ++at, now += quint64(gapMs)) {
        const auto [place, isShifted] = placeOf(keys[at]);
        const int key = letters[at] == u'\r' ? int(Qt::Key_Return) : int(letters[at].unicode());
        for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
            QWidget *focus = window.focusWidget() ? window.focusWidget() : &window;
            QKeyEvent event(type, key, isShifted ? Qt::ShiftModifier : Qt::NoModifier, place, 0, 0,
                            QString(letters[at]));
            event.setTimestamp(now);
            QSpontaneKeyEvent::setSpontaneous(&event);
            qApp->notify(focus, &event);
        }
    }
}

} // namespace test
